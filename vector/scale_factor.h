// Integer results with a scale factor: an exact value is divided by 2^scaleFactor, rounded to nearest with ties to
// even, and saturated. Doubles hold all of that exactly. RoundToNearest around the loop makes the rounding independent
// of the caller's; that works because compilers cannot move a load before it or a store behind it.
#pragma once

#ifndef CPU_LEVEL
#error "vector/scale_factor.h belongs in *.kernels.cpp files"
#endif

#include <immintrin.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <limits>

namespace vorlinde::LEVEL {

// 1 / 2^scaleFactor. Factors beyond 64 give nothing but zeros, or saturate all but zeros, and so does 64.
inline double InverseScale(int32_t scaleFactor) { return std::ldexp(1.0, -std::clamp(scaleFactor, -64, 64)); }

// The integer next to a value, as the thread is set to round.
template <class T>
inline T RoundAndSaturate(double value) {
  const __m128d least = _mm_set_sd(std::numeric_limits<T>::min()), most = _mm_set_sd(std::numeric_limits<T>::max());
  return static_cast<T>(_mm_cvtsd_si32(_mm_max_sd(_mm_min_sd(_mm_set_sd(value), most), least)));
}

}  // namespace vorlinde::LEVEL
