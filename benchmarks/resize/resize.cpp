/*
 * Times resizing with nearest, linear and cubic interpolation, for bytes and floats when shrinking
 * and for bytes when enlarging. The sample type selects the library function at compile time, and
 * the images are allocated before the measured closure is returned.
 */
#include "resize/resize.h"

#include <memory>
#include <string>

#include "benchmarks/support/benchmark.h"

namespace vorlinde::bench {
namespace {

constexpr int64_t kBytes = int64_t{kFullHd.width} * kFullHd.height * 4;

// Resizes a whole B,G,R,A image of full HD size; all ratios are to a copy of the 8-bit one.
template <class Sample>
Benchmark Resize(const char* name, ImageSize size, InterpolationKind interpolation) {
  return Benchmark(name, kBytes, [=] {
    auto src = std::make_shared<BenchImage<Sample>>(kFullHd, 4), dst = std::make_shared<BenchImage<Sample>>(size, 4);
    return [=] {
      const ImageRect all{0, 0, kFullHd.width, kFullHd.height};
      // The casts matter when shrinking: as integers 1280 / 1920 would be 0.
      const double xFactor = double(size.width) / kFullHd.width, yFactor = double(size.height) / kFullHd.height;
      // Only the branch for this sample type is compiled; the other would get pointers of the
      // wrong type. Anything wider than a byte takes the float branch.
      if constexpr (sizeof(Sample) == 1) {
        Resize_U8C4(src->data(), kFullHd, src->step(), &all, dst->data(), dst->step(), size, xFactor, yFactor,
                    interpolation);
      } else {
        Resize_F32C4(src->data(), kFullHd, src->step(), &all, dst->data(), dst->step(), size, xFactor, yFactor,
                     interpolation);
      }
    };
  });
}

// The factors are 2/3 and 2. The larger result has four times the pixels of the source, while the
// reference stays at kBytes.
constexpr ImageSize kSmaller{1280, 720}, kLarger{3840, 2160};

const Benchmark kBenchmarks[] = {
    Resize<uint8_t>("resize/8-bit nearest", kSmaller, InterpolationKind::Nearest),
    Resize<uint8_t>("resize/8-bit linear", kSmaller, InterpolationKind::Linear),
    Resize<uint8_t>("resize/8-bit cubic", kSmaller, InterpolationKind::CubicLagrange),
    Resize<float>("resize/float nearest", kSmaller, InterpolationKind::Nearest),
    Resize<float>("resize/float linear", kSmaller, InterpolationKind::Linear),
    Resize<float>("resize/float cubic", kSmaller, InterpolationKind::CubicLagrange),
    Resize<uint8_t>("resize/8-bit nearest, to twice the size", kLarger, InterpolationKind::Nearest),
    Resize<uint8_t>("resize/8-bit linear, to twice the size", kLarger, InterpolationKind::Linear),
    Resize<uint8_t>("resize/8-bit cubic, to twice the size", kLarger, InterpolationKind::CubicLagrange),
};

}  // namespace
}  // namespace vorlinde::bench
