// The one loop over a run for functions of one element, in plain arithmetic that compilers turn into vectors.
#pragma once

#ifndef CPU_LEVEL
#error "vector/map_elements.h belongs in *.kernels.cpp files"
#endif

#include <cstdint>

#include "core/image.h"
#include "core/map_row.h"
#include "core/samples.h"

namespace vorlinde::LEVEL {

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
      StoreSaturated(out, LoadAsInts<kBlock>(values));
    };
    MapRow<kBlock>(count, mapBlock, dst, src);
  }
}

}  // namespace vorlinde::LEVEL
