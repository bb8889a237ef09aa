// The copy of one row, as all kernels share it.
#pragma once

#ifndef CPU_LEVEL
#error "core/copy_row.h belongs in *.kernels.cpp files"
#endif

#include <cstdint>
#include <cstring>

#include "core/image.h"

namespace vorlinde::LEVEL {

// Copies `count` elements as a loop from the first to the last would, also where the rows overlap: a destination just
// behind its source repeats the first elements.
template <class Element>
inline void CopyForward(const Element* src, Element* dst, int64_t count) {
  const auto distance = reinterpret_cast<intptr_t>(dst) - reinterpret_cast<intptr_t>(src);
  const auto bytes = static_cast<int64_t>(count * sizeof(Element));
  if (distance <= 0 || distance >= bytes) {
    std::memmove(dst, src, bytes);
  } else {
    for (int64_t i = 0; i < count; ++i) Store(dst + i, Load(src + i));
  }
}

}  // namespace vorlinde::LEVEL
