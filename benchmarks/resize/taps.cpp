/*
 * Times resizing with weighted taps from full HD to 1280 x 720, with four cubic or six Lanczos
 * taps, in bytes and in floats. Constructing the table at the end registers the benchmarks;
 * images, tap tables and plan are made only when a benchmark is due, and the closure that is timed
 * runs the kernel on them again and again.
 */
#include <memory>

#include "benchmarks/support/benchmark.h"
#include "resize/kernels.h"
#include "resize/weights.h"

namespace vorlinde::bench {
namespace {

constexpr ImageSize kSmaller{1280, 720};
constexpr auto kCubic = VORLINDE_DISPATCHED(CubicInterior);
constexpr auto kLanczos = VORLINDE_DISPATCHED(ResizeLanczosClamped);

// An interior of 1920 x 1080 pixels, resized to two thirds.
ResizeAxis PlanInterior(int32_t srcLength, int32_t count, int taps, Scratch& tables) {
  // The plan points into `tables`, which must therefore outlive it.
  int32_t* firstTap = tables.Take<int32_t>(count);
  float* weights = tables.Take<float>(int64_t{count} * taps);
  for (int32_t i = 0; i < count; ++i) {
    // Spreads the taps so that none leaves the source; `count` must be at least 2. From 1920 to
    // 1280 with four taps, the last position is 1279 * 1916 / 1279 = 1916, and its taps are the
    // pixels 1916 to 1919.
    const double position = i * static_cast<double>(srcLength - taps) / (count - 1);
    firstTap[i] = std::min(static_cast<int32_t>(position), srcLength - taps);
    const auto fraction = static_cast<float>(position - firstTap[i]);
    (taps == 4 ? BuildCubicLagrangeWeights : BuildLanczosWeights)(&fraction, 1, weights + i * taps);
  }
  return {srcLength, count, taps, firstTap, weights};
}

template <class Sample>
Benchmark Interior(const char* name, ResizeSampleType type, int taps) {
  return Benchmark(name, int64_t{kFullHd.width} * kFullHd.height * 4, [=] {
    auto src = std::make_shared<BenchImage<Sample>>(kFullHd, 4),
         dst = std::make_shared<BenchImage<Sample>>(kSmaller, 4);
    auto tables = std::make_shared<Scratch>();
    const ResizePlan plan{{type, PixelType::C4},
                          PlanInterior(kFullHd.width, kSmaller.width, taps, *tables),
                          PlanInterior(kFullHd.height, kSmaller.height, taps, *tables)};
    // The body does not name `tables`, so `[=]` alone would not keep alive what the plan points
    // to.
    return [=, tables = tables] {
      const ResizePlane plane{src->data(), src->step(), dst->data(), dst->step()};
      Scratch heap;
      (taps == 4 ? kCubic : kLanczos)(plan, {&plane, 1}, heap);
    };
  });
}

const Benchmark kBenchmarks[] = {
    Interior<uint8_t>("resize/weighted taps, cubic, 8-bit", ResizeSampleType::U8, 4),
    Interior<float>("resize/weighted taps, cubic, float", ResizeSampleType::F32, 4),
    Interior<uint8_t>("resize/weighted taps, Lanczos, 8-bit", ResizeSampleType::U8, 6),
    Interior<float>("resize/weighted taps, Lanczos, float", ResizeSampleType::F32, 6),
};

}  // namespace
}  // namespace vorlinde::bench
