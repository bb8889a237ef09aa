// Pixels of three and four bytes as kernels see them: four pixels of four bytes in a vector. What a kernel puts into
// the fourth byte of a pixel of type C3 or C4x is ignored.
#pragma once

#ifndef CPU_LEVEL
#error "color/pixels.h belongs in *.kernels.cpp files"
#endif

#include <cstdint>

#include "core/image.h"
#include "core/map_row.h"
#include "core/samples.h"
#include "core/simd.h"
#include "core/status.h"

namespace vorlinde::LEVEL {

template <int kBytes>
struct Pixel {
  uint8_t bytes[kBytes];
};

inline __m128i LoadFourPixels(const Pixel<4>* pixels) { return LoadBytes(pixels); }
inline void StoreFourPixels(Pixel<4>* pixels, __m128i v) { StoreBytes(pixels, v); }

inline __m128i LoadFourPixels(const Pixel<3>* pixels) {
  const __m128i v = LoadFirstBytes<12>(pixels);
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
  StoreFirstBytes<12>(pixels, packed);
}

// Sample 0, 1 or 2 of every pixel in 32-bit lanes.
template <int kSample>
inline __m128i GetSample(__m128i pixels) {
  return _mm_and_si128(_mm_srli_epi32(pixels, 8 * kSample), _mm_set1_epi32(0xFF));
}

// Pixels of samples in 32-bit lanes, each from 0 to 255.
inline __m128i JoinSamples(__m128i s0, __m128i s1, __m128i s2) {
  return _mm_or_si128(_mm_or_si128(s0, _mm_slli_epi32(s1, 8)), _mm_slli_epi32(s2, 16));
}

// Rows of type C3 or C4x through an operation on four pixels. Both rows may be the same.
template <PixelType kType, class Operation>
inline void MapPixels(const uint8_t* src, uint8_t* dst, int64_t pixels, Operation operation) {
  using Pixels = Pixel<SamplesOf(kType)>;
  const auto map = [=](uint8_t* out, const uint8_t* in) {
    StoreFourPixels(reinterpret_cast<Pixels*>(out), operation(LoadFourPixels(reinterpret_cast<const Pixels*>(in))));
  };
  MapRow<4 * SamplesOf(kType), FourthOf(kType)>(RowSamples(kType, pixels), map, dst, src);
}

template <class Operation>
inline Status MapImage_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                             Operation operation) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  for (int64_t y = 0; y < size.height; ++y) {
    MapPixels<PixelType::C4x>(Rows{src, srcStep}[y], Rows{dst, dstStep}[y], size.width, operation);
  }
  return Status::Ok;
}

}  // namespace vorlinde::LEVEL
