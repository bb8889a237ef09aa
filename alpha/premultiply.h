// Multiplication of samples by their alpha.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

VORLINDE_EACH_LEVEL(
    // Multiplies three samples of each pixel by the fourth, its alpha. The destination may be the source. Steps may have
    // either sign and are not checked.
    // Checks: null pointers, size.
    Status PremultiplyAlpha_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);)
VORLINDE_DISPATCH(PremultiplyAlpha_U8C4);

}  // namespace vorlinde
