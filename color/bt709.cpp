/*
 * Applies the BT.709 curve or its inverse to the first three samples of each pixel, in double
 * precision. Both public functions share one loop, which does the checks, maps `vmin` to `vmax`
 * onto 0 to 1 and back, and takes threshold, slope and power from the type of its last argument.
 */
#include "color/bt709.h"

#include <cmath>

namespace vorlinde {
namespace {

// Near black the curve is a straight line, beyond it a power. `Curve` has both, for samples from 0 to 1.
template <class Curve>
Status Convert(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, float vmin, float vmax,
               Curve) {
  const float range = vmax - vmin;
  if (range <= 0) return Status::BadGammaRange;
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (srcStep <= 0 || dstStep <= 0) return Status::BadStep;
  const double black = vmin, scale = 1.0 / range;
  for (int64_t y = 0; y < size.height; ++y) {
    const float* in = Rows{src, srcStep}[y];
    float* out = Rows{dst, dstStep}[y];
    for (int64_t i = 0; i < int64_t{size.width} * 4; ++i) {
      // Leaves the fourth sample alone, in the destination too.
      if (i % 4 == 3) continue;
      const double above = Load(in + i) - vmin;
      const double relative = above * scale;
      // The straight part needs no scaling, as relative * range is `above` again: from 0 to 255, a
      // sample of 2.55 becomes 2.55 * 4.5 = 11.475 as a signal. Samples below black end up here as
      // well, so the power never gets a negative base.
      const double result =
          relative < Curve::kThreshold ? above * Curve::kSlope + black : Curve::Power(relative) * range + black;
      Store(out + i, static_cast<float>(result));
    }
  }
  return Status::Ok;
}

// At the threshold both parts give about 0.081, so the curve has no visible jump.
struct ToSignal {
  static constexpr double kThreshold = 0.018, kSlope = 4.5;
  static double Power(double light) { return std::pow(light, 0.45) * 1.099 - 0.099; }
};
struct ToLight {
  static constexpr double kThreshold = 0.0812, kSlope = 1 / 4.5;
  // The factor is 1 / 1.099, correctly rounded; the division would give its neighbour.
  static double Power(double signal) { return std::pow((signal + 0.099) * 0.9099181073703366, 1 / 0.45); }
};

}  // namespace

Status LinearToBt709_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, float vmin,
                            float vmax) {
  return Convert(src, srcStep, dst, dstStep, size, vmin, vmax, ToSignal());
}
Status Bt709ToLinear_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, float vmin,
                            float vmax) {
  return Convert(src, srcStep, dst, dstStep, size, vmin, vmax, ToLight());
}

}  // namespace vorlinde
