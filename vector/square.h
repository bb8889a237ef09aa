// Squares of runs. The conventions are those of vector/square_root.h.
#pragma once

#include "core/cpu_level.h"
#include "vector/complex.h"

namespace vorlinde {

// Squares each element of a run within the run's own type. Floating-point squares, real or
// complex, take no scale factor; integer ones take one, which can bring large squares back into
// the range of the type. The in-place functions check their arguments, then run the kernel of
// their type with the data as both source and destination.
VORLINDE_EACH_LEVEL(  //
    Status VecSquare_F32InPlace(float* data, int64_t count);
    void VecSquareKernel_F32(const float* src, float* dst, int64_t count);
    void VecSquareKernel_F64(const double* src, double* dst, int64_t count);
    void VecSquareKernel_F32c(const F32c* src, F32c* dst, int64_t count);
    void VecSquareKernel_F64c(const F64c* src, F64c* dst, int64_t count);)
VORLINDE_DISPATCH(VecSquare_F32InPlace);
VORLINDE_DISPATCH(VecSquareKernel_F32);
VORLINDE_DISPATCH(VecSquareKernel_F64);
VORLINDE_DISPATCH(VecSquareKernel_F32c);
VORLINDE_DISPATCH(VecSquareKernel_F64c);

// The exact square / 2^scaleFactor, rounded to nearest with ties to even, then saturated. Any factor will do.
VORLINDE_EACH_LEVEL(  //
    Status VecSquare_U16InPlace(uint16_t* data, int64_t count, int32_t scaleFactor);
    void VecSquareKernel_U8(const uint8_t* src, uint8_t* dst, int64_t count, int32_t scaleFactor);
    void VecSquareKernel_U16(const uint16_t* src, uint16_t* dst, int64_t count, int32_t scaleFactor);
    void VecSquareKernel_S16(const int16_t* src, int16_t* dst, int64_t count, int32_t scaleFactor);
    void VecSquareKernel_S16c(const S16c* src, S16c* dst, int64_t count, int32_t scaleFactor);)
VORLINDE_DISPATCH(VecSquare_U16InPlace);
// With factor 1, a byte of 5 gives 25 / 2 = 12.5, a tie that goes to 12; with factor 0, 20 gives
// 400, which saturates to 255.
VORLINDE_DISPATCH(VecSquareKernel_U8);
VORLINDE_DISPATCH(VecSquareKernel_U16);
VORLINDE_DISPATCH(VecSquareKernel_S16);
VORLINDE_DISPATCH(VecSquareKernel_S16c);

}  // namespace vorlinde
