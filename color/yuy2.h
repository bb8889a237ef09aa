// Packed 4:2:2 images (YUY2): two neighbouring pixels share four bytes, Y0 Cb Y1 Cr, in the video range of BT.601.
//
// Weights have 16 fraction bits. Colours are rounded down and limited to 0 to 255. Luma is rounded to nearest, halves
// up, and so is the mean chroma of two R,G,B pixels; that of B,G,R,A pixels is rounded down after 1/8 is added.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// An odd last pixel is stored as its Y and Cb alone; it is shown with the Cr before them. Steps may have either sign
// and are not checked. Levels 1 to 4 use 16-bit products: a sample may differ from level 0 by one.
// Checks: null pointers, size.
VORLINDE_EACH_LEVEL(
    // Images of B,G,R,A pixels, at least two pixels wide. The alpha of the source is ignored; `alpha` goes to all
    // pixels.
    Status BgraToYuy2_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status Yuy2ToBgra_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                           uint8_t alpha);

    // Images of R,G,B pixels. The only pixel of a one pixel wide image has one chroma byte for both Cb and Cr.
    Status RgbToYuy2_U8C3(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status Yuy2ToRgb_U8C3(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);)
VORLINDE_DISPATCH(BgraToYuy2_U8C4);
VORLINDE_DISPATCH(Yuy2ToBgra_U8C4);
VORLINDE_DISPATCH(RgbToYuy2_U8C3);
VORLINDE_DISPATCH(Yuy2ToRgb_U8C3);

}  // namespace vorlinde
