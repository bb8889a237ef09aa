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

}  // namespace vorlinde
