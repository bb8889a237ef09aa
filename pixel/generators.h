// Synthetic test images: the same value in all four samples of each pixel.
//
// Checks: null pointer, step, size.
#pragma once

#include "core/image.h"
#include "core/status.h"

namespace vorlinde {

enum class RampKind : int32_t { AlongX = 0, AlongY = 1, AlongProduct = 2 };  // what the ramp grows with: x, y or x * y

// u * slope + offset. Bytes are rounded, halves up, and saturated. Any other kind writes nothing.
Status GenerateRamp_U8C4(uint8_t* dst, int32_t dstStep, ImageSize size, float offset, float slope, RampKind kind);
Status GenerateRamp_F32C4(float* dst, int32_t dstStep, ImageSize size, float offset, float slope, RampKind kind);

// Concentric rings that grow finer with the distance from the centre, down to four pixels at the top and bottom edges.
Status GenerateZonePlate_U8C4(uint8_t* dst, int32_t dstStep, ImageSize size);
Status GenerateZonePlate_F32C4(float* dst, int32_t dstStep, ImageSize size);

}  // namespace vorlinde
