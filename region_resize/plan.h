// What a region resize knows before it touches a pixel: which pixels it writes, and where they lie in the source.
#pragma once

#include "core/image.h"
#include "core/status.h"
#include "region_resize/region_resize.h"
#include "resize/plan.h"

namespace vorlinde {

struct RegionResizePlan {
  int32_t x0, y0, width, height;  // the destination pixels that are resized
  // Destination coordinate x lies at x * invXFactor + xSourceShift in the source.
  double invXFactor, invYFactor;
  double xSourceShift, ySourceShift;
  double areaScale;  // xFactor * yFactor for AreaAverage, otherwise 0
  // The source rectangle as it lands in the destination, cut to the destination rectangle.
  double exactLeft, exactRight, exactTop, exactBottom;
  InterpolationKind kind;                        // the one that suits the size of the source
  uint32_t blendIntoDestination, blendOverZero;  // the bit of that edge mode, or 0
};

// Checks the arguments of a region resize, from the null pointers to EmptyDestination, and makes its plan.
Status PrepareRegionResize(const void* src, ImageSize srcSize, const ImageRect* srcRect, const void* dst,
                           const ImageRect* dstRect, double xFactor, double yFactor, double xShift, double yShift,
                           int32_t interpolation, const void* workBuffer, RegionResizePlan* plan);

// RegionResizeBufferSize, which is the same at every CPU level.
Status CountWorkBytes(const ImageRect* srcRect, const ImageRect* dstRect, int32_t channels, int32_t interpolation,
                      int32_t* bytes);

// The taps of a column or row, for every kind but AreaAverage.
constexpr int TapsOf(InterpolationKind kind) {
  return kind == InterpolationKind::Nearest    ? 1
         : kind == InterpolationKind::Linear   ? 2
         : kind == InterpolationKind::Lanczos3 ? 6
                                               : 4;
}

// The taps and weights of all columns and rows of the region; Ok or NoMemory.
Status PlanTaps(const RegionResizePlan& region, ImageSize srcSize, ResizeFormat format, Scratch& scratch,
                ResizePlan* plan);

}  // namespace vorlinde
