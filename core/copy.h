// Copies of whole images, and of rows whose pixels keep their fourth sample.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// Copies an image. Rows that overlap are copied as a loop would: from the top, and each from its first sample (its
// first byte in 8-bit images) to its last. Steps may have either sign and are not checked.
// Checks: null pointers, size.
VORLINDE_EACH_LEVEL(
    Status CopyImage_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status CopyImage_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status CopyImage_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size);
    Status CopyImage_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size);

    // Copies the first three samples of each pixel; the fourth ones are neither read nor written. `samples` counts four
    // for each pixel.
    void CopyRow_U8C4x(const uint8_t* src, uint8_t* dst, int64_t samples);
    void CopyRow_U16C4x(const uint16_t* src, uint16_t* dst, int64_t samples);
    void CopyRow_F32C4x(const float* src, float* dst, int64_t samples);)
VORLINDE_DISPATCH(CopyImage_U8C1);
VORLINDE_DISPATCH(CopyImage_U8C4);
VORLINDE_DISPATCH(CopyImage_F32C1);
VORLINDE_DISPATCH(CopyImage_F32C4);
VORLINDE_DISPATCH(CopyRow_U8C4x);
VORLINDE_DISPATCH(CopyRow_U16C4x);
VORLINDE_DISPATCH(CopyRow_F32C4x);

}  // namespace vorlinde
