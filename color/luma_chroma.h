// The exact formulas between R,G,B and a luma with two colour differences, for kernels.
//
// Weights are 16.16 fixed point. One instruction adds two products, but of 16-bit factors, and many weights are larger.
// They are divided by a small number, and the sample is multiplied by it: 104595 * Cr = 20919 * (5 * Cr). Green, which
// weighs most in a luma, stands in both halves of its 32-bit lane and takes half its weight twice.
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

// The integer parts of two 16.16 numbers, as the halves of a lane.
inline __m128i IntegerParts(__m128i low, __m128i high) {
  return _mm_or_si128(_mm_srli_epi32(low, 16), _mm_and_si128(high, Halves(0, -1)));
}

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

// red = luma * Y + redCr * Cr + offset, and so on. The luma weight is a multiple of 4; the chroma weights are divided
// by cbFactor and crFactor.
struct ToRgb {
  int luma, redCr, greenCb, greenCr, blueCb;
  int cbFactor, crFactor;
};
inline constexpr ToRgb kVideoToRgb{76284, 104595, -25690, -53281, 132186, 6, 5};

struct Offsets {
  int red, green, blue;
};

// The three colours of several pixels.
struct Colors {
  __m128i red, green, blue;
};

// What chroma and offset add to the colours; `chroma` has Cb in the low and Cr in the high half of each lane.
template <ToRgb kWeights, Offsets kOffsets>
inline Colors WeighChroma(__m128i chroma) {
  constexpr int kCb = kWeights.cbFactor, kCr = kWeights.crFactor;
  const __m128i multiplied = _mm_mullo_epi16(chroma, Halves(kCb, kCr));
  const auto weigh = [=](int cb, int cr, int offset) {
    const __m128i sum = Add32(_mm_madd_epi16(multiplied, Halves(cb / kCb, cr / kCr)), offset);
    if (cb % kCb == 0 && cr % kCr == 0) return sum;
    return _mm_add_epi32(sum, _mm_madd_epi16(chroma, Halves(cb % kCb, cr % kCr)));
  };
  return {weigh(0, kWeights.redCr, kOffsets.red), weigh(kWeights.greenCb, kWeights.greenCr, kOffsets.green),
          weigh(kWeights.blueCb, 0, kOffsets.blue)};
}

// --- From colours to luma and chroma, by the video-range weights of BT.601

// Four pixels of four bytes, red and blue apart from green.
struct SplitPixels {
  __m128i outer;  // samples 0 and 2
  __m128i green;  // sample 1 in both halves

  explicit SplitPixels(__m128i pixels)
      : outer(_mm_and_si128(pixels, _mm_set1_epi16(0xFF))), green(LowTwice(_mm_srli_epi16(pixels, 8))) {}
};

// `outerWeights` are those of the samples 0 and 2; that of green is even.
inline __m128i WeighPixels(const SplitPixels& pixels, __m128i outerWeights, int green) {
  return _mm_add_epi32(_mm_madd_epi16(pixels.outer, outerWeights),
                       _mm_madd_epi16(pixels.green, Halves(green / 2, green / 2)));
}

// The weights of red and blue in the places that the samples have.
template <bool kBlueFirst>
inline __m128i OuterWeights(int red, int blue) {
  return kBlueFirst ? Halves(blue, red) : Halves(red, blue);
}

// Luma in 16.16, rounded half up once it is cut off.
template <bool kBlueFirst>
inline __m128i WeighLuma(const SplitPixels& pixels) {
  return Add32(WeighPixels(pixels, OuterWeights<kBlueFirst>(16843, 6423), 33030), 16 * 0x10000 + 0x8000);
}

// The weights of a colour difference add up to zero, so it needs red and blue only by their distance from green.
inline __m128i DistanceFromGreen(const SplitPixels& pixels) { return _mm_sub_epi16(pixels.outer, pixels.green); }
template <bool kBlueFirst>
inline __m128i WeighCb(__m128i distance) {
  return _mm_madd_epi16(distance, OuterWeights<kBlueFirst>(-9699, 28770));
}
template <bool kBlueFirst>
inline __m128i WeighCr(__m128i distance) {
  return _mm_madd_epi16(distance, OuterWeights<kBlueFirst>(28770, -4653));
}

}  // namespace vorlinde::LEVEL
