// How resizes and warps make a pixel that lies between those of the source.
#pragma once

#include <cstdint>

namespace vorlinde {

enum class InterpolationKind : int32_t {
  Nearest = 1,
  Linear = 2,
  CubicLagrange = 4,  // passes through the source samples
  CubicBSpline = 5,   // smooth; region resize only, like the next two
  CubicCatmullRom = 6,
  CubicB05C03 = 7,  // B = 1/2, C = 3/10
  AreaAverage = 8,  // shrinks only
  Lanczos3 = 16,    // three lobes
};

// The argument `interpolation` of warps and region resizes: a kind, and in the highest bits one of their edge modes.
template <class EdgeMode = int32_t>
constexpr int32_t InterpolationCode(InterpolationKind kind, EdgeMode edges = {}) {
  return static_cast<int32_t>(kind) | static_cast<int32_t>(edges);
}

}  // namespace vorlinde
