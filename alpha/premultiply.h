// Multiplication of samples by their alpha. Products are rounded down: floor(sample * alpha / 255).
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

VORLINDE_EACH_LEVEL(
    // Multiplies three samples of each pixel by the fourth, its alpha. The destination may be the source. Steps may
    // have either sign and are not checked.
    // Checks: null pointers, size.
    Status PremultiplyAlpha_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);

    // Row kernels; they check nothing. The destination may be any of the sources.
    void PremultiplyAlphaRow_U8C4(const uint8_t* src, uint8_t* dst, int64_t pixels);
    // Gives every pixel the same alpha, whatever its fourth sample was.
    void PremultiplyConstantAlphaRow_U8C4(const uint8_t* src, uint8_t* dst, uint8_t alpha, int64_t pixels);
    void PremultiplyConstantAlphaRow_U8C1(const uint8_t* src, uint8_t* dst, uint8_t alpha, int64_t samples);
    // The product of two planes, one of them usually an alpha.
    void MultiplyPlaneRows_U8(const uint8_t* a, const uint8_t* b, uint8_t* dst, int64_t samples);)
VORLINDE_DISPATCH(PremultiplyAlpha_U8C4);
VORLINDE_DISPATCH(PremultiplyAlphaRow_U8C4);
VORLINDE_DISPATCH(PremultiplyConstantAlphaRow_U8C4);
VORLINDE_DISPATCH(PremultiplyConstantAlphaRow_U8C1);
VORLINDE_DISPATCH(MultiplyPlaneRows_U8);

}  // namespace vorlinde
