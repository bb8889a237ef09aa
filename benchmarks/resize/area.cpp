/*
 * Times area averaging by calling AreaResizeFront directly with a filled-in argument structure.
 * Images are made once in the setup, the destination in its final size, and each run only builds
 * the arguments and resizes.
 */
#include "resize/area.h"

#include <memory>

#include "benchmarks/support/benchmark.h"
#include "resize/resize.h"

namespace vorlinde::bench {
namespace {

// Shrinks a full-HD image of four-sample pixels; the ratio is against a copy of the 8-bit image.
template <class Sample>
Benchmark Shrink(const char* name, ImageSize to) {
  // Has no sizeof(Sample), so floats are measured against the same 8,294,400 bytes as 8-bit
  // images.
  return Benchmark(name, int64_t{kFullHd.width} * kFullHd.height * 4, [to] {
    auto src = std::make_shared<BenchImage<Sample>>(kFullHd, 4), dst = std::make_shared<BenchImage<Sample>>(to, 4);
    return [=] {
      const ImageRect all{0, 0, kFullHd.width, kFullHd.height};
      // The rectangle is passed by address and only has to last for this call.
      AreaResizeFront({.src = src->data(),
                       .srcSize = kFullHd,
                       .srcStep = src->step(),
                       .srcRect = &all,
                       .dst = dst->data(),
                       .dstStep = dst->step(),
                       .dstSize = to,
                       .xFactor = static_cast<double>(to.width) / kFullHd.width,
                       .yFactor = static_cast<double>(to.height) / kFullHd.height,
                       .pixelStep = 4,
                       .layout = ResizeLayout::C4,
                       .sampleType = sizeof(Sample) == 1 ? ResizeSampleType::U8 : ResizeSampleType::F32,
                       .interpolation = InterpolationKind::AreaAverage});
    };
  });
}

// To a third, each result pixel averages 3 x 3 whole source pixels. To two thirds it covers 1.5 x
// 1.5, so source pixels are split between neighbours.
const Benchmark kBenchmarks[] = {
    Shrink<uint8_t>("resize/area, 8-bit, to half", {960, 540}),
    Shrink<uint8_t>("resize/area, 8-bit, to a third", {640, 360}),
    Shrink<uint8_t>("resize/area, 8-bit, to two thirds", {1280, 720}),
    Shrink<float>("resize/area, float, to half", {960, 540}),
    Shrink<float>("resize/area, float, to two thirds", {1280, 720}),
};

}  // namespace
}  // namespace vorlinde::bench
