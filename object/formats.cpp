// Conversions between sample types and between orders of samples. A pixel is one vector of four 32-bit lanes, and its
// order changes there.
#include <algorithm>
#include <limits>

#include "core/channels.h"
#include "core/samples.h"
#include "object/operations.h"
#include "object/pixel_loop.h"
#include "pixel/range.h"

namespace vorlinde {
namespace {

using LEVEL::Ints;
using LEVEL::LoadAsFloats;
using LEVEL::LoadAsInts;
using LEVEL::Rounding;
using LEVEL::RoundInRange;
using LEVEL::StoreSaturated;

// Each entry must be from 0 to 3, because ReorderFloats uses it as an offset into the pixel. An
// entry may repeat: {2, 2, 2, 3} passes and spreads one sample over three places. `order` must not
// be null.
bool IsOrder(const int32_t order[4]) {
  return std::all_of(order, order + 4, [](int32_t sample) { return sample >= 0 && sample < 4; });
}

// Sample c of a pixel comes from sample order[c], as bits.
bool ReorderFloats(const ImageView& src, const ImageView& dst, const int32_t order[4]) {
  const int32_t a = order[0], b = order[1], c = order[2], d = order[3];
  const auto reorder = [=](int32_t* out, const int32_t* in) {
    // All four samples are read before any is written, so `out` may be `in`, as when
    // ReorderChannels works in place. With the order {2, 1, 0, 3}, the samples 10 20 30 40 become
    // 30 20 10 40.
    StoreBytes(out, _mm_setr_epi32(Load(in + a), Load(in + b), Load(in + c), Load(in + d)));
  };
  return MapPixels<4, int32_t, int32_t>(4, reorder, dst, src);
}

bool ReorderBytes(const ImageView& src, const ImageView& dst, const int32_t order[4]) {
  const ImageSize size = CommonSize(src, dst);
  // The kernel's call yields no status here, so the room has to be checked first.
  // ConvertChannelOrder has already refused null data and empty sizes.
  if (!dst.CanHold(size, 4)) return false;
  ReorderChannelsKernel_U8C4(src.data, src.step, dst.data, dst.step, size, order);
  return true;
}

// The orders in which conversions between sample types write the samples of a pixel.
constexpr int kKept = _MM_SHUFFLE(3, 2, 1, 0);
// _MM_SHUFFLE names the source of the highest lane first, so here lane 0 takes lane 3 and lane 3
// takes lane 0.
constexpr int kReversed = _MM_SHUFFLE(0, 1, 2, 3);
// Lanes 0 and 2 change places while 1 and 3 stay, so B G R A becomes R G B A.
constexpr int kRedAndBlueSwapped = _MM_SHUFFLE(3, 0, 1, 2);

// The order is a template parameter because the shuffle instruction needs a constant known at
// compile time.
template <int kOrder>
Ints InOrder(Ints pixel) {
  return Ints(_mm_shuffle_epi32(__m128i(pixel), kOrder));
}

// Integers become floats from 0 to 1: bytes by a multiplication, 16-bit samples by a division.
template <class Sample, int kOrder>
bool ToFloats(const ImageView& src, const ImageView& dst) {
  // A block is 16 bytes of source: four pixels of bytes or two of 16-bit samples. Each vector of
  // the loop below therefore holds one whole pixel, which InOrder relies on.
  constexpr int kBlock = 16 / sizeof(Sample);
  const auto convert = [](float* out, const Sample* in) {
    const auto pixels = LoadAsInts<kBlock>(in);
    for (int i = 0; i < pixels.kVectors; ++i) {
      const __m128 v = _mm_cvtepi32_ps(__m128i(InOrder<kOrder>(pixels[i])));
      // The byte 51 becomes 51 / 255 = 0.2, and the 16-bit sample 13107 becomes 13107 / 65535 =
      // 0.2.
      StoreFloats(out + 4 * i, sizeof(Sample) == 1 ? v * kByteUnit : v / 65535);
    }
  };
  return MapPixels<kBlock, float, Sample>(4, convert, dst, src);
}

// Floats are limited to 0 to 1, where NaN is 0, and scaled; then a half is added and the fraction dropped.
template <class Sample, int kOrder>
bool ToIntegers(const ImageView& src, const ImageView& dst) {
  constexpr int kBlock = 16 / sizeof(Sample);
  constexpr float kMost = std::numeric_limits<Sample>::max();
  const auto convert = [](Sample* out, const float* in) {
    auto floats = LoadAsFloats<kBlock>(in);
    // For bytes, 0.5 gives 127.5 + 0.5 = 128, and 1 gives 255.5, which is cut to 255. Values stay
    // between 0.5 and kMost + 0.5, so dropping the fraction can't leave the range of Sample.
    for (auto& v : floats.vectors) v = Min(Max(v, AllFloats(0)), AllFloats(1)) * kMost + 0.5f;
    auto pixels = RoundInRange<Rounding::TowardZero, Sample>(floats);
    // The order changes while each pixel still fills one vector, before the samples are packed.
    for (Ints& pixel : pixels.vectors) pixel = InOrder<kOrder>(pixel);
    StoreSaturated(out, pixels);
  };
  return MapPixels<kBlock, Sample, float>(4, convert, dst, src);
}

// One row of a conversion table: the exact pair of formats and the function that handles it.
struct Conversion {
  PixelFormat src, dst;
  bool (*convert)(const ImageView& src, const ImageView& dst);
};

// Runs the first row that matches both formats. False means either that no row matches or that the
// conversion itself failed; the caller can't tell which.
template <size_t kCount>
bool ConvertBy(const Conversion (&table)[kCount], const ImageView& src, const ImageView& dst) {
  for (const Conversion& row : table) {
    if (row.src == src.format && row.dst == dst.format) return row.convert(src, dst);
  }
  return false;
}

// The 8-bit format with the same order of samples.
PixelFormat ByteFormat(PixelFormat format) {
  // Only the three float formats change. Any other comes back as it is, and ConvertChannelOrder
  // takes a changed format as the sign of float samples.
  switch (format) {
    case PixelFormat::BgraF32:
      return PixelFormat::BgraU8;
    case PixelFormat::ArgbF32:
      return PixelFormat::ArgbU8;
    case PixelFormat::RgbaF32:
      return PixelFormat::RgbaU8;
    default:
      return format;
  }
}

}  // namespace

bool ConvertChannelOrder(const ImageView& src, const ImageView& dst) {
  using enum PixelFormat;
  // Rows exist for byte formats only and serve floats too. Equal formats are not copied: BgraU8 to
  // BgraU8 reverses the samples, as does ArgbU8 to ArgbU8, while RgbaU8 to RgbaU8 has no row and
  // fails.
  static constexpr struct {
    PixelFormat src, dst;
    int32_t order[4];
  } kOrders[] = {
      {BgraU8, BgraU8, {3, 2, 1, 0}}, {BgraU8, ArgbU8, {3, 2, 1, 0}}, {BgraU8, RgbaU8, {2, 1, 0, 3}},
      {ArgbU8, BgraU8, {3, 2, 1, 0}}, {ArgbU8, ArgbU8, {3, 2, 1, 0}}, {ArgbU8, RgbaU8, {1, 2, 3, 0}},
      {RgbaU8, BgraU8, {2, 1, 0, 3}}, {RgbaU8, ArgbU8, {3, 0, 1, 2}},
  };
  const PixelFormat from = ByteFormat(src.format), to = ByteFormat(dst.format);
  const bool isFloat = from != src.format;
  // Both images must be float or neither. BgraF32 to BgraU8 is refused here, although both have
  // the same byte format.
  if (AnyNull(src.data, dst.data) || isFloat != (to != dst.format)) return false;
  for (const auto& row : kOrders) {
    if (row.src != from || row.dst != to) continue;
    if (CommonSize(src, dst).IsEmpty()) {
      // Reversing no pixels succeeds, but the primitives behind the other cases refuse an empty image.
      const bool isReversal = from != RgbaU8 && to != RgbaU8;
      return isReversal && (isFloat || src.data != dst.data);
    }
    return isFloat ? ReorderFloats(src, dst, row.order) : ReorderBytes(src, dst, row.order);
  }
  return false;
}

bool ReorderChannels(const ImageView& image, const int32_t order[4]) {
  switch (image.format) {
    case PixelFormat::BgraU8:
    case PixelFormat::ArgbU8:
      return Run(ReorderChannels_U8C4InPlace, 4, image, order);
    case PixelFormat::BgraF32:
    case PixelFormat::ArgbF32:
      // The null test must precede IsOrder, which reads the entries, and both must precede
      // ReorderFloats, which loads from the offsets they give.
      return order != nullptr && IsOrder(order) && ReorderFloats(image, image, order);
    default:
      return false;
  }
}

bool ConvertU8F32(const ImageView& src, const ImageView& dst) {
  using enum PixelFormat;
  // The number after each primitive is the size of a destination pixel: 4 for four bytes, 16 for
  // four floats, 1 for a gray byte and 4 for a gray float. Run checks the room with it.
  constexpr auto pixelsToU8 = [](const ImageView& from, const ImageView& to) {
    return Run(ScaleToU8_F32C4, 4, from, to, 0, 1);
  };
  constexpr auto pixelsToFloat = [](const ImageView& from, const ImageView& to) {
    return Run(ScaleToF32_U8C4, 16, from, to, 0, 1);
  };
  constexpr auto grayToU8 = [](const ImageView& from, const ImageView& to) {
    return Run(ScaleToU8_F32C1, 1, from, to, 0, 1);
  };
  constexpr auto grayToFloat = [](const ImageView& from, const ImageView& to) {
    return Run(ScaleToF32_U8C1, 4, from, to, 0, 1);
  };
  static constexpr Conversion kConversions[] = {
      {BgraF32, BgraU8, pixelsToU8},    {ArgbF32, ArgbU8, pixelsToU8},    {GrayF32, GrayU8, grayToU8},
      {BgraU8, BgraF32, pixelsToFloat}, {ArgbU8, ArgbF32, pixelsToFloat}, {GrayU8, GrayF32, grayToFloat},
  };
  return ConvertBy(kConversions, src, dst);
}

bool ConvertU16F32(const ImageView& src, const ImageView& dst) {
  using enum PixelFormat;
  // Bgra and Argb are each other's reverse, so kReversed serves both directions.
  static constexpr Conversion kConversions[] = {
      {BgraU16, BgraF32, ToFloats<uint16_t, kKept>},   {BgraU16, ArgbF32, ToFloats<uint16_t, kReversed>},
      {ArgbU16, ArgbF32, ToFloats<uint16_t, kKept>},   {ArgbU16, BgraF32, ToFloats<uint16_t, kReversed>},
      {BgraF32, BgraU16, ToIntegers<uint16_t, kKept>}, {BgraF32, ArgbU16, ToIntegers<uint16_t, kReversed>},
      {ArgbF32, ArgbU16, ToIntegers<uint16_t, kKept>}, {ArgbF32, BgraU16, ToIntegers<uint16_t, kReversed>},
  };
  return ConvertBy(kConversions, src, dst);
}

bool ConvertFormat(const ImageView& src, const ImageView& dst) {
  using enum PixelFormat;
  static constexpr Conversion kConversions[] = {
      {BgraU8, BgraF32, ToFloats<uint8_t, kKept>},       {ArgbU8, ArgbF32, ToFloats<uint8_t, kKept>},
      {BgraU8, ArgbF32, ToFloats<uint8_t, kReversed>},   {BgraU8, RgbaF32, ToFloats<uint8_t, kRedAndBlueSwapped>},
      {BgraF32, BgraU8, ToIntegers<uint8_t, kKept>},     {ArgbF32, ArgbU8, ToIntegers<uint8_t, kKept>},
      {ArgbF32, BgraU8, ToIntegers<uint8_t, kReversed>},
  };
  // Equal formats must be caught before ConvertChannelOrder, which would reverse the samples of
  // Bgra and Argb.
  if (src.format == dst.format) return CopyPixels(src, dst);
  // A row that fails also goes on to ConvertChannelOrder. That does no harm, as every row here
  // pairs bytes with floats, and such a pair is refused there.
  return ConvertBy(kConversions, src, dst) || ConvertChannelOrder(src, dst);
}

}  // namespace vorlinde
