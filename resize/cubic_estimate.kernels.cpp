// The cubic of four-byte pixels. A byte needs only the whole number nearest to the float of CubicNewton, and a weight
// for each tap estimates that float with half the work. Where the estimate lies further from a half than it can be
// wrong, both round alike. The other pixels, one in a hundred, are calculated again by CubicNewton.
// That reads the source once more, and the bound below holds only for rounding to nearest.
//
// How wrong it can be, in units of 2^-16. Both are measured against the cubic in real numbers, with the same k1, k2 and
// k3 (0 to 3, -1/8 to 3, -0.07 to 1). Rounding to nearest moves a float below 512 by at most 1, one below 1024 by 2,
// and so on. The sizes of the four tap weights add up to at most 1.25 between B and C, and to 1.64 outside them, where
// only the edges of the image lie. So work rows lie between -82 and 337, and their differences D1, D2 and D3 are below
// 420, 840 and 1680.
//
//   A work row of CubicNewton: exact differences; 2 + 4 + 2 for the products, 4 + 4 + 1 for the sums     17
//   One of the estimate: four weights that are off by 2^-23, times 255; 1 for becoming a float            9
//
//                                                                                   rows between B and C   outside
//   These 26, times the tap weights                                                          33              43
//   CubicNewton's differences: 1 (k1 - k2 + k3) + 4 (k2 - k3) + 16 k3                         7              26
//   Its products and sums                                                                    10              23
//   The estimate: weights, products and two levels of sums, each 2^-24 of 337 times them      7               9
//   Cutting off the estimate, and adding a half to CubicNewton's float                        2               2
//   Together                                                                                 59             103
#include <bit>

#include "core/fp_control.h"
#include "resize/cubic.h"
#include "resize/separable.h"

namespace vorlinde::LEVEL {
namespace {

// The next powers of two above those bounds. k1 is 1 at B and 2 at C.
int Margin(const float* k) { return k[0] >= 1 && k[0] <= 2 ? 64 : 128; }

// A + k1 D1 + k2 D2 + k3 D3 as a weight for each of A, B, C and D.
struct TapWeights {
  double of[4];
  explicit TapWeights(const float* k)
      : of{1.0 - k[0] + k[1] - k[2], k[0] - 2.0 * k[1] + 3.0 * k[2], k[1] - 3.0 * k[2], k[2]} {}
};

// Stores the pixel that CubicNewton makes of four by four source pixels.
inline void StoreExactPixel(uint8_t* dst, Rows<const uint8_t> taps, const float* columnWeights,
                            const float* rowWeights) {
  const auto spread = [](const float* k) {
    return FloatLanes<16>{_mm_set1_ps(k[0]), _mm_set1_ps(k[1]), _mm_set1_ps(k[2])};
  };
  __m128 rows[4];
  for (int y = 0; y < 4; ++y) {
    rows[y] = CubicNewton::Horizontal(LoadAsFloats<16>(taps[y]).vectors, spread(columnWeights).vectors);
  }
  StoreResized(dst, FloatLanes<4>{CubicOfRows<__m128>(rows, spread(rowWeights).vectors)});
}

class EstimatingPass {
 public:
  using Sample = uint8_t;
  using Work = float;  // 2^22 times the sample
  static constexpr int kSamples = 4, kTaps = 4;

  EstimatingPass(const ResizeAxis& columns, Scratch& scratch)
      : columns_(columns),
        weights_(scratch.Take<ColumnWeights>(columns.count)),
        doubts_(scratch.Take<Doubt>(columns.count / 4 + 1)) {
    if (scratch.RanOut()) return;
    for (int64_t x = 0; x < columns.count; ++x) {
      const TapWeights weights(columns.WeightsOf(x));
      const auto fixed = [&](int tap) { return _mm_cvtsd_si32(_mm_set_sd(weights.of[tap] * 0x1p22)); };
      for (int tap = 0; tap < 2; ++tap) {
        const Ints pairs = {fixed(tap), fixed(tap + 2), fixed(tap), fixed(tap + 2)};
        weights_[x].high[tap] = _mm_packs_epi32(__m128i(pairs >> 8), __m128i(pairs >> 8));
        weights_[x].low[tap] = _mm_packs_epi32(__m128i(pairs & 0xFF), __m128i(pairs & 0xFF));
      }
    }
  }

  [[gnu::noinline]] void FilterRow(const uint8_t* row, const uint8_t*, float* out) const {
    const int32_t* const firstTap = columns_.firstTap;
    const int64_t first = firstTap[0];
    ForColumnGroups<4>(columns_.count, [=, weights = weights_](int64_t i, auto column) {
      const auto taps = [&](int c) { return row + (firstTap[column(c)] - first) * 4; };
      PrefetchAhead<16>(taps(0));
      for (int c = 0; c < 4; ++c) {
        const __m128i bytes = _mm_unpacklo_epi8(LoadFirstBytes<8>(taps(c)), LoadFirstBytes<8>(taps(c) + 8));
        const __m128i ac = WidenHalf<uint8_t>(bytes, false), bd = WidenHalf<uint8_t>(bytes, true);
        const auto sum = [&](const __m128i* w) {
          return Ints(_mm_madd_epi16(ac, w[0])) + Ints(_mm_madd_epi16(bd, w[1]));
        };
        const ColumnWeights& w = weights[column(c)];
        _mm_store_ps(out + (i + c) * 4, _mm_cvtepi32_ps(__m128i(sum(w.high) * 256 + sum(w.low))));
      }
    });
  }

  void CombineRows(const float* const (&taps)[4], const float* k, uint8_t* dst, int64_t count,
                   Rows<const uint8_t> src) const {
    const Doubt* const end = EstimateRow(taps, k, dst, count);
    for (const Doubt* doubt = doubts_; doubt != end; ++doubt) {
      for (uint32_t samples = doubt->samples; samples != 0;) {
        const int pixel = std::countr_zero(samples) / 4;
        samples &= ~(0xF << 4 * pixel);
        const int64_t x = doubt->firstPixel + pixel;
        if (x >= columns_.count) break;  // it only fills up the last four
        const int64_t column = columns_.firstTap[x] - columns_.firstTap[0];
        StoreExactPixel(dst + x * 4, {src.first + column * 4, src.step}, columns_.WeightsOf(x), k);
      }
    }
  }

 private:
  // Of A and C in turns, and of B and D. 256 high + low is 2^22 times the weight.
  struct ColumnWeights {
    __m128i high[2], low[2];
  };
  // Four pixels, with a bit for each sample whose estimate is too near to a half.
  struct Doubt {
    int32_t firstPixel;
    uint32_t samples;
  };

  // Stores the rounded estimates and returns the end of the doubts. They are listed, because the CPU would guess a
  // branch for each of them wrong.
  [[gnu::noinline]] Doubt* EstimateRow(const float* const (&taps)[4], const float* k, uint8_t* dst,
                                       int64_t count) const {
    const int margin = Margin(k);
    const TapWeights tapWeights(k);
    WideFloatLanes<4 * kFloats> weights;  // their sums are 2^16 times the sample
    for (int tap = 0; tap < 4; ++tap) weights[tap] = AllFloats(static_cast<float>(tapWeights.of[tap] * 0x1p-6));
    const float* const rows[4] = {taps[0], taps[1], taps[2], taps[3]};
    Doubt* end = doubts_;
    WalkRow<16>(count, [&](int64_t i, auto block) {
      WideFloatLanes<16> sums;
      for (int v = 0; v < sums.kVectors; ++v) {
        const auto product = [&](int tap) {
          return *reinterpret_cast<const Floats*>(rows[tap] + i + v * kFloats) * weights[tap];
        };
        sums[v] = (product(0) + product(1)) + (product(2) + product(3));
      }
      IntLanes<16> whole = RoundInRange<Rounding::TowardZero, int32_t>(sums), clearance;
      for (int v = 0; v < 4; ++v) {
        // What lay within the margin of a half now has a fraction below twice the margin.
        const Ints moved = whole[v] + (0x8000 + margin);
        whole[v] = moved >> 16;
        clearance[v] = moved & (0x10000 - 2 * margin);
      }
      StoreSaturated(block.Out(dst + i), whole);
      uint8_t clear[16];
      StoreSaturated(clear, clearance);
      const uint32_t samples = _mm_movemask_epi8(_mm_cmpeq_epi8(LoadBytes(clear), _mm_setzero_si128()));
      *end = {static_cast<int32_t>(i >> 2), samples};
      end += samples != 0;
    });
    return end;
  }

  ResizeAxis columns_;
  ColumnWeights* weights_;
  Doubt* doubts_;  // of one row
};

// Halfway between two samples every gradient gives exact halves, and no estimate can decide them.
bool IsOftenHalfway(const ResizeAxis& axis) {
  int64_t halfway = 0;
  for (int64_t i = 0; i < axis.count; ++i) halfway += axis.WeightsOf(i)[0] == 1.5f;
  return halfway * 16 > axis.count;
}

}  // namespace

bool SuitsCubicEstimate(const ResizePlan& plan, std::span<const ResizePlane> planes) {
  return plan.format.sampleType == ResizeSampleType::U8 && plan.format.pixelType == PixelType::C4 &&
         (GetMxcsr() & kRoundingMask) == kRoundNearest && !IsOftenHalfway(plan.columns) && !IsOftenHalfway(plan.rows) &&
         !MayOverwriteSource(plan, planes);
}

Status ResizeCubicByEstimate(const ResizePlan& plan, std::span<const ResizePlane> planes, Scratch& scratch) {
  return ResizeInTwoPasses<EstimatingPass>(plan, planes, scratch);
}

}  // namespace vorlinde::LEVEL
