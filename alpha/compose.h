// Composition of an image A with an image B below it.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// The result adds up a share of each image, both premultiplied, and is premultiplied itself. With a and b as the alphas
// of A and B, from 0 to 1:
//
//          A        B
//   Over   1        1 - a
//   In     b        0
//   Out    1 - b    0
//   Atop   b        1 - a
//   Xor    1 - b    1 - a
//   Plus   1        1
//
// The first six kinds premultiply both images themselves; the other six take them premultiplied. Each product of
// two bytes is floor(x * y / 255), first with the image's own alpha and then with its share; the sum stops at 255. The
// alpha of Atop is exactly that of B.
enum class AlphaCompositionOp : int32_t {
  Over = 0,
  In = 1,
  Out = 2,
  Atop = 3,
  Xor = 4,
  Plus = 5,
  OverPremultiplied = 6,
  InPremultiplied = 7,
  OutPremultiplied = 8,
  AtopPremultiplied = 9,
  XorPremultiplied = 10,
  PlusPremultiplied = 11,
};
inline constexpr uint32_t kAlphaCompositionOps = 12;

VORLINDE_EACH_LEVEL(
    // The destination may be either source. Steps may have either sign and are not checked.
    // Checks: null pointers, size, kind (BadCompositionKind).

    // The fourth sample of each pixel is its alpha.
    Status AlphaCompose_U8C4(const uint8_t* a, int32_t aStep, const uint8_t* b, int32_t bStep, uint8_t* dst,
                             int32_t dstStep, ImageSize size, AlphaCompositionOp op);
    // Each image has one alpha, the low byte of its argument; all four samples of a pixel are colours.
    Status AlphaComposeConstant_U8C4(const uint8_t* a, int32_t aStep, int32_t alphaA, const uint8_t* b, int32_t bStep,
                                     int32_t alphaB, uint8_t* dst, int32_t dstStep, ImageSize size,
                                     AlphaCompositionOp op);

    // Row kernels; they check nothing. The destination may be any of the sources.
    void ComposeRow_U8C4(const uint8_t* a, const uint8_t* b, uint8_t* dst, int64_t pixels, AlphaCompositionOp op);

    // The others never touch a row that the kind has no use for, so it may be null: In and Out take nothing from B.
    void ComposeConstantRow_U8(const uint8_t* a, uint8_t alphaA, const uint8_t* b, uint8_t alphaB, uint8_t* dst,
                               int64_t samples, AlphaCompositionOp op);
    // The fourth samples of the destination are written back with their own value.
    void ComposeConstantRow_U8C4x(const uint8_t* a, uint8_t alphaA, const uint8_t* b, uint8_t alphaB, uint8_t* dst,
                                  int64_t pixels, AlphaCompositionOp op);
    // One colour of images that keep each channel and the alpha in planes of their own.
    void ComposeColorPlaneRow_U8(const uint8_t* a, const uint8_t* alphaA, const uint8_t* b, const uint8_t* alphaB,
                                 uint8_t* dst, int64_t samples, AlphaCompositionOp op);
    // The alpha that belongs to those colours.
    void ComposeAlphaPlaneRow_U8(const uint8_t* alphaA, const uint8_t* alphaB, uint8_t* dst, int64_t samples,
                                 AlphaCompositionOp op);)
VORLINDE_DISPATCH(AlphaCompose_U8C4);
VORLINDE_DISPATCH(AlphaComposeConstant_U8C4);
VORLINDE_DISPATCH(ComposeRow_U8C4);
VORLINDE_DISPATCH(ComposeConstantRow_U8);
VORLINDE_DISPATCH(ComposeConstantRow_U8C4x);
VORLINDE_DISPATCH(ComposeColorPlaneRow_U8);
VORLINDE_DISPATCH(ComposeAlphaPlaneRow_U8);

}  // namespace vorlinde
