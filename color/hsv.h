// Hue, saturation and value, one byte each. A full turn of the hue has 255 steps; red is 0, and 255 too.
// Both directions calculate in floats and round to nearest, halves up.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// Samples 0 to 2 hold R,G,B on one side and H,S,V on the other. The fourth samples of the source are ignored, those
// of the destination never written. The images may be one and the same. Steps may have either sign and are not checked.
VORLINDE_EACH_LEVEL(
    // Checks: null pointers, size.
    Status RgbToHsv_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status HsvToRgb_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);

    // Row kernels for pixels of type C3 and C4x; they check nothing.
    template <PixelType kType> void RgbToHsvRow(const uint8_t* src, uint8_t* dst, int64_t pixels);
    template <PixelType kType> void HsvToRgbRow(const uint8_t* src, uint8_t* dst, int64_t pixels);)
VORLINDE_DISPATCH(RgbToHsv_U8C4x);
VORLINDE_DISPATCH(HsvToRgb_U8C4x);

}  // namespace vorlinde
