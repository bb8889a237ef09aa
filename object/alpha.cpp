// Colours times alpha, colours divided by alpha, and one image over another. In B,G,R,A and R,G,B,A pixels alpha is
// sample 3, in A,R,G,B pixels sample 0.
#include "alpha/compose.h"
#include "alpha/premultiply.h"
#include "object/operations.h"
#include "object/pixel_loop.h"

namespace vorlinde {
namespace {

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
    const __m128 colors = _mm_and_ps(_mm_cmpgt_ps(alpha, AllFloats(0)), pixel / alpha);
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

// --- A,R,G,B bytes: as 16-bit integers, a vector is two pixels.

// Calls operation(pixels...) for each half of four pixels.
template <class Operation, class... Src>
void OnHalves(Operation operation, uint8_t* dst, const Src*... src) {
  const __m128i zero = _mm_setzero_si128();
  StoreBytes(dst, _mm_packus_epi16(operation(_mm_unpacklo_epi8(LoadBytes(src), zero)...),
                                   operation(_mm_unpackhi_epi8(LoadBytes(src), zero)...)));
}

__m128i AlphaOf(__m128i pixels) { return _mm_shufflehi_epi16(_mm_shufflelo_epi16(pixels, 0), 0); }

// The pixels with an alpha of 255.
__m128i Opaque(__m128i pixels) { return _mm_or_si128(pixels, _mm_set1_epi64x(255)); }

// floor(x * y / 255); x * y has to fit in 16 bits.
__m128i DivideBy255(__m128i x) { return _mm_srli_epi16(_mm_mulhi_epu16(x, _mm_set1_epi16(int16_t(0x8081))), 7); }

bool PremultiplyArgbBytes(const ImageView& image) {
  const auto premultiply = [](__m128i pixels) { return DivideBy255(_mm_mullo_epi16(pixels, Opaque(AlphaOf(pixels)))); };
  return MapPixels<16, uint8_t, uint8_t>(
      4, [=](uint8_t* dst, const uint8_t* src) { OnHalves(premultiply, dst, src); }, image, image);
}

bool ComposeArgbBytes(const ImageView& foreground, const ImageView& background, const ImageView& dst,
                      bool premultiplied) {
  // What the foreground lets through of 255, times x.
  const auto behind = [](__m128i alpha, __m128i x) {
    return DivideBy255(_mm_mullo_epi16(_mm_sub_epi16(_mm_set1_epi16(255), alpha), x));
  };
  const auto overPremultiplied = [=](__m128i f, __m128i b) { return _mm_add_epi16(behind(AlphaOf(f), b), f); };
  const auto over = [=](__m128i f, __m128i b) {
    const __m128i alpha = AlphaOf(f), visible = behind(alpha, AlphaOf(b));
    return DivideBy255(_mm_add_epi16(_mm_mullo_epi16(f, Opaque(alpha)), _mm_mullo_epi16(Opaque(b), visible)));
  };
  const auto compose = [&](auto operation) {
    return MapPixels<16, uint8_t, uint8_t>(
        4, [=](uint8_t* out, const uint8_t* f, const uint8_t* b) { OnHalves(operation, out, f, b); }, dst, foreground,
        background);
  };
  return premultiplied ? compose(overPremultiplied) : compose(over);
}

// --- Bytes in either order

// Colours become min(255, floor(colour * 255 / alpha)), or 0 where alpha is 0. One division serves a pixel: the quotient
// 255 / alpha is rounded, but its product with the colour comes closer to floor's next step than 1/255 only if it is
// meant to reach it.
template <int kAlpha>
bool UnpremultiplyBytes(const ImageView& src, const ImageView& dst) {
  const auto unpremultiply = [](uint8_t* out, const uint8_t* in) {
    const __m128i pixels = LoadBytes(in), zero = _mm_setzero_si128();
    const __m128i alphaMask = _mm_set1_epi32(0xFFu << 8 * kAlpha);
    const __m128i alpha = _mm_srli_epi32(_mm_and_si128(pixels, alphaMask), 8 * kAlpha);
    const __m128 factors = AllFloats(255) / _mm_cvtepi32_ps(alpha);

    // An infinite factor gives the smallest integer, which is packed as 0.
    const auto divide = [](__m128i pixel, __m128 factor) {
      return _mm_cvttps_epi32(_mm_cvtepi32_ps(pixel) * factor + AllFloats(1 / 512.0f));
    };
    const __m128i low = _mm_unpacklo_epi8(pixels, zero), high = _mm_unpackhi_epi8(pixels, zero);
    const __m128i first = _mm_packs_epi32(divide(_mm_unpacklo_epi16(low, zero), AlphaOf<0>(factors)),
                                          divide(_mm_unpackhi_epi16(low, zero), AlphaOf<1>(factors)));
    const __m128i second = _mm_packs_epi32(divide(_mm_unpacklo_epi16(high, zero), AlphaOf<2>(factors)),
                                           divide(_mm_unpackhi_epi16(high, zero), AlphaOf<3>(factors)));
    StoreBytes(out, Select(alphaMask, pixels, _mm_packus_epi16(first, second)));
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
    case PixelFormat::BgraU8: {
      const ImageSize size = CommonSize(foreground, background, dst);
      return dst.CanHold(size, 4) &&
             AlphaCompose_U8C4(
                 foreground.data, foreground.step, background.data, background.step, dst.data, dst.step, size,
                 premultiplied ? AlphaCompositionOp::OverPremultiplied : AlphaCompositionOp::Over) == Status::Ok;
    }
    default:
      return false;
  }
}

}  // namespace vorlinde
