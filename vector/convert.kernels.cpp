// Every conversion is a function of one element that compilers turn into vectors. The rounding mode is chosen once, in
// front of the loop.
#include "vector/convert.h"

#include "core/fp_control.h"
#include "vector/map_elements.h"
#include "vector/to_integer.h"

namespace vorlinde::LEVEL {
namespace {

// Converts runs between integers and floating point, and from 64-bit to 32-bit integers. The
// public functions with a Status reject null pointers and counts below 1, then call the unchecked
// kernels; this template does so for both unsigned targets, with Integer deduced from dst. The
// kernels pass MapElements a function of one element.
template <class Integer>
Status VecConvertToInteger(const float* src, Integer* dst, int32_t count, RoundingMode mode, int32_t scaleFactor) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  VecConvertToIntegerKernel(src, dst, count, mode, scaleFactor);
  return Status::Ok;
}

}  // namespace

template <class Dst, class Src>
void VecConvertToFloatKernel(const Src* src, Dst* dst, int64_t count) {
  // int32_t to float can round, since a float holds 24 significant bits: 16777217 has no exact
  // float. The other pairs instantiated below are exact.
  MapElements(src, dst, count, [](Src v) { return static_cast<Dst>(v); });
}

template <class Dst, class Src>
void VecConvertToIntegerKernel(const Src* src, Dst* dst, int64_t count, RoundingMode mode, int32_t scaleFactor) {
  const MxcsrScope scope = AcceptSpecialValues();
  if (mode == RoundingMode::TowardZero) {
    MapElements(src, dst, count, ToInteger<RoundingMode::TowardZero, Dst, Src>(scaleFactor));
  } else if (mode == RoundingMode::NearestEven) {
    // ToInteger drops the fraction here by adding and subtracting a large number, so the result
    // depends on the thread's rounding. Scale factor 1 turns 5 into 2.5, which gives 2;
    // NearestAway gives 3.
    SetMxcsrRounding(kRoundNearest);
    MapElements(src, dst, count, ToInteger<RoundingMode::NearestEven, Dst, Src>(scaleFactor));
  } else {
    MapElements(src, dst, count, ToInteger<RoundingMode::NearestAway, Dst, Src>(scaleFactor));
  }
}

void VecConvertToS32Kernel_S64(const int64_t* src, int32_t* dst, int64_t count, int32_t scaleFactor) {
  const int shift = std::clamp(scaleFactor, 0, 63);
  // Shift 0 makes this 0, so unscaled values gain nothing.
  const uint64_t half = (uint64_t{1} << shift) / 2;
  MapElements(src, dst, count, [=](int64_t v) {
    // Negating as unsigned keeps INT64_MIN valid, with magnitude 2^63; adding at most 2^62 cannot
    // wrap. For -5 and shift 1, (5 + 1) >> 1 = 3, which becomes -3.
    const uint64_t sign = v < 0, magnitude = ((sign ? -static_cast<uint64_t>(v) : v) + half) >> shift;
    // Negative values may reach one further, to 2^31, which is INT32_MIN once negated.
    const int64_t saturated = std::min(magnitude, uint64_t{INT32_MAX} + sign);
    return static_cast<int32_t>(sign ? -saturated : saturated);
  });
}

// The templates are defined in this source file, so other files can link only to the type pairs
// listed here. A new pair needs its own line.
template void VecConvertToFloatKernel(const int8_t*, float*, int64_t);
template void VecConvertToFloatKernel(const uint8_t*, float*, int64_t);
template void VecConvertToFloatKernel(const int16_t*, float*, int64_t);
template void VecConvertToFloatKernel(const uint16_t*, float*, int64_t);
template void VecConvertToFloatKernel(const int32_t*, float*, int64_t);
template void VecConvertToFloatKernel(const int32_t*, double*, int64_t);
template void VecConvertToIntegerKernel(const float*, int8_t*, int64_t, RoundingMode, int32_t);
template void VecConvertToIntegerKernel(const float*, uint8_t*, int64_t, RoundingMode, int32_t);
template void VecConvertToIntegerKernel(const float*, int16_t*, int64_t, RoundingMode, int32_t);
template void VecConvertToIntegerKernel(const float*, uint16_t*, int64_t, RoundingMode, int32_t);
template void VecConvertToIntegerKernel(const float*, int32_t*, int64_t, RoundingMode, int32_t);
template void VecConvertToIntegerKernel(const double*, int32_t*, int64_t, RoundingMode, int32_t);

Status VecConvertToF32_U16(const uint16_t* src, float* dst, int32_t count) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  VecConvertToFloatKernel(src, dst, count);
  return Status::Ok;
}
Status VecConvertToU8_F32(const float* src, uint8_t* dst, int32_t count, RoundingMode mode, int32_t scaleFactor) {
  return VecConvertToInteger(src, dst, count, mode, scaleFactor);
}
Status VecConvertToU16_F32(const float* src, uint16_t* dst, int32_t count, RoundingMode mode, int32_t scaleFactor) {
  return VecConvertToInteger(src, dst, count, mode, scaleFactor);
}

}  // namespace vorlinde::LEVEL
