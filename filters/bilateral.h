// The bilateral filter smooths an image and keeps its edges. A pixel becomes the weighted mean of its window, in which
// a neighbour that lies k = max(|dx|, |dy|) pixels away and differs from it by d has the weight
//
//   exp(-k^2 / (2 spaceVariance)) * exp(-d^2 / (2 rangeVariance)).
//
// Both factors come from tables in a state. The caller asks for its size, builds it in memory of its own, and filters
// any number of images with it, at any CPU level.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// The precision of the weights where the filter uses integers.
enum class BilateralKind : int32_t { Weights14Bit = 100, Weights4Bit = 101 };

// It points into the buffer in which it lies, so that buffer cannot be moved or copied.
struct BilateralState {
  static constexpr int32_t kTag14Bit = 0x434d416c, kTag4Bit = 0x434d416d;

  int32_t tag;
  BilateralKind kind;
  int32_t radiusX;
  int32_t radiusY;
  const float* rangeWeights;  // for differences from -255 to 255
  const float* spaceWeights;  // for distances up to the larger radius, of either sign
  int32_t step;
  float* positionWeights;  // room for a window's space weights, in which the filter works
};

// Where the state lies in its buffer. The builder writes this to the buffer's first byte.
inline uint8_t BilateralStateOffset(const uint8_t* buffer) { return 8 - reinterpret_cast<uintptr_t>(buffer) % 8; }

// The bytes of the buffer, which may lie at any address.
// Checks: null pointer, size, mask size, kind (UnsupportedKind), a result that does not fit (BadMaskSize).
Status BilateralStateSize(BilateralKind kind, ImageSize size, FilterMaskSize mask, int32_t* bytes);

// Only neighbours whose dx and dy are multiples of `step` take part. The radii are (mask - 1) / 2, rounded down to such
// a multiple. Range weights end at the difference sqrt(rangeVariance * (ln(cells of the mask) + 6.3) * 1.42), and
// space weights at the same distance, whatever spaceVariance is. The centre has the weight 1.
// Checks: null pointer, mask size, variances or a step that are not above 0 (BadArgument), kind (UnsupportedKind), a
// radius above 255 (BadMaskSize).
Status InitBilateralState(BilateralKind kind, FilterMaskSize mask, float rangeVariance, float spaceVariance,
                          int32_t step, uint8_t* buffer);

// The window is centred. Its radii are mask / 2, rounded down to a multiple of the state's step: a state that was built
// for an even mask may refuse that very mask. The caller supplies the border. The destination must not overlap what is
// read, and a state serves one call at a time.
//
// Floats are added in the order of the window's rows and columns, and halves are rounded up. Levels 1 to 4 have another
// formula for square windows of radius 1 to 4 at step 1, and of radius 2 or 4 at step 2: weights are rounded to the
// bits of the state's kind, sums are exact, and halves go to the even neighbour. With 14 bits that is within 1 of
// level 0. With 4 bits, weights of up to 1 / 32 vanish, and results may be far from it.
//
// Checks: null pointers, size, steps that are not positive, mask size, a buffer with a wrong offset or tag (BadState),
// radii above those of the state (BadMaskSize).
VORLINDE_EACH_LEVEL(  //
    Status BilateralFilter_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                FilterMaskSize mask, uint8_t* stateBuffer);)
VORLINDE_DISPATCH(BilateralFilter_U8C1);

}  // namespace vorlinde
