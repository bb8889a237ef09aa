// The cubic through four samples A, B, C and D at -1, 0, 1 and 2, from its forward differences at A. The two directions
// add in different orders, and the last bits depend on that.
#pragma once

#ifndef CPU_LEVEL
#error "resize/cubic.h belongs in *.kernels.cpp files"
#endif

#include "core/simd.h"
#include "resize/kernels.h"

namespace vorlinde::LEVEL {

template <class Vector>
inline Vector CubicOfRows(const Vector (&taps)[4], const Vector (&weights)[4]) {
  const auto [a, b, c, d] = taps;
  const Vector d1 = b - a;
  const Vector d2 = (c - d1) - b;
  const Vector d3 = (((d - d2) - c) - c) + b;
  return ((d3 * weights[2] + d2 * weights[1]) + d1 * weights[0]) + a;
}

struct CubicNewton {
  static constexpr int kTaps = 4, kWeights = 4;

  static __m128 Horizontal(const __m128 (&taps)[4], const __m128 (&weights)[4]) {
    const auto [a, b, c, d] = taps;
    const __m128 d1 = b - a;
    const __m128 d2 = (c - b) - d1;
    const __m128 d3 = (((b - c) - c) + d) - d2;
    return ((a + d3 * weights[2]) + d2 * weights[1]) + d1 * weights[0];
  }
  static constexpr auto Vertical = CubicOfRows<Floats>;
};

// A faster way to the same bytes, and whether it serves these images in the calling thread.
ResizeKernel ResizeCubicByEstimate;
bool SuitsCubicEstimate(const ResizePlan& plan, std::span<const ResizePlane> planes);

}  // namespace vorlinde::LEVEL
