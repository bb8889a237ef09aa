// A scaled sum hands its rows to the vector kernel for its scale factor. A normalised product is formed in 16 bits,
// with a second image or with the constants of a pixel, repeated until they fill whole vectors.
#include "pixel/arithmetic_u8.h"

#include <algorithm>

#include "core/map_image.h"
#include "core/wide_bytes.h"
#include "vector/arithmetic.h"

namespace vorlinde::LEVEL {
namespace {

// Picks the vector kernel by the sign and size of the factor, which is at most 9 here. For a sum
// of 5, factor 1 gives 2.5 and so the even 2, and factor -1 gives 10.
void AddRow(const uint8_t* src, uint8_t* srcDst, int64_t count, int32_t scaleFactor) {
  if (scaleFactor == 0) {
    VecAddSat_U8InPlace(src, srcDst, count);
  } else if (scaleFactor == 1) {
    VecAddShiftRight1_U8InPlace(src, srcDst, count);
  } else if (scaleFactor > 1) {
    VecAddShiftRight_U8InPlace(src, srcDst, count, scaleFactor);
  } else {
    // The kernel takes a positive count of doublings. Eight are enough: a sum of 1 becomes 256 and
    // is cut to 255, and a sum of 0 stays 0, so a factor of -20 gives the same as -8. The limit
    // also keeps the negation of the smallest int32_t from overflowing.
    VecAddShiftLeft_U8InPlace(src, srcDst, count, -std::max(scaleFactor, -8));
  }
}

Status AddImageScaled(const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep, ImageSize size,
                      int32_t scaleFactor, PixelType type) {
  if (AnyNull(src, srcDst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  const int64_t rowBytes = RowSamples(type, size.width);
  const RowRuns runs = JoinRows(size, RowStep{srcStep, rowBytes}, RowStep{srcDstStep, rowBytes});
  for (int64_t y = 0; y < runs.count; ++y) {
    uint8_t* row = Rows{srcDst, srcDstStep}[y];
    // Factor 9 can still give 1: a sum of 257 is just over half of 512, while 256 is a tie and
    // goes to the even 0. Above 9 the source is not read.
    if (scaleFactor > 9) {
      std::memset(row, 0, RowSamples(type, runs.length));  // the largest sum, 510, is less than half of 2^10
    } else {
      AddRow(Rows{src, srcStep}[y], row, RowSamples(type, runs.length), scaleFactor);
    }
  }
  return Status::Ok;
}

template <PixelType kType>
void MultiplyImages(const uint8_t* src1, int32_t step1, const uint8_t* src2, int32_t step2, uint8_t* dst,
                    int32_t dstStep, ImageSize size) {
  const auto multiply = [](uint8_t* out, const uint8_t* a, const uint8_t* b) {
    // A sample of 255 leaves the other one unchanged; 10 * 50 / 255 is 1.96 and gives 1.
    StoreBytes(out, MulDiv255(LoadBytes(a), LoadBytes(b)));
  };
  // The fourth samples of type C4x are written back along with the colours, so nothing else may
  // change them during the call.
  MapImage<kType, 16, Fourth::Rewritten>(size, multiply, Rows{dst, dstStep}, Rows{src1, step1}, Rows{src2, step2});
}

template <PixelType kType>
void MultiplyConstants(const uint8_t* src, int32_t srcStep, const uint8_t* constants, uint8_t* dst, int32_t dstStep,
                       ImageSize size) {
  // A vector of 16 samples holds whole pixels of one or four samples, but not of three. Their
  // constants line up with the vectors again after 48 bytes: the first vector starts with constant
  // 0, the second with constant 1 and the third with constant 2.
  constexpr int kVectors = kType == PixelType::C3 ? 3 : 1;
  struct {
    __m128i vectors[kVectors];
  } repeated;
  uint8_t bytes[16 * kVectors];
  RepeatConstants<kType>(constants, bytes);
  for (int v = 0; v < kVectors; ++v) repeated.vectors[v] = LoadBytes(bytes + 16 * v);
  const auto multiply = [repeated](uint8_t* out, const uint8_t* in) {
    for (int v = 0; v < kVectors; ++v) {
      // In place, out and in are the same address. Each vector is stored over just the bytes it
      // was loaded from, so those still to be loaded are intact.
      StoreBytes(out + 16 * v, MulDiv255(LoadBytes(in + 16 * v), repeated.vectors[v]));
    }
  };
  // A block is as long as the repeated constants, so each one starts with the first channel. A
  // shorter block would shift the constants of type C3.
  MapImage<kType, 16 * kVectors, Fourth::Rewritten>(size, multiply, Rows{dst, dstStep}, Rows{src, srcStep});
}

}  // namespace

Status AddImageScaled_U8C1InPlace(const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep,
                                  ImageSize size, int32_t scaleFactor) {
  return AddImageScaled(src, srcStep, srcDst, srcDstStep, size, scaleFactor, PixelType::C1);
}
Status AddImageScaled_U8C4InPlace(const uint8_t* src, int32_t srcStep, uint8_t* srcDst, int32_t srcDstStep,
                                  ImageSize size, int32_t scaleFactor) {
  // A bad width is reported before a null pointer, a bad height after it.
  if (size.width <= 0) return Status::BadSize;
  return AddImageScaled(src, srcStep, srcDst, srcDstStep, size, scaleFactor, PixelType::C4);
}

void MultiplyNormalizedKernel_U8C1(const uint8_t* src1, int32_t step1, const uint8_t* src2, int32_t step2, uint8_t* dst,
                                   int32_t dstStep, ImageSize size) {
  MultiplyImages<PixelType::C1>(src1, step1, src2, step2, dst, dstStep, size);
}
void MultiplyNormalizedKernel_U8C4x(const uint8_t* src1, int32_t step1, const uint8_t* src2, int32_t step2,
                                    uint8_t* dst, int32_t dstStep, ImageSize size) {
  MultiplyImages<PixelType::C4x>(src1, step1, src2, step2, dst, dstStep, size);
}
void MultiplyConstantNormalizedKernel_U8C1(const uint8_t* src, int32_t srcStep, uint8_t constant, uint8_t* dst,
                                           int32_t dstStep, ImageSize size) {
  MultiplyConstants<PixelType::C1>(src, srcStep, &constant, dst, dstStep, size);
}
void MultiplyConstantNormalizedKernel_U8C3(const uint8_t* src, int32_t srcStep, const uint8_t constants[3],
                                           uint8_t* dst, int32_t dstStep, ImageSize size) {
  MultiplyConstants<PixelType::C3>(src, srcStep, constants, dst, dstStep, size);
}
void MultiplyConstantNormalizedKernel_U8C4(const uint8_t* src, int32_t srcStep, const uint8_t constants[4],
                                           uint8_t* dst, int32_t dstStep, ImageSize size) {
  MultiplyConstants<PixelType::C4>(src, srcStep, constants, dst, dstStep, size);
}
void MultiplyConstantNormalizedKernel_U8C4x(const uint8_t* src, int32_t srcStep, const uint8_t constants[3],
                                            uint8_t* dst, int32_t dstStep, ImageSize size) {
  MultiplyConstants<PixelType::C4x>(src, srcStep, constants, dst, dstStep, size);
}

Status MultiplyConstantNormalized_U8C4(const uint8_t* src, int32_t srcStep, const uint8_t constants[4], uint8_t* dst,
                                       int32_t dstStep, ImageSize size) {
  if (AnyNull(src, constants, dst)) return Status::NullPointer;
  // Steps must be positive here, although the kernel takes any. The kernel has no checks of its
  // own, so all three tests must come before it.
  if (srcStep <= 0 || dstStep <= 0) return Status::BadStep;
  if (size.IsEmpty()) return Status::BadSize;
  MultiplyConstantNormalizedKernel_U8C4(src, srcStep, constants, dst, dstStep, size);
  return Status::Ok;
}
Status MultiplyConstantNormalized_U8C4InPlace(const uint8_t constants[4], uint8_t* data, int32_t step, ImageSize size) {
  return MultiplyConstantNormalized_U8C4(data, step, constants, data, step, size);
}
Status MultiplyConstantNormalized_U8C1(const uint8_t* src, int32_t srcStep, uint8_t constant, uint8_t* dst,
                                       int32_t dstStep, ImageSize size) {
  // The constant comes by value, so only the images can be null.
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (srcStep <= 0 || dstStep <= 0) return Status::BadStep;
  if (size.IsEmpty()) return Status::BadSize;
  MultiplyConstantNormalizedKernel_U8C1(src, srcStep, constant, dst, dstStep, size);
  return Status::Ok;
}
Status MultiplyConstantNormalized_U8C1InPlace(uint8_t constant, uint8_t* data, int32_t step, ImageSize size) {
  return MultiplyConstantNormalized_U8C1(data, step, constant, data, step, size);
}

}  // namespace vorlinde::LEVEL
