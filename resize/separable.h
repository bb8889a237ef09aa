// Resizing in two passes: a source row is filtered horizontally into a work row as wide as the destination, and a few
// work rows are combined into a destination row.
//
// The driver knows nothing of the filter. It keeps as many work rows as a destination row has taps. Source row n always
// goes to place n % kTaps, so the taps of a row never meet, and a row that is still there is not filtered again.
//
// Filters see pixels of one or four samples. Of pixels with three, or with a fourth that is kept, the driver makes
// four-sample ones and copies three samples of each result.
#pragma once

#ifndef CPU_LEVEL
#error "resize/separable.h belongs in *.kernels.cpp files"
#endif

#include <algorithm>
#include <span>
#include <utility>

#include "core/map_row.h"
#include "core/samples.h"
#include "resize/plan.h"

namespace vorlinde::LEVEL {

// The samples of a pixel, as a filter sees it.
constexpr int FilteredSamples(PixelType type) { return type == PixelType::C1 ? 1 : 4; }

// Resizes planes with a Pass, which has
//   Sample, Work, kSamples (1 or 4), kTaps
//   Pass(const ResizeAxis& columns, Scratch& scratch)
//   FilterRow(const Sample* row, const Sample* later, Work* out)
//   CombineRows(const Work* const (&taps)[kTaps], const float* weights, Sample* dst, int64_t count)
// `row` begins with the first source column that a tap reads; `later` is the same place in a row that is worth
// prefetching. Work rows are 32-byte aligned. They have room for 4 more elements, and end with a whole block of 16.
// A pass for whole pixels and taps inside the image may read the source once more. Its CombineRows has a fifth
// parameter, Rows<const Sample>: the `row` of each tap.
template <class Pass>
Status ResizeInTwoPasses(const ResizePlan& plan, std::span<const ResizePlane> planes, Scratch& scratch) {
  using Sample = typename Pass::Sample;
  using Work = typename Pass::Work;
  constexpr int kTaps = Pass::kTaps;
  const int64_t width = plan.columns.count, count = width * Pass::kSamples;
  const int64_t workLength = (count + 4 + 15) / 16 * 16;
  const AxisRun reach = plan.columns.Reach(kTaps);
  const int64_t lastRow = plan.rows.srcLength - 1;
  const int pixelStep = SamplesOf(plan.format.pixelType);
  const bool threeSamples = ChannelsOf(plan.format.pixelType) == 3;

  Work* const work = scratch.Take<Work>(workLength * kTaps, 32);
  const int64_t widenedLength = threeSamples ? 4 * std::max<int64_t>(reach.Count(), width) : 0;
  Sample* const widened = scratch.Take<Sample>(widenedLength);
  const Pass pass(plan.columns, scratch);
  if (scratch.RanOut()) return Status::NoMemory;
  std::fill_n(widened, widenedLength, Sample{});
  // Rows are combined in whole blocks, which reach further than they are filtered.
  for (int tap = 0; tap < kTaps; ++tap) std::fill_n(work + tap * workLength + count, workLength - count, Work{});

  for (const ResizePlane& plane : planes) {
    const Rows src{static_cast<const Sample*>(plane.src) + int64_t{reach.begin} * pixelStep, plane.srcStep};
    const Rows dst{static_cast<Sample*>(plane.dst), plane.dstStep};
    int64_t held[kTaps];
    std::fill_n(held, kTaps, -1);
    for (int64_t y = 0; y < plan.rows.count; ++y) {
      const Work* taps[kTaps];
      for (int tap = 0; tap < kTaps; ++tap) {
        const int64_t row = std::clamp<int64_t>(int64_t{plan.rows.firstTap[y]} + tap, 0, lastRow);
        const int64_t place = row % kTaps;
        Work* filtered = work + place * workLength;
        if (held[place] != row) {
          if (threeSamples) CopyThreeSamples(src[row], pixelStep, widened, 4, reach.Count());
          pass.FilterRow(threeSamples ? widened : src[row], threeSamples ? widened : src[std::min(row + 2, lastRow)],
                         filtered);
          held[place] = row;
        }
        taps[tap] = filtered;
      }
      const float* const weights = plan.rows.WeightsOf(y);
      if constexpr (requires { pass.CombineRows(taps, weights, dst[y], count, src); }) {
        pass.CombineRows(taps, weights, dst[y], count, {src[plan.rows.firstTap[y]], src.step});
      } else {
        pass.CombineRows(taps, weights, threeSamples ? widened : dst[y], count);
        if (threeSamples) CopyThreeSamples(widened, 4, dst[y], pixelStep, width);
      }
    }
  }
  return Status::Ok;
}

// Calls filter(i, column) for i = 0, kGroup, 2 kGroup, ... below `count`. column(0) to column(kGroup - 1) are the
// columns from i on; the last of all is repeated to fill up its group.
template <int kGroup, class Filter>
inline void ForColumnGroups(int64_t count, Filter filter) {
  int64_t i = 0;
  for (; i + kGroup <= count; i += kGroup) filter(i, [i](int c) { return i + c; });
  if (i < count) filter(i, [=](int c) { return std::min(i + c, count - 1); });
}

// Stores weighted sums of samples. Their weights keep them far inside 32 bits, so they need no limit before they are
// rounded.
template <class Sample, int kCount, int kVectorBytes>
inline void StoreResized(Sample* dst, const Lanes<float, kCount, kVectorBytes>& sums) {
  if constexpr (std::is_same_v<Sample, float>) {
    StoreRounded<Rounding::HalvesUp>(dst, sums);
  } else {
    StoreSaturated(dst, RoundInRange<Rounding::HalvesUp, Sample>(sums));
  }
}

// A filter that calculates with floats has
//   kTaps, kWeights
//   static __m128 Horizontal(const __m128 (&taps)[kTaps], const __m128 (&weights)[kWeights])
//   static Floats Vertical(const Floats (&taps)[kTaps], const Floats (&weights)[kWeights])
// One that multiplies every tap by its weight is given the products instead:
//   static __m128 Horizontal(const __m128 (&products)[kTaps])

// The vertical half of a FloatPass. It stands alone because it does not depend on the samples of a pixel.
template <auto kVertical, int kWeights, class Sample, int kTaps, size_t... kTap>
void CombineFloats(const float* const (&taps)[kTaps], const float* rowWeights, Sample* dst, int64_t count,
                   std::index_sequence<kTap...>) {
  constexpr int kBlock = sizeof(Sample) == 1 ? 16 : 8;
  WideFloatLanes<kWeights * kFloats> weights;
  for (int w = 0; w < kWeights; ++w) weights[w] = AllFloats(rowWeights[w]);
  const float* const rows[kTaps] = {taps[kTap]...};
  WalkRow<kBlock>(count, [&](int64_t i, auto block) {
    WideFloatLanes<kBlock> results;
    for (int v = 0; v < results.kVectors; ++v) {
      results[v] = kVertical({*reinterpret_cast<const Floats*>(rows[kTap] + i + v * kFloats)...}, weights.vectors);
    }
    StoreResized(block.Out(dst + i), results);
  });
}

template <auto kHorizontal, int kTaps, int kWeights, int kSamples, bool kConverts>
class FloatColumns;

// The pass of all filters that calculate with floats. It reads the tables of the columns where they are.
template <class Filter, class Sample_, int kSamples_>
class FloatPass {
 public:
  using Sample = Sample_;
  using Work = float;
  static constexpr int kSamples = kSamples_, kTaps = Filter::kTaps, kWeights = Filter::kWeights;

  FloatPass(const ResizeAxis& columns, Scratch& scratch)
      : columns_(columns),
        srcSamples_(int64_t{columns.Reach(kTaps).Count()} * kSamples),
        floats_(kConverts ? scratch.Take<float>(srcSamples_ + 15, 32) : nullptr) {}

  void FilterRow(const Sample* row, const Sample* later, float* out) const {
    if constexpr (kConverts) {
      WalkRow<16>(srcSamples_, [=, floats = floats_](int64_t i, auto block) {
        _mm_prefetch(reinterpret_cast<const char*>(later + i), _MM_HINT_T1);
        const auto converted = LoadAsWideFloats<16>(block.In(row + i));
        for (int v = 0; v < converted.kVectors; ++v) StoreFloats(floats + i + v * kFloats, converted[v]);
      });
      Columns::FilterFloats(columns_, floats_, out);
    } else {
      Columns::FilterFloats(columns_, row, out);
    }
  }

  void CombineRows(const float* const (&taps)[kTaps], const float* weights, Sample* dst, int64_t count) const {
    CombineFloats<Filter::Vertical, kWeights>(taps, weights, dst, count, std::make_index_sequence<kTaps>());
  }

 private:
  static constexpr bool kConverts = !std::is_same_v<Sample, float>;
  using Columns = FloatColumns<Filter::Horizontal, kTaps, kWeights, kSamples, kConverts>;

  ResizeAxis columns_;
  int64_t srcSamples_;  // that the taps reach
  float* floats_;       // those samples, if the source has integers
};

// The horizontal half of a FloatPass. All integer types share one, which reads their converted rows.
template <auto kHorizontal, int kTaps, int kWeights, int kSamples, bool kConverts>
class FloatColumns {
  static constexpr bool kMultiplies = requires(const __m128 (&products)[kTaps]) { kHorizontal(products); };

  // The taps or the weights of one column, side by side.
  template <int kCount>
  static FloatLanes<kCount> LoadRecord(const float* record) {
    if constexpr (kCount <= 4) {
      return LoadAsFloats<kCount>(record);
    } else {
      return {LoadAsFloats<4>(record)[0], LoadAsFloats<kCount - 4>(record + 4)[0]};
    }
  }

  // Vector k gets element k of the records of four columns.
  template <int kCount>
  static FloatLanes<4 * kCount> Transpose(const FloatLanes<kCount> (&records)[4]) {
    FloatLanes<4 * kCount> elements;
    for (int k = 0; k < kCount; k += 4) {
      __m128 four[4] = {records[0][k / 4], records[1][k / 4], records[2][k / 4], records[3][k / 4]};
      _MM_TRANSPOSE4_PS(four[0], four[1], four[2], four[3]);
      for (int j = 0; j < 4 && k + j < kCount; ++j) elements[k + j] = four[j];
    }
    return elements;
  }

  // The four samples of one column.
  template <size_t... k>
  static __m128 FilterPixel(const float* pixel, const float* record, std::index_sequence<k...>) {
    const auto weight = [record]<int kPlace>() {
      if constexpr (kWeights == 1) {
        return _mm_set1_ps(*record);
      } else {
        constexpr int kFirst = kPlace < 4 ? 0 : kWeights - 4;
        return _mm_castsi128_ps(_mm_shuffle_epi32(LoadBytes(record + kFirst), (kPlace - kFirst) * 0x55));
      }
    };
    const auto tap = [pixel](int n) { return kConverts ? _mm_load_ps(pixel + 4 * n) : _mm_loadu_ps(pixel + 4 * n); };
    if constexpr (kMultiplies) {
      return kHorizontal({tap(k) * weight.template operator()<k>()...});
    } else {
      __m128 taps[kTaps];
      for (int n = 0; n < kTaps; ++n) taps[n] = tap(n);
      return kHorizontal(taps, {weight.template operator()<k>()...});
    }
  }

 public:
  [[gnu::noinline]] static void FilterFloats(const ResizeAxis& columns, const float* row, float* out) {
    const int64_t count = columns.count, first = columns.firstTap[0];
    const int32_t* const firstTap = columns.firstTap;
    const float* const records = columns.weights;
    if constexpr (kSamples == 4) {
      ForColumnGroups<2>(count, [=](int64_t i, auto column) {
        for (int c = 0; c < 2; ++c) {
          const float* pixel = row + (firstTap[column(c)] - first) * 4;
          // Rows of the image are read with pauses, so the CPU does not see by itself that it goes on.
          if constexpr (!kConverts) _mm_prefetch(reinterpret_cast<const char*>(pixel + 512), _MM_HINT_T0);
          _mm_storeu_ps(out + (i + c) * 4,
                        FilterPixel(pixel, records + column(c) * kWeights, std::make_index_sequence<kWeights>()));
        }
      });
    } else {
      ForColumnGroups<4>(count, [=](int64_t i, auto column) {
        FloatLanes<kTaps> taps[4];
        FloatLanes<kWeights> weights[4];
        for (int c = 0; c < 4; ++c) {
          taps[c] = LoadRecord<kTaps>(row + (firstTap[column(c)] - first));
          weights[c] = LoadRecord<kWeights>(records + column(c) * kWeights);
          if constexpr (kMultiplies) {
            for (int v = 0; v < taps[c].kVectors; ++v) taps[c][v] *= weights[c][v];
          }
        }
        if constexpr (kMultiplies) {
          _mm_storeu_ps(out + i, kHorizontal(Transpose(taps).vectors));
        } else {
          _mm_storeu_ps(out + i, kHorizontal(Transpose(taps).vectors, Transpose(weights).vectors));
        }
      });
    }
  }
};

}  // namespace vorlinde::LEVEL
