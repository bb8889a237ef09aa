// The one loop over an image, for operations that treat each sample by itself.
#pragma once

#ifndef CPU_LEVEL
#error "core/map_image.h belongs in *.kernels.cpp files"
#endif

#include "core/image.h"
#include "core/map_row.h"
#include "core/simd.h"

namespace vorlinde::LEVEL {

// Fills a block of whole pixels with the constants of their samples. There is none for fourth samples that are kept.
template <PixelType kType, class T, int kBlock>
inline void RepeatConstants(const T* constants, T (&block)[kBlock]) {
  for (int i = 0; i < kBlock; ++i) {
    const int sample = i % SamplesOf(kType);
    block[i] = kType == PixelType::C4x && sample == 3 ? T{} : constants[sample];
  }
}

// Runs operation(dst, src...) on kBlock samples at a time. Any source may be the destination.
template <PixelType kType, int kBlock, Fourth kKept = Fourth::Untouched, class Operation, class Dst, class... Src>
inline void MapImage(ImageSize size, Operation operation, Rows<Dst> dst, Rows<const Src>... src) {
  const int64_t rowSamples = int64_t{size.width} * SamplesOf(kType);
  const auto rowStep = [rowSamples](int64_t step, int64_t sampleBytes) {
    return RowStep{step, rowSamples * sampleBytes};
  };
  const RowRuns runs = JoinRows(size, rowStep(dst.step, sizeof(Dst)), rowStep(src.step, sizeof(Src))...);
  for (int64_t y = 0; y < runs.count; ++y) {
    MapRow<kBlock, FourthOf(kType, kKept)>(RowSamples(kType, runs.length), operation, dst[y], src[y]...);
  }
}

}  // namespace vorlinde::LEVEL
