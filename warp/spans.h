// Which pixels a warp writes: its quadrangle is clipped to the destination rectangle, one side after the other, and the
// rest is cut into one span of pixels for each row.
//
// A turn by a right angle, with a computed sine and cosine, misses the border pixels by 1e-12. So that it does not lose
// them, a vertex, a crossing or the end of a span that lies within 1e-10 of a whole number is that number.
#pragma once

#include "core/memory.h"
#include "core/status.h"
#include "warp/types.h"

namespace vorlinde {

double SnapToWhole(double value);

class WarpPolygon {
 public:
  WarpPolygon() = default;
  explicit WarpPolygon(const WarpQuad& quad) {
    for (const WarpPoint corner : quad) Add(corner);
  }

  void Add(WarpPoint vertex) {
    if (count_ < kRoom) vertices_[count_++] = vertex;
  }
  int count() const { return count_; }
  WarpPoint operator[](int i) const { return vertices_[i % count_]; }  // goes round
  WarpPoint* begin() { return vertices_; }
  WarpPoint* end() { return vertices_ + count_; }
  const WarpPoint* begin() const { return vertices_; }
  const WarpPoint* end() const { return vertices_ + count_; }

 private:
  // Two rectangles leave 12 vertices of a quadrangle, unless rounding has dented it.
  static constexpr int kRoom = 16;

  WarpPoint vertices_[kRoom] = {};
  int count_ = 0;
};

// What lies inside the rectangle, or on its border, of a convex polygon. Every vertex of the result does, even where
// the arithmetic overflows.
WarpPolygon ClipPolygonToRect(const WarpPolygon& polygon, const WarpClipRect& rect);

// The pixels that a polygon covers.
struct WarpCoverage {
  WarpPolygon outline;  // clipped
  bool clockwise;
  int32_t firstRow, lastRow;
  AlignedBuffer<WarpRowSpan> spans;  // one for each of these rows
};

// DestinationQuadOutside if the clipped polygon lies between two rows or two columns, or is empty; NoMemory.
// The rectangle's bounds must fit into 32 bits.
Status ClipQuadToSpans(WarpPolygon polygon, const WarpClipRect& rect, bool clockwise, WarpCoverage* coverage);

}  // namespace vorlinde
