// What an area average has to know before it touches a pixel: the source area that each destination pixel covers, and
// how that area is added up.
#pragma once

#include <cstdint>

#include "core/status.h"
#include "resize/plan.h"
#include "resize/resize.h"

namespace vorlinde {

// A share of a source column or row that is no larger than this does not count.
inline constexpr double kAreaTolerance = 1e-7;

// The source columns that a destination column covers, or the rows that a row covers: a run of whole ones, perhaps a
// share of the one before them, and perhaps a share of the one behind them. A share of 0 is none.
struct AreaSpan {
  int64_t begin;
  int32_t whole;
  int32_t place;  // of `begin` modulo 4, counted from the first position of the axis
  double before;
  double behind;

  int64_t first() const { return begin - (before > 0); }
  int64_t end() const { return begin + whole + (behind > 0); }
};

// Source positions cut into equal parts, so that every destination position covers the same number of whole parts.
struct AreaParts {
  int32_t each;  // parts of a source position
  int32_t covered;
};

// Positions are counted from the image's first column or row.
struct AreaAxis {
  int32_t srcLength;  // where the source ends
  int64_t first;      // the source position in which destination position 0 starts; it may lie outside
  double lead;        // the share of it that is covered; 0 if that is all of it
  double ratio;       // source positions for each destination position, at least 1
  int32_t count;      // destination positions to make,
  int32_t skipped;    // behind so many that are not made now

  bool IsWhole() const;       // true if no source position is shared
  bool IsPowerOfTwo() const;  // whole, with the ratio 2, 4, 8 or 16
  AreaParts Parts() const;    // the fewest that do; none if there is a lead, or if more than 128 would be covered
};

// What becomes of the positions that a span covers outside the source.
enum class AreaEdge {
  CutOff,
  Repeated,    // they stay in the span, and whoever reads them takes the nearest one inside
  Multiplied,  // they add their weight to the nearest one inside
};

// Walks along an axis, from its first destination position that is not skipped. Shares depend on the roundings of all
// steps before them, so it gets there step by step, unless the axis is whole.
class AreaWalk {
 public:
  // A first share of exactly 1 joins the run of whole positions, unless `keepsShares`.
  AreaWalk(const AreaAxis& axis, AreaEdge edge, bool keepsShares);
  AreaSpan Next();

 private:
  AreaAxis axis_;
  AreaEdge edge_;
  bool keepsShares_;
  int64_t shared_;  // the source position in which the last span ended
  double left_;     // and the share of it that is left for the next; 0 at a start without a lead
};

struct AreaPlan {
  ResizeFormat format;
  AreaAxis columns;
  AreaAxis rows;
  double scale;      // turns the sum of an area into its mean
  bool repeatsEdge;  // or else areas are cut off where the source ends
  bool leftToRight;  // even one channel adds its columns one by one

  AreaWalk WalkColumns() const;
  AreaWalk WalkRows() const;
  // The plan for some of its destination columns.
  AreaPlan Part(AxisRun strip) const;
  // The destination columns whose spans lie inside the source.
  AxisRun Interior() const;

  bool IsWhole() const { return columns.IsWhole() && rows.IsWhole(); }
  // True if areas have so many pixels that sums in floats would spoil their means.
  bool NeedsDoubles() const;
  // True if long runs of columns are added in eight partial sums: see AddColumns.
  bool HasPartialSums() const;
  // True if samples are bytes, areas are made of 2 to 128 parts, and their means, with every half rounded up, are those
  // that shares and the scale give.
  bool SuitsWholeNumbers() const;
};

// Makes the plan of a checked whole-image request.
Status PlanAreaResize(const ResizeRequest& request, ResizeFormat format, AreaPlan* plan);

}  // namespace vorlinde
