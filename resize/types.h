// The codes that all resizes share.
#pragma once

#include <cstdint>

#include "core/interpolation.h"

namespace vorlinde {

enum class ResizeSampleType : int32_t { U8 = 0, U16 = 1, F32 = 2, S16 = 3 };

// How many samples of a pixel are resized. C3 serves three-sample pixels and four-sample ones that keep their fourth.
enum class ResizeLayout : int32_t { C1 = 1, C3 = 3, C4 = 4 };

// What a factor means: the source pixels from one destination pixel to the next, or destination size / source size.
enum class ResizeCoordinateMode : int32_t { SourceSteps = 0, ScaleFactors = 1 };

}  // namespace vorlinde
