// The sum behind all colour matrices.
#pragma once

#ifndef CPU_LEVEL
#error "color/mix.h belongs in *.kernels.cpp files"
#endif

#include <immintrin.h>

namespace vorlinde::LEVEL {

// Three samples times their weights, plus a constant, which is weights[3]. The order decides the last bits.
inline __m128 Mix(const __m128 (&weights)[4], __m128 s0, __m128 s1, __m128 s2) {
  return ((weights[0] * s0 + weights[3]) + weights[1] * s1) + weights[2] * s2;
}

}  // namespace vorlinde::LEVEL
