// The value of a source between its pixels. A sampler has
//   Place(point, last, &cell)      finds the first pixel of its window, and returns the Weights; the same for any layout
//   Blend<kType>(window, weights, dst)    makes one pixel of them
// `last` is the source's last pixel. The window lies inside the source wherever the point does, and if it is NaN.
//
// Level 0 works in doubles. The other levels work in floats, or on 8-bit samples with 16-bit products.
#pragma once

#ifndef CPU_LEVEL
#error "warp/samplers.h belongs in *.kernels.cpp files"
#endif

#include "core/samples.h"
#include "warp/cubic_table.h"
#include "warp/walks.h"

namespace vorlinde::LEVEL {

struct Cell {
  uint32_t x, y;
};

// NaN gives 0.
inline Point LimitPoint(Point p, Point high) { return _mm_min_pd(_mm_max_pd(p, Point{}), high); }

// Truncates a point, limited to 0 ... high, to a cell, and returns that as a point.
inline Point TruncateToCell(Point p, Point high, Cell* cell) {
  const __m128i whole = _mm_cvttpd_epi32(LimitPoint(p, high));
  _mm_storel_epi64(reinterpret_cast<__m128i*>(cell), whole);
  return _mm_cvtepi32_pd(whole);
}

// ---- Doubles

// A point that misses a pixel by less than this has that pixel's cell, with a fraction just below 0.
inline constexpr double kNudge = 1e-7;

template <int kCount>
using DoubleLanes = Lanes<double, kCount>;

// An integer under the exponent of 2^52 is the double 2^52 + that integer: differences need no conversion.
template <class Sample>
inline constexpr double kBias = std::is_integral_v<Sample> ? 0x1p52 : 0;

// Samples plus kBias.
template <int kCount, class Sample>
inline DoubleLanes<kCount> LoadAsBiasedDoubles(const Sample* src) {
  DoubleLanes<kCount> lanes;
  if constexpr (std::is_integral_v<Sample>) {
    const __m128i ints = __m128i(LoadAsInts<kCount>(src)[0]), exponent = _mm_set1_epi32(0x43300000);
    lanes[0] = _mm_castsi128_pd(_mm_unpacklo_epi32(ints, exponent));
    if constexpr (kCount > 2) lanes[1] = _mm_castsi128_pd(_mm_unpackhi_epi32(ints, exponent));
  } else {
    lanes[0] = _mm_cvtps_pd(LoadAsFloats<(kCount > 2 ? 2 : kCount)>(src)[0]);
    if constexpr (kCount > 2) lanes[1] = _mm_cvtps_pd(LoadAsFloats<kCount - 2>(src + 2)[0]);
  }
  return lanes;
}

// To the nearest floats, or to integers: limited to their range and truncated. NaN becomes 0 there.
template <int kCount, class Sample>
inline void StoreDoubles(Sample* dst, const DoubleLanes<kCount>& lanes) {
  const auto narrow = [&](int i) {
    if constexpr (std::is_integral_v<Sample>) {
      return _mm_cvttpd_epi32(_mm_min_pd(_mm_set1_pd(std::numeric_limits<Sample>::max()), lanes[i]));
    } else {
      return _mm_castps_si128(_mm_cvtpd_ps(lanes[i]));
    }
  };
  __m128i all = narrow(0);
  if constexpr (kCount > 2) all = _mm_unpacklo_epi64(all, narrow(1));
  if constexpr (std::is_integral_v<Sample>) {
    StoreSaturated(dst, IntLanes<kCount>{Ints(all)});
  } else {
    StoreFirstBytes<4 * kCount>(dst, all);
  }
}

struct DoubleLinear {
  using Weights = Point;  // of the right column and the lower row

  static Weights Place(Point p, Point last, Cell* cell) {
    const Point fraction = p - TruncateToCell(p + kNudge, last - 1, cell);
    return Point(Select(__m128i(_mm_cmpge_pd(p + kNudge, last)), __m128i(Point{1, 1}), __m128i(fraction)));
  }

  template <PixelType kType, class Sample>
  static void Blend(Rows<const Sample> window, const Weights& fraction, Sample* dst) {
    constexpr int kCount = ChannelsOf(kType);
    const auto alongRow = [&](int y) {
      auto left = LoadAsBiasedDoubles<kCount>(window[y]);
      const auto right = LoadAsBiasedDoubles<kCount>(window[y] + SamplesOf(kType));
      for (int i = 0; i < left.kVectors; ++i) left[i] = (left[i] - kBias<Sample>)+(right[i] - left[i]) * fraction[0];
      return left;
    };
    const auto top = alongRow(0), bottom = alongRow(1);
    DoubleLanes<kCount> result;
    for (int i = 0; i < result.kVectors; ++i) {
      const auto change = (bottom[i] - top[i]) * fraction[1];
      result[i] = (sizeof(Sample) == 1 ? change + 0.5 : change) + top[i];  // 16-bit samples are truncated
    }
    StoreDoubles(dst, result);
  }
};

// Lagrange's polynomial through four pixels. At the source's border the window stays inside, off the point's centre.
// The weighted rows are added from kFirstRow on, and round.
template <int kFirstRow>
struct DoubleCubic {
  struct Weights {
    Point taps[4];  // of a column and a row each
  };

  static Weights Place(Point p, Point last, Cell* cell) {
    // The fraction and its square are floats.
    const __m128 fraction = _mm_cvtpd_ps((p - 1) - TruncateToCell((p + kNudge) - 1, last - 3, cell));
    const Point t = _mm_cvtps_pd(fraction), square = _mm_cvtps_pd(fraction * fraction);
    return {{((t * (-1.0 / 6)) * t - 1.0 / 3) * t + t * (t * 0.5),  //
             ((t * (t * (t * 0.5)) + 1) - square) - t * 0.5,        //
             (((t * -0.5) * t) * t + t * (t * 0.5)) + t,            //
             (t * (t * (1.0 / 6))) * t - t * (1.0 / 6)}};
  }

  template <PixelType kType, class Sample>
  static void Blend(Rows<const Sample> window, const Weights& weights, Sample* dst) {
    constexpr int kCount = ChannelsOf(kType);
    DoubleLanes<kCount> total{};
#pragma GCC unroll 4
    for (int turn = 0; turn < 4; ++turn) {
      const int y = (kFirstRow + turn) % 4;
      DoubleLanes<kCount> pixels[4];
      for (int x = 0; x < 4; ++x) pixels[x] = LoadAsBiasedDoubles<kCount>(window[y] + x * SamplesOf(kType));
      for (int i = 0; i < total.kVectors; ++i) {
        const auto tap = [&](int x) { return (pixels[x][i] - kBias<Sample>)*weights.taps[x][0]; };
        const auto row = (tap(0) + tap(1) + tap(2) + tap(3)) * weights.taps[y][1];
        total[i] = turn == 0 ? row : total[i] + row;
      }
    }
    if constexpr (std::is_integral_v<Sample>) {
      for (auto& v : total.vectors) v += 0.5;
    }
    StoreDoubles(dst, total);
  }
};

// ---- Floats

template <PixelType kType, class Sample>
inline __m128 LoadPixel(Rows<const Sample> window, int x, int y) {
  return LoadAsFloats<ChannelsOf(kType)>(window[y] + x * SamplesOf(kType))[0];
}

template <PixelType kType, class Sample>
inline void StorePixel(Sample* dst, __m128 pixel) {
  StoreRounded<Rounding::NearestEven>(dst, FloatLanes<ChannelsOf(kType)>{pixel});
}

struct FloatLinear {
  using Weights = __m128;  // of the right column and the lower row

  static Weights Place(Point p, Point last, Cell* cell) { return _mm_cvtpd_ps(p - TruncateToCell(p, last - 1, cell)); }

  template <PixelType kType, class Sample>
  static void Blend(Rows<const Sample> window, const Weights& fraction, Sample* dst) {
    const auto between = [](__m128 a, __m128 b, float part) { return (b - a) * part + a; };
    const auto alongRow = [&](int y) {
      return between(LoadPixel<kType>(window, 0, y), LoadPixel<kType>(window, 1, y), fraction[0]);
    };
    StorePixel<kType>(dst, between(alongRow(0), alongRow(1), fraction[1]));
  }
};

struct FloatCubic {
  struct Weights {
    __m128 columns, rows;
  };

  static Weights Place(Point p, Point last, Cell* cell) {
    const __m128 fractions = _mm_cvtpd_ps(p - TruncateToCell(p - 1, last - 3, cell)) - 1;
    const auto lagrange = [](float t) {
      constexpr __m128 kCubic{-1.0f / 6, 0.5f, -0.5f, 1.0f / 6}, kSquare{0.5f, -1, 0.5f, 0};
      constexpr __m128 kLinear{-1.0f / 3, -0.5f, 1, -1.0f / 6}, kConstant{0, 1, 0, 0};
      return (t * (t * t) * kCubic + t * t * kSquare) + (t * kLinear + kConstant);
    };
    return {lagrange(fractions[0]), lagrange(fractions[1])};
  }

  template <PixelType kType, class Sample>
  static void Blend(Rows<const Sample> window, const Weights& weights, Sample* dst) {
    const auto row = [&](int y) {
      const auto tap = [&](int x) { return LoadPixel<kType>(window, x, y) * weights.columns[x]; };
      return ((tap(0) + tap(1)) + (tap(2) + tap(3))) * weights.rows[y];
    };
    StorePixel<kType>(dst, (row(0) + row(2)) + (row(1) + row(3)));
  }
};

// ---- Fixed point: weights count 1/16384 and come in pairs, the sum of a row is cut to 1/64, the total is rounded.

// A pixel and the next one as 16-bit pairs, one for each channel.
template <PixelType kType>
inline __m128i LoadNeighbours(const uint8_t* left) {
  if constexpr (kType == PixelType::C1) {
    return __m128i(LoadAsShorts<2>(left)[0]);
  } else if constexpr (kType == PixelType::C4 && CPU_LEVEL >= 2) {
    return _mm_shuffle_epi8(LoadFirstBytes<8>(left),
                            _mm_setr_epi8(0, -1, 4, -1, 1, -1, 5, -1, 2, -1, 6, -1, 3, -1, 7, -1));
  } else {
    constexpr int kCount = ChannelsOf(kType);
    const __m128i pairs =
        _mm_unpacklo_epi8(LoadFirstBytes<kCount>(left), LoadFirstBytes<kCount>(left + SamplesOf(kType)));
    return WidenHalf<uint8_t>(pairs, false);
  }
}

// The sums of two rows, shifted right by 8, as 16-bit pairs.
inline __m128i PairRows(Ints upper, Ints lower) {
  if constexpr (CPU_LEVEL >= 3) {
    return _mm_blend_epi16(__m128i(upper >> 8), __m128i(lower << 8), 0xAA);
  } else {
    return __m128i(((upper >> 8) & 0xFFFF) | ((lower << 8) & ~0xFFFF));
  }
}

// `columns` and `rows` hold kPairs pairs of weights, each in all lanes.
template <PixelType kType, int kPairs>
inline void BlendFixed(Rows<const uint8_t> window, const __m128i (&columns)[kPairs], const __m128i (&rows)[kPairs],
                       uint8_t* dst) {
  const auto alongRow = [&](int y) {
    Ints sum{};
    for (int i = 0; i < kPairs; ++i) {
      sum += Ints(_mm_madd_epi16(LoadNeighbours<kType>(window[y] + 2 * i * SamplesOf(kType)), columns[i]));
    }
    return sum;
  };
  Ints total = Ints{} + (1 << 19);
  for (int i = 0; i < kPairs; ++i)
    total += Ints(_mm_madd_epi16(PairRows(alongRow(2 * i), alongRow(2 * i + 1)), rows[i]));
  StoreSaturated(dst, IntLanes<ChannelsOf(kType)>{total >> 20});
}

struct FixedLinear {
  using Weights = __m128i;  // a pair for the columns, a pair for the rows

  static Weights Place(Point p, Point last, Cell* cell) {
    const Ints second = Ints(_mm_cvtpd_epi32(LimitPoint(p - TruncateToCell(p, last - 1, cell), Point{1, 1}) * 16384));
    return __m128i((second << 16) + (16384 - second));
  }

  template <PixelType kType>
  static void Blend(Rows<const uint8_t> window, const Weights& pairs, uint8_t* dst) {
    BlendFixed<kType>(window, {_mm_shuffle_epi32(pairs, 0)}, {_mm_shuffle_epi32(pairs, 0x55)}, dst);
  }
};

struct FixedCubic {
  using Weights = Cell;  // entries of the table

  static Weights Place(Point p, Point last, Cell* cell) {
    Cell entries;
    const Point distance = LimitPoint(p - TruncateToCell(p - 1, last - 3, cell), Point{3, 3});
    _mm_storel_epi64(reinterpret_cast<__m128i*>(&entries), _mm_cvtpd_epi32(distance * kCubicEntriesPerPixel));
    return entries;
  }

  template <PixelType kType>
  static void Blend(Rows<const uint8_t> window, const Weights& entries, uint8_t* dst) {
    const __m128i x = LoadFirstBytes<8>(&WarpCubicWeightTable[entries.x]);
    const __m128i y = LoadFirstBytes<8>(&WarpCubicWeightTable[entries.y]);
    BlendFixed<kType>(window, {_mm_shuffle_epi32(x, 0), _mm_shuffle_epi32(x, 0x55)},
                      {_mm_shuffle_epi32(y, 0), _mm_shuffle_epi32(y, 0x55)}, dst);
  }
};

}  // namespace vorlinde::LEVEL
