// The exact formulas between R,G,B and a luma with two colour differences, for kernels.
//
// Weights are 16.16 fixed point. A sum of products takes one instruction where all factors fit 16 bits, and most weights
// do not. So a wide one is split, weight * x = (weight / 4) * (4 * x) + (weight % 4) * x, and green, which every luma
// weighs most, stands in both 16-bit halves of its lane and takes half its weight twice.
#pragma once

#ifndef CPU_LEVEL
#error "color/luma_chroma.h belongs in *.kernels.cpp files"
#endif

#include <cstdint>

#include "core/simd.h"

namespace vorlinde::LEVEL {

// 16-bit numbers for the low and the high half of every 32-bit lane.
inline __m128i Halves(int low, int high) {
  return _mm_set1_epi32(static_cast<int32_t>(static_cast<uint32_t>(high) << 16 | (low & 0xFFFF)));
}

inline __m128i Add32(__m128i a, int32_t b) { return _mm_add_epi32(a, _mm_set1_epi32(b)); }

// The low or the high half of every 32-bit lane, in both halves.
#if CPU_LEVEL >= 2
inline __m128i LowTwice(__m128i v) {
  return _mm_shuffle_epi8(v, _mm_setr_epi8(0, 1, 0, 1, 4, 5, 4, 5, 8, 9, 8, 9, 12, 13, 12, 13));
}
inline __m128i HighTwice(__m128i v) {
  return _mm_shuffle_epi8(v, _mm_setr_epi8(2, 3, 2, 3, 6, 7, 6, 7, 10, 11, 10, 11, 14, 15, 14, 15));
}
#else
inline __m128i LowTwice(__m128i v) { return _mm_shufflehi_epi16(_mm_shufflelo_epi16(v, 0xA0), 0xA0); }
inline __m128i HighTwice(__m128i v) { return _mm_shufflehi_epi16(_mm_shufflelo_epi16(v, 0xF5), 0xF5); }
#endif

// --- From luma and chroma to colours

// red = luma * Y + redCr * Cr + redOffset, and so on. The luma weight is a multiple of 4. The chroma weights are divided
// by cbFactor and crFactor, which makes them fit 16 bits and leaves no rest where it can.
struct ToRgb {
  int luma, redCr, greenCb, greenCr, blueCb;
  int cbFactor, crFactor;
  int redOffset = 0, greenOffset = 0, blueOffset = 0;
};

struct Colors {
  __m128i red, green, blue;
};

// What chroma and offset add to the colours; `chroma` has Cb in the low and Cr in the high half of each lane.
template <ToRgb kFormula>
inline Colors WeighChroma(__m128i chroma) {
  constexpr int kCb = kFormula.cbFactor, kCr = kFormula.crFactor;
  const __m128i multiplied = _mm_mullo_epi16(chroma, Halves(kCb, kCr));
  const auto weigh = [=](int cb, int cr, int offset) {
    const __m128i sum = Add32(_mm_madd_epi16(multiplied, Halves(cb / kCb, cr / kCr)), offset);
    if (cb % kCb == 0 && cr % kCr == 0) return sum;
    return _mm_add_epi32(sum, _mm_madd_epi16(chroma, Halves(cb % kCb, cr % kCr)));
  };
  return {weigh(0, kFormula.redCr, kFormula.redOffset), weigh(kFormula.greenCb, kFormula.greenCr, kFormula.greenOffset),
          weigh(kFormula.blueCb, 0, kFormula.blueOffset)};
}

// --- From colours to luma and chroma, by the video-range weights of BT.601

// Four pixels of four bytes, red and blue apart from green.
struct Samples {
  __m128i outer;  // samples 0 and 2
  __m128i green;  // sample 1 in both halves

  explicit Samples(__m128i pixels)
      : outer(_mm_and_si128(pixels, _mm_set1_epi16(0xFF))), green(LowTwice(_mm_srli_epi16(pixels, 8))) {}
};

// The weights of red and blue in the places that the samples have.
template <bool kBlueFirst>
inline __m128i OuterWeights(int red, int blue) {
  return kBlueFirst ? Halves(blue, red) : Halves(red, blue);
}

// Luma in 16.16, rounded half up once it is cut off.
template <bool kBlueFirst>
inline __m128i WeighLuma(const Samples& samples) {
  const __m128i sum = _mm_add_epi32(_mm_madd_epi16(samples.outer, OuterWeights<kBlueFirst>(16843, 6423)),
                                    _mm_madd_epi16(samples.green, Halves(33030 / 2, 33030 / 2)));
  return Add32(sum, 16 * 0x10000 + 0x8000);
}

// The weights of a colour difference add up to zero, so it needs red and blue only by their distance from green.
inline __m128i DistanceFromGreen(const Samples& samples) { return _mm_sub_epi16(samples.outer, samples.green); }
template <bool kBlueFirst>
inline __m128i WeighCb(__m128i distance) {
  return _mm_madd_epi16(distance, OuterWeights<kBlueFirst>(-9699, 28770));
}
template <bool kBlueFirst>
inline __m128i WeighCr(__m128i distance) {
  return _mm_madd_epi16(distance, OuterWeights<kBlueFirst>(28770, -4653));
}

}  // namespace vorlinde::LEVEL
