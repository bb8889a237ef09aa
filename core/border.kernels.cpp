// One walk over the destination rows serves all forms. A row that holds image pixels gets its two side runs and, unless
// the image is in place already, the pixels between them. Rows above and below repeat a finished row, or the constant.
#include "core/border.h"

#include "core/copy_row.h"
#include "core/fill.h"

namespace vorlinde::LEVEL {
namespace {

// Tells where the image lies within the larger one. The public functions build it by position as
// {size, outer, top, left}, so the order of the fields matters. Each template below calls Fits()
// before PlaceWithBorder, which does no checks of its own.
struct Placement {
  ImageSize size;   // of the image
  ImageSize outer;  // with its border
  int32_t top;
  int32_t left;

  bool Fits() const {
    // The sums are taken in 64 bits because `left` plus a width can exceed int32_t. An image may
    // touch the edge: left 2 and width 5 fit an outer width of 7, with no border on the right.
    return !size.IsEmpty() && !outer.IsEmpty() && top >= 0 && left >= 0 && outer.width >= int64_t{left} + size.width &&
           outer.height >= int64_t{top} + size.height;
  }
};

// `outer` starts at the first border pixel. A null `constant` repeats the edge pixels of the image.
template <int kPixelBytes>
void PlaceWithBorder(Rows<const char> image, Rows<char> outer, const Placement& at, const void* constant) {
  const int64_t imageBytes = int64_t{at.size.width} * kPixelBytes;
  const int64_t outerBytes = int64_t{at.outer.width} * kPixelBytes;
  // Fits() has made sure that this and the rows below the image are not negative. With an outer
  // width of 10, left 2 and width 5, 3 pixels remain on the right.
  const int64_t right = int64_t{at.outer.width} - at.left - at.size.width;
  const int64_t bottom = int64_t{at.top} + at.size.height;
  // The image rows come first, as the rows above and below may be copies of them, side runs
  // included.
  for (int64_t y = 0; y < at.size.height; ++y) {
    char* row = outer[at.top + y];
    char* inner = row + int64_t{at.left} * kPixelBytes;
    // In place, both pointers are equal and the pixels stay as they are. Otherwise the copy has to
    // precede the fills, which take their edge pixels from the destination and not from the
    // source.
    if (image[y] != inner) CopyForward(image[y], inner, imageBytes);
    FillRow<kPixelBytes>(constant ? constant : inner, row, at.left);
    // The last image pixel starts one pixel before the end of the image bytes: for 5 pixels of 4
    // bytes it is at byte 16, and the run begins at byte 20.
    FillRow<kPixelBytes>(constant ? constant : inner + imageBytes - kPixelBytes, inner + imageBytes, right);
  }
  const auto fillBorderRow = [&](int64_t y, int64_t nearestRow) {
    if (constant) {
      FillRow<kPixelBytes>(constant, outer[y], at.outer.width);
    } else {
      // The whole outer row is copied, so the corners get the corner pixels of the image without a
      // step of their own.
      CopyForward<char>(outer[nearestRow], outer[y], outerBytes);
    }
  };
  // With top 2 and an image height of 3, rows 0 and 1 repeat row 2, and the rows from 5 on repeat
  // row 4. Both sources were finished by the loop above.
  for (int64_t y = 0; y < at.top; ++y) fillBorderRow(y, at.top);
  for (int64_t y = bottom; y < at.outer.height; ++y) fillBorderRow(y, bottom - 1);
}

template <int kPixelBytes>
Status CopyReplicateBorder(const void* src, int32_t srcStep, void* dst, int32_t dstStep, const Placement& at) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (srcStep <= 0 || dstStep <= 0) return Status::BadStep;
  if (!at.Fits()) return Status::BadSize;
  PlaceWithBorder<kPixelBytes>({static_cast<const char*>(src), srcStep}, {static_cast<char*>(dst), dstStep}, at,
                               nullptr);
  return Status::Ok;
}

template <int kPixelBytes>
Status ReplicateBorderInPlace(void* data, int32_t step, const Placement& at) {
  if (AnyNull(data)) return Status::NullPointer;
  if (step <= 0) return Status::BadStep;
  if (!at.Fits()) return Status::BadSize;
  auto* image = static_cast<char*>(data);
  // Goes back from the first image pixel to the first border pixel: for top 2, left 3, a step of
  // 64 and 4-byte pixels, that is 2 * 64 + 12 = 140 bytes. The caller's buffer has to begin at
  // least that far before `data`.
  char* outer = Rows<char>{image, step}[-at.top] - int64_t{at.left} * kPixelBytes;
  PlaceWithBorder<kPixelBytes>({image, step}, {outer, step}, at, nullptr);
  return Status::Ok;
}

template <int kPixelBytes>
Status CopyConstantBorder(const void* src, int32_t srcStep, void* dst, int32_t dstStep, const Placement& at,
                          const void* value) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (srcStep <= 0 || dstStep <= 0) return Status::BadStep;
  if (!at.Fits()) return Status::BadSize;
  // This check can't be dropped: PlaceWithBorder takes a null constant as the request to repeat
  // edge pixels, so the call would succeed with the wrong kind of border.
  if (AnyNull(value)) return Status::NullPointer;
  PlaceWithBorder<kPixelBytes>({static_cast<const char*>(src), srcStep}, {static_cast<char*>(dst), dstStep}, at, value);
  return Status::Ok;
}

}  // namespace

Status CopyReplicateBorder_U8C1(const uint8_t* src, int32_t srcStep, ImageSize srcSize, uint8_t* dst, int32_t dstStep,
                                ImageSize dstSize, int32_t top, int32_t left) {
  return CopyReplicateBorder<1>(src, srcStep, dst, dstStep, {srcSize, dstSize, top, left});
}
Status CopyReplicateBorder_U8C4(const uint8_t* src, int32_t srcStep, ImageSize srcSize, uint8_t* dst, int32_t dstStep,
                                ImageSize dstSize, int32_t top, int32_t left) {
  return CopyReplicateBorder<4>(src, srcStep, dst, dstStep, {srcSize, dstSize, top, left});
}
Status CopyReplicateBorder_F32C1(const float* src, int32_t srcStep, ImageSize srcSize, float* dst, int32_t dstStep,
                                 ImageSize dstSize, int32_t top, int32_t left) {
  // Pixels are only moved as bytes, never calculated with, so one float shares the 4-byte form
  // with four 8-bit samples.
  return CopyReplicateBorder<4>(src, srcStep, dst, dstStep, {srcSize, dstSize, top, left});
}
Status CopyReplicateBorder_F32C4(const float* src, int32_t srcStep, ImageSize srcSize, float* dst, int32_t dstStep,
                                 ImageSize dstSize, int32_t top, int32_t left) {
  // Four floats of 4 bytes make a pixel of 16.
  return CopyReplicateBorder<16>(src, srcStep, dst, dstStep, {srcSize, dstSize, top, left});
}

Status ReplicateBorder_U8C1InPlace(uint8_t* data, int32_t step, ImageSize size, ImageSize outerSize, int32_t top,
                                   int32_t left) {
  return ReplicateBorderInPlace<1>(data, step, {size, outerSize, top, left});
}
Status ReplicateBorder_U8C4InPlace(uint8_t* data, int32_t step, ImageSize size, ImageSize outerSize, int32_t top,
                                   int32_t left) {
  return ReplicateBorderInPlace<4>(data, step, {size, outerSize, top, left});
}
Status ReplicateBorder_F32C1InPlace(float* data, int32_t step, ImageSize size, ImageSize outerSize, int32_t top,
                                    int32_t left) {
  return ReplicateBorderInPlace<4>(data, step, {size, outerSize, top, left});
}
Status ReplicateBorder_F32C4InPlace(float* data, int32_t step, ImageSize size, ImageSize outerSize, int32_t top,
                                    int32_t left) {
  return ReplicateBorderInPlace<16>(data, step, {size, outerSize, top, left});
}

Status CopyConstantBorder_U8C1(const uint8_t* src, int32_t srcStep, ImageSize srcSize, uint8_t* dst, int32_t dstStep,
                               ImageSize dstSize, int32_t top, int32_t left, uint8_t value) {
  // The address of the parameter stays valid for the whole call and is never null, so the last
  // check of the template can't fail here.
  return CopyConstantBorder<1>(src, srcStep, dst, dstStep, {srcSize, dstSize, top, left}, &value);
}
Status CopyConstantBorder_U8C3(const uint8_t* src, int32_t srcStep, ImageSize srcSize, uint8_t* dst, int32_t dstStep,
                               ImageSize dstSize, int32_t top, int32_t left, const uint8_t value[3]) {
  return CopyConstantBorder<3>(src, srcStep, dst, dstStep, {srcSize, dstSize, top, left}, value);
}
Status CopyConstantBorder_U8C4(const uint8_t* src, int32_t srcStep, ImageSize srcSize, uint8_t* dst, int32_t dstStep,
                               ImageSize dstSize, int32_t top, int32_t left, const uint8_t value[4]) {
  return CopyConstantBorder<4>(src, srcStep, dst, dstStep, {srcSize, dstSize, top, left}, value);
}

}  // namespace vorlinde::LEVEL
