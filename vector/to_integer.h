// How every conversion to an integer scales, rounds and saturates.
#pragma once

#ifndef CPU_LEVEL
#error "vector/to_integer.h belongs in *.kernels.cpp files"
#endif

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>
#include <type_traits>

#include "vector/convert.h"

namespace vorlinde::LEVEL {

// v * 2^-scaleFactor as an integer, or the nearest one that the type has, and 0 for NaN. NearestEven needs a thread
// that rounds to nearest. NearestAway adds a half and drops the fraction; the sum itself may round up to the next
// integer.
template <RoundingMode kMode, class Integer, class Float>
class ToInteger {
 public:
  explicit ToInteger(int32_t scaleFactor)
      // Huge multipliers are infinite, however the caller rounds. None is 0, so that infinities stay infinite, unless
      // the caller flushes denormals to zero.
      : multiplier_(
            scaleFactor <= -FloatLimits::max_exponent
                ? FloatLimits::infinity()
                : std::ldexp(Float{1}, -std::min(scaleFactor, FloatLimits::digits - FloatLimits::min_exponent))) {}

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

// For doubles that are 0 or, in magnitude, 1 to 2^32: squares and roots of integers. Beyond these scale factors all of
// them vanish or saturate anyway, and within them no product is invalid, overflows or underflows.
template <class Integer>
inline ToInteger<RoundingMode::NearestEven, Integer, double> ToNearestScaled(int32_t scaleFactor) {
  return ToInteger<RoundingMode::NearestEven, Integer, double>(std::clamp(scaleFactor, -64, 64));
}

}  // namespace vorlinde::LEVEL
