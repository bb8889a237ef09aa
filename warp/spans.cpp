#include "warp/spans.h"

#include <algorithm>
#include <cmath>

namespace vorlinde {
namespace {

using Axis = double WarpPoint::*;

// NaN gives `low`.
double Limit(double value, double low, double high) { return value > low ? std::min(value, high) : low; }

struct Box {
  WarpPoint min, max;
};

Box BoxAround(const WarpPolygon& polygon) {
  Box box{{INFINITY, INFINITY}, {-INFINITY, -INFINITY}};
  for (const WarpPoint p : polygon) {
    box = {{std::min(box.min.x, p.x), std::min(box.min.y, p.y)}, {std::max(box.max.x, p.x), std::max(box.max.y, p.y)}};
  }
  return box;
}

// Keeps what lies at `bound` on an axis, or beyond it in the direction `inwards`, which is 1 or -1.
WarpPolygon ClipSide(const WarpPolygon& polygon, Axis axis, double bound, double inwards) {
  const Axis other = axis == &WarpPoint::x ? &WarpPoint::y : &WarpPoint::x;
  WarpPolygon kept;
  for (int i = 0; i < polygon.count(); ++i) {
    const WarpPoint from = polygon[i], to = polygon[i + 1];
    const double fromDepth = (from.*axis - bound) * inwards, toDepth = (to.*axis - bound) * inwards;
    if ((fromDepth < 0 && toDepth > 0) || (fromDepth > 0 && toDepth < 0)) {
      WarpPoint crossing;
      crossing.*axis = bound;
      crossing.*other =
          SnapToWhole((bound - from.*axis) * (to.*other - from.*other) / (to.*axis - from.*axis) + from.*other);
      kept.Add(crossing);
    }
    if (toDepth >= 0) kept.Add(to);
  }
  return kept;
}

// Each edge sets one end of the spans of its rows; a vertex on a row belongs to the edge above it, if there is one.
// `widest` holds the columns of the polygon's box, and is the span of a polygon without height.
void ConvexPolygonToSpans(const Box& box, WarpRowSpan widest, WarpCoverage* coverage) {
  const WarpPolygon& polygon = coverage->outline;
  std::fill_n(coverage->spans.get(), coverage->lastRow - coverage->firstRow + 1, widest);
  for (int i = 0; i < polygon.count(); ++i) {
    WarpPoint top = polygon[i], bottom = polygon[i + 1];
    if (top.y == bottom.y) continue;
    const bool isRightEdge = (top.y < bottom.y) == coverage->clockwise;
    if (top.y > bottom.y) std::swap(top, bottom);
    const double slope = (bottom.x - top.x) / (bottom.y - top.y);
    for (int64_t y = top.y == box.min.y ? coverage->firstRow : std::floor(top.y) + 1; y <= bottom.y; ++y) {
      const double x = Limit(SnapToWhole((y - top.y) * slope + top.x), box.min.x, box.max.x);
      WarpRowSpan& span = coverage->spans[y - coverage->firstRow];
      if (isRightEdge) {
        span.x1 = std::floor(x);
      } else {
        span.x0 = std::ceil(x);
      }
    }
  }
}

}  // namespace

double SnapToWhole(double value) {
  const double whole = std::round(value);
  return std::abs(value - whole) <= 1e-10 ? whole : value;
}

WarpPolygon ClipPolygonToRect(const WarpPolygon& polygon, const WarpClipRect& rect) {
  // Each side that is clipped moves the first vertex on by one, and edges are smoothed in the order of the vertices.
  const Box box = BoxAround(polygon);
  WarpPolygon clipped = polygon;
  if (box.min.y < rect.yMin) clipped = ClipSide(clipped, &WarpPoint::y, rect.yMin, 1);
  if (box.max.y > rect.yMax) clipped = ClipSide(clipped, &WarpPoint::y, rect.yMax, -1);
  if (box.min.x < rect.xMin) clipped = ClipSide(clipped, &WarpPoint::x, rect.xMin, 1);
  if (box.max.x > rect.xMax) clipped = ClipSide(clipped, &WarpPoint::x, rect.xMax, -1);
  WarpPolygon distinct;
  for (const WarpPoint p : clipped) {
    const WarpPoint inside{Limit(p.x, rect.xMin, rect.xMax), Limit(p.y, rect.yMin, rect.yMax)};
    if (distinct.count() == 0 || inside != distinct[distinct.count() - 1]) distinct.Add(inside);
  }
  return distinct;
}

Status ClipQuadToSpans(WarpPolygon polygon, const WarpClipRect& rect, bool clockwise, WarpCoverage* coverage) {
  for (WarpPoint& p : polygon) p = {SnapToWhole(p.x), SnapToWhole(p.y)};
  coverage->outline = ClipPolygonToRect(polygon, rect);
  coverage->clockwise = clockwise;
  const Box box = BoxAround(coverage->outline);
  const Box pixels{{std::ceil(box.min.x), std::ceil(box.min.y)}, {std::floor(box.max.x), std::floor(box.max.y)}};
  if (pixels.max.x < pixels.min.x || pixels.max.y < pixels.min.y) return Status::DestinationQuadOutside;
  coverage->firstRow = pixels.min.y;
  coverage->lastRow = pixels.max.y;
  coverage->spans = MakeBuffer<WarpRowSpan>(int64_t{coverage->lastRow} - coverage->firstRow + 1);
  if (!coverage->spans) return Status::NoMemory;
  ConvexPolygonToSpans(box, {static_cast<int32_t>(pixels.min.x), static_cast<int32_t>(pixels.max.x)}, coverage);
  return Status::Ok;
}

}  // namespace vorlinde
