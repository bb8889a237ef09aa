// Conversions of runs to and from half-precision floats, which are passed as their bits.
#pragma once

#include "vector/convert.h"

namespace vorlinde {

// The kernels check nothing. RoundingMode::TowardZero truncates; every other mode rounds to nearest, ties to even.
VORLINDE_EACH_LEVEL(
    // Exact. A signalling NaN becomes quiet.
    void VecConvertToF32Kernel_F16(const uint16_t* src, float* dst, int64_t count);
    // What lies beyond 65504 becomes infinite if it is rounded, and 65504 if it is truncated.
    void VecConvertToF16Kernel_F32(const float* src, uint16_t* dst, int64_t count, RoundingMode mode);
    void VecConvertToF16Kernel_S16(const int16_t* src, uint16_t* dst, int64_t count, RoundingMode mode);
    // Multiplies by 2^-scaleFactor first, saturates, and makes 0 of a NaN. Unless it truncates, this one rounds as the
    // calling thread is set to; from the factor 17 on, every finite half gives 0.
    void VecConvertToS16Kernel_F16(const uint16_t* src, int16_t* dst, int64_t count, RoundingMode mode,
                                   int32_t scaleFactor);)
VORLINDE_DISPATCH(VecConvertToF32Kernel_F16);
VORLINDE_DISPATCH(VecConvertToF16Kernel_F32);
VORLINDE_DISPATCH(VecConvertToF16Kernel_S16);
VORLINDE_DISPATCH(VecConvertToS16Kernel_F16);

}  // namespace vorlinde
