// Filters with a weight for every tap: Lanczos, and the cubics of weights.h. The last bits of a result depend on the
// order in which the products are added. That is from the first tap to the last, with two exceptions:
//   - interiors of one channel add their columns from the last to the first;
//   - signed 16-bit samples add their first row last, except in the first channel of C4x.
#include "resize/kernels.h"
#include "resize/separable.h"

namespace vorlinde::LEVEL {
namespace {

enum class Order { Forwards, Backwards, FirstLast, FirstLastButInFirstChannel };

template <Order kOrder, class Vector, int kTaps>
inline Vector AddInOrder(const Vector (&products)[kTaps]) {
  if constexpr (kOrder == Order::FirstLastButInFirstChannel) {
    const Vector forwards = AddInOrder<Order::Forwards>(products);
    Vector sum = AddInOrder<Order::FirstLast>(products);
    for (int lane = 0; lane < kFloats; lane += 4) sum[lane] = forwards[lane];
    return sum;
  } else {
    const auto tap = [](int n) {
      return kOrder == Order::Backwards ? kTaps - 1 - n : kOrder == Order::FirstLast ? (n + 1) % kTaps : n;
    };
    Vector sum = products[tap(0)];
    for (int n = 1; n < kTaps; ++n) sum += products[tap(n)];
    return sum;
  }
}

template <int kTaps, Order kOrder>
inline __m128 AddColumns(const __m128 (&products)[kTaps]) {
  return AddInOrder<kOrder>(products);
}

template <int kTaps, Order kOrder>
inline Floats WeighRows(const Floats (&taps)[kTaps], const Floats (&weights)[kTaps]) {
  Floats products[kTaps];
  for (int tap = 0; tap < kTaps; ++tap) products[tap] = taps[tap] * weights[tap];
  return AddInOrder<kOrder>(products);
}

template <int kTaps_, Order kColumns, Order kRows>
struct WeightedTaps {
  static constexpr int kTaps = kTaps_, kWeights = kTaps;

  static constexpr auto Horizontal = AddColumns<kTaps, kColumns>;
  static constexpr auto Vertical = WeighRows<kTaps, kRows>;
};

template <class Sample>
constexpr Order RowOrder(PixelType type) {
  if (!std::is_same_v<Sample, int16_t>) return Order::Forwards;
  return type == PixelType::C4x ? Order::FirstLastButInFirstChannel : Order::FirstLast;
}

template <int kTaps, class Sample, PixelType kType>
using InteriorPassOf =
    FloatPass<WeightedTaps<kTaps, kType == PixelType::C1 ? Order::Backwards : Order::Forwards, RowOrder<Sample>(kType)>,
              Sample, FilteredSamples(kType)>;

// Where taps of a column leave the image, the edge pixel gets their weights as well, and is the last one to be added.
template <class Sample, int kSamples, Order kRows>
class LanczosClampedPass : public FloatPass<WeightedTaps<6, Order::Forwards, kRows>, Sample, kSamples> {
  using InteriorPass = FloatPass<WeightedTaps<6, Order::Forwards, kRows>, Sample, kSamples>;

 public:
  LanczosClampedPass(const ResizeAxis& columns, Scratch& scratch)
      : InteriorPass(columns.Part(columns.Interior(6)), scratch),
        columns_(columns),
        interior_(columns.Interior(6)),
        firstColumn_(columns.Reach(6).begin) {}

  void FilterRow(const Sample* row, const Sample* later, float* out) const {
    if (interior_.Count() > 0) {
      const int64_t skipped = (columns_.firstTap[interior_.begin] - firstColumn_) * kSamples;
      InteriorPass::FilterRow(row + skipped, later + skipped, out + int64_t{interior_.begin} * kSamples);
    }
    for (const AxisRun edge : {AxisRun{0, interior_.begin}, AxisRun{interior_.end, columns_.count}}) {
      for (int64_t i = edge.begin; i < edge.end; ++i) FilterEdgeColumn(row, i, out + i * kSamples);
    }
  }

 private:
  void FilterEdgeColumn(const Sample* row, int64_t i, float* out) const {
    const int32_t first = columns_.firstTap[i], last = columns_.srcLength - 1;
    const float* weights = columns_.WeightsOf(i);
    const bool left = first < 0;
    const int begin = left ? 1 - first : 0, end = left ? 6 : last - first;  // the taps beside the edge pixel
    float edgeWeight = 0;
    for (int tap = 0; tap < 6; ++tap) {
      if (tap < begin || tap >= end) edgeWeight += weights[tap];
    }
    const auto pixel = [&](int64_t column) {
      return LoadAsFloats<kSamples>(row + (column - firstColumn_) * kSamples)[0];
    };
    __m128 sum = pixel(first + begin) * weights[begin];
    for (int tap = begin + 1; tap < end; ++tap) sum += pixel(first + tap) * weights[tap];
    StoreResized(out, FloatLanes<kSamples>{sum + pixel(left ? 0 : last) * edgeWeight});
  }

  ResizeAxis columns_;
  AxisRun interior_;
  int64_t firstColumn_;  // of the source, where its rows begin
};

}  // namespace

Status CubicInterior(const ResizePlan& plan, std::span<const ResizePlane> planes, Scratch& scratch) {
  return ForFormat(plan.format, [&]<class Sample, PixelType kType>() {
    return ResizeInTwoPasses<InteriorPassOf<4, Sample, kType>>(plan, planes, scratch);
  });
}

Status LanczosInterior(const ResizePlan& plan, std::span<const ResizePlane> planes, Scratch& scratch) {
  // Only one channel has an order of its own.
  if (plan.format.pixelType != PixelType::C1) return ResizeLanczosClamped(plan, planes, scratch);
  return ForFormat(plan.format, [&]<class Sample, PixelType>() {
    return ResizeInTwoPasses<InteriorPassOf<6, Sample, PixelType::C1>>(plan, planes, scratch);
  });
}

Status ResizeLanczosClamped(const ResizePlan& plan, std::span<const ResizePlane> planes, Scratch& scratch) {
  return ForFormat(plan.format, [&]<class Sample, PixelType kType>() {
    using Pass = LanczosClampedPass<Sample, FilteredSamples(kType), RowOrder<Sample>(kType)>;
    return ResizeInTwoPasses<Pass>(plan, planes, scratch);
  });
}

}  // namespace vorlinde::LEVEL
