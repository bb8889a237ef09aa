// The colour circle has six sextants. In each, one colour is the largest, one the smallest, and the third one rises or
// falls. Halves round up.
#include "color/hsv.h"

#include "color/pixels.h"

namespace vorlinde::LEVEL {
namespace {

__m128i RoundHalfUp(__m128 v) { return _mm_cvttps_epi32(v + 0.5f); }

__m128 Select(__m128 mask, __m128 a, __m128 b) { return _mm_or_ps(_mm_and_ps(mask, a), _mm_andnot_ps(mask, b)); }

struct RgbToHsv {
  __m128i operator()(__m128i pixels) const {
    const __m128 red = _mm_cvtepi32_ps(GetSample<0>(pixels)), green = _mm_cvtepi32_ps(GetSample<1>(pixels)),
                 blue = _mm_cvtepi32_ps(GetSample<2>(pixels));
    const __m128 value = _mm_max_ps(_mm_max_ps(red, green), blue);
    const __m128 range = value - _mm_min_ps(_mm_min_ps(red, green), blue);
    // Grey has no range and black has no value: they divide by 1 instead.
    const __m128 one = _mm_set1_ps(1);
    const __m128 saturation = range / _mm_max_ps(value, one) * 255;
    const __m128 scale = one / _mm_max_ps(range, one);
    // How far each colour lies below the largest one, as a share of the range from 0 to 1.
    const __m128 fromRed = (value - red) * scale, fromGreen = (value - green) * scale,
                 fromBlue = (value - blue) * scale;
    // Blue is tested first, then green, and red is what remains. On a tie the formulas agree: for
    // equal green and blue above red, both give 3.
    const __m128 sextant = Select(_mm_cmpeq_ps(blue, value), 4 - fromRed + fromGreen,
                                  Select(_mm_cmpeq_ps(green, value), 2 + fromRed - fromBlue, (green - blue) * scale));
    const __m128 turn = sextant * 255 / 6;
    // Only red with more blue than green gets below 0. For R,G,B of 255,0,1 the turn is -1/6, so
    // the hue is 254.83 and is stored as 255.
    const __m128 hue = turn + _mm_and_ps(_mm_cmplt_ps(turn, _mm_setzero_ps()), _mm_set1_ps(255));
    const __m128 colored = _mm_cmpneq_ps(range, _mm_setzero_ps());
    // Grey ties all three colours and would get the hue of blue; the mask makes it 0. The value is
    // a whole number already and needs no rounding.
    return JoinSamples(RoundHalfUp(_mm_and_ps(colored, hue)), RoundHalfUp(saturation), _mm_cvttps_epi32(value));
  }
};

struct HsvToRgb {
  __m128i operator()(__m128i pixels) const {
    const __m128i hueByte = GetSample<0>(pixels);
    // A hue of 255 is a full turn and becomes 0, so the sextant stays below 6.
    const __m128i hue = _mm_andnot_si128(_mm_cmpeq_epi32(hueByte, _mm_set1_epi32(255)), hueByte);
    const __m128 saturation = _mm_cvtepi32_ps(GetSample<1>(pixels)) / 255;
    const __m128 value = _mm_cvtepi32_ps(GetSample<2>(pixels));
    const __m128 sextant = _mm_cvtepi32_ps(hue) * 360 / 255 / 60;
    // A colour is the largest in two neighbouring sextants. It falls with the distance from them, for one sextant.
    const auto color = [=](__m128 distance) {
      // Up to a distance of 0 the colour is the largest and equals the value; from 1 on it is the
      // smallest, value * (1 - saturation).
      const __m128 fall = _mm_min_ps(_mm_max_ps(distance, _mm_setzero_ps()), _mm_set1_ps(1));
      return RoundHalfUp((1 - saturation * fall) * value);
    };
    // Red is largest below sextant 1 and above 5, green from 1 to 3, blue from 3 to 5. H,S,V of
    // 43,255,255 lies at sextant 1.012: red falls by 3/255 to 252, green stays 255 and blue is 0.
    return JoinSamples(color(_mm_min_ps(sextant - 1, 5 - sextant)), color(_mm_max_ps(1 - sextant, sextant - 3)),
                       color(_mm_max_ps(3 - sextant, sextant - 5)));
  }
};

}  // namespace

template <PixelType kType>
void RgbToHsvRow(const uint8_t* src, uint8_t* dst, int64_t pixels) {
  MapPixels<kType>(src, dst, pixels, RgbToHsv());
}
template <PixelType kType>
void HsvToRgbRow(const uint8_t* src, uint8_t* dst, int64_t pixels) {
  MapPixels<kType>(src, dst, pixels, HsvToRgb());
}
// Both layouts are instantiated here because other files see just the declarations.
template void RgbToHsvRow<PixelType::C3>(const uint8_t*, uint8_t*, int64_t);
template void RgbToHsvRow<PixelType::C4x>(const uint8_t*, uint8_t*, int64_t);
template void HsvToRgbRow<PixelType::C3>(const uint8_t*, uint8_t*, int64_t);
template void HsvToRgbRow<PixelType::C4x>(const uint8_t*, uint8_t*, int64_t);

// The checks are left to MapImage_U8C4x, which gets the same pixel function as the row kernel.
Status RgbToHsv_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return MapImage_U8C4x(src, srcStep, dst, dstStep, size, RgbToHsv());
}
Status HsvToRgb_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return MapImage_U8C4x(src, srcStep, dst, dstStep, size, HsvToRgb());
}

}  // namespace vorlinde::LEVEL
