// Requests for resizes of test images.
#pragma once

#include <type_traits>

#include "resize/resize.h"
#include "tests/support/image.h"

namespace vorlinde::test {

template <class Sample>
constexpr ResizeSampleType kSampleType = std::is_same_v<Sample, uint8_t>    ? ResizeSampleType::U8
                                         : std::is_same_v<Sample, uint16_t> ? ResizeSampleType::U16
                                         : std::is_same_v<Sample, int16_t>  ? ResizeSampleType::S16
                                                                            : ResizeSampleType::F32;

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
