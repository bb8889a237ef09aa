/*
 * Times filters that need more than a plain call: Wiener filters with scratch memory, bilateral
 * filters with a prepared state, and statistics that return a few numbers and no image. Small
 * factory functions turn a filter and its settings into a benchmark. Scratch memory and state are
 * made inside the run, so their cost belongs to it.
 */
#include <vector>

#include "benchmarks/support/benchmark.h"
#include "filters/bilateral.h"
#include "filters/extremes.h"
#include "filters/sums.h"
#include "filters/wiener.h"

namespace vorlinde::bench {
namespace {

// A noise level of 0 is estimated.
template <class T, class Filter>
Benchmark Wiener(const std::string& name, int samples, Filter filter, float level = 0.07f) {
  constexpr FilterMaskSize kMask{5, 5};
  int32_t bytes = 0;
  // The size depends on nothing that changes between runs, so it is asked for once and captured by
  // value.
  WienerBufferSize(kFullHd, kMask, samples, &bytes);
  const auto run = [=](auto& src, auto& dst) {
    std::vector<char> buffer(bytes);
    // Filled anew in each run, so that a level of 0 still asks for an estimate whatever an earlier
    // call left in its array.
    float noise[4] = {level, level, level, level};
    filter(src.data(), src.step(), dst.data(), dst.step(), kFullHd, kMask, {2, 2}, noise, buffer.data());
  };
  // The 2 is how far a 5 x 5 mask reaches from its centre, which is also the {2, 2} above.
  return OnImages<T>("filters/Wiener 5 x 5, " + name, samples, run, 2);
}

Benchmark Bilateral(const std::string& name, FilterMaskSize mask) {
  const auto run = [=](auto& src, auto& dst) {
    int32_t bytes = 0;
    BilateralStateSize(BilateralKind::Weights14Bit, kFullHd, mask, &bytes);
    std::vector<uint8_t> state(bytes);
    // The state must have its full size before it is initialised, and be initialised before the
    // filter reads it. All three calls must get the same mask.
    InitBilateralState(BilateralKind::Weights14Bit, mask, 900, mask.width, 1, state.data());
    BilateralFilter_U8C1(src.data(), src.step(), dst.data(), dst.step(), kFullHd, mask, state.data());
  };
  // A 9 x 9 mask reaches 4 pixels from its centre; the 5 x 5 one needs only 2 of them.
  return OnImages<uint8_t>("filters/bilateral " + name, 1, run, 4);
}

Benchmark Mean(const std::string& name, AccuracyHint hint) {
  return OnImages<float>("filters/statistics: " + name, 4, [=](auto& src, auto&) {
    double mean[4];
    ImageMean_F32C4(src.data(), src.step(), kFullHd, mean, hint);
  });
}

const Benchmark kBenchmarks[] = {
    Wiener<uint8_t>("U8C1", 1, WienerFilter_U8C1),
    Wiener<uint8_t>("U8C4", 4, WienerFilter_U8C4),
    Wiener<uint8_t>("U8C4, noise estimated", 4, WienerFilter_U8C4, 0),
    Wiener<uint8_t>("U8C4x", 4, WienerFilter_U8C4x),
    Wiener<float>("F32C1", 1, WienerFilter_F32C1),
    Wiener<float>("F32C4", 4, WienerFilter_F32C4),
    Wiener<float>("F32C4x", 4, WienerFilter_F32C4x),
    Bilateral("5 x 5", {5, 5}),
    Bilateral("9 x 9", {9, 9}),
    OnImages<float>("filters/statistics: extremes F32C4x", 4,
                    [](auto& src, auto&) {
                      // Three entries are enough for pixels of four samples, because C4x leaves
                      // the fourth channel out.
                      float min[3], max[3];
                      ImageMinMax_F32C4x(src.data(), src.step(), kFullHd, min, max);
                    }),
    Mean("mean F32C4, accurate", AccuracyHint::Accurate),
    Mean("mean F32C4, fast", AccuracyHint::Fast),
};

}  // namespace
}  // namespace vorlinde::bench
