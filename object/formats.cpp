// Conversions between sample types and between orders of samples. A pixel is one vector of four 32-bit lanes, and its
// order changes there.
#include <algorithm>

#include "core/channels.h"
#include "object/operations.h"
#include "object/pixel_loop.h"
#include "pixel/range.h"

namespace vorlinde {
namespace {

bool IsOrder(const int32_t order[4]) {
  return std::all_of(order, order + 4, [](int32_t sample) { return sample >= 0 && sample < 4; });
}

// Sample c of a pixel comes from sample order[c], as bits.
bool ReorderFloats(const ImageView& src, const ImageView& dst, const int32_t order[4]) {
  const int32_t a = order[0], b = order[1], c = order[2], d = order[3];
  const auto reorder = [=](int32_t* out, const int32_t* in) {
    StoreBytes(out, _mm_setr_epi32(Load(in + a), Load(in + b), Load(in + c), Load(in + d)));
  };
  return MapPixels<4, int32_t, int32_t>(4, reorder, dst, src);
}

bool ReorderBytes(const ImageView& src, const ImageView& dst, const int32_t order[4]) {
  const ImageSize size = CommonSize(src, dst);
  if (!dst.CanHold(size, 4)) return false;
  ReorderChannelsKernel_U8C4(src.data, src.step, dst.data, dst.step, size, order);
  return true;
}

// The orders in which conversions between sample types write the samples of a pixel.
constexpr int kKept = _MM_SHUFFLE(3, 2, 1, 0);
constexpr int kReversed = _MM_SHUFFLE(0, 1, 2, 3);
constexpr int kRedAndBlueSwapped = _MM_SHUFFLE(3, 0, 1, 2);

// Two pixels of 16-bit integers become floats, through scale(vector).
template <int kOrder, class Scale>
void StoreAsFloats(float* dst, __m128i samples, Scale scale) {
  const __m128i zero = _mm_setzero_si128();
  const __m128i first = _mm_unpacklo_epi16(samples, zero), second = _mm_unpackhi_epi16(samples, zero);
  StoreFloats(dst, scale(_mm_cvtepi32_ps(_mm_shuffle_epi32(first, kOrder))));
  StoreFloats(dst + 4, scale(_mm_cvtepi32_ps(_mm_shuffle_epi32(second, kOrder))));
}

template <int kOrder>
bool FromU8(const ImageView& src, const ImageView& dst) {
  const auto scale = [](__m128 v) { return v * AllFloats(kByteUnit); };
  const auto convert = [scale](float* out, const uint8_t* in) {
    const __m128i samples = LoadBytes(in), zero = _mm_setzero_si128();
    StoreAsFloats<kOrder>(out, _mm_unpacklo_epi8(samples, zero), scale);
    StoreAsFloats<kOrder>(out + 8, _mm_unpackhi_epi8(samples, zero), scale);
  };
  return MapPixels<16, float, uint8_t>(4, convert, dst, src);
}

template <int kOrder>
bool FromU16(const ImageView& src, const ImageView& dst) {
  const auto scale = [](__m128 v) { return v / AllFloats(65535); };
  const auto convert = [scale](float* out, const uint16_t* in) { StoreAsFloats<kOrder>(out, LoadBytes(in), scale); };
  return MapPixels<8, float, uint16_t>(4, convert, dst, src);
}

// A pixel of floats as integers from 0 to `most`, rounded to the nearest. What lies outside 0 to 1 is limited to it, and
// NaN is 0.
template <int kOrder>
__m128i LoadAsIntegers(const float* src, float most) {
  const __m128 limited = Min(Max(LoadFloats(src), AllFloats(0)), AllFloats(1));
  return _mm_shuffle_epi32(_mm_cvttps_epi32(limited * AllFloats(most) + AllFloats(0.5f)), kOrder);
}

template <int kOrder>
bool ToU8(const ImageView& src, const ImageView& dst) {
  const auto convert = [](uint8_t* out, const float* in) {
    const auto two = [in](int i) {
      return _mm_packs_epi32(LoadAsIntegers<kOrder>(in + i, 255), LoadAsIntegers<kOrder>(in + i + 4, 255));
    };
    StoreBytes(out, _mm_packus_epi16(two(0), two(8)));
  };
  return MapPixels<16, uint8_t, float>(4, convert, dst, src);
}

template <int kOrder>
bool ToU16(const ImageView& src, const ImageView& dst) {
  const auto convert = [](uint16_t* out, const float* in) {
    StoreBytes(out, PackU16(LoadAsIntegers<kOrder>(in, 65535), LoadAsIntegers<kOrder>(in + 4, 65535)));
  };
  return MapPixels<8, uint16_t, float>(4, convert, dst, src);
}

struct Conversion {
  PixelFormat src, dst;
  bool (*convert)(const ImageView& src, const ImageView& dst);
};

template <size_t kCount>
bool ConvertBy(const Conversion (&table)[kCount], const ImageView& src, const ImageView& dst) {
  for (const Conversion& row : table) {
    if (row.src == src.format && row.dst == dst.format) return row.convert(src, dst);
  }
  return false;
}

// The 8-bit format with the same order of samples.
PixelFormat ByteFormat(PixelFormat format) {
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
      return order != nullptr && IsOrder(order) && ReorderFloats(image, image, order);
    default:
      return false;
  }
}

bool ConvertU8F32(const ImageView& src, const ImageView& dst) {
  using enum PixelFormat;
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
  static constexpr Conversion kConversions[] = {
      {BgraU16, BgraF32, FromU16<kKept>}, {BgraU16, ArgbF32, FromU16<kReversed>},
      {ArgbU16, ArgbF32, FromU16<kKept>}, {ArgbU16, BgraF32, FromU16<kReversed>},
      {BgraF32, BgraU16, ToU16<kKept>},   {BgraF32, ArgbU16, ToU16<kReversed>},
      {ArgbF32, ArgbU16, ToU16<kKept>},   {ArgbF32, BgraU16, ToU16<kReversed>},
  };
  return ConvertBy(kConversions, src, dst);
}

bool ConvertFormat(const ImageView& src, const ImageView& dst) {
  using enum PixelFormat;
  static constexpr Conversion kConversions[] = {
      {BgraU8, BgraF32, FromU8<kKept>},     {ArgbU8, ArgbF32, FromU8<kKept>},
      {BgraU8, ArgbF32, FromU8<kReversed>}, {BgraU8, RgbaF32, FromU8<kRedAndBlueSwapped>},
      {BgraF32, BgraU8, ToU8<kKept>},       {ArgbF32, ArgbU8, ToU8<kKept>},
      {ArgbF32, BgraU8, ToU8<kReversed>},
  };
  if (src.format == dst.format) return CopyPixels(src, dst);
  return ConvertBy(kConversions, src, dst) || ConvertChannelOrder(src, dst);
}

}  // namespace vorlinde
