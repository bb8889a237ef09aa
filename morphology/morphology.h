// Dilation and erosion: each sample becomes the largest or the smallest of those under the set cells of a mask.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"
#include "morphology/state.h"

namespace vorlinde {

// What lies outside an image.
enum class BorderType : int32_t {
  Replicate = 1,  // its nearest pixel
};

VORLINDE_EACH_LEVEL(
    // The mask of `state` lies with its anchor on the pixel; one without set cells copies the image. The images must
    // not overlap. Nothing is allocated.
    //
    // Every result is a sample of its window, bit for bit, and the same at all CPU levels. Where the window holds both
    // zeros, or a NaN, it depends on the mask, the size of the image and the place of the pixel which sample that is:
    // a NaN may come out, be passed over, or hide some of its neighbours.
    //
    // Checks: null pointers; size; steps that hold no row; float steps that are no multiple of 4 (MisalignedStep);
    // border (BadArgument); an image that is too wide for the state (BadSize); a state of another format (BadArgument).
    Status Dilate_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                       BorderType border, const MorphologyState* state);
    Status Dilate_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                       BorderType border, const MorphologyState* state);
    Status Dilate_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                        BorderType border, const MorphologyState* state);
    Status Dilate_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                        BorderType border, const MorphologyState* state);
    Status Erode_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                      BorderType border, const MorphologyState* state);
    Status Erode_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                      BorderType border, const MorphologyState* state);
    Status Erode_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                       BorderType border, const MorphologyState* state);
    Status Erode_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                       BorderType border, const MorphologyState* state);

    // An element of `src` replaces that of `srcDst` if it is larger (smaller): so a NaN neither enters nor leaves. The
    // rows may be the same, but must not overlap otherwise.
    // Checks: null pointers, count (BadSize).
    Status VecElementMax_F32InPlace(const float* src, float* srcDst, int64_t count);
    Status VecElementMin_F32InPlace(const float* src, float* srcDst, int64_t count);
    Status VecElementMax_U8InPlace(const uint8_t* src, uint8_t* srcDst, int64_t count);
    Status VecElementMin_U8InPlace(const uint8_t* src, uint8_t* srcDst, int64_t count);
    // The same without checks.
    void VecElementMaxKernel_U16(const uint16_t* src, uint16_t* srcDst, int64_t count);
    void VecElementMinKernel_U16(const uint16_t* src, uint16_t* srcDst, int64_t count);

    // dst[i] is the larger (smaller) of src[i] and src[i + 1], for all i below `count`. No checks.
    void VecPairMax_U8(const uint8_t* src, uint8_t* dst, int64_t count);
    void VecPairMin_U8(const uint8_t* src, uint8_t* dst, int64_t count);)
VORLINDE_DISPATCH(Dilate_U8C1);
VORLINDE_DISPATCH(Dilate_U8C4);
VORLINDE_DISPATCH(Dilate_F32C1);
VORLINDE_DISPATCH(Dilate_F32C4);
VORLINDE_DISPATCH(Erode_U8C1);
VORLINDE_DISPATCH(Erode_U8C4);
VORLINDE_DISPATCH(Erode_F32C1);
VORLINDE_DISPATCH(Erode_F32C4);
VORLINDE_DISPATCH(VecElementMax_F32InPlace);
VORLINDE_DISPATCH(VecElementMin_F32InPlace);
VORLINDE_DISPATCH(VecElementMax_U8InPlace);
VORLINDE_DISPATCH(VecElementMin_U8InPlace);
VORLINDE_DISPATCH(VecElementMaxKernel_U16);
VORLINDE_DISPATCH(VecElementMinKernel_U16);
VORLINDE_DISPATCH(VecPairMax_U8);
VORLINDE_DISPATCH(VecPairMin_U8);

}  // namespace vorlinde
