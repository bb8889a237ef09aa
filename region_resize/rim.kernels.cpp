// The rim has four strips: the top and the bottom one with the corners, and the two sides between them. Every pixel of
// it is computed on its own, straight from the source.
//
// A linear pixel has both taps of one axis on the edge, so it is a single interpolation along the other axis.
//
// A cubic or Lanczos pixel is a weighted sum of rows, each a weighted sum of columns. In the rows of the top strip and
// the columns of the sides, taps on one sample merge: their weights are added, from the lowest tap up, and the product
// takes the place of the lowest. The last bits depend on that, and on the order in which the taps are added. A later
// line overrides an earlier one:
//
//                                                               cubic    Lanczos
//   rows                                                        1230     123540
//   columns                                                     3210     543210; one channel 012345
//   columns of row tap 1 go as the rows do                      bottom   bottom and sides, unless one channel
//   columns of the sides of C4x (S16: of its first channel)     0123     012345
//   columns of row tap 5, one channel, left, one tap outside             543210
#include "region_resize/rim.h"

#include <algorithm>
#include <array>

#include "core/samples.h"
#include "resize/separable.h"

namespace vorlinde::LEVEL {
namespace {

enum class Place { Top, Side, Bottom };

struct Strip {
  Place place;
  AxisRun columns, rows;
};

std::array<Strip, 4> StripsOf(const ResizePlan& plan, int taps) {
  const AxisRun columns = plan.columns.Interior(taps), rows = plan.rows.Interior(taps);
  const int32_t width = plan.columns.count, height = plan.rows.count;
  return {{{Place::Top, {0, width}, {0, rows.begin}},
           {Place::Side, {0, columns.begin}, rows},
           {Place::Side, {columns.end, width}, rows},
           {Place::Bottom, {0, width}, {rows.end, height}}}};
}

// The source column that a tap of destination column i reads.
inline int64_t SourceOf(const ResizeAxis& axis, int64_t i, int tap) {
  return std::clamp<int64_t>(int64_t{axis.firstTap[i]} + tap, 0, axis.srcLength - 1);
}

// --- linear

// Of integers, `weight` is a WholeLinearWeight, and halves go up.
template <class Sample>
inline Sample Blend(Sample a, Sample b, float weight) {
  if constexpr (std::is_floating_point_v<Sample>) {
    return (1 - weight) * a + weight * b;
  } else {
    const auto whole = static_cast<int32_t>(weight);
    return static_cast<Sample>(((16384 - whole) * a + whole * b + 8192) >> 14);
  }
}

template <class Sample>
void BlendStrip(const ResizePlan& plan, const ResizePlane& plane, const Strip& strip) {
  const Rows src{static_cast<const Sample*>(plane.src), plane.srcStep};
  const Rows dst{static_cast<Sample*>(plane.dst), plane.dstStep};
  const int pixelStep = SamplesOf(plan.format.pixelType), channels = ChannelsOf(plan.format.pixelType);
  for (int64_t y = strip.rows.begin; y < strip.rows.end; ++y) {
    const Sample *upper = src[SourceOf(plan.rows, y, 0)], *lower = src[SourceOf(plan.rows, y, 1)];
    for (int64_t x = strip.columns.begin; x < strip.columns.end; ++x) {
      const Sample* a = upper + SourceOf(plan.columns, x, 0) * pixelStep;
      const Sample* b = lower + SourceOf(plan.columns, x, 1) * pixelStep;
      const float weight = strip.place == Place::Side ? plan.rows.weights[y] : plan.columns.weights[x];
      for (int c = 0; c < channels; ++c) Store(dst[y] + x * pixelStep + c, Blend(Load(a + c), Load(b + c), weight));
    }
  }
}

// --- cubic and Lanczos

// The table above, for one strip. An order is the digits of its taps.
struct Orders {
  const char* rows;
  const char* columns;
  int oddRowTap = -1;  // the one whose columns have an order of their own
  const char* oddColumns = nullptr;
};

Orders OrdersOf(int taps, PixelType type, Place place, int32_t firstTap) {
  const bool side = place == Place::Side;
  const char* rows = taps == 4 ? "1230" : "123540";
  if (side && type == PixelType::C4x) return {rows, taps == 4 ? "0123" : "012345"};
  if (taps == 4) return {rows, "3210", place == Place::Bottom ? 1 : -1, rows};
  if (type == PixelType::C1) return {rows, "012345", side && firstTap == -1 ? 5 : -1, "543210"};
  return {rows, "543210", place == Place::Top ? -1 : 1, rows};
}

// The terms of one sum, in the order in which they are added.
struct Terms {
  int count;
  struct {
    int tap;
    float weight;
    int64_t source;
  } terms[6];
};

[[gnu::noinline]] void ListTerms(const ResizeAxis& axis, int64_t i, const char* order, bool merges, Terms* list) {
  const float* weights = axis.WeightsOf(i);
  int count = 0;
  for (; *order != 0; ++order) {
    const int tap = *order - '0';
    const int64_t source = SourceOf(axis, i, tap);
    float weight = weights[tap];
    if (merges) {
      if (tap > 0 && SourceOf(axis, i, tap - 1) == source) continue;
      for (int next = tap + 1; next < axis.weightsEach && SourceOf(axis, i, next) == source; ++next) {
        weight += weights[next];
      }
    }
    list->terms[count++] = {tap, weight, source};
  }
  list->count = count;
}

// Writes the first kChannels samples of every pixel, with the orders of pixels of `type`.
template <class Sample, int kChannels>
[[gnu::noinline]] void WeighStrip(const ResizePlan& plan, const ResizePlane& plane, const Strip& strip,
                                  PixelType type) {
  constexpr int kBand = 32;  // rows for which the terms of a column are listed once
  const Rows src{static_cast<const Sample*>(plane.src), plane.srcStep};
  const Rows dst{static_cast<Sample*>(plane.dst), plane.dstStep};
  const int taps = plan.rows.weightsEach, pixelStep = SamplesOf(plan.format.pixelType);
  const bool side = strip.place == Place::Side;
  const __m128 nothing = _mm_set1_ps(-0.0f);  // unlike +0, it leaves every first term as it is

  for (int64_t top = strip.rows.begin; top < strip.rows.end && strip.columns.Count() > 0; top += kBand) {
    const int64_t height = std::min<int64_t>(kBand, strip.rows.end - top);
    Terms rows[kBand];
    for (int64_t y = 0; y < height; ++y) {
      ListTerms(plan.rows, top + y, OrdersOf(taps, type, strip.place, 0).rows, strip.place == Place::Top, &rows[y]);
    }
    for (int64_t x = strip.columns.begin; x < strip.columns.end; ++x) {
      const Orders orders = OrdersOf(taps, type, strip.place, plan.columns.firstTap[x]);
      Terms usual, odd;
      ListTerms(plan.columns, x, orders.columns, side, &usual);
      if (orders.oddRowTap >= 0) ListTerms(plan.columns, x, orders.oddColumns, side, &odd);
      for (int64_t y = 0; y < height; ++y) {
        __m128 total = nothing;
        for (const auto& row : std::span(rows[y].terms, rows[y].count)) {
          const Terms& columns = row.tap == orders.oddRowTap ? odd : usual;
          __m128 sum = nothing;
          for (const auto& column : std::span(columns.terms, columns.count)) {
            sum += LoadAsFloats<kChannels>(src[row.source] + column.source * pixelStep)[0] * column.weight;
          }
          total += sum * row.weight;
        }
        StoreResized(dst[top + y] + x * pixelStep, FloatLanes<kChannels>{total});
      }
    }
  }
}

void WeighRim(const ResizePlan& plan, const ResizePlane& plane, int taps) {
  for (const Strip& strip : StripsOf(plan, taps)) {
    ForFormat(plan.format, [&]<class Sample, PixelType kType>() {
      if constexpr (std::is_same_v<Sample, int16_t> && kType == PixelType::C4x) {
        // Only the first channel of the sides differs from C3, so that one is written again.
        WeighStrip<Sample, 3>(plan, plane, strip, PixelType::C3);
        if (strip.place == Place::Side) WeighStrip<Sample, 1>(plan, plane, strip, kType);
      } else {
        WeighStrip<Sample, ChannelsOf(kType)>(plan, plane, strip, kType);
      }
    });
  }
}

}  // namespace

void LinearBorder(const ResizePlan& plan, const ResizePlane& plane) {
  const auto blendStrip = ForFormat(plan.format, []<class Sample, PixelType>() { return &BlendStrip<Sample>; });
  for (const Strip& strip : StripsOf(plan, 2)) blendStrip(plan, plane, strip);
}

void CubicBorder(const ResizePlan& plan, const ResizePlane& plane) { WeighRim(plan, plane, 4); }

void LanczosBorder(const ResizePlan& plan, const ResizePlane& plane) { WeighRim(plan, plane, 6); }

}  // namespace vorlinde::LEVEL
