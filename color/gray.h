// Colours to gray, as a weighted sum of the first three samples of a pixel.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// `weights` are those of the samples 0, 1 and 2, or null for 0.299, 0.587 and 0.114. Images of bytes round, halves up,
// and end at 255; their weights are limited to 0 to 8, and levels 1 to 4 use 16-bit products that may give one less.
// Steps may have either sign and are not checked.
VORLINDE_EACH_LEVEL(
    // Checks: null pointers, size.
    Status RgbToGray_U8C3(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status RgbToGrayWeighted_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                   const float* weights);
    Status RgbToGrayWeighted_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                                    const float* weights);

    // The kernel behind both images of bytes, for pixels of type C3 and C4x; it checks nothing.
    template <PixelType kType> void RgbToGrayImage_U8(const uint8_t* src, int32_t srcStep, uint8_t* dst,
                                                      int32_t dstStep, ImageSize size, const float* weights);)
VORLINDE_DISPATCH(RgbToGray_U8C3);
VORLINDE_DISPATCH(RgbToGrayWeighted_U8C4x);
VORLINDE_DISPATCH(RgbToGrayWeighted_F32C4x);

}  // namespace vorlinde
