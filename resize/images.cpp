/*
 * Turns a caller's pointers, steps and layout into planes of one format. DescribeImages settles
 * the pixel type before it touches the planes. From later shifts their destinations by that
 * format's pixel size.
 */
#include "resize/images.h"

#include <optional>

namespace vorlinde {
namespace {

std::optional<PixelType> PixelTypeOf(int32_t pixelStep, ResizeLayout layout, bool planar) {
  // Planar channels are resized as planes of single samples; C1 is accepted only when not planar.
  if (planar ? layout == ResizeLayout::C3 || layout == ResizeLayout::C4 : layout == ResizeLayout::C1) {
    return PixelType::C1;
  }
  if (layout == ResizeLayout::C3 && pixelStep == 3) return PixelType::C3;
  if (layout == ResizeLayout::C3 && pixelStep == 4) return PixelType::C4x;
  if (layout == ResizeLayout::C4 && pixelStep == 4) return PixelType::C4;
  return std::nullopt;
}

}  // namespace

int64_t ResizeFormat::PixelBytes() const {
  return ForFormat(*this, []<class Sample, PixelType kType>() { return sizeof(Sample) * SamplesOf(kType); });
}

ResizeImages ResizeImages::From(int64_t x, int64_t y) const {
  ResizeImages moved = *this;
  for (size_t i = 0; i < planeCount; ++i) {
    // src stays, because taps count from the image's first sample. For U16 C3, x = 10 adds 60
    // bytes.
    moved.planes[i].dst = Rows{static_cast<char*>(planes[i].dst), planes[i].dstStep}[y] + x * format.PixelBytes();
  }
  return moved;
}

Status DescribeImages(const ResizePlane& given, int32_t pixelStep, ResizeLayout layout, ResizeSampleType sampleType,
                      bool planar, ResizeImages* images) {
  const std::optional<PixelType> pixelType = PixelTypeOf(pixelStep, layout, planar);
  // ForFormat takes a sample type it does not know for float, so such values must end here.
  if (!pixelType || sampleType < ResizeSampleType::U8 || sampleType > ResizeSampleType::S16) return Status::BadArgument;
  *images = {{sampleType, *pixelType}, 1, {given}};
  if (!planar) return Status::Ok;

  images->planeCount = layout == ResizeLayout::C4 ? 4 : 3;
  for (size_t i = 0; i < images->planeCount; ++i) {
    const void* src = static_cast<const void* const*>(given.src)[i];
    void* dst = static_cast<void* const*>(given.dst)[i];
    // *images is already partly filled when this fails.
    if (AnyNull(src, dst)) return Status::NullPointer;
    images->planes[i] = {src, given.srcStep, dst, given.dstStep};
  }
  return Status::Ok;
}

}  // namespace vorlinde
