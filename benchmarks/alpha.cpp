/*
 * Times alpha premultiplication and composition on Full HD images of four bytes per pixel. Each
 * benchmark gets a lambda that allocates the images and returns a second one with the call to
 * time, which keeps allocation out of the timed call. The second lambda holds the images through
 * shared pointers, so they outlive the first.
 */
#include <memory>

#include "alpha/compose.h"
#include "alpha/premultiply.h"
#include "benchmarks/support/benchmark.h"

namespace vorlinde::bench {
namespace {

constexpr int64_t kBytes = int64_t{kFullHd.width} * kFullHd.height * 4;

Benchmark Compose(const char* name, AlphaCompositionOp op) {
  return Benchmark(name, kBytes, [op] {
    auto a = std::make_shared<BenchImage<uint8_t>>(kFullHd, 4), b = std::make_shared<BenchImage<uint8_t>>(kFullHd, 4),
         dst = std::make_shared<BenchImage<uint8_t>>(kFullHd, 4);
    return
        [=] { AlphaCompose_U8C4(a->data(), a->step(), b->data(), b->step(), dst->data(), dst->step(), kFullHd, op); };
  });
}

// Straight Over multiplies both images by their alphas first, which the premultiplied kind skips.
// Xor scales both images by a share, Over just B.
const Benchmark kBenchmarks[] = {
    Benchmark("alpha/premultiply in place", kBytes,
              [] {
                auto image = std::make_shared<BenchImage<uint8_t>>(kFullHd, 4);
                // Source and destination are the same image, so a repeated call starts from the
                // previous result.
                return
                    [=] { PremultiplyAlpha_U8C4(image->data(), image->step(), image->data(), image->step(), kFullHd); };
              }),
    Compose("alpha/compose over", AlphaCompositionOp::Over),
    Compose("alpha/compose over, premultiplied", AlphaCompositionOp::OverPremultiplied),
    Compose("alpha/compose xor", AlphaCompositionOp::Xor),
};

}  // namespace
}  // namespace vorlinde::bench
