// The rows of a warp: every pixel of every span is carried back into the source and takes its value there.
#pragma once

#include "core/cpu_level.h"
#include "warp/types.h"

namespace vorlinde {

// Nothing of it is checked. Spans must lie inside the destination, and the source must be 2 x 2 pixels or more for
// Linear, 4 x 4 for CubicLagrange. Then no matrix makes a row read outside the source.
struct WarpBand {
  const void* src;  // pixel (0, 0), or PlanePointers
  ImageSize srcSize;
  int32_t srcStep;
  void* dst;  // as `src`
  int32_t dstStep;
  WarpPixelFormat format;
  InterpolationKind interpolation;
  int32_t firstRow, lastRow;
  const WarpRowSpan* spans;  // one for each of these rows
};

// `back` carries the destination to the source. Bounded rows write only the pixels whose source point lies inside
// `bounds`, a part of the source; NaN does not. At levels 1 to 4, their linear interpolation also reads nothing
// right of and below bounds of 2 x 2 pixels or more.
VORLINDE_EACH_LEVEL(  //
    void WarpAffineRows(const WarpBand& band, const WarpAffineCoeffs& back);
    void WarpPerspectiveRows(const WarpBand& band, const WarpPerspectiveCoeffs& back);
    void WarpPerspectiveRowsBounded(const WarpBand& band, const WarpPerspectiveCoeffs& back,
                                    const WarpClipRect& bounds);)
VORLINDE_DISPATCH(WarpPerspectiveRowsBounded);

}  // namespace vorlinde
