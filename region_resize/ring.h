// The smooth outline of a region: the ring of pixels around it that the exact rectangle covers in part.
#pragma once

#include "core/image.h"
#include "region_resize/plan.h"

namespace vorlinde {

// Writes the ring of a plan that has an edge mode, once its rectangle is resized. `dst` is the whole image, of uint8_t
// or float samples.
template <class Sample>
void SmoothOutline(const RegionResizePlan& plan, Rows<Sample> dst, int channels);

}  // namespace vorlinde
