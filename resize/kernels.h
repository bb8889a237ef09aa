// The kernels of all resizes, one for each way to make a destination pixel. They trust their plan, allocate before they
// write, and return NoMemory or Ok.
#pragma once

#include <span>

#include "core/cpu_level.h"
#include "resize/plan.h"

namespace vorlinde {

VORLINDE_EACH_LEVEL(
    // One tap, no weights: copies pixels.
    Status ResizeNearest(const ResizePlan& plan, std::span<const ResizePlane> planes);
    // Two taps, one weight: the part of the second, in 1/16384 for integer samples.
    Status ResizeLinear(const ResizePlan& plan, std::span<const ResizePlane> planes);
    // Four taps, three weights: see CubicNewtonWeights.
    Status ResizeCubicNewton(const ResizePlan& plan, std::span<const ResizePlane> planes);
    // Four taps, all inside the image, with a weight each (see weights.h).
    Status CubicInterior(const ResizePlan& plan, std::span<const ResizePlane> planes);
    // Six taps with a weight each; they may leave the image.
    Status ResizeLanczosClamped(const ResizePlan& plan, std::span<const ResizePlane> planes);)

}  // namespace vorlinde
