/*
 * Times thresholds on floats and the conversions between floats and bytes. Every entry has a float
 * image first and a byte image second, which gives them a common reference; the thresholds leave
 * the byte image alone.
 */
#include "benchmarks/support/benchmark.h"
#include "pixel/range.h"
#include "pixel/threshold.h"

namespace vorlinde::bench {
namespace {

using Bytes = BenchImage<uint8_t>;
using Floats = BenchImage<float>;

// Passed both as limits and as replacements, so it clamps from below: 0.05 in the first channel
// becomes 0.1.
constexpr float kBounds[4] = {0.1f, 0.2f, 0.3f, 0.4f};

// All ratios are to a copy of the floats.
const Benchmark kBenchmarks[] = {
    OnImages<float, uint8_t>("pixel/threshold below in place", 4,
                             [](Floats& image, Bytes&) {
                               ThresholdBelowValue_F32C4InPlace(image.data(), image.step(), kFullHd, kBounds, kBounds);
                             }),
    OnImages<float, uint8_t>("pixel/threshold outside in place", 4,
                             [](Floats& image, Bytes&) {
                               // One-channel code covers four channels by taking 1920 * 4 = 7680
                               // samples per row, so all channels share the limits.
                               ThresholdOutsideValues_F32C1InPlace(
                                   image.data(), image.step(), {kFullHd.width * 4, kFullHd.height}, 0.2f, 0, 0.8f, 1);
                             }),
    OnImages<float, uint8_t>("pixel/8-bit to float", 4,
                             [](Floats& dst, Bytes& src) {
                               // Here the first image is the destination, so the lambda swaps the
                               // names.
                               ScaleToF32_U8C4(src.data(), src.step(), dst.data(), dst.step(), kFullHd, 0, 1);
                             }),
    OnImages<float, uint8_t>("pixel/float to 8-bit", 4,
                             [](Floats& src, Bytes& dst) {
                               ScaleToU8_F32C4(src.data(), src.step(), dst.data(), dst.step(), kFullHd, 0, 1);
                             }),
};

}  // namespace
}  // namespace vorlinde::bench
