// Products of bytes that count 255 as one, sixteen at a time.
#pragma once

#ifndef CPU_LEVEL
#error "core/wide_bytes.h belongs in *.kernels.cpp files"
#endif

#include <immintrin.h>

#include <cstdint>

namespace vorlinde::LEVEL {

// Sixteen bytes in 16 bits each, which makes room for their products. Converts from and to plain bytes.
struct WideBytes {
  __m128i even, odd;

  WideBytes(__m128i evenBytes, __m128i oddBytes) : even(evenBytes), odd(oddBytes) {}
  WideBytes(__m128i bytes) : even(_mm_and_si128(bytes, _mm_set1_epi16(0xFF))), odd(_mm_srli_epi16(bytes, 8)) {}
  operator __m128i() const { return _mm_or_si128(even, _mm_slli_epi16(odd, 8)); }
};

inline WideBytes AllBytes(uint8_t value) { return {_mm_set1_epi16(value), _mm_set1_epi16(value)}; }

// floor(x / 255) of 16-bit numbers, which is (x + 1) * 257 >> 16 below 65535.
inline __m128i Div255(__m128i x) { return _mm_mulhi_epu16(_mm_add_epi16(x, _mm_set1_epi16(1)), _mm_set1_epi16(257)); }

// floor(x * y / 255)
inline WideBytes MulDiv255(WideBytes x, WideBytes y) {
  return {Div255(_mm_mullo_epi16(x.even, y.even)), Div255(_mm_mullo_epi16(x.odd, y.odd))};
}

}  // namespace vorlinde::LEVEL
