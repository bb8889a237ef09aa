// Sums and means of float images, and of runs.
//
// The order of all additions is fixed, and does not depend on an address. A sum "in N lanes" adds element i to lane
// i mod N, from the first element to the last, and merges the lanes at the end.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"
#include "vector/complex.h"

namespace vorlinde {

// Whether levels 1 to 4 may add in single precision before they go on in double. Level 0 never does. For images they do
// unless the hint is Accurate; for runs, only if it is Fast. Where they do not, they return the bits of level 0.
enum class AccuracyHint : int32_t { None = 0, Fast = 1, Accurate = 2 };

// Images give one double for each channel: the samples added in order, or ImageSumRows_F32 if the hint allows it. A
// mean is the sum times 1 / (width * height). Steps may have either sign or be 0, and are not checked.
// Checks: null pointers, size.
VORLINDE_EACH_LEVEL(
    Status ImageSumKernel_F32C4(const float* src, int32_t srcStep, ImageSize size, double sum[4], AccuracyHint hint);
    Status ImageSumC4x(const float* src, int32_t srcStep, ImageSize size, double sum[3], AccuracyHint hint);
    Status ImageMean_F32C4(const float* src, int32_t srcStep, ImageSize size, double mean[4], AccuracyHint hint);
    Status ImageMean_F32C4x(const float* src, int32_t srcStep, ImageSize size, double mean[3], AccuracyHint hint);

    // Adds whole groups of four elements in two lanes of doubles, and then the others in order; or takes
    // VecSumHint_F32 if the hint allows it.
    Status VecMean_F32(const float* src, int32_t count, float* mean, AccuracyHint hint);)
VORLINDE_DISPATCH(ImageSumKernel_F32C4);
VORLINDE_DISPATCH(ImageSumC4x);
VORLINDE_DISPATCH(ImageMean_F32C4);
VORLINDE_DISPATCH(ImageMean_F32C4x);
VORLINDE_DISPATCH(VecMean_F32);

// Kernels check nothing. The counts of complex runs are in pairs.
VORLINDE_EACH_LEVEL(
    // Each row in lanes of floats (16 for C1, 12 for C3, 8 for C4 and C4x), and the rows in double.
    template <PixelType kType>
    void ImageSumRows_F32(const float* src, int32_t srcStep, int64_t width, int64_t height, double* sum);

    // Blocks of 32768 floats in 16 lanes of floats, and the blocks in double.
    double VecSumBlocked_F32(const float* src, int64_t count);  //
    F64c VecSumBlocked_F32c(const F32c* src, int64_t count);
    // In eight lanes of doubles.
    double VecSumDouble_F32(const float* src, int64_t count);  //
    F64c VecSumDouble_F32c(const F32c* src, int64_t count);    //
    double VecSum_F64(const double* src, int64_t count);       //
    F64c VecSum_F64c(const F64c* src, int64_t count);
    // VecSumBlocked_F32 if the hint allows it, or else VecSumDouble_F32; rounded to a float.
    double VecSumHint_F32(const float* src, int64_t count, AccuracyHint hint);
    // The result of VecMean_F32, for at least one element.
    float VecMeanKernel_F32(const float* src, int64_t count, AccuracyHint hint);
    // Exact.
    double VecSum_S16(const int16_t* src, int64_t count);  //
    F64c VecSum_S16c(const S16c* src, int64_t count);

    // value * 2^-scaleFactor, rounded to nearest with ties to even, and saturated. NaN gives -2^31. The multiplier is 0
    // from a scale factor of 1023 up, and infinite from -1024 down.
    int32_t ScaleRoundToS32(double value, int32_t scaleFactor);
    void ScaleRoundToS32Pair(const double values[2], int32_t results[2], int32_t scaleFactor);)
VORLINDE_DISPATCH(VecSumBlocked_F32);
VORLINDE_DISPATCH(VecSumBlocked_F32c);
VORLINDE_DISPATCH(VecSumDouble_F32);
VORLINDE_DISPATCH(VecSumDouble_F32c);
VORLINDE_DISPATCH(VecSum_F64);
VORLINDE_DISPATCH(VecSum_F64c);
VORLINDE_DISPATCH(VecSumHint_F32);
VORLINDE_DISPATCH(VecMeanKernel_F32);
VORLINDE_DISPATCH(VecSum_S16);
VORLINDE_DISPATCH(VecSum_S16c);
VORLINDE_DISPATCH(ScaleRoundToS32);
VORLINDE_DISPATCH(ScaleRoundToS32Pair);

}  // namespace vorlinde
