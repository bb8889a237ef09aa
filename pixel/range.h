// Conversions that map the whole range of one sample type linearly to a range of another.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// The range [min, max] of the float samples stands for 0 to 255 of the 8-bit ones. Type C4x ignores the fourth
// samples of the source and never writes those of the destination.
// Checks: range (BadRange if max is not above min), null pointers, size, steps.
VORLINDE_EACH_LEVEL(
    // float(v) * scale + min, with scale = (max - min) / 255.
    Status ScaleToF32_U8C1(const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, float min,
                           float max);
    Status ScaleToF32_U8C4(const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, float min,
                           float max);
    Status ScaleToF32_U8C4x(const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, float min,
                            float max);

    // The nearest byte, the even one of two; 0 and 255 outside the range; 0 for NaN. No sample raises a floating-point
    // exception.
    Status ScaleToU8_F32C1(const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size, float min,
                           float max);
    Status ScaleToU8_F32C4(const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size, float min,
                           float max);
    Status ScaleToU8_F32C4x(const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size, float min,
                            float max);

    // Kernels for runs, between 0 to 255 and the whole range of int16_t, uint16_t or int32_t. They check nothing.
    template <class Dst> void ScaleRowFromU8(const uint8_t* src, Dst* dst, int64_t count);
    // The nearest byte. `count` counts samples; of type C4x, every fourth one is left out.
    template <class Src, PixelType kType = PixelType::C1>
    void ScaleRowToU8(const Src* src, uint8_t* dst, int64_t count);)
VORLINDE_DISPATCH(ScaleToF32_U8C1);
VORLINDE_DISPATCH(ScaleToF32_U8C4);
VORLINDE_DISPATCH(ScaleToF32_U8C4x);
VORLINDE_DISPATCH(ScaleToU8_F32C1);
VORLINDE_DISPATCH(ScaleToU8_F32C4);
VORLINDE_DISPATCH(ScaleToU8_F32C4x);

}  // namespace vorlinde
