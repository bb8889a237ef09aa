/*
 * Times bulk conversions of floats to bytes and to halves, and of 16-bit integers to floats, at
 * full HD size. `OnImages` takes its reference size from the first image, so the floats come first
 * even where they are the result: the second benchmark reads the second image and writes the
 * first.
 */
#include "benchmarks/support/benchmark.h"
#include "vector/convert.h"
#include "vector/half.h"

namespace vorlinde::bench {
namespace {

// One count covers the whole image, as its rows have no gaps: 1920 * 1080 * 4 = 8294400.
constexpr int32_t kSamples = kFullHd.width * kFullHd.height * 4;

// All ratios are to a copy of the floats.
const Benchmark kBenchmarks[] = {
    OnImages<float, uint8_t>("vector/floats to 8-bit, ties to even", 4,
                             [](auto& floats, auto& bytes) {
                               VecConvertToU8_F32(floats.data(), bytes.data(), kSamples, RoundingMode::NearestEven, -8);
                             }),
    OnImages<float, uint16_t>(
        "vector/16-bit integers to floats", 4,
        [](auto& floats, auto& integers) { VecConvertToF32_U16(integers.data(), floats.data(), kSamples); }),
    OnImages<float, uint16_t>("vector/floats to half the size", 4,
                              [](auto& floats, auto& halves) {
                                VecConvertToF16Kernel_F32(floats.data(), halves.data(), kSamples,
                                                          RoundingMode::NearestEven);
                              }),
};

}  // namespace
}  // namespace vorlinde::bench
