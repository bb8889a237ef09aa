// Conversions of runs from one element type to another.
#pragma once

#include "core/cpu_level.h"

namespace vorlinde {

enum class RoundingMode : int32_t {
  TowardZero = 0,
  NearestEven = 1,
  NearestAway = 2,  // ties away from zero; every other value means this, too
};

// Conversions to integers multiply by 2^-scaleFactor first, saturate, and make 0 of a NaN. A multiplier that is too
// large for the source type is infinite.
VORLINDE_EACH_LEVEL(
    // Checks: null pointers, count.
    Status VecConvertToF32_U16(const uint16_t* src, float* dst, int32_t count);
    Status VecConvertToU8_F32(const float* src, uint8_t* dst, int32_t count, RoundingMode mode, int32_t scaleFactor);
    Status VecConvertToU16_F32(const float* src, uint16_t* dst, int32_t count, RoundingMode mode, int32_t scaleFactor);

    // The kernels behind them check nothing.
    // From int8_t, uint8_t, int16_t, uint16_t or int32_t to float, and from int32_t to double.
    template <class Dst, class Src> void VecConvertToFloatKernel(const Src* src, Dst* dst, int64_t count);
    // From float to int8_t, uint8_t, int16_t, uint16_t or int32_t, and from double to int32_t.
    template <class Dst, class Src>
    void VecConvertToIntegerKernel(const Src* src, Dst* dst, int64_t count, RoundingMode mode, int32_t scaleFactor);
    // src / 2^scaleFactor, rounded to the nearest integer, ties away from zero, for scale factors from 0 to 63.
    void VecConvertToS32Kernel_S64(const int64_t* src, int32_t* dst, int64_t count, int32_t scaleFactor);)
VORLINDE_DISPATCH(VecConvertToF32_U16);
VORLINDE_DISPATCH(VecConvertToU8_F32);
VORLINDE_DISPATCH(VecConvertToU16_F32);
VORLINDE_DISPATCH(VecConvertToS32Kernel_S64);

}  // namespace vorlinde
