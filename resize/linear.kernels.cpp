// Two taps and a weight. Floats need no more than their formula. Integers calculate with weights in 1/16384, in vectors
// of eight 16-bit lanes. 8-bit samples start from the middle of two pixels and from the nearer of two rows: what is
// left of the weight is then at most one half, and the products fit into 16 bits. The taps of one channel lie side by
// side, and are multiplied and added in pairs.
#include "resize/kernels.h"
#include "resize/separable.h"

namespace vorlinde::LEVEL {
namespace {

template <class Vector>
inline Vector BlendRows(const Vector (&taps)[2], const Vector (&weights)[1]) {
  return taps[0] * (1 - weights[0]) + taps[1] * weights[0];
}

struct LinearFloat {
  static constexpr int kTaps = 2, kWeights = 1;

  static __m128 Horizontal(const __m128 (&taps)[2], const __m128 (&weights)[1]) {
    return taps[0] + (taps[1] - taps[0]) * weights[0];
  }
  static constexpr auto Vertical = BlendRows<Floats>;
};

// Pixels of four floats wait for memory, not for arithmetic. Without work rows, reading and writing go on at one time.
// That pays unless the rows are enlarged, and each would be filtered many times.
bool GoesWithoutWorkRows(const ResizePlan& plan, std::span<const ResizePlane> planes) {
  return plan.format.sampleType == ResizeSampleType::F32 && plan.format.pixelType == PixelType::C4 &&
         plan.rows.count <= plan.rows.Reach(2).Count() && !MayOverwriteSource(plan, planes);
}

void ResizeFloatPixels(const ResizePlan& plan, const ResizePlane& plane) {
  const Rows src{static_cast<const float*>(plane.src), plane.srcStep};
  const Rows dst{static_cast<float*>(plane.dst), plane.dstStep};
  const ResizeAxis columns = plan.columns;
  for (int64_t y = 0; y < plan.rows.count; ++y) {
    const float *const upper = src[plan.rows.firstTap[y]], *const lower = src[plan.rows.firstTap[y] + 1];
    const __m128 rowWeight = _mm_set1_ps(plan.rows.weights[y]);
    float* const out = dst[y];
#pragma GCC unroll 2
    for (int64_t x = 0; x < columns.count; ++x) {
      const auto filter = [&](const float* row) {
        const float* left = row + int64_t{columns.firstTap[x]} * 4;
        Prefetch(left, 2048);
        return LinearFloat::Horizontal({_mm_loadu_ps(left), _mm_loadu_ps(left + 4)}, {_mm_set1_ps(columns.weights[x])});
      };
      _mm_storeu_ps(out + x * 4, BlendRows({filter(upper), filter(lower)}, {rowWeight}));
    }
  }
}

// Work rows of 8-bit images hold 64 times the sample and 32 more, so that halves of the final result go up.
struct Linear8 {
  // A part of 16384 comes out a quarter too small, which the rounding hides.
  static int16_t ColumnWeight(int part) { return static_cast<int16_t>(std::min(4 * (part - 8192), 32767)); }
  static int16_t RowWeight(int part) { return static_cast<int16_t>(-4 * part); }

  // (left (16384 - w) + right w + 128) / 256 + 32, for the pixels at a and b and their right neighbours. The products
  // add up to 8192 (left + right) + (w - 8192) (right - left).
  static __m128i Horizontal(const uint8_t* a, const uint8_t* b, __m128i weights) {
    const __m128i samples = _mm_unpacklo_epi32(LoadFirstBytes<8>(a), LoadFirstBytes<8>(b));
    // Lanes hold 256 times the sample, and in their low byte 4 times the 32.5 that are to be added.
    const __m128i added = _mm_set1_epi8(static_cast<char>(130));
    const __m128i left = _mm_unpacklo_epi8(added, samples), right = _mm_unpackhi_epi8(added, samples);
    const __m128i middle = _mm_avg_epu16(left, right);
    const __m128i change = _mm_mulhi_epi16(_mm_sub_epi16(middle, left), weights);
    return _mm_srli_epi16(_mm_add_epi16(_mm_srli_epi16(middle, 1), change), 1);
  }
  // The same from eight 32-bit sums of the two products.
  static __m128i FromSums(Ints low, Ints high) {
    constexpr int kAdded = 128 + 32 * 256;
    return _mm_packs_epi32(__m128i((low + kAdded) >> 8), __m128i((high + kAdded) >> 8));
  }
  // (near (16384 - w) + far w) / 16384 / 64. The products add up to 16384 near - w (near - far).
  static __m128i Vertical(__m128i near, __m128i far, __m128i weights) {
    return _mm_srli_epi16(_mm_add_epi16(near, _mm_mulhi_epi16(_mm_sub_epi16(near, far), weights)), 6);
  }
};

// Unsigned 16-bit samples lose 32768 on their way into signed lanes, and get it back on their way out.
template <class Sample>
inline __m128i FlipIfU16(__m128i v) {
  return std::is_same_v<Sample, uint16_t> ? _mm_xor_si128(v, _mm_set1_epi16(-0x8000)) : v;
}

// Work rows of 16-bit images hold whole samples, signed.
struct Linear16 {
  static int16_t ColumnWeight(int part) { return static_cast<int16_t>(part); }
  static int16_t RowWeight(int part) { return static_cast<int16_t>(part); }

  template <class Sample>
  static __m128i Horizontal(const Sample* a, const Sample* b, __m128i weights) {
    const __m128i first = FlipIfU16<Sample>(LoadBytes(a)), second = FlipIfU16<Sample>(LoadBytes(b));
    return Vertical(_mm_unpacklo_epi64(first, second), _mm_unpackhi_epi64(first, second), weights);
  }
  static __m128i FromSums(Ints low, Ints high) {
    return _mm_packs_epi32(__m128i((low + 8192) >> 14), __m128i((high + 8192) >> 14));
  }
  // (one (16384 - w) + other w + 8192) / 16384
  static __m128i Vertical(__m128i one, __m128i other, __m128i weights) {
    const __m128i rest = _mm_sub_epi16(_mm_set1_epi16(16384), weights);
    return FromSums(Ints(_mm_madd_epi16(_mm_unpacklo_epi16(one, other), _mm_unpacklo_epi16(rest, weights))),
                    Ints(_mm_madd_epi16(_mm_unpackhi_epi16(one, other), _mm_unpackhi_epi16(rest, weights))));
  }
};

// What the passes for one and for four integer samples share: the vertical half.
template <class Sample_>
struct LinearIntegerRows {
  using Sample = Sample_;
  using Work = int16_t;
  using Formula = std::conditional_t<sizeof(Sample) == 1, Linear8, Linear16>;
  static constexpr int kTaps = 2;

  static void CombineRows(const int16_t* const (&taps)[2], const float* weights, Sample* dst, int64_t count) {
    using Stored = std::conditional_t<sizeof(Sample) == 1, uint8_t, int16_t>;
    constexpr int kBlock = 16 / sizeof(Sample);
    const bool nearIsSecond = weights[0] > 8192;
    const int16_t weight = Formula::RowWeight(static_cast<int>(nearIsSecond ? 16384 - weights[0] : weights[0]));
    const auto combine = [far = _mm_set1_epi16(weight)](Stored* out, const int16_t* a, const int16_t* b) {
      ShortLanes<kBlock> results;
      for (int i = 0; i < kBlock; i += 8) {
        results[i / 8] = Shorts(FlipIfU16<Sample>(Formula::Vertical(LoadBytes(a + i), LoadBytes(b + i), far)));
      }
      StoreSaturated(out, results);
    };
    MapRow<kBlock>(count, combine, reinterpret_cast<Stored*>(dst), taps[nearIsSecond], taps[!nearIsSecond]);
  }
};

// Two pixels of four samples to a vector. The two taps of a column are one load.
template <class Sample>
class LinearPixelsPass : public LinearIntegerRows<Sample> {
  using Formula = typename LinearIntegerRows<Sample>::Formula;

 public:
  static constexpr int kSamples = 4;

  LinearPixelsPass(const ResizeAxis& columns, Scratch& scratch)
      : groupCount_((int64_t{columns.count} + 3) / 4), groups_(scratch.Take<Group>(groupCount_)) {
    if (scratch.RanOut()) return;
    ForColumnGroups<4>(columns.count, [&](int64_t i, auto column) {
      Group& group = groups_[i / 4];
      for (int c = 0; c < 4; ++c) {
        group.left[c] = columns.firstTap[column(c)] - columns.firstTap[0];
        std::fill_n(group.weights + 4 * c, 4, Formula::ColumnWeight(static_cast<int>(columns.weights[column(c)])));
      }
    });
  }

  [[gnu::noinline]] void FilterRow(const Sample* row, const Sample*, int16_t* out) const {
#pragma GCC unroll 2
    for (const Group& group : std::span(groups_, groupCount_)) {
      const auto taps = [&](int c) { return row + int64_t{group.left[c]} * 4; };
      Prefetch(taps(0), 2048);
      for (int c = 0; c < 4; c += 2, out += 8) {
        StoreBytes(out, Formula::Horizontal(taps(c), taps(c + 1), LoadBytes(group.weights + 4 * c)));
      }
    }
  }

 private:
  // Four columns.
  struct alignas(16) Group {
    int16_t weights[16];  // one for each lane
    int32_t left[4];
  };

  int64_t groupCount_;
  Group* groups_;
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
  if (GoesWithoutWorkRows(plan, planes)) {
    for (const ResizePlane& plane : planes) ResizeFloatPixels(plan, plane);
    return Status::Ok;
  }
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
