// Every sum is one loop that adds element i to lane i mod N. They differ in the type and the number of the lanes, in
// how often those are emptied into doubles, and in the order in which they are merged.
#include "filters/sums.h"

#include <algorithm>
#include <bit>

#include "core/map_row.h"

namespace vorlinde::LEVEL {
namespace {

// One vector of elements as sums.
template <class Sum, class Element>
auto LoadAsSums(const Element* src) {
  if constexpr (std::is_same_v<Sum, int32_t>) {
    return LoadAsInts<4>(src)[0];
  } else if constexpr (std::is_same_v<Sum, float>) {
    return _mm_loadu_ps(src);
  } else if constexpr (std::is_same_v<Element, float>) {
    return LoadAsDoubles<2>(src)[0];
  } else {
    return _mm_loadu_pd(src);
  }
}

template <class Sum, int kLanes>
class LaneSums {
 public:
  // The first element goes to lane 0.
  template <class Element>
  void Add(const Element* src, int64_t count) {
    constexpr int kBlock = kLanes == 12 ? 12 : 16;
    Vectors sums = sums_;
    // The zeros that pad the last block change no sum.
    WalkRow<kBlock>(count, [&](int64_t i, auto block) {
      PrefetchAhead<kBlock>(src + i);
      AddBlock<kBlock>(sums, block.In(src + i));
    });
    sums_ = sums;
  }

  Sum operator[](int lane) const { return sums_[lane / Vectors::kPerVector][lane % Vectors::kPerVector]; }

  // One of the kLeft lanes that remain when the upper half is added to the lower one, again and again.
  template <int kLeft>
  Sum Folded(int lane) const {
    if constexpr (kLeft == kLanes) {
      return (*this)[lane];
    } else {
      return Folded<2 * kLeft>(lane) + Folded<2 * kLeft>(lane + kLeft);
    }
  }

  // One lane of four vectors a, b, c, d, merged as (a + b) + (c + d).
  Sum Paired(int lane) const {
    static_assert(Vectors::kVectors == 4);
    return (sums_[0][lane] + sums_[1][lane]) + (sums_[2][lane] + sums_[3][lane]);
  }

 private:
  using Vectors = Lanes<Sum, kLanes>;

  template <int kBlock, class Element>
  static void AddBlock(Vectors& sums, const Element* src) {
    for (int i = 0; i < kBlock / Vectors::kPerVector; ++i) {
      sums[i % Vectors::kVectors] += LoadAsSums<Sum>(src + i * Vectors::kPerVector);
    }
  }

  Vectors sums_ = {};
};

template <class Sum, int kLanes, class Element>
LaneSums<Sum, kLanes> SumInLanes(const Element* src, int64_t count) {
  LaneSums<Sum, kLanes> lanes;
  lanes.Add(src, count);
  return lanes;
}

// The sums of the even and of the odd elements, of which a block at a time is added in the narrower type Sum. That many
// 16-bit elements fit into 32 bits.
template <class Sum, class Element>
F64c SumInBlocks(const Element* src, int64_t count) {
  constexpr int64_t kBlock = 32768;
  F64c total{};
  for (int64_t i = 0; i < count; i += kBlock) {
    const auto lanes = SumInLanes<Sum, 16>(src + i, std::min(count - i, kBlock));
    total.re += lanes.template Folded<2>(0);
    total.im += lanes.template Folded<2>(1);
  }
  return total;
}

// The sums of the even and of the odd elements.
template <class Element>
F64c SumInDoubles(const Element* src, int64_t count) {
  const auto lanes = SumInLanes<double, 8>(src, count);
  return {lanes.template Folded<2>(0), lanes.template Folded<2>(1)};
}

double EvenPlusOdd(F64c sums) { return sums.re + sums.im; }

template <class T>
const T* Parts(const Complex<T>* pairs) {
  return reinterpret_cast<const T*>(pairs);
}

template <PixelType kType>
Status ImageSum(const float* src, int32_t srcStep, ImageSize size, double* sum, AccuracyHint hint) {
  if (AnyNull(src, sum)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (kFast && hint != AccuracyHint::Accurate) {
    ImageSumRows_F32<kType>(src, srcStep, size.width, size.height, sum);
  } else {
    LaneSums<double, 4> channels;
    for (int32_t y = 0; y < size.height; ++y) channels.Add(Rows{src, srcStep}[y], RowSamples(kType, size.width));
    for (int c = 0; c < ChannelsOf(kType); ++c) sum[c] = channels[c];
  }
  return Status::Ok;
}

template <PixelType kType>
Status ImageMean(const float* src, int32_t srcStep, ImageSize size, double* mean, AccuracyHint hint) {
  const Status status = ImageSum<kType>(src, srcStep, size, mean, hint);
  if (status != Status::Ok) return status;
  const double share = 1.0 / (int64_t{size.width} * size.height);
  for (int c = 0; c < ChannelsOf(kType); ++c) mean[c] *= share;
  return Status::Ok;
}

}  // namespace

template <PixelType kType>
void ImageSumRows_F32(const float* src, int32_t srcStep, int64_t width, int64_t height, double* sum) {
  constexpr int kSamples = SamplesOf(kType), kLanes = kSamples == 1 ? 16 : kSamples == 3 ? 12 : 8;
  double totals[4] = {};  // of the channels; for C1, of the even and of the odd columns
  for (int64_t y = 0; y < height; ++y) {
    const auto lanes = SumInLanes<float, kLanes>(Rows{src, srcStep}[y], RowSamples(kType, width));
    if constexpr (kType == PixelType::C1) {
      for (int k = 0; k < 2; ++k) totals[k] += lanes.Paired(k) + lanes.Paired(k + 2);
    } else {
      for (int c = 0; c < kSamples; ++c) totals[c] += lanes.template Folded<kSamples>(c);
    }
  }
  if constexpr (kType == PixelType::C1) totals[0] += totals[1];
  for (int c = 0; c < ChannelsOf(kType); ++c) sum[c] = totals[c];
}
template void ImageSumRows_F32<PixelType::C1>(const float*, int32_t, int64_t, int64_t, double*);
template void ImageSumRows_F32<PixelType::C3>(const float*, int32_t, int64_t, int64_t, double*);
template void ImageSumRows_F32<PixelType::C4>(const float*, int32_t, int64_t, int64_t, double*);
template void ImageSumRows_F32<PixelType::C4x>(const float*, int32_t, int64_t, int64_t, double*);

Status ImageSumKernel_F32C4(const float* src, int32_t srcStep, ImageSize size, double sum[4], AccuracyHint hint) {
  return ImageSum<PixelType::C4>(src, srcStep, size, sum, hint);
}
Status ImageSumC4x(const float* src, int32_t srcStep, ImageSize size, double sum[3], AccuracyHint hint) {
  return ImageSum<PixelType::C4x>(src, srcStep, size, sum, hint);
}
Status ImageMean_F32C4(const float* src, int32_t srcStep, ImageSize size, double mean[4], AccuracyHint hint) {
  return ImageMean<PixelType::C4>(src, srcStep, size, mean, hint);
}
Status ImageMean_F32C4x(const float* src, int32_t srcStep, ImageSize size, double mean[3], AccuracyHint hint) {
  return ImageMean<PixelType::C4x>(src, srcStep, size, mean, hint);
}

Status VecMean_F32(const float* src, int32_t count, float* mean, AccuracyHint hint) {
  if (AnyNull(src, mean)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  *mean = VecMeanKernel_F32(src, count, hint);
  return Status::Ok;
}

float VecMeanKernel_F32(const float* src, int64_t count, AccuracyHint hint) {
  if (kFast && hint == AccuracyHint::Fast) return static_cast<float>(VecSumHint_F32(src, count, hint) / count);
  const int64_t grouped = count & ~3;
  double sum = SumInLanes<double, 2>(src, grouped).Folded<1>(0);
  for (int64_t i = grouped; i < count; ++i) sum += Load(src + i);
  return static_cast<float>(sum / count);
}

double VecSumBlocked_F32(const float* src, int64_t count) { return EvenPlusOdd(SumInBlocks<float>(src, count)); }
F64c VecSumBlocked_F32c(const F32c* src, int64_t count) { return SumInBlocks<float>(Parts(src), 2 * count); }
double VecSumDouble_F32(const float* src, int64_t count) { return EvenPlusOdd(SumInDoubles(src, count)); }
F64c VecSumDouble_F32c(const F32c* src, int64_t count) { return SumInDoubles(Parts(src), 2 * count); }
double VecSum_S16(const int16_t* src, int64_t count) { return EvenPlusOdd(SumInBlocks<int32_t>(src, count)); }
F64c VecSum_S16c(const S16c* src, int64_t count) { return SumInBlocks<int32_t>(Parts(src), 2 * count); }
F64c VecSum_F64c(const F64c* src, int64_t count) { return SumInDoubles(Parts(src), 2 * count); }

double VecSum_F64(const double* src, int64_t count) {
  const auto lanes = SumInLanes<double, 8>(src, count);
  return lanes.Paired(0) + lanes.Paired(1);
}

double VecSumHint_F32(const float* src, int64_t count, AccuracyHint hint) {
  return static_cast<float>(kFast && hint == AccuracyHint::Fast ? VecSumBlocked_F32(src, count)
                                                                : VecSumDouble_F32(src, count));
}

int32_t ScaleRoundToS32(double value, int32_t scaleFactor) {
  const int64_t exponent = std::clamp<int64_t>(int64_t{1023} - scaleFactor, 0, 2047);
  const double scaled = value * std::bit_cast<double>(exponent << 52);
  if (!(scaled > INT32_MIN)) return INT32_MIN;
  return scaled < INT32_MAX ? _mm_cvtsd_si32(_mm_set_sd(scaled)) : INT32_MAX;
}

void ScaleRoundToS32Pair(const double values[2], int32_t results[2], int32_t scaleFactor) {
  for (int i = 0; i < 2; ++i) results[i] = ScaleRoundToS32(values[i], scaleFactor);
}

}  // namespace vorlinde::LEVEL
