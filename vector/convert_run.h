// How runs are converted: element after element, in plain arithmetic that compilers turn into vectors.
#pragma once

#ifndef CPU_LEVEL
#error "vector/convert_run.h belongs in *.kernels.cpp files"
#endif

#include <algorithm>
#include <cmath>
#include <limits>

#include "core/image.h"

namespace vorlinde::LEVEL {

// Never inlined, so that its arithmetic stays behind any change of the thread's rounding.
template <class Src, class Dst, class Convert>
[[gnu::noinline]] void ConvertRun(const Src* src, Dst* dst, int64_t count, Convert convert) {
  for (int64_t i = 0; i < count; ++i) Store(dst + i, static_cast<Dst>(convert(Load(src + i))));
}

// 2^-scaleFactor. It is never 0, so that infinities stay infinite.
inline float ScaleFactorMultiplier(int32_t scaleFactor) {
  return std::ldexp(1.0f, -std::clamp(scaleFactor, -128, 149));
}

// The nearest integer, of two the even one, while the thread rounds to nearest: floats of this size have no fraction.
template <class Float>
inline Float RoundToEven(Float v) {
  constexpr Float kNoFraction = 1 / std::numeric_limits<Float>::epsilon();
  const Float shift = std::abs(v) < kNoFraction ? std::copysign(kNoFraction, v) : 0;
  return (v + shift) - shift;
}

// Drops the fraction; 0 for NaN.
template <class Integer, class Float>
inline Integer Saturate(Float v) {
  constexpr Integer kMin = std::numeric_limits<Integer>::min(), kMax = std::numeric_limits<Integer>::max();
  constexpr Float kAbove = 2 * static_cast<Float>(kMax / 2 + 1);
  return v >= kAbove ? kMax : v > kMin ? static_cast<Integer>(v) : v <= kMin ? kMin : 0;
}

}  // namespace vorlinde::LEVEL
