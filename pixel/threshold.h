// Thresholds: samples beyond a bound are replaced. A sample equal to its threshold always stays.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

enum class ThresholdSide : int32_t { Below, Above };  // the side on which samples are replaced

VORLINDE_EACH_LEVEL(
    // Samples above `hi` become valueHi, samples below `lo` become valueLo. Floats are ordered by sign and then by
    // magnitude, so -0 lies below +0, and a NaN lies beyond all numbers of its sign.
    // Checks: null pointers, size, steps, thresholds (BadThresholds if hi < lo).
    Status ThresholdOutsideValues_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                       ImageSize size, uint8_t lo, uint8_t valueLo, uint8_t hi, uint8_t valueHi);
    Status ThresholdOutsideValues_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                                        float lo, float valueLo, float hi, float valueHi);
    Status ThresholdOutsideValues_U8C1InPlace(uint8_t * data, int32_t step, ImageSize size, uint8_t lo, uint8_t valueLo,
                                              uint8_t hi, uint8_t valueHi);
    Status ThresholdOutsideValues_F32C1InPlace(float* data, int32_t step, ImageSize size, float lo, float valueLo,
                                               float hi, float valueHi);

    // Sample c of a pixel becomes values[c] if it lies beyond thresholds[c]. NaN samples stay.
    // Checks: null image, size, step, null thresholds or values.
    Status ThresholdAboveValue_F32C4InPlace(float* data, int32_t step, ImageSize size, const float thresholds[4],
                                            const float values[4]);
    Status ThresholdBelowValue_F32C4InPlace(float* data, int32_t step, ImageSize size, const float thresholds[4],
                                            const float values[4]);

    // The kernels behind them check nothing. They exist for uint8_t, int16_t and float samples, in pixels of type C1,
    // C3 and C4x; ThresholdValueKernel also in C4. All arrays hold one entry for each sample that changes. The fourth
    // samples of a C4x destination are written back with their own value if they are integers, and never if floats.

    // Samples beyond the threshold become the threshold. A NaN sample does, too.
    template <class T, PixelType kType>
    void ThresholdClampKernel(const T* src, int32_t srcStep, T* dst, int32_t dstStep, ImageSize size,
                              const T* thresholds, ThresholdSide side);
    template <class T, PixelType kType>
    void ThresholdValueKernel(const T* src, int32_t srcStep, T* dst, int32_t dstStep, ImageSize size,
                              const T* thresholds, const T* values, ThresholdSide side);
    template <class T, PixelType kType>
    void ThresholdOutsideValuesKernel(const T* src, int32_t srcStep, T* dst, int32_t dstStep, ImageSize size,
                                      const T* hi, const T* valueHi, const T* lo, const T* valueLo);)
VORLINDE_DISPATCH(ThresholdOutsideValues_U8C1);
VORLINDE_DISPATCH(ThresholdOutsideValues_F32C1);
VORLINDE_DISPATCH(ThresholdOutsideValues_U8C1InPlace);
VORLINDE_DISPATCH(ThresholdOutsideValues_F32C1InPlace);
VORLINDE_DISPATCH(ThresholdAboveValue_F32C4InPlace);
VORLINDE_DISPATCH(ThresholdBelowValue_F32C4InPlace);

}  // namespace vorlinde
