/*
 * Times colour conversions between packed 4:2:2, three-channel, four-channel and gray images, on
 * bytes and on floats. `OnImages` allocates two four-channel images and passes on their bare data
 * pointers; each table entry then lays its own format over that memory with steps computed from
 * the width. The four-channel buffers are large enough for each format used here, since none needs
 * more than four samples per pixel.
 */
#include <memory>

#include "benchmarks/support/benchmark.h"
#include "color/color_matrix.h"
#include "color/gray.h"
#include "color/hsv.h"
#include "color/yuv.h"
#include "color/yuy2.h"

namespace vorlinde::bench {
namespace {

constexpr int64_t kPixels = int64_t{kFullHd.width} * kFullHd.height;

// An operation from one image to another, next to a copy of a B,G,R,A image.
template <class Sample, class Run>
Benchmark OnImages(const char* name, Run run) {
  // The reference size is that of a four-channel image of `Sample` even where a format is smaller.
  // A 4:2:2 image has two bytes per pixel, so its conversions touch less memory than the size
  // given here.
  return Benchmark(name, kPixels * 4 * sizeof(Sample), [run] {
    auto src = std::make_shared<BenchImage<Sample>>(kFullHd, 4), dst = std::make_shared<BenchImage<Sample>>(kFullHd, 4);
    // The images' own steps are not passed on, so an operation must bring steps that fit the
    // buffers.
    return [=] { run(src->data(), dst->data()); };
  });
}

// Steps are in bytes, so the factor before the width is the pixel size: 2 for 4:2:2, 3 for three
// channels, 4 for four bytes or one float, 16 for four floats. Rows follow each other without
// gaps.
constexpr int32_t kWidth = kFullHd.width;
// The first three weights of the top row add up to 1 and those of the other rows to 0. Equal
// channels of 0.8 thus give 0.8 from the top weights and nothing from the others, where the 0.5 of
// the fourth column remains.
constexpr ColorMatrix3x4 kMatrix{{{0.3f, 0.6f, 0.1f, 0}, {-0.2f, -0.3f, 0.5f, 0.5f}, {0.5f, -0.4f, -0.1f, 0.5f}}};

const Benchmark kBenchmarks[] = {
    OnImages<uint8_t>(
        "color/4:2:2 to B,G,R,A",
        [](const uint8_t* src, uint8_t* dst) { Yuy2ToBgra_U8C4(src, 2 * kWidth, dst, 4 * kWidth, kFullHd, 255); }),
    OnImages<uint8_t>(
        "color/B,G,R,A to 4:2:2",
        [](const uint8_t* src, uint8_t* dst) { BgraToYuy2_U8C4(src, 4 * kWidth, dst, 2 * kWidth, kFullHd); }),
    OnImages<uint8_t>(
        "color/4:2:2 to R,G,B",
        [](const uint8_t* src, uint8_t* dst) { Yuy2ToRgb_U8C3(src, 2 * kWidth, dst, 3 * kWidth, kFullHd); }),
    OnImages<uint8_t>(
        "color/R,G,B to 4:2:2",
        [](const uint8_t* src, uint8_t* dst) { RgbToYuy2_U8C3(src, 3 * kWidth, dst, 2 * kWidth, kFullHd); }),
    OnImages<float>("color/matrix, floats",
                    [](const float* src, float* dst) {
                      // Four floats make 16 bytes per pixel, in the source and in the destination.
                      ColorMatrix_F32C4x(src, 16 * kWidth, dst, 16 * kWidth, kFullHd, &kMatrix);
                    }),
    OnImages<float>("color/matrix, floats in place",
                    [](const float*, float* dst) { ColorMatrix_F32C4xInPlace(dst, 16 * kWidth, kFullHd, &kMatrix); }),
    OnImages<uint8_t>("color/matrix, bytes",
                      [](const uint8_t* src, uint8_t* dst) {
                        ColorMatrix_U8C4x(src, 4 * kWidth, dst, 4 * kWidth, kFullHd, &kMatrix);
                      }),
    OnImages<uint8_t>(
        "color/R,G,B to YUV",
        [](const uint8_t* src, uint8_t* dst) { RgbToYuv_U8C4x(src, 4 * kWidth, dst, 4 * kWidth, kFullHd); }),
    OnImages<uint8_t>(
        "color/YUV to R,G,B",
        [](const uint8_t* src, uint8_t* dst) { YuvToRgb_U8C4x(src, 4 * kWidth, dst, 4 * kWidth, kFullHd); }),
    OnImages<uint8_t>(
        "color/R,G,B to YCbCr",
        [](const uint8_t* src, uint8_t* dst) { RgbToYCbCr_U8C4x(src, 4 * kWidth, dst, 4 * kWidth, kFullHd); }),
    OnImages<uint8_t>(
        "color/YCbCr to R,G,B",
        [](const uint8_t* src, uint8_t* dst) { YCbCrToRgb_U8C4x(src, 4 * kWidth, dst, 4 * kWidth, kFullHd); }),
    OnImages<uint8_t>(
        "color/R,G,B to HSV",
        [](const uint8_t* src, uint8_t* dst) { RgbToHsv_U8C4x(src, 4 * kWidth, dst, 4 * kWidth, kFullHd); }),
    OnImages<uint8_t>(
        "color/HSV to R,G,B",
        [](const uint8_t* src, uint8_t* dst) { HsvToRgb_U8C4x(src, 4 * kWidth, dst, 4 * kWidth, kFullHd); }),
    OnImages<uint8_t>("color/R,G,B to gray",
                      [](const uint8_t* src, uint8_t* dst) { RgbToGray_U8C3(src, 3 * kWidth, dst, kWidth, kFullHd); }),
    OnImages<uint8_t>("color/R,G,B,A to gray",
                      [](const uint8_t* src, uint8_t* dst) {
                        // The gray destination has one byte per pixel, so its step is the width
                        // itself and it fills a quarter of its buffer.
                        RgbToGrayWeighted_U8C4x(src, 4 * kWidth, dst, kWidth, kFullHd, nullptr);
                      }),
    OnImages<float>("color/R,G,B,A to gray, floats",
                    [](const float* src, float* dst) {
                      // One gray float takes 4 bytes against 16 for a source pixel, hence the
                      // different steps.
                      RgbToGrayWeighted_F32C4x(src, 16 * kWidth, dst, 4 * kWidth, kFullHd, nullptr);
                    }),
};

}  // namespace
}  // namespace vorlinde::bench
