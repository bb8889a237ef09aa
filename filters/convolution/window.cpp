/*
 * Tests pointers, sizes, divisor and steps in that order, then moves from the source pointer to
 * the first window's top left pixel; a failed test leaves the output unwritten.
 */
#include "filters/convolution/window.h"

namespace vorlinde {

Status FindFirstWindow(const ConvolutionArguments& arguments, const void** window) {
  const auto& [src, dst, size, pixelBytes, kernel, anchor, divisor] = arguments;
  if (AnyNull(src.first, dst.first, kernel.taps)) return Status::NullPointer;
  if (size.IsEmpty() || kernel.size.IsEmpty()) return Status::BadSize;
  if (divisor == 0) return Status::ZeroDivisor;
  const int64_t borderColumns = kernel.size.width - 1, borderRows = kernel.size.height - 1;
  // 10 pixels under a kernel 5 wide need 14 in each source row.
  if (!StepHoldsRow(src.step, size.width + borderColumns, pixelBytes) ||
      !StepHoldsRow(dst.step, size.width, pixelBytes)) {
    return Status::BadStep;
  }
  *window = static_cast<const char*>(src[anchor.y - borderRows]) + (anchor.x - borderColumns) * pixelBytes;
  return Status::Ok;
}

}  // namespace vorlinde
