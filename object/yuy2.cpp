// Packed 4:2:2 to B,G,R,A and back, with alpha in an image of its own. Every sample stands for a vector of fixed-point
// numbers: its share of each sample of the result. So a conversion is a sum of vectors from tables, cut off.
#include "core/wide_bytes.h"
#include "object/operations.h"
#include "object/pixel_loop.h"

namespace vorlinde {
namespace {

using Bgra = uint32_t;
using Packed = uint16_t;  // a pixel's luma, and the chroma sample that it keeps for itself and its neighbour
using Alpha = uint16_t;   // in units of 1/4096

// Four numbers with 20 fractional bits for each value of a sample.
struct ShareTable {
  alignas(16) int32_t shares[256][4] = {};

  // The shares are proportional to the distance of a value from `zero`. One table of a sum adds its constants.
  constexpr ShareTable(int zero, const double (&factors)[4], const double (&constants)[4] = {0, 0, 0, 0}) {
    for (int value = 0; value < 256; ++value) {
      for (int s = 0; s < 4; ++s) {
        shares[value][s] = static_cast<int32_t>((value - zero) * factors[s] * (1 << 20)) +
                           static_cast<int32_t>(constants[s] * (1 << 20));
      }
    }
  }
  __m128i operator[](uint32_t value) const { return LoadBytes(shares[value & 0xFF]); }
};

// Shares of Y, Cb, Y and Cr: the order of a packed pair.
struct YuvEncodeTables {
  ShareTable blue, green, red;
};
constexpr YuvEncodeTables kToBt601{
    {0, {0.098, 0.439, 0.098, -0.071}, {16.5, 128.5, 16.5, 128.5}},
    {0, {0.504, -0.291, 0.504, -0.368}},
    {0, {0.257, -0.148, 0.257, 0.439}},
};
constexpr YuvEncodeTables kToBt709{
    {0, {0.072, 0.511, 0.072, -0.047}, {0.5, 128.5, 0.5, 128.5}},
    {0, {0.715, -0.394, 0.715, -0.464}},
    {0, {0.213, -0.117, 0.213, 0.511}},
};

// Shares of B, G, R and an opaque alpha.
struct YuvDecodeTables {
  ShareTable luma, cb, cr;
};
constexpr YuvDecodeTables kFromBt601{
    {16, {255.0 / 219, 255.0 / 219, 255.0 / 219, 0}, {0.5, 0.5, 0.5, 255}},
    {128, {1.772 * 255 / 224, -0.344 * 255 / 224, 0, 0}},
    {128, {0, -0.714 * 255 / 224, 1.402 * 255 / 224, 0}},
};
constexpr YuvDecodeTables kFromBt709{
    {0, {1, 1, 1, 0}, {0.5, 0.5, 0.5, 255}},
    {128, {1.8160, -0.1829, 0, 0}},
    {128, {0, -0.4588, 1.5401, 0}},
};

// Converts four pixels. The chroma of each is rounded before the mean of two is.
inline void Encode(const YuvEncodeTables& tables, Packed* yuy2, const Bgra* bgra) {
  const auto encode = [&](Bgra pixel) {
    const __m128i blueAndGreen = _mm_add_epi32(tables.blue[pixel], tables.green[pixel >> 8]);
    return _mm_srai_epi32(_mm_add_epi32(blueAndGreen, tables.red[pixel >> 16]), 20);
  };
  const __m128i left = _mm_packs_epi32(encode(Load(bgra)), encode(Load(bgra + 2)));
  const __m128i right = _mm_packs_epi32(encode(Load(bgra + 1)), encode(Load(bgra + 3)));
  const __m128i means = _mm_srai_epi16(_mm_add_epi16(left, right), 1);
  const __m128i lumas = Select(_mm_set1_epi64x(0xFFFF), left, right);
  const __m128i samples = Select(_mm_set1_epi32(0xFFFF), lumas, means);
  _mm_storel_epi64(reinterpret_cast<__m128i*>(yuy2), _mm_packus_epi16(samples, samples));
}

// Converts the alpha of eight pixels: 4096 / 255 is 16 + 16 / 255.
void EncodeAlpha(Alpha* alpha, const Bgra* bgra) {
  const __m128i bytes = _mm_packs_epi32(_mm_srli_epi32(LoadBytes(bgra), 24), _mm_srli_epi32(LoadBytes(bgra + 4), 24));
  const __m128i sixteenfold = _mm_slli_epi16(bytes, 4);
  StoreBytes(alpha, _mm_add_epi16(sixteenfold, LEVEL::Div255(sixteenfold)));
}

// Four opaque pixels.
inline __m128i Decode(const YuvDecodeTables& tables, const Packed* yuy2) {
  const auto decode = [&](uint32_t pair) {
    const __m128i chroma = _mm_add_epi32(tables.cb[pair >> 8], tables.cr[pair >> 24]);
    return _mm_packs_epi32(_mm_srai_epi32(_mm_add_epi32(tables.luma[pair], chroma), 20),
                           _mm_srai_epi32(_mm_add_epi32(tables.luma[pair >> 16], chroma), 20));
  };
  const auto* pairs = reinterpret_cast<const uint32_t*>(yuy2);
  return _mm_packus_epi16(decode(Load(pairs)), decode(Load(pairs + 1)));
}

// Gives four opaque pixels their alpha, to the nearest byte. Pixels with an alpha above 4097 become black.
__m128i WithAlpha(__m128i bgra, const Alpha* alpha) {
  const __m128i colors = _mm_set1_epi32(0xFFFFFF), black = _mm_set1_epi32(0xFF << 24);
  const __m128i units =
      _mm_unpacklo_epi16(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(alpha)), _mm_setzero_si128());
  const __m128i scaled = _mm_add_epi32(_mm_madd_epi16(units, _mm_set1_epi32(255)), _mm_set1_epi32(2048));
  const __m128i bytes = _mm_srli_epi32(scaled, 12);
  return Select(_mm_cmpgt_epi32(units, _mm_set1_epi32(4097)), black, Select(colors, bgra, _mm_slli_epi32(bytes, 24)));
}

// The part that all images have. Pixels go in pairs, so an odd last column is left out.
ImageSize PairedSize(const ImageView& a, const ImageView& b, const std::optional<ImageView>& alpha) {
  const ImageSize size = alpha ? CommonSize(a, b, *alpha) : CommonSize(a, b);
  return {size.width / 2 * 2, size.height};
}

}  // namespace

bool BgraToYuy2Alpha(ImageView src, const ImageView& dst, const std::optional<ImageView>& alpha, bool bt709) {
  const ImageSize size = PairedSize(src, dst, alpha);
  src.width = size.width;
  src.height = size.height;
  if (src.format != PixelFormat::BgraU8 || dst.format != PixelFormat::Yuy2) return false;
  if (dst.data == nullptr || !dst.CanHold(size, sizeof(Packed))) return false;  // before alpha is written
  if (alpha) {
    const auto encode = [](Alpha* out, const Bgra* in) { EncodeAlpha(out, in); };
    if (alpha->format != PixelFormat::AlphaQ12 || !MapPixels<8, Alpha, Bgra>(1, encode, *alpha, src)) return false;
  }
  const YuvEncodeTables& tables = bt709 ? kToBt709 : kToBt601;
  const auto encode = [&tables](Packed* out, const Bgra* in) { Encode(tables, out, in); };
  return MapPixels<4, Packed, Bgra>(1, encode, dst, src);
}

bool Yuy2AlphaToBgra(ImageView src, const std::optional<ImageView>& alpha, const ImageView& dst, bool bt709) {
  src.width = PairedSize(src, dst, alpha).width;
  if (src.format != PixelFormat::Yuy2 || dst.format != PixelFormat::BgraU8) return false;
  const YuvDecodeTables& tables = bt709 ? kFromBt709 : kFromBt601;
  if (!alpha) {
    const auto decode = [&tables](Bgra* out, const Packed* in) { StoreBytes(out, Decode(tables, in)); };
    return MapPixels<4, Bgra, Packed>(1, decode, dst, src);
  }
  const auto decode = [&tables](Bgra* out, const Packed* in, const Alpha* units) {
    StoreBytes(out, WithAlpha(Decode(tables, in), units));
  };
  return alpha->format == PixelFormat::AlphaQ12 && MapPixels<4, Bgra, Packed>(1, decode, dst, src, *alpha);
}

}  // namespace vorlinde
