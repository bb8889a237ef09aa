// A matrix that mixes the first three samples of every pixel.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// Row c makes sample c: its weights for the samples 0, 1 and 2, and a constant in the samples' own units.
struct ColorMatrix3x4 {
  float rows[3][4];
};

// Where a planar image has its planes 1 and 2, in bytes from plane 0.
struct ColorMatrixPlaneOffsets {
  int64_t src[2];
  int64_t dst[2];
};

// The fourth samples of the source are ignored, those of the destination never written. The images may be one and the
// same.
// Checks: null pointers, size, steps (they must be positive).
VORLINDE_EACH_LEVEL(
    Status ColorMatrix_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                              const ColorMatrix3x4* matrix);
    Status ColorMatrix_F32C4xInPlace(float* data, int32_t step, ImageSize size, const ColorMatrix3x4* matrix);
    // Results are rounded, halves to even, and limited to 0 to 255.
    Status ColorMatrix_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                             const ColorMatrix3x4* matrix);

    // Row kernels for float, uint8_t, uint16_t and int16_t samples; they check nothing. Integers are rounded the way
    // the calling thread rounds.
    // Pixels of type C3 or C4x.
    template <PixelType kType, class Sample>
    void ColorMatrixRow(const Sample* src, Sample* dst, int64_t pixels, const ColorMatrix3x4& matrix);
    template <class Sample>
    void ColorMatrixPlanarRow(const Sample* src, Sample* dst, const ColorMatrixPlaneOffsets& offsets, int64_t pixels,
                              const ColorMatrix3x4& matrix);)
VORLINDE_DISPATCH(ColorMatrix_F32C4x);
VORLINDE_DISPATCH(ColorMatrix_F32C4xInPlace);
VORLINDE_DISPATCH(ColorMatrix_U8C4x);

}  // namespace vorlinde
