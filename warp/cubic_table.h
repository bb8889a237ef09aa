// Lagrange's weights of four pixels in 1/16384, for each 1/512 of a pixel from the first of them to the last.
#pragma once

#include <array>
#include <cstdint>

namespace vorlinde {

inline constexpr int kCubicEntriesPerPixel = 512;
using WarpCubicWeights = std::array<std::array<int16_t, 4>, 3 * kCubicEntriesPerPixel + 1>;
extern const WarpCubicWeights WarpCubicWeightTable;

}  // namespace vorlinde
