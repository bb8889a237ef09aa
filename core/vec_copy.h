// Copy, move and zero of one-dimensional runs. The C library's own routines are the fastest on every CPU, so these do
// not differ between CPU levels.
//
// Checks: null pointers, then a count that is not positive (BadSize).
#pragma once

#include <cstdint>

#include "core/status.h"

namespace vorlinde {

// The runs must not overlap.
Status VecCopy_U8(const uint8_t* src, uint8_t* dst, int32_t count);
Status VecCopy_F32(const float* src, float* dst, int32_t count);

// The runs may overlap.
Status VecMove_S16(const int16_t* src, int16_t* dst, int32_t count);
Status VecMove_S32(const int32_t* src, int32_t* dst, int32_t count);

Status VecZero_U8(uint8_t* dst, int32_t count);
Status VecZero_F32(float* dst, int32_t count);

}  // namespace vorlinde
