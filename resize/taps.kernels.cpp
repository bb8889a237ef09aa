// Filters with a weight for every tap, added from the first tap to the last: Lanczos, and the cubics of weights.h.
#include "resize/kernels.h"
#include "resize/separable.h"

namespace vorlinde::LEVEL {
namespace {

template <int kTaps_>
struct WeightedTaps {
  static constexpr int kTaps = kTaps_, kWeights = kTaps;

  template <class Vector>
  static Vector Horizontal(const Vector (&taps)[kTaps], const Vector (&weights)[kTaps]) {
    Vector sum = taps[0] * weights[0];
    for (int tap = 1; tap < kTaps; ++tap) sum += taps[tap] * weights[tap];
    return sum;
  }
  static Floats Vertical(const Floats (&taps)[kTaps], const Floats (&weights)[kTaps]) {
    return Horizontal(taps, weights);
  }
};

// Where taps of a column leave the image, the edge pixel gets their weights as well, and is the last one to be added.
template <class Sample, int kSamples>
class LanczosClampedPass : public FloatPass<WeightedTaps<6>, Sample, kSamples> {
  using Interior = FloatPass<WeightedTaps<6>, Sample, kSamples>;

 public:
  explicit LanczosClampedPass(const ResizeAxis& columns) : Interior(columns), columns_(columns) {
    while (leftEnd_ < columns.count && columns.firstTap[leftEnd_] < 0) ++leftEnd_;
    while (rightBegin_ > leftEnd_ && columns.firstTap[rightBegin_ - 1] > columns.srcLength - 6) --rightBegin_;
  }

  void FilterRow(const Sample* row, float* out) const {
    Interior::FilterRow(row, out);
    FilterEdgeColumns(row, 0, leftEnd_, out);
    FilterEdgeColumns(row, rightBegin_, columns_.count, out);
  }

 private:
  void FilterEdgeColumns(const Sample* row, int64_t beginColumn, int64_t endColumn, float* out) const {
    const int32_t last = columns_.srcLength - 1;
    for (int64_t i = beginColumn; i < endColumn; ++i) {
      const int32_t first = columns_.firstTap[i];
      const float* weights = &columns_.weights[i * 6];
      const bool left = first < 0;
      const int begin = left ? 1 - first : 0, end = left ? 6 : last - first;  // the taps beside the edge pixel
      float edgeWeight = 0;
      for (int tap = 0; tap < 6; ++tap) {
        if (tap < begin || tap >= end) edgeWeight += weights[tap];
      }
      for (int s = 0; s < kSamples; ++s) {
        const auto sample = [&](int64_t column) { return static_cast<float>(Load(row + column * kSamples + s)); };
        float sum = sample(first + begin) * weights[begin];
        for (int tap = begin + 1; tap < end; ++tap) sum += sample(first + tap) * weights[tap];
        out[i * kSamples + s] = sum + sample(left ? 0 : last) * edgeWeight;
      }
    }
  }

  const ResizeAxis& columns_;
  int64_t leftEnd_ = 0, rightBegin_ = columns_.count;  // the taps of the columns between them lie inside the image
};

}  // namespace

Status CubicInterior(const ResizePlan& plan, std::span<const ResizePlane> planes) {
  return ResizeWithFloats<WeightedTaps<4>>(plan, planes);
}

Status ResizeLanczosClamped(const ResizePlan& plan, std::span<const ResizePlane> planes) {
  return ForFormat(plan.format, [&]<class Sample, int kSamples>() {
    return ResizeInTwoPasses<LanczosClampedPass<Sample, kSamples>>(plan, planes);
  });
}

}  // namespace vorlinde::LEVEL
