// The exponential of runs. The conventions are those of vector/square_root.h.
#pragma once

#include "core/cpu_level.h"

namespace vorlinde {

// e^x for every element, within one unit in the last place, wherever it stands. 0 from x = -87.33655 down, where
// results would be subnormal; infinity from 88.72284 up. A quiet NaN gives 0xFFC00000, a signalling one counts as the
// infinity of its sign.
VORLINDE_EACH_LEVEL(  //
    Status VecExp_F32InPlace(float* data, int64_t count);
    void VecExpKernel_F32(const float* src, float* dst, int64_t count);)
VORLINDE_DISPATCH(VecExp_F32InPlace);
VORLINDE_DISPATCH(VecExpKernel_F32);

}  // namespace vorlinde
