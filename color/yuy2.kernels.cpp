// A row of 4:2:2 has two bytes for each pixel: its luma, and the chroma byte that it keeps for itself and its
// neighbour. So both sides of a conversion count pixels, and eight of them are one vector of 4:2:2.
//
// An odd last pixel is converted as a pair, with a partner that gives what it lacks: the pixel before it lends its Cr,
// and the mean chroma of a pixel and itself is its own.
#include "color/yuy2.h"

#include <type_traits>

#include "color/luma_chroma.h"
#include "color/pixels.h"
#include "core/map_row.h"

namespace vorlinde::LEVEL {
namespace {

using Packed = Pixel<2>;

// Weights for 16-bit products: the colours come with a few fraction bits.
struct FastToRgb {
  int luma, redCr, greenCb, greenCr, greenSign, blueCb, fractionBits;
};

// What differs between the two kinds of images.
struct Bgra {
  static constexpr int kPixelBytes = 4;
  static constexpr bool kBlueFirst = true;
  static constexpr int kChromaRounding = 0x20000 / 8;
  static constexpr FastToRgb kFastDecoder{4767, 6537, 1605, 3330, -1, 8261, 3};
};
struct Rgb {
  static constexpr int kPixelBytes = 3;
  static constexpr bool kBlueFirst = false;
  static constexpr int kChromaRounding = 0x20000 / 2;
  static constexpr FastToRgb kFastDecoder{9536, 13074, -3203, -6660, 1, 16523, 4};
};

// The colours of eight pixels in 16-bit lanes, not yet limited to 0 to 255.
Colors DecodeExact(__m128i packed) {
  constexpr Offsets kOffsets{-14608761, 8887730, -18140365};
  const __m128i luma = _mm_and_si128(_mm_slli_epi16(packed, 2), _mm_set1_epi16(0x3FC));
  const __m128i even = _mm_madd_epi16(luma, Halves(kVideoToRgb.luma / 4, 0));
  const __m128i odd = _mm_madd_epi16(luma, Halves(0, kVideoToRgb.luma / 4));
  const Colors chroma = WeighChroma<kVideoToRgb, kOffsets>(_mm_srli_epi16(packed, 8));
  const auto color = [=](__m128i part) { return IntegerParts(_mm_add_epi32(even, part), _mm_add_epi32(odd, part)); };
  return {color(chroma.red), color(chroma.green), color(chroma.blue)};
}

// The same with 16-bit products.
template <FastToRgb kFormula>
Colors DecodeFast(__m128i packed) {
  const __m128i sevenBits = _mm_set1_epi16(0x7F80);
  const __m128i luma = _mm_sub_epi16(_mm_and_si128(_mm_slli_epi16(packed, 7), sevenBits), _mm_set1_epi16(16 << 7));
  const __m128i chroma = _mm_sub_epi16(_mm_and_si128(_mm_srli_epi16(packed, 1), sevenBits), _mm_set1_epi16(128 << 7));
  const __m128i y = _mm_mulhi_epi16(luma, _mm_set1_epi16(kFormula.luma));
  const __m128i outer = _mm_mulhi_epi16(chroma, Halves(kFormula.blueCb, kFormula.redCr));
  const __m128i greens = _mm_mulhi_epi16(chroma, Halves(kFormula.greenCb, kFormula.greenCr));
  const __m128i green = _mm_madd_epi16(greens, _mm_set1_epi16(kFormula.greenSign));
  const auto color = [=](__m128i part) { return _mm_srai_epi16(_mm_add_epi16(y, part), kFormula.fractionBits); };
  return {color(HighTwice(outer)), color(LowTwice(green)), color(LowTwice(outer))};
}

template <class Format, bool kFastFormula>
struct Decode {
  using Src = Packed;
  using Dst = Pixel<Format::kPixelBytes>;
  __m128i alpha;

  void operator()(Dst* dst, const Src* src) const {
    const Colors colors = kFastFormula ? DecodeFast<Format::kFastDecoder>(LoadBytes(src)) : DecodeExact(LoadBytes(src));
    const __m128i first = Format::kBlueFirst ? colors.blue : colors.red;
    const __m128i third = Format::kBlueFirst ? colors.red : colors.blue;
    const __m128i outer = _mm_packus_epi16(first, third), inner = _mm_packus_epi16(colors.green, alpha);
    const __m128i low = _mm_unpacklo_epi8(outer, inner), high = _mm_unpackhi_epi8(outer, inner);
    StoreFourPixels(dst, _mm_unpacklo_epi16(low, high));
    StoreFourPixels(dst + 4, _mm_unpackhi_epi16(low, high));
  }
};

// The sums of two neighbouring pixels, for eight pixels with two samples each.
__m128i AddPairs(__m128i left, __m128i right) {
  const __m128 a = _mm_castsi128_ps(left), b = _mm_castsi128_ps(right);
  const __m128 even = _mm_shuffle_ps(a, b, 0x88), odd = _mm_shuffle_ps(a, b, 0xDD);
  return _mm_add_epi16(_mm_castps_si128(even), _mm_castps_si128(odd));
}

template <class Format>
struct Encode {
  using Src = Pixel<Format::kPixelBytes>;
  using Dst = Packed;

  void operator()(Dst* dst, const Src* src) const {
    constexpr bool kBlueFirst = Format::kBlueFirst;
    const SplitPixels left(LoadFourPixels(src)), right(LoadFourPixels(src + 4));
    const __m128i luma = _mm_packs_epi32(_mm_srli_epi32(WeighLuma<kBlueFirst>(left), 16),
                                         _mm_srli_epi32(WeighLuma<kBlueFirst>(right), 16));
    const __m128i distance = AddPairs(DistanceFromGreen(left), DistanceFromGreen(right));
    // Sums of two pixels have 17 fraction bits; Cb goes to the second byte of a lane and Cr to the fourth.
    constexpr int kOffset = 128 * 0x20000 + Format::kChromaRounding;
    const __m128i cb = _mm_srli_epi32(Add32(WeighCb<kBlueFirst>(distance), kOffset), 9);
    const __m128i cr = _mm_slli_epi32(Add32(WeighCr<kBlueFirst>(distance), kOffset), 7);
    const __m128i chroma =
        _mm_or_si128(_mm_and_si128(cb, _mm_set1_epi32(0xFF00)), _mm_and_si128(cr, _mm_set1_epi32(0xFF << 24)));
    StoreBytes(dst, _mm_or_si128(luma, chroma));
  }
};

// The sums of two neighbouring pixels, times 32, for four pairs of B,G,R,A pixels.
struct PairSums {
  __m128i blueRed, redBlue, green;  // in the low and the high half of each lane

  PairSums(__m128i left, __m128i right) {
#if CPU_LEVEL >= 2
    const __m128i order = _mm_setr_epi8(0, 4, 2, 6, 8, 12, 10, 14, 1, 5, 1, 5, 9, 13, 9, 13);
    const __m128i a = _mm_maddubs_epi16(_mm_shuffle_epi8(left, order), _mm_set1_epi8(32));
    const __m128i b = _mm_maddubs_epi16(_mm_shuffle_epi8(right, order), _mm_set1_epi8(32));
    blueRed = _mm_unpacklo_epi64(a, b);
    green = _mm_unpackhi_epi64(a, b);
#else
    const __m128i bytes = _mm_set1_epi16(0xFF);
    blueRed = _mm_slli_epi16(AddPairs(_mm_and_si128(left, bytes), _mm_and_si128(right, bytes)), 5);
    green = _mm_slli_epi16(LowTwice(AddPairs(_mm_srli_epi16(left, 8), _mm_srli_epi16(right, 8))), 5);
#endif
    redBlue = _mm_or_si128(_mm_srli_epi32(blueRed, 16), _mm_slli_epi32(blueRed, 16));
  }
};

// B,G,R,A pixels with 16-bit products: luma has seven fraction bits and chroma six.
struct EncodeFast {
  using Src = Pixel<4>;
  using Dst = Packed;

  void operator()(Dst* dst, const Src* src) const {
    const __m128i left = LoadFourPixels(src), right = LoadFourPixels(src + 4);
    const auto weighLuma = [](__m128i pixels) {
      const __m128i outer = _mm_mulhi_epu16(_mm_slli_epi16(pixels, 8), Halves(3212, 8422));
      const __m128i green = _mm_mulhi_epu16(_mm_and_si128(pixels, _mm_set1_epi16(-256)), Halves(16515, 0));
      return _mm_madd_epi16(_mm_add_epi16(outer, green), _mm_set1_epi16(1));
    };
    const __m128i sums = _mm_packs_epi32(weighLuma(left), weighLuma(right));
    const __m128i luma = _mm_srli_epi16(_mm_add_epi16(sums, _mm_set1_epi16(16 * 128 + 64)), 7);

    const PairSums pairs(left, right);
    const __m128i toward = _mm_mulhi_epu16(pairs.blueRed, _mm_set1_epi16(28770));
    const __m128i away = _mm_add_epi16(_mm_mulhi_epu16(pairs.redBlue, Halves(9699, 4653)),
                                       _mm_mulhi_epu16(pairs.green, Halves(19071, 24117)));
    const __m128i chroma = _mm_add_epi16(_mm_sub_epi16(toward, away), _mm_set1_epi16(128 * 64 + 8));
    StoreBytes(dst, _mm_or_si128(luma, _mm_and_si128(_mm_slli_epi16(chroma, 2), _mm_set1_epi16(-256))));
  }
};

// Converts an image. An odd last pixel takes the operation `lastPixel`, which is always the exact one; its partner
// stands `toPartner` pixels before it.
template <int kMinWidth, class Operation, class LastPixel>
Status Convert(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size, Operation operation,
               LastPixel lastPixel, int toPartner) {
  using Src = typename Operation::Src;
  using Dst = typename Operation::Dst;
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (size.width < kMinWidth || size.height <= 0) return Status::BadSize;
  const int64_t last = size.width - 1, partner = last < toPartner ? last : last - toPartner;
  for (int64_t y = 0; y < size.height; ++y) {
    const Src* in = Rows{reinterpret_cast<const Src*>(src), srcStep}[y];
    Dst* out = Rows{reinterpret_cast<Dst*>(dst), dstStep}[y];
    MapRow<8>(size.width / 2 * 2, operation, out, in);
    if (size.width % 2 != 0) {
      const Src pair[8] = {in[last], in[partner]};
      Dst converted[8];
      lastPixel(converted, pair);
      out[last] = converted[0];
    }
  }
  return Status::Ok;
}

using BgraEncoder = std::conditional_t<kFast, EncodeFast, Encode<Bgra>>;

}  // namespace

Status BgraToYuy2_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return Convert<2>(src, srcStep, dst, dstStep, size, BgraEncoder(), Encode<Bgra>(), 0);
}
Status RgbToYuy2_U8C3(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return Convert<1>(src, srcStep, dst, dstStep, size, Encode<Rgb>(), Encode<Rgb>(), 0);
}

Status Yuy2ToBgra_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                       uint8_t alpha) {
  const __m128i alphas = _mm_set1_epi16(alpha);
  return Convert<2>(src, srcStep, dst, dstStep, size, Decode<Bgra, kFast>{alphas}, Decode<Bgra, false>{alphas}, 1);
}
Status Yuy2ToRgb_U8C3(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  const __m128i none = _mm_setzero_si128();
  return Convert<1>(src, srcStep, dst, dstStep, size, Decode<Rgb, kFast>{none}, Decode<Rgb, false>{none}, 1);
}

}  // namespace vorlinde::LEVEL
