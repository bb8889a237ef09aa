#include "alpha/compose.h"

#include "alpha/blend.h"
#include "core/map_row.h"

namespace vorlinde::LEVEL {

Status AlphaCompose_U8C4(const uint8_t* a, int32_t aStep, const uint8_t* b, int32_t bStep, uint8_t* dst,
                         int32_t dstStep, ImageSize size, AlphaCompositionOp op) {
  if (AnyNull(a, b, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (static_cast<uint32_t>(op) >= kAlphaCompositionOps) return Status::BadCompositionKind;
  const int64_t rowBytes = int64_t{size.width} * 4;
  const RowRuns runs = JoinRows(size, RowStep{aStep, rowBytes}, RowStep{bStep, rowBytes}, RowStep{dstStep, rowBytes});
  for (int64_t y = 0; y < runs.count; ++y) {
    ComposeRow_U8C4(Rows{a, aStep}[y], Rows{b, bStep}[y], Rows{dst, dstStep}[y], runs.length, op);
  }
  return Status::Ok;
}

void ComposeRow_U8C4(const uint8_t* a, const uint8_t* b, uint8_t* dst, int64_t pixels, AlphaCompositionOp op) {
  WithKind(op, [=]<AlphaCompositionOp kOp>() {
    const auto compose = [](uint8_t* out, const uint8_t* pixelsOfA, const uint8_t* pixelsOfB) {
      const Layer top = PixelLayer(LoadBytes(pixelsOfA)), bottom = PixelLayer(LoadBytes(pixelsOfB));
      __m128i result = Compose<kOp>(top, bottom);
      if (KeepsAlphaOfB(kOp)) result = Select(_mm_set1_epi32(0xFF << 24), bottom.samples, result);
      StoreBytes(out, result);
    };
    MapRow<16>(pixels * 4, compose, dst, a, b);
  });
}

}  // namespace vorlinde::LEVEL
