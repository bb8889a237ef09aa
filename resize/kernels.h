// The kernels of all resizes, one for each way to make a destination pixel. They trust their plan, take their memory
// before they write, and return NoMemory or Ok. Taps lie inside the image, unless a kernel says otherwise. Weights are
// those of an interpolation: no sum of integer samples comes near the limits of 32 bits.
#pragma once

#include <span>

#include "core/cpu_level.h"
#include "resize/plan.h"

namespace vorlinde {

using ResizeKernel = Status(const ResizePlan& plan, std::span<const ResizePlane> planes, Scratch& scratch);

VORLINDE_EACH_LEVEL(
    // One tap, no weights: copies pixels.
    ResizeKernel ResizeNearest;
    // Two taps, one weight: the part of the second, a WholeLinearWeight for integer samples.
    ResizeKernel ResizeLinear;
    // Four taps, three weights and a zero: see CubicNewtonWeights.
    ResizeKernel ResizeCubicNewton;
    // Four taps with a weight each (see weights.h).
    ResizeKernel CubicInterior;
    // Six taps with a weight each.
    ResizeKernel LanczosInterior;
    // The same for whole images: taps may leave the image, and one channel is added like the others.
    ResizeKernel ResizeLanczosClamped;)

}  // namespace vorlinde
