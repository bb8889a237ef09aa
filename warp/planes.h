// A warped image is one to four planes of interleaved pixels: a planar one has planes of one-sample pixels.
#pragma once

#include <cstring>

#include "warp/types.h"

namespace vorlinde {

constexpr int PlaneCountOf(WarpPixelFormat format) {
  return LayoutOf(format) == WarpLayout::P3 ? 3 : LayoutOf(format) == WarpLayout::P4 ? 4 : 1;
}

// The pixels of each plane.
constexpr PixelType PixelTypeOf(WarpPixelFormat format) {
  switch (LayoutOf(format)) {
    case WarpLayout::C3:
      return PixelType::C3;
    case WarpLayout::C4x:
      return PixelType::C4x;
    case WarpLayout::C4:
      return PixelType::C4;
    default:
      return PixelType::C1;
  }
}

// `image` is the first sample, or the PlanePointers of a planar format.
template <class Void>
Void* PlaneOf(Void* image, WarpPixelFormat format, int plane) {
  if (PlaneCountOf(format) == 1) return image;
  Void* first;
  std::memcpy(&first, static_cast<const char*>(image) + plane * sizeof first, sizeof first);
  return first;
}

// visit(Sample{}) with the format's type of sample.
template <class Visit>
auto WithSampleOf(WarpPixelFormat format, Visit visit) {
  switch (SampleTypeOf(format)) {
    case WarpSampleType::U8:
      return visit(uint8_t{});
    case WarpSampleType::U16:
      return visit(uint16_t{});
    default:
      return visit(float{});
  }
}

}  // namespace vorlinde
