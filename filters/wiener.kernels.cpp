// Two rows of sums move down the image in place: S of the n samples of each window, and S2 of their squares. A sum
// loses what its window covered of the row that leaves, and gains as much of the row that enters. Those two parts are
// running sums themselves, which slide along the row, so the cost of a pixel does not depend on the mask.
//
// The order of the float additions is part of the result. It differs between one channel and several, and between
// bytes, whose differences are exact and are taken first, and other samples.
//
// The mean S / n and the spread S2 - S^2 / n, which is n times the variance, exist in registers only. The noise is
// scaled by n as well, into a "noise term". An estimate of it costs one more pass over the image.
#include "filters/wiener.h"

#include "core/map_image.h"
#include "core/memory.h"
#include "filters/extremes.h"
#include "filters/sums.h"

namespace vorlinde::LEVEL {
namespace {

// Samples and their squares, or sums of both, with a lane for each channel.
struct Moments {
  __m128 first, second;
};
Moments operator+(Moments a, Moments b) { return {a.first + b.first, a.second + b.second}; }
Moments operator-(Moments a, Moments b) { return {a.first - b.first, a.second - b.second}; }

template <PixelType kType, class T>
Moments PixelAt(const T* row, int64_t x) {
  const __m128 v = LoadAsFloats<ChannelsOf(kType)>(row + x * SamplesOf(kType))[0];
  return {v, v * v};
}

template <PixelType kType>
Moments LoadSums(WienerSums sums, int64_t x) {
  constexpr int kSamples = SamplesOf(kType);
  return {LoadAsFloats<kSamples>(sums.samples + x * kSamples)[0],
          LoadAsFloats<kSamples>(sums.squares + x * kSamples)[0]};
}

template <PixelType kType>
void StoreSums(WienerSums sums, int64_t x, Moments moments) {
  constexpr int kSamples = SamplesOf(kType);
  StoreFirstBytes<4 * kSamples>(sums.samples + x * kSamples, _mm_castps_si128(moments.first));
  StoreFirstBytes<4 * kSamples>(sums.squares + x * kSamples, _mm_castps_si128(moments.second));
}

template <class T>
constexpr bool kIsByte = sizeof(T) == 1;

// This function and the next two hand the new sums of each pixel to put(x, moments), from left to right.
template <PixelType kType, class T, class Put>
void SumFirstRow(Rows<const T> windows, FilterMaskSize mask, int64_t width, Put put) {
  Moments sum{};
  for (int32_t y = 0; y < mask.height; ++y) {
    for (int32_t x = 0; x < mask.width; ++x) sum = sum + PixelAt<kType>(windows[y], x);
  }
  put(0, sum);
  for (int64_t x = 1; x < width; ++x) {
    for (int32_t y = 0; y < mask.height; ++y) {
      const Moments lost = PixelAt<kType>(windows[y], x - 1), won = PixelAt<kType>(windows[y], x - 1 + mask.width);
      sum = kIsByte<T> ? sum + (won - lost) : (sum - lost) + won;
    }
    put(x, sum);
  }
}

// One channel: a single running sum holds the difference of the two rows.
template <class T, class Put>
void MoveByDifference(const T* leaving, const T* entering, int32_t maskWidth, int64_t width, WienerSums sums, Put put) {
  constexpr PixelType kType = PixelType::C1;
  Moments change{};
  for (int32_t x = 0; x < maskWidth; ++x) {
    const Moments in = PixelAt<kType>(entering, x), out = PixelAt<kType>(leaving, x);
    change = kIsByte<T> ? change + (in - out) : (change + in) - out;
  }
  for (int64_t x = 0;; ++x) {
    put(x, LoadSums<kType>(sums, x) + change);
    if (x + 1 == width) return;
    const Moments inWon = PixelAt<kType>(entering, x + maskWidth), inLost = PixelAt<kType>(entering, x);
    const Moments outWon = PixelAt<kType>(leaving, x + maskWidth), outLost = PixelAt<kType>(leaving, x);
    change = kIsByte<T> ? change + ((inWon - inLost) - (outWon - outLost))
                        : (((change + inWon) - inLost) - outWon) + outLost;
  }
}

// Several channels: each of the two rows has a running sum.
template <PixelType kType, class T, class Put>
void MoveByBothRows(const T* leaving, const T* entering, int32_t maskWidth, int64_t width, WienerSums sums, Put put) {
  const auto slide = [maskWidth](Moments sum, const T* row, int64_t x) {
    const Moments won = PixelAt<kType>(row, x + maskWidth), lost = PixelAt<kType>(row, x);
    return kIsByte<T> ? sum + (won - lost) : (sum + won) - lost;
  };
  Moments in{}, out{};
  for (int32_t x = 0; x < maskWidth; ++x) in = in + PixelAt<kType>(entering, x), out = out + PixelAt<kType>(leaving, x);
  for (int64_t x = 0;; ++x) {
    PrefetchAhead<SamplesOf(kType)>(entering + x * SamplesOf(kType));
    put(x, (LoadSums<kType>(sums, x) - out) + in);
    if (x + 1 == width) return;
    in = slide(in, entering, x), out = slide(out, leaving, x);
  }
}

// Makes the sums of row y, pixel by pixel, and shows each pixel's to use(x, moments).
template <PixelType kType, class T, class Use>
[[gnu::flatten]] void SumInOrder(Rows<const T> windows, FilterMaskSize mask, int64_t width, int64_t y, WienerSums sums,
                                 Use use) {
  const auto put = [=](int64_t x, Moments moments) {
    StoreSums<kType>(sums, x, moments);
    use(x, moments);
  };
  if (y == 0) {
    SumFirstRow<kType>(windows, mask, width, put);
  } else if constexpr (kType == PixelType::C1) {
    MoveByDifference(windows[y - 1], windows[y - 1 + mask.height], mask.width, width, sums, put);
  } else {
    MoveByBothRows<kType>(windows[y - 1], windows[y - 1 + mask.height], mask.width, width, sums, put);
  }
}

// The squares of this many bytes stay below 2^24: their sums are exact, in any order.
constexpr int kExactBytes = 258;

// Adds the next four steps to a running sum of each channel, and returns its four values.
template <int kSamples>
__m128 RunOn(Ints& sum, __m128i steps) {
  if constexpr (kSamples == 1) {
    steps = _mm_add_epi32(steps, _mm_slli_si128(steps, 4));
    steps = _mm_add_epi32(steps, _mm_slli_si128(steps, 8));
  }
  const Ints values = sum + Ints(steps);
  sum = kSamples == 1 ? Ints(_mm_shuffle_epi32(__m128i(values), 0xFF)) : values;
  return _mm_cvtepi32_ps(__m128i(values));
}

// Bytes whose running sums are exact: the difference of the two rows runs in integers, four samples at a time. From one
// pixel to the next it gains two samples a and loses two samples b. A multiply-add gives the sum of both a - b, and
// another that of both a^2 - b^2 = (a - b) (a + b).
template <PixelType kType>
[[gnu::flatten]] void MoveExactly(const uint8_t* leaving, const uint8_t* entering, int32_t maskWidth, int64_t width,
                                  WienerSums sums) {
  constexpr int kSamples = SamplesOf(kType);
  Moments start{};
  for (int32_t x = 0; x < maskWidth; ++x) start = start + (PixelAt<kType>(entering, x) - PixelAt<kType>(leaving, x));
  StoreSums<kType>(sums, 0, LoadSums<kType>(sums, 0) + start);

  const auto toInts = [](__m128 v) { return Ints(_mm_cvttps_epi32(kSamples == 1 ? _mm_shuffle_ps(v, v, 0) : v)); };
  Ints change = toInts(start.first), changeOfSquares = toInts(start.second);
  const int64_t across = int64_t{maskWidth} * kSamples;
  WalkRow<16>(RowSamples(kType, width - 1), [&](int64_t i, auto block) {
    PrefetchAhead<16>(entering + i);
    const __m128i inLost = LoadBytes(block.In(entering + i)), inWon = LoadBytes(block.In(entering + i + across));
    const __m128i outLost = LoadBytes(block.In(leaving + i)), outWon = LoadBytes(block.In(leaving + i + across));
    const __m128i gains[2] = {_mm_unpacklo_epi8(inWon, outLost), _mm_unpackhi_epi8(inWon, outLost)};
    const __m128i losses[2] = {_mm_unpacklo_epi8(inLost, outWon), _mm_unpackhi_epi8(inLost, outWon)};
    float *samples = sums.samples + kSamples + i, *squares = sums.squares + kSamples + i;
    auto first = LoadAsFloats<16>(block.In(samples)), second = LoadAsFloats<16>(block.In(squares));
    for (int k = 0; k < 4; ++k) {
      const __m128i a = WidenHalf<uint8_t>(gains[k / 2], k % 2), b = WidenHalf<uint8_t>(losses[k / 2], k % 2);
      const __m128i difference = _mm_sub_epi16(a, b);
      first[k] += RunOn<kSamples>(change, _mm_madd_epi16(difference, _mm_set1_epi16(1)));
      second[k] += RunOn<kSamples>(changeOfSquares, _mm_madd_epi16(difference, _mm_add_epi16(a, b)));
    }
    StoreRounded<Rounding::NearestEven>(block.Out(samples), first);
    StoreRounded<Rounding::NearestEven>(block.Out(squares), second);
  });
}

// The formulas of a window, for vectors of any width.
struct Window {
  explicit Window(FilterMaskSize mask) : cells(int64_t{mask.width} * mask.height), share(1 / cells) {}

  // At least `least`; a NaN stays.
  template <class Vector>
  Vector Spread(Vector sum, Vector squares, Vector least) const {
    return Max(least, squares - (sum * sum) * share);
  }

  template <class Vector>
  Vector Blend(Vector sample, Vector sum, Vector squares, Vector noiseTerm) const {
    // Without noise every spread gives a gain of 1, so it may as well be at least 1: 0 / 0 would trap.
    const Vector one = Vector{} + 1;
    const Vector mean = sum * share, spread = Spread(sum, squares, noiseTerm == 0 ? one : noiseTerm);
    const Vector gain = Min((spread - noiseTerm) / spread, one);  // NaN gives 1
    return (sample - mean) * gain + mean;
  }

  float cells, share;
};

// The square of the range of all filtered samples that the windows cover.
template <PixelType kType, class T>
float SquaredRange(Rows<const T> windows, ImageSize size, FilterMaskSize mask) {
  if constexpr (kIsByte<T>) {
    return 255 * 255;
  } else {
    const int64_t width = int64_t{size.width} + mask.width - 1, height = int64_t{size.height} + mask.height - 1;
    float min[3], max[3];
    if constexpr (kType == PixelType::C4x) {
      ImageMinMaxKernel_F32<kType>(windows.first, windows.step, width, height, min, max);
      for (int c = 1; c < 3; ++c) {
        min[0] = Min(min[0], min[c]);
        max[0] = Max(max[0], max[c]);
      }
    } else {
      ImageMinMaxKernel_F32<PixelType::C1>(windows.first, windows.step, RowSamples(kType, width), height, min, max);
    }
    return (max[0] - min[0]) * (max[0] - min[0]);
  }
}

// The mean spread of each channel, over all windows. `spreads` is a row to work in.
template <PixelType kType, class T>
void EstimateNoiseTerms(Rows<const T> windows, ImageSize size, FilterMaskSize mask, WienerSums sums, float* spreads,
                        float* noiseTerms) {
  const auto spread = [window = Window(mask)](float* dst, const float* sum, const float* squares) {
    StoreFloats(dst, window.Spread(LoadFloats(sum), LoadFloats(squares), Floats{}));
  };
  double totals[4] = {};
  for (int32_t y = 0; y < size.height; ++y) {
    WienerLocalStats<T, kType>(windows, mask, size.width, y, sums);
    MapRow<kFloats>(int64_t{size.width} * SamplesOf(kType), spread, spreads, sums.samples, sums.squares);
    if constexpr (kType == PixelType::C1) {
      float mean;
      VecMean_F32(spreads, size.width, &mean, AccuracyHint::Accurate);
      totals[0] += mean;
    } else {
      double means[4];
      ImageMean_F32C4(spreads, 0, {size.width, 1}, means, AccuracyHint::Accurate);
      for (int c = 0; c < 4; ++c) totals[c] += means[c];
    }
  }
  for (int c = 0; c < ChannelsOf(kType); ++c) noiseTerms[c] = static_cast<float>(totals[c] / size.height);
}

template <PixelType kType, class T>
void FilterRow(Rows<const T> windows, FilterMaskSize mask, int32_t width, int32_t y, WienerSums sums,
               const float* noiseTerms, const T* src, T* dst) {
  if constexpr (kIsByte<T> || kType == PixelType::C1) {
    WienerLocalStats<T, kType>(windows, mask, width, y, sums);
    WienerOutputRow<T, kType>(src, sums, mask, noiseTerms, dst, width);
  } else {
    // A pixel is a vector here. Blending it at once fills the time that the running sums wait for their additions.
    constexpr int kChannels = ChannelsOf(kType);
    const __m128 noise = LoadAsFloats<kChannels>(noiseTerms)[0];
    SumInOrder<kType>(windows, mask, width, y, sums, [=, window = Window(mask)](int64_t x, Moments moments) {
      const __m128 value = window.Blend(PixelAt<kType>(src, x).first, moments.first, moments.second, noise);
      StoreFirstBytes<4 * kChannels>(dst + x * SamplesOf(kType), _mm_castps_si128(value));
    });
  }
}

template <PixelType kType, class T>
Status WienerFilter(Rows<const T> src, Rows<T> dst, ImageSize size, FilterMaskSize mask, FilterAnchor anchor,
                    float* noise, void* buffer) {
  constexpr int kSamples = SamplesOf(kType), kChannels = ChannelsOf(kType);
  if (AnyNull(src.first, dst.first, noise, buffer)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (mask.width < 2 || mask.height < 2) return Status::BadMaskSize;
  if (!anchor.IsInside(mask)) return Status::BadAnchor;
  if (src.step <= 0 || dst.step <= 0) return Status::BadStep;
  bool estimates = false;
  for (int c = 0; c < kChannels; ++c) {
    if (!(noise[c] >= 0 && noise[c] < 1)) return Status::BadNoiseLevel;
    estimates |= noise[c] < 0x1p-23f;
  }

  const Rows windows{src[anchor.y + 1 - mask.height] + int64_t{anchor.x + 1 - mask.width} * kSamples, src.step};
  // The buffer's rows: S, S2, and one for the estimate.
  const int64_t rowLength = (int64_t{size.width} * kSamples + 3) & ~3;
  auto* rows = reinterpret_cast<float*>(AlignedUp<16>(static_cast<uint8_t*>(buffer)));
  const WienerSums sums{rows, rows + rowLength};

  const float squaredRange = SquaredRange<kType>(windows, size, mask);
  float noiseTerms[kChannels] = {};
  if (!estimates) {
    for (int c = 0; c < kChannels; ++c) noiseTerms[c] = noise[c] * squaredRange * mask.width * mask.height;
  } else if (squaredRange == 0) {
    // All that an estimate could find in a constant image is the rounding of the sums.
    for (int c = 0; c < kChannels; ++c) noise[c] = 0;
  } else {
    EstimateNoiseTerms<kType>(windows, size, mask, sums, rows + 2 * rowLength, noiseTerms);
    const float share = Window(mask).share;
    for (int c = 0; c < kChannels; ++c) {
      noise[c] = kIsByte<T> ? noiseTerms[c] * (1 / squaredRange) * share : noiseTerms[c] * share / squaredRange;
    }
  }

  for (int32_t y = 0; y < size.height; ++y) {
    FilterRow<kType>(windows, mask, size.width, y, sums, noiseTerms, src[y], dst[y]);
  }
  return Status::Ok;
}

}  // namespace

template <class T, PixelType kType>
void WienerLocalStats(Rows<const T> windows, FilterMaskSize mask, int32_t width, int32_t y, WienerSums sums) {
  if constexpr (kIsByte<T> && kType != PixelType::C3) {
    // One channel adds the difference to S and S2 in one step anyway, so only the difference has to be exact.
    const int64_t cells = kType == PixelType::C1 ? mask.width : int64_t{mask.width} * mask.height;
    if (y > 0 && cells <= kExactBytes) {
      return MoveExactly<kType>(windows[y - 1], windows[int64_t{y} - 1 + mask.height], mask.width, width, sums);
    }
  }
  SumInOrder<kType>(windows, mask, width, y, sums, [](int64_t, Moments) {});
}

template <class T, PixelType kType>
[[gnu::flatten]] void WienerOutputRow(const T* src, WienerSums sums, FilterMaskSize mask, const float* noiseTerms,
                                      T* dst, int32_t width) {
  constexpr int kBlock = kType == PixelType::C3 ? 24 : 16;
  float repeated[kBlock];
  RepeatConstants<kType>(noiseTerms, repeated);
  const auto noise = LoadAsWideFloats<kBlock>(repeated);
  const Window window(mask);
  const auto blend = [=](T* out, const T* in, const float* samples, const float* squares) {
    auto values = LoadAsWideFloats<kBlock>(in);
    for (int k = 0; k < values.kVectors; ++k) {
      const Floats sample = values[k], sum = LoadFloats(samples + k * kFloats);
      values[k] = window.Blend(sample, sum, LoadFloats(squares + k * kFloats), noise[k]);
      // A mean that equals the sample may come out just below it, and would be truncated to the next lower byte.
      if constexpr (kIsByte<T>) values[k] = Max(values[k], sum == sample * window.cells ? sample : Floats{});
    }
    if constexpr (kIsByte<T>) {
      StoreSaturated(out, RoundInRange<Rounding::TowardZero, T>(values));
    } else {
      StoreRounded<Rounding::NearestEven>(out, values);
    }
  };
  MapRow<kBlock, FourthOf(kType)>(RowSamples(kType, width), blend, dst, src, sums.samples, sums.squares);
}

#define INSTANTIATE(T, type)                                                                                       \
  template void WienerLocalStats<T, PixelType::type>(Rows<const T>, FilterMaskSize, int32_t, int32_t, WienerSums); \
  template void WienerOutputRow<T, PixelType::type>(const T*, WienerSums, FilterMaskSize, const float*, T*, int32_t);
#define INSTANTIATE_PIXELS(T) INSTANTIATE(T, C1) INSTANTIATE(T, C3) INSTANTIATE(T, C4) INSTANTIATE(T, C4x)
INSTANTIATE_PIXELS(uint8_t)
INSTANTIATE_PIXELS(int16_t)
INSTANTIATE_PIXELS(float)
#undef INSTANTIATE_PIXELS
#undef INSTANTIATE

Status WienerFilter_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                         FilterMaskSize mask, FilterAnchor anchor, float noise[1], void* buffer) {
  return WienerFilter<PixelType::C1>(Rows{src, srcStep}, Rows{dst, dstStep}, size, mask, anchor, noise, buffer);
}
Status WienerFilter_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                         FilterMaskSize mask, FilterAnchor anchor, float noise[4], void* buffer) {
  return WienerFilter<PixelType::C4>(Rows{src, srcStep}, Rows{dst, dstStep}, size, mask, anchor, noise, buffer);
}
Status WienerFilter_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                          FilterMaskSize mask, FilterAnchor anchor, float noise[3], void* buffer) {
  return WienerFilter<PixelType::C4x>(Rows{src, srcStep}, Rows{dst, dstStep}, size, mask, anchor, noise, buffer);
}
Status WienerFilter_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                          FilterMaskSize mask, FilterAnchor anchor, float noise[1], void* buffer) {
  return WienerFilter<PixelType::C1>(Rows{src, srcStep}, Rows{dst, dstStep}, size, mask, anchor, noise, buffer);
}
Status WienerFilter_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                          FilterMaskSize mask, FilterAnchor anchor, float noise[4], void* buffer) {
  return WienerFilter<PixelType::C4>(Rows{src, srcStep}, Rows{dst, dstStep}, size, mask, anchor, noise, buffer);
}
Status WienerFilter_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                           FilterMaskSize mask, FilterAnchor anchor, float noise[3], void* buffer) {
  return WienerFilter<PixelType::C4x>(Rows{src, srcStep}, Rows{dst, dstStep}, size, mask, anchor, noise, buffer);
}

}  // namespace vorlinde::LEVEL
