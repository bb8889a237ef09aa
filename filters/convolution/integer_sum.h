// The kernels of convolutions with integer taps, in one direction. They check nothing, and take any size, address and
// step. Call them as VORLINDE_DISPATCHED(IntegerSumRow<int16_t>)(...).
//
// Taps may have all 32 bits, and sums wrap at 32 bits. Divisors are not 0 and divide as convolution.h says, in a thread
// that rounds to nearest. Fourth samples of C4x are never written.
#pragma once

#include "core/cpu_level.h"
#include "filters/convolution/window.h"

namespace vorlinde {

VORLINDE_EACH_LEVEL(
    // One row of `count` sums of U8 or S16 samples: window[i][j] meets taps[tapCount - 1 - i] in sum j.
    //
    // With a window whose step is a pixel this is FilterRowIntKernelSums_*, with the image's step
    // FilterColumnIntKernelSums*_U8: one call for each row of sums.
    template <class Sample> void IntegerSumRow(Rows<const Sample> window, const int32_t* taps, int32_t tapCount,
                                               int32_t* sums, int64_t count, SumStart start);

    // Divides the sums of `width` pixels, rounds and saturates them.
    //
    // For U8 C1 this is ScaleIntSumsToU8, for U8 C4x ScaleIntSumsToU8C4x, for S16 C1 ScaleIntSumsToS16.
    template <class Dst, PixelType kType> void ScaleSums(const int32_t* sums, Dst* dst, int64_t width, int32_t divisor);

    // Both at once for an image of C1, C4 or C4x, without a row of sums. The kernel is one row or one column.
    template <PixelType kType> void ConvolveAndDivide(Rows<const uint8_t> window, Rows<uint8_t> dst, ImageSize size,
                                                      FilterKernel<int32_t> kernel, int32_t divisor);)

}  // namespace vorlinde
