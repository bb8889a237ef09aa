// Sums of rows, sample by sample: the first half of every area average. The loops are not inlined: inside a larger
// function they would run out of registers.
#pragma once

#ifndef CPU_LEVEL
#error "resize/area_sums.h belongs in *.kernels.cpp files"
#endif

#include <cstdint>

#include "core/image.h"

namespace vorlinde::LEVEL {

// Whether a row of sums starts with what is added, or holds something already.
enum class AreaSum { Start, Continue };

template <AreaSum kSum, int kRows, class Sample, class Sum>
[[gnu::noinline]] void AddOneOrTwoRows(const Sample* first, const Sample* second, int64_t samples, Sum* sums) {
  for (int64_t i = 0; i < samples; ++i) {
    Sum sum = (kSum == AreaSum::Start ? Sum{} : sums[i]) + Load(first + i);
    if (kRows == 2) sum += Load(second + i);
    sums[i] = sum;
  }
}

// Adds up the samples of `count` rows, from the top. rows[y] is a row's first sample.
template <AreaSum kSum, class SampleRows, class Sum>
inline void AddRowsToAreaSum(SampleRows rows, int64_t count, int64_t samples, Sum* sums) {
  if (count == 1) return AddOneOrTwoRows<kSum, 1>(rows[0], rows[0], samples, sums);
  if (count >= 2) AddOneOrTwoRows<kSum, 2>(rows[0], rows[1], samples, sums);
  int64_t y = 2;
  for (; y + 1 < count; y += 2) AddOneOrTwoRows<AreaSum::Continue, 2>(rows[y], rows[y + 1], samples, sums);
  if (y < count) AddOneOrTwoRows<AreaSum::Continue, 1>(rows[y], rows[y], samples, sums);
}

// Adds a share of one row. The share of every sample is rounded on its own.
template <AreaSum kSum, class Sample, class Sum>
[[gnu::noinline]] void AddShareOfRow(const Sample* row, double share, int64_t samples, Sum* sums) {
  for (int64_t i = 0; i < samples; ++i) {
    sums[i] = (kSum == AreaSum::Start ? Sum{} : sums[i]) + static_cast<Sum>(Load(row + i) * share);
  }
}

}  // namespace vorlinde::LEVEL
