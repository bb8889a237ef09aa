// Square roots of runs of floats and of complex numbers.
//
// Functions of runs (Vec...) that return a Status check null pointers, then a count that is not positive (BadSize).
// Kernels (Vec...Kernel) check nothing. Source and destination are the same run, or do not overlap.
#pragma once

#include "core/cpu_level.h"
#include "vector/complex.h"

namespace vorlinde {

// Every element becomes its correctly rounded root. A negative one becomes the default NaN, 0xFFC00000 in single
// precision; zeros and NaNs keep their bits.
VORLINDE_EACH_LEVEL(
    // SqrtOfNegative if an element was negative.
    Status VecSqrt_F32InPlace(float* data, int64_t count);
    // Not 0 if an element was negative.
    int32_t VecSqrtKernel_F32(const float* src, float* dst, int64_t count);
    int32_t VecSqrtKernel_F64(const double* src, double* dst, int64_t count);)
VORLINDE_DISPATCH(VecSqrt_F32InPlace);
VORLINDE_DISPATCH(VecSqrtKernel_F32);
VORLINDE_DISPATCH(VecSqrtKernel_F64);

// The principal root: its real part is not negative, and its imaginary part has the sign of the element's, where zeros
// of both signs count as positive.
VORLINDE_EACH_LEVEL(  //
    void VecSqrtKernel_F32c(const F32c* src, F32c* dst, int64_t count);
    void VecSqrtKernel_F64c(const F64c* src, F64c* dst, int64_t count);)
VORLINDE_DISPATCH(VecSqrtKernel_F32c);
VORLINDE_DISPATCH(VecSqrtKernel_F64c);

}  // namespace vorlinde
