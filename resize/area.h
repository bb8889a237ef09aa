// Shrinking by area averages: every destination pixel becomes the mean of the source area that it covers.
#pragma once

#include "core/cpu_level.h"
#include "core/status.h"

namespace vorlinde {

struct ResizeRequest;

// Serves both factors up to 1 and the sample types U8, U16 and F32. Factors are scale factors, shifts do not count.
VORLINDE_EACH_LEVEL(
    // Checks: those of every resize, with BadInterpolation for a factor above 1 and NotSupported for S16.
    Status AreaResizeFront(const ResizeRequest& request);)
VORLINDE_DISPATCH(AreaResizeFront);

}  // namespace vorlinde
