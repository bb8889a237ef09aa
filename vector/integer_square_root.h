// Square roots of integer runs, with integer results; and a table for bytes. The kernels check nothing; source and
// destination are the same run, or do not overlap.
#pragma once

#include "core/cpu_level.h"
#include "vector/complex.h"

namespace vorlinde {

// The exact root / 2^scaleFactor, rounded to nearest with ties to even, then saturated. Any factor will do. Negative
// elements give 0; the functions that return a flag return 1 if there was one, else 0.
VORLINDE_EACH_LEVEL(  //
    int32_t VecSqrtKernel_S16(const int16_t* src, int16_t* dst, int64_t count, int32_t scaleFactor);
    void VecSqrtKernel_U16(const uint16_t* src, uint16_t* dst, int64_t count, int32_t scaleFactor);
    int32_t VecSqrtKernel_S32S16(const int32_t* src, int16_t* dst, int64_t count, int32_t scaleFactor);
    int32_t VecSqrtKernel_S64S16(const int64_t* src, int16_t* dst, int64_t count, int32_t scaleFactor);
    int32_t VecSqrtKernel_S64(const int64_t* src, int64_t* dst, int64_t count, int32_t scaleFactor);)
VORLINDE_DISPATCH(VecSqrtKernel_S16);
VORLINDE_DISPATCH(VecSqrtKernel_U16);
VORLINDE_DISPATCH(VecSqrtKernel_S32S16);
VORLINDE_DISPATCH(VecSqrtKernel_S64S16);
VORLINDE_DISPATCH(VecSqrtKernel_S64);

// The principal root, as vector/square_root.h has it.
VORLINDE_EACH_LEVEL(
    // With |z| rounded to an integer first, and then the halves of |z| + re and |z| - re rounded up.
    void VecSqrtKernel_S16c(const S16c* src, S16c* dst, int64_t count);
    // Over 2^scaleFactor, in doubles: the roots of (|z| + re) / 2 and (|z| - re) / 2 are rounded as the thread is set
    // to round, then get their sign, and saturate.
    void VecSqrtScaledKernel_S16c(const S16c* src, S16c* dst, int64_t count, int32_t scaleFactor);
    // The same without a difference of nearly equal numbers: the smaller part is |im| / 2 over the larger one, and both
    // have their sign when they are rounded. Next to a tie, the two kernels may differ by one.
    void VecSqrtScaledStableKernel_S16c(const S16c* src, S16c* dst, int64_t count, int32_t scaleFactor);)
VORLINDE_DISPATCH(VecSqrtKernel_S16c);
VORLINDE_DISPATCH(VecSqrtScaledKernel_S16c);
VORLINDE_DISPATCH(VecSqrtScaledStableKernel_S16c);

// dst = table[src]
VORLINDE_EACH_LEVEL(  //
    void VecLookupKernel_U8(const uint8_t* src, uint8_t* dst, int64_t count, const uint8_t table[256]);)
VORLINDE_DISPATCH(VecLookupKernel_U8);

}  // namespace vorlinde
