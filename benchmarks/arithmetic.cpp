/*
 * Times sums, products, squares and square roots on four-channel Full HD images, of floats or of
 * bytes. `OnImages` allocates a source and a destination of the sample type and binds them to the
 * operation, and the table supplies the operations. Those that work in place on a single image
 * ignore the source and start from whatever the previous run left in the destination.
 */
#include "pixel/arithmetic.h"

#include <memory>

#include "benchmarks/support/benchmark.h"
#include "pixel/arithmetic_u8.h"

namespace vorlinde::bench {
namespace {

// An operation on four-channel images, compared with a copy of one of them: run(source, destination).
template <class Sample, class Run>
Benchmark OnImages(const char* name, Run run) {
  // The size counts bytes, not samples: a float image weighs four times as much as a byte image of
  // the same dimensions. The 64-bit factor comes first, so the whole product is computed in 64
  // bits.
  return Benchmark(name, int64_t{kFullHd.width} * kFullHd.height * 4 * sizeof(Sample), [run] {
    auto src = std::make_shared<BenchImage<Sample>>(kFullHd, 4), dst = std::make_shared<BenchImage<Sample>>(kFullHd, 4);
    // The closure owns both images through its copies of the shared pointers; the operation just
    // borrows them.
    return [=] { run(*src, *dst); };
  });
}

using Bytes = BenchImage<uint8_t>;
using Floats = BenchImage<float>;

// A scaled sum of 8-bit images.
Benchmark AddScaled(const char* name, int32_t scaleFactor) {
  // The factor is a negative power of two, as the titles in the table show: 1 halves the sum, 2
  // quarters it and -1 doubles it. For 100 + 60 that means 80, 40 and 320 before any limit to the
  // byte range. `dst` is both the second summand and the result.
  return OnImages<uint8_t>(name, [scaleFactor](Bytes& src, Bytes& dst) {
    AddImageScaled_U8C4InPlace(src.data(), src.step(), dst.data(), dst.step(), kFullHd, scaleFactor);
  });
}

// One constant for each channel, all different, so the four channels cannot share a single factor.
constexpr uint8_t kByteConstants[4] = {255, 128, 64, 200};
// Shared by the additions and the multiplications. As a factor, the last value leaves the fourth
// channel as it is.
constexpr float kConstants[4] = {0.5f, 1.5f, 2, 1};

const Benchmark kBenchmarks[] = {
    OnImages<float>("arithmetic/add image",
                    [](Floats& src, Floats& dst) {
                      AddImage_F32C4InPlace(src.data(), src.step(), dst.data(), dst.step(), kFullHd);
                    }),
    OnImages<float>("arithmetic/add constant",
                    [](Floats& src, Floats& dst) {
                      // The constants are read through a pointer, so the array must have a value
                      // for each channel the operation uses.
                      AddConstant_F32C4x(src.data(), src.step(), kConstants, dst.data(), dst.step(), kFullHd);
                    }),
    OnImages<float>(
        "arithmetic/add constant in place",
        [](Floats&, Floats& dst) { AddConstant_F32C4xInPlace(kConstants, dst.data(), dst.step(), kFullHd); }),
    OnImages<float>("arithmetic/multiply by constant",
                    [](Floats& src, Floats& dst) {
                      MultiplyConstant_F32C4(src.data(), src.step(), kConstants, dst.data(), dst.step(), kFullHd);
                    }),
    OnImages<float>(
        "arithmetic/multiply by constant in place",
        [](Floats&, Floats& dst) { MultiplyConstant_F32C4InPlace(kConstants, dst.data(), dst.step(), kFullHd); }),
    OnImages<float>("arithmetic/square in place",
                    [](Floats&, Floats& dst) { Square_F32C4InPlace(dst.data(), dst.step(), kFullHd); }),
    OnImages<float>("arithmetic/square root in place",
                    [](Floats&, Floats& dst) { Sqrt_F32C4InPlace(dst.data(), dst.step(), kFullHd); }),
    AddScaled("arithmetic/add 8-bit images", 0),
    AddScaled("arithmetic/add 8-bit images, half", 1),
    AddScaled("arithmetic/add 8-bit images, quarter", 2),
    AddScaled("arithmetic/add 8-bit images, double", -1),
    OnImages<uint8_t>("arithmetic/normalised multiply",
                      [](Bytes& src, Bytes& dst) {
                        MultiplyConstantNormalized_U8C4(src.data(), src.step(), kByteConstants, dst.data(), dst.step(),
                                                        kFullHd);
                      }),
};

}  // namespace
}  // namespace vorlinde::bench
