// Every resize becomes one request, which is checked and planned by code that all levels share. The plan then goes to
// this level's kernel for the interpolation.
#include "resize/resize.h"

#include "resize/area.h"
#include "resize/kernels.h"
#include "resize/plan.h"

namespace vorlinde::LEVEL {
namespace {

// Packs the arguments into a request for pixels of four interleaved samples. Fields not named here
// keep their defaults: no shifts, not planar, ScaleFactors. The pointers lose their type on the
// way, so kType must match the samples they point to.
template <ResizeSampleType kType>
Status Resize(const void* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, void* dst, int32_t dstStep,
              ImageSize dstSize, double xFactor, double yFactor, InterpolationKind interpolation) {
  return ResizeFront({.src = src,
                      .srcSize = srcSize,
                      .srcStep = srcStep,
                      .srcRect = srcRect,
                      .dst = dst,
                      .dstStep = dstStep,
                      .dstSize = dstSize,
                      .xFactor = xFactor,
                      .yFactor = yFactor,
                      .pixelStep = 4,
                      .layout = ResizeLayout::C4,
                      .sampleType = kType,
                      .interpolation = interpolation});
}

}  // namespace

// The first step that fails ends the call with its status, before any kernel has run.
Status ResizeFront(const ResizeRequest& request) {
  // AreaAverage leaves before the common check and plan, so AreaResizeFront gets the request
  // unchecked.
  if (request.interpolation == InterpolationKind::AreaAverage) return AreaResizeFront(request);
  ResizeImages images;
  if (const Status status = CheckRequest(request, &images); status != Status::Ok) return status;
  // Must outlive the kernel call: the plan only views its tables, and the kernel takes its work
  // rows from here too.
  Scratch heap;
  InterpolationKind interpolation;
  ResizePlan plan;
  if (const Status status = PlanResize(request, images.format, heap, &interpolation, &plan); status != Status::Ok)
    return status;
  // Goes by the kind that PlanResize chose, not the requested one, since a small source may get a
  // simpler filter.
  switch (interpolation) {
    case InterpolationKind::Nearest:
      return ResizeNearest(plan, images.Planes(), heap);
    case InterpolationKind::Linear:
      return ResizeLinear(plan, images.Planes(), heap);
    case InterpolationKind::CubicLagrange:
      return ResizeCubicNewton(plan, images.Planes(), heap);
    // Taps beyond the edge give their weights to the edge pixel: with a first tap of -2, taps 0 to
    // 2 all weigh column 0.
    case InterpolationKind::Lanczos3:
      return ResizeLanczosClamped(plan, images.Planes(), heap);
    default:
      return Status::BadInterpolation;
  }
}

Status Resize_U8C4(const uint8_t* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, uint8_t* dst,
                   int32_t dstStep, ImageSize dstSize, double xFactor, double yFactor,
                   InterpolationKind interpolation) {
  return Resize<ResizeSampleType::U8>(src, srcSize, srcStep, srcRect, dst, dstStep, dstSize, xFactor, yFactor,
                                      interpolation);
}
Status Resize_F32C4(const float* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, float* dst,
                    int32_t dstStep, ImageSize dstSize, double xFactor, double yFactor,
                    InterpolationKind interpolation) {
  return Resize<ResizeSampleType::F32>(src, srcSize, srcStep, srcRect, dst, dstStep, dstSize, xFactor, yFactor,
                                       interpolation);
}

}  // namespace vorlinde::LEVEL
