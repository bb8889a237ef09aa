/*
 * Times area averaging through the region interface, from full HD down to several sizes. Shrink
 * uses images of equal size and lets the smaller result fill the start of the destination, with a
 * row step of its own. The scratch buffer outlives the runs.
 */
#include <memory>
#include <vector>

#include "benchmarks/support/benchmark.h"
#include "region_resize/region_resize.h"

namespace vorlinde::bench {
namespace {

// Shrinks a whole image of full HD size, compared with a copy of it. Half a pixel of shift adds a column and a row.
template <class Sample, class Resize>
Benchmark Shrink(const char* name, Resize resize, int channels, ImageSize size, double shift = 0) {
  // The closure's copies share one buffer. Behind a pointer it can be resized although the
  // closure's call operator is const.
  return OnImages<Sample>(name, channels, [=, work = std::make_shared<std::vector<char>>()](auto& src, auto& dst) {
    constexpr auto kKind = InterpolationCode(InterpolationKind::AreaAverage);
    const ImageRect all{0, 0, kFullHd.width, kFullHd.height};
    int32_t bytes = 0;
    RegionResizeBufferSize(&all, &all, channels, kKind, &bytes);
    // The size is the same in each run, so only the first one allocates.
    work->resize(bytes);
    // Rows are packed tightly: 960 * 4 = 3840 bytes for half the width, or 961 * 4 = 3844 with a
    // shift, where the comparison adds 1.
    resize(src.data(), kFullHd, src.step(), &all, dst.data(), (size.width + (shift > 0)) * channels * sizeof(Sample),
           &all, double(size.width) / all.width, double(size.height) / all.height, shift, shift, kKind, work->data());
  });
}

const Benchmark kBenchmarks[] = {
    Shrink<uint8_t>("region_resize/area, U8C4, to half", RegionResize_U8C4, 4, {960, 540}),
    Shrink<uint8_t>("region_resize/area, U8C4, to half, over the edges", RegionResize_U8C4, 4, {960, 540}, 0.5),
    Shrink<uint8_t>("region_resize/area, U8C4, to a third", RegionResize_U8C4, 4, {640, 360}),
    Shrink<uint8_t>("region_resize/area, U8C4, to 1150 x 650", RegionResize_U8C4, 4, {1150, 650}),
    Shrink<uint8_t>("region_resize/area, U8C1, to half", RegionResize_U8C1, 1, {960, 540}),
    Shrink<uint8_t>("region_resize/area, U8C1, to 1150 x 650", RegionResize_U8C1, 1, {1150, 650}),
    Shrink<float>("region_resize/area, F32C4, to 1150 x 650", RegionResize_F32C4, 4, {1150, 650}),
    Shrink<float>("region_resize/area, F32C1, to half", RegionResize_F32C1, 1, {960, 540}),
    Shrink<float>("region_resize/area, F32C1, to a quarter", RegionResize_F32C1, 1, {480, 270}),
    Shrink<float>("region_resize/area, F32C1, to an eighth", RegionResize_F32C1, 1, {240, 135}),
};

}  // namespace
}  // namespace vorlinde::bench
