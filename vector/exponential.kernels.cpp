// e^x = 2^k * e^r, where k is the integer next to x / ln 2, so that |r| <= ln 2 / 2. There
//
//   e^r = (120 + 60 r + 12 r^2 + r^3) / (120 - 60 r + 12 r^2 - r^3)
//
// is right to 6e-9, a tenth of what the one rounding to a float may cost.
#include "vector/exponential.h"

#include <bit>
#include <cmath>

#include "core/fp_control.h"
#include "vector/map_elements.h"

namespace vorlinde::LEVEL {
namespace {

// For x from -87.33654 to 88.72283: the result is finite and normal, so adding k to its exponent multiplies it by 2^k.
float ExpInRange(float x) {
  const double scaled = x * 1.4426950408889634;
  const auto k = static_cast<int32_t>(scaled + std::copysign(0.5, scaled));
  const double r = x - k * 0.6931471805599453, square = r * r;
  const double even = (square + 10) * 12, odd = (square + 60) * r;
  const auto power = static_cast<float>((even + odd) / (even - odd));
  return std::bit_cast<float>(std::bit_cast<int32_t>(power) + k * (1 << 23));
}

float Exp(float x) {
  constexpr uint32_t kQuietNaN = 0x7FC00000, kInfinity = 0x7F800000, kDefaultNaN = 0xFFC00000;
  const auto bits = std::bit_cast<uint32_t>(x);
  const bool vanishes = bits >= 0xC2AEAC50, overflows = bits >= 0x42B17218 && bits <= 0x7FFFFFFF;
  const float regular = ExpInRange(vanishes || overflows ? 0 : x);
  const float result = vanishes ? 0 : overflows ? std::bit_cast<float>(kInfinity) : regular;
  return (bits & kQuietNaN) == kQuietNaN ? std::bit_cast<float>(kDefaultNaN) : result;
}

}  // namespace

void VecExpKernel_F32(const float* src, float* dst, int64_t count) {
  const MxcsrScope scope = AcceptSpecialValues();
  SetMxcsrRounding(kRoundNearest);
  MapElements(src, dst, count, Exp);
}

Status VecExp_F32InPlace(float* data, int64_t count) {
  if (AnyNull(data)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  VecExpKernel_F32(data, data, count);
  return Status::Ok;
}

}  // namespace vorlinde::LEVEL
