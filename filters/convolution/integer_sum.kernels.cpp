// A block of neighbouring sums stays in registers while the taps pass by, two at a time: their samples are interleaved,
// and one 16-bit multiply-add applies both.
//
// A tap beyond 16 bits is 65536 high + low, both signed. Modulo 2^32 the sum is then that of the highs, shifted left by
// 16, plus that of the lows.
#include "filters/convolution/integer_sum.h"

#include <bit>

#include "core/map_row.h"

namespace vorlinde::LEVEL {
namespace {

constexpr int kBlock = 32;  // half of the registers
using Sums = IntLanes<kBlock>;

Ints AddWrapping(Ints a, Ints b) { return Ints(_mm_add_epi32(__m128i(a), __m128i(b))); }

// Samples 4v to 4v + 3 of two rows, taking turns in 16-bit lanes.
__m128i Interleave(const uint8_t* first, const uint8_t* second, int v) {
  const __m128i a = LoadBytes(first + v / 4 * 16), b = LoadBytes(second + v / 4 * 16);
  return WidenHalf<uint8_t>(v & 2 ? _mm_unpackhi_epi8(a, b) : _mm_unpacklo_epi8(a, b), v & 1);
}

__m128i Interleave(const int16_t* first, const int16_t* second, int v) {
  const __m128i a = LoadBytes(first + v / 2 * 8), b = LoadBytes(second + v / 2 * 8);
  return v & 1 ? _mm_unpackhi_epi16(a, b) : _mm_unpacklo_epi16(a, b);
}

// sums[j] += first[j] * weights[0] + second[j] * weights[1]; the two 16-bit weights fill their vector.
template <class Sample>
[[gnu::always_inline]] inline void MultiplyAdd(Sums& sums, const Sample* first, const Sample* second, __m128i weights) {
  for (int v = 0; v < Sums::kVectors; ++v) {
    sums[v] = AddWrapping(sums[v], Ints(_mm_madd_epi16(Interleave(first, second, v), weights)));
  }
}

class IntegerTaps {
 public:
  IntegerTaps(const int32_t* taps, int32_t count) : taps_(taps), count_(count) {
    for (int32_t i = 0; i < count; ++i) hasHighs_ |= Load(taps + i) != static_cast<int16_t>(Load(taps + i));
  }

  template <class Sample>
  [[gnu::always_inline]] Sums SumsOf(auto block, Rows<const Sample> window) const {
    Sums sums = {};
    if (hasHighs_) [[unlikely]] {
      AddProducts<Half::High>(sums, block, window);
      for (Ints& sum : sums.vectors) sum = Ints(_mm_slli_epi32(__m128i(sum), 16));
    }
    AddProducts<Half::Low>(sums, block, window);
    return sums;
  }

 private:
  enum class Half { Low, High };

  template <Half kHalf, class Sample>
  [[gnu::always_inline]] void AddProducts(Sums& sums, auto block, Rows<const Sample> window) const {
    // `two` starts with two taps as they lie in memory: that of window[second], then that of window[first].
    const auto add = [&](int64_t first, int64_t second, __m128i two) __attribute__((always_inline)) {
      if constexpr (kHalf == Half::High) two = _mm_srli_epi32(_mm_add_epi32(two, _mm_set1_epi32(0x8000)), 16);
      const __m128i weights = _mm_shuffle_epi32(_mm_shufflelo_epi16(two, _MM_SHUFFLE(0, 0, 0, 2)), 0);
      MultiplyAdd(sums, block.In(window[first]), block.In(window[second]), weights);
    };
    int64_t i = 0;
    for (; i + 2 <= count_; i += 2) add(i, i + 1, LoadFirstBytes<8>(taps_ + (count_ - 2 - i)));
    if (i < count_) add(i, i, LoadFirstBytes<4>(taps_));  // its partner is 0
  }

  const int32_t* taps_;
  int64_t count_;
  bool hasHighs_ = false;
};

// Divides by 2, 4, ... 2^30 with a shift, and by anything else with the reciprocal.
class IntKernelDivisor {
 public:
  explicit IntKernelDivisor(int32_t divisor)
      : shift_(divisor > 0 && std::has_single_bit<uint32_t>(divisor) ? std::countr_zero<uint32_t>(divisor) : 0),
        reciprocal_(1.0f / static_cast<float>(divisor)) {}

  template <class Dst>
  [[gnu::always_inline]] void StoreQuotients(Dst* dst, Sums sums) const {
    if (shift_ > 0) {
      // The remainder is rounded by itself: a half added to the whole sum could overflow.
      const int32_t divisor = 1 << shift_;
      for (Ints& sum : sums.vectors) {
        const Ints quotient = sum >> shift_, remainder = sum & (divisor - 1);
        sum = quotient + ((remainder + (quotient & 1) + (divisor / 2 - 1)) >> shift_);
      }
      StoreSaturated(dst, sums);
    } else {
      FloatLanes<kBlock> quotients;
      for (int v = 0; v < Sums::kVectors; ++v) quotients[v] = _mm_cvtepi32_ps(__m128i(sums[v])) * reciprocal_;
      StoreRounded<Rounding::NearestEven>(dst, quotients);
    }
  }

 private:
  int shift_;
  float reciprocal_;
};

}  // namespace

template <class Sample>
void IntegerSumRow(Rows<const Sample> window, const int32_t* taps, int32_t tapCount, int32_t* sums, int64_t count,
                   SumStart start) {
  const IntegerTaps kernel(taps, tapCount);
  WalkRow<kBlock>(count, [=](int64_t i, auto block) {
    Sums results = kernel.SumsOf(block, Rows{window.first + i, window.step});
    if (start == SumStart::Accumulator) {
      const Sums before = LoadAsInts<kBlock>(block.In(sums + i));
      for (int v = 0; v < Sums::kVectors; ++v) results[v] = AddWrapping(results[v], before[v]);
    }
    StoreSaturated(block.Out(sums + i), results);
  });
}

template <class Dst, PixelType kType>
void ScaleSums(const int32_t* sums, Dst* dst, int64_t width, int32_t divisor) {
  const IntKernelDivisor rule(divisor);
  const auto scale = [rule](Dst* out, const int32_t* in) { rule.StoreQuotients(out, LoadAsInts<kBlock>(in)); };
  MapRow<kBlock, FourthOf(kType)>(RowSamples(kType, width), scale, dst, sums);
}

template <PixelType kType>
void ConvolveAndDivide(Rows<const uint8_t> window, Rows<uint8_t> dst, ImageSize size, FilterKernel<int32_t> kernel,
                       int32_t divisor) {
  const IntegerTaps taps(kernel.taps, kernel.size.width * kernel.size.height);
  const int64_t distance = kernel.size.height == 1 ? SamplesOf(kType) : window.step;
  const IntKernelDivisor rule(divisor);
  for (int64_t y = 0; y < size.height; ++y) {
    const uint8_t *top = window[y], *bottom = window[y + kernel.size.height - 1];
    uint8_t* out = dst[y];
    WalkRow<kBlock, FourthOf(kType)>(
        RowSamples(kType, size.width), [=](int64_t i, auto block) __attribute__((always_inline)) {
          PrefetchAhead<kBlock>(bottom + i);
          rule.StoreQuotients(block.Out(out + i), taps.SumsOf(block, Rows{top + i, distance}));
        });
  }
}

template void IntegerSumRow(Rows<const uint8_t>, const int32_t*, int32_t, int32_t*, int64_t, SumStart);
template void IntegerSumRow(Rows<const int16_t>, const int32_t*, int32_t, int32_t*, int64_t, SumStart);
template void ScaleSums<uint8_t, PixelType::C1>(const int32_t*, uint8_t*, int64_t, int32_t);
template void ScaleSums<uint8_t, PixelType::C4x>(const int32_t*, uint8_t*, int64_t, int32_t);
template void ScaleSums<int16_t, PixelType::C1>(const int32_t*, int16_t*, int64_t, int32_t);
template void ConvolveAndDivide<PixelType::C1>(Rows<const uint8_t>, Rows<uint8_t>, ImageSize, FilterKernel<int32_t>,
                                               int32_t);
template void ConvolveAndDivide<PixelType::C4>(Rows<const uint8_t>, Rows<uint8_t>, ImageSize, FilterKernel<int32_t>,
                                               int32_t);
template void ConvolveAndDivide<PixelType::C4x>(Rows<const uint8_t>, Rows<uint8_t>, ImageSize, FilterKernel<int32_t>,
                                                int32_t);

}  // namespace vorlinde::LEVEL
