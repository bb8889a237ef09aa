/*
 * Times affine and perspective warps of a full HD image turned by 30 degrees, for several
 * interpolations, sample types and channel counts. The coefficients are calculated first, each
 * benchmark copies them into its closure, and the images are made when it is due.
 */
#include "warp/warp.h"

#include <cmath>
#include <memory>
#include <numbers>

#include "benchmarks/support/benchmark.h"
#include "warp/geometry.h"

namespace vorlinde::bench {
namespace {

using enum InterpolationKind;

// 8294400 bytes, also for float and one-channel images, so that all rows of the results share one
// yardstick.
constexpr int64_t kBytes = int64_t{kFullHd.width} * kFullHd.height * 4;

// A turn by 30 degrees about the centre, seen at a slant if there is a tilt.
WarpPerspectiveCoeffs Turn(double tilt) {
  const double c = std::cos(std::numbers::pi / 6), s = std::sin(std::numbers::pi / 6);
  // The constants of the first two rows keep the centre (959.5, 539.5) in place: c * x + s * y +
  // (x - c * x - s * y) = x. With a tilt of 2e-5, the divisor grows from 1 at pixel (0, 0) to
  // about 1.06 at (1919, 1079).
  const double x = (kFullHd.width - 1) / 2.0, y = (kFullHd.height - 1) / 2.0;
  return Adjugate({c, s, x - c * x - s * y, -s, c, y + s * x - c * y, tilt, tilt, 1});
}

// All ratios are to a copy of the 8-bit image with four channels.
template <class Sample, class Coeffs, class Warp>
Benchmark OfWarp(const char* name, Warp warp, int samples, Coeffs coeffs, InterpolationKind kind) {
  return Benchmark(name, kBytes, [=] {
    auto src = std::make_shared<BenchImage<Sample>>(kFullHd, samples);
    auto dst = std::make_shared<BenchImage<Sample>>(kFullHd, samples);
    return [=] {
      const ImageRect all{0, 0, kFullHd.width, kFullHd.height};
      // `&coeffs` is the address of the closure's own copy, which lives as long as the closure
      // does.
      warp(src->data(), kFullHd, src->step(), &all, dst->data(), dst->step(), &all, &coeffs, InterpolationCode(kind));
    };
  });
}

// These must stay above the table, since objects of one file are constructed in the order of their
// definitions. Without a tilt the last row is 0, 0, 1, so the affine warp needs just the first two
// rows.
const WarpPerspectiveCoeffs kFlat = Turn(0), kTilted = Turn(2e-5);
const WarpAffineCoeffs kTurn{kFlat.c00, kFlat.c01, kFlat.c02, kFlat.c10, kFlat.c11, kFlat.c12};

const Benchmark kBenchmarks[] = {
    OfWarp<uint8_t>("warp/affine 8-bit nearest", WarpAffine_U8C4, 4, kTurn, Nearest),
    OfWarp<uint8_t>("warp/affine 8-bit linear", WarpAffine_U8C4, 4, kTurn, Linear),
    OfWarp<uint8_t>("warp/affine 8-bit cubic", WarpAffine_U8C4, 4, kTurn, CubicLagrange),
    OfWarp<float>("warp/affine float linear", WarpAffine_F32C4, 4, kTurn, Linear),
    OfWarp<float>("warp/affine float cubic", WarpAffine_F32C4, 4, kTurn, CubicLagrange),
    OfWarp<uint8_t>("warp/affine one channel, 8-bit linear", WarpAffine_U8C1, 1, kTurn, Linear),
    OfWarp<uint8_t>("warp/affine one channel, 8-bit cubic", WarpAffine_U8C1, 1, kTurn, CubicLagrange),
    OfWarp<float>("warp/affine one channel, float linear", WarpAffine_F32C1, 1, kTurn, Linear),
    OfWarp<uint8_t>("warp/perspective 8-bit nearest", WarpPerspective_U8C4, 4, kTilted, Nearest),
    OfWarp<uint8_t>("warp/perspective 8-bit linear", WarpPerspective_U8C4, 4, kTilted, Linear),
};

}  // namespace
}  // namespace vorlinde::bench
