#include "vector/square.h"

#include "core/map_row.h"
#include "core/simd.h"

namespace vorlinde::LEVEL {

void VecSquareKernel_F32(const float* src, float* dst, int64_t count) {
  const auto square = [](float* out, const float* in) { StoreFloats(out, LoadFloats(in) * LoadFloats(in)); };
  MapRow<kFloats>(count, square, dst, src);
}

Status VecSquare_F32InPlace(float* data, int64_t count) {
  if (AnyNull(data)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  VecSquareKernel_F32(data, data, count);
  return Status::Ok;
}

}  // namespace vorlinde::LEVEL
