// The rim of a region: the pixels that have a tap outside the source, where its edge is repeated.
#pragma once

#include "core/cpu_level.h"
#include "resize/plan.h"

namespace vorlinde {

// Each writes what lies outside the Interior of the plan's columns or rows, for 2, 4 and 6 taps, and needs no memory.
VORLINDE_EACH_LEVEL(  //
    void LinearBorder(const ResizePlan& plan, const ResizePlane& plane);
    void CubicBorder(const ResizePlan& plan, const ResizePlane& plane);
    void LanczosBorder(const ResizePlan& plan, const ResizePlane& plane);)

}  // namespace vorlinde
