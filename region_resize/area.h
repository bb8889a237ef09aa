// Area averages of a region: those of whole images, with a start anywhere and a repeated edge.
#pragma once

#include "core/cpu_level.h"
#include "region_resize/plan.h"
#include "resize/area_plan.h"

namespace vorlinde {

AreaPlan PlanAreas(const RegionResizePlan& region, ImageSize srcSize, ResizeFormat format);

// The destinations begin at the region's first pixel. A small scratch costs time, but any will do.
VORLINDE_EACH_LEVEL(  //
    Status AverageRegion(const RegionResizePlan& region, ImageSize srcSize, const ResizeImages& images,
                         Scratch& scratch);)

}  // namespace vorlinde
