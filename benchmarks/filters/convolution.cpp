/*
 * Times row, column and two-dimensional convolutions with float and integer taps. Filtering wraps
 * any filter that takes images, size and taps in this order, and passes on whatever arguments
 * follow, such as count, anchor and divisor. A filter of another shape needs an adapter, as the
 * 16-bit column has.
 */
#include "filters/convolution/convolution.h"

#include "benchmarks/support/benchmark.h"
#include "filters/convolution/weighted_sum.h"

namespace vorlinde::bench {
namespace {

// With 7 taps at most in one direction, a filter reaches no more than 6 pixels beyond the image
// wherever its anchor lies, so 8 is enough for all.
constexpr int kBorder = 8;

// Uneven taps that add up to about 1.
std::vector<float> FloatTaps(int count) {
  std::vector<float> taps(count);
  // The factors run from 0.7 to 1.3 and average 1 over seven taps. Other counts miss 1 slightly: 9
  // taps add up to 8.5 / 9 = 0.94, and 25 to 24.4 / 25 = 0.98.
  for (int i = 0; i < count; ++i) taps[i] = (0.7f + 0.1f * (i % 7)) / count;
  return taps;
}

// filter(src, srcStep, dst, dstStep, size, taps, arguments...)
template <class Sample, class Filter, class Tap, class... Arguments>
Benchmark Filtering(const std::string& name, int samples, Filter filter, std::vector<Tap> taps,
                    Arguments... arguments) {
  // The closure owns copies of the taps and arguments, so taps.data() stays valid after Filtering
  // returns.
  const auto run = [=](auto& src, auto& dst) {
    filter(src.data(), src.step(), dst.data(), dst.step(), kFullHd, taps.data(), arguments...);
  };
  return OnImages<Sample>("filters/convolution " + name, samples, run, kBorder);
}

// Brings the general convolution into the argument order that Filtering expects. A column is a
// kernel 1 wide and count high.
void ColumnsOfS16(const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, ImageSize size, const float* taps,
                  int32_t count) {
  VORLINDE_DISPATCHED(Convolve<int16_t>)({src, srcStep}, {dst, dstStep}, size, PixelType::C1, {taps, {1, count}});
}

// The first set adds up to 1740, the divisor used with it, so brightness is kept. The second adds
// up to 64 = 2^6, which a shift can divide by. Both must stay above kBenchmarks, which copies them
// while it is initialised.
const std::vector<int32_t> kIntTaps{-30, 170, 410, 620, 400, 190, -20}, kBinomial{1, 6, 15, 20, 15, 6, 1};

const Benchmark kBenchmarks[] = {
    Filtering<float>("row F32C4, 7 taps", 4, FilterRow_F32C4, FloatTaps(7), 7, 3),
    Filtering<float>("row F32C4x, 7 taps", 4, FilterRow_F32C4x, FloatTaps(7), 7, 3),
    Filtering<float>("column F32C4, 7 taps", 4, FilterColumn_F32C4, FloatTaps(7), 7, 3),
    Filtering<int16_t>("column S16C1, 7 taps", 1, ColumnsOfS16, FloatTaps(7), 7),
    Filtering<uint8_t>("row U8C4, 7 integer taps", 4, FilterRowIntKernel_U8C4, kIntTaps, 7, 3, 1740),
    Filtering<uint8_t>("row U8C4, 7 integer taps, shift", 4, FilterRowIntKernel_U8C4, kBinomial, 7, 3, 64),
    Filtering<uint8_t>("row U8C4x, 7 integer taps", 4, FilterRowIntKernel_U8C4x, kIntTaps, 7, 3, 1740),
    Filtering<uint8_t>("column U8C4, 7 integer taps", 4, FilterColumnIntKernel_U8C4, kIntTaps, 7, 3, 1740),
    Filtering<uint8_t>("2-D U8C1, 3 x 3", 1, Filter2D_U8C1, FloatTaps(9), FilterMaskSize{3, 3}, FilterAnchor{1, 1}),
    Filtering<uint8_t>("2-D U8C4, 5 x 5", 4, Filter2D_U8C4, FloatTaps(25), FilterMaskSize{5, 5}, FilterAnchor{2, 2}),
    Filtering<float>("2-D F32C4, 5 x 5", 4, Filter2D_F32C4, FloatTaps(25), FilterMaskSize{5, 5}, FilterAnchor{2, 2}),
};

}  // namespace
}  // namespace vorlinde::bench
