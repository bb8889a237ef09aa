// Samples into vectors and back. Loads widen exactly. Stores saturate, and those of floats name their rounding; all of
// them are right for every input. Each touches exactly kCount samples: one pixel (1, 3 or 4), or a multiple of 8.
#pragma once

#ifndef CPU_LEVEL
#error "core/samples.h belongs in *.kernels.cpp files"
#endif

#include <cstdint>
#include <cstring>
#include <limits>
#include <type_traits>

#include "core/image.h"
#include "core/simd.h"

namespace vorlinde::LEVEL {

// kCount values in as many vectors as they need. The vectors know +, -, *, shifts and comparisons, also with a scalar.
// Integer ones go to an intrinsic as __m128i(v) and come back as Vector(v).
template <class Lane, int kCount, int kVectorBytes = 16>
struct Lanes {
  typedef Lane Vector __attribute__((vector_size(kVectorBytes)));
  static constexpr int kPerVector = kVectorBytes / sizeof(Lane), kVectors = (kCount + kPerVector - 1) / kPerVector;

  Vector vectors[kVectors];

  Vector& operator[](int i) { return vectors[i]; }
  const Vector& operator[](int i) const { return vectors[i]; }
};
template <int kCount>
using ShortLanes = Lanes<int16_t, kCount>;
template <int kCount>
using IntLanes = Lanes<int32_t, kCount>;
template <int kCount>
using FloatLanes = Lanes<float, kCount>;
template <int kCount>
using DoubleLanes = Lanes<double, kCount>;
template <int kCount>
using WideFloatLanes = Lanes<float, kCount, sizeof(Floats)>;  // in the widest vectors of the level

using Shorts = ShortLanes<8>::Vector;
using Ints = IntLanes<4>::Vector;

// The first kBytes of a vector; a load fills the others with zeros. Odd counts go in two pieces, straight between
// register and image: a vector that is put together in memory has to wait for its pieces.
template <int kBytes>
inline __m128i LoadFirstBytes(const void* p) {
  const auto* bytes = static_cast<const char*>(p);
  if constexpr (kBytes >= 16) {
    return LoadBytes(p);
  } else if constexpr (kBytes == 12) {
    return _mm_unpacklo_epi64(LoadFirstBytes<8>(p), LoadFirstBytes<4>(bytes + 8));
  } else if constexpr (kBytes == 8) {
    return _mm_loadl_epi64(static_cast<const __m128i*>(p));
  } else if constexpr (kBytes == 6) {
    return _mm_insert_epi16(LoadFirstBytes<4>(p), Load(reinterpret_cast<const int16_t*>(bytes + 4)), 2);
  } else if constexpr (kBytes == 3) {
    return _mm_cvtsi32_si128(Load(static_cast<const uint16_t*>(p)) | static_cast<uint8_t>(bytes[2]) << 16);
  } else {
    static_assert(kBytes == 1 || kBytes == 2 || kBytes == 4);
    int32_t value = 0;
    std::memcpy(&value, p, kBytes);
    return _mm_cvtsi32_si128(value);
  }
}

template <int kBytes>
inline void StoreFirstBytes(void* p, __m128i v) {
  auto* bytes = static_cast<char*>(p);
  if constexpr (kBytes >= 16) {
    StoreBytes(p, v);
  } else if constexpr (kBytes == 12) {
    StoreFirstBytes<8>(p, v);
    StoreFirstBytes<4>(bytes + 8, _mm_unpackhi_epi64(v, v));
  } else {
    static_assert(kBytes <= 8);
    const int64_t value = _mm_cvtsi128_si64(v);
    std::memcpy(p, &value, kBytes);
  }
}

// The lower or upper half of a vector of samples, in lanes of twice their size.
template <class Sample>
inline __m128i WidenHalf(__m128i v, bool upper) {
  const __m128i high = std::is_signed_v<Sample> ? v : _mm_setzero_si128();
  if constexpr (sizeof(Sample) == 1) {
    v = upper ? _mm_unpackhi_epi8(v, high) : _mm_unpacklo_epi8(v, high);
    return std::is_signed_v<Sample> ? _mm_srai_epi16(v, 8) : v;
  } else {
    v = upper ? _mm_unpackhi_epi16(v, high) : _mm_unpacklo_epi16(v, high);
    return std::is_signed_v<Sample> ? _mm_srai_epi32(v, 16) : v;
  }
}

// U8, S8, S16, or the bits of U16.
template <int kCount, class Sample>
inline ShortLanes<kCount> LoadAsShorts(const Sample* src) {
  static_assert(sizeof(Sample) <= 2);
  ShortLanes<kCount> lanes;
  for (int i = 0; i < lanes.kVectors; ++i) {
    if constexpr (sizeof(Sample) == 2) {
      lanes[i] = Shorts(LoadFirstBytes<2 * kCount>(src + 8 * i));
    } else if constexpr (kCount % 16 == 0) {
      lanes[i] = Shorts(WidenHalf<Sample>(LoadBytes(src + i / 2 * 16), i % 2));
    } else {
      lanes[i] = Shorts(WidenHalf<Sample>(LoadFirstBytes<(kCount < 8 ? kCount : 8)>(src + 8 * i), false));
    }
  }
  return lanes;
}

// U8, S8, U16, S16 or S32.
template <int kCount, class Sample>
inline IntLanes<kCount> LoadAsInts(const Sample* src) {
  static_assert(std::is_integral_v<Sample>);
  IntLanes<kCount> lanes;
  if constexpr (sizeof(Sample) == 4) {
    for (int i = 0; i < lanes.kVectors; ++i) lanes[i] = Ints(LoadFirstBytes<4 * kCount>(src + 4 * i));
  } else if constexpr (CPU_LEVEL >= 3) {
    for (int i = 0; i < lanes.kVectors; ++i) {
      const __m128i v = LoadFirstBytes<(kCount < 4 ? kCount : 4) * sizeof(Sample)>(src + 4 * i);
      if constexpr (std::is_same_v<Sample, uint8_t>) lanes[i] = Ints(_mm_cvtepu8_epi32(v));
      if constexpr (std::is_same_v<Sample, int8_t>) lanes[i] = Ints(_mm_cvtepi8_epi32(v));
      if constexpr (std::is_same_v<Sample, uint16_t>) lanes[i] = Ints(_mm_cvtepu16_epi32(v));
      if constexpr (std::is_same_v<Sample, int16_t>) lanes[i] = Ints(_mm_cvtepi16_epi32(v));
    }
  } else {
    using Short = std::conditional_t<std::is_signed_v<Sample>, int16_t, uint16_t>;
    const auto shorts = LoadAsShorts<kCount>(src);
    for (int i = 0; i < lanes.kVectors; ++i) lanes[i] = Ints(WidenHalf<Short>(__m128i(shorts[i / 2]), i % 2));
  }
  return lanes;
}

// U8, S8, U16, S16 or F32.
template <int kCount, class Sample>
inline FloatLanes<kCount> LoadAsFloats(const Sample* src) {
  FloatLanes<kCount> lanes;
  if constexpr (std::is_same_v<Sample, float>) {
    for (int i = 0; i < lanes.kVectors; ++i) lanes[i] = _mm_castsi128_ps(LoadFirstBytes<4 * kCount>(src + 4 * i));
  } else {
    const auto ints = LoadAsInts<kCount>(src);
    for (int i = 0; i < lanes.kVectors; ++i) lanes[i] = _mm_cvtepi32_ps(__m128i(ints[i]));
  }
  return lanes;
}

template <int kCount, class Sample>
inline WideFloatLanes<kCount> LoadAsWideFloats(const Sample* src) {
  static_assert(kCount % 8 == 0);
#if CPU_LEVEL >= 4
  WideFloatLanes<kCount> lanes;
  if constexpr (std::is_same_v<Sample, float>) {
    for (int i = 0; i < lanes.kVectors; ++i) lanes[i] = LoadFloats(src + 8 * i);
  } else {
    const auto ints = LoadAsInts<kCount>(src);
    for (int i = 0; i < lanes.kVectors; ++i) {
      lanes[i] = _mm256_cvtepi32_ps(_mm256_set_m128i(__m128i(ints[2 * i + 1]), __m128i(ints[2 * i])));
    }
  }
  return lanes;
#else
  return LoadAsFloats<kCount>(src);
#endif
}

// Lanes of 32-bit integers, floats or doubles.
template <class Lane, int kCount>
inline DoubleLanes<kCount> ToDoubles(const Lanes<Lane, kCount>& lanes) {
  if constexpr (std::is_same_v<Lane, double>) {
    return lanes;
  } else {
    DoubleLanes<kCount> doubles;
    for (int i = 0; i < doubles.kVectors; ++i) {
      const __m128i four = __m128i(lanes[i / 2]), two = i % 2 ? _mm_shuffle_epi32(four, 0xEE) : four;
      doubles[i] = std::is_same_v<Lane, float> ? _mm_cvtps_pd(__m128(two)) : _mm_cvtepi32_pd(two);
    }
    return doubles;
  }
}

// Any of the integers, F32 or F64.
template <int kCount, class Sample>
inline DoubleLanes<kCount> LoadAsDoubles(const Sample* src) {
  if constexpr (std::is_integral_v<Sample>) {
    return ToDoubles(LoadAsInts<kCount>(src));
  } else {
    DoubleLanes<kCount> doubles;
    for (int i = 0; i < doubles.kVectors; ++i) {
      const __m128i two = 2 * i + 1 < kCount ? LoadFirstBytes<2 * sizeof(Sample)>(src + 2 * i)
                                             : LoadFirstBytes<sizeof(Sample)>(src + 2 * i);
      doubles[i] = std::is_same_v<Sample, float> ? _mm_cvtps_pd(__m128(two)) : __m128d(two);
    }
    return doubles;
  }
}

// Signed 16-bit lanes to U8, S8 or S16.
template <int kCount, class Sample>
inline void StoreSaturated(Sample* dst, const ShortLanes<kCount>& lanes) {
  if constexpr (std::is_same_v<Sample, int16_t>) {
    for (int i = 0; i < lanes.kVectors; ++i) StoreFirstBytes<2 * kCount>(dst + 8 * i, __m128i(lanes[i]));
  } else {
    static_assert(sizeof(Sample) == 1);
    const auto pack = [&](int i, int j) {
      const auto a = __m128i(lanes[i]), b = __m128i(lanes[j]);
      return std::is_signed_v<Sample> ? _mm_packs_epi16(a, b) : _mm_packus_epi16(a, b);
    };
    constexpr int kLast = ShortLanes<kCount>::kVectors - 1;
    for (int i = 0; i < kCount / 16; ++i) StoreBytes(dst + 16 * i, pack(2 * i, 2 * i + 1));
    if constexpr (kCount % 16 != 0) StoreFirstBytes<kCount % 16>(dst + 8 * kLast, pack(kLast, kLast));
  }
}

// Signed 32-bit lanes to U8, S8, U16, S16 or S32.
template <int kCount, class Sample>
inline void StoreSaturated(Sample* dst, const IntLanes<kCount>& lanes) {
  if constexpr (std::is_same_v<Sample, int32_t>) {
    for (int i = 0; i < lanes.kVectors; ++i) StoreFirstBytes<4 * kCount>(dst + 4 * i, __m128i(lanes[i]));
  } else {
    ShortLanes<kCount> shorts;
    for (int i = 0; i < shorts.kVectors; ++i) {
      const auto a = __m128i(lanes[2 * i]), b = __m128i(lanes[kCount > 4 ? 2 * i + 1 : 0]);
      shorts[i] = Shorts(std::is_same_v<Sample, uint16_t> ? PackU16(a, b) : _mm_packs_epi32(a, b));
    }
    StoreSaturated(reinterpret_cast<std::conditional_t<sizeof(Sample) == 2, int16_t, Sample>*>(dst), shorts);
  }
}

enum class Rounding {
  NearestEven,  // in a thread that rounds to nearest: see RoundToNearest()
  HalvesUp,     // of negative values, down; what lies less than 1e-7 short of a half goes with it
  TowardZero,
};

// Floats that are known to fit into 32-bit integers, on their way to a Sample. Of unsigned ones, a negative result is
// not exact but stays at most 0.
template <Rounding kRounding, class Sample, int kCount, int kVectorBytes>
inline IntLanes<kCount> RoundInRange(const Lanes<float, kCount, kVectorBytes>& floats) {
  using Vector = typename Lanes<float, kCount, kVectorBytes>::Vector;
  constexpr bool kTruncates = kRounding != Rounding::NearestEven;
  IntLanes<kCount> ints;
  for (int i = 0; i < floats.kVectors; ++i) {
    Vector v = floats[i];
    if constexpr (kRounding == Rounding::HalvesUp) {
      const auto signedAsV = [v](float magnitude) {
        const Vector all = Vector{} + magnitude;
        return std::is_signed_v<Sample> ? Vector(WithSignOf(v, all)) : all;
      };
      // The first addition lifts the two floats just below 0.5 and changes none that is 1 or more.
      v = (v + signedAsV(0x1.fffffep-25f)) + signedAsV(0.5f);
    }
    if constexpr (kVectorBytes == 16) {
      ints[i] = Ints(kTruncates ? _mm_cvttps_epi32(v) : _mm_cvtps_epi32(v));
    } else {
      const __m256i wide = kTruncates ? _mm256_cvttps_epi32(v) : _mm256_cvtps_epi32(v);
      ints[2 * i] = Ints(_mm256_castsi256_si128(wide));
      ints[2 * i + 1] = Ints(_mm256_extractf128_si256(wide, 1));
    }
  }
  return ints;
}

// Floats to U8, S8, U16 or S16: limited to the type's range, then rounded. NaN becomes the type's minimum. F32 takes
// them as they are.
template <Rounding kRounding, int kCount, class Sample, int kVectorBytes>
inline void StoreRounded(Sample* dst, Lanes<float, kCount, kVectorBytes> floats) {
  if constexpr (std::is_same_v<Sample, float>) {
    for (int i = 0; i < floats.kVectors; ++i) {
      if constexpr (kVectorBytes == 16) {
        StoreFirstBytes<4 * kCount>(dst + 4 * i, _mm_castps_si128(floats[i]));
      } else {
        StoreFloats(dst + kFloats * i, floats[i]);
      }
    }
  } else {
    static_assert(sizeof(Sample) <= 2);
    using Vector = typename decltype(floats)::Vector;
    constexpr float kLowest = std::numeric_limits<Sample>::min(), kHighest = std::numeric_limits<Sample>::max();
    for (Vector& v : floats.vectors) v = Min(Max(v, Vector{} + kLowest), Vector{} + kHighest);
    StoreSaturated(dst, RoundInRange<kRounding, Sample>(floats));
  }
}

// What becomes of the fourth sample of each pixel in the destination.
enum class Fourth {
  Computed,   // nothing is special about it
  Untouched,  // kept: three samples are stored, so another thread may own the fourth
  Rewritten,  // kept: it is read and stored again with its own value, which is faster
};

constexpr Fourth FourthOf(PixelType type, Fourth kept = Fourth::Untouched) {
  return type == PixelType::C4x ? kept : Fourth::Computed;
}

// Copies three samples of every pixel.
template <class Sample>
inline void CopyThreeSamples(const Sample* src, int srcPixelStep, Sample* dst, int dstPixelStep, int64_t pixels) {
  for (int64_t x = 0; x < pixels; ++x) std::memcpy(dst + x * dstPixelStep, src + x * srcPixelStep, 3 * sizeof(Sample));
}

// Stores kCount samples of four-sample pixels, of which the destination keeps the fourth.
template <Fourth kFourth, int kCount, class Sample>
inline void StoreKeepingFourth(Sample* dst, const Sample* results) {
  if constexpr (kFourth == Fourth::Untouched) {
    // Left to themselves, compilers keep this loop, at nearly twice the time.
#pragma GCC unroll 8
    for (int i = 0; i < kCount / 4; ++i) CopyThreeSamples(results + 4 * i, 4, dst + 4 * i, 4, 1);
  } else {
    static_assert(kFourth == Fourth::Rewritten && kCount * sizeof(Sample) % 16 == 0);
    const __m128i fourths = sizeof(Sample) == 1   ? _mm_set1_epi32(-1 << 24)
                            : sizeof(Sample) == 2 ? _mm_set1_epi64x(-1ll << 48)
                                                  : _mm_setr_epi32(0, 0, 0, -1);
    for (int i = 0; i < kCount; i += 16 / sizeof(Sample)) {
      StoreBytes(dst + i, Select(fourths, LoadBytes(dst + i), LoadBytes(results + i)));
    }
  }
}

}  // namespace vorlinde::LEVEL
