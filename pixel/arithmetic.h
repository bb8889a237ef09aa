// Arithmetic on the samples of float images: with constants, with another image, square and square root.
//
// Each sample meets one IEEE operation; nothing is clamped.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// Each sample meets the constant of its channel. Type C4x has three constants; the fourth samples of the source are
// ignored, those of the destination never written, and the memory may end with the third sample of the last pixel.
// Steps may have either sign and are not checked.
// Checks: null pointers, size.
VORLINDE_EACH_LEVEL(
    Status MultiplyConstant_F32C1InPlace(float constant, float* data, int32_t step, ImageSize size);
    Status MultiplyConstant_F32C1(const float* src, int32_t srcStep, float constant, float* dst, int32_t dstStep,
                                  ImageSize size);
    Status MultiplyConstant_F32C4InPlace(const float constants[4], float* data, int32_t step, ImageSize size);
    Status MultiplyConstant_F32C4(const float* src, int32_t srcStep, const float constants[4], float* dst,
                                  int32_t dstStep, ImageSize size);
    Status MultiplyConstant_F32C4xInPlace(const float constants[3], float* data, int32_t step, ImageSize size);
    Status MultiplyConstant_F32C4x(const float* src, int32_t srcStep, const float constants[3], float* dst,
                                   int32_t dstStep, ImageSize size);
    Status AddConstant_F32C4xInPlace(const float constants[3], float* data, int32_t step, ImageSize size);
    Status AddConstant_F32C4x(const float* src, int32_t srcStep, const float constants[3], float* dst, int32_t dstStep,
                              ImageSize size);)
VORLINDE_DISPATCH(MultiplyConstant_F32C1InPlace);
VORLINDE_DISPATCH(MultiplyConstant_F32C1);
VORLINDE_DISPATCH(MultiplyConstant_F32C4InPlace);
VORLINDE_DISPATCH(MultiplyConstant_F32C4);
VORLINDE_DISPATCH(MultiplyConstant_F32C4xInPlace);
VORLINDE_DISPATCH(MultiplyConstant_F32C4x);
VORLINDE_DISPATCH(AddConstant_F32C4xInPlace);
VORLINDE_DISPATCH(AddConstant_F32C4x);

// Adds an image to another. Steps are not checked.
VORLINDE_EACH_LEVEL(
    // Checks: null pointers, size.
    Status AddImage_F32C1InPlace(const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, ImageSize size);
    // Checks: width, null pointers, height.
    Status AddImage_F32C4InPlace(const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, ImageSize size);)
VORLINDE_DISPATCH(AddImage_F32C1InPlace);
VORLINDE_DISPATCH(AddImage_F32C4InPlace);

// Checks: null pointers, size, step (must be positive).
VORLINDE_EACH_LEVEL(
    Status Square_F32C4InPlace(float* data, int32_t step, ImageSize size);
    // SqrtOfNegative if a sample was negative: it is now the NaN 0xFFC00000, and all others are their root.
    Status Sqrt_F32C4InPlace(float* data, int32_t step, ImageSize size);)
VORLINDE_DISPATCH(Square_F32C4InPlace);
VORLINDE_DISPATCH(Sqrt_F32C4InPlace);

}  // namespace vorlinde
