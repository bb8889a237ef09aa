// A block of neighbouring sums stays in registers while the taps pass by, so each sum is stored once and keeps its
// order. Pixels do not matter to it: they only say how far apart the samples of two taps lie.
//
// Widening an integer sample costs more than multiplying it. So integer images become floats first, tile by tile.
#include "filters/convolution/weighted_sum.h"

#include <algorithm>
#include <type_traits>

#include "core/map_row.h"

namespace vorlinde::LEVEL {
namespace {

constexpr int kBlock = 8 * kFloats;  // half of the registers
using Sums = WideFloatLanes<kBlock>;

// The factor with which a sample enters its products.
template <class Sample>
constexpr float kSampleScale = std::is_same_v<Sample, int16_t> ? 65536 : 1;

// Adds the products of a block's windows to its sums. Where these end as S16 samples, the taps undo the factor.
template <class Dst, class Src>
[[gnu::always_inline]] inline void AddProducts(Sums& sums, auto block, Rows<const Src> window, int64_t pixelSamples,
                                               FilterKernel<float> kernel) {
  const float* tap = kernel.taps + int64_t{kernel.size.width} * kernel.size.height;
  int64_t row = 0;
  do {
    int64_t column = 0;
    do {
      const Floats weight = AllFloats(Load(--tap) / kSampleScale<Dst>);
      const Sums samples = LoadAsWideFloats<kBlock>(block.In(window[row] + column * pixelSamples));
      for (int v = 0; v < Sums::kVectors; ++v) sums[v] += samples[v] * kSampleScale<Src> * weight;
    } while (++column < kernel.size.width);
  } while (++row < kernel.size.height);
}

template <Fourth kFourth, class Src, class Dst>
void ConvolveRows(Rows<const Src> window, int64_t pixelSamples, FilterKernel<float> kernel, Rows<Dst> dst,
                  int64_t count, int64_t rows) {
  for (int64_t y = 0; y < rows; ++y) {
    const Src *top = window[y], *bottom = window[y + kernel.size.height - 1];
    Dst* out = dst[y];
    WalkRow<kBlock, kFourth>(
        count, [=](int64_t i, auto block) __attribute__((always_inline)) {
          if constexpr (std::is_same_v<Src, Dst>) {  // an image, not a tile; its other rows have been read before
            PrefetchAhead<kBlock>(bottom + i);
            PrefetchAhead<kBlock>(out + i);
          }
          Sums sums = {};
          AddProducts<Dst>(sums, block, Rows{top + i, window.step}, pixelSamples, kernel);
          StoreRounded<Rounding::NearestEven>(block.Out(out + i), sums);
        });
  }
}

// Integer samples go through a tile, unless the kernel is too large for one. A tile holds the windows of a strip of
// columns in a band of rows, and stays in the first cache.
template <Fourth kFourth, class Sample>
void ConvolveImage(Rows<const Sample> window, int64_t pixelSamples, FilterKernel<float> kernel, Rows<Sample> dst,
                   int64_t count, int64_t rows) {
  constexpr int64_t kTileFloats = 8192, kStrip = 256, kCacheLineFloats = 16;
  const int64_t borderSamples = (kernel.size.width - 1) * pixelSamples, borderRows = kernel.size.height - 1;
  const int64_t tileWidth = (kStrip + borderSamples + kCacheLineFloats - 1) / kCacheLineFloats * kCacheLineFloats;
  const int64_t band = kTileFloats / tileWidth - borderRows;
  if (std::is_same_v<Sample, float> || band < 1) {
    return ConvolveRows<kFourth>(window, pixelSamples, kernel, dst, count, rows);
  }

  alignas(64) float floats[kTileFloats];
  const Rows tile{floats, tileWidth * int64_t{sizeof(float)}};
  for (int64_t y = 0; y < rows; y += band) {
    const int64_t height = std::min(band, rows - y);
    for (int64_t x = 0; x < count; x += kStrip) {
      const int64_t width = std::min(kStrip, count - x);
      for (int64_t row = 0; row < height + borderRows; ++row) {
        const Sample* __restrict in = window[y + row] + x;
        float* __restrict out = tile[row];
        for (int64_t i = 0; i < width + borderSamples; ++i) out[i] = Load(in + i) * kSampleScale<Sample>;
      }
      ConvolveRows<kFourth>(Rows<const float>{floats, tile.step}, pixelSamples, kernel, Rows{dst[y] + x, dst.step},
                            width, height);
    }
  }
}

}  // namespace

// The pixel type is no template parameter: a compiler that knows the distance between taps holds samples for the next
// tap in registers, and spills the sums.
template <class Sample>
void Convolve(Rows<const Sample> window, Rows<Sample> dst, ImageSize size, PixelType type, FilterKernel<float> kernel) {
  const auto convolve =
      type == PixelType::C4x ? ConvolveImage<Fourth::Untouched, Sample> : ConvolveImage<Fourth::Computed, Sample>;
  convolve(window, SamplesOf(type), kernel, dst, RowSamples(type, size.width), size.height);
}

template <class Sample>
void WeightedSumRow(Rows<const Sample> window, int32_t pixelSamples, FilterKernel<float> kernel, float* sums,
                    int64_t count, SumStart start) {
  WalkRow<kBlock>(count, [=](int64_t i, auto block) {
    Sums running = start == SumStart::Zero ? Sums{} : LoadAsWideFloats<kBlock>(block.In(sums + i));
    AddProducts<float>(running, block, Rows{window.first + i, window.step}, pixelSamples, kernel);
    StoreRounded<Rounding::NearestEven>(block.Out(sums + i), running);
  });
}

template void Convolve(Rows<const uint8_t>, Rows<uint8_t>, ImageSize, PixelType, FilterKernel<float>);
template void Convolve(Rows<const int16_t>, Rows<int16_t>, ImageSize, PixelType, FilterKernel<float>);
template void Convolve(Rows<const uint16_t>, Rows<uint16_t>, ImageSize, PixelType, FilterKernel<float>);
template void Convolve(Rows<const float>, Rows<float>, ImageSize, PixelType, FilterKernel<float>);
template void WeightedSumRow(Rows<const uint8_t>, int32_t, FilterKernel<float>, float*, int64_t, SumStart);
template void WeightedSumRow(Rows<const int16_t>, int32_t, FilterKernel<float>, float*, int64_t, SumStart);
template void WeightedSumRow(Rows<const uint16_t>, int32_t, FilterKernel<float>, float*, int64_t, SumStart);

}  // namespace vorlinde::LEVEL
