// Squares of runs. The conventions are those of vector/square_root.h.
#pragma once

#include "core/cpu_level.h"

namespace vorlinde {

VORLINDE_EACH_LEVEL(Status VecSquare_F32InPlace(float* data, int64_t count);
                    void VecSquareKernel_F32(const float* src, float* dst, int64_t count);)
VORLINDE_DISPATCH(VecSquare_F32InPlace);
VORLINDE_DISPATCH(VecSquareKernel_F32);

}  // namespace vorlinde
