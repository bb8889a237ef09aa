#include "pixel/arithmetic.h"

#include "core/map_row.h"
#include "core/simd.h"
#include "vector/arithmetic.h"
#include "vector/square.h"
#include "vector/square_root.h"

namespace vorlinde::LEVEL {
namespace {

// Combines each sample with the constant of its channel. One constant serves one-channel images, three serve C4x.
template <int kConstants, class Operation>
Status Combine(const float* src, int32_t srcStep, const float* constants, float* dst, int32_t dstStep, ImageSize size,
               Operation operation) {
  if (AnyNull(src, constants, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  constexpr int kSamples = kConstants == 1 ? 1 : 4;
  float repeated[kFloats] = {}, isFourth[kFloats] = {};
  for (int i = 0; i < kFloats; ++i) {
    if (i % kSamples < kConstants) {
      repeated[i] = constants[i % kSamples];
    } else {
      isFourth[i] = 1;
    }
  }
  const Floats all = LoadFloats(repeated);
  const auto fourth = LoadFloats(isFourth) != AllFloats(0);
  const int64_t rowBytes = int64_t{size.width} * kSamples * sizeof(float);
  const RowRuns runs = JoinRows(size, RowStep{srcStep, rowBytes}, RowStep{dstStep, rowBytes});
  for (int64_t y = 0; y < runs.count; ++y) {
    const float* in = Rows{src, srcStep}[y];
    float* out = Rows{dst, dstStep}[y];
    if constexpr (kConstants == 3) {
      const auto combine = [=](float* result, const float* v, const float* old) {
        StoreFloats(result, fourth ? LoadFloats(old) : operation(LoadFloats(v), all));
      };
      MapRow<kFloats>(runs.length * 4 - 1, combine, out, in, out);
    } else {
      const auto combine = [=](float* result, const float* v) { StoreFloats(result, operation(LoadFloats(v), all)); };
      MapRow<kFloats>(runs.length * kSamples, combine, out, in);
    }
  }
  return Status::Ok;
}

constexpr auto kMultiply = [](Floats a, Floats b) { return a * b; };
constexpr auto kAdd = [](Floats a, Floats b) { return a + b; };

Status AddImage(const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, ImageSize size, int samples) {
  if (AnyNull(src, srcDst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  const int64_t rowBytes = int64_t{size.width} * samples * sizeof(float);
  const RowRuns runs = JoinRows(size, RowStep{srcStep, rowBytes}, RowStep{srcDstStep, rowBytes});
  for (int64_t y = 0; y < runs.count; ++y) {
    VecAddKernel_F32InPlace(Rows{src, srcStep}[y], Rows{srcDst, srcDstStep}[y], runs.length * samples);
  }
  return Status::Ok;
}

// Runs an operation on the samples of each row and returns its last answer that was not Ok.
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

Status MultiplyConstant_F32C1(const float* src, int32_t srcStep, float constant, float* dst, int32_t dstStep,
                              ImageSize size) {
  return Combine<1>(src, srcStep, &constant, dst, dstStep, size, kMultiply);
}
Status MultiplyConstant_F32C4(const float* src, int32_t srcStep, const float constants[4], float* dst, int32_t dstStep,
                              ImageSize size) {
  return Combine<4>(src, srcStep, constants, dst, dstStep, size, kMultiply);
}
Status MultiplyConstant_F32C4x(const float* src, int32_t srcStep, const float constants[3], float* dst, int32_t dstStep,
                               ImageSize size) {
  return Combine<3>(src, srcStep, constants, dst, dstStep, size, kMultiply);
}
Status AddConstant_F32C4x(const float* src, int32_t srcStep, const float constants[3], float* dst, int32_t dstStep,
                          ImageSize size) {
  return Combine<3>(src, srcStep, constants, dst, dstStep, size, kAdd);
}
Status MultiplyConstant_F32C1InPlace(float constant, float* data, int32_t step, ImageSize size) {
  return MultiplyConstant_F32C1(data, step, constant, data, step, size);
}
Status MultiplyConstant_F32C4InPlace(const float constants[4], float* data, int32_t step, ImageSize size) {
  return MultiplyConstant_F32C4(data, step, constants, data, step, size);
}
Status MultiplyConstant_F32C4xInPlace(const float constants[3], float* data, int32_t step, ImageSize size) {
  return MultiplyConstant_F32C4x(data, step, constants, data, step, size);
}
Status AddConstant_F32C4xInPlace(const float constants[3], float* data, int32_t step, ImageSize size) {
  return AddConstant_F32C4x(data, step, constants, data, step, size);
}

Status AddImage_F32C1InPlace(const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, ImageSize size) {
  return AddImage(src, srcStep, srcDst, srcDstStep, size, 1);
}
Status AddImage_F32C4InPlace(const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, ImageSize size) {
  if (size.width <= 0) return Status::BadSize;
  return AddImage(src, srcStep, srcDst, srcDstStep, size, 4);
}

Status Square_F32C4InPlace(float* data, int32_t step, ImageSize size) {
  return ForEachRow(data, step, size, VecSquare_F32InPlace);
}
Status Sqrt_F32C4InPlace(float* data, int32_t step, ImageSize size) {
  return ForEachRow(data, step, size, VecSqrt_F32InPlace);
}

}  // namespace vorlinde::LEVEL
