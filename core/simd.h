// Vector operations for kernels: the widest float vector of the level, and the few operations that some levels have as
// one instruction and others must build. Everything else is an SSE2 intrinsic, or plain arithmetic on the vectors.
#pragma once

#ifndef CPU_LEVEL
#error "core/simd.h belongs in *.kernels.cpp files"
#endif

#include <immintrin.h>

#include <cstdint>

namespace vorlinde::LEVEL {

// Where a primitive has a second formula for speed, levels 1 to 4 use it.
inline constexpr bool kFast = CPU_LEVEL >= 1;

// Min and Max return the second operand if either is NaN, or if both are zeros.
inline float Min(float a, float b) { return a < b ? a : b; }
inline float Max(float a, float b) { return a > b ? a : b; }
inline __m128 Min(__m128 a, __m128 b) { return _mm_min_ps(a, b); }
inline __m128 Max(__m128 a, __m128 b) { return _mm_max_ps(a, b); }
inline __m128 WithSignOf(__m128 v, __m128 magnitude) { return _mm_or_ps(_mm_and_ps(v, _mm_set1_ps(-0.0f)), magnitude); }

// Min and Max of integers, told apart by the type of their lanes.
typedef uint8_t VectorOfU8 __attribute__((vector_size(16)));
typedef int16_t VectorOfS16 __attribute__((vector_size(16)));
typedef uint16_t VectorOfU16 __attribute__((vector_size(16)));
inline VectorOfU8 Min(VectorOfU8 a, VectorOfU8 b) { return VectorOfU8(_mm_min_epu8(__m128i(a), __m128i(b))); }
inline VectorOfU8 Max(VectorOfU8 a, VectorOfU8 b) { return VectorOfU8(_mm_max_epu8(__m128i(a), __m128i(b))); }
inline VectorOfS16 Min(VectorOfS16 a, VectorOfS16 b) { return VectorOfS16(_mm_min_epi16(__m128i(a), __m128i(b))); }
inline VectorOfS16 Max(VectorOfS16 a, VectorOfS16 b) { return VectorOfS16(_mm_max_epi16(__m128i(a), __m128i(b))); }
inline VectorOfU16 Min(VectorOfU16 a, VectorOfU16 b) { return a - VectorOfU16(_mm_subs_epu16(__m128i(a), __m128i(b))); }
inline VectorOfU16 Max(VectorOfU16 a, VectorOfU16 b) { return b + VectorOfU16(_mm_subs_epu16(__m128i(a), __m128i(b))); }

#if CPU_LEVEL >= 4
using Floats = __m256;
inline Floats LoadFloats(const float* p) { return _mm256_loadu_ps(p); }
inline void StoreFloats(float* p, Floats v) { _mm256_storeu_ps(p, v); }
inline Floats AllFloats(float v) { return _mm256_set1_ps(v); }
inline Floats Sqrt(Floats v) { return _mm256_sqrt_ps(v); }
inline Floats Min(Floats a, Floats b) { return _mm256_min_ps(a, b); }
inline Floats Max(Floats a, Floats b) { return _mm256_max_ps(a, b); }
inline Floats WithSignOf(Floats v, Floats magnitude) {
  return _mm256_or_ps(_mm256_and_ps(v, AllFloats(-0.0f)), magnitude);
}
#else
using Floats = __m128;
inline Floats LoadFloats(const float* p) { return _mm_loadu_ps(p); }
inline void StoreFloats(float* p, Floats v) { _mm_storeu_ps(p, v); }
inline Floats AllFloats(float v) { return _mm_set1_ps(v); }
inline Floats Sqrt(Floats v) { return _mm_sqrt_ps(v); }
#endif
inline constexpr int kFloats = sizeof(Floats) / sizeof(float);

inline __m128i LoadBytes(const void* p) { return _mm_loadu_si128(static_cast<const __m128i*>(p)); }
inline void StoreBytes(void* p, __m128i v) { _mm_storeu_si128(static_cast<__m128i*>(p), v); }

// Asks the cache for what lies `bytes` from `p`. That need not exist, nor be a place where a pointer may point.
inline void Prefetch(const void* p, int64_t bytes = 0) {
  __builtin_prefetch(reinterpret_cast<const void*>(reinterpret_cast<uintptr_t>(p) + bytes));
}

// Asks the cache for the kCount samples that a walk along a row will reach 1 KB after `p`. They need not exist.
template <int kCount, class Sample>
inline void PrefetchAhead(const Sample* p) {
  constexpr int kAhead = 1024, kCacheLine = 64;
  for (size_t i = 0; i < kCount * sizeof(Sample); i += kCacheLine) Prefetch(p, kAhead + i);
}

// `v`, with every lane worked out as it is written. Compilers are otherwise free to put anything into lanes that nobody
// stores, and that may raise a floating-point exception.
template <class Vector>
inline Vector AsWritten(Vector v) {
  __asm__("" : "+x"(v));
  return v;
}

// Bits of `a` where `mask` is set, bits of `b` elsewhere.
inline __m128i Select(__m128i mask, __m128i a, __m128i b) {
  return _mm_or_si128(_mm_and_si128(mask, a), _mm_andnot_si128(mask, b));
}

// Eight 32-bit integers as unsigned 16-bit ones, limited to their range.
inline __m128i PackU16(__m128i a, __m128i b) {
#if CPU_LEVEL >= 3
  return _mm_packus_epi32(a, b);
#else
  // SSE2 limits to signed values only, so the range is moved there and back. The lowest values would wrap on the way:
  // their upper 16 bits are raised to -1 first.
  const auto moved = [](__m128i v) {
    return _mm_sub_epi32(_mm_max_epi16(v, _mm_set1_epi32(-0x8000)), _mm_set1_epi32(0x8000));
  };
  return _mm_xor_si128(_mm_packs_epi32(moved(a), moved(b)), _mm_set1_epi16(-0x8000));
#endif
}

}  // namespace vorlinde::LEVEL
