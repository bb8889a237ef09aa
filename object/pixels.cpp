// Operations that move pixels, and those that change samples without regard to the others of their pixel.
#include "core/channels.h"
#include "core/copy.h"
#include "core/copy_row.h"
#include "core/fill.h"
#include "core/mirror.h"
#include "object/operations.h"
#include "object/pixel_loop.h"
#include "pixel/arithmetic.h"
#include "pixel/threshold.h"
#include "resize/resize.h"

namespace vorlinde {
namespace {

// RgbaF32 is left out, so Square, SquareRoot and ClampBelow refuse it.
bool HasFloatPixels(const ImageView& image) {
  return image.format == PixelFormat::BgraF32 || image.format == PixelFormat::ArgbF32;
}

bool IsChannel(int32_t channel) { return channel >= 0 && channel < 4; }

// Negative widths and pixel sizes count as 0, which the flips take as nothing to do. The product
// is formed in 64 bits, so it can't overflow.
int64_t RowBytes(const ImageView& image) {
  return std::max<int64_t>(image.width, 0) * std::max(image.bytesPerPixel, 0);
}

// Either image has one sample per pixel or four, but not both have one. Four-sample images are handed to the primitives
// from the chosen sample on.
template <class Sample>
using ChannelPrimitive = Dispatched<Status, const Sample*, int32_t, Sample*, int32_t, ImageSize>;
// The views are taken by value because their data pointers are moved below. The caller picks
// Sample from the source format; the number of samples per pixel follows from bytesPerPixel alone.
template <class Sample>
bool CopyChannel(ChannelPrimitive<Sample> extract, ChannelPrimitive<Sample> insert, ChannelPrimitive<Sample> copy,
                 ImageView src, ImageView dst, int32_t srcChannel, int32_t dstChannel) {
  constexpr int kOne = sizeof(Sample), kFour = 4 * kOne;
  const bool fromFour = src.bytesPerPixel == kFour, toFour = dst.bytesPerPixel == kFour;
  if (AnyNull(src.data, dst.data) || (!fromFour && !toFour)) return false;
  // The channel number of a one-sample image is ignored; only its pixel size is checked.
  if (fromFour ? !IsChannel(srcChannel) : src.bytesPerPixel != kOne) return false;
  if (toFour ? !IsChannel(dstChannel) : dst.bytesPerPixel != kOne) return false;
  // The primitives handle the first sample of every pixel, so the start moves to the chosen one:
  // channel 2 of a float image lies 8 bytes in.
  if (fromFour) src.data += srcChannel * kOne;
  if (toFour) dst.data += dstChannel * kOne;
  return Run(fromFour && toFour ? copy : fromFour ? extract : insert, dst.bytesPerPixel, src, dst);
}

}  // namespace

// Only the source format picks the primitive; the destination's format is not compared, so callers
// must pair them.
bool CopyPixels(const ImageView& src, const ImageView& dst) {
  switch (src.format) {
    case PixelFormat::BgraF32:
    case PixelFormat::ArgbF32:
      return Run(CopyImage_F32C4, 16, src, dst);
    case PixelFormat::BgraU8:
    case PixelFormat::ArgbU8:
      return Run(CopyImage_U8C4, 4, src, dst);
    case PixelFormat::GrayF32:
      return Run(CopyImage_F32C1, 4, src, dst);
    default:
      // Remaining formats are copied as single bytes, and the destination must say so: here a
      // bytesPerPixel of 0 is not accepted.
      return dst.bytesPerPixel == 1 && Run(CopyImage_U8C1, 1, src, dst);
  }
}

bool ResizePixels(const ImageDescriptor& src, const ImageDescriptor& dst, int32_t interpolation) {
  // The factors are destination over source, so 640 to 320 pixels gives 0.5. The cast makes this a
  // floating-point division, in which a source width of 0 does not trap.
  const double xFactor = static_cast<double>(dst.width) / src.width;
  const double yFactor = static_cast<double>(dst.height) / src.height;
  // Any value but 0 and 2 means linear.
  const InterpolationKind kind = interpolation == 0   ? InterpolationKind::Nearest
                                 : interpolation == 2 ? InterpolationKind::CubicLagrange
                                                      : InterpolationKind::Linear;
  const ImageSize srcSize{src.width, src.height}, dstSize{dst.width, dst.height};
  const ImageRect all{0, 0, src.width, src.height};
  // The type of `to` gives the pixel size for the room check, 4 bytes or 16. The temporary view
  // serves that check alone, since CanHold expects a step that is not negative.
  const auto resize = [&](auto resizePixels, auto* from, auto* to) {
    return ImageView(dst).CanHold(dstSize, 4 * sizeof *to) &&
           resizePixels(from, srcSize, src.step, &all, to, dst.step, dstSize, xFactor, yFactor, kind) == Status::Ok;
  };
  switch (src.format) {
    case PixelFormat::BgraU8:
    case PixelFormat::ArgbU8:
    case PixelFormat::RgbaU8:
      return resize(Resize_U8C4, src.data, dst.data);
    case PixelFormat::BgraF32:
    case PixelFormat::ArgbF32:
    case PixelFormat::RgbaF32:
      return resize(Resize_F32C4, reinterpret_cast<float*>(src.data), reinterpret_cast<float*>(dst.data));
    default:
      return false;
  }
}

bool FlipVertical(const ImageView& image) {
  const int64_t rowBytes = RowBytes(image);
  if (image.data == nullptr || rowBytes <= 0 || image.height < 2) return true;
  // With a shorter step the rows would overlap, and swapping them would mix their bytes.
  if (image.step < rowBytes) return false;
  const Rows rows{image.data, image.step};
  // Rows are swapped from both ends inwards. Of five rows, 0 and 4 then 1 and 3 change places, and
  // row 2 stays.
  for (int64_t top = 0, bottom = image.height - 1; top < bottom; ++top, --bottom) {
    LEVEL::SwapRowBytes(rows[top], rows[bottom], rowBytes);
  }
  return true;
}

bool CopyFlipVertical(const ImageView& src, const ImageView& dst) {
  const int64_t rowBytes = std::min(RowBytes(src), RowBytes(dst));
  const int64_t height = std::min(src.height, dst.height);
  if (AnyNull(src.data, dst.data) || rowBytes <= 0 || height <= 0) return true;
  if (dst.height > 1 && dst.step < rowBytes) return false;
  for (int64_t y = 0; y < height; ++y) {
    // Rows are mirrored within the common height: if it is 4, source row 0 lands in row 3, and
    // later source rows are not read. The images must not share pixels, since a source row would
    // be overwritten before its turn to be read.
    LEVEL::CopyForward(Rows<const uint8_t>{src.data, src.step}[y], Rows{dst.data, dst.step}[height - 1 - y], rowBytes);
  }
  return true;
}

bool FillChannel(const ImageView& image, int32_t channel, uint8_t value) {
  if (!IsChannel(channel) || image.data == nullptr) return false;
  switch (image.format) {
    case PixelFormat::BgraF32:
    case PixelFormat::ArgbF32:
      // The pixel size must match exactly, so 0 is refused here, although CanHold alone would
      // accept it. The byte becomes a float first: 51 gives 0.2.
      return image.bytesPerPixel == 16 && image.CanHold(image.size(), 16) &&
             FillChannel_F32C4(value * kByteUnit, reinterpret_cast<float*>(image.data) + channel, image.step,
                               image.size()) == Status::Ok;
    case PixelFormat::BgraU8:
    case PixelFormat::ArgbU8:
      return image.bytesPerPixel == 4 && image.CanHold(image.size(), 4) &&
             FillChannel_U8C4(value, image.data + channel, image.step, image.size()) == Status::Ok;
    default:
      return false;
  }
}

bool CopyChannel(const ImageView& src, const ImageView& dst, int32_t srcChannel, int32_t dstChannel) {
  switch (src.format) {
    case PixelFormat::BgraF32:
    case PixelFormat::ArgbF32:
    case PixelFormat::GrayF32:
      return CopyChannel<float>(ExtractChannel_F32C4, InsertChannel_F32C4, CopyChannel_F32C4, src, dst, srcChannel,
                                dstChannel);
    default:
      // An unlisted format passes only with one byte per pixel and is then treated like GrayU8.
      if (src.bytesPerPixel != 1) return false;
      [[fallthrough]];
    case PixelFormat::BgraU8:
    case PixelFormat::ArgbU8:
    case PixelFormat::GrayU8:
      return CopyChannel<uint8_t>(ExtractChannel_U8C4, InsertChannel_U8C4, CopyChannel_U8C4, src, dst, srcChannel,
                                  dstChannel);
  }
}

bool InvertChannel(const ImageView& image, int32_t channel) {
  const bool isFloat = HasFloatPixels(image) || image.format == PixelFormat::GrayF32;
  // Floats are told apart by format, all others by pixel size. With one sample per pixel,
  // `channel` is ignored.
  const bool hasFour = isFloat ? HasFloatPixels(image) : image.bytesPerPixel == 4;
  if (hasFour ? !IsChannel(channel) : !isFloat && image.bytesPerPixel != 1) return false;

  if (isFloat) {
    const __m128i chosen = hasFour ? LaneMask(channel) : _mm_set1_epi32(-1);
    const auto invert = [chosen](float* dst, const float* src) {
      // 1 - v is computed in all lanes, but Select takes it only where `chosen` is set. The other
      // samples keep their exact bits, as they never pass through arithmetic.
      const __m128i inverted = _mm_castps_si128(AllFloats(1) - LoadFloats(src));
      StoreBytes(dst, Select(chosen, inverted, LoadBytes(src)));
    };
    return MapPixels<4, float, float>(hasFour ? 4 : 1, invert, image, image);
  }
  // The mask repeats for every pixel: channel 2 gives 0x00FF0000, the third byte in memory. XOR
  // with 255 equals 255 - v, so 200 becomes 55, and XOR with 0 changes nothing.
  const __m128i chosen = _mm_set1_epi32(hasFour ? 0xFFu << 8 * channel : ~0u);
  const auto invert = [chosen](uint8_t* dst, const uint8_t* src) {
    StoreBytes(dst, _mm_xor_si128(chosen, LoadBytes(src)));
  };
  return MapPixels<16, uint8_t, uint8_t>(hasFour ? 4 : 1, invert, image, image);
}

bool Square(const ImageView& image) { return HasFloatPixels(image) && Run(Square_F32C4InPlace, 16, image); }

bool SquareRoot(const ImageView& image) { return HasFloatPixels(image) && Run(Sqrt_F32C4InPlace, 16, image); }

bool ClampBelow(const ImageView& image, const float low[4]) {
  // `low` serves both as the limits and as the replacements, so with a limit of 0.25 a sample of
  // 0.1 becomes 0.25 and 0.5 stays.
  return HasFloatPixels(image) && Run(ThresholdBelowValue_F32C4InPlace, 16, image, low, low);
}

}  // namespace vorlinde
