// The smallest and the largest samples of float images and runs, and where they are.
//
// An extreme starts as the first sample of its channel, and only a strictly smaller (larger) one replaces it. So a NaN
// is the result if it comes first, and is ignored anywhere else. The sign of an extreme that is zero is free.
//
// Results are one float for each channel. Steps may have either sign or be 0, and are not checked.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// Checks: null pointers, size.
VORLINDE_EACH_LEVEL(  //
    Status ImageMinMax_F32C1(const float* src, int32_t srcStep, ImageSize size, float* min, float* max);
    Status ImageMinMax_F32C4x(const float* src, int32_t srcStep, ImageSize size, float min[3], float max[3]);
    Status VecMin_F32(const float* src, int32_t count, float* min);
    Status VecMax_F32(const float* src, int32_t count, float* max);)
VORLINDE_DISPATCH(ImageMinMax_F32C1);
VORLINDE_DISPATCH(ImageMinMax_F32C4x);
VORLINDE_DISPATCH(VecMin_F32);
VORLINDE_DISPATCH(VecMax_F32);

// Kernels check nothing. Those of images need at least one pixel.
VORLINDE_EACH_LEVEL(
    // For all four types of pixel.
    template <PixelType kType>
    void ImageMinKernel_F32(const float* src, int32_t srcStep, int64_t width, int64_t height, float* min);
    template <PixelType kType>
    void ImageMaxKernel_F32(const float* src, int32_t srcStep, int64_t width, int64_t height, float* max);
    template <PixelType kType> void ImageMinMaxKernel_F32(const float* src, int32_t srcStep, int64_t width,
                                                          int64_t height, float* min, float* max);

    // Likewise. A row without pixels has the minimum FLT_MAX and the maximum -FLT_MAX.
    template <PixelType kType> void RowMin_F32(const float* src, int64_t width, float* min);
    template <PixelType kType> void RowMax_F32(const float* src, int64_t width, float* max);

    // The extreme, the first row that holds it, and its first column in that row.
    void ImageMinIndexKernel_F32C1(const float* src, int32_t srcStep, int32_t width, int32_t height, float* min,
                                   int32_t* column, int32_t* row);
    void ImageMaxIndexKernel_F32C1(const float* src, int32_t srcStep, int32_t width, int32_t height, float* max,
                                   int32_t* column, int32_t* row);

    // The first of `width` pixels whose sample equals `value`, or `width`. `src` points to the channel to search.
    // Both zeros are equal, and NaN equals nothing.
    template <PixelType kType> int32_t FindFirstEqual_F32(const float* src, int32_t width, float value);)
VORLINDE_DISPATCH(ImageMinIndexKernel_F32C1);
VORLINDE_DISPATCH(ImageMaxIndexKernel_F32C1);

}  // namespace vorlinde
