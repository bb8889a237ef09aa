// The columns whose areas lie inside the source go to the kernel in strips. A column that reaches over an edge, or has
// too little room even alone, is added up in pieces.
//
// Every strip walks from the first column to its own. That costs little: the work buffer grows with the width, so the
// number of strips does not.
#include "region_resize/area.h"

#include "region_resize/core.h"
#include "resize/area.h"

namespace vorlinde::LEVEL {

Status AverageRegion(const RegionResizePlan& region, ImageSize srcSize, const ResizeImages& images, Scratch& scratch) {
  const AreaPlan plan = PlanAreas(region, srcSize, images.format);
  const auto inPieces = [&](AxisRun run) {
    for (int32_t x = run.begin; x < run.end; ++x) {
      AverageAreasInPieces(plan.Part({x, x + 1}), images.From(x, 0).Planes());
    }
    return Status::Ok;
  };
  const AxisRun interior = plan.Interior();
  inPieces({0, interior.begin});
  inPieces({interior.end, region.width});
  return ResizeInStrips(interior, scratch, [&](AxisRun strip, Scratch& rest) {
    const Status status = AverageAreas(plan.Part(strip), images.From(strip.begin, 0).Planes(), rest);
    return status == Status::NoMemory && strip.Count() == 1 ? inPieces(strip) : status;
  });
}

}  // namespace vorlinde::LEVEL
