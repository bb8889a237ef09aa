/*
 * Chooses between two ways to the same cubic pixels: the estimate where it suits the images and
 * the calling thread, otherwise the float passes.
 */
#include "resize/cubic.h"

#include "resize/separable.h"

namespace vorlinde::LEVEL {

Status ResizeCubicNewton(const ResizePlan& plan, std::span<const ResizePlane> planes, Scratch& scratch) {
  if (SuitsCubicEstimate(plan, planes)) return ResizeCubicByEstimate(plan, planes, scratch);
  return ForFormat(plan.format, [&]<class Sample, PixelType kType>() {
    return ResizeInTwoPasses<FloatPass<CubicNewton, Sample, FilteredSamples(kType)>>(plan, planes, scratch);
  });
}

}  // namespace vorlinde::LEVEL
