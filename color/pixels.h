// Pixels of three and four bytes as kernels see them: four pixels of four bytes in a vector.
#pragma once

#ifndef CPU_LEVEL
#error "color/pixels.h belongs in *.kernels.cpp files"
#endif

#include <cstdint>

#include "core/image.h"
#include "core/simd.h"

namespace vorlinde::LEVEL {

template <int kBytes>
struct Pixel {
  uint8_t bytes[kBytes];
};

inline __m128i LoadFourPixels(const Pixel<4>* pixels) { return LoadBytes(pixels); }
inline void StoreFourPixels(Pixel<4>* pixels, __m128i v) { StoreBytes(pixels, v); }

inline __m128i LoadFourPixels(const Pixel<3>* pixels) {
  const __m128i last = _mm_cvtsi32_si128(Load(reinterpret_cast<const int32_t*>(pixels->bytes + 8)));
  const __m128i v = _mm_unpacklo_epi64(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(pixels)), last);
#if CPU_LEVEL >= 2
  return _mm_shuffle_epi8(v, _mm_setr_epi8(0, 1, 2, -1, 3, 4, 5, -1, 6, 7, 8, -1, 9, 10, 11, -1));
#else
  const __m128i pairs = _mm_unpacklo_epi64(v, _mm_srli_si128(v, 6));
  return _mm_or_si128(_mm_and_si128(pairs, _mm_set1_epi64x(0xFFFFFF)),
                      _mm_and_si128(_mm_slli_epi64(pairs, 8), _mm_set1_epi64x(0xFFFFFFll << 32)));
#endif
}

inline void StoreFourPixels(Pixel<3>* pixels, __m128i v) {
#if CPU_LEVEL >= 2
  const __m128i packed = _mm_shuffle_epi8(v, _mm_setr_epi8(0, 1, 2, 4, 5, 6, 8, 9, 10, 12, 13, 14, -1, -1, -1, -1));
#else
  const __m128i pairs = _mm_or_si128(_mm_and_si128(v, _mm_set1_epi64x(0xFFFFFF)),
                                     _mm_and_si128(_mm_srli_epi64(v, 8), _mm_set1_epi64x(0xFFFFFFll << 24)));
  const __m128i packed = _mm_or_si128(_mm_move_epi64(pairs), _mm_slli_si128(_mm_srli_si128(pairs, 8), 6));
#endif
  _mm_storel_epi64(reinterpret_cast<__m128i*>(pixels), packed);
  Store(reinterpret_cast<int32_t*>(pixels->bytes + 8), _mm_cvtsi128_si32(_mm_srli_si128(packed, 8)));
}

}  // namespace vorlinde::LEVEL
