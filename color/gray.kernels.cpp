// Weights of bytes have 12 fraction bits, so the three products of a pixel and their sum need no more than 32 bits.
#include "color/gray.h"

#include <cstring>

#include "color/pixels.h"

namespace vorlinde::LEVEL {
namespace {

// As fixed-point numbers these are 1225, 2404 and 467, which add up to 4096, so white remains 255.
constexpr float kDefaultWeights[3] = {0.299f, 0.587f, 0.114f};

// The weight with 12 fraction bits.
int16_t ToFixedPoint(float weight) {
  // Written as a negation so that NaN gives 0 too, like weights below 0.
  if (!(weight > 0)) return 0;
  const double rounded = weight * 4096.0 + 0.5;
  // The largest int16_t stands for a weight just below 8; 8 itself would be 32768 and no longer
  // fit.
  return rounded < 32767 ? static_cast<int16_t>(rounded) : 32767;
}

// Sums of four weighted pixels, with 12 fraction bits or with the 4 that 16-bit products keep.
struct WeighedSum {
  // Each 32-bit lane of `outer` has the weight of sample 0 in its low half and that of sample 2 in
  // its high half. The high half of `middle` is 0, which removes the fourth sample.
  __m128i outer, middle;  // the weights of the samples 0 and 2, and of sample 1

  __m128i operator()(__m128i pixels) const {
    if constexpr (kFast) {
      // The shift puts the samples 0 and 2 into the upper bytes and drops 1 and 3. The upper half
      // of the product is then sample * weight / 256, which leaves 4 of the 12 fraction bits.
      const __m128i products = _mm_mulhi_epu16(_mm_slli_epi16(pixels, 8), outer);
      const __m128i product1 = _mm_mulhi_epu16(_mm_and_si128(pixels, _mm_set1_epi16(-256)), middle);
      // Multiplying by 1 merely adds the two neighbouring products into 32 bits.
      const __m128i sum = _mm_add_epi32(_mm_madd_epi16(products, _mm_set1_epi16(1)), product1);
      // Adds a half, 8 of 16, before the shift. White with the default weights is 1220 + 2394 +
      // 465 = 4079, and (4079 + 8) >> 4 = 255. Each product loses less than 1/16, which is why a
      // result can be one less than the exact one.
      return _mm_srli_epi32(_mm_add_epi32(sum, _mm_set1_epi32(8)), 4);
    } else {
      // Keeps whole products: the samples 0 and 2 are multiplied and added in one step, sample 1
      // follows from the odd bytes.
      const __m128i products = _mm_madd_epi16(_mm_and_si128(pixels, _mm_set1_epi16(0xFF)), outer);
      const __m128i sum = _mm_add_epi32(products, _mm_madd_epi16(_mm_srli_epi16(pixels, 8), middle));
      return _mm_srli_epi32(_mm_add_epi32(sum, _mm_set1_epi32(2048)), 12);
    }
  }
};

// Adds the checks that the kernel leaves to its callers.
template <PixelType kType>
Status ToGray(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
              const float* weights) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  RgbToGrayImage_U8<kType>(src, srcStep, dst, dstStep, size, weights);
  return Status::Ok;
}

}  // namespace

template <PixelType kType>
void RgbToGrayImage_U8(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                       const float* weights) {
  using Pixels = Pixel<SamplesOf(kType)>;
  // With a width of 0, `last` would be -1 and the end of each row would lie before its start.
  if (size.IsEmpty()) return;
  if (weights == nullptr) weights = kDefaultWeights;
  const int16_t w0 = ToFixedPoint(weights[0]), w1 = ToFixedPoint(weights[1]), w2 = ToFixedPoint(weights[2]);
  // The weights are never negative, so `w0` cannot spread sign bits over `w2`.
  const WeighedSum sum{_mm_set1_epi32(w2 << 16 | w0), _mm_set1_epi32(w1)};
  const auto toGray = [sum](uint8_t* out, const Pixels* in) {
    const __m128i low = _mm_packs_epi32(sum(LoadFourPixels(in)), sum(LoadFourPixels(in + 4)));
    const __m128i high = _mm_packs_epi32(sum(LoadFourPixels(in + 8)), sum(LoadFourPixels(in + 12)));
    // Both packing steps saturate: three weights near 8 turn white into 6120, which fits 16 bits
    // and then becomes 255.
    StoreBytes(out, _mm_packus_epi16(low, high));
  };
  const int64_t last = size.width - 1;
  for (int64_t y = 0; y < size.height; ++y) {
    const Pixels* in = Rows{reinterpret_cast<const Pixels*>(src), srcStep}[y];
    uint8_t* out = Rows{dst, dstStep}[y];
    MapRow<16>(last, toGray, out, in);
    // The last pixel comes as three bytes: a fourth one need not belong to the image.
    Pixels pixels[16] = {};
    uint8_t grays[16];
    std::memcpy(pixels, in + last, 3);
    // Runs the same function on a block whose other pixels are 0, and just the first result is
    // used. The last pixel is thus rounded like the rest.
    toGray(grays, pixels);
    out[last] = grays[0];
  }
}
template void RgbToGrayImage_U8<PixelType::C3>(const uint8_t*, int32_t, uint8_t*, int32_t, ImageSize, const float*);
template void RgbToGrayImage_U8<PixelType::C4x>(const uint8_t*, int32_t, uint8_t*, int32_t, ImageSize, const float*);

Status RgbToGray_U8C3(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return ToGray<PixelType::C3>(src, srcStep, dst, dstStep, size, nullptr);
}
Status RgbToGrayWeighted_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                               const float* weights) {
  return ToGray<PixelType::C4x>(src, srcStep, dst, dstStep, size, weights);
}

// Floats are neither rounded nor limited, and the weights are used as given, negative ones
// included.
Status RgbToGrayWeighted_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                                const float* weights) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (weights == nullptr) weights = kDefaultWeights;
  const float w0 = weights[0], w1 = weights[1], w2 = weights[2];
  for (int64_t y = 0; y < size.height; ++y) {
    const float* in = Rows{src, srcStep}[y];
    float* out = Rows{dst, dstStep}[y];
    for (int64_t x = 0; x < size.width; ++x, in += 4) {
      Store(out + x, w0 * Load(in) + w1 * Load(in + 1) + w2 * Load(in + 2));
    }
  }
  return Status::Ok;
}

}  // namespace vorlinde::LEVEL
