// Fast ways to the means of small areas that all have one shape.
#pragma once

#include <span>

#include "core/cpu_level.h"
#include "resize/area_plan.h"

namespace vorlinde {

// Does what AverageAreas does, to the bit, or answers NotSupported if it has no way for the plan.
VORLINDE_EACH_LEVEL(Status AverageBlocks(const AreaPlan& plan, std::span<const ResizePlane> planes, Scratch& scratch);)

}  // namespace vorlinde
