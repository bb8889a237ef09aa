// The passes that fixed filters are made of. Each makes one row of `count` samples, and a work row lies between two:
//
//   3 x 3 derivatives                   FixedColumnPass, then FixedRowPass
//   high-pass, sharpen, box, Gauss3x3   FixedColumnPass, then FixedFusedPass
//   5 x 5 derivatives                   FixedRowPass on five source rows, then FixedCombine
//   Laplace5x5, Gauss5x5                FixedProfilePass on five source rows, then FixedCombine
//
// A pass is named by its template, its taps and its types:
//
//   FixedColumnSum121_U8           FixedColumnPass<Sum121, uint8_t>
//   FixedColumnDiff_S8             FixedColumnPass<DiffNeg, int8_t>
//   FixedRowDiffToS16_C3           FixedRowPass<Diff, int32_t, int16_t>
//   FixedRowDiff_S16C1             FixedRowPass<Diff, int16_t, int16_t>
//   FixedRowSum14641_U8C1          FixedRowPass<Sum14641, uint8_t, int16_t>
//   FixedBox5x5RowPass_F32C1       FixedFusedPass<Box5x5, float, float>
//   FixedGauss5x5RowPass_S16C4     FixedProfilePass<Gauss5x5, int16_t>
//   FixedLaplace5x5Combine_U8      FixedCombine<Laplace5x5, int16_t, uint8_t>
//   FixedColumnDiff5_F32           FixedCombine<Diff5Neg, float, float>
//
// Some go by a second name: Sum3103 is Scharr, DiffRightLeft is DiffNeg, Slide is Update, 5x5Rows is 5x5RowPass, and
// _16ToS16 marks 16-bit work rows. FixedGauss3x3_U16C1 and the other filters of whole U16 images are FixedFilter_U16
// with their kind and layout.
//
// To a pass every layout is one run of samples. Along a row the taps lie `pitch` samples apart, 1, 3 or 4, and the row
// starts with the first tap. A C4x row is a C4 row that reaches its destination through FixedKeepFourth.
//
// `rowStep` is the destination's step in a pass that writes there, else the source's. Column passes find their rows by
// it; the others only prefetch the next row, so any value gives the same results.
//
// Passes check nothing. They read exactly the samples that have a weight, at any address, and none for a count of 0 or
// less. Results are limited to the range of their type. In passes that do not divide, sums wrap in the width of the
// work row. Those that divide need work rows that the pass before them can make, and for 32-bit sums a thread that
// rounds to nearest.
#pragma once

#ifndef CPU_LEVEL
#error "filters/fixed/passes.h belongs in *.kernels.cpp files"
#endif

#include <cstring>

#include "core/image.h"
#include "core/map_row.h"
#include "filters/fixed/taps.h"

namespace vorlinde::LEVEL::fixed {

// In windows of 3 x 3, every S16 sample counts with 32768 added. So the column sums carry that bias for each tap.
template <class Taps, class Src>
inline constexpr bool kBiased = Taps::kTaps == 3 && std::is_same_v<Src, int16_t>;

template <class Taps, class Src>
inline auto LoadSource(const Src* src) {
  if constexpr (kBiased<Taps, Src>) {
    return LoadBiased(src);
  } else {
    return LoadBlock<WorkOf<Src>>(src);
  }
}

// Walks a row in blocks of Work and prefetches as much of the image row `next`. Unrolling pays only in 16-bit lanes.
template <class Work, Fourth kFourth = Fourth::Computed, class Sample, class Body>
inline void Walk(int64_t count, const Sample* next, Body body) {
  WalkRow<kBlockOf<Work>, kFourth, sizeof(Work) == 2 && kFourth == Fourth::Computed>(count, [&](int64_t i, auto block) {
    Prefetch(next + i);
    body(i, block);
  });
}

// Source rows, `rowStep` bytes apart, to a work row: Sum111, Sum121, Scharr, SecondDiff, Sum11111, and DiffNeg for the
// column difference, bottom minus top. Floats are followed by zeros up to a multiple of four.
//
// Sum11111Update slides the sums in `dst` down by one row; `top` is the row that leaves. It adds no zeros.
template <class Taps, class Src>
[[gnu::flatten]] void FixedColumnPass(const Src* top, WorkOf<Src>* dst, int64_t count, int64_t rowStep) {
  using Work = WorkOf<Src>;
  constexpr bool kUpdates = std::is_same_v<Taps, Sum11111Update>;
  const Rows rows{top, rowStep};
  Walk<Work>(count, rows[Taps::kTaps], [=](int64_t i, auto block) {
    const auto tap = [=](int k) { return LoadSource<Taps>(block.In(rows[k] + i)); };
    if constexpr (kUpdates) {
      StoreBlock(block.Out(dst + i), Taps::Of(tap, LoadBlock<Work>(block.In(dst + i))));
    } else {
      StoreBlock(block.Out(dst + i), Taps::Of(tap));
    }
  });
  if constexpr (std::is_same_v<Work, float> && !kUpdates) {
    for (int64_t i = count; i > 0 && i % 4 != 0; ++i) Store(dst + i, 0.0f);
  }
}

// A work row to a destination row: Diff (left minus right), DiffNeg, Sum111, Sum121, Scharr, SecondDiff. The two
// differences of 16-bit rows saturate instead of wrapping, and Diff to U8 reads its row as unsigned.
//
// Or a source row of bytes or floats to a work row: Diff5 (left minus right), Sum14641, SecondDiff5.
template <class Taps, class Src, class Dst>
[[gnu::flatten]] void FixedRowPass(const Src* src, Dst* dst, int64_t count, int64_t pitch, int64_t rowStep) {
  using Work = std::conditional_t<Taps::kTaps == 5, WorkOf<Src>, Src>;
  const auto next = [=] {
    if constexpr (Taps::kTaps == 5) {
      return Rows{src, rowStep}[1];
    } else {
      return Rows{dst, rowStep}[1];
    }
  };
  Walk<Work>(count, next(), [=](int64_t i, auto block) {
    const auto tap = [=](int k) { return LoadBlock<Work>(block.In(src + k * pitch + i)); };
    if constexpr (std::is_same_v<Taps, Diff> && std::is_same_v<Dst, uint8_t>) {
      StoreBlock(block.Out(dst + i), PositiveDifference(tap(0), tap(2)));
    } else {
      StoreBlock(block.Out(dst + i), Taps::Of(tap));
    }
  });
}

// A work row of Filter::Column sums to a destination row: HighPass3x3, Sharpen3x3 and HighPass5x5, which also read the
// source samples under the destination's, and Gauss3x3, Box3x3 and Box5x5, for which `centre` may be null.
template <class Filter, class Src, class Dst>
[[gnu::flatten]] void FixedFusedPass(const Src* centre, const WorkOf<Src>* sums, Dst* dst, int64_t count, int64_t pitch,
                                     int64_t rowStep) {
  using Work = WorkOf<Src>;
  Walk<Work>(count, Rows{dst, rowStep}[1], [=](int64_t i, auto block) {
    auto results = Filter::Of([=](int k) { return LoadBlock<Work>(block.In(sums + k * pitch + i)); },
                              [=] { return LoadSource<Filter>(block.In(centre + i)); });
    if constexpr (kBiased<Filter, Src> && Filter::kGain == 1) results = WithoutBias(results);
    StoreBlock(block.Out(dst + i), results);
  });
}

// A source row to the work rows of its three profiles: Laplace5x5, Gauss5x5.
template <class Filter, class Src>
[[gnu::flatten]] void FixedProfilePass(const Src* src, WorkOf<Src>* outer, WorkOf<Src>* inner, WorkOf<Src>* middle,
                                       int64_t count, int64_t pitch, int64_t rowStep) {
  Walk<WorkOf<Src>>(count, Rows{src, rowStep}[1], [=](int64_t i, auto block) {
    const auto tap = [=](int k) { return LoadSource<Filter>(block.In(src + k * pitch + i)); };
    const auto profiles = Filter::ProfilesOf(tap(0) + tap(4), tap(1) + tap(3), tap(2));
    StoreBlock(block.Out(outer + i), profiles.outer);
    StoreBlock(block.Out(inner + i), profiles.inner);
    StoreBlock(block.Out(middle + i), profiles.middle);
  });
}

// The work rows of five source rows, from the top, to a destination row: Sum14641, SecondDiff5, Diff5Neg for the column
// difference, bottom minus top; Laplace5x5 and Gauss5x5, which take the outer, inner, middle, inner and outer profile.
// A row without a weight may be null.
template <class Taps, class Work, class Dst>
[[gnu::flatten]] void FixedCombine(const Work* const (&rows)[5], Dst* dst, int64_t count, int64_t rowStep) {
  // With a copy of the pointers, the loop need not fear that its stores change them.
  const Work* const own[] = {rows[0], rows[1], rows[2], rows[3], rows[4]};
  Walk<Work>(count, Rows{dst, rowStep}[1], [&](int64_t i, auto block) {
    StoreBlock(block.Out(dst + i), Taps::Of([&](int k) { return LoadBlock<Work>(block.In(own[k] + i)); }));
  });
}

// Copies a row of four-sample pixels to a destination that keeps its fourth samples. Those of U8 and S16 may be stored
// again with their own value, so end the count at the last third sample.
template <class Sample>
[[gnu::flatten]] void FixedKeepFourth(const Sample* results, Sample* dst, int64_t count, int64_t rowStep) {
  constexpr bool kRewrites = std::is_same_v<Sample, uint8_t> || std::is_same_v<Sample, int16_t>;
  constexpr Fourth kFourth = kRewrites ? Fourth::Rewritten : Fourth::Untouched;
  using Work = WorkOf<Sample>;
  Walk<Work, kFourth>(count, Rows{dst, rowStep}[1], [=](int64_t i, auto block) {
    std::memcpy(block.Out(dst + i), block.In(results + i), kBlockOf<Work> * sizeof(Sample));
  });
}

}  // namespace vorlinde::LEVEL::fixed
