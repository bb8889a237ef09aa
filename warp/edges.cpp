/*
 * Walks each slanted edge of the outline in whole columns, or in whole rows if it is steep, and
 * mixes the pixel outside it with the one inside. SmoothWarpEdges finds the pairs and their
 * weights; BlendEdgePixel mixes them in the destination itself. So the rows of the warp must have
 * been written before.
 */
#include "warp/edges.h"

#include <algorithm>
#include <cmath>

#include "warp/planes.h"

namespace vorlinde {
namespace {

struct WeightedPixel {
  WarpPoint place;
  double weight;
};

template <class Sample>
void BlendEdgePixel(void* dst, int32_t dstStep, WarpPixelFormat format, WeightedPixel outer, WeightedPixel inner) {
  const PixelType type = PixelTypeOf(format);
  for (int plane = 0; plane < PlaneCountOf(format); ++plane) {
    const Rows<Sample> rows{static_cast<Sample*>(PlaneOf(dst, format, plane)), dstStep};
    const auto at = [&](WarpPoint p) { return rows[p.y] + static_cast<int64_t>(p.x) * SamplesOf(type); };
    Sample *out = at(outer.place), *in = at(inner.place);
    for (int c = 0; c < ChannelsOf(type); ++c) {
      const double blend = Load(out + c) * outer.weight + Load(in + c) * inner.weight;
      // The cast truncates, so integers get a half first. The weights add up to 1 and keep the
      // result within the sample's range.
      Store(out + c, static_cast<Sample>(std::is_integral_v<Sample> ? blend + 0.5 : blend));
    }
  }
}

bool SpansHold(const WarpCoverage& coverage, WarpPoint p) {
  // Negated so that a NaN row fails too and never becomes an index.
  if (!(p.y >= coverage.firstRow && p.y <= coverage.lastRow)) return false;
  const WarpRowSpan span = coverage.spans[static_cast<int64_t>(p.y) - coverage.firstRow];
  return p.x >= span.x0 && p.x <= span.x1;
}

}  // namespace

void SmoothWarpEdges(void* dst, int32_t dstStep, WarpPixelFormat format, const WarpCoverage& coverage,
                     const WarpClipRect& rect) {
  const WarpPolygon& polygon = coverage.outline;
  if (polygon.count() < 3) return;
  const auto blend = WithSampleOf(format, []<class Sample>(Sample) { return &BlendEdgePixel<Sample>; });
  for (int i = 0; i < polygon.count(); ++i) {
    const double dx = polygon[i + 1].x - polygon[i].x, dy = polygon[i + 1].y - polygon[i].y;
    if (SnapToWhole(dx) == 0 || SnapToWhole(dy) == 0) continue;
    // A steep edge is walked as a shallow one, with x and y swapped.
    const bool steep = std::abs(dy) > std::abs(dx);
    const auto swapped = [steep](WarpPoint p) { return steep ? WarpPoint{p.y, p.x} : p; };
    const WarpPoint from = swapped(polygon[i]), to = swapped(polygon[i + 1]);
    const double slope = (to.y - from.y) / (to.x - from.x);
    // Clockwise with y downwards, the bottom edge runs left and the right edge runs down. After
    // the swap, below means right.
    const bool outsideIsBelow = (steep ? dy > 0 : dx < 0) == coverage.clockwise;
    for (double x = std::ceil(std::min(from.x, to.x)); x <= std::max(from.x, to.x); ++x) {
      const double y = SnapToWhole((x - from.x) * slope + from.y);
      const auto pixel = [&](bool below) {
        const double row = below ? std::ceil(y) : std::floor(y);
        // At y = 10.25 with the outside below, outer row 11 weighs 0.75 and inner row 10 weighs
        // 0.25.
        return WeightedPixel{swapped({x, row}), std::abs(y - row)};
      };
      WeightedPixel outer = pixel(outsideIsBelow), inner = pixel(!outsideIsBelow);
      // Spans measure their tolerance along the row, so they may lack a pixel that lies on a shallow edge.
      if (outer.place == inner.place && !SpansHold(coverage, outer.place)) {
        inner = {swapped({x, outsideIsBelow ? y - 1 : y + 1}), 1};
      }
      // Places still equal mean that the edge meets a pixel which its span holds. Both weights are
      // 0 then, and a blend would write 0.
      if (outer.place != inner.place && rect.Contains(outer.place) && rect.Contains(inner.place)) {
        blend(dst, dstStep, format, outer, inner);
      }
    }
  }
}

}  // namespace vorlinde
