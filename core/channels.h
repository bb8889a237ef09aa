// Single channels of four-sample images: out, in, across, and all four into another order.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// A channel is chosen by address: the pointer to a four-sample image points to the chosen sample of its first pixel.
// The other samples are not written. Steps may have either sign and are not checked.
// Checks: null pointers, size.
VORLINDE_EACH_LEVEL(
    Status ExtractChannel_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status ExtractChannel_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size);
    Status InsertChannel_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status InsertChannel_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size);
    Status CopyChannel_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size);
    Status CopyChannel_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size);

    // Sample c of every pixel becomes its old sample order[c], 0 to 3.
    // Checks: null pointers, step, size, order (BadChannelIndex).
    Status ReorderChannels_U8C4InPlace(uint8_t * data, int32_t step, ImageSize size, const int32_t order[4]);
    // The same from one image to another; it checks nothing.
    void ReorderChannelsKernel_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                    const int32_t order[4]);)
VORLINDE_DISPATCH(ExtractChannel_U8C4);
VORLINDE_DISPATCH(ExtractChannel_F32C4);
VORLINDE_DISPATCH(InsertChannel_U8C4);
VORLINDE_DISPATCH(InsertChannel_F32C4);
VORLINDE_DISPATCH(CopyChannel_U8C4);
VORLINDE_DISPATCH(CopyChannel_F32C4);
VORLINDE_DISPATCH(ReorderChannels_U8C4InPlace);
VORLINDE_DISPATCH(ReorderChannelsKernel_U8C4);

}  // namespace vorlinde
