/*
 * Computes the whole table at compile time from the two weight polynomials.
 */
#include "warp/cubic_table.h"

namespace vorlinde {

constexpr WarpCubicWeights WarpCubicWeightTable = [] {
  const auto rounded = [](double weight) { return static_cast<int16_t>(16384 * weight + (weight < 0 ? -0.5 : 0.5)); };
  const auto outer = [&](double t) { return rounded(-(t - 1) * (t - 2) * (t - 3) / 6); };
  const auto inner = [&](double t) { return rounded(t * (t - 2) * (t - 3) / 2); };
  WarpCubicWeights table{};
  for (unsigned i = 0; i < table.size(); ++i) {
    const double t = static_cast<double>(i) / (1 << kCubicTableBits);
    // At t = 1.5 this gives -1024, 9216, 9216, -1024, which add up to 16384.
    table[i] = {outer(t), inner(3 - t), inner(t), outer(3 - t)};
  }
  return table;
}();

}  // namespace vorlinde
