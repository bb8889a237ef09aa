// Every filter is a window of some shape, and one of two kernels: that of float taps or that of integer taps.
#include "filters/convolution/convolution.h"

#include <type_traits>

#include "core/fp_control.h"
#include "filters/convolution/integer_sum.h"
#include "filters/convolution/weighted_sum.h"

namespace vorlinde::LEVEL {
namespace {

using enum PixelType;

// Picks the kernel at compile time: U8 samples with int32_t taps go to ConvolveAndDivide,
// everything else to Convolve. kType must be spelled out, since no argument tells C4 from C4x.
// Callers with float taps leave divisor at 1, which passes the zero check and is not used
// afterwards.
template <PixelType kType, class Sample, class Tap>
Status Filter(const Sample* src, int32_t srcStep, Sample* dst, int32_t dstStep, ImageSize size, const Tap* taps,
              FilterMaskSize mask, FilterAnchor anchor, int32_t divisor = 1) {
  constexpr int32_t kPixelBytes = SamplesOf(kType) * sizeof(Sample);
  // Written by FindFirstWindow only when it returns Ok, so the early return below must come before
  // any use.
  const void* first;
  const Status status =
      FindFirstWindow({{src, srcStep}, {dst, dstStep}, size, kPixelBytes, {taps, mask}, anchor, divisor}, &first);
  if (status != Status::Ok) return status;

  const Rows window{static_cast<const Sample*>(first), srcStep};
  if constexpr (std::is_same_v<Sample, float>) {
    Convolve(window, {dst, dstStep}, size, kType, {taps, mask});
  } else {
    // Both integer kernels count on a thread that rounds to nearest, so this precedes either call.
    // Float results never become integers, and their branch leaves the mode alone.
    const auto rounding = RoundToNearest();
    if constexpr (std::is_same_v<Tap, float>) {
      Convolve(window, {dst, dstStep}, size, kType, {taps, mask});
    } else {
      // Takes one row or one column, which holds because the entry points with integer taps fix
      // one side of the mask at 1.
      ConvolveAndDivide<kType>(window, {dst, dstStep}, size, {taps, mask}, divisor);
    }
  }
  return Status::Ok;
}

}  // namespace

// Taps are met from the last to the first: with {1, 2, 3} and anchor 1, dst[x] = 3 * src[x - 1] +
// 2 * src[x] + 1 * src[x + 1]. So one pixel on either side of each row must be readable.
Status FilterRow_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                       const float* kernel, int32_t kernelSize, int32_t anchor) {
  return Filter<C1>(src, srcStep, dst, dstStep, size, kernel, {kernelSize, 1}, {anchor, 0});
}

Status FilterRow_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                       const float* kernel, int32_t kernelSize, int32_t anchor) {
  return Filter<C4>(src, srcStep, dst, dstStep, size, kernel, {kernelSize, 1}, {anchor, 0});
}

Status FilterRow_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                        const float* kernel, int32_t kernelSize, int32_t anchor) {
  return Filter<C4x>(src, srcStep, dst, dstStep, size, kernel, {kernelSize, 1}, {anchor, 0});
}

// The mask is one pixel wide, so only whole rows are read beyond the image. With 5 taps and anchor
// 1 the first window starts at row 1 - 4 = -3 and ends at row 1.
Status FilterColumn_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                          const float* kernel, int32_t kernelSize, int32_t anchor) {
  return Filter<C1>(src, srcStep, dst, dstStep, size, kernel, {1, kernelSize}, {0, anchor});
}

Status FilterColumn_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                          const float* kernel, int32_t kernelSize, int32_t anchor) {
  // Comes ahead of the null check in FindFirstWindow: a width of 0 with a null pointer gives
  // BadSize here, but NullPointer for C1 and C4x. The height is left to the later check.
  if (size.width <= 0) return Status::BadSize;
  return Filter<C4>(src, srcStep, dst, dstStep, size, kernel, {1, kernelSize}, {0, anchor});
}

Status FilterColumn_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                           const float* kernel, int32_t kernelSize, int32_t anchor) {
  return Filter<C4x>(src, srcStep, dst, dstStep, size, kernel, {1, kernelSize}, {0, anchor});
}

Status Filter2D_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                      const float* kernel, FilterMaskSize mask, FilterAnchor anchor) {
  return Filter<C4>(src, srcStep, dst, dstStep, size, kernel, mask, anchor);
}

// Sums stay floats until the store, which rounds and saturates: 2.5 becomes 2, and 300 becomes
// 255.
Status Filter2D_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                     const float* kernel, FilterMaskSize mask, FilterAnchor anchor) {
  return Filter<C1>(src, srcStep, dst, dstStep, size, kernel, mask, anchor);
}

Status Filter2D_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                     const float* kernel, FilterMaskSize mask, FilterAnchor anchor) {
  return Filter<C4>(src, srcStep, dst, dstStep, size, kernel, mask, anchor);
}

// Quotients are rounded to nearest, ties to even. With divisor 16, a sum of 40 has quotient 2 and
// remainder 8; (8 + 0 + 7) >> 4 adds 0 and gives 2. A sum of 56 has quotient 3 and remainder 8; (8
// + 1 + 7) >> 4 adds 1 and gives 4.
Status FilterRowIntKernel_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                               const int32_t* kernel, int32_t kernelSize, int32_t anchor, int32_t divisor) {
  return Filter<C1>(src, srcStep, dst, dstStep, size, kernel, {kernelSize, 1}, {anchor, 0}, divisor);
}

Status FilterRowIntKernel_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                               const int32_t* kernel, int32_t kernelSize, int32_t anchor, int32_t divisor) {
  return Filter<C4>(src, srcStep, dst, dstStep, size, kernel, {kernelSize, 1}, {anchor, 0}, divisor);
}

Status FilterRowIntKernel_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                const int32_t* kernel, int32_t kernelSize, int32_t anchor, int32_t divisor) {
  return Filter<C4x>(src, srcStep, dst, dstStep, size, kernel, {kernelSize, 1}, {anchor, 0}, divisor);
}

Status FilterColumnIntKernel_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                  const int32_t* kernel, int32_t kernelSize, int32_t anchor, int32_t divisor) {
  return Filter<C1>(src, srcStep, dst, dstStep, size, kernel, {1, kernelSize}, {0, anchor}, divisor);
}

Status FilterColumnIntKernel_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                  const int32_t* kernel, int32_t kernelSize, int32_t anchor, int32_t divisor) {
  // As in FilterColumn_F32C4, a bad width is reported before a null pointer or a zero divisor.
  if (size.width <= 0) return Status::BadSize;
  return Filter<C4>(src, srcStep, dst, dstStep, size, kernel, {1, kernelSize}, {0, anchor}, divisor);
}

Status FilterColumnIntKernel_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                   const int32_t* kernel, int32_t kernelSize, int32_t anchor, int32_t divisor) {
  return Filter<C4x>(src, srcStep, dst, dstStep, size, kernel, {1, kernelSize}, {0, anchor}, divisor);
}

}  // namespace vorlinde::LEVEL
