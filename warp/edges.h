// Softens the staircase along the slanted edges of a warped area.
#pragma once

#include "warp/spans.h"

namespace vorlinde {

// Where an edge passes between two pixels of a row (of a column, if it is not steep), the outer one is blended with the
// inner one: the nearer to it the edge passes, the more. Both must lie in `rect`. Edges are taken in their order, so a
// pixel at a corner may be blended twice. A pixel on the edge that its row's span does not hold is an outer one, and
// takes all of the inner one.
void SmoothWarpEdges(void* dst, int32_t dstStep, WarpPixelFormat format, const WarpCoverage& coverage,
                     const WarpClipRect& rect);

}  // namespace vorlinde
