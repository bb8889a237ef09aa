#include "color/yuv.h"

#include "color/luma_chroma.h"
#include "color/pixels.h"

namespace vorlinde::LEVEL {
namespace {

// The formula whose offsets take `black` from the luma and 128 from the chroma.
constexpr ToRgb Centered(ToRgb f, int black) {
  f.redOffset = -black * f.luma - 128 * f.redCr;
  f.greenOffset = -black * f.luma - 128 * (f.greenCb + f.greenCr);
  f.blueOffset = -black * f.luma - 128 * f.blueCb;
  return f;
}
constexpr ToRgb kYuvToRgb = Centered({65536, 74711, -25821, -38076, 133169, 5, 7}, 0);
constexpr ToRgb kYCbCrToRgb = Centered({76284, 104595, -25690, -53281, 132186, 6, 5}, 16);

// Pixels of samples in 16-bit halves, limited to 0 to 255: `outer` has the samples 0 and 2, `middle` has sample 1.
__m128i PackSamples(__m128i outer, __m128i middle) {
  const __m128i bytes = _mm_packus_epi16(outer, middle);
  return _mm_unpacklo_epi8(bytes, _mm_srli_si128(bytes, 8));
}

template <ToRgb kFormula>
__m128i Decode(__m128i pixels) {
  const __m128i cb = GetSample<1>(pixels), cr = _mm_and_si128(pixels, _mm_set1_epi32(0xFF0000));
  const __m128i luma = _mm_madd_epi16(_mm_slli_epi32(GetSample<0>(pixels), 2), Halves(kFormula.luma / 4, 0));
  const Colors chroma = WeighChroma<kFormula>(_mm_or_si128(cb, cr));
  const __m128i red = _mm_srli_epi32(_mm_add_epi32(luma, chroma.red), 16);
  const __m128i blue = _mm_and_si128(_mm_add_epi32(luma, chroma.blue), Halves(0, -1));
  return PackSamples(_mm_or_si128(red, blue), _mm_srli_epi32(_mm_add_epi32(luma, chroma.green), 16));
}

__m128i EncodeYCbCr(__m128i pixels) {
  const Samples samples(pixels);
  const __m128i distance = DistanceFromGreen(samples);
  constexpr int kOffset = 128 * 0x10000 + 0x8000;
  return JoinSamples(_mm_srli_epi32(WeighLuma<false>(samples), 16),
                     _mm_srli_epi32(Add32(WeighCb<false>(distance), kOffset), 16),
                     _mm_srli_epi32(Add32(WeighCr<false>(distance), kOffset), 16));
}

// V and U are 0.877 and 0.492 times the distances of red and blue from the unrounded luma, rounded before they are
// multiplied.
__m128i EncodeYuv(__m128i pixels) {
  const Samples samples(pixels);
  const __m128i luma = _mm_add_epi32(_mm_madd_epi16(samples.outer, Halves(19595, 7471)),
                                     _mm_madd_epi16(samples.green, Halves(38470 / 2, 38470 / 2)));
  const __m128i rounded = _mm_sub_epi32(_mm_set1_epi32(0x7FFF), luma);
  const __m128i red = _mm_add_epi32(_mm_slli_epi32(samples.outer, 16), rounded);
  const __m128i blue = _mm_add_epi32(_mm_and_si128(samples.outer, Halves(0, -1)), rounded);
  const __m128i distance = _mm_or_si128(_mm_srli_epi32(red, 16), _mm_and_si128(blue, Halves(0, -1)));
  // The weight of V needs 17 bits with its sign. Without the highest of them, the distance is missing once.
  const __m128i products =
      _mm_add_epi16(_mm_mulhi_epi16(distance, Halves(57475 - 65536, 32244)), _mm_and_si128(distance, Halves(-1, 0)));
  const __m128i vu = _mm_add_epi16(products, _mm_set1_epi16(128));
  return PackSamples(_mm_or_si128(_mm_srli_epi32(luma, 16), _mm_slli_epi32(vu, 16)), _mm_srli_epi32(vu, 16));
}

}  // namespace

Status RgbToYuv_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return MapImage<4>(src, srcStep, dst, dstStep, size, EncodeYuv);
}
Status YuvToRgb_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return MapImage<4>(src, srcStep, dst, dstStep, size, Decode<kYuvToRgb>);
}
Status RgbToYCbCr_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return MapImage<4>(src, srcStep, dst, dstStep, size, EncodeYCbCr);
}
Status YCbCrToRgb_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return MapImage<4>(src, srcStep, dst, dstStep, size, Decode<kYCbCrToRgb>);
}

}  // namespace vorlinde::LEVEL
