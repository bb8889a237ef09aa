// The one loop over a row: a vector operation runs on whole blocks, and then once more on padded copies of what is
// left. So every sample gets the same arithmetic wherever it stands, and no byte outside the row is read or written.
//
// MapRow serves operations with one destination and a fixed number of sources. Those with several destinations, or with
// as many sources as a caller's mask has cells, take WalkRow and ask the block for each address.
#pragma once

#ifndef CPU_LEVEL
#error "core/map_row.h belongs in *.kernels.cpp files"
#endif

#include <cstdint>
#include <cstring>

#include "core/samples.h"

namespace vorlinde::LEVEL {

// kBlock samples that lie inside the row.
template <int kBlock, Fourth kFourth>
struct WholeBlock {
  template <class T>
  struct Results {
    alignas(32) T samples[kBlock];
    T* dst;
    Results() {}
    ~Results() { StoreKeepingFourth<kFourth, kBlock>(dst, samples); }
  };

  template <class T>
  const T* In(const T* src) const {
    return src;
  }
  template <class T>
  requires(kFourth == Fourth::Computed) T* Out(T* dst) const { return dst; }
  template <class T>
  requires(kFourth != Fourth::Computed) T* Out(T* dst, Results<T>&& results = {}) const {
    results.dst = dst;
    return results.samples;
  }
};

// The last `count` samples of a row, fewer than kBlock. Its copies are the default arguments, which live to the end of
// the caller's statement.
template <int kBlock, Fourth kFourth>
struct LastBlock {
  int64_t count;

  template <class T>
  struct Padded {
    alignas(32) T samples[kBlock] = {};
  };
  template <class T>
  struct Results {
    alignas(32) T samples[kBlock];
    T* dst;
    int64_t count;
    Results() {}
    ~Results() {
      if constexpr (kFourth == Fourth::Computed) {
        std::memcpy(dst, samples, count * sizeof(T));
      } else {
        CopyThreeSamples(samples, 4, dst, 4, (count + 1) / 4);
      }
    }
  };

  template <class T>
  const T* In(const T* src, Padded<T>&& copy = {}) const {
    std::memcpy(copy.samples, src, count * sizeof(T));
    return copy.samples;
  }
  template <class T>
  T* Out(T* dst, Results<T>&& results = {}) const {
    results.dst = dst;
    results.count = count;
    return results.samples;
  }
};

// Calls body(i, block) for i = 0, kBlock, 2 kBlock, ... below `count`. The body reads kBlock samples at
// block.In(address) and writes as many at block.Out(address); both pointers last to the end of their statement:
//
//   WalkRow<8>(count, [=](int64_t i, auto block) {
//     const auto left = LoadAsShorts<8>(block.In(src + i)), right = LoadAsShorts<8>(block.In(src + i + 1));
//     StoreSaturated<8>(block.Out(sums + i), ShortLanes<8>{left[0] + right[0]});
//     StoreSaturated<8>(block.Out(differences + i), ShortLanes<8>{left[0] - right[0]});
//   });
template <int kBlock, Fourth kFourth = Fourth::Computed, bool kUnrolls = false, class Body>
inline void WalkRow(int64_t count, Body body) {
  int64_t i = 0;
  if constexpr (kUnrolls) {
#pragma GCC unroll 4
    for (; i + kBlock <= count; i += kBlock) body(i, WholeBlock<kBlock, kFourth>{});
  } else {
    for (; i + kBlock <= count; i += kBlock) body(i, WholeBlock<kBlock, kFourth>{});
  }
  if (i < count) body(i, LastBlock<kBlock, kFourth>{count - i});
}

// Calls operation(dst, src...) for every kBlock elements of the rows. The operation reads one block of each source and
// then writes one block of the destination, which may be one of the sources.
template <int kBlock, Fourth kFourth = Fourth::Computed, class Operation, class Dst, class... Src>
inline void MapRow(int64_t count, Operation operation, Dst* dst, const Src*... src) {
  // Unrolling pays for blocks of one vector. For longer ones it would only multiply the code.
  constexpr bool kUnrolls = kBlock * sizeof(Dst) <= 16 && ((kBlock * sizeof(Src) <= 16) && ...);
  WalkRow<kBlock, kFourth, kUnrolls>(
      count, [&](int64_t i, auto block)
                 __attribute__((always_inline)) { operation(block.Out(dst + i), block.In(src + i)...); });
}

}  // namespace vorlinde::LEVEL
