// Every span starts where the one before it ends, and is as long as the ratio says. A source position that two spans
// meet in is shared between them; if they meet 1e-7 or less from its edge, the smaller share is dropped.
#include "resize/area_plan.h"

#include <algorithm>
#include <cmath>

namespace vorlinde {
namespace {

// A ratio that lies just above a whole number counts as that number.
double RatioOf(double factor) {
  const double ratio = 1 / factor, whole = std::floor(ratio);
  return ratio - whole < kAreaTolerance ? whole : ratio;
}

bool LiesInside(const AreaSpan& span, int64_t length) { return span.first() >= 0 && span.end() <= length; }

// The sum of many ratios may be a little too long.
void CutOff(int64_t length, AreaSpan* span) {
  span->begin = std::min(span->begin, length);
  span->whole = static_cast<int32_t>(std::min<int64_t>(span->whole, length - span->begin));
  if (span->begin + span->whole == length) span->behind = 0;
}

// Makes one share of all that stands for the source's first position, and one of all that stands for its last.
void MultiplyEdges(int64_t length, AreaSpan* span) {
  const auto take = [span](int64_t positions) {
    const auto taken = static_cast<int32_t>(std::min<int64_t>(positions, span->whole));
    span->whole -= taken;
    return taken;
  };
  if (length == 1 || span->end() <= 1 || span->first() >= length - 1) {
    *span = {span->end() <= 1 ? 1 : length, 0, 0, span->before + span->whole + span->behind, 0};
    return;
  }
  if (span->first() < 0) {
    span->before += take(1 - span->begin);
    span->begin = 1;
  }
  if (span->end() > length) span->behind += take(span->begin + span->whole - (length - 1));
}

AreaEdge EdgeOf(const AreaPlan& plan) {
  if (!plan.repeatsEdge) return AreaEdge::CutOff;
  return plan.NeedsDoubles() ? AreaEdge::Multiplied : AreaEdge::Repeated;
}

}  // namespace

bool AreaAxis::IsWhole() const { return lead == 0 && ratio == std::floor(ratio); }

bool AreaAxis::IsPowerOfTwo() const { return lead == 0 && (ratio == 2 || ratio == 4 || ratio == 8 || ratio == 16); }

AreaParts AreaAxis::Parts() const {
  for (int32_t each = 1; lead == 0 && each * ratio <= 128.5; ++each) {
    const double covered = std::round(each * ratio);
    // Up to the last destination position, areas drift by less than a millionth of a part.
    if (std::abs(each * ratio - covered) * (skipped + count) < 1e-6) return {each, static_cast<int32_t>(covered)};
  }
  return {};
}

AreaWalk::AreaWalk(const AreaAxis& axis, AreaEdge edge, bool keepsShares)
    : axis_(axis), edge_(edge), keepsShares_(keepsShares), shared_(axis.first - (axis.lead == 0)), left_(axis.lead) {
  if (axis.IsWhole() && axis.skipped > 0) {
    shared_ = axis.first + axis.skipped * static_cast<int64_t>(axis.ratio);
    left_ = 1;
  } else {
    for (int32_t i = 0; i < axis.skipped; ++i) Next();
  }
}

// A first span without a lead counts its whole positions without the tolerance.
AreaSpan AreaWalk::Next() {
  const double rest = axis_.ratio - left_;
  const auto whole = static_cast<int32_t>(left_ == 0 ? rest : rest + kAreaTolerance);
  const double used = rest - whole;
  AreaSpan span{shared_ + 1, whole, 0, left_ > kAreaTolerance ? left_ : 0, used > kAreaTolerance ? used : 0};
  shared_ = span.begin + whole;
  left_ = 1 - used;

  if (edge_ == AreaEdge::CutOff) CutOff(axis_.srcLength, &span);
  if (edge_ == AreaEdge::Multiplied && !LiesInside(span, axis_.srcLength)) MultiplyEdges(axis_.srcLength, &span);
  if (span.before == 1 && !keepsShares_) span = {span.begin - 1, span.whole + 1, 0, 0, span.behind};
  span.place = (span.begin - axis_.first) & 3;
  return span;
}

// Only partial sums can tell a share of 1 from a whole column. Areas of whole columns and rows have no shares.
AreaWalk AreaPlan::WalkColumns() const { return {columns, EdgeOf(*this), HasPartialSums() && !IsWhole()}; }
AreaWalk AreaPlan::WalkRows() const { return {rows, EdgeOf(*this), false}; }

AreaPlan AreaPlan::Part(AxisRun strip) const {
  AreaPlan part = *this;
  part.columns.skipped += strip.begin;
  part.columns.count = strip.Count();
  return part;
}

AxisRun AreaPlan::Interior() const {
  const auto inside = [this](int32_t x) {
    return LiesInside(Part({x, x + 1}).WalkColumns().Next(), columns.srcLength);
  };
  AxisRun run{0, columns.count};
  while (run.Count() > 0 && !inside(run.begin)) ++run.begin;
  while (run.Count() > 0 && !inside(run.end - 1)) --run.end;
  return run;
}

// Integer sums of whole samples have to be exact. In other sums, each addition errs by up to 2^-24 of what is summed up
// so far, half of the sum on average; together that has to be less than half a unit of the mean. Of a float, the first
// 12 bits have to be right.
bool AreaPlan::NeedsDoubles() const {
  const ResizeSampleType type = format.sampleType;
  const int units = type == ResizeSampleType::U8    ? UINT8_MAX
                    : type == ResizeSampleType::U16 ? UINT16_MAX
                    : type == ResizeSampleType::S16 ? -INT16_MIN
                                                    : 1 << 12;
  const bool exact = type != ResizeSampleType::F32 && IsWhole();
  return (exact ? columns.ratio * rows.ratio : columns.ratio + rows.ratio + 8) * units > 1 << 24;
}

// A ratio a little below 8 can have runs of 8.
bool AreaPlan::HasPartialSums() const { return format.pixelType == PixelType::C1 && !leftToRight && columns.ratio > 7; }

bool AreaPlan::SuitsWholeNumbers() const {
  if (format.sampleType != ResizeSampleType::U8) return false;
  const int area = columns.Parts().covered * rows.Parts().covered;
  if (area < 2 || area > 128) return false;
  if (area % 2 != 0) return true;  // there are no halves, and no mean is so close to one that shares could err
  if (!IsWhole()) return false;
  // Where the scale is not exact, a half may come out just below.
  for (int mean = 1; mean <= 255; ++mean) {
    const int sum = mean * area - area / 2;
    if (static_cast<int>(sum * scale + 0.5) != mean) return false;
  }
  return true;
}

Status PlanAreaResize(const ResizeRequest& request, ResizeFormat format, AreaPlan* plan) {
  const ImageRect src = ClippedSource(request);
  const ImageSize dstSize{ReachedPixels(src.width * request.xFactor, request.dstSize.width),
                          ReachedPixels(src.height * request.yFactor, request.dstSize.height)};
  if (dstSize.IsEmpty()) return Status::DestinationSizeZero;
  if (format.sampleType == ResizeSampleType::S16) return Status::NotSupported;

  // A source smaller than one destination pixel is the whole area of that pixel.
  const auto fitted = [](double factor, int32_t length) { return RatioOf(factor) > length ? 1.0 / length : factor; };
  const double xFactor = fitted(request.xFactor, src.width), yFactor = fitted(request.yFactor, src.height);
  const auto axis = [](int32_t first, int32_t length, double factor, int32_t count) {
    return AreaAxis{first + length, first, 0, std::min<double>(RatioOf(factor), length), count, 0};
  };
  const AreaAxis columns = axis(src.x, src.width, xFactor, dstSize.width);
  const AreaAxis rows = axis(src.y, src.height, yFactor, dstSize.height);
  *plan = {.format = format,
           .columns = columns,
           .rows = rows,
           .scale = xFactor * yFactor,
           .repeatsEdge = false,
           .leftToRight = columns.IsWhole() && !rows.IsWhole()};
  return Status::Ok;
}

}  // namespace vorlinde
