// A loop over a run for functions of one element.
#pragma once

#ifndef CPU_LEVEL
#error "vector/map_elements.h belongs in *.kernels.cpp files"
#endif

#include "core/image.h"

namespace vorlinde::LEVEL {

// dst = function(src) for every element. Either may start at any address.
template <class Src, class Dst, class Function>
inline void MapElements(const Src* src, Dst* dst, int64_t count, Function function) {
  for (int64_t i = 0; i < count; ++i) Store(dst + i, function(Load(src + i)));
}

}  // namespace vorlinde::LEVEL
