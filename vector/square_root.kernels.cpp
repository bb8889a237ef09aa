#include "vector/square_root.h"

#include "core/map_row.h"
#include "core/simd.h"
#include "vector/fp_guard.h"

namespace vorlinde::LEVEL {

int32_t VecSqrtKernel_F32(const float* src, float* dst, int64_t count) {
  const KernelFpGuard guard;
  const Floats zero = AllFloats(0);
  auto negative = zero < zero;
  const auto root = [zero, &negative](float* out, const float* in) {
    const Floats v = LoadFloats(in);
    negative |= v < zero;
    StoreFloats(out, v != v ? v : Sqrt(v));
  };
  MapRow<kFloats>(count, root, dst, src);
  int32_t anyNegative = 0;
  for (int i = 0; i < kFloats; ++i) anyNegative |= negative[i];
  return anyNegative;
}

Status VecSqrt_F32InPlace(float* data, int64_t count) {
  if (AnyNull(data)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  return VecSqrtKernel_F32(data, data, count) == 0 ? Status::Ok : Status::SqrtOfNegative;
}

}  // namespace vorlinde::LEVEL
