/*
 * Times premultiplication and composition on Full HD images of four bytes per pixel. `OnImages`
 * allocates three images for each benchmark and hands them to the operation by reference, so a
 * table entry is just a name and a call. Operations that need fewer images ignore the rest.
 */
#include <memory>

#include "alpha/compose.h"
#include "alpha/premultiply.h"
#include "benchmarks/support/benchmark.h"

namespace vorlinde::bench {
namespace {

constexpr int64_t kBytes = int64_t{kFullHd.width} * kFullHd.height * 4;

using Image = BenchImage<uint8_t>;

// An operation on two B,G,R,A images: run(a, b, destination).
template <class Run>
Benchmark OnImages(const char* name, Run run) {
  return Benchmark(name, kBytes, [run] {
    auto a = std::make_shared<Image>(kFullHd, 4), b = std::make_shared<Image>(kFullHd, 4),
         dst = std::make_shared<Image>(kFullHd, 4);
    // The copied shared pointers keep the images alive after the outer lambda has returned.
    return [=] { run(*a, *b, *dst); };
  });
}

// The kind is a template argument, so each instance is a plain function with the signature that
// `OnImages` expects.
template <AlphaCompositionOp kOp>
void Compose(Image& a, Image& b, Image& dst) {
  AlphaCompose_U8C4(a.data(), a.step(), b.data(), b.step(), dst.data(), dst.step(), kFullHd, kOp);
}

const Benchmark kBenchmarks[] = {
    OnImages("alpha/premultiply in place",
             [](Image&, Image&, Image& dst) {
               PremultiplyAlpha_U8C4(dst.data(), dst.step(), dst.data(), dst.step(), kFullHd);
             }),
    OnImages("alpha/compose over", Compose<AlphaCompositionOp::Over>),
    OnImages("alpha/compose over, premultiplied", Compose<AlphaCompositionOp::OverPremultiplied>),
    OnImages("alpha/compose over, constant alphas",
             [](Image& a, Image& b, Image& dst) {
               // Both alphas are partial, so both images contribute: samples of 255 give 100 from
               // A and floor(200 * 155 / 255) = 121 from B, together 221.
               AlphaComposeConstant_U8C4(a.data(), a.step(), 100, b.data(), b.step(), 200, dst.data(), dst.step(),
                                         kFullHd, AlphaCompositionOp::Over);
             }),
};

}  // namespace
}  // namespace vorlinde::bench
