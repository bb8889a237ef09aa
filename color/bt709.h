// The transfer function of BT.709, between linear light and the signal that a camera makes of it.
#pragma once

#include "core/image.h"
#include "core/status.h"

namespace vorlinde {

// Samples 0 to 2 of every pixel, where `vmin` is black and `vmax` is white; the straight part of the curve goes on
// below black, the rest above white. Fourth samples are neither read nor written. The images may be one and the same.
// Checks: range (BadGammaRange), null pointers, size, steps (they must be positive).
Status LinearToBt709_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, float vmin,
                            float vmax);
Status Bt709ToLinear_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, float vmin,
                            float vmax);

}  // namespace vorlinde
