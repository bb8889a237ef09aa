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
#include "core/simd.h"
#include "resize/plan.h"

namespace vorlinde::LEVEL {

// The first of kTaps neighbouring source columns, all inside the image, that are nearest to the taps of column i.
template <int kTaps>
inline int32_t FirstInside(const ResizeAxis& columns, int64_t i) {
  return std::clamp(columns.firstTap[i], 0, columns.srcLength - kTaps);
}

// Resizes planes with a Pass, which has
//   Sample, Work, kSamples (1 or 4), kTaps, kWeights
//   Pass(const ResizeAxis& columns), and IsReady(), false if there was no memory for its tables
//   FilterRow(const Sample* row, Work* out)                            `row` is the image's whole source row
//   CombineRows(const Work* const (&taps)[kTaps], const float* weights, Sample* dst, int64_t count)
// Work rows are 32-byte aligned and have room for 8 more elements.
template <class Pass>
Status ResizeInTwoPasses(const ResizePlan& plan, std::span<const ResizePlane> planes) {
  using Sample = typename Pass::Sample;
  using Work = typename Pass::Work;
  constexpr int kTaps = Pass::kTaps;
  const int64_t width = plan.columns.count, count = width * Pass::kSamples;
  const int64_t workLength = (count + 15) / 8 * 8;
  const int64_t firstColumn = FirstInside<kTaps>(plan.columns, 0);
  const int64_t endColumn = FirstInside<kTaps>(plan.columns, width - 1) + kTaps;
  const int pixelStep = plan.format.pixelStep;
  const bool threeSamples = plan.format.layout == ResizeLayout::C3;

  Pass pass(plan.columns);
  const auto work = MakeBuffer<Work>(workLength * kTaps);
  const auto fourSampleRow = MakeBuffer<Sample>(threeSamples ? 4 * std::max(endColumn, width) : 1);
  if (!pass.IsReady() || !work || !fourSampleRow) return Status::NoMemory;
  std::fill_n(fourSampleRow.get(), threeSamples ? 4 * endColumn : 1, Sample{});

  for (const ResizePlane& plane : planes) {
    const Rows<const Sample> src{static_cast<const Sample*>(plane.src), plane.srcStep};
    const Rows<Sample> dst{static_cast<Sample*>(plane.dst), plane.dstStep};
    int64_t held[kTaps];
    std::fill_n(held, kTaps, -1);
    for (int64_t y = 0; y < plan.rows.count; ++y) {
      const Work* taps[kTaps];
      for (int tap = 0; tap < kTaps; ++tap) {
        const int64_t row = std::clamp<int64_t>(int64_t{plan.rows.firstTap[y]} + tap, 0, plan.rows.srcLength - 1);
        const int64_t place = row % kTaps;
        Work* filtered = work.get() + place * workLength;
        if (held[place] != row) {
          const Sample* pixels = src[row];
          if (threeSamples) {
            CopyThreeSamples(pixels + firstColumn * pixelStep, pixelStep, fourSampleRow.get() + firstColumn * 4, 4,
                             endColumn - firstColumn);
            pixels = fourSampleRow.get();
          }
          pass.FilterRow(pixels, filtered);
          held[place] = row;
        }
        taps[tap] = filtered;
      }
      const float* weights = plan.rows.weights.get() + y * Pass::kWeights;
      if (threeSamples) {
        pass.CombineRows(taps, weights, fourSampleRow.get(), count);
        CopyThreeSamples(fourSampleRow.get(), 4, dst[y], pixelStep, width);
      } else {
        pass.CombineRows(taps, weights, dst[y], count);
      }
    }
  }
  return Status::Ok;
}

// A filter that calculates with floats has
//   kTaps, kWeights
//   static __m128 Horizontal(const __m128 (&taps)[kTaps], const __m128 (&weights)[kWeights])
//   static Floats Vertical(const Floats (&taps)[kTaps], const Floats (&weights)[kWeights])

// The vertical half of a FloatPass. It stands alone because it does not depend on the samples of a pixel.
template <class Filter, class Sample, size_t... kTap>
void CombineFloats(const float* const (&taps)[Filter::kTaps], const float* rowWeights, Sample* dst, int64_t count,
                   std::index_sequence<kTap...>) {
  struct {
    Floats vectors[Filter::kWeights];
  } weights;
  for (int w = 0; w < Filter::kWeights; ++w) weights.vectors[w] = AllFloats(rowWeights[w]);
  const auto combine = [weights](Sample* out, const auto*... tap) {
    WideFloatLanes<8> results;
    for (int i = 0; i < 8; i += kFloats) {
      results[i / kFloats] = Filter::Vertical({LoadFloats(tap + i)...}, weights.vectors);
    }
    StoreRounded<Rounding::HalvesUp>(out, results);
  };
  MapRow<8>(count, combine, dst, taps[kTap]...);
}

// The pass of all filters that calculate with floats.
template <class Filter, class Sample_, int kSamples_>
class FloatPass {
 public:
  using Sample = Sample_;
  using Work = float;
  static constexpr int kSamples = kSamples_, kTaps = Filter::kTaps, kWeights = Filter::kWeights;

  explicit FloatPass(const ResizeAxis& columns)
      : vectors_((columns.count * int64_t{kSamples} + 3) / 4),
        firstSample_(int64_t{FirstInside<kTaps>(columns, 0)} * kSamples),
        endSample_((int64_t{FirstInside<kTaps>(columns, columns.count - 1)} + kTaps) * kSamples),
        firstTap_(MakeBuffer<int32_t>(columns.count + 3)),
        weights_(MakeBuffer<float>(vectors_ * kRecord)),
        floats_(MakeBuffer<float>(kConverts ? endSample_ : 1)) {
    if (!IsReady()) return;
    // Columns behind the last one, which fill up its vector, repeat it.
    const auto column = [&](int64_t i) { return std::min<int64_t>(i, columns.count - 1); };
    for (int64_t i = 0; i < columns.count + 3; ++i) firstTap_[i] = FirstInside<kTaps>(columns, column(i));
    for (int64_t i = 0; i < vectors_ * 4 / kSamples; ++i) {
      for (int w = 0; w < kWeights; ++w) {
        const int64_t place = kSamples == 4 ? i * kRecord + w : i / 4 * kRecord + w * 4 + i % 4;
        weights_[place] = columns.weights[column(i) * kWeights + w];
      }
    }
  }

  bool IsReady() const { return firstTap_ && weights_ && floats_; }

  void FilterRow(const Sample* row, float* out) const {
    if constexpr (kConverts) {
      for (int64_t i = firstSample_; i < endSample_; ++i) floats_[i] = static_cast<float>(Load(row + i));
      FilterFloats(floats_.get(), out);
    } else {
      FilterFloats(row, out);
    }
  }

  void CombineRows(const float* const (&taps)[kTaps], const float* weights, Sample* dst, int64_t count) const {
    CombineFloats<Filter>(taps, weights, dst, count, std::make_index_sequence<kTaps>());
  }

 protected:
  static constexpr bool kConverts = !std::is_same_v<Sample, float>;

  // A vector of the work row has its weights in one record: those of a pixel, to be spread over its samples, or each
  // weight of four neighbouring columns.
  static constexpr int kRecord = kSamples == 4 ? (kWeights + 3) / 4 * 4 : kWeights * 4;

  template <size_t... kWeight>
  static void LoadWeights(const float* record, __m128 (&weights)[kWeights], std::index_sequence<kWeight...>) {
    if constexpr (kSamples == 4) {
      const auto spread = [record]<int kPlace>() {
        return _mm_castsi128_ps(_mm_shuffle_epi32(LoadBytes(record + kPlace / 4 * 4), kPlace % 4 * 0x55));
      };
      ((weights[kWeight] = spread.template operator()<kWeight>()), ...);
    } else {
      ((weights[kWeight] = _mm_load_ps(record + kWeight * 4)), ...);
    }
  }

  void FilterFloats(const float* row, float* out) const {
    const int64_t vectors = vectors_;
    const int32_t* firstTap = firstTap_.get();
    const float* record = weights_.get();
    for (int64_t i = 0; i < vectors; ++i, record += kRecord) {
      __m128 taps[kTaps], weights[kWeights];
      LoadWeights(record, weights, std::make_index_sequence<kWeights>());
      if constexpr (kSamples == 4) {
        const float* pixel = row + int64_t{firstTap[i]} * 4;
        // Rows of the image are read with pauses, so the CPU does not see by itself that it goes on.
        if constexpr (!kConverts) _mm_prefetch(reinterpret_cast<const char*>(pixel + 512), _MM_HINT_T0);
        for (int tap = 0; tap < kTaps; ++tap) taps[tap] = _mm_loadu_ps(pixel + tap * 4);
      } else {
        const int32_t* column = firstTap + i * 4;
        for (int tap = 0; tap < kTaps; ++tap) {
          const float* sample = row + tap;
          taps[tap] = _mm_setr_ps(Load(sample + column[0]), Load(sample + column[1]), Load(sample + column[2]),
                                  Load(sample + column[3]));
        }
      }
      _mm_store_ps(out + i * 4, Filter::Horizontal(taps, weights));
    }
  }

  int64_t vectors_;  // in a work row
  int64_t firstSample_, endSample_;
  AlignedBuffer<int32_t> firstTap_;
  AlignedBuffer<float> weights_;  // kRecord floats for each vector of a work row
  AlignedBuffer<float> floats_;   // the source row, if its samples are integers
};

// Calls run.operator()<Sample, kSamples>() for the format, with three-sample pixels treated as four-sample ones.
template <class Run>
Status ForFormat(const ResizeFormat& format, Run run) {
  const auto forSamples = [&]<class Sample>() {
    return format.layout == ResizeLayout::C1 ? run.template operator()<Sample, 1>()
                                             : run.template operator()<Sample, 4>();
  };
  switch (format.sampleType) {
    case ResizeSampleType::U8:
      return forSamples.template operator()<uint8_t>();
    case ResizeSampleType::U16:
      return forSamples.template operator()<uint16_t>();
    case ResizeSampleType::S16:
      return forSamples.template operator()<int16_t>();
    case ResizeSampleType::F32:
      return forSamples.template operator()<float>();
  }
  return Status::BadArgument;
}

// A whole resize with a filter that calculates with floats.
template <class Filter>
Status ResizeWithFloats(const ResizePlan& plan, std::span<const ResizePlane> planes) {
  return ForFormat(plan.format, [&]<class Sample, int kSamples>() {
    return ResizeInTwoPasses<FloatPass<Filter, Sample, kSamples>>(plan, planes);
  });
}

}  // namespace vorlinde::LEVEL
