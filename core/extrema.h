// The one comparison that morphology, min/max filters and extremes are made of, and the passes that apply it to whole
// rows, sample by sample. Channels never mix: a neighbouring pixel is just a row that starts a few samples later.
#pragma once

#ifndef CPU_LEVEL
#error "core/extrema.h belongs in *.kernels.cpp files"
#endif

#include <cstdint>
#include <type_traits>

#include "core/image.h"
#include "core/samples.h"

namespace vorlinde::LEVEL {

// `a` where it is larger (smaller) than `b`, otherwise `b`. Of floats that is `b` for two zeros and if either is NaN,
// so the order of the operands, and of the comparisons, is part of every float result.
template <Extreme kExtreme, class Vector>
[[gnu::always_inline]] inline Vector Pick(Vector a, Vector b) {
  return kExtreme == Extreme::Max ? Max(a, b) : Min(a, b);
}

template <Extreme kExtreme, class T, int kCount>
[[gnu::always_inline]] inline Lanes<T, kCount> Pick(Lanes<T, kCount> a, Lanes<T, kCount> b) {
  for (int v = 0; v < a.kVectors; ++v) a.vectors[v] = Pick<kExtreme>(a.vectors[v], b.vectors[v]);
  return a;
}

template <int kCount, class T>
[[gnu::always_inline]] inline Lanes<T, kCount> LoadLanes(const T* src) {
  Lanes<T, kCount> lanes;
  for (int v = 0; v < lanes.kVectors; ++v) {
    lanes.vectors[v] =
        typename Lanes<T, kCount>::Vector(LoadFirstBytes<kCount * sizeof(T)>(src + v * lanes.kPerVector));
  }
  return lanes;
}

// `streams` sends whole vectors past the caches. They must be aligned then, and a fence must follow the last.
template <class T, int kCount>
[[gnu::always_inline]] inline void StoreLanes(T* dst, Lanes<T, kCount> lanes, bool streams = false) {
  if (kCount >= lanes.kPerVector && streams) {
    for (int v = 0; v < lanes.kVectors; ++v) {
      _mm_stream_si128(reinterpret_cast<__m128i*>(dst) + v, __m128i(lanes.vectors[v]));
    }
  } else {
    for (int v = 0; v < lanes.kVectors; ++v) {
      StoreFirstBytes<kCount * sizeof(T)>(dst + v * lanes.kPerVector, __m128i(lanes.vectors[v]));
    }
  }
}

// Calls body(i, piece) for pieces that cover `count` samples: of kVectors vectors, then of one, then of four samples,
// then of one; `piece` is that length as a constant. No sample is visited twice, so a pass may work in place. Unlike
// WalkRow it copies nothing: these passes are so cheap that a padded last block costs as much as a kilobyte of row.
template <class T, int kVectors, class Body>
[[gnu::always_inline]] inline void WalkPieces(int64_t count, Body body) {
  constexpr int kPerVector = 16 / sizeof(T);
  int64_t i = 0;
  const auto walk = [&](auto piece) __attribute__((always_inline)) {
#pragma GCC unroll 1
    for (; i + piece.value <= count; i += piece.value) body(i, piece);
  };
  walk(std::integral_constant<int, kVectors * kPerVector>{});
  walk(std::integral_constant<int, kPerVector>{});
  if constexpr (kPerVector > 4) walk(std::integral_constant<int, 4>{});
  walk(std::integral_constant<int, 1>{});
}

// A fold keeps this many vectors in registers while it goes through its rows; other passes only unroll.
inline constexpr int kFoldVectors = 8, kPassVectors = 4;

// dst = Pick(a, b). Either source may be the destination, or start behind it in the same row.
template <Extreme kExtreme, class T>
[[gnu::noinline]] void PickRow(const T* a, const T* b, T* dst, int64_t count, bool streams = false) {
  WalkPieces<T, kPassVectors>(
      count, [=](int64_t i, auto piece) __attribute__((always_inline)) {
        StoreLanes(dst + i, Pick<kExtreme>(LoadLanes<piece>(a + i), LoadLanes<piece>(b + i)), streams);
      });
}

// Calls store(i, lanes) with the extrema of rows[0] to rows[rowCount - 1]; of equal ones, the first stays.
template <Extreme kExtreme, class T, class RowList, class StoreResult>
inline void FoldRows(RowList rows, int64_t rowCount, int64_t count, StoreResult store) {
  WalkPieces<T, kFoldVectors>(
      count, [=](int64_t i, auto piece) __attribute__((always_inline)) {
        auto extrema = LoadLanes<piece>(rows[0] + i);
#pragma GCC unroll 1
        for (int64_t row = 1; row < rowCount; ++row) extrema = Pick<kExtreme>(LoadLanes<piece>(rows[row] + i), extrema);
        store(i, extrema);
      });
}

// Doubling. From the extrema of windows of `known` pixels, makes `count` samples of those of `wanted` pixels: each pass
// joins the row with a shifted copy of itself, the last one with up to two. The order of the comparisons is arbitrary.
// `src` and `scratch` are `wanted - known` pixels longer than `dst`.
template <Extreme kExtreme, class T>
[[gnu::noinline]] void LengthenWindows(const T* src, int64_t known, T* dst, int64_t wanted, int64_t count,
                                       int64_t pixelSamples, T* scratch) {
  for (; wanted > 3 * known; known *= 2, src = scratch) {
    PickRow<kExtreme>(src, src + known * pixelSamples, scratch, count + (wanted - 2 * known) * pixelSamples);
  }
  const T* last = src + (wanted - known) * pixelSamples;
  if (wanted <= 2 * known) return PickRow<kExtreme>(src, last, dst, count);
  const T* middle = src + known * pixelSamples;
  WalkPieces<T, kPassVectors>(
      count, [=](int64_t i, auto piece) __attribute__((always_inline)) {
        const auto firstTwo = Pick<kExtreme>(LoadLanes<piece>(src + i), LoadLanes<piece>(middle + i));
        StoreLanes(dst + i, Pick<kExtreme>(firstTwo, LoadLanes<piece>(last + i)));
      });
}

}  // namespace vorlinde::LEVEL
