// Arithmetic on 8-bit images: scaled sums, and products that count 255 as one.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// srcDst = (src + srcDst) / 2^scaleFactor, rounded to nearest with ties to even, and at most 255. Any factor will do.
// Steps are not checked.
VORLINDE_EACH_LEVEL(
    // Checks: null pointers, size.
    Status AddImageScaled_U8C1InPlace(const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep,
                                      ImageSize size, int32_t scaleFactor);
    // Checks: width, null pointers, height.
    Status AddImageScaled_U8C4InPlace(const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep,
                                      ImageSize size, int32_t scaleFactor);)
VORLINDE_DISPATCH(AddImageScaled_U8C1InPlace);
VORLINDE_DISPATCH(AddImageScaled_U8C4InPlace);

// floor(sample * constant / 255), with the constant of the sample's channel.
VORLINDE_EACH_LEVEL(
    // Checks: null pointers, steps (must be positive), size.
    Status MultiplyConstantNormalized_U8C1(const uint8_t* src, int32_t srcStep, uint8_t constant, uint8_t* dst,
                                           int32_t dstStep, ImageSize size);
    Status MultiplyConstantNormalized_U8C1InPlace(uint8_t constant, uint8_t* data, int32_t step, ImageSize size);
    Status MultiplyConstantNormalized_U8C4(const uint8_t* src, int32_t srcStep, const uint8_t constants[4],
                                           uint8_t* dst, int32_t dstStep, ImageSize size);
    Status MultiplyConstantNormalized_U8C4InPlace(const uint8_t constants[4], uint8_t* data, int32_t step,
                                                  ImageSize size);)
VORLINDE_DISPATCH(MultiplyConstantNormalized_U8C1);
VORLINDE_DISPATCH(MultiplyConstantNormalized_U8C1InPlace);
VORLINDE_DISPATCH(MultiplyConstantNormalized_U8C4);
VORLINDE_DISPATCH(MultiplyConstantNormalized_U8C4InPlace);

// The kernels behind them, for any step and without checks; two of them multiply two images. In a destination of type
// C4x the fourth samples are written back with their own value.
VORLINDE_EACH_LEVEL(
    void MultiplyNormalizedKernel_U8C1(const uint8_t* src1, int32_t step1, const uint8_t* src2, int32_t step2,
                                       uint8_t* dst, int32_t dstStep, ImageSize size);
    void MultiplyNormalizedKernel_U8C4x(const uint8_t* src1, int32_t step1, const uint8_t* src2, int32_t step2,
                                        uint8_t* dst, int32_t dstStep, ImageSize size);
    void MultiplyConstantNormalizedKernel_U8C1(const uint8_t* src, int32_t srcStep, uint8_t constant, uint8_t* dst,
                                               int32_t dstStep, ImageSize size);
    void MultiplyConstantNormalizedKernel_U8C3(const uint8_t* src, int32_t srcStep, const uint8_t constants[3],
                                               uint8_t* dst, int32_t dstStep, ImageSize size);
    void MultiplyConstantNormalizedKernel_U8C4(const uint8_t* src, int32_t srcStep, const uint8_t constants[4],
                                               uint8_t* dst, int32_t dstStep, ImageSize size);
    void MultiplyConstantNormalizedKernel_U8C4x(const uint8_t* src, int32_t srcStep, const uint8_t constants[3],
                                                uint8_t* dst, int32_t dstStep, ImageSize size);)
VORLINDE_DISPATCH(MultiplyNormalizedKernel_U8C1);
VORLINDE_DISPATCH(MultiplyNormalizedKernel_U8C4x);
VORLINDE_DISPATCH(MultiplyConstantNormalizedKernel_U8C1);
VORLINDE_DISPATCH(MultiplyConstantNormalizedKernel_U8C3);
VORLINDE_DISPATCH(MultiplyConstantNormalizedKernel_U8C4);
VORLINDE_DISPATCH(MultiplyConstantNormalizedKernel_U8C4x);

}  // namespace vorlinde
