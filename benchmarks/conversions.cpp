/*
 * Times thresholds and conversions between floats and smaller sample types. `OnPixels` allocates a
 * byte image and a float image with the same number of samples and always passes them in that
 * order, so the lambdas name them by their role: the byte image is the source in some and the
 * destination in others. Some operations go row by row with steps, others treat an image as one
 * long run.
 */
#include <memory>

#include "benchmarks/support/benchmark.h"
#include "pixel/range.h"
#include "pixel/threshold.h"
#include "vector/convert.h"
#include "vector/half.h"

namespace vorlinde::bench {
namespace {

using Bytes = BenchImage<uint8_t>;
using Floats = BenchImage<float>;
// The reference is the float image in each case, also where the operation handles half of its
// samples.
constexpr int64_t kFloatBytes = int64_t{kFullHd.width} * kFullHd.height * 4 * sizeof(float);

// run(bytes, floats) on four-sample images, against memcpy of the float image.
template <class Run>
Benchmark OnPixels(const char* name, Run run) {
  return Benchmark(name, kFloatBytes, [run] {
    auto bytes = std::make_shared<Bytes>(kFullHd, 4);
    auto floats = std::make_shared<Floats>(kFullHd, 4);
    return [=] { run(*bytes, *floats); };
  });
}

// The length of the whole image as a single run, for functions that take a count instead of steps.
constexpr int32_t kSamples = kFullHd.width * kFullHd.height * 4;
// Passed both as thresholds and as replacement values, which makes the operation a lower limit:
// 0.05 in the first channel becomes 0.1. A second run finds nothing left to change.
constexpr float kBounds[4] = {0.1f, 0.2f, 0.3f, 0.4f};

const Benchmark kBenchmarks[] = {
    OnPixels("conversions/threshold below in place",
             [](Bytes&, Floats& image) {
               ThresholdBelowValue_F32C4InPlace(image.data(), image.step(), kFullHd, kBounds, kBounds);
             }),
    OnPixels("conversions/threshold outside in place",
             [](Bytes&, Floats& image) {
               // The image is passed as one channel at four times the width, which covers the same
               // samples with one pair of limits for all channels.
               ThresholdOutsideValues_F32C1InPlace(image.data(), image.step(), {kFullHd.width * 4, kFullHd.height},
                                                   0.2f, 0, 0.8f, 1);
             }),
    OnPixels("conversions/8-bit to float",
             [](Bytes& src, Floats& dst) {
               ScaleToF32_U8C4(src.data(), src.step(), dst.data(), dst.step(), kFullHd, 0, 1);
             }),
    OnPixels("conversions/float to 8-bit",
             [](Bytes& dst, Floats& src) {
               ScaleToU8_F32C4(src.data(), src.step(), dst.data(), dst.step(), kFullHd, 0, 1);
             }),
    OnPixels("conversions/run of floats to 8-bit, ties to even",
             [](Bytes& dst, Floats& src) {
               VecConvertToU8_F32(src.data(), dst.data(), kSamples, RoundingMode::NearestEven, -8);
             }),
    // The byte image holds half as many 16-bit samples.
    OnPixels("conversions/run of 16-bit integers to floats",
             [](Bytes& src, Floats& dst) {
               // `kSamples` bytes hold `kSamples / 2` 16-bit values, so the first half of the
               // float image is written.
               VecConvertToF32_U16(reinterpret_cast<uint16_t*>(src.data()), dst.data(), kSamples / 2);
             }),
    OnPixels("conversions/run of floats to half the size",
             [](Bytes& dst, Floats& src) {
               // The 16-bit results of half the floats fill the byte image exactly.
               auto* halves = reinterpret_cast<uint16_t*>(dst.data());
               VecConvertToF16Kernel_F32(src.data(), halves, kSamples / 2, RoundingMode::NearestEven);
             }),
};

}  // namespace
}  // namespace vorlinde::bench
