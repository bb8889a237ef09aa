// Resizes of whole images, or of a rectangle of one, to any size.
//
// Except for Nearest and AreaAverage, the first pixel lands on the first and the last on the last, whereas the region
// resize maps pixel centres: at a quarter, the ramp 0, 10, ... 150 gives 0, 50, 100, 150 here and 15, 55, 95, 135
// there. A positive shift moves the picture to the left or up here, and to the right or down there.
//
// Integer results are rounded to nearest, halves away from zero, and saturated. Linear has weights in whole 1/16384 for
// them, and rounds halves up after each direction: between the two, 8-bit samples keep 6 more bits.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"
#include "resize/types.h"

namespace vorlinde {

// A resize of any sample type and layout. A destination pixel is written if the scaled rectangle reaches it.
struct ResizeRequest {
  const void* src;  // the image's first sample; of planar images, an array of pointers to the planes
  ImageSize srcSize;
  int32_t srcStep;
  const ImageRect* srcRect;  // cut off where the image ends
  void* dst;                 // as `src`
  int32_t dstStep;
  ImageSize dstSize;
  double xFactor;
  double yFactor;
  double xShift = 0;  // moves the source position of every destination pixel
  double yShift = 0;
  int32_t pixelStep;  // samples from one pixel to the next, 3 or 4 where the layout is not C1
  ResizeLayout layout;
  ResizeSampleType sampleType;
  bool planar = false;  // three planes, or four with layout C4
  InterpolationKind interpolation;
  ResizeCoordinateMode coordinateMode = ResizeCoordinateMode::ScaleFactors;
};

// Interpolations: Nearest, Linear, CubicLagrange and Lanczos3; sources too small for one of them get the next simpler
// one. AreaAverage needs factors of at most 1.
// All but AreaAverage can shrink an image in place: with the same first sample and step on both sides, ScaleFactors of
// at most 1 and no shifts. Otherwise source and destination must not overlap.
// Checks: null pointers, sizes and rectangle, its place (RectOutsideSource), destination size, factors
// (BadScaleFactor), interpolation, format (BadArgument), null pointers among the planes, scaled size
// (DestinationSizeZero), memory. Steps are not checked.
VORLINDE_EACH_LEVEL(  //
    Status Resize_U8C4(const uint8_t* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, uint8_t* dst,
                       int32_t dstStep, ImageSize dstSize, double xFactor, double yFactor,
                       InterpolationKind interpolation);
    Status Resize_F32C4(const float* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, float* dst,
                        int32_t dstStep, ImageSize dstSize, double xFactor, double yFactor,
                        InterpolationKind interpolation);
    Status ResizeFront(const ResizeRequest& request);)
VORLINDE_DISPATCH(Resize_U8C4);
VORLINDE_DISPATCH(Resize_F32C4);
VORLINDE_DISPATCH(ResizeFront);

}  // namespace vorlinde
