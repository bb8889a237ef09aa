#include "alpha/premultiply.h"

#include "alpha/blend.h"
#include "core/map_row.h"

namespace vorlinde::LEVEL {

Status PremultiplyAlpha_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  const auto premultiply = [](uint8_t* out, const uint8_t* in) {
    const Layer pixels = PixelLayer(LoadBytes(in));
    StoreBytes(out, MulDiv255(pixels.samples, pixels.premultiplier));
  };
  const int64_t rowBytes = int64_t{size.width} * 4;
  const RowRuns runs = JoinRows(size, RowStep{srcStep, rowBytes}, RowStep{dstStep, rowBytes});
  for (int64_t y = 0; y < runs.count; ++y) {
    MapRow<16>(runs.length * 4, premultiply, Rows{dst, dstStep}[y], Rows{src, srcStep}[y]);
  }
  return Status::Ok;
}

}  // namespace vorlinde::LEVEL
