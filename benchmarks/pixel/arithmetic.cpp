/*
 * Times arithmetic on whole images: sums, products, squares and square roots on floats, and scaled
 * sums and a normalised product on bytes. Several operations come both with a separate destination
 * and in place, where one image is read and written instead of two, so that the pairs can be
 * compared.
 */
#include "pixel/arithmetic.h"

#include "benchmarks/support/benchmark.h"
#include "pixel/arithmetic_u8.h"

namespace vorlinde::bench {
namespace {

using Bytes = BenchImage<uint8_t>;
using Floats = BenchImage<float>;

// A scaled sum of 8-bit images.
Benchmark AddScaled(const char* name, int32_t scaleFactor) {
  return OnImages<uint8_t>(name, 4, [scaleFactor](Bytes& src, Bytes& dst) {
    // The factor is a power of two to divide by, as the names in the table show: 100 + 60 = 160
    // gives 80 with 1 and 40 with 2. With -1 it is doubled to 320, more than 8 bits can hold.
    AddImageScaled_U8C4InPlace(src.data(), src.step(), dst.data(), dst.step(), kFullHd, scaleFactor);
  });
}

// One constant per channel. In a normalised product 255 stands for 1, so the first channel keeps
// its values and 128 is about a half.
constexpr uint8_t kByteConstants[4] = {255, 128, 64, 200};
// Shared by the additions and the multiplications. As a factor, the 1 leaves the fourth channel
// unchanged; as a summand it does not.
constexpr float kConstants[4] = {0.5f, 1.5f, 2, 1};

const Benchmark kBenchmarks[] = {
    OnImages<float>("pixel/add image", 4,
                    [](Floats& src, Floats& dst) {
                      AddImage_F32C4InPlace(src.data(), src.step(), dst.data(), dst.step(), kFullHd);
                    }),
    OnImages<float>("pixel/add constant", 4,
                    [](Floats& src, Floats& dst) {
                      AddConstant_F32C4x(src.data(), src.step(), kConstants, dst.data(), dst.step(), kFullHd);
                    }),
    OnImages<float>(
        "pixel/add constant in place", 4,
        [](Floats&, Floats& dst) { AddConstant_F32C4xInPlace(kConstants, dst.data(), dst.step(), kFullHd); }),
    OnImages<float>("pixel/multiply by constant", 4,
                    [](Floats& src, Floats& dst) {
                      MultiplyConstant_F32C4(src.data(), src.step(), kConstants, dst.data(), dst.step(), kFullHd);
                    }),
    OnImages<float>(
        "pixel/multiply by constant in place", 4,
        [](Floats&, Floats& dst) { MultiplyConstant_F32C4InPlace(kConstants, dst.data(), dst.step(), kFullHd); }),
    OnImages<float>("pixel/square in place", 4,
                    [](Floats&, Floats& dst) { Square_F32C4InPlace(dst.data(), dst.step(), kFullHd); }),
    OnImages<float>("pixel/square root in place", 4,
                    [](Floats&, Floats& dst) { Sqrt_F32C4InPlace(dst.data(), dst.step(), kFullHd); }),
    AddScaled("pixel/add 8-bit images", 0),
    AddScaled("pixel/add 8-bit images, half", 1),
    AddScaled("pixel/add 8-bit images, quarter", 2),
    AddScaled("pixel/add 8-bit images, double", -1),
    OnImages<uint8_t>("pixel/normalised multiply", 4,
                      [](Bytes& src, Bytes& dst) {
                        MultiplyConstantNormalized_U8C4(src.data(), src.step(), kByteConstants, dst.data(), dst.step(),
                                                        kFullHd);
                      }),
};

}  // namespace
}  // namespace vorlinde::bench
