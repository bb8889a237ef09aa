// Between bytes and floats a range conversion is one multiplication and one addition, sixteen samples at a time.
// Between bytes and longer integers it is exact integer arithmetic.
#include "pixel/range.h"

#include <limits>
#include <type_traits>

#include "core/fp_control.h"
#include "core/map_image.h"
#include "core/samples.h"

namespace vorlinde::LEVEL {
namespace {

Status CheckArguments(float range, const void* src, int32_t srcStep, const void* dst, int32_t dstStep, ImageSize size) {
  if (range <= 0) return Status::BadRange;  // NaN passes
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (srcStep <= 0 || dstStep <= 0) return Status::BadStep;
  return Status::Ok;
}

template <PixelType kType>
Status ScaleToF32(const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, float min,
                  float max) {
  const float range = max - min;
  const Status status = CheckArguments(range, src, srcStep, dst, dstStep, size);
  if (status != Status::Ok) return status;
  const auto scale = [factor = AllFloats(range / 255), offset = AllFloats(min)](float* out, const uint8_t* in) {
    const auto samples = LoadAsWideFloats<16>(in);
    for (int i = 0; i < samples.kVectors; ++i) StoreFloats(out + i * kFloats, samples[i] * factor + offset);
  };
  MapImage<kType, 16>(size, scale, Rows{dst, dstStep}, Rows{src, srcStep});
  return Status::Ok;
}

// With t = v * factor + offset + 0.5, the byte is t without its fraction; a whole odd t comes from a tie and belongs to
// the even byte below it. That is t - 0.5, rounded to the nearest integer and of two to the even one. In a narrow range
// far from zero, t has lost its last bits and could miss 255 at the upper end.
// The function is not inlined, so that all of its arithmetic rounds as its caller has set it.
template <PixelType kType>
[[gnu::noinline]] void ScaleImageToU8(const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                      float min, float max) {
  const float factor = 255 / (max - min), offset = (0 - factor) * min + 0.5f;
  const auto scale = [=](uint8_t* out, const float* in) {
    auto samples = LoadAsWideFloats<16>(in);
    for (auto& v : samples.vectors) v = (v >= max ? AllFloats(256) : v * factor + offset) - 0.5f;
    // What does not fit is NaN or far below the range. It becomes the lowest integer, and so the 0 that it should be.
    StoreSaturated(out, RoundInRange<Rounding::NearestEven, uint8_t>(samples));
  };
  MapImage<kType, 16>(size, scale, Rows{dst, dstStep}, Rows{src, srcStep});
}

template <PixelType kType>
Status ScaleToU8(const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size, float min,
                 float max) {
  const Status status = CheckArguments(max - min, src, srcStep, dst, dstStep, size);
  if (status != Status::Ok) return status;
  const MxcsrScope scope = AcceptSpecialValues();
  SetMxcsrRounding(kRoundNearest);
  ScaleImageToU8<kType>(src, srcStep, dst, dstStep, size, min, max);
  return Status::Ok;
}

}  // namespace

Status ScaleToF32_U8C1(const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, float min,
                       float max) {
  return ScaleToF32<PixelType::C1>(src, srcStep, dst, dstStep, size, min, max);
}
Status ScaleToF32_U8C4(const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, float min,
                       float max) {
  return ScaleToF32<PixelType::C4>(src, srcStep, dst, dstStep, size, min, max);
}
Status ScaleToF32_U8C4x(const uint8_t* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, float min,
                        float max) {
  return ScaleToF32<PixelType::C4x>(src, srcStep, dst, dstStep, size, min, max);
}

Status ScaleToU8_F32C1(const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size, float min,
                       float max) {
  return ScaleToU8<PixelType::C1>(src, srcStep, dst, dstStep, size, min, max);
}
Status ScaleToU8_F32C4(const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size, float min,
                       float max) {
  return ScaleToU8<PixelType::C4>(src, srcStep, dst, dstStep, size, min, max);
}
Status ScaleToU8_F32C4x(const float* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size, float min,
                        float max) {
  return ScaleToU8<PixelType::C4x>(src, srcStep, dst, dstStep, size, min, max);
}

// The highest value of an unsigned type is a multiple of 255: 257 and 16843009 repeat a byte in all bytes of the
// sample.
template <class Dst>
void ScaleRowFromU8(const uint8_t* src, Dst* dst, int64_t count) {
  using Unsigned = std::make_unsigned_t<Dst>;
  constexpr uint32_t kStep = std::numeric_limits<Unsigned>::max() / 255;
  constexpr auto kMin = static_cast<uint32_t>(std::numeric_limits<Dst>::min());
  for (int64_t i = 0; i < count; ++i) Store(dst + i, static_cast<Dst>(src[i] * kStep + kMin));
}

// For a sample of N bits that counts from 0, round(v / kStep) is (255 * v + 2^(N-1) + 127) / 2^N without its fraction.
template <class Src, PixelType kType>
void ScaleRowToU8(const Src* src, uint8_t* dst, int64_t count) {
  using Unsigned = std::make_unsigned_t<Src>;
  using Wide = std::conditional_t<sizeof(Src) == 2, uint32_t, uint64_t>;
  constexpr int kBits = 8 * sizeof(Src);
  constexpr auto kMin = static_cast<Unsigned>(std::numeric_limits<Src>::min());
  for (int64_t i = 0; i < count; ++i) {
    if (kType == PixelType::C4x && i % 4 == 3) continue;
    const Wide v = static_cast<Unsigned>(Load(src + i) - kMin);
    dst[i] = static_cast<uint8_t>((255 * v + (Wide{1} << (kBits - 1)) + 127) >> kBits);
  }
}

template void ScaleRowFromU8(const uint8_t*, int32_t*, int64_t);
template void ScaleRowFromU8(const uint8_t*, int16_t*, int64_t);
template void ScaleRowFromU8(const uint8_t*, uint16_t*, int64_t);
template void ScaleRowToU8<int32_t, PixelType::C1>(const int32_t*, uint8_t*, int64_t);
template void ScaleRowToU8<int16_t, PixelType::C1>(const int16_t*, uint8_t*, int64_t);
template void ScaleRowToU8<uint16_t, PixelType::C1>(const uint16_t*, uint8_t*, int64_t);
template void ScaleRowToU8<int32_t, PixelType::C4x>(const int32_t*, uint8_t*, int64_t);
template void ScaleRowToU8<int16_t, PixelType::C4x>(const int16_t*, uint8_t*, int64_t);
template void ScaleRowToU8<uint16_t, PixelType::C4x>(const uint16_t*, uint8_t*, int64_t);

}  // namespace vorlinde::LEVEL
