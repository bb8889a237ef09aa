// Arithmetic on the samples of float images: with constants, with another image, square and square root.
//
// Each sample meets one IEEE operation; nothing is clamped. In images of type C4x the fourth sample of each pixel keeps
// its value, and the memory may end with the third sample of the last pixel.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

VORLINDE_EACH_LEVEL(
    // Checks: null pointers, size, step (must be positive).
    Status Square_F32C4InPlace(float* data, int32_t step, ImageSize size);
    // SqrtOfNegative if a sample was negative: it is now the NaN 0xFFC00000, and all others are their root.
    Status Sqrt_F32C4InPlace(float* data, int32_t step, ImageSize size);)
VORLINDE_DISPATCH(Square_F32C4InPlace);
VORLINDE_DISPATCH(Sqrt_F32C4InPlace);

}  // namespace vorlinde
