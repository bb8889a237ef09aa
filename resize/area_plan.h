// What an area average has to know before it touches a pixel: the source area that each destination pixel covers.
#pragma once

#include <cstdint>

#include "core/image.h"
#include "core/memory.h"
#include "core/status.h"
#include "resize/resize.h"

namespace vorlinde {

// The source columns that a destination column covers, or the rows that a row covers: whole ones, perhaps a share of
// the one before them, and perhaps a share of the one behind them. A share of 0 is none.
struct AreaSpan {
  int32_t begin;
  int32_t whole;
  double before;
  double behind;

  int64_t end() const { return int64_t{begin} + whole + (behind != 0); }
};

// Walks along an axis, `ratio` source positions (at least one) for each destination position. What the last span would
// cover behind the end of the source is left out.
class AreaWalk {
 public:
  AreaWalk(double ratio, int32_t length) : ratio_(ratio), length_(length) {}
  AreaSpan Next();

 private:
  double ratio_;
  int64_t length_;
  int64_t position_ = 0;  // the first source position that is not used up
  double used_ = 0;       // and the share of it that is
};

// Source positions cut into equal parts, so that every destination position covers the same number of whole parts.
struct AreaParts {
  int32_t each;  // parts of a source position
  int32_t covered;
};

struct AreaPlan {
  ImageRect srcRect;
  ImageSize dstSize;
  double xRatio;  // source columns for each destination column, at most as many as there are
  double yRatio;
  double scale;  // turns the sum of an area into its mean
  AlignedBuffer<AreaSpan> columns;

  AreaWalk WalkRows() const { return {yRatio, srcRect.height}; }
  // Source columns that are needed.
  int64_t SrcWidth() const { return columns[dstSize.width - 1].end(); }
  // The pixels of an area if all areas are made of the same number of whole columns and rows, otherwise 0.
  double WholeArea() const;
  // The fewest parts that do, or none if more than 128 would be covered.
  AreaParts ColumnParts() const;
  AreaParts RowParts() const;
  // True if areas are made of 2 to 128 parts, and their means of bytes, with every half rounded up, are those that
  // shares and the scale give.
  bool SuitsWholeNumbers() const;
};

Status PlanAreaResize(const ResizeRequest& request, AreaPlan* plan);

}  // namespace vorlinde
