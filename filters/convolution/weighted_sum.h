// The kernels of convolutions with float taps. They check nothing, and take any size, address and step. Call them as
// VORLINDE_DISPATCHED(Convolve<int16_t>)(...).
//
// All sums have one order: window rows from the top, each from the left, which takes the taps from the last to the
// first. Every product is rounded to a float and added to the one running sum; no tap is skipped. An S16 sample enters
// as sample * 65536.
#pragma once

#include "core/cpu_level.h"
#include "filters/convolution/window.h"

namespace vorlinde {

VORLINDE_EACH_LEVEL(
    // Convolves an image of U8, S16, U16 or F32 samples, of any pixel type; fourth samples of C4x are never written.
    // Integer results are rounded in the thread's mode and saturated; NaN gives the type's minimum. For S16 the taps
    // are multiplied by 2^-16.
    //
    // With one row of taps this is FilterRowKernel_*, with one column FilterColumnKernel_*, else Filter2DKernel_*.
    template <class Sample> void Convolve(Rows<const Sample> window, Rows<Sample> dst, ImageSize size, PixelType type,
                                          FilterKernel<float> kernel);

    // One row of `count` sums of U8, S16 or U16 samples, left as floats: sum j takes sample j + c * pixelSamples of
    // each window row for column c of the window. Sums of S16 keep their factor of 65536. Adding a window in pieces,
    // from the top, gives the same bits as adding it at once.
    //
    // With one row of taps this is Filter2DFirstRows_* and Filter2DAccumulate_*, with a column of one or two taps
    // FilterColumnAccumulate*_U8: one call for each row of sums.
    template <class Sample>
    void WeightedSumRow(Rows<const Sample> window, int32_t pixelSamples, FilterKernel<float> kernel, float* sums,
                        int64_t count, SumStart start);)

}  // namespace vorlinde
