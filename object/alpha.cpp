// Colours times alpha, colours divided by alpha, and one image over another. In B,G,R,A and R,G,B,A pixels alpha is
// sample 3, in A,R,G,B pixels sample 0.
#include <array>

#include "alpha/compose.h"
#include "alpha/premultiply.h"
#include "core/wide_bytes.h"
#include "object/operations.h"
#include "object/pixel_loop.h"

namespace vorlinde {
namespace {

using LEVEL::Div255;
using LEVEL::MulDiv255;
using LEVEL::WideBytes;

// --- Floats: a vector is a pixel.

template <int kAlpha>
__m128 AlphaOf(__m128 pixel) {
  return _mm_shuffle_ps(pixel, pixel, _MM_SHUFFLE(kAlpha, kAlpha, kAlpha, kAlpha));
}

// The pixel's colours with another alpha.
template <int kAlpha>
__m128 WithAlpha(__m128 pixel, __m128 alpha) {
  return _mm_castsi128_ps(Select(LaneMask(kAlpha), _mm_castps_si128(alpha), _mm_castps_si128(pixel)));
}

template <int kAlpha>
bool PremultiplyFloats(const ImageView& image) {
  const auto premultiply = [](float* dst, const float* src) {
    const __m128 pixel = LoadFloats(src);
    StoreFloats(dst, WithAlpha<kAlpha>(AlphaOf<kAlpha>(pixel) * pixel, pixel));
  };
  return MapPixels<4, float, float>(4, premultiply, image, image);
}

template <int kAlpha>
bool UnpremultiplyFloats(const ImageView& src, const ImageView& dst) {
  const auto unpremultiply = [](float* out, const float* in) {
    const __m128 pixel = LoadFloats(in), alpha = AlphaOf<kAlpha>(pixel);
    // Without alpha the divisor has all bits set. That is a quiet NaN, on which no host traps, as it may on a zero.
    const __m128 lacksAlpha = _mm_cmpngt_ps(alpha, AllFloats(0));
    const __m128 colors = _mm_andnot_ps(lacksAlpha, pixel / LEVEL::AsWritten(_mm_or_ps(alpha, lacksAlpha)));
    StoreFloats(out, WithAlpha<kAlpha>(colors, pixel));
  };
  return MapPixels<4, float, float>(4, unpremultiply, dst, src);
}

template <int kAlpha>
bool ComposeFloats(const ImageView& foreground, const ImageView& background, const ImageView& dst, bool premultiplied) {
  const auto overPremultiplied = [](float* out, const float* front, const float* back) {
    const __m128 f = LoadFloats(front);
    StoreFloats(out, (AllFloats(1) - AlphaOf<kAlpha>(f)) * LoadFloats(back) + f);
  };
  const auto over = [](float* out, const float* front, const float* back) {
    const __m128 f = LoadFloats(front), b = LoadFloats(back), alpha = AlphaOf<kAlpha>(f);
    const __m128 visible = (AllFloats(1) - alpha) * AlphaOf<kAlpha>(b);
    StoreFloats(out, WithAlpha<kAlpha>(visible * b + alpha * f, visible + alpha));
  };
  return premultiplied ? MapPixels<4, float, float>(4, overPremultiplied, dst, foreground, background)
                       : MapPixels<4, float, float>(4, over, dst, foreground, background);
}

// --- B,G,R,A bytes

bool ComposeBgraBytes(const ImageView& foreground, const ImageView& background, const ImageView& dst,
                      bool premultiplied) {
  const ImageSize size = CommonSize(foreground, background, dst);
  const auto kind = premultiplied ? AlphaCompositionOp::OverPremultiplied : AlphaCompositionOp::Over;
  return dst.CanHold(size, 4) && AlphaCompose_U8C4(foreground.data, foreground.step, background.data, background.step,
                                                   dst.data, dst.step, size, kind) == Status::Ok;
}

// --- A,R,G,B bytes

// Alpha, at every sample of its pixel.
WideBytes AlphaOf(__m128i pixels) {
  const __m128i alphaAndGreen = WideBytes(pixels).even;
  const __m128i alpha = _mm_shufflehi_epi16(_mm_shufflelo_epi16(alphaAndGreen, 0xA0), 0xA0);
  return {alpha, alpha};
}

// The pixels with an alpha of 255.
WideBytes Opaque(WideBytes pixels) { return {_mm_or_si128(pixels.even, _mm_set1_epi32(0xFF)), pixels.odd}; }

bool PremultiplyArgbBytes(const ImageView& image) {
  const auto premultiply = [](uint8_t* dst, const uint8_t* src) {
    const __m128i pixels = LoadBytes(src);
    StoreBytes(dst, MulDiv255(pixels, Opaque(AlphaOf(pixels))));
  };
  return MapPixels<16, uint8_t, uint8_t>(4, premultiply, image, image);
}

bool ComposeArgbBytes(const ImageView& foreground, const ImageView& background, const ImageView& dst,
                      bool premultiplied) {
  // The alpha that the foreground leaves free.
  const auto freeOf = [](WideBytes alpha) {
    const __m128i all = _mm_set1_epi16(0xFF);
    return WideBytes(_mm_xor_si128(alpha.even, all), _mm_xor_si128(alpha.odd, all));
  };
  const auto overPremultiplied = [=](uint8_t* out, const uint8_t* front, const uint8_t* back) {
    const __m128i f = LoadBytes(front);
    StoreBytes(out, _mm_adds_epu8(f, MulDiv255(LoadBytes(back), freeOf(AlphaOf(f)))));
  };
  // Only the sum of both products is divided, so it is rounded once.
  const auto over = [=](uint8_t* out, const uint8_t* front, const uint8_t* back) {
    const WideBytes f = LoadBytes(front), b = LoadBytes(back);
    const WideBytes alpha = AlphaOf(f), visible = MulDiv255(AlphaOf(b), freeOf(alpha));
    const auto add = [](__m128i a, __m128i shareOfA, __m128i b, __m128i shareOfB) {
      return Div255(_mm_add_epi16(_mm_mullo_epi16(a, shareOfA), _mm_mullo_epi16(b, shareOfB)));
    };
    StoreBytes(out, WideBytes(add(f.even, Opaque(alpha).even, Opaque(b).even, visible.even),
                              add(f.odd, alpha.odd, b.odd, visible.odd)));
  };
  return premultiplied ? MapPixels<16, uint8_t, uint8_t>(4, overPremultiplied, dst, foreground, background)
                       : MapPixels<16, uint8_t, uint8_t>(4, over, dst, foreground, background);
}

// --- Bytes in either order

// What the samples of a pixel are multiplied with to divide its colours by its alpha: whole + rest / 65536 is 255 / alpha,
// rounded up so little that the quotient of no byte reaches the next whole number.
struct Reciprocal {
  uint16_t whole[4], rest[4];
};

// One for each alpha, which itself is multiplied by 1; colours without alpha become 0.
template <int kAlpha>
constexpr std::array<Reciprocal, 256> kReciprocals = [] {
  std::array<Reciprocal, 256> table{};
  for (int alpha = 0; alpha < 256; ++alpha) {
    for (int s = 0; s < 4 && alpha > 0; ++s) {
      table[alpha].whole[s] = 255 / alpha;
      table[alpha].rest[s] = (255 % alpha * 65536 + alpha - 1) / alpha;
    }
    table[alpha].whole[kAlpha] = 1;
    table[alpha].rest[kAlpha] = 0;
  }
  return table;
}();

template <int kAlpha>
bool UnpremultiplyBytes(const ImageView& src, const ImageView& dst) {
  const auto unpremultiply = [](uint8_t* out, const uint8_t* in) {
    const auto divide = [](__m128i two, const uint8_t* pixels) {
      const __m128i first = LoadBytes(&kReciprocals<kAlpha>[pixels[kAlpha]]),
                    second = LoadBytes(&kReciprocals<kAlpha>[pixels[4 + kAlpha]]);
      const __m128i quotients = _mm_add_epi16(_mm_mullo_epi16(two, _mm_unpacklo_epi64(first, second)),
                                              _mm_mulhi_epu16(two, _mm_unpackhi_epi64(first, second)));
      // Limited to 255: the sum with 0xFF00 saturates, and its low byte counts.
      return _mm_and_si128(_mm_adds_epu16(quotients, _mm_set1_epi16(-0x100)), _mm_set1_epi16(0xFF));
    };
    const __m128i pixels = LoadBytes(in), zero = _mm_setzero_si128();
    StoreBytes(out, _mm_packus_epi16(divide(_mm_unpacklo_epi8(pixels, zero), in),
                                     divide(_mm_unpackhi_epi8(pixels, zero), in + 8)));
  };
  return MapPixels<16, uint8_t, uint8_t>(4, unpremultiply, dst, src);
}

}  // namespace

bool Premultiply(const ImageView& image) {
  switch (image.format) {
    case PixelFormat::BgraU8:
      return Run(PremultiplyAlpha_U8C4, 4, image, image);
    case PixelFormat::ArgbU8:
      return PremultiplyArgbBytes(image);
    case PixelFormat::BgraF32:
      return PremultiplyFloats<3>(image);
    case PixelFormat::ArgbF32:
      return PremultiplyFloats<0>(image);
    default:
      return false;
  }
}

bool Unpremultiply(const ImageView& src, const ImageView& dst) {
  if (!src.premultiplied) return CopyPixels(src, dst);
  switch (src.format) {
    case PixelFormat::BgraF32:
      return UnpremultiplyFloats<3>(src, dst);
    case PixelFormat::ArgbF32:
      return UnpremultiplyFloats<0>(src, dst);
    case PixelFormat::BgraU8:
      return UnpremultiplyBytes<3>(src, dst);
    case PixelFormat::ArgbU8:
      return UnpremultiplyBytes<0>(src, dst);
    default:
      return false;
  }
}

bool ComposeOver(const ImageView& foreground, const ImageView& background, const ImageView& dst, bool premultiplied) {
  // All images are taken to have pixels of the foreground's size.
  const int pixelBytes = foreground.format == PixelFormat::BgraU8 || foreground.format == PixelFormat::ArgbU8 ? 4 : 16;
  if (std::min({foreground.bytesPerPixel, background.bytesPerPixel, dst.bytesPerPixel}) < pixelBytes) return false;
  switch (foreground.format) {
    case PixelFormat::BgraF32:
    case PixelFormat::RgbaF32:
      return ComposeFloats<3>(foreground, background, dst, premultiplied);
    case PixelFormat::ArgbF32:
      return ComposeFloats<0>(foreground, background, dst, premultiplied);
    case PixelFormat::ArgbU8:
      return ComposeArgbBytes(foreground, background, dst, premultiplied);
    case PixelFormat::BgraU8:
      return ComposeBgraBytes(foreground, background, dst, premultiplied);
    default:
      return false;
  }
}

}  // namespace vorlinde
