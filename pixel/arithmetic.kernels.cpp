#include "pixel/arithmetic.h"

#include "vector/square.h"
#include "vector/square_root.h"

namespace vorlinde::LEVEL {
namespace {

// Runs an operation on the samples of each row, and returns the last answer that was not Ok.
Status ForEachRow(float* data, int32_t step, ImageSize size, Status (*operation)(float* samples, int64_t count)) {
  if (AnyNull(data)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (step <= 0) return Status::BadStep;
  const RowRuns runs = JoinRows(size, RowStep{step, int64_t{size.width} * 4 * int64_t{sizeof(float)}});
  Status result = Status::Ok;
  for (int64_t y = 0; y < runs.count; ++y) {
    const Status status = operation(Rows{data, step}[y], runs.length * 4);
    if (status != Status::Ok) result = status;
  }
  return result;
}

}  // namespace

Status Square_F32C4InPlace(float* data, int32_t step, ImageSize size) {
  return ForEachRow(data, step, size, VecSquare_F32InPlace);
}
Status Sqrt_F32C4InPlace(float* data, int32_t step, ImageSize size) {
  return ForEachRow(data, step, size, VecSqrt_F32InPlace);
}

}  // namespace vorlinde::LEVEL
