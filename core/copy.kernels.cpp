#include "core/copy.h"

#include "core/copy_row.h"
#include "core/map_row.h"
#include "core/simd.h"

namespace vorlinde::LEVEL {
namespace {

// `samples` elements for each pixel are copied one after another.
template <class Element>
Status CopyImage(const Element* src, int32_t srcStep, Element* dst, int32_t dstStep, ImageSize size, int samples) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  const int64_t rowBytes = int64_t{size.width} * samples * sizeof(Element);
  const RowRuns runs = JoinRows(size, RowStep{srcStep, rowBytes}, RowStep{dstStep, rowBytes});
  for (int64_t y = 0; y < runs.count; ++y) {
    CopyForward(Rows{src, srcStep}[y], Rows{dst, dstStep}[y], runs.length * samples);
  }
  return Status::Ok;
}

template <class Sample>
void CopyThreeOfFour(const Sample* src, Sample* dst, int64_t pixels) {
  constexpr int kBlock = 16 / sizeof(Sample);
  const __m128i fourth = sizeof(Sample) == 1 ? _mm_set1_epi32(0xFF << 24) : _mm_set1_epi64x(int64_t{0xFFFF} << 48);
  const auto copy = [fourth](Sample* out, const Sample* in, const Sample* old) {
    StoreBytes(out, Select(fourth, LoadBytes(old), LoadBytes(in)));
  };
  // The row ends with its last third sample: what follows need not belong to either image.
  MapRow<kBlock>(pixels * 4 - 1, copy, dst, src, dst);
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

void CopyRow_U8C4x(const uint8_t* src, uint8_t* dst, int64_t pixels) { CopyThreeOfFour(src, dst, pixels); }
void CopyRow_U16C4x(const uint16_t* src, uint16_t* dst, int64_t pixels) { CopyThreeOfFour(src, dst, pixels); }

}  // namespace vorlinde::LEVEL
