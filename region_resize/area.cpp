// The area of destination column x reaches from x * invXFactor + xSourceShift to where that of the next column begins.
// Only the start of the first is computed so; from there on, the walk of all area averages finds them.
#include "region_resize/area.h"

#include <cmath>

namespace vorlinde {
namespace {

// A start that leaves no lead worth a share lies on the nearest whole position, which may be the next one.
AreaAxis AxisOf(int32_t dstBegin, int32_t count, double ratio, double shift, int32_t srcLength) {
  const double start = dstBegin * ratio + shift;
  const double first = std::floor(start);
  const double covered = 1 - start + first, lead = covered - std::trunc(covered);
  if (lead <= kAreaTolerance) return {srcLength, std::llround(start), 0, ratio, count, 0};
  return {srcLength, static_cast<int64_t>(first), lead, ratio, count, 0};
}

bool IsNearlyWhole(const AreaAxis& axis) {
  return axis.lead == 0 && axis.ratio - std::floor(axis.ratio) <= kAreaTolerance;
}

// Such areas add their columns from left to right, even those of one channel.
bool IsPowerOfTwoInside(const AreaAxis& axis) {
  return axis.IsPowerOfTwo() && axis.first >= 0 && axis.first + axis.count * axis.ratio <= axis.srcLength;
}

}  // namespace

AreaPlan PlanAreas(const RegionResizePlan& region, ImageSize srcSize, ResizeFormat format) {
  AreaAxis columns = AxisOf(region.x0, region.width, region.invXFactor, region.xSourceShift, srcSize.width);
  AreaAxis rows = AxisOf(region.y0, region.height, region.invYFactor, region.ySourceShift, srcSize.height);
  if (IsNearlyWhole(columns) && IsNearlyWhole(rows)) {
    columns.ratio = std::floor(columns.ratio);
    rows.ratio = std::floor(rows.ratio);
  }
  return {.format = format,
          .columns = columns,
          .rows = rows,
          .scale = region.areaScale,
          .repeatsEdge = true,
          .leftToRight = IsPowerOfTwoInside(columns) && IsPowerOfTwoInside(rows)};
}

}  // namespace vorlinde
