// A half has a sign, 5 bits of exponent and 10 of fraction; a float has 8 and 23. Shifted by 13 bits, the magnitude of
// a half has its place in a float, but for the bias of the exponent.
#include "vector/half.h"

#include <algorithm>
#include <bit>
#include <cmath>

#include "core/fp_control.h"
#include "core/map_row.h"
#include "core/samples.h"
#include "vector/map_elements.h"

namespace vorlinde::LEVEL {
namespace {

constexpr int32_t kBias = (127 - 15) << 23;
constexpr int32_t kFloatInfinity = 0x7F800000, kHalfInfinity = 0x7C00;
constexpr int32_t kHalfNormal = 0x400;  // the least half whose exponent is not 0

inline float FromHalf(uint16_t half) {
  const int32_t magnitude = half & 0x7FFF;
  const int32_t quietNaN = magnitude > kHalfInfinity ? 0x400000 : 0;
  const int32_t bits = magnitude < kHalfNormal      ? std::bit_cast<int32_t>(static_cast<float>(magnitude) * 0x1p-24f)
                       : magnitude >= kHalfInfinity ? kFloatInfinity | magnitude << 13 | quietNaN
                                                    : (magnitude << 13) + kBias;
  return std::bit_cast<float>((half & 0x8000u) << 16 | bits);
}

// The thread must round as kMode says.
template <RoundingMode kMode>
inline int32_t ToHalf(float v) {
  constexpr bool kTruncate = kMode == RoundingMode::TowardZero;
  const auto allBits = std::bit_cast<uint32_t>(v);
  const int32_t sign = allBits >> 16 & 0x8000, magnitude = allBits & 0x7FFFFFFF;
  // The last bit of a float from 0.5 to 1 has the value of the last bit of a subnormal half.
  const int32_t subnormal =
      std::bit_cast<int32_t>(std::bit_cast<float>(magnitude) + 0.5f) - std::bit_cast<int32_t>(0.5f);
  const int32_t roundUp = kTruncate ? 0 : 0xFFF + (magnitude >> 13 & 1);
  const int32_t normal = (magnitude - kBias + roundUp) >> 13;
  const int32_t largest = kTruncate && magnitude < kFloatInfinity ? kHalfInfinity - 1 : kHalfInfinity;
  const int32_t nan = kTruncate ? 0x7E00 | (magnitude >> 13 & 0x1FF) : 0x7FFF;
  const int32_t bits = magnitude > kFloatInfinity                ? nan
                       : magnitude < kBias + (kHalfNormal << 13) ? subnormal
                       : normal > largest                        ? largest
                                                                 : normal;
  return sign | bits;
}

template <class Src>
void ToHalves(const Src* src, uint16_t* dst, int64_t count, RoundingMode mode) {
  const MxcsrScope scope = AcceptSpecialValues();
  if (mode == RoundingMode::TowardZero) {
    SetMxcsrRounding(kRoundTowardZero);
    MapElements(src, dst, count, [](Src v) { return ToHalf<RoundingMode::TowardZero>(v); });
  } else {
    SetMxcsrRounding(kRoundNearest);
    MapElements(src, dst, count, [](Src v) { return ToHalf<RoundingMode::NearestEven>(v); });
  }
}

}  // namespace

void VecConvertToF32Kernel_F16(const uint16_t* src, float* dst, int64_t count) {
  MapElements(src, dst, count, [](uint16_t half) { return FromHalf(half); });
}

void VecConvertToF16Kernel_F32(const float* src, uint16_t* dst, int64_t count, RoundingMode mode) {
  ToHalves(src, dst, count, mode);
}
void VecConvertToF16Kernel_S16(const int16_t* src, uint16_t* dst, int64_t count, RoundingMode mode) {
  ToHalves(src, dst, count, mode);
}

void VecConvertToS16Kernel_F16(const uint16_t* src, int16_t* dst, int64_t count, RoundingMode mode,
                               int32_t scaleFactor) {
  // From 17 on every finite half is less than one half, and gives 0 however the thread rounds. From -64 down every one
  // but 0 saturates.
  const float multiplier = std::ldexp(1.0f, -std::clamp(scaleFactor, -64, 17));
  const MxcsrScope scope = AcceptSpecialValues();
  if (mode == RoundingMode::TowardZero || scaleFactor >= 17) SetMxcsrRounding(kRoundTowardZero);
  const auto convert = [multiplier](int16_t* out, const uint16_t* in) {
    alignas(32) float values[16];
    for (int i = 0; i < 16; ++i) {
      const float v = FromHalf(Load(in + i));
      values[i] = v == v ? v * multiplier : 0;
    }
    StoreRounded<Rounding::NearestEven>(out, LoadAsWideFloats<16>(values));  // as the thread rounds
  };
  MapRow<16>(count, convert, dst, src);
}

}  // namespace vorlinde::LEVEL
