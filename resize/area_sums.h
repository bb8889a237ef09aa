// The arithmetic of all area averages: sums of samples and of shares of samples, the order in which the columns of an
// area are added, and the mean of a sum.
#pragma once

#ifndef CPU_LEVEL
#error "resize/area_sums.h belongs in *.kernels.cpp files"
#endif

#include <algorithm>
#include <cstdint>
#include <type_traits>

#include "core/image.h"
#include "core/samples.h"
#include "resize/area_plan.h"

namespace vorlinde::LEVEL {

// The rows of a source from one column on. Rows outside it repeat its edge.
template <class Sample>
struct AreaSourceRows {
  AreaSourceRows(const AreaPlan& plan, const ResizePlane& plane, int64_t column)
      : rows{static_cast<const Sample*>(plane.src) + column * SamplesOf(plan.format.pixelType), plane.srcStep},
        last(plan.rows.srcLength - 1) {}
  const Sample* operator[](int64_t y) const { return rows[std::clamp<int64_t>(y, 0, last)]; }

  Rows<const Sample> rows;
  int64_t last;
};

// kCount sums side by side (1, 4 or 16), floats or doubles. They start from +0.
template <class Sum, int kCount>
struct AreaSums {
  using Doubles = DoubleLanes<kCount>;

  Lanes<Sum, kCount> lanes = {};

  template <class Sample>
  static AreaSums Of(const Sample* samples) {
    if constexpr (std::is_same_v<Sum, float>) {
      return {LoadAsFloats<kCount>(samples)};
    } else {
      return {LoadAsDoubles<kCount>(samples)};
    }
  }

  // The product is a double, which is rounded once.
  template <class Sample>
  static AreaSums ShareOf(const Sample* samples, double share) {
    return {Narrowed<Sum>(Times(LoadAsDoubles<kCount>(samples), share))};
  }

  AreaSums operator+(AreaSums other) const {
    for (int i = 0; i < lanes.kVectors; ++i) other.lanes[i] = lanes[i] + other.lanes[i];
    return other;
  }
  void operator+=(const AreaSums& other) { *this = *this + other; }

  void Store(Sum* sums) const {
    for (int i = 0; i < lanes.kVectors; ++i) {
      StoreFirstBytes<kCount * sizeof(Sum)>(sums + i * lanes.kPerVector, __m128i(lanes[i]));
    }
  }

  // Stores the first kStored sums times `scale`. Of integers, halves go away from zero.
  template <int kStored, class Sample>
  void StoreMeans(Sample* dst, double scale) const {
    static_assert(kCount <= 4);
    Doubles means = Times(ToDoubles(lanes), scale);
    if constexpr (std::is_same_v<Sample, float>) {
      StoreFirstBytes<4 * kStored>(dst, __m128i(Narrowed<float>(means)[0]));
    } else {
      const auto rounded = [](__m128d mean) {
        const __m128d sign = _mm_and_pd(mean, _mm_set1_pd(std::is_signed_v<Sample> ? -0.0 : 0.0));
        return _mm_cvttpd_epi32(mean + _mm_or_pd(sign, _mm_set1_pd(0.5)));
      };
      const __m128i ints = kCount == 1 ? rounded(means[0]) : _mm_unpacklo_epi64(rounded(means[0]), rounded(means[1]));
      StoreSaturated(dst, IntLanes<kStored>{Ints(ints)});
    }
  }

 private:
  template <class Lane>
  static Lanes<Lane, kCount> Narrowed(const Doubles& doubles) {
    if constexpr (std::is_same_v<Lane, double>) {
      return doubles;
    } else if constexpr (kCount == 1) {
      return {_mm_cvtpd_ps(doubles[0])};
    } else {
      FloatLanes<kCount> floats;
      for (int i = 0; i < floats.kVectors; ++i) {
        floats[i] = _mm_movelh_ps(_mm_cvtpd_ps(doubles[2 * i]), _mm_cvtpd_ps(doubles[2 * i + 1]));
      }
      return floats;
    }
  }

  static Doubles Times(Doubles doubles, double factor) {
    for (auto& vector : doubles.vectors) vector *= factor;
    return doubles;
  }
};

// Adds up the columns of an area from left to right; column(x) points to the sums of column x, and x never goes back.
//
// With `partialSums`, a run of whole columns is added in groups of eight, from its first place that is a multiple of 4
// and for as long as the groups are full. Each place in a group has a partial sum; the first of them goes on from what
// came before, and the total of all goes on with the columns that are left.
template <class Sums, class Column>
[[gnu::always_inline]] inline Sums AddColumns(const AreaSpan& span, bool partialSums, Column&& column) {
  int64_t x = span.begin;
  const int64_t end = x + span.whole;
  Sums sum = span.before > 0 ? Sums::ShareOf(column(x - 1), span.before) : Sums{};
  if (const int64_t groups = x + (-span.place & 3); partialSums && groups + 8 <= end) {
    for (; x < groups; ++x) sum += Sums::Of(column(x));
    Sums partial[8] = {sum};
    for (; x + 8 <= end; x += 8) {
      for (int i = 0; i < 8; ++i) partial[i] += Sums::Of(column(x + i));
    }
    const auto four = [&](int i) { return (partial[i] + partial[i + 4]) + (partial[i + 2] + partial[i + 6]); };
    sum = four(0) + four(1);
  }
  for (; x < end; ++x) sum += Sums::Of(column(x));
  if (span.behind > 0) sum += Sums::ShareOf(column(end), span.behind);
  return sum;
}

}  // namespace vorlinde::LEVEL
