// Fills of whole images, of one channel, and of rows, plain or where a mask says so.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// Fills take the pixel, then the image. Steps may have either sign and are not checked.
// Checks: null pointers, size.
VORLINDE_EACH_LEVEL(
    Status FillImage_U8C1(uint8_t value, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status FillImage_U8C4(const uint8_t value[4], uint8_t* dst, int32_t dstStep, ImageSize size);
    Status FillImage_F32C1(float value, float* dst, int32_t dstStep, ImageSize size);
    Status FillImage_F32C4(const float value[4], float* dst, int32_t dstStep, ImageSize size);

    // `dst` points to the chosen sample of the first pixel; the other three samples of each pixel stay as they are.
    Status FillChannel_U8C4(uint8_t value, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status FillChannel_F32C4(float value, float* dst, int32_t dstStep, ImageSize size);

    // Row kernels for pixels of 1, 2, 3, 4, 6, 8, 12 and 16 bytes; they check nothing.
    template <int kPixelBytes> void FillRow(const void* pixel, void* dst, int64_t pixels);
    // `mask` holds a byte for each pixel; the pixels whose byte is 0 stay as they are.
    template <int kPixelBytes> void SetRowMasked(const void* pixel, void* dst, int64_t pixels, const uint8_t* mask);
    template <int kPixelBytes> void CopyRowMasked(const void* src, void* dst, int64_t pixels, const uint8_t* mask);)
VORLINDE_DISPATCH(FillImage_U8C1);
VORLINDE_DISPATCH(FillImage_U8C4);
VORLINDE_DISPATCH(FillImage_F32C1);
VORLINDE_DISPATCH(FillImage_F32C4);
VORLINDE_DISPATCH(FillChannel_U8C4);
VORLINDE_DISPATCH(FillChannel_F32C4);

}  // namespace vorlinde
