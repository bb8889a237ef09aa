// Every pixel has its own chroma here, so the result of an operation on four pixels is four pixels again.
#include "color/yuv.h"

#include "color/luma_chroma.h"
#include "color/pixels.h"

namespace vorlinde::LEVEL {
namespace {

constexpr ToRgb kYuvToRgb{65536, 74711, -25821, -38076, 133169, 5, 7};

// The offsets that take `black` from the luma and 128 from the chroma.
constexpr Offsets Center(ToRgb weights, int black) {
  const int luma = -black * weights.luma;
  return {luma - 128 * weights.redCr, luma - 128 * (weights.greenCb + weights.greenCr), luma - 128 * weights.blueCb};
}

// Pixels of samples in 16-bit halves, limited to 0 to 255: `outer` has the samples 0 and 2, `middle` has sample 1.
__m128i PackSamples(__m128i outer, __m128i middle) {
  const __m128i bytes = _mm_packus_epi16(outer, middle);
  return _mm_unpacklo_epi8(bytes, _mm_srli_si128(bytes, 8));
}

template <ToRgb kWeights, int kBlack>
struct Decode {
  __m128i operator()(__m128i pixels) const {
    const __m128i cb = GetSample<1>(pixels), cr = _mm_and_si128(pixels, _mm_set1_epi32(0xFF0000));
    const __m128i luma = _mm_madd_epi16(_mm_slli_epi32(GetSample<0>(pixels), 2), Halves(kWeights.luma / 4, 0));
    const Colors chroma = WeighChroma<kWeights, Center(kWeights, kBlack)>(_mm_or_si128(cb, cr));
    return PackSamples(IntegerParts(_mm_add_epi32(luma, chroma.red), _mm_add_epi32(luma, chroma.blue)),
                       _mm_srli_epi32(_mm_add_epi32(luma, chroma.green), 16));
  }
};

struct EncodeYCbCr {
  __m128i operator()(__m128i pixels) const {
    const SplitPixels split(pixels);
    const __m128i distance = DistanceFromGreen(split);
    constexpr int kOffset = 128 * 0x10000 + 0x8000;
    return JoinSamples(_mm_srli_epi32(WeighLuma<false>(split), 16),
                       _mm_srli_epi32(Add32(WeighCb<false>(distance), kOffset), 16),
                       _mm_srli_epi32(Add32(WeighCr<false>(distance), kOffset), 16));
  }
};

// V and U are 0.877 and 0.492 times the distances of red and blue from the unrounded luma, rounded before they are
// multiplied.
struct EncodeYuv {
  __m128i operator()(__m128i pixels) const {
    const SplitPixels split(pixels);
    const __m128i luma = WeighPixels(split, Halves(19595, 7471), 38470);
    const __m128i rounded = _mm_sub_epi32(_mm_set1_epi32(0x7FFF), luma);
    const __m128i red = _mm_add_epi32(_mm_slli_epi32(split.outer, 16), rounded);
    const __m128i blue = _mm_add_epi32(_mm_and_si128(split.outer, Halves(0, -1)), rounded);
    const __m128i distance = IntegerParts(red, blue);
    // The weight of V needs 17 bits with its sign. Without the highest of them, the distance is missing once.
    const __m128i products =
        _mm_add_epi16(_mm_mulhi_epi16(distance, Halves(57475 - 65536, 32244)), _mm_and_si128(distance, Halves(-1, 0)));
    const __m128i vu = _mm_add_epi16(products, _mm_set1_epi16(128));
    return PackSamples(_mm_or_si128(_mm_srli_epi32(luma, 16), _mm_slli_epi32(vu, 16)), _mm_srli_epi32(vu, 16));
  }
};

}  // namespace

Status RgbToYuv_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return MapImage_U8C4x(src, srcStep, dst, dstStep, size, EncodeYuv());
}
Status YuvToRgb_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return MapImage_U8C4x(src, srcStep, dst, dstStep, size, Decode<kYuvToRgb, 0>());
}
Status RgbToYCbCr_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return MapImage_U8C4x(src, srcStep, dst, dstStep, size, EncodeYCbCr());
}
Status YCbCrToRgb_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return MapImage_U8C4x(src, srcStep, dst, dstStep, size, Decode<kVideoToRgb, 16>());
}

}  // namespace vorlinde::LEVEL
