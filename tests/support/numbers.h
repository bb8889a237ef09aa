// Numbers at the edges of their types.
#pragma once

#include <algorithm>
#include <bit>
#include <cmath>
#include <cstdint>
#include <limits>
#include <vector>

namespace vorlinde::test {

inline constexpr float kNaN = std::numeric_limits<float>::quiet_NaN();
inline constexpr float kInfinity = std::numeric_limits<float>::infinity();
inline constexpr float kTiny = std::numeric_limits<float>::denorm_min();
inline const float kQuietNaN = std::bit_cast<float>(0x7FC12345), kSignallingNaN = std::bit_cast<float>(0xFFA12345);
inline const float kDefaultNaN = std::bit_cast<float>(0xFFC00000);

// value / 2^scaleFactor, rounded to nearest with ties to even, within the range of T. All values must be exact doubles.
template <class T>
T Scaled(double value, int32_t scaleFactor) {
  const double scaled = std::nearbyint(std::ldexp(value, -std::clamp(scaleFactor, -500, 500)));
  return static_cast<T>(std::clamp<double>(scaled, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
}

inline const std::vector<int32_t> kScaleFactors = [] {
  std::vector<int32_t> factors{INT32_MIN, -1000, 1000, INT32_MAX};
  for (int32_t factor = -70; factor <= 70; ++factor) factors.push_back(factor);
  return factors;
}();

}  // namespace vorlinde::test
