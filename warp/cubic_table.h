// Lagrange's weights of four pixels in 1/16384, for each 1/512 of a pixel from the first of them to the last. An
// entry has them in the order in which the vectors pair the pixels: 0, 2, 1, 3.
#pragma once

#include <array>
#include <cstdint>

namespace vorlinde {

inline constexpr int kCubicTableBits = 9;
using WarpCubicWeights = std::array<std::array<int16_t, 4>, (3 << kCubicTableBits) + 1>;
extern const WarpCubicWeights WarpCubicWeightTable;

}  // namespace vorlinde
