// Row, column and 2-D filters with the caller's taps.
//
// All of them convolve: the kernel is applied mirrored, and the tap at the anchor meets the pixel in the destination's
// own place.
//
//   dst(x, y) = sum of tap(i, j) * src(x + anchor.x - i, y + anchor.y - j)
//
// A row filter has one row of taps, a column filter one column, and a 2-D kernel lies in memory row by row. The border
// is the caller's: kernel size - 1 - anchor pixels are read before the image and `anchor` pixels behind it. Any anchor
// is accepted; it only moves the window. The destination overlaps neither the source nor the kernel. Nothing is
// allocated. The C4x forms never write a fourth sample.
//
// Checks: null pointers; size and kernel size (both BadSize); the divisor, if there is one (ZeroDivisor); steps. The
// destination's step must hold a row, the source's a row with its left and right border, so neither may be negative.
// FilterColumn_F32C4 and FilterColumnIntKernel_U8C4 check the width before all else.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

VORLINDE_EACH_LEVEL(
    // Float taps. A sum starts at +0 and adds every product as a float, from the last tap to the first.
    Status FilterRow_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                           const float* kernel, int32_t kernelSize, int32_t anchor);
    Status FilterRow_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                           const float* kernel, int32_t kernelSize, int32_t anchor);
    Status FilterRow_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                            const float* kernel, int32_t kernelSize, int32_t anchor);
    Status FilterColumn_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                              const float* kernel, int32_t kernelSize, int32_t anchor);
    Status FilterColumn_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                              const float* kernel, int32_t kernelSize, int32_t anchor);
    Status FilterColumn_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                               const float* kernel, int32_t kernelSize, int32_t anchor);
    Status Filter2D_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                          const float* kernel, FilterMaskSize mask, FilterAnchor anchor);

    // The same sums, rounded to nearest with ties to even and saturated; NaN gives 0. The caller's rounding mode has no
    // effect on these, nor on the filters below.
    Status Filter2D_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                         const float* kernel, FilterMaskSize mask, FilterAnchor anchor);
    Status Filter2D_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                         const float* kernel, FilterMaskSize mask, FilterAnchor anchor);

    // Integer taps. A sum wraps at 32 bits; then it is divided, rounded to nearest with ties to even, and saturated.
    // Positive powers of two divide exactly. Other divisors multiply, float(sum) * (1.0f / divisor), which may miss a
    // tie: 91 / 14 gives 7.
    Status FilterRowIntKernel_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                   const int32_t* kernel, int32_t kernelSize, int32_t anchor, int32_t divisor);
    Status FilterRowIntKernel_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                   const int32_t* kernel, int32_t kernelSize, int32_t anchor, int32_t divisor);
    Status FilterRowIntKernel_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                    const int32_t* kernel, int32_t kernelSize, int32_t anchor, int32_t divisor);
    Status FilterColumnIntKernel_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                      ImageSize size, const int32_t* kernel, int32_t kernelSize, int32_t anchor,
                                      int32_t divisor);
    Status FilterColumnIntKernel_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                      ImageSize size, const int32_t* kernel, int32_t kernelSize, int32_t anchor,
                                      int32_t divisor);
    Status FilterColumnIntKernel_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                       ImageSize size, const int32_t* kernel, int32_t kernelSize, int32_t anchor,
                                       int32_t divisor);)
VORLINDE_DISPATCH(FilterRow_F32C1);
VORLINDE_DISPATCH(FilterRow_F32C4);
VORLINDE_DISPATCH(FilterRow_F32C4x);
VORLINDE_DISPATCH(FilterColumn_F32C1);
VORLINDE_DISPATCH(FilterColumn_F32C4);
VORLINDE_DISPATCH(FilterColumn_F32C4x);
VORLINDE_DISPATCH(Filter2D_F32C4);
VORLINDE_DISPATCH(Filter2D_U8C1);
VORLINDE_DISPATCH(Filter2D_U8C4);
VORLINDE_DISPATCH(FilterRowIntKernel_U8C1);
VORLINDE_DISPATCH(FilterRowIntKernel_U8C4);
VORLINDE_DISPATCH(FilterRowIntKernel_U8C4x);
VORLINDE_DISPATCH(FilterColumnIntKernel_U8C1);
VORLINDE_DISPATCH(FilterColumnIntKernel_U8C4);
VORLINDE_DISPATCH(FilterColumnIntKernel_U8C4x);

}  // namespace vorlinde
