// Minimum and maximum filters: each sample becomes the smallest or the largest of those in a rectangle around it.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

VORLINDE_EACH_LEVEL(
    // The window of pixel (x, y) starts at (x - anchor.x, y - anchor.y): the caller supplies the pixels around the
    // source. The fourth samples of the destination are not touched; those of the source are read, all but the last of
    // each row, and have no part in the result. The images must not overlap.
    //
    // Every result is a sample of its window, bit for bit. Each row of the window is searched from the left; then the
    // rows are, starting with the one whose number, counted from the top of the first window, is a multiple of the
    // mask's height, and wrapping around. Either search keeps the first of two zeros, and a NaN only if it comes first.
    //
    // Checks: null pointers; size; steps that are not positive; mask size; anchor; memory, of which the filter needs a
    // row for each row of the mask, and can have 2^31 - 1 bytes at most.
    Status MinFilter_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                           FilterMaskSize mask, FilterAnchor anchor);
    Status MaxFilter_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                           FilterMaskSize mask, FilterAnchor anchor);
    Status MinFilter_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                            FilterMaskSize mask, FilterAnchor anchor);
    Status MaxFilter_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                            FilterMaskSize mask, FilterAnchor anchor);

    // The same for U8 and F32 pixels of every type. Checks only the memory.
    template <Extreme kExtreme, class T, PixelType kType>
    Status MinMaxFilterRows(const T* src, int32_t srcStep, T* dst, int32_t dstStep, ImageSize size, FilterMaskSize mask,
                            FilterAnchor anchor);

    // The passes, for U8, S16, U16 and F32; they check nothing. They meet in a ring of rows, in which U16 samples have
    // their top bit flipped. All lengths count samples.

    // ringRow[i] is the extremum of src[i], src[i + distance], ... below src[i + span], for all i below `count`.
    template <Extreme kExtreme, class T>
    void MinMaxFilterRowPass(const T* src, T* ringRow, int64_t count, int64_t span, int64_t distance);
    // dst[i] is the extremum of sample i of the ring's `maskHeight` rows, which start `rowLength` apart.
    template <Extreme kExtreme, class T>
    void MinMaxFilterColumnPass(const T* ring, int64_t rowLength, T* dst, int64_t count, int32_t maskHeight);
    // The same for pixels of four samples, of which the fourth is not stored.
    template <Extreme kExtreme, class T>
    void MinMaxFilterColumnPass_C4x(const T* ring, int64_t rowLength, T* dst, int64_t pixels, int32_t maskHeight);)
VORLINDE_DISPATCH(MinFilter_U8C4x);
VORLINDE_DISPATCH(MaxFilter_U8C4x);
VORLINDE_DISPATCH(MinFilter_F32C4x);
VORLINDE_DISPATCH(MaxFilter_F32C4x);

}  // namespace vorlinde
