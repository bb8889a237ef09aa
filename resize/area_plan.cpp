// Every span starts where the one before it ends, and is as long as the ratio says. A source position that two spans
// meet in is shared between them; if they meet 1e-7 or less from its edge, one of them has it whole.
#include "resize/area_plan.h"

#include <algorithm>
#include <cmath>

#include "resize/plan.h"

namespace vorlinde {
namespace {

constexpr double kTolerance = 1e-7;

double RatioOf(double factor) {
  const double ratio = 1 / factor, whole = std::floor(ratio);
  return ratio - whole < kTolerance ? whole : ratio;
}

AreaParts PartsOf(double ratio, int32_t count) {
  for (int32_t each = 1; each * ratio <= 128.5; ++each) {
    const double covered = std::round(each * ratio);
    // Up to the last destination position, areas drift by less than a millionth of a part.
    if (std::abs(each * ratio - covered) * count < 1e-6) return {each, static_cast<int32_t>(covered)};
  }
  return {};
}

}  // namespace

AreaSpan AreaWalk::Next() {
  const double before = 1 - used_;
  const double rest = ratio_ - before;
  const double whole = std::floor(rest + kTolerance);
  used_ = rest - whole;

  // The sum of many ratios may be a little too long.
  const int64_t first = std::min(position_, length_ - 1);
  const int64_t end = std::min(first + 1 + static_cast<int64_t>(whole), length_);
  position_ = end;
  const int64_t begin = before == 1 ? first : first + 1;
  return {static_cast<int32_t>(begin), static_cast<int32_t>(end - begin), before == 1 ? 0 : before,
          used_ > kTolerance && end < length_ ? used_ : 0};
}

double AreaPlan::WholeArea() const {
  return xRatio == std::floor(xRatio) && yRatio == std::floor(yRatio) ? xRatio * yRatio : 0;
}

AreaParts AreaPlan::ColumnParts() const { return PartsOf(xRatio, dstSize.width); }
AreaParts AreaPlan::RowParts() const { return PartsOf(yRatio, dstSize.height); }

bool AreaPlan::SuitsWholeNumbers() const {
  const int area = ColumnParts().covered * RowParts().covered;
  if (area < 2 || area > 128) return false;
  if (area % 2 != 0) return true;  // there are no halves, and no mean is so close to one that shares could err
  if (area != WholeArea()) return false;
  // Where the scale is not exact, a half may come out just below.
  for (int mean = 1; mean <= 255; ++mean) {
    const int sum = mean * area - area / 2;
    if (static_cast<int>(sum * scale + 0.5) != mean) return false;
  }
  return true;
}

Status PlanAreaResize(const ResizeRequest& request, AreaPlan* plan) {
  const ImageRect src = ClippedSource(request);
  plan->srcRect = src;
  plan->dstSize = {ReachedPixels(src.width * request.xFactor, request.dstSize.width),
                   ReachedPixels(src.height * request.yFactor, request.dstSize.height)};
  if (plan->dstSize.IsEmpty()) return Status::DestinationSizeZero;

  // A source smaller than one destination pixel is the whole area of that pixel.
  const double xFactor = std::max(request.xFactor, 1.0 / src.width);
  const double yFactor = std::max(request.yFactor, 1.0 / src.height);
  plan->xRatio = std::min<double>(RatioOf(xFactor), src.width);
  plan->yRatio = std::min<double>(RatioOf(yFactor), src.height);
  plan->scale = xFactor * yFactor;

  plan->columns = MakeBuffer<AreaSpan>(plan->dstSize.width);
  if (!plan->columns) return Status::NoMemory;
  AreaWalk walk(plan->xRatio, src.width);
  for (int64_t x = 0; x < plan->dstSize.width; ++x) plan->columns[x] = walk.Next();
  return Status::Ok;
}

}  // namespace vorlinde
