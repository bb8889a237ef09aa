// The copy of one row, as all kernels share it.
#pragma once

#ifndef CPU_LEVEL
#error "core/copy_row.h belongs in *.kernels.cpp files"
#endif

#include <cstdint>
#include <cstring>

#include "core/image.h"
#include "core/simd.h"

namespace vorlinde::LEVEL {

// Copies bytes to a place that does not lie inside the source behind its start. The C library is fastest for long runs;
// in runs as short as most rows, its speed depends on how they are aligned.
inline void CopyBytes(const char* src, char* dst, int64_t count) {
  constexpr int64_t kLongRun = 1 << 17;
  int64_t i = 0;
  if (count < kLongRun) {
#pragma GCC unroll 4
    for (; i + 16 <= count; i += 16) StoreBytes(dst + i, LoadBytes(src + i));
  }
  std::memmove(dst + i, src + i, count - i);
}

// Copies `count` elements as a loop from the first to the last would, also where the rows overlap: a destination just
// behind its source repeats the first elements.
template <class Element>
inline void CopyForward(const Element* src, Element* dst, int64_t count) {
  const auto distance = reinterpret_cast<intptr_t>(dst) - reinterpret_cast<intptr_t>(src);
  const auto bytes = static_cast<int64_t>(count * sizeof(Element));
  if (distance <= 0 || distance >= bytes) {
    CopyBytes(reinterpret_cast<const char*>(src), reinterpret_cast<char*>(dst), bytes);
  } else {
    for (int64_t i = 0; i < count; ++i) Store(dst + i, Load(src + i));
  }
}

}  // namespace vorlinde::LEVEL
