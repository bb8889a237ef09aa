// Sums and products of runs. The conventions are those of vector/square_root.h.
#pragma once

#include "core/cpu_level.h"

namespace vorlinde {

VORLINDE_EACH_LEVEL(
    // Elements times a constant. 1 copies them bit by bit, and 0 gives +0 whatever they are.
    Status VecMultiplyConstant_F32InPlace(float constant, float* data, int64_t count);
    Status VecMultiplyConstant_F32(const float* src, float constant, float* dst, int64_t count);
    // The plain product for every constant, 0 times infinity included.
    void VecMultiplyConstantKernel_F32InPlace(float constant, float* data, int64_t count);
    void VecMultiplyConstantKernel_F32(const float* src, float constant, float* dst, int64_t count);

    // srcDst += src.
    void VecAddKernel_F32InPlace(const float* src, float* srcDst, int64_t count);

    // srcDst = (src + srcDst) / 2^scale for bytes, rounded to nearest with ties to even, and at most 255.
    void VecAddSat_U8InPlace(const uint8_t* src, uint8_t* srcDst, int64_t count);                        // scale 0
    void VecAddShiftRight1_U8InPlace(const uint8_t* src, uint8_t* srcDst, int64_t count);                // scale 1
    void VecAddShiftRight_U8InPlace(const uint8_t* src, uint8_t* srcDst, int64_t count, int32_t shift);  // scale 1 to 9
    // Scale -1 to -8. From -8 down, every sum but 0 gives 255.
    void VecAddShiftLeft_U8InPlace(const uint8_t* src, uint8_t* srcDst, int64_t count, int32_t shift);)
VORLINDE_DISPATCH(VecMultiplyConstant_F32InPlace);
VORLINDE_DISPATCH(VecMultiplyConstant_F32);
VORLINDE_DISPATCH(VecMultiplyConstantKernel_F32InPlace);
VORLINDE_DISPATCH(VecMultiplyConstantKernel_F32);
VORLINDE_DISPATCH(VecAddKernel_F32InPlace);
VORLINDE_DISPATCH(VecAddSat_U8InPlace);
VORLINDE_DISPATCH(VecAddShiftRight1_U8InPlace);
VORLINDE_DISPATCH(VecAddShiftRight_U8InPlace);
VORLINDE_DISPATCH(VecAddShiftLeft_U8InPlace);

}  // namespace vorlinde
