/*
 * Times the filters with built-in kernels over several sample types and channel layouts. Each
 * entry names an entry point and a kernel kind; Fixed binds them to full HD images and hands the
 * kind and layout over at each call.
 */
#include "benchmarks/support/benchmark.h"
#include "filters/fixed/fixed_filter.h"

namespace vorlinde::bench {
namespace {

// Src and Dst are deduced from the filter's signature, so a filter from bytes to 16-bit samples
// gets images of both types without naming them.
template <class Src, class Dst>
Benchmark Fixed(const std::string& name,
                Dispatched<Status, const Src*, int32_t, Dst*, int32_t, ImageSize, FixedFilterKind, PixelType> filter,
                FixedFilterKind kind, PixelType layout = PixelType::C1) {
  const auto run = [=](BenchImage<Src>& src, BenchImage<Dst>& dst) {
    filter(src.data(), src.step(), dst.data(), dst.step(), kFullHd, kind, layout);
  };
  // The 2 suits 5 x 5 kernels; 3 x 3 ones need only 1.
  return OnImages<Src, Dst>("filters/fixed " + name, SamplesOf(layout), run, 2);
}

using enum FixedFilterKind;

// A 3 x 3 Sobel of bytes lies between -1020 and 1020 (4 * 255), hence the signed 16-bit
// destination.
const Benchmark kBenchmarks[] = {
    Fixed("U8C1 Gauss 3x3", FixedFilter_U8, Gauss3x3),
    Fixed("U8C1 SobelX to S16", FixedFilter_U8ToS16, SobelX),
    Fixed("U8C1 Gauss 5x5", FixedFilter_U8, Gauss5x5),
    Fixed("U8C1 box 5x5", FixedFilter_U8, Box5x5),
    Fixed("U8C4 Gauss 3x3", FixedFilter_U8, Gauss3x3, PixelType::C4),
    Fixed("F32C1 Gauss 5x5", FixedFilter_F32, Gauss5x5),
    Fixed("U8C1 box 3x3", FixedFilter_U8, Box3x3),
    Fixed("U8C1 SobelX 5x5 to S16", FixedFilter_U8ToS16, SobelX5x5),
    Fixed("U8C4x Gauss 3x3", FixedFilter_U8, Gauss3x3, PixelType::C4x),
    Fixed("S16C1 sharpen 3x3", FixedFilter_S16, Sharpen3x3),
    Fixed("U16C1 Gauss 5x5", FixedFilter_U16, Gauss5x5),
    Fixed("F32C1 SobelX", FixedFilter_F32, SobelX),
    Fixed("F32C4 Gauss 5x5", FixedFilter_F32, Gauss5x5, PixelType::C4),
    Fixed("F32C4 SobelX", FixedFilter_F32, SobelX, PixelType::C4),
    Fixed("F32C4x box 5x5", FixedFilter_F32, Box5x5, PixelType::C4x),
};

}  // namespace
}  // namespace vorlinde::bench
