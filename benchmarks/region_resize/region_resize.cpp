/*
 * Times the region interface with different interpolations, at a fixed reduction to two thirds.
 * The setup allocates images and scratch memory, so the returned closure contains nothing but the
 * resize. It builds its Benchmark directly, because source and destination differ in size.
 */
#include "region_resize/region_resize.h"

#include <memory>
#include <vector>

#include "benchmarks/support/benchmark.h"

namespace vorlinde::bench {
namespace {

// A whole image of full HD size to two thirds, compared with a copy of it.
template <class Sample, class Resize>
Benchmark Region(const char* name, Resize resize, int channels, InterpolationKind kind) {
  return Benchmark(name, int64_t{kFullHd.width} * kFullHd.height * channels * sizeof(Sample), [=] {
    // 1920 * 2 / 3 = 1280 and 1080 * 2 / 3 = 720, which must agree with the factors passed below.
    const ImageRect from{0, 0, kFullHd.width, kFullHd.height}, to{0, 0, 1280, 720};
    auto src = std::make_shared<BenchImage<Sample>>(kFullHd, channels);
    auto dst = std::make_shared<BenchImage<Sample>>(ImageSize{to.width, to.height}, channels);
    int32_t bytes = 0;
    // The same rectangles, channels and kind go to this query and to the resize, so the buffer
    // fits the call.
    RegionResizeBufferSize(&from, &to, channels, InterpolationCode(kind), &bytes);
    auto work = std::make_shared<std::vector<char>>(bytes);
    return [=] {
      // 2.0 makes this a floating-point division; 2 / 3 would be 0. The closure has its own copies
      // of both rectangles, so their addresses remain valid.
      resize(src->data(), kFullHd, src->step(), &from, dst->data(), dst->step(), &to, 2.0 / 3, 2.0 / 3, 0, 0,
             InterpolationCode(kind), work->data());
    };
  });
}

using enum InterpolationKind;

const Benchmark kBenchmarks[] = {
    Region<uint8_t>("region_resize/U8C4 nearest", RegionResize_U8C4, 4, Nearest),
    Region<uint8_t>("region_resize/U8C4 linear", RegionResize_U8C4, 4, Linear),
    Region<uint8_t>("region_resize/U8C4 Catmull-Rom", RegionResize_U8C4, 4, CubicCatmullRom),
    Region<uint8_t>("region_resize/U8C4 Lanczos", RegionResize_U8C4, 4, Lanczos3),
    Region<uint8_t>("region_resize/U8C1 linear", RegionResize_U8C1, 1, Linear),
    Region<uint8_t>("region_resize/U8C1 Catmull-Rom", RegionResize_U8C1, 1, CubicCatmullRom),
    Region<uint8_t>("region_resize/U8C1 Lanczos", RegionResize_U8C1, 1, Lanczos3),
    Region<float>("region_resize/F32C4 Catmull-Rom", RegionResize_F32C4, 4, CubicCatmullRom),
    Region<float>("region_resize/F32C4 Lanczos", RegionResize_F32C4, 4, Lanczos3),
    Region<float>("region_resize/F32C1 linear", RegionResize_F32C1, 1, Linear),
    Region<float>("region_resize/F32C1 Catmull-Rom", RegionResize_F32C1, 1, CubicCatmullRom),
};

}  // namespace
}  // namespace vorlinde::bench
