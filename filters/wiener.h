// The Wiener filter removes noise where an image is flat, and leaves it alone where it has detail. With the mean m and
// the variance v of the window around a sample p, and the variance s of the noise:
//
//   p becomes m + (p - m) * gain,   gain = (v - s) / v, or 0 where v is below s.
//
// Where both are 0 the gain is 1, as is every gain that is not a number. All levels return the same bits.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// The bytes of the work buffer for 1, 3 (C4x) or 4 channels. It may lie at any address, and serves one call at a time.
// Checks: null pointer, size, channels (BadChannelCount), a mask below 2 x 2 (BadMaskSize), a result that does not fit
// (BadSize).
Status WienerBufferSize(ImageSize size, FilterMaskSize mask, int32_t channels, int32_t* bytes);

// The anchor counts from the right and the bottom: the window of pixel (x, y) ends at (x + anchor.x, y + anchor.y). The
// caller supplies the border. The destination must not overlap what is read.
//
// `noise` has a value for each channel: the variance of the noise over the square of the value range. That range is 255
// for bytes; for floats it spans the filtered samples of all windows. If one value is below 2^-23, all channels take
// the mean variance of their windows instead, and that estimate is written to `noise`. With a range of 0 the noise is
// 0, whatever the rounding of the sums suggests.
//
// Bytes are truncated: 127.5 gives 127. But a sample that is the mean of its window stays as it is, in masks of up to
// 65793 cells; beyond that, sums of bytes are rounded. Sums run along the rows and down the image, so a float that is
// not finite spoils the results below and to the right of it, and the value range if it is infinite or comes first.
// Kept fourth samples are not written.
//
// Running sums of floats drift: on 4000 x 3000 pixels with a noise of 1e-5, results are off by up to 4 % of the value
// range, and by far more if the samples lie far from 0.
//
// Checks: null pointers, size, a mask below 2 x 2 (BadMaskSize), anchor, steps that are not positive, noise values that
// are not at least 0 and below 1 (BadNoiseLevel).
VORLINDE_EACH_LEVEL(
    Status WienerFilter_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                             FilterMaskSize mask, FilterAnchor anchor, float noise[1], void* buffer);
    Status WienerFilter_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                             FilterMaskSize mask, FilterAnchor anchor, float noise[4], void* buffer);
    Status WienerFilter_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                              FilterMaskSize mask, FilterAnchor anchor, float noise[3], void* buffer);
    Status WienerFilter_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                              FilterMaskSize mask, FilterAnchor anchor, float noise[1], void* buffer);
    Status WienerFilter_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                              FilterMaskSize mask, FilterAnchor anchor, float noise[4], void* buffer);
    Status WienerFilter_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                               FilterMaskSize mask, FilterAnchor anchor, float noise[3], void* buffer);)
VORLINDE_DISPATCH(WienerFilter_U8C1);
VORLINDE_DISPATCH(WienerFilter_U8C4);
VORLINDE_DISPATCH(WienerFilter_U8C4x);
VORLINDE_DISPATCH(WienerFilter_F32C1);
VORLINDE_DISPATCH(WienerFilter_F32C4);
VORLINDE_DISPATCH(WienerFilter_F32C4x);

// For each sample of a row: the sum of its window, and the sum of the squares. Kept fourth samples have a cell as well.
struct WienerSums {
  float* samples;
  float* squares;
};

// The steps of a row, for uint8_t, int16_t and float and all four types of pixel. They check nothing.
VORLINDE_EACH_LEVEL(
    // Makes the sums of row y: those of row 0 from the source, the others from those of the row above. `windows` starts
    // at the top left corner of the first window of row 0.
    template <class T, PixelType kType>
    void WienerLocalStats(Rows<const T> windows, FilterMaskSize mask, int32_t width, int32_t y, WienerSums sums);

    // Filters a row. A channel's noise term is the variance of its noise times the cells of the mask. 16-bit results
    // are rounded to nearest with ties to even, and saturated.
    template <class T, PixelType kType> void WienerOutputRow(const T* src, WienerSums sums, FilterMaskSize mask,
                                                             const float* noiseTerms, T* dst, int32_t width);)

}  // namespace vorlinde
