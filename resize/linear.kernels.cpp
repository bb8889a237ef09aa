// Two taps and a weight. Floats need no more than their formula. Integers calculate with weights in 1/16384, in vectors
// of eight 16-bit lanes, and start from the nearer of the two taps: its neighbour then weighs at most one half, and the
// products of 8-bit samples fit into 16 bits.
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
    const auto blend = [](__m128i samples, __m128i pairs) {
      return _mm_srai_epi32(_mm_add_epi32(_mm_madd_epi16(samples, pairs), _mm_set1_epi32(8192)), 14);
    };
    return _mm_packs_epi32(blend(_mm_unpacklo_epi16(near, far), _mm_unpacklo_epi16(nearWeights, weights)),
                           blend(_mm_unpackhi_epi16(near, far), _mm_unpackhi_epi16(nearWeights, weights)));
  }
  static __m128i Vertical(__m128i near, __m128i far, __m128i weights) { return Horizontal(near, far, weights); }
};

// Sample types as signed 16-bit lanes, and back. Unsigned 16-bit samples lose 32768 on the way.
inline int16_t Widen(uint8_t v) { return v; }
inline int16_t Widen(int16_t v) { return v; }
inline int16_t Widen(uint16_t v) { return static_cast<int16_t>(v ^ 0x8000); }
template <class Sample>
inline __m128i LoadTwoPixels(const Sample* a, const Sample* b) {
  const __m128i samples = _mm_unpacklo_epi64(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(a)),
                                             _mm_loadl_epi64(reinterpret_cast<const __m128i*>(b)));
  return std::is_signed_v<Sample> ? samples : _mm_xor_si128(samples, _mm_set1_epi16(-0x8000));
}
inline __m128i LoadTwoPixels(const uint8_t* a, const uint8_t* b) {
  const __m128i samples = _mm_unpacklo_epi32(_mm_cvtsi32_si128(Load(reinterpret_cast<const int32_t*>(a))),
                                             _mm_cvtsi32_si128(Load(reinterpret_cast<const int32_t*>(b))));
  return _mm_unpacklo_epi8(samples, _mm_setzero_si128());
}
inline void StoreWidened(int16_t* dst, __m128i v) { StoreBytes(dst, v); }
inline void StoreWidened(uint16_t* dst, __m128i v) { StoreBytes(dst, _mm_xor_si128(v, _mm_set1_epi16(-0x8000))); }
inline void StoreWidened(uint8_t* dst, __m128i v) {
  _mm_storel_epi64(reinterpret_cast<__m128i*>(dst), _mm_packus_epi16(v, v));
}

template <class Sample_, int kSamples_>
class LinearIntegerPass {
 public:
  using Sample = Sample_;
  using Work = int16_t;
  using Formula = std::conditional_t<sizeof(Sample) == 1, Linear8, Linear16>;
  static constexpr int kSamples = kSamples_, kTaps = 2, kWeights = 1;

  explicit LinearIntegerPass(const ResizeAxis& columns)
      : vectors_((int64_t{columns.count} * kSamples + 7) / 8),
        taps_(MakeBuffer<Taps>(vectors_ * kColumns)),
        weights_(MakeBuffer<int16_t>(vectors_ * 8)) {
    if (!IsReady()) return;
    for (int64_t i = 0; i < vectors_ * kColumns; ++i) {
      // Columns behind the last one, which fill up its vector, repeat it.
      const int64_t column = std::min<int64_t>(i, columns.count - 1);
      const int32_t left = columns.firstTap[column];
      const Blend blend(columns.weights[column]);
      taps_[i] = {left + blend.nearIsSecond, left + !blend.nearIsSecond};
      std::fill_n(&weights_[i * kSamples], kSamples, blend.weight);
    }
  }

  bool IsReady() const { return taps_ && weights_; }

  void FilterRow(const Sample* row, int16_t* out) const {
    const int64_t vectors = vectors_;
    const Taps* taps = taps_.get();
    const int16_t* weights = weights_.get();
    for (int64_t i = 0; i < vectors; ++i, taps += kColumns) {
      __m128i near, far;
      if constexpr (kSamples == 4) {
        near = LoadTwoPixels(row + int64_t{taps[0].near} * 4, row + int64_t{taps[1].near} * 4);
        far = LoadTwoPixels(row + int64_t{taps[0].far} * 4, row + int64_t{taps[1].far} * 4);
      } else {
        alignas(16) int16_t samples[2][8];
        for (int c = 0; c < 8; ++c) {
          samples[0][c] = Widen(Load(row + taps[c].near));
          samples[1][c] = Widen(Load(row + taps[c].far));
        }
        near = LoadBytes(samples[0]);
        far = LoadBytes(samples[1]);
      }
      StoreBytes(out + i * 8, Formula::Horizontal(near, far, LoadBytes(weights + i * 8)));
    }
  }

  void CombineRows(const int16_t* const (&taps)[2], const float* weights, Sample* dst, int64_t count) const {
    const Blend blend(weights[0]);
    const auto combine = [far = _mm_set1_epi16(blend.weight)](Sample* out, const int16_t* a, const int16_t* b) {
      StoreWidened(out, Formula::Vertical(LoadBytes(a), LoadBytes(b), far));
    };
    MapRow<8>(count, combine, dst, taps[blend.nearIsSecond], taps[!blend.nearIsSecond]);
  }

 private:
  static constexpr int kColumns = 8 / kSamples;  // of a vector

  struct Taps {
    int32_t near, far;
  };
  struct Blend {
    bool nearIsSecond;
    int16_t weight;
    explicit Blend(float second)
        : nearIsSecond(second > 8192),
          weight(Formula::Weight(static_cast<int>(nearIsSecond ? 16384 - second : second))) {}
  };

  int64_t vectors_;  // in a work row
  AlignedBuffer<Taps> taps_;
  AlignedBuffer<int16_t> weights_;  // one for each lane
};

}  // namespace

Status ResizeLinear(const ResizePlan& plan, std::span<const ResizePlane> planes) {
  return ForFormat(plan.format, [&]<class Sample, int kSamples>() {
    if constexpr (std::is_floating_point_v<Sample>) {
      return ResizeInTwoPasses<FloatPass<LinearFloat, Sample, kSamples>>(plan, planes);
    } else {
      return ResizeInTwoPasses<LinearIntegerPass<Sample, kSamples>>(plan, planes);
    }
  });
}

}  // namespace vorlinde::LEVEL
