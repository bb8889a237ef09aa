// The codes that all resizes share.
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

enum class ResizeSampleType : int32_t { U8 = 0, U16 = 1, F32 = 2, S16 = 3 };

// How many samples of a pixel are resized. C3 serves three-sample pixels and four-sample ones that keep their fourth.
enum class ResizeLayout : int32_t { C1 = 1, C3 = 3, C4 = 4 };

// What a factor means: the source pixels from one destination pixel to the next, or destination size / source size.
enum class ResizeCoordinateMode : int32_t { SourceSteps = 0, ScaleFactors = 1 };

}  // namespace vorlinde
