// Requests for resizes of test images, and the rounding of their results.
#pragma once

#include <algorithm>
#include <cmath>
#include <limits>
#include <type_traits>

#include "resize/resize.h"
#include "tests/support/image.h"

namespace vorlinde::test {

template <class Sample>
constexpr ResizeSampleType kSampleType = std::is_same_v<Sample, uint8_t>    ? ResizeSampleType::U8
                                         : std::is_same_v<Sample, uint16_t> ? ResizeSampleType::U16
                                         : std::is_same_v<Sample, int16_t>  ? ResizeSampleType::S16
                                                                            : ResizeSampleType::F32;

// A weighted sum as a sample: halves go away from zero, and so does what lies less than 1e-7 short of one.
template <class Sample>
Sample RoundResized(float sum) {
  if constexpr (std::is_floating_point_v<Sample>) {
    return sum;
  } else {
    const double rounded = std::trunc(sum > 0 ? sum + 0.5000001 : (sum - 1e-7) - 0.5);
    return Sample(std::clamp<double>(rounded, std::numeric_limits<Sample>::min(), std::numeric_limits<Sample>::max()));
  }
}

// Resizes `rect` of an image to the whole destination.
template <class Sample>
ResizeRequest Request(const TestImage<Sample>& src, const ImageRect& rect, const TestImage<Sample>& dst,
                      InterpolationKind interpolation) {
  return {.src = src.data(),
          .srcSize = src.size(),
          .srcStep = src.step(),
          .srcRect = &rect,
          .dst = dst.data(),
          .dstStep = dst.step(),
          .dstSize = dst.size(),
          .xFactor = double(dst.size().width) / rect.width,
          .yFactor = double(dst.size().height) / rect.height,
          .pixelStep = src.samples(),
          .layout = static_cast<ResizeLayout>(src.samples()),
          .sampleType = kSampleType<Sample>,
          .interpolation = interpolation};
}

}  // namespace vorlinde::test
