// How runs are converted: element after element, in plain arithmetic that compilers turn into vectors.
#pragma once

#ifndef CPU_LEVEL
#error "vector/convert_run.h belongs in *.kernels.cpp files"
#endif

#include <algorithm>
#include <cmath>
#include <cstring>
#include <limits>
#include <type_traits>

#include "core/image.h"
#include "core/map_row.h"
#include "core/simd.h"
#include "vector/convert.h"

namespace vorlinde::LEVEL {

// Stores integers that fit into the narrower type.
template <class Dst, int kCount>
inline void StoreNarrow(Dst* dst, const int32_t (&values)[kCount]) {
  const auto pair = [&](int i) {
    const __m128i low = LoadBytes(values + i), high = LoadBytes(values + i + 4);
    if constexpr (!std::is_same_v<Dst, uint16_t>) return _mm_packs_epi32(low, high);
    // Packing saturates to signed values, so the range is moved there and back.
    const __m128i middle = _mm_set1_epi32(0x8000);
    return _mm_xor_si128(_mm_packs_epi32(_mm_sub_epi32(low, middle), _mm_sub_epi32(high, middle)),
                         _mm_set1_epi16(-0x8000));
  };
  for (int i = 0; i < kCount; i += 16 / sizeof(Dst)) {
    if constexpr (sizeof(Dst) == 2) {
      StoreBytes(dst + i, pair(i));
    } else if constexpr (std::is_signed_v<Dst>) {
      StoreBytes(dst + i, _mm_packs_epi16(pair(i), pair(i + 8)));
    } else {
      StoreBytes(dst + i, _mm_packus_epi16(pair(i), pair(i + 8)));
    }
  }
}

// Never inlined, so that its arithmetic stays behind any change of the thread's rounding.
template <class Src, class Dst, class Convert>
[[gnu::noinline]] void ConvertRun(const Src* src, Dst* dst, int64_t count, Convert convert) {
  constexpr int kBlock = 16;
  const auto convertBlock = [convert](Dst* out, const Src* in) {
    alignas(32) decltype(convert(Src{})) values[kBlock];
    for (int i = 0; i < kBlock; ++i) values[i] = convert(Load(in + i));
    if constexpr (sizeof(Dst) == sizeof(values[0])) {
      std::memcpy(out, values, sizeof values);
    } else {
      StoreNarrow(out, values);
    }
  };
  MapRow<kBlock>(count, convertBlock, dst, src);
}

// v * 2^-scaleFactor as an integer, or the nearest one that the type has, and 0 for NaN. NearestEven needs a thread
// that rounds to nearest. NearestAway adds a half and drops the fraction; the sum itself may round up to the next
// integer.
template <RoundingMode kMode, class Integer, class Float>
class ToInteger {
 public:
  explicit ToInteger(int32_t scaleFactor)
      // It can be infinite, but is never 0, so that infinities stay infinite.
      : multiplier_(std::ldexp(Float{1}, -std::clamp(scaleFactor, -FloatLimits::max_exponent,
                                                     FloatLimits::digits - FloatLimits::min_exponent))) {}

  int32_t operator()(Float sample) const {
    Exact v = sample * multiplier_;
    if constexpr (std::is_signed_v<Integer>) v = v == v ? v : 0;
    v = v > min_ ? v : min_;  // NaN gives min_
    v = v < max_ ? v : max_;
    if constexpr (kMode == RoundingMode::NearestEven) {
      constexpr Exact kNoFraction = 1.5f / std::numeric_limits<Exact>::epsilon();  // the next floats are all integers
      v = (v + kNoFraction) - kNoFraction;
    } else if constexpr (kMode == RoundingMode::NearestAway) {
      v += std::copysign(Exact{0.5}, v);
    }
    return static_cast<int32_t>(v);
  }

 private:
  using FloatLimits = std::numeric_limits<Float>;
  using Limits = std::numeric_limits<Integer>;
  // Holds every value of the integer type.
  using Exact = std::conditional_t<(Limits::digits <= FloatLimits::digits), Float, double>;

  Float multiplier_;
  // Were they constants, compilers would compare and select where min and max instructions do.
  Exact min_ = Limits::min(), max_ = Limits::max();
};

}  // namespace vorlinde::LEVEL
