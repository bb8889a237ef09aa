// Resizes of a rectangle of one image into a rectangle of another, with a factor and a shift for each axis.
//
// Source coordinate x lands on x * xFactor + xShift of the destination, and y alike; both count from the corner of the
// whole image. The destination pixels whose centres the moved rectangle covers are written, as far as they lie in
// `dstRect`; a centre on an edge is covered. Taps read beyond `srcRect`, and only the image's own edges are repeated.
// So a job that is cut into tiles of the destination gives the same pixels, except that a tile without a pixel to
// resize gets no smooth outline either.
//
// AreaAverage makes each pixel the mean of the source area that lands on it. Its tiles agree up to rounding.
//
// Integer results are rounded as in resize/resize.h, which also tells how the two resizes differ.
//
// `interpolation` is the InterpolationCode of any kind, with one edge mode or none.
//
// No call allocates memory, and all CPU levels give the same bits.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"
#include "resize/types.h"

namespace vorlinde {

// A smooth outline: only pixels that are covered whole are resized. Those that are covered in part, a ring around them,
// get that part of their nearest resized pixel. A pixel that lacks at most 1e-10 is whole; one that is covered by at
// most 1e-11 is left alone.
enum class RegionResizeEdgeMode : uint32_t {
  BlendOverZero = 0x40000000,         // and nothing else
  BlendIntoDestination = 0x80000000,  // and the rest from what they held
};

// The bytes of the work buffer for calls with these rectangles, channels and interpolation. It may lie at any address.
// Checks: null pointers, rectangles (BadSize), channels (BadChannelCount unless 1, 3 or 4), interpolation, a count
// beyond 32 bits (BadSize).
VORLINDE_EACH_LEVEL(  //
    Status RegionResizeBufferSize(const ImageRect* srcRect, const ImageRect* dstRect, int32_t channels,
                                  int32_t interpolation, int32_t* bufferSize);)
VORLINDE_DISPATCH(RegionResizeBufferSize);

// `src` and `dst` are the first samples of the whole images; `srcRect` is cut off where the source ends, `dstRect` must
// lie in the destination. `workBuffer` has the bytes of RegionResizeBufferSize. Sources with a side below 6 pixels get
// CubicLagrange for Lanczos3; those with a side below 4 get Linear for Lanczos3 and for all cubics.
// Checks: null pointers, size and rectangles (BadSize), factors and shifts (BadScaleFactor unless finite, and factors
// positive), interpolation, factors of AreaAverage (BadScaleFactor unless from 2^-30 to below 1), the place of
// `srcRect` (RectOutsideSource), no pixel to write (EmptyDestination), a work buffer beyond 32 bits (BadSize). Steps
// are not checked.
template <class Sample>
using RegionResizeOf = Status(const Sample* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect,
                              Sample* dst, int32_t dstStep, const ImageRect* dstRect, double xFactor, double yFactor,
                              double xShift, double yShift, int32_t interpolation, void* workBuffer);
VORLINDE_EACH_LEVEL(  //
    RegionResizeOf<uint8_t> RegionResize_U8C1, RegionResize_U8C4;
    RegionResizeOf<float> RegionResize_F32C1, RegionResize_F32C4;)
VORLINDE_DISPATCH(RegionResize_U8C1);
VORLINDE_DISPATCH(RegionResize_U8C4);
VORLINDE_DISPATCH(RegionResize_F32C1);
VORLINDE_DISPATCH(RegionResize_F32C4);

}  // namespace vorlinde
