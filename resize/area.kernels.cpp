// The rows that a destination row covers are added up, sample by sample, into one row of sums. There the columns that a
// destination pixel covers are added up. A scale turns the sums of areas into their means.
//
// Sums are floats. Areas of so many pixels that floats would spoil the result have doubles. Some small areas have
// faster ways to the same bits: see area_blocks.kernels.cpp.
//
// The loops over a row are functions of their own, never inlined: inside a larger one they would run out of registers.
#include "resize/area.h"

#include <algorithm>

#include "core/map_row.h"
#include "resize/area_blocks.h"
#include "resize/area_sums.h"

namespace vorlinde::LEVEL {
namespace {

// Adds up the rows of a span from the top. A zero follows the sums, so that three channels can be read as four.
template <class Sample, class Sum>
[[gnu::noinline]] void AddRowsToAreaSum(AreaSourceRows<Sample> src, AreaSpan span, int64_t samples, Sum* sums) {
  using Sums = AreaSums<Sum, 16>;
  constexpr int kTogether = 8;  // rows that meet in registers; many more would push each other out of the cache
  const Sample *const above = src[span.begin - 1], *const below = src[span.begin + span.whole];
  for (int64_t done = 0; done == 0 || done < span.whole; done += kTogether) {
    const int64_t count = std::min<int64_t>(span.whole - done, kTogether);
    const double before = done == 0 ? span.before : 0, behind = done + count == span.whole ? span.behind : 0;
    const int64_t ahead = count * src.rows.step;
    const Sample* rows[kTogether];
#pragma GCC unroll 1
    for (int64_t y = 0; y < count; ++y) rows[y] = src[span.begin + done + y];
    WalkRow<16>(
        samples, [&](int64_t i, auto block) __attribute__((always_inline)) {
          Sums sum = done == 0 ? Sums{} : Sums::Of(block.In(sums + i));
          if (before > 0) sum += Sums::ShareOf(block.In(above + i), before);
#pragma GCC unroll 1
          for (int64_t y = 0; y < count; ++y) {
            sum += Sums::Of(block.In(rows[y] + i));
            Prefetch(rows[y] + i, ahead);  // the rows that come next
          }
          if (behind > 0) sum += Sums::ShareOf(block.In(below + i), behind);
          sum.Store(block.Out(sums + i));
        });
  }
  sums[samples] = 0;
}

// Makes a destination pixel from the sums of its columns.
template <PixelType kType, class Sum, class Sample, class Column>
[[gnu::always_inline]] inline void AveragePixel(const AreaSpan& span, bool partialSums, Column&& column, double scale,
                                                Sample* dst) {
  using Sums = AreaSums<Sum, kType == PixelType::C1 ? 1 : 4>;
  const Sums sum = AddColumns<Sums>(span, kType == PixelType::C1 && partialSums, column);
  sum.template StoreMeans<ChannelsOf(kType)>(dst, scale);
}

// The spans count their columns from the first of the sums.
template <PixelType kType, class Sum, class Sample>
[[gnu::noinline]] void AverageRow(const Sum* sums, std::span<const AreaSpan> spans, bool partialSums, double scale,
                                  Sample* dst) {
  const auto column = [sums](int64_t x) { return sums + x * SamplesOf(kType); };
  for (const AreaSpan& span : spans) {
    AveragePixel<kType, Sum>(span, partialSums, column, scale, dst);
    dst += SamplesOf(kType);
  }
}

template <class Sample, class Sum>
[[gnu::noinline]] Status AverageStrip(const AreaPlan& plan, std::span<const ResizePlane> planes, Scratch& scratch,
                                      decltype(AverageRow<PixelType::C1, Sum, Sample>) averageRow) {
  const PixelType type = plan.format.pixelType;
  AreaSpan* const table = scratch.Take<AreaSpan>(plan.columns.count);
  if (scratch.RanOut()) return Status::NoMemory;
  const std::span spans(table, plan.columns.count);
  AreaWalk columns = plan.WalkColumns();
  for (AreaSpan& span : spans) span = columns.Next();
  const int64_t first = spans.front().first();
  for (AreaSpan& span : spans) span.begin -= first;

  const int64_t samples = RowSamples(type, spans.back().end());
  Sum* const sums = scratch.Take<Sum>(samples + 1);
  if (scratch.RanOut()) return Status::NoMemory;

  const bool partialSums = plan.HasPartialSums();
  for (const ResizePlane& plane : planes) {
    const AreaSourceRows<Sample> src(plan, plane, first);
    const Rows dst{static_cast<Sample*>(plane.dst), plane.dstStep};
    AreaWalk rows = plan.WalkRows();
    for (int64_t y = 0; y < plan.rows.count; ++y) {
      AddRowsToAreaSum(src, rows.Next(), samples, sums);
      averageRow(sums, spans, partialSums, plan.scale, dst[y]);
    }
  }
  return Status::Ok;
}

// The sums of an area's columns, made piece by piece as they are asked for. Columns outside the source repeat its edge.
template <class Sample, class Sum>
class ColumnsInPieces {
 public:
  ColumnsInPieces(const AreaPlan& plan, const ResizePlane& plane, const AreaSpan& columns, const AreaSpan& rows)
      : plan_(plan),
        plane_(plane),
        rows_(rows),
        last_(std::clamp<int64_t>(columns.end(), 1, plan.columns.srcLength) - 1) {}

  [[gnu::noinline]] const Sum* operator()(int64_t x) {
    const PixelType type = plan_.format.pixelType;
    x = std::clamp<int64_t>(x, 0, last_);
    if (x >= end_) {
      first_ = x;
      end_ = std::min(x + kColumns, last_ + 1);
      AddRowsToAreaSum(AreaSourceRows<Sample>(plan_, plane_, x), rows_, RowSamples(type, end_ - x), sums_);
    }
    return sums_ + (x - first_) * SamplesOf(type);
  }

 private:
  static constexpr int kColumns = 64;

  const AreaPlan& plan_;
  const ResizePlane& plane_;
  AreaSpan rows_;
  int64_t last_;
  int64_t first_ = 0, end_ = 0;  // the columns whose sums are there
  Sum sums_[4 * kColumns + 1];
};

template <class Sample, PixelType kType, class Sum>
void AverageColumnInPieces(const AreaPlan& plan, const ResizePlane& plane) {
  const AreaSpan span = plan.WalkColumns().Next();
  const bool partialSums = plan.HasPartialSums();
  const Rows dst{static_cast<Sample*>(plane.dst), plane.dstStep};
  AreaWalk rows = plan.WalkRows();
  for (int64_t y = 0; y < plan.rows.count; ++y) {
    ColumnsInPieces<Sample, Sum> columns(plan, plane, span, rows.Next());
    AveragePixel<kType, Sum>(span, partialSums, columns, plan.scale, dst[y]);
  }
}

// Returns run.operator()<Sample, kType, Sum>() for the plan.
template <class Run>
auto ForFormatAndSums(const AreaPlan& plan, Run run) {
  return ForFormat(plan.format, [&, doubles = plan.NeedsDoubles()]<class Sample, PixelType kType>() {
    return doubles ? run.template operator()<Sample, kType, double>() : run.template operator()<Sample, kType, float>();
  });
}

}  // namespace

Status AverageAreas(const AreaPlan& plan, std::span<const ResizePlane> planes, Scratch& scratch) {
  if (const Status status = AverageBlocks(plan, planes, scratch); status != Status::NotSupported) return status;
  return ForFormatAndSums(plan, [&]<class Sample, PixelType kType, class Sum>() {
    return AverageStrip<Sample, Sum>(plan, planes, scratch, AverageRow<kType, Sum, Sample>);
  });
}

void AverageAreasInPieces(const AreaPlan& plan, std::span<const ResizePlane> planes) {
  const auto average = ForFormatAndSums(
      plan, []<class Sample, PixelType kType, class Sum>() { return &AverageColumnInPieces<Sample, kType, Sum>; });
  for (const ResizePlane& plane : planes) average(plan, plane);
}

Status AreaResizeFront(const ResizeRequest& request) {
  ResizeImages images;
  if (const Status status = CheckRequest(request, &images); status != Status::Ok) return status;
  AreaPlan plan;
  if (const Status status = PlanAreaResize(request, images.format, &plan); status != Status::Ok) return status;
  Scratch heap;
  return AverageAreas(plan, images.Planes(), heap);
}

}  // namespace vorlinde::LEVEL
