// Full-range YUV and video-range YCbCr (BT.601), three bytes for every pixel.
//
// Weights have 16 fraction bits, and results are limited to 0 to 255. RgbToYCbCr rounds to nearest, halves up. The
// other three round down; U and V are made from B - Y and R - Y, which are rounded to nearest first.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// Samples 0 to 2 hold R,G,B on one side and Y,U,V or Y,Cb,Cr on the other. The fourth samples of the source are
// ignored, those of the destination never written. The images may be one and the same.
// Steps may have either sign and are not checked.
// Checks: null pointers, size.
VORLINDE_EACH_LEVEL(
    Status RgbToYuv_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status YuvToRgb_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status RgbToYCbCr_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status YCbCrToRgb_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);)
VORLINDE_DISPATCH(RgbToYuv_U8C4x);
VORLINDE_DISPATCH(YuvToRgb_U8C4x);
VORLINDE_DISPATCH(RgbToYCbCr_U8C4x);
VORLINDE_DISPATCH(YCbCrToRgb_U8C4x);

}  // namespace vorlinde
