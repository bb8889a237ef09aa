// The region resize of any sample type and layout, once it has a plan.
#pragma once

#include <algorithm>

#include "core/cpu_level.h"
#include "region_resize/plan.h"

namespace vorlinde {

// Writes the plan's rectangle, without a ring. `src` and `dst` are the first samples of the whole images; of planar
// ones, arrays of pointers to three planes, or to four with layout C4. The plan is trusted: it is that of
// PrepareRegionResize for this `srcSize`. The bytes that RegionResizeBufferSize counts are always enough.
// Checks: null pointers, format (BadArgument), null pointers among the planes, memory.
VORLINDE_EACH_LEVEL(  //
    Status RegionResizeCore(const void* src, ImageSize srcSize, int32_t srcStep, void* dst, int32_t dstStep,
                            const RegionResizePlan& plan, void* workBuffer, int64_t workBytes, int32_t pixelStep,
                            ResizeLayout layout, ResizeSampleType sampleType, bool planar);)
VORLINDE_DISPATCH(RegionResizeCore);

// Calls resize(AxisRun strip, Scratch& rest) for strips of the columns, from the left, each with all that is left of
// the scratch. One that answers NoMemory has written nothing, and is tried again at half its width, down to one column.
template <class Resize>
Status ResizeInStrips(AxisRun columns, const Scratch& scratch, Resize resize) {
  int32_t width = columns.Count();
  while (columns.Count() > 0) {
    width = std::min(width, columns.Count());
    Scratch rest = scratch.Rest();
    const Status status = resize(AxisRun{columns.begin, columns.begin + width}, rest);
    if (status == Status::Ok) {
      columns.begin += width;
    } else if (status == Status::NoMemory && width > 1) {
      width -= width / 2;
    } else {
      return status;
    }
  }
  return Status::Ok;
}

}  // namespace vorlinde
