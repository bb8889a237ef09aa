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
// The first six kinds premultiply both images themselves; the other six take them premultiplied.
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

// Steps may have either sign and are not checked. The destination may be either source.
// Checks: null pointers, size, kind (BadCompositionKind).
VORLINDE_EACH_LEVEL(
    // The fourth sample of each pixel is its alpha.
    Status AlphaCompose_U8C4(const uint8_t* a, int32_t aStep, const uint8_t* b, int32_t bStep, uint8_t* dst,
                             int32_t dstStep, ImageSize size, AlphaCompositionOp op);

    // Row kernels; they check nothing.
    void ComposeRow_U8C4(const uint8_t* a, const uint8_t* b, uint8_t* dst, int64_t pixels, AlphaCompositionOp op);)
VORLINDE_DISPATCH(AlphaCompose_U8C4);

}  // namespace vorlinde
