// Places an image inside a larger one and fills what lies around it: with the nearest pixel of the image, or with a
// constant. Neighbourhood operations read past the edges of an image this way.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// The first pixel of the image goes to row `top` and column `left` of the destination.
// Checks: null pointers; steps; sizes and place, as the image has to fit.
VORLINDE_EACH_LEVEL(
    Status CopyReplicateBorder_U8C1(const uint8_t* src, int32_t srcStep, ImageSize srcSize, uint8_t* dst,
                                    int32_t dstStep, ImageSize dstSize, int32_t top, int32_t left);
    Status CopyReplicateBorder_U8C4(const uint8_t* src, int32_t srcStep, ImageSize srcSize, uint8_t* dst,
                                    int32_t dstStep, ImageSize dstSize, int32_t top, int32_t left);
    Status CopyReplicateBorder_F32C1(const float* src, int32_t srcStep, ImageSize srcSize, float* dst, int32_t dstStep,
                                     ImageSize dstSize, int32_t top, int32_t left);
    Status CopyReplicateBorder_F32C4(const float* src, int32_t srcStep, ImageSize srcSize, float* dst, int32_t dstStep,
                                     ImageSize dstSize, int32_t top, int32_t left);

    // The image is in its place already: `data` points to its first pixel, inside a buffer of `outerSize`.
    Status ReplicateBorder_U8C1InPlace(uint8_t * data, int32_t step, ImageSize size, ImageSize outerSize, int32_t top,
                                       int32_t left);
    Status ReplicateBorder_U8C4InPlace(uint8_t * data, int32_t step, ImageSize size, ImageSize outerSize, int32_t top,
                                       int32_t left);
    Status ReplicateBorder_F32C1InPlace(float* data, int32_t step, ImageSize size, ImageSize outerSize, int32_t top,
                                        int32_t left);
    Status ReplicateBorder_F32C4InPlace(float* data, int32_t step, ImageSize size, ImageSize outerSize, int32_t top,
                                        int32_t left);

    Status CopyConstantBorder_U8C1(const uint8_t* src, int32_t srcStep, ImageSize srcSize, uint8_t* dst,
                                   int32_t dstStep, ImageSize dstSize, int32_t top, int32_t left, uint8_t value);
    // A null `value` is found last, after the sizes.
    Status CopyConstantBorder_U8C3(const uint8_t* src, int32_t srcStep, ImageSize srcSize, uint8_t* dst,
                                   int32_t dstStep, ImageSize dstSize, int32_t top, int32_t left,
                                   const uint8_t value[3]);
    Status CopyConstantBorder_U8C4(const uint8_t* src, int32_t srcStep, ImageSize srcSize, uint8_t* dst,
                                   int32_t dstStep, ImageSize dstSize, int32_t top, int32_t left,
                                   const uint8_t value[4]);)
VORLINDE_DISPATCH(CopyReplicateBorder_U8C1);
VORLINDE_DISPATCH(CopyReplicateBorder_U8C4);
VORLINDE_DISPATCH(CopyReplicateBorder_F32C1);
VORLINDE_DISPATCH(CopyReplicateBorder_F32C4);
VORLINDE_DISPATCH(ReplicateBorder_U8C1InPlace);
VORLINDE_DISPATCH(ReplicateBorder_U8C4InPlace);
VORLINDE_DISPATCH(ReplicateBorder_F32C1InPlace);
VORLINDE_DISPATCH(ReplicateBorder_F32C4InPlace);
VORLINDE_DISPATCH(CopyConstantBorder_U8C1);
VORLINDE_DISPATCH(CopyConstantBorder_U8C3);
VORLINDE_DISPATCH(CopyConstantBorder_U8C4);

}  // namespace vorlinde
