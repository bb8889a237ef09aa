/*
 * Copies whole images in runs of elements, each of which CopyForward moves from its first element
 * to its last. The four image functions differ only in element type and samples per pixel, and
 * share one template that makes the checks. The row functions leave the fourth sample of each
 * pixel alone and check nothing here.
 */
#include "core/copy.h"

#include "core/copy_row.h"
#include "core/samples.h"

namespace vorlinde::LEVEL {
namespace {

// `samples` elements for each pixel are copied one after another.
template <class Element>
Status CopyImage(const Element* src, int32_t srcStep, Element* dst, int32_t dstStep, ImageSize size, int samples) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  const int64_t rowBytes = int64_t{size.width} * samples * sizeof(Element);
  // The loop goes by the runs that JoinRows returns, not by the height and width in `size`. A
  // run's length counts pixels, so it is multiplied by `samples` to give elements.
  const RowRuns runs = JoinRows(size, RowStep{srcStep, rowBytes}, RowStep{dstStep, rowBytes});
  for (int64_t y = 0; y < runs.count; ++y) {
    CopyForward(Rows{src, srcStep}[y], Rows{dst, dstStep}[y], runs.length * samples);
  }
  return Status::Ok;
}

}  // namespace

Status CopyImage_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return CopyImage(src, srcStep, dst, dstStep, size, 1);
}
Status CopyImage_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return CopyImage(src, srcStep, dst, dstStep, size, 4);
}
Status CopyImage_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size) {
  return CopyImage(src, srcStep, dst, dstStep, size, 1);
}
Status CopyImage_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size) {
  return CopyImage(src, srcStep, dst, dstStep, size, 4);
}

// The division turns a count of samples into whole pixels: 12 samples are 3 pixels.
void CopyRow_U8C4x(const uint8_t* src, uint8_t* dst, int64_t samples) { CopyThreeSamples(src, 4, dst, 4, samples / 4); }
void CopyRow_U16C4x(const uint16_t* src, uint16_t* dst, int64_t samples) {
  CopyThreeSamples(src, 4, dst, 4, samples / 4);
}
void CopyRow_F32C4x(const float* src, float* dst, int64_t samples) { CopyThreeSamples(src, 4, dst, 4, samples / 4); }

}  // namespace vorlinde::LEVEL
