// The one loop over a row: a vector operation runs on whole blocks, and then once more on a padded copy of what is
// left. So every sample gets the same arithmetic wherever it stands, and no byte outside the row is read or written.
#pragma once

#ifndef CPU_LEVEL
#error "core/map_row.h belongs in *.kernels.cpp files"
#endif

#include <cstdint>
#include <cstring>

namespace vorlinde::LEVEL {

// A block of samples that starts with the last `count` ones of a row; the rest is zero.
template <int kBlock, class T>
struct PaddedBlock {
  alignas(32) T samples[kBlock] = {};
  PaddedBlock(const T* row, int64_t count) { std::memcpy(samples, row, count * sizeof(T)); }
};

// Calls operation(dst, src...) for every kBlock elements of the rows. The operation reads one block of each source and
// then writes one block of the destination, which may be one of the sources.
template <int kBlock, class Operation, class Dst, class... Src>
inline void MapRow(int64_t count, Operation operation, Dst* dst, const Src*... src) {
  // Unrolling pays for blocks of one vector. For longer ones it would only multiply the code.
  constexpr bool kUnrolls = kBlock * sizeof(Dst) <= 16 && ((kBlock * sizeof(Src) <= 16) && ...);
  int64_t i = 0;
  if constexpr (kUnrolls) {
#pragma GCC unroll 4
    for (; i + kBlock <= count; i += kBlock) operation(dst + i, (src + i)...);
  }
  for (; i + kBlock <= count; i += kBlock) operation(dst + i, (src + i)...);
  if (const int64_t rest = count - i; rest > 0) {
    alignas(32) Dst block[kBlock];
    operation(block, static_cast<const Src*>(PaddedBlock<kBlock, Src>(src + i, rest).samples)...);
    std::memcpy(dst + i, block, rest * sizeof(Dst));
  }
}

}  // namespace vorlinde::LEVEL
