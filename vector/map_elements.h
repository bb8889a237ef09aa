// The one loop over a run for functions of one element, in plain arithmetic that compilers turn into vectors.
#pragma once

#ifndef CPU_LEVEL
#error "vector/map_elements.h belongs in *.kernels.cpp files"
#endif

#include <cstring>
#include <type_traits>

#include "core/image.h"
#include "core/map_row.h"
#include "core/simd.h"

namespace vorlinde::LEVEL {

// Stores integers that fit into the narrower type.
template <class Dst, int kCount>
inline void StoreNarrow(Dst* dst, const int32_t (&values)[kCount]) {
  const auto pair = [&](int i) {
    const __m128i low = LoadBytes(values + i), high = LoadBytes(values + i + 4);
    return std::is_same_v<Dst, uint16_t> ? PackU16(low, high) : _mm_packs_epi32(low, high);
  };
  for (int i = 0; i < kCount; i += 16 / sizeof(Dst)) {
    if constexpr (sizeof(Dst) == 2) {
      StoreBytes(dst + i, pair(i));
    } else if constexpr (std::is_signed_v<Dst>) {
      StoreBytes(dst + i, _mm_packs_epi16(pair(i), pair(i + 8)));
    } else {
      StoreBytes(dst + i, _mm_packus_epi16(pair(i), pair(i + 8)));
    }
  }
}

// dst = function(src) for every element. A function may return int32_t for a narrower destination that can hold the
// value. Never inlined, so that its arithmetic stays behind any change of the thread's rounding.
template <class Src, class Dst, class Function>
[[gnu::noinline]] void MapElements(const Src* src, Dst* dst, int64_t count, Function function) {
  if constexpr (sizeof(Dst) == sizeof(function(Src{}))) {
    for (int64_t i = 0; i < count; ++i) Store<Dst>(dst + i, function(Load(src + i)));
  } else {
    constexpr int kBlock = 16;
    const auto mapBlock = [function](Dst* out, const Src* in) {
      alignas(32) int32_t values[kBlock];
      for (int i = 0; i < kBlock; ++i) values[i] = function(Load(in + i));
      StoreNarrow(out, values);
    };
    MapRow<kBlock>(count, mapBlock, dst, src);
  }
}

}  // namespace vorlinde::LEVEL
