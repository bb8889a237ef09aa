// Mirrors images of 4-byte and 16-byte pixels.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

enum class MirrorAxis : int32_t {
  TopBottom = 0,  // turns the image upside down
  LeftRight = 1,
  Both = 2,  // half a turn
};

// Pixels move whole. Source and destination must not overlap. Steps may have either sign and are not checked.
VORLINDE_EACH_LEVEL(
    // Checks: null pointers; size, with at least two rows to exchange rows and two columns to exchange columns; axis.
    Status Mirror_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                       MirrorAxis axis);
    Status Mirror_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                        MirrorAxis axis);
    Status Mirror_U8C4InPlace(uint8_t * data, int32_t step, ImageSize size, MirrorAxis axis);
    Status Mirror_F32C4InPlace(float* data, int32_t step, ImageSize size, MirrorAxis axis);

    // Row kernels for pixels of 4, 8 and 16 bytes; they check nothing.
    // Pixel i of the source goes to the i-th pixel before `dstEnd`.
    template <int kPixelBytes> void ReverseCopy(const void* src, void* dstEnd, int64_t pixels);
    // Exchanges pixel i after `start` with the i-th pixel before `end`.
    template <int kPixelBytes> void SwapReverse(void* start, void* end, int64_t pixels);
    void SwapRowBytes(void* a, void* b, int64_t bytes);)
VORLINDE_DISPATCH(Mirror_U8C4);
VORLINDE_DISPATCH(Mirror_F32C4);
VORLINDE_DISPATCH(Mirror_U8C4InPlace);
VORLINDE_DISPATCH(Mirror_F32C4InPlace);

}  // namespace vorlinde
