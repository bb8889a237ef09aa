// What the fixed filters compute with: blocks of two vectors, in lanes wide enough for the sums of a sample type.
// Each division stands here once for every kind of lane.
#pragma once

#ifndef CPU_LEVEL
#error "filters/fixed/blocks.h belongs in *.kernels.cpp files"
#endif

#include <cstdint>
#include <type_traits>

#include "core/samples.h"

namespace vorlinde::LEVEL::fixed {

// The element of a work row: 16 bits for 8-bit samples, 32 bits for 16-bit ones, or a float.
template <class Sample>
using WorkOf =
    std::conditional_t<sizeof(Sample) == 1, int16_t, std::conditional_t<sizeof(Sample) == 2, int32_t, Sample>>;

template <class Work>
inline constexpr int kBlockOf = std::is_same_v<Work, float> ? 2 * kFloats : 32 / sizeof(Work);

// Integer lanes are unsigned, so that sums wrap. Divisions and stores read them as signed.
using Block16 = Lanes<uint16_t, kBlockOf<int16_t>>;
using Block32 = Lanes<uint32_t, kBlockOf<int32_t>>;
using FloatBlock = WideFloatLanes<kBlockOf<float>>;

template <class B>
concept Block = std::is_same_v<B, Block16> || std::is_same_v<B, Block32> || std::is_same_v<B, FloatBlock>;

// operation(vectors...) for both vectors of the blocks; the bits of its results make a Result.
template <class Result, class Operation, class... Blocks>
inline Result Both(Operation operation, Blocks... blocks) {
  using Vector = typename Result::Vector;
  return {{Vector(operation(blocks.vectors[0]...)), Vector(operation(blocks.vectors[1]...))}};
}

// The same bits in other lanes.
template <class Result, class From>
inline Result As(From block) {
  return Both<Result>([](auto v) { return v; }, block);
}

template <class Work, class Sample>
inline auto LoadBlock(const Sample* src) {
  if constexpr (std::is_same_v<Work, int16_t>) return As<Block16>(LoadAsShorts<kBlockOf<Work>>(src));
  if constexpr (std::is_same_v<Work, int32_t>) return As<Block32>(LoadAsInts<kBlockOf<Work>>(src));
  if constexpr (std::is_same_v<Work, float>) return LoadAsWideFloats<kBlockOf<Work>>(src);
}

// S16 samples plus 32768, which widen faster than signed ones.
inline Block32 LoadBiased(const int16_t* src) {
  const __m128i v = LoadBytes(src) ^ _mm_set1_epi16(-0x8000);
  return {{Block32::Vector(WidenHalf<uint16_t>(v, false)), Block32::Vector(WidenHalf<uint16_t>(v, true))}};
}
inline Block32 WithoutBias(Block32 block) {
  return Both<Block32>([](auto v) { return v - 0x8000; }, block);
}

// Integers are limited to the range of the destination's type.
template <class Sample, Block B>
inline void StoreBlock(Sample* dst, B block) {
  if constexpr (std::is_same_v<B, Block16>) StoreSaturated(dst, As<ShortLanes<kBlockOf<int16_t>>>(block));
  if constexpr (std::is_same_v<B, Block32>) StoreSaturated(dst, As<IntLanes<kBlockOf<int32_t>>>(block));
  if constexpr (std::is_same_v<B, FloatBlock>) StoreRounded<Rounding::NearestEven>(dst, block);
}

template <Block B>
inline B operator+(B a, B b) {
  return {{a.vectors[0] + b.vectors[0], a.vectors[1] + b.vectors[1]}};
}

template <Block B>
inline B operator-(B a, B b) {
  return {{a.vectors[0] - b.vectors[0], a.vectors[1] - b.vectors[1]}};
}

template <Block B>
inline B Twice(B block) {
  return block + block;
}

template <uint16_t kFactor, Block B>
inline B Times(B block) {
  auto factor = typename B::Vector{} + kFactor;
  // A factor that the compiler can see becomes several shifts and additions; one 16-bit multiplication is faster.
  if constexpr (std::is_same_v<B, Block16> && (kFactor & (kFactor - 1)) != 0) asm("" : "+x"(factor));
  return {{block.vectors[0] * factor, block.vectors[1] * factor}};
}

// a - b, which in 16-bit lanes stops at the ends of the signed range.
template <Block B>
inline B LimitedDifference(B a, B b) {
  if constexpr (std::is_same_v<B, Block16>) {
    return Both<B>([](auto x, auto y) { return _mm_subs_epi16(__m128i(x), __m128i(y)); }, a, b);
  } else {
    return a - b;
  }
}

// a - b of unsigned numbers, or 0 where b is larger.
inline Block16 PositiveDifference(Block16 a, Block16 b) {
  return Both<Block16>([](auto x, auto y) { return _mm_subs_epu16(__m128i(x), __m128i(y)); }, a, b);
}

// The product with the float nearest to 1 / kDivisor.
template <int kDivisor>
inline FloatBlock Divided(FloatBlock sums) {
  return Both<FloatBlock>([](auto v) { return v * (1.0f / kDivisor); }, sums);
}

// Signed lanes over 2^kShift, to nearest with ties to even: a half is added where the quotient is odd, else just less.
template <int kShift, class Vector>
inline Vector ShiftedToNearestEven(Vector v) {
  return (v + ((1 << (kShift - 1)) - 1) + ((v >> kShift) & 1)) >> kShift;
}

// Quotients to nearest, ties to even. Those by 9 and 25 are right for sums of that many U8 samples.
template <int kDivisor>
inline Block16 Divided(Block16 sums) {
  const auto quotient = [](Block16::Vector v) {
    if constexpr (kDivisor == 9) {
      return _mm_mulhi_epu16(__m128i(v + 5), _mm_set1_epi16(7281));
    } else if constexpr (kDivisor == 25) {
      return _mm_srli_epi16(_mm_mulhi_epu16(__m128i(v + 13), _mm_set1_epi16(10485)), 2);
    } else {
      static_assert(kDivisor == 8 || kDivisor == 16);
      return ShiftedToNearestEven<__builtin_ctz(kDivisor)>(Shorts(v));
    }
  };
  return Both<Block16>(quotient, sums);
}

// Likewise for sums of 16-bit samples, in a thread that rounds to nearest. Those over 571 outgrow a float's 24 bits.
template <int kDivisor>
inline Block32 Divided(Block32 sums) {
  const auto quotient = [](Block32::Vector v) {
    if constexpr (kDivisor == 9 || kDivisor == 25) {
      return _mm_cvtps_epi32(_mm_cvtepi32_ps(__m128i(v)) * (1.0f / kDivisor));
    } else if constexpr (kDivisor == 571) {
      const auto lowerTwo = [](__m128i x) { return _mm_cvtpd_epi32(_mm_cvtepi32_pd(x) * (1.0 / kDivisor)); };
      return _mm_unpacklo_epi64(lowerTwo(__m128i(v)), lowerTwo(_mm_unpackhi_epi64(__m128i(v), __m128i(v))));
    } else {
      static_assert(kDivisor == 8 || kDivisor == 16);
      return ShiftedToNearestEven<__builtin_ctz(kDivisor)>(Ints(v));
    }
  };
  return Both<Block32>(quotient, sums);
}

// (a + b + c + d + e) / 571 of unsigned numbers, to nearest, although their sum does not fit a lane. About an eighth of
// it does, and gives the quotient or one less; the remainder, which is exact modulo 2^16, tells which.
inline Block16 SumOver571(Block16 a, Block16 b, Block16 c, Block16 d, Block16 e) {
  using Vector = Block16::Vector;
  const auto estimate = [](Vector a, Vector b, Vector c, Vector d, Vector e) {
    const auto mean = [](Vector x, Vector y) { return Vector(_mm_avg_epu16(__m128i(x), __m128i(y))); };
    return _mm_mulhi_epu16(__m128i(mean(mean(mean(a, b), mean(d, e)), c >> 2)), _mm_set1_epi16(8 * 65536 / 571));
  };
  const Block16 quotient = Both<Block16>(estimate, a, b, c, d, e);
  const Block16 remainder = a + b + c + d + e - Times<571>(quotient);
  return quotient - Both<Block16>([](Vector v) { return Shorts(v) > 571 / 2; }, remainder);
}

}  // namespace vorlinde::LEVEL::fixed
