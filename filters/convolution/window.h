// The window of a convolution: the source pixels that make one destination pixel. Its first pixel, at the top left,
// meets the kernel's last tap. Kernels get the source as the window of the first destination pixel, and know no anchor.
#pragma once

#include "core/image.h"
#include "core/status.h"

namespace vorlinde {

// At least one tap, row by row.
template <class Tap>
struct FilterKernel {
  const Tap* taps;
  FilterMaskSize size;
};

// What a row of sums starts from: zero, or the values that it holds.
enum class SumStart { Zero, Accumulator };

// The arguments of a convolution, whatever its types.
struct ConvolutionArguments {
  Rows<const void> src, dst;
  ImageSize size;
  int32_t pixelBytes;
  FilterKernel<void> kernel;
  FilterAnchor anchor;
  int32_t divisor;
};

// Makes the checks of convolution.h and, if they pass, finds the window of the first destination pixel.
Status FindFirstWindow(const ConvolutionArguments& arguments, const void** window);

}  // namespace vorlinde
