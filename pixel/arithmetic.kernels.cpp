// The constants of a pixel are repeated until they fill a vector, so an image is no more than a run of samples.
#include "pixel/arithmetic.h"

#include "core/map_image.h"
#include "vector/square.h"
#include "vector/square_root.h"

namespace vorlinde::LEVEL {
namespace {

// Pixels whose fourth sample is 0: whatever it was, it raises no floating-point exception now.
Floats WithoutFourth(Floats pixels) {
  // Comparing two vectors gives an integer vector with lanes as wide as a float, the type that a
  // bit mask needs.
  decltype(pixels < pixels) isColor;
  // Lanes 3, 7 and so on are fourth samples and keep no bits. A lane of -1 has all bits set, so a
  // colour passes the mask unchanged.
  for (int i = 0; i < kFloats; ++i) isColor[i] = i % 4 == 3 ? 0 : -1;
  return AsWritten(Floats(decltype(isColor)(pixels) & isColor));
}

// Combines each sample with the constant of its channel.
template <PixelType kType, class Operation>
Status Combine(const float* src, int32_t srcStep, const float* constants, float* dst, int32_t dstStep, ImageSize size,
               Operation operation) {
  if (AnyNull(src, constants, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  float repeated[kFloats];
  RepeatConstants<kType>(constants, repeated);
  // The constants are loaded once and every call uses the same vector: lane i meets constant i.
  // That holds only while each block starts with the first channel of a pixel.
  const auto combine = [operation, all = LoadFloats(repeated)](float* out, const float* in) {
    StoreFloats(out, operation(kType == PixelType::C4x ? WithoutFourth(LoadFloats(in)) : LoadFloats(in), all));
  };
  // An in-place call has the same rows on both sides. The operation loads its whole vector before
  // it stores, so this does no harm. The pixel type goes along so that the fourth samples of type
  // C4x stay unwritten.
  MapImage<kType, kFloats>(size, combine, Rows{dst, dstStep}, Rows{src, srcStep});
  return Status::Ok;
}

constexpr auto kMultiply = [](Floats a, Floats b) { return a * b; };
constexpr auto kAdd = [](Floats a, Floats b) { return a + b; };

template <PixelType kType>
Status AddImage(const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, ImageSize size) {
  if (AnyNull(src, srcDst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  const auto add = [](float* out, const float* a, const float* b) { StoreFloats(out, LoadFloats(a) + LoadFloats(b)); };
  // The destination is listed twice: as the rows to write, and as read-only rows for the operand
  // a. The type is spelled out because srcDst points to non-const samples.
  MapImage<kType, kFloats>(size, add, Rows{srcDst, srcDstStep}, Rows<const float>{srcDst, srcDstStep},
                           Rows{src, srcStep});
  return Status::Ok;
}

// Runs an operation on the samples of each row and returns its last answer that was not Ok.
Status ForEachRow(float* data, int32_t step, ImageSize size, Status (*operation)(float* samples, int64_t count)) {
  if (AnyNull(data)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  // In this file only square and root test the step. A null pointer or an empty size is reported
  // first.
  if (step <= 0) return Status::BadStep;
  // The width is widened before it is multiplied: from 2^27 pixels on, a row of 16-byte pixels has
  // at least 2^31 bytes, too many for an int32_t.
  const RowRuns runs = JoinRows(size, RowStep{step, int64_t{size.width} * 4 * int64_t{sizeof(float)}});
  Status result = Status::Ok;
  for (int64_t y = 0; y < runs.count; ++y) {
    const Status status = operation(Rows{data, step}[y], runs.length * 4);
    // A bad row does not end the loop: the rows after it are still computed, and their Ok does not
    // hide its status.
    if (status != Status::Ok) result = status;
  }
  return result;
}

}  // namespace

Status MultiplyConstant_F32C1(const float* src, int32_t srcStep, float constant, float* dst, int32_t dstStep,
                              ImageSize size) {
  return Combine<PixelType::C1>(src, srcStep, &constant, dst, dstStep, size, kMultiply);
}
Status MultiplyConstant_F32C4(const float* src, int32_t srcStep, const float constants[4], float* dst, int32_t dstStep,
                              ImageSize size) {
  return Combine<PixelType::C4>(src, srcStep, constants, dst, dstStep, size, kMultiply);
}
Status MultiplyConstant_F32C4x(const float* src, int32_t srcStep, const float constants[3], float* dst, int32_t dstStep,
                               ImageSize size) {
  return Combine<PixelType::C4x>(src, srcStep, constants, dst, dstStep, size, kMultiply);
}
Status AddConstant_F32C4x(const float* src, int32_t srcStep, const float constants[3], float* dst, int32_t dstStep,
                          ImageSize size) {
  return Combine<PixelType::C4x>(src, srcStep, constants, dst, dstStep, size, kAdd);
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
  return AddImage<PixelType::C1>(src, srcStep, srcDst, srcDstStep, size);
}
Status AddImage_F32C4InPlace(const float* src, int32_t srcStep, float* srcDst, int32_t srcDstStep, ImageSize size) {
  // The width goes first: a width of 0 with a null pointer gives BadSize here, but NullPointer in
  // the C1 version. The height is tested after the pointers, in AddImage.
  if (size.width <= 0) return Status::BadSize;
  return AddImage<PixelType::C4>(src, srcStep, srcDst, srcDstStep, size);
}

Status Square_F32C4InPlace(float* data, int32_t step, ImageSize size) {
  return ForEachRow(data, step, size, VecSquare_F32InPlace);
}
Status Sqrt_F32C4InPlace(float* data, int32_t step, ImageSize size) {
  return ForEachRow(data, step, size, VecSqrt_F32InPlace);
}

}  // namespace vorlinde::LEVEL
