// The images of a resize as its kernels see them: one to four planes of one format.
#pragma once

#include <span>

#include "core/image.h"
#include "core/status.h"
#include "resize/types.h"

namespace vorlinde {

struct ResizeFormat {
  ResizeSampleType sampleType;
  PixelType pixelType;

  int64_t PixelBytes() const;  // from one pixel to the next
};

// Returns run.operator()<Sample, kPixelType>() for the format.
template <class Run>
auto ForFormat(ResizeFormat format, Run run) {
  const auto forPixels = [&]<class Sample>() {
    if (format.pixelType == PixelType::C1) return run.template operator()<Sample, PixelType::C1>();
    if (format.pixelType == PixelType::C3) return run.template operator()<Sample, PixelType::C3>();
    if (format.pixelType == PixelType::C4) return run.template operator()<Sample, PixelType::C4>();
    return run.template operator()<Sample, PixelType::C4x>();
  };
  if (format.sampleType == ResizeSampleType::U8) return forPixels.template operator()<uint8_t>();
  if (format.sampleType == ResizeSampleType::U16) return forPixels.template operator()<uint16_t>();
  if (format.sampleType == ResizeSampleType::S16) return forPixels.template operator()<int16_t>();
  return forPixels.template operator()<float>();
}

// A source and a destination, or one plane of each.
struct ResizePlane {
  const void* src;  // the image's first sample, wherever the resized part begins
  int64_t srcStep;
  void* dst;
  int64_t dstStep;
};

struct ResizeImages {
  ResizeFormat format;  // of each plane
  size_t planeCount;
  ResizePlane planes[4];

  std::span<const ResizePlane> Planes() const { return {planes, planeCount}; }
  // The same images, with destinations that begin at pixel (x, y).
  ResizeImages From(int64_t x, int64_t y) const;
};

// Translates a caller's description. Of planar images, `given` has arrays of pointers to three planes, or to four with
// layout C4. Checks: format (BadArgument), null pointers among the planes.
Status DescribeImages(const ResizePlane& given, int32_t pixelStep, ResizeLayout layout, ResizeSampleType sampleType,
                      bool planar, ResizeImages* images);

}  // namespace vorlinde
