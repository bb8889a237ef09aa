// Each axis has three zones: the column before the resized ones, those themselves, and the column behind them. Eight of
// the nine pairs of zones are the ring, and each is covered by the product of its two coverages.
#include "region_resize/ring.h"

#include <array>
#include <type_traits>

namespace vorlinde {
namespace {

struct Zone {
  AxisRun pixels;
  int inwards;  // from a pixel to the resized one that is nearest
  double coverage;
};

// Coverages count from the resized pixels, not from an edge's own fraction, which can round to the other side of the
// tolerance. An edge that only a rounding error has put past a pixel boundary covers nothing.
std::array<Zone, 3> ZonesOf(AxisRun resized, double low, double high) {
  constexpr double kRoundingError = 1e-11;
  const double before = resized.begin - low, behind = high - resized.end;
  return {{{{resized.begin - (before > kRoundingError), resized.begin}, 1, before},
           {resized, 0, 1},
           {{resized.end, resized.end + (behind > kRoundingError)}, -1, behind}}};
}

// Bytes are rounded like all resized ones. They need no limit: a blend lies between two of them.
template <class Sample>
Sample ToSample(float value) {
  return static_cast<Sample>(std::is_integral_v<Sample> ? value + 0.5000001 : value);
}

template <class Sample>
void BlendSamples(const Sample* inside, Sample* ring, int64_t count, float coverage, bool overZero) {
  for (int64_t i = 0; i < count; ++i) {
    const float value = Load(inside + i);
    if (overZero) {
      Store(ring + i, ToSample<Sample>(value * coverage));
    } else {
      const float old = Load(ring + i);
      Store(ring + i, ToSample<Sample>((value - old) * coverage + old));
    }
  }
}

}  // namespace

template <class Sample>
void SmoothOutline(const RegionResizePlan& plan, Rows<Sample> dst, int channels) {
  if (plan.blendIntoDestination == 0 && plan.blendOverZero == 0) return;
  for (const Zone& rows : ZonesOf({plan.y0, plan.y0 + plan.height}, plan.exactTop, plan.exactBottom)) {
    for (const Zone& columns : ZonesOf({plan.x0, plan.x0 + plan.width}, plan.exactLeft, plan.exactRight)) {
      if (rows.inwards == 0 && columns.inwards == 0) continue;
      const int64_t first = int64_t{columns.pixels.begin} * channels;
      for (int64_t y = rows.pixels.begin; y < rows.pixels.end; ++y) {
        BlendSamples(dst[y + rows.inwards] + (first + columns.inwards * channels), dst[y] + first,
                     int64_t{columns.pixels.Count()} * channels, static_cast<float>(rows.coverage * columns.coverage),
                     plan.blendOverZero != 0);
      }
    }
  }
}

template void SmoothOutline(const RegionResizePlan&, Rows<uint8_t>, int);
template void SmoothOutline(const RegionResizePlan&, Rows<float>, int);

}  // namespace vorlinde
