// An image as the operations see it: its rows run from the lowest address upwards, whatever the sign of the host's step.
#pragma once

#include <algorithm>
#include <cstdint>
#include <type_traits>

#include "core/cpu_level.h"
#include "core/image.h"
#include "core/memory.h"
#include "include/vorlinde.h"

namespace vorlinde {

// Takes back the pixels of a view that owns them.
class MemoryAllocator {
 public:
  virtual ~MemoryAllocator() = default;
  void Free(void* buffer) const { FreeImage(buffer); }
};

// A plain value: whoever owns pixels through one calls ResetImageView. The views of the operations only borrow theirs.
struct ImageView {
  uint8_t* data = nullptr;
  int32_t width = 0;
  int32_t height = 0;
  int32_t step = 0;        // not negative
  int32_t stepPixels = 0;  // whole pixels in a step; 0 if the host has left bytesPerPixel 0
  int32_t bytesPerPixel = 0;
  bool ownsBuffer = false;
  Flag orientation = 0;  // the host's, inverted if the order of the rows is
  PixelFormat format{};
  MemoryAllocator* allocator = nullptr;
  bool premultiplied = false;

  ImageView() = default;
  ImageView(const ImageDescriptor& image)
      : data(image.data),
        width(image.width),
        height(image.height),
        step(image.step),
        bytesPerPixel(image.bytesPerPixel),
        orientation(image.orientation),
        format(image.format),
        premultiplied(image.premultiplied != 0) {
    if (step < 0) {
      if (step == INT32_MIN) data = nullptr;  // has no positive counterpart, so nothing can be done with the image
      if (data != nullptr && height > 0) data += (int64_t{height} - 1) * step;
      step = -std::max(step, -INT32_MAX);
      orientation = orientation == 0;
    }
    if (bytesPerPixel != 0) stepPixels = step / bytesPerPixel;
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

// The buffer comes from AllocImage. Either argument may be null.
inline void ReleaseImageBuffer(const MemoryAllocator* allocator, void* buffer) {
  allocator != nullptr ? allocator->Free(buffer) : FreeImage(buffer);
}

// Releases the pixels if the view owns them, and leaves it empty.
inline void ResetImageView(ImageView& view) {
  if (view.ownsBuffer) ReleaseImageBuffer(view.allocator, view.data);
  view = {};
}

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
