/*
 * Times the maximum filter on C4x pixels with square masks from 1 x 1 to 15 x 15, for bytes and
 * floats.
 */
#include "filters/min_max.h"

#include "benchmarks/support/benchmark.h"

namespace vorlinde::bench {
namespace {

template <class T, class Filter>
Benchmark WithSquare(const char* name, Filter filter, int side) {
  const auto run = [=](auto& src, auto& dst) {
    // Halving an odd side gives its centre: 15 / 2 = 7, with 7 pixels on either side, which is
    // also the border.
    filter(src.data(), src.step(), dst.data(), dst.step(), kFullHd, {side, side}, {side / 2, side / 2});
  };
  return OnImages<T>(name, 4, run, side / 2);
}

const Benchmark kBenchmarks[] = {
    WithSquare<uint8_t>("filters/maximum U8C4x, 1 x 1", MaxFilter_U8C4x, 1),
    WithSquare<uint8_t>("filters/maximum U8C4x, 3 x 3", MaxFilter_U8C4x, 3),
    WithSquare<uint8_t>("filters/maximum U8C4x, 15 x 15", MaxFilter_U8C4x, 15),
    WithSquare<float>("filters/maximum F32C4x, 3 x 3", MaxFilter_F32C4x, 3),
    WithSquare<float>("filters/maximum F32C4x, 15 x 15", MaxFilter_F32C4x, 15),
};

}  // namespace
}  // namespace vorlinde::bench
