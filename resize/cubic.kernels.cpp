// The cubic through four samples A, B, C and D at -1, 0, 1 and 2, from its forward differences at A. The two directions
// add in different orders, and the last bits depend on that.
#include "resize/kernels.h"
#include "resize/separable.h"

namespace vorlinde::LEVEL {
namespace {

struct CubicNewton {
  static constexpr int kTaps = 4, kWeights = 4;

  static __m128 Horizontal(const __m128 (&taps)[4], const __m128 (&weights)[4]) {
    const auto [a, b, c, d] = taps;
    const __m128 d1 = b - a;
    const __m128 d2 = (c - b) - d1;
    const __m128 d3 = (((b - c) - c) + d) - d2;
    return ((a + d3 * weights[2]) + d2 * weights[1]) + d1 * weights[0];
  }
  static Floats Vertical(const Floats (&taps)[4], const Floats (&weights)[4]) {
    const auto [a, b, c, d] = taps;
    const Floats d1 = b - a;
    const Floats d2 = (c - d1) - b;
    const Floats d3 = (((d - d2) - c) - c) + b;
    return ((d3 * weights[2] + d2 * weights[1]) + d1 * weights[0]) + a;
  }
};

}  // namespace

Status ResizeCubicNewton(const ResizePlan& plan, std::span<const ResizePlane> planes, Scratch& scratch) {
  return ForFormat(plan.format, [&]<class Sample, PixelType kType>() {
    return ResizeInTwoPasses<FloatPass<CubicNewton, Sample, FilteredSamples(kType)>>(plan, planes, scratch);
  });
}

}  // namespace vorlinde::LEVEL
