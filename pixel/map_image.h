// The one loop over an image, for operations that treat each sample by itself.
#pragma once

#ifndef CPU_LEVEL
#error "pixel/map_image.h belongs in *.kernels.cpp files"
#endif

#include "core/image.h"
#include "core/map_row.h"
#include "core/simd.h"

namespace vorlinde::LEVEL {

enum class PixelType { C1, C3, C4, C4x };  // C4x: the destination keeps its fourth samples

constexpr int SamplesOf(PixelType type) { return type == PixelType::C1 ? 1 : type == PixelType::C3 ? 3 : 4; }

// Fills a block of whole pixels with the constants of their samples. There is none for fourth samples that are kept.
template <PixelType kType, class T, int kBlock>
inline void RepeatConstants(const T* constants, T (&block)[kBlock]) {
  for (int i = 0; i < kBlock; ++i) {
    const int sample = i % SamplesOf(kType);
    block[i] = kType == PixelType::C4x && sample == 3 ? T{} : constants[sample];
  }
}

// Runs operation(dst, src...) on kBlock samples at a time. Any source may be the destination.
template <PixelType kType, int kBlock, class Operation, class Dst, class... Src>
inline void MapImage(ImageSize size, Operation operation, Rows<Dst> dst, Rows<const Src>... src) {
  const int64_t rowSamples = int64_t{size.width} * SamplesOf(kType);
  const auto rowStep = [rowSamples](int64_t step, int64_t sampleBytes) {
    return RowStep{step, rowSamples * sampleBytes};
  };
  const RowRuns runs = JoinRows(size, rowStep(dst.step, sizeof(Dst)), rowStep(src.step, sizeof(Src))...);
  const int64_t samples = runs.length * SamplesOf(kType);
  for (int64_t y = 0; y < runs.count; ++y) {
    if constexpr (kType == PixelType::C4x) {
      constexpr int kVector = 16 / sizeof(Dst);
      alignas(16) Dst fourths[kVector] = {};
      for (int i = 3; i < kVector; i += 4) std::memset(fourths + i, 0xFF, sizeof(Dst));
      const auto merge = [operation, fourth = LoadBytes(fourths)](Dst* out, const Dst* old, const Src*... in) {
        alignas(32) Dst result[kBlock];
        operation(result, in...);
        for (int i = 0; i < kBlock; i += kVector) {
          StoreBytes(out + i, Select(fourth, LoadBytes(old + i), LoadBytes(result + i)));
        }
      };
      // The rows end with their last third sample: what follows need not belong to any of the images.
      MapRow<kBlock>(samples - 1, merge, dst[y], dst[y], src[y]...);
    } else {
      MapRow<kBlock>(samples, operation, dst[y], src[y]...);
    }
  }
}

}  // namespace vorlinde::LEVEL
