// Two taps and a weight. Floats need no more than their formula. Integers calculate with weights in 1/16384, in vectors
// of eight 16-bit lanes. Where the two taps lie in two vectors, they start from the nearer one: its neighbour then weighs
// at most one half, and the products of 8-bit samples fit into 16 bits. The taps of one channel lie side by side, and
// are multiplied and added in pairs.
#include "resize/kernels.h"
#include "resize/separable.h"

namespace vorlinde::LEVEL {
namespace {

struct LinearFloat {
  static constexpr int kTaps = 2, kWeights = 1;

  static __m128 Horizontal(const __m128 (&taps)[2], const __m128 (&weights)[1]) {
    return taps[0] + (taps[1] - taps[0]) * weights[0];
  }
  static Floats Vertical(const Floats (&taps)[2], const Floats (&weights)[1]) {
    return taps[0] * (1 - weights[0]) + taps[1] * weights[0];
  }
};

// Work rows of 8-bit images hold 64 times the sample and 32 more, so that halves of the final result go up. With w as
// the part of the far tap, lanes hold -4 w, and near (16384 - w) + far w becomes 16384 near - w (near - far).
struct Linear8 {
  static int16_t Weight(int part) { return static_cast<int16_t>(-4 * part); }

  // (near (16384 - w) + far w + 128) / 256 + 32
  static __m128i Horizontal(__m128i near, __m128i far, __m128i weights) {
    const __m128i change = _mm_mulhi_epi16(_mm_slli_epi16(_mm_sub_epi16(near, far), 7), weights);
    return _mm_avg_epu16(_mm_add_epi16(_mm_slli_epi16(near, 7), change), _mm_set1_epi16(64));
  }
  // The same from eight 32-bit sums of the two products.
  static __m128i FromSums(Ints low, Ints high) {
    constexpr int kAdded = 128 + 32 * 256;
    return _mm_packs_epi32(__m128i((low + kAdded) >> 8), __m128i((high + kAdded) >> 8));
  }
  // (near (16384 - w) + far w) / 16384 / 64
  static __m128i Vertical(__m128i near, __m128i far, __m128i weights) {
    return _mm_srli_epi16(_mm_add_epi16(near, _mm_mulhi_epi16(_mm_sub_epi16(near, far), weights)), 6);
  }
};

// Work rows of 16-bit images hold whole samples, signed.
struct Linear16 {
  static int16_t Weight(int part) { return static_cast<int16_t>(part); }

  // (near (16384 - w) + far w + 8192) / 16384
  static __m128i Horizontal(__m128i near, __m128i far, __m128i weights) {
    const __m128i nearWeights = _mm_sub_epi16(_mm_set1_epi16(16384), weights);
    return FromSums(Ints(_mm_madd_epi16(_mm_unpacklo_epi16(near, far), _mm_unpacklo_epi16(nearWeights, weights))),
                    Ints(_mm_madd_epi16(_mm_unpackhi_epi16(near, far), _mm_unpackhi_epi16(nearWeights, weights))));
  }
  static __m128i FromSums(Ints low, Ints high) {
    return _mm_packs_epi32(__m128i((low + 8192) >> 14), __m128i((high + 8192) >> 14));
  }
  static __m128i Vertical(__m128i near, __m128i far, __m128i weights) { return Horizontal(near, far, weights); }
};

// Unsigned 16-bit samples lose 32768 on their way into signed lanes, and get it back on their way out.
template <class Sample>
inline __m128i FlipIfU16(__m128i v) {
  return std::is_same_v<Sample, uint16_t> ? _mm_xor_si128(v, _mm_set1_epi16(-0x8000)) : v;
}

// What the passes for one and for four integer samples share: the vertical half.
template <class Sample_>
struct LinearIntegerRows {
  using Sample = Sample_;
  using Work = int16_t;
  using Formula = std::conditional_t<sizeof(Sample) == 1, Linear8, Linear16>;
  static constexpr int kTaps = 2;

  struct Blend {
    bool nearIsSecond;
    int16_t weight;
    explicit Blend(float second)
        : nearIsSecond(second > 8192),
          weight(Formula::Weight(static_cast<int>(nearIsSecond ? 16384 - second : second))) {}
  };

  static void CombineRows(const int16_t* const (&taps)[2], const float* weights, Sample* dst, int64_t count) {
    using Stored = std::conditional_t<sizeof(Sample) == 1, uint8_t, int16_t>;
    constexpr int kBlock = 16 / sizeof(Sample);
    const Blend blend(weights[0]);
    const auto combine = [far = _mm_set1_epi16(blend.weight)](Stored* out, const int16_t* a, const int16_t* b) {
      ShortLanes<kBlock> results;
      for (int i = 0; i < kBlock; i += 8) {
        results[i / 8] = Shorts(FlipIfU16<Sample>(Formula::Vertical(LoadBytes(a + i), LoadBytes(b + i), far)));
      }
      StoreSaturated(out, results);
    };
    MapRow<kBlock>(count, combine, reinterpret_cast<Stored*>(dst), taps[blend.nearIsSecond], taps[!blend.nearIsSecond]);
  }
};

// Two pixels of four samples to a vector.
template <class Sample>
class LinearPixelsPass : public LinearIntegerRows<Sample> {
  using Base = LinearIntegerRows<Sample>;

 public:
  static constexpr int kSamples = 4;

  LinearPixelsPass(const ResizeAxis& columns, Scratch& scratch)
      : vectors_((int64_t{columns.count} + 1) / 2),
        taps_(scratch.Take<Taps>(vectors_ * 2)),
        weights_(scratch.Take<int16_t>(vectors_ * 8)) {
    if (scratch.RanOut()) return;
    for (int64_t i = 0; i < vectors_ * 2; ++i) {
      // The last column is repeated to fill up its vector.
      const int64_t column = std::min<int64_t>(i, columns.count - 1);
      const int32_t left = columns.firstTap[column] - columns.firstTap[0];
      const typename Base::Blend blend(columns.weights[column]);
      taps_[i] = {left + blend.nearIsSecond, left + !blend.nearIsSecond};
      std::fill_n(weights_ + i * 4, 4, blend.weight);
    }
  }

  void FilterRow(const Sample* row, const Sample*, int16_t* out) const {
    const auto twoPixels = [row](int64_t left, int64_t right) {
      const __m128i a = LoadFirstBytes<4 * sizeof(Sample)>(row + left * 4);
      const __m128i b = LoadFirstBytes<4 * sizeof(Sample)>(row + right * 4);
      return sizeof(Sample) == 1 ? WidenHalf<uint8_t>(_mm_unpacklo_epi32(a, b), false)
                                 : FlipIfU16<Sample>(_mm_unpacklo_epi64(a, b));
    };
    const int64_t vectors = vectors_;
    const Taps* taps = taps_;
    const int16_t* weights = weights_;
    for (int64_t i = 0; i < vectors; ++i, taps += 2) {
      const __m128i near = twoPixels(taps[0].near, taps[1].near), far = twoPixels(taps[0].far, taps[1].far);
      StoreBytes(out + i * 8, Base::Formula::Horizontal(near, far, LoadBytes(weights + i * 8)));
    }
  }

 private:
  struct Taps {
    int32_t near, far;
  };

  int64_t vectors_;  // in a work row
  Taps* taps_;
  int16_t* weights_;  // one for each lane
};

// Eight columns of one channel to a vector. The two taps of a column are one load.
template <class Sample>
class LinearChannelPass : public LinearIntegerRows<Sample> {
 public:
  static constexpr int kSamples = 1;

  LinearChannelPass(const ResizeAxis& columns, Scratch& scratch)
      : columns_(columns), weights_(scratch.Take<int16_t>(2 * (int64_t{columns.count} + 7))) {
    if (scratch.RanOut()) return;
    for (int64_t i = 0; i < int64_t{columns.count} + 7; ++i) {
      weights_[2 * i + 1] = i < columns.count ? static_cast<int16_t>(columns.weights[i]) : 0;
      weights_[2 * i] = static_cast<int16_t>(16384 - weights_[2 * i + 1]);
    }
  }

  [[gnu::noinline]] void FilterRow(const Sample* row, const Sample*, int16_t* out) const {
    using Pair = std::conditional_t<sizeof(Sample) == 1, int16_t, int32_t>;
    const int32_t* const firstTap = columns_.firstTap;
    const int64_t first = firstTap[0];
    ForColumnGroups<8>(columns_.count, [=, weights = weights_](int64_t i, auto column) {
      const auto pair = [&](int c) { return Load(reinterpret_cast<const Pair*>(row + (firstTap[column(c)] - first))); };
      __m128i low, high;
      if constexpr (sizeof(Sample) == 1) {
        const __m128i bytes = _mm_setr_epi16(pair(0), pair(1), pair(2), pair(3), pair(4), pair(5), pair(6), pair(7));
        low = WidenHalf<Sample>(bytes, false);
        high = WidenHalf<Sample>(bytes, true);
      } else {
        low = FlipIfU16<Sample>(_mm_setr_epi32(pair(0), pair(1), pair(2), pair(3)));
        high = FlipIfU16<Sample>(_mm_setr_epi32(pair(4), pair(5), pair(6), pair(7)));
      }
      StoreBytes(out + i, LinearIntegerRows<Sample>::Formula::FromSums(
                              Ints(_mm_madd_epi16(low, LoadBytes(weights + 2 * i))),
                              Ints(_mm_madd_epi16(high, LoadBytes(weights + 2 * i + 8)))));
    });
  }

 private:
  ResizeAxis columns_;
  int16_t* weights_;  // of both taps of each column
};

}  // namespace

Status ResizeLinear(const ResizePlan& plan, std::span<const ResizePlane> planes, Scratch& scratch) {
  return ForFormat(plan.format, [&]<class Sample, PixelType kType>() {
    if constexpr (std::is_floating_point_v<Sample>) {
      return ResizeInTwoPasses<FloatPass<LinearFloat, Sample, FilteredSamples(kType)>>(plan, planes, scratch);
    } else if constexpr (kType == PixelType::C1) {
      return ResizeInTwoPasses<LinearChannelPass<Sample>>(plan, planes, scratch);
    } else {
      return ResizeInTwoPasses<LinearPixelsPass<Sample>>(plan, planes, scratch);
    }
  });
}

}  // namespace vorlinde::LEVEL
