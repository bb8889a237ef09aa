// Square roots of float runs.
//
// Functions of runs (Vec...) that return a Status check null pointers, then a count that is not positive (BadSize).
// Kernels (Vec...Kernel) check nothing. Source and destination are the same run, or do not overlap.
#pragma once

#include "core/cpu_level.h"

namespace vorlinde {

// Every element becomes its correctly rounded root. A negative one becomes the NaN 0xFFC00000; zeros and NaNs keep their
// bits.
VORLINDE_EACH_LEVEL(
    // SqrtOfNegative if an element was negative.
    Status VecSqrt_F32InPlace(float* data, int64_t count);
    // Not 0 if an element was negative.
    int32_t VecSqrtKernel_F32(const float* src, float* dst, int64_t count);)
VORLINDE_DISPATCH(VecSqrt_F32InPlace);
VORLINDE_DISPATCH(VecSqrtKernel_F32);

}  // namespace vorlinde
