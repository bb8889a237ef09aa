// The value of a source between its pixels. A sampler has
//   Place(point, last, &cell)            finds the first pixel of its window and returns the Weights, for any layout
//   Blend<kType>(window, weights, dst)   makes one pixel of them
// `last` is the source's last pixel. The window lies inside the source for any point, NaN included.
//
// Level 0 works in doubles. The other levels work in floats, or on 8-bit samples with 16-bit products.
#pragma once

#ifndef CPU_LEVEL
#error "warp/samplers.h belongs in *.kernels.cpp files"
#endif

#include <array>
#include <limits>
#include <type_traits>

#include "core/samples.h"
#include "warp/cubic_table.h"
#include "warp/walks.h"

namespace vorlinde::LEVEL {

struct Cell {
  uint32_t x, y;
};

// NaN gives 0.
inline Point LimitPoint(Point p, Point high) { return _mm_min_pd(_mm_max_pd(p, Point{}), high); }

// Truncates a point inside the source to a cell, and returns that as a point.
inline Point TruncateToCell(Point p, Cell* cell) {
  const __m128i whole = _mm_cvttpd_epi32(p);
  StoreFirstBytes<sizeof(Cell)>(cell, whole);
  return _mm_cvtepi32_pd(whole);
}

// ---- Doubles

// A point that misses a pixel by less than this has that pixel's cell, with a fraction just below 0.
inline constexpr double kNudge = 1e-7;

// kPixels neighbours of a row, as doubles.
template <PixelType kType, int kPixels, class Sample>
inline auto LoadNeighbours(const Sample* src) {
  constexpr int kCount = ChannelsOf(kType);
  std::array<DoubleLanes<kCount>, kPixels> pixels;
  for (int x = 0; x < kPixels; ++x) {
    if constexpr (std::is_integral_v<Sample> && kType == PixelType::C4) {
      pixels[x] = ToDoubles(IntLanes<4>{LoadAsInts<4 * kPixels>(src)[x]});  // all are loaded and widened together
    } else {
      pixels[x] = LoadAsDoubles<kCount>(src + x * SamplesOf(kType));
    }
  }
  return pixels;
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
    const Point fraction = p - TruncateToCell(LimitPoint(p + kNudge, last - 1), cell);
    return Point(Select(__m128i(_mm_cmpge_pd(p + kNudge, last)), __m128i(Point{1, 1}), __m128i(fraction)));
  }

  template <PixelType kType, class Sample>
  static void Blend(Rows<const Sample> window, const Weights& fraction, Sample* dst) {
    constexpr int kCount = ChannelsOf(kType);
    const auto alongRow = [&](int y) {
      auto [left, right] = LoadNeighbours<kType, 2>(window[y]);
      for (int i = 0; i < left.kVectors; ++i) left[i] += (right[i] - left[i]) * fraction[0];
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
// The weighted rows are added in turn from kFirstRow on: 3 gives 3, 0, 1, 2.
template <int kFirstRow>
struct DoubleCubic {
  struct Weights {
    Point taps[4];  // of a column and a row each
  };

  static Weights Place(Point p, Point last, Cell* cell) {
    // The fraction and its square are floats.
    const __m128 fraction = _mm_cvtpd_ps((p - 1) - TruncateToCell(LimitPoint((p + kNudge) - 1, last - 3), cell));
    const Point t = _mm_cvtps_pd(fraction), square = _mm_cvtps_pd(fraction * fraction);
    return {{((t * (-1.0 / 6)) * t - 1.0 / 3) * t + t * (t * 0.5),  //
             ((t * (t * (t * 0.5)) + 1) - square) - t * 0.5,        //
             (((t * -0.5) * t) * t + t * (t * 0.5)) + t,            //
             (t * (t * (1.0 / 6))) * t - t * (1.0 / 6)}};
  }

  template <PixelType kType, class Sample>
  static void Blend(Rows<const Sample> window, const Weights& weights, Sample* dst) {
    constexpr int kCount = ChannelsOf(kType);
    DoubleLanes<kCount> total;
    for (auto& v : total.vectors) v = -Point{};  // changes no sum, not even a zero's sign

#pragma GCC unroll 1  // unrolled, this would load all 64 samples first, and spill them
    for (int turn = 0; turn < 4; ++turn) {
      const int y = (kFirstRow + turn) % 4;
      const auto pixels = LoadNeighbours<kType, 4>(window[y]);
      for (int i = 0; i < total.kVectors; ++i) {
        const auto tap = [&](int x) { return pixels[x][i] * weights.taps[x][0]; };
        total[i] += (tap(0) + tap(1) + tap(2) + tap(3)) * weights.taps[y][1];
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

  static Weights Place(Point p, Point last, Cell* cell) {
    return _mm_cvtpd_ps(p - TruncateToCell(LimitPoint(p, last - 1), cell));
  }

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
    p = RoundToFloats(p);
    const __m128 fractions = _mm_cvtpd_ps(p - TruncateToCell(LimitPoint(p - 1, last - 3), cell)) - 1;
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

// ---- Fixed point: weights count 1/16384, the sum of a row is cut to 1/64, the total is rounded.
// A point is first limited to the source, which keeps its weights and table entries in range.

// Truncates `corner` to a cell, and returns the rounded distances of `p` from it in units of 2^-kBits.
template <int kBits>
inline __m128i FixedFromCell(Point p, Point corner, Cell* cell) {
  const __m128i whole = _mm_cvttpd_epi32(corner);
  StoreFirstBytes<sizeof(Cell)>(cell, whole);
  const Point units = p + 0x1p52 / (1 << kBits);  // its last bit counts one unit
  return _mm_sub_epi32(_mm_shuffle_epi32(__m128i(units), 0x08), _mm_slli_epi32(whole, kBits));
}

// A pixel and the next one in four bytes each. Bytes beyond their channels mean nothing.
template <PixelType kType>
inline __m128i LoadTwoPixels(const uint8_t* src) {
  if constexpr (kType == PixelType::C1) {
    return _mm_cvtsi64_si128(Load(reinterpret_cast<const uint16_t*>(src)) * int64_t{0x1000001});
  } else if constexpr (kType == PixelType::C4) {
    return LoadFirstBytes<8>(src);
  } else {
    return _mm_unpacklo_epi32(LoadFirstBytes<3>(src), LoadFirstBytes<3>(src + SamplesOf(kType)));
  }
}

// For each channel a pair of 16-bit values: `left` has the pixels at `a` and `b`, `right` their neighbours.
struct PixelPairs {
  Shorts left, right;
};

template <PixelType kType>
inline PixelPairs LoadPixelPairs(const uint8_t* a, const uint8_t* b) {
  const __m128i bytes = _mm_unpacklo_epi8(LoadTwoPixels<kType>(a), LoadTwoPixels<kType>(b));
  return {Shorts(WidenHalf<uint8_t>(bytes, false)), Shorts(WidenHalf<uint8_t>(bytes, true))};
}

// The sum of each pair, weighted by pair number kPair of `weights`.
template <int kPair>
inline Ints WeighPairs(Shorts pairs, __m128i weights) {
  return Ints(_mm_madd_epi16(__m128i(pairs), _mm_shuffle_epi32(weights, 0x55 * kPair)));
}

template <PixelType kType>
inline void StoreFixed(uint8_t* dst, Ints total) {
  StoreSaturated(dst, IntLanes<ChannelsOf(kType)>{(total + (1 << 19)) >> 20});
}

// A row's sum (left * (16384 - w) + right * w) >> 8 is 64 left + ((128 (left - right) * -2w) >> 16), which 16-bit lanes
// hold: both rows fit into one vector.
struct FixedLinear {
  using Weights = __m128i;  // -2w of the columns, twice; 16384 - w and w of the rows

  static Weights Place(Point p, Point last, Cell* cell) {
    p = LimitPoint(p, last);
    const __m128i w = FixedFromCell<14>(p, _mm_min_pd(p, last - 1), cell);
    return __m128i(Shorts(_mm_shufflelo_epi16(w, 0xA0)) * Shorts{-2, -2, -1, 1} + Shorts{0, 0, 16384, 0});
  }

  template <PixelType kType>
  static void Blend(Rows<const uint8_t> window, const Weights& weights, uint8_t* dst) {
    const auto [left, right] = LoadPixelPairs<kType>(window[0], window[1]);
    const __m128i change = _mm_mulhi_epi16(__m128i((left - right) * 128), _mm_shuffle_epi32(weights, 0));
    StoreFixed<kType>(dst, WeighPairs<1>(left * 64 + Shorts(change), weights));
  }
};

struct FixedCubic {
  using Weights = Cell;  // entries of the table

  static Weights Place(Point p, Point last, Cell* cell) {
    p = LimitPoint(RoundToFloats(p), last);
    Cell entries;
    StoreFirstBytes<sizeof entries>(&entries, FixedFromCell<kCubicTableBits>(p, LimitPoint(p - 1, last - 3), cell));
    return entries;
  }

  template <PixelType kType>
  static void Blend(Rows<const uint8_t> window, const Weights& entries, uint8_t* dst) {
    const __m128i columns = LoadFirstBytes<8>(&WarpCubicWeightTable[entries.x]);
    const __m128i rows = LoadFirstBytes<8>(&WarpCubicWeightTable[entries.y]);
    const auto alongRow = [&](int y) {
      const auto [even, odd] = LoadPixelPairs<kType>(window[y], window[y] + 2 * SamplesOf(kType));
      return __m128i((WeighPairs<0>(even, columns) + WeighPairs<1>(odd, columns)) >> 8);
    };
    const __m128i upper = _mm_packs_epi32(alongRow(0), alongRow(1)), lower = _mm_packs_epi32(alongRow(2), alongRow(3));
    StoreFixed<kType>(dst, WeighPairs<0>(Shorts(_mm_unpacklo_epi16(upper, lower)), rows) +
                               WeighPairs<1>(Shorts(_mm_unpackhi_epi16(upper, lower)), rows));
  }
};

}  // namespace vorlinde::LEVEL
