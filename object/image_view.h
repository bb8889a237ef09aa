// An image as the operations see it: its rows run from the lowest address upwards, whatever the sign of the host's step.
#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>

#include "core/cpu_level.h"
#include "core/image.h"
#include "include/vorlinde.h"

namespace vorlinde {

struct ImageView {
  uint8_t* data;
  int32_t width;
  int32_t height;
  int32_t step;  // not negative
  int32_t bytesPerPixel;
  PixelFormat format;
  bool premultiplied;

  ImageView(const ImageDescriptor& image)
      : data(image.data),
        width(image.width),
        height(image.height),
        step(image.step),
        bytesPerPixel(image.bytesPerPixel),
        format(image.format),
        premultiplied(image.premultiplied != 0) {
    if (step >= 0) return;
    if (step == INT32_MIN) data = nullptr;  // has no positive counterpart, so nothing can be done with the image
    if (data != nullptr && height > 0) data += (int64_t{height} - 1) * step;
    step = -std::max(step, -INT32_MAX);
  }

  ImageSize size() const { return {width, height}; }

  // Tells whether pixels of this size can be written without leaving the image or running into the next row. Hosts may
  // leave bytesPerPixel 0.
  bool CanHold(ImageSize pixels, int pixelBytes) const {
    if (pixels.IsEmpty()) return true;
    return (bytesPerPixel <= 0 || bytesPerPixel >= pixelBytes) &&
           (height <= 1 || step >= int64_t{pixels.width} * pixelBytes);
  }
};

template <class... Views>
ImageSize CommonSize(const Views&... views) {
  return {std::min({views.width...}), std::min({views.height...})};
}

// Calls a primitive on the common size of two images. `pixelBytes` is the size of the pixels that it writes.
template <class Src, class Dst, class... Args>
bool Run(const Dispatched<Status, const Src*, int32_t, Dst*, int32_t, ImageSize, Args...>& primitive, int pixelBytes,
         const ImageView& src, const ImageView& dst, std::type_identity_t<Args>... args) {
  const ImageSize size = CommonSize(src, dst);
  return dst.CanHold(size, pixelBytes) &&
         primitive(reinterpret_cast<const Src*>(src.data), src.step, reinterpret_cast<Dst*>(dst.data), dst.step, size,
                   args...) == Status::Ok;
}

// The same for a primitive that changes an image in place.
template <class Sample, class... Args>
bool Run(const Dispatched<Status, Sample*, int32_t, ImageSize, Args...>& primitive, int pixelBytes,
         const ImageView& image, std::type_identity_t<Args>... args) {
  return image.CanHold(image.size(), pixelBytes) &&
         primitive(reinterpret_cast<Sample*>(image.data), image.step, image.size(), args...) == Status::Ok;
}

}  // namespace vorlinde
