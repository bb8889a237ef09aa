// The arithmetic of all alpha kernels: the one formula behind all compositions, on sixteen samples at a time.
#pragma once

#ifndef CPU_LEVEL
#error "alpha/blend.h belongs in *.kernels.cpp files"
#endif

#include <utility>

#include "alpha/compose.h"
#include "core/simd.h"
#include "core/wide_bytes.h"

namespace vorlinde::LEVEL {

// Samples of one image, and the alpha that belongs to each of them.
struct Layer {
  __m128i samples;
  WideBytes alpha;
  WideBytes premultiplier = alpha;  // 255 for samples that are no colours
};

// The fourth sample of every pixel.
inline __m128i AlphaMask() { return _mm_set1_epi32(static_cast<int32_t>(0xFF000000)); }

// Four pixels, each with its alpha in the fourth sample.
inline Layer PixelLayer(__m128i pixels) {
#if CPU_LEVEL >= 2
  const __m128i lowBytes = _mm_setr_epi8(3, -1, 3, -1, 7, -1, 7, -1, 11, -1, 11, -1, 15, -1, 15, -1);
  const __m128i alpha = _mm_shuffle_epi8(pixels, lowBytes);
#else
  const __m128i alpha = _mm_shufflehi_epi16(_mm_shufflelo_epi16(_mm_srli_epi16(pixels, 8), 0xF5), 0xF5);
#endif
  return {pixels, {alpha, alpha}, {alpha, _mm_or_si128(alpha, _mm_srli_epi16(AlphaMask(), 8))}};
}

// How much of an image a composition keeps: nothing, everything, or as much as the other one covers or leaves free.
enum class Share { None, All, Covered, Free };

struct Shares {
  Share ofA, ofB;
};

constexpr Shares SharesOf(AlphaCompositionOp op) {
  constexpr Shares kShares[] = {
      {Share::All, Share::Free},      // Over
      {Share::Covered, Share::None},  // In
      {Share::Free, Share::None},     // Out
      {Share::Covered, Share::Free},  // Atop
      {Share::Free, Share::Free},     // Xor
      {Share::All, Share::All},       // Plus
  };
  return kShares[static_cast<uint32_t>(op) % 6];
}

constexpr bool IsStraight(AlphaCompositionOp op) { return op < AlphaCompositionOp::OverPremultiplied; }

// The same operator for premultiplied samples.
constexpr AlphaCompositionOp OnPremultiplied(AlphaCompositionOp op) {
  return static_cast<AlphaCompositionOp>(static_cast<uint32_t>(op) % 6 + 6);
}

// The alpha of Atop is that of B; the formula would lose some of it to rounding.
constexpr bool KeepsAlphaOfB(AlphaCompositionOp op) {
  return OnPremultiplied(op) == AlphaCompositionOp::AtopPremultiplied;
}

// The share `kShare` of premultiplied samples, plain or wide, where the other image has the alpha `cover`.
template <Share kShare, class Samples>
inline __m128i Keep(Samples samples, WideBytes cover) {
  if constexpr (kShare == Share::None) {
    return _mm_setzero_si128();
  } else if constexpr (kShare == Share::All) {
    return samples;
  } else if constexpr (kShare == Share::Covered) {
    return MulDiv255(samples, cover);
  } else {
    const __m128i all = _mm_set1_epi16(0xFF);
    return MulDiv255(samples, {_mm_xor_si128(cover.even, all), _mm_xor_si128(cover.odd, all)});
  }
}

template <AlphaCompositionOp kOp>
inline __m128i Compose(Layer a, Layer b) {
  constexpr Shares kShares = SharesOf(kOp);
  const auto add = [&](auto samplesOfA, auto samplesOfB) {
    return _mm_adds_epu8(Keep<kShares.ofA>(samplesOfA, b.alpha), Keep<kShares.ofB>(samplesOfB, a.alpha));
  };
  if constexpr (IsStraight(kOp)) {
    return add(MulDiv255(a.samples, a.premultiplier), MulDiv255(b.samples, b.premultiplier));
  } else {
    return add(a.samples, b.samples);
  }
}

// Calls run with the kind as a template argument.
template <class Run>
inline void WithKind(AlphaCompositionOp op, Run run) {
  const auto runMatching = [&]<int... kKinds>(std::integer_sequence<int, kKinds...>) {
    (void)((static_cast<int>(op) == kKinds && (run.template operator()<AlphaCompositionOp{kKinds}>(), true)) || ...);
  };
  runMatching(std::make_integer_sequence<int, kAlphaCompositionOps>());
}

}  // namespace vorlinde::LEVEL
