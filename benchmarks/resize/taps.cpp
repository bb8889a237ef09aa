#include <memory>
#include <vector>

#include "benchmarks/support/benchmark.h"
#include "resize/kernels.h"
#include "resize/weights.h"

namespace vorlinde::bench {
namespace {

constexpr ImageSize kSmaller{1280, 720};
constexpr auto kCubic = VORLINDE_DISPATCHED(CubicInterior);
constexpr auto kLanczos = VORLINDE_DISPATCHED(ResizeLanczosClamped);

// An interior of 1920 x 1080 pixels, resized to two thirds.
void PlanInterior(int32_t srcLength, int32_t count, int taps, ResizeAxis* axis) {
  axis->srcLength = srcLength;
  axis->count = count;
  axis->firstTap = MakeBuffer<int32_t>(count);
  axis->weights = MakeBuffer<float>(int64_t{count} * taps);
  std::vector<float> fractions(count);
  for (int32_t i = 0; i < count; ++i) {
    const double position = i * static_cast<double>(srcLength - taps) / (count - 1);
    axis->firstTap[i] = std::min(static_cast<int32_t>(position), srcLength - taps);
    fractions[i] = static_cast<float>(position - axis->firstTap[i]);
  }
  (taps == 4 ? BuildCubicLagrangeWeights : BuildLanczosWeights)(fractions.data(), count, axis->weights.get());
}

template <class Sample>
Benchmark Interior(const char* name, ResizeSampleType type, int taps) {
  return Benchmark(name, int64_t{kFullHd.width} * kFullHd.height * 4, [=] {
    auto src = std::make_shared<BenchImage<Sample>>(kFullHd, 4),
         dst = std::make_shared<BenchImage<Sample>>(kSmaller, 4);
    auto plan = std::make_shared<ResizePlan>();
    plan->format = {type, ResizeLayout::C4, 4};
    PlanInterior(kFullHd.width, kSmaller.width, taps, &plan->columns);
    PlanInterior(kFullHd.height, kSmaller.height, taps, &plan->rows);
    return [=] {
      const ResizePlane plane{src->data(), src->step(), dst->data(), dst->step()};
      (taps == 4 ? kCubic : kLanczos)(*plan, {&plane, 1});
    };
  });
}

const Benchmark kBenchmarks[] = {
    Interior<uint8_t>("resize_taps/cubic, 8-bit", ResizeSampleType::U8, 4),
    Interior<float>("resize_taps/cubic, float", ResizeSampleType::F32, 4),
    Interior<uint8_t>("resize_taps/Lanczos, 8-bit", ResizeSampleType::U8, 6),
    Interior<float>("resize_taps/Lanczos, float", ResizeSampleType::F32, 6),
};

}  // namespace
}  // namespace vorlinde::bench
