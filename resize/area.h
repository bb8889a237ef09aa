// Shrinking by area averages: every destination pixel becomes the mean of the source area that it covers.
#pragma once

#include <span>

#include "core/cpu_level.h"
#include "core/status.h"
#include "resize/area_plan.h"

namespace vorlinde {

VORLINDE_EACH_LEVEL(
    // Whole images. Serves both factors up to 1 and the sample types U8, U16 and F32. Factors are scale factors, shifts
    // do not count.
    // Checks: those of every resize, with BadInterpolation for a factor above 1 and NotSupported for S16.
    Status AreaResizeFront(const ResizeRequest& request);

    // The one kernel of every format: ResizeAreaAverage for whole images; for regions, AreaAverageIntRatio if the plan
    // is whole, and AreaAverageFracRatio if not. The column spans must lie inside the source, and the destinations
    // begin at the first column that is not skipped. It answers NoMemory, before it writes, or Ok.
    Status AverageAreas(const AreaPlan& plan, std::span<const ResizePlane> planes, Scratch& scratch);
    // The same bits for a plan of one column, however wide its span is and wherever it lies. It needs no scratch.
    void AverageAreasInPieces(const AreaPlan& plan, std::span<const ResizePlane> planes);)
VORLINDE_DISPATCH(AreaResizeFront);

}  // namespace vorlinde
