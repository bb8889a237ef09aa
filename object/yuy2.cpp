// Packed 4:2:2 to B,G,R,A and back, with alpha in an image of its own. Every sample stands for a vector of fixed-point
// numbers: its share of each sample of the result. So a conversion is a sum of vectors from tables, and each direction
// builds its tables when it is first used.
#include <atomic>

#include "object/operations.h"
#include "object/pixel_loop.h"
#include "object/platform.h"

namespace vorlinde {
namespace {

// Four numbers with 20 fractional bits for each value of a sample.
struct ShareTable {
  alignas(16) int32_t shares[256][4];

  __m128i operator[](uint8_t value) const { return LoadBytes(shares[value]); }

  // The shares are proportional to the distance of a value from `zero`.
  void Build(int zero, double a, double b, double c, double d) {
    for (int value = 0; value < 256; ++value) {
      int s = 0;
      for (const double factor : {a, b, c, d}) {
        shares[value][s++] = static_cast<int32_t>((value - zero) * factor * (1 << 20));
      }
    }
  }
};

__m128i Round(__m128i sum) { return _mm_srai_epi32(_mm_add_epi32(sum, _mm_set1_epi32(1 << 19)), 20); }

// Shares of Y, Cb, Y and Cr: the order of a packed pair.
struct YuvEncodeTables {
  ShareTable red, green, blue;
  int32_t darkest;  // the Y of black

  void Build(const double (&redShares)[3], const double (&greenShares)[3], const double (&blueShares)[3]) {
    const auto build = [](ShareTable& table, const double(&s)[3]) { table.Build(0, s[0], s[1], s[0], s[2]); };
    build(red, redShares);
    build(green, greenShares);
    build(blue, blueShares);
  }
};

// Shares of B, G and R.
struct YuvDecodeTables {
  ShareTable luma, cb, cr;

  void Build(int black, double lumaFactor, double crToRed, double cbToGreen, double crToGreen, double cbToBlue) {
    luma.Build(black, lumaFactor, lumaFactor, lumaFactor, 0);
    cb.Build(128, cbToBlue, -cbToGreen, 0, 0);
    cr.Build(128, 0, -crToGreen, crToRed, 0);
  }
};

// For BT.601 and BT.709.
YuvEncodeTables encodeTables[2];
YuvDecodeTables decodeTables[2];

void BuildYuvTables() {
  encodeTables[0].Build({0.257, -0.148, 0.439}, {0.504, -0.291, -0.368}, {0.098, 0.439, -0.071});
  encodeTables[0].darkest = 16;
  encodeTables[1].Build({0.213, -0.117, 0.511}, {0.715, -0.394, -0.464}, {0.072, 0.511, -0.047});
}

void BuildYuvDecodeTables() {
  decodeTables[0].Build(16, 255.0 / 219, 1.402 * 255 / 224, 0.344 * 255 / 224, 0.714 * 255 / 224, 1.772 * 255 / 224);
  decodeTables[1].Build(0, 1, 1.5401, 0.1829, 0.4588, 1.8160);
}

template <void (*kBuild)()>
void BuildOnce() {
  static std::atomic<bool> built{false};
  if (built.load(std::memory_order_acquire)) return;
  static CCritSect lock;
  const std::lock_guard guard(lock.section);
  if (built.load(std::memory_order_relaxed)) return;
  kBuild();
  built.store(true, std::memory_order_release);
}

// Alpha in units of 1/4096. The way back finds the 8-bit value again.
uint16_t EncodeAlpha(uint8_t alpha) { return static_cast<uint16_t>(alpha * 4096 / 255); }
uint8_t DecodeAlpha(uint16_t alpha) { return static_cast<uint8_t>((alpha * 255 + 2048) >> 12); }
constexpr uint16_t kLargestAlpha = 4097;

// Two pixels become Y0, Cb, Y1, Cr; the chroma of each is rounded before their mean is.
void EncodePair(const YuvEncodeTables& tables, const uint8_t* pixels, uint8_t* yuy2) {
  const __m128i offsets = _mm_setr_epi32(tables.darkest, 128, tables.darkest, 128);
  const auto encode = [&](const uint8_t* pixel) {
    const __m128i sum =
        _mm_add_epi32(_mm_add_epi32(tables.blue[pixel[0]], tables.green[pixel[1]]), tables.red[pixel[2]]);
    return _mm_add_epi32(Round(sum), offsets);
  };
  const __m128i first = encode(pixels), second = encode(pixels + 4);
  const __m128i mean = _mm_srai_epi32(_mm_add_epi32(first, second), 1);
  const __m128i lumas = Select(LaneMask(0), first, second), isLuma = _mm_setr_epi32(-1, 0, -1, 0);
  const __m128i pair = _mm_packs_epi32(Select(isLuma, lumas, mean), _mm_setzero_si128());
  Store(reinterpret_cast<int32_t*>(yuy2), _mm_cvtsi128_si32(_mm_packus_epi16(pair, pair)));
}

// The colours of two pixels; their alpha becomes 0.
void DecodePair(const YuvDecodeTables& tables, const uint8_t* yuy2, uint8_t* pixels) {
  const __m128i chroma = _mm_add_epi32(tables.cb[yuy2[1]], tables.cr[yuy2[3]]);
  const __m128i pair = _mm_packs_epi32(Round(_mm_add_epi32(tables.luma[yuy2[0]], chroma)),
                                       Round(_mm_add_epi32(tables.luma[yuy2[2]], chroma)));
  _mm_storel_epi64(reinterpret_cast<__m128i*>(pixels), _mm_packus_epi16(pair, pair));
}

// The 4:2:2 image, the B,G,R,A image and, if there is one, that of alpha fit together.
bool CanConvert(const ImageView& yuy2, const ImageView& bgra, const std::optional<ImageView>& alpha) {
  return yuy2.format == PixelFormat::Yuy2 && bgra.format == PixelFormat::BgraU8 && !AnyNull(yuy2.data, bgra.data) &&
         (!alpha || (alpha->format == PixelFormat::AlphaQ12 && alpha->data != nullptr));
}

// Pixels go in pairs, so an odd last column is left out.
ImageSize PairedSize(const ImageView& a, const ImageView& b, const std::optional<ImageView>& alpha) {
  const ImageSize size = alpha ? CommonSize(a, b, *alpha) : CommonSize(a, b);
  return {size.width / 2 * 2, size.height};
}

}  // namespace

bool BgraToYuy2Alpha(const ImageView& src, const ImageView& dst, const std::optional<ImageView>& alpha, bool bt709) {
  BuildOnce<BuildYuvTables>();
  const ImageSize size = PairedSize(src, dst, alpha);
  if (!CanConvert(dst, src, alpha) || !dst.CanHold(size, 2) || (alpha && !alpha->CanHold(size, 2))) {
    return false;
  }
  const YuvEncodeTables& tables = encodeTables[bt709];
  for (int64_t y = 0; y < size.height; ++y) {
    const uint8_t* pixels = Rows{src.data, src.step}[y];
    uint8_t* yuy2 = Rows{dst.data, dst.step}[y];
    if (alpha) {
      auto* alphas = reinterpret_cast<uint16_t*>(Rows{alpha->data, alpha->step}[y]);
      for (int64_t x = 0; x < size.width; ++x) Store(alphas + x, EncodeAlpha(pixels[4 * x + 3]));
    }
    for (int64_t x = 0; x < size.width; x += 2) EncodePair(tables, pixels + 4 * x, yuy2 + 2 * x);
  }
  return true;
}

bool Yuy2AlphaToBgra(const ImageView& src, const std::optional<ImageView>& alpha, const ImageView& dst, bool bt709) {
  BuildOnce<BuildYuvDecodeTables>();
  const ImageSize size = PairedSize(src, dst, alpha);
  if (!CanConvert(src, dst, alpha) || !dst.CanHold(size, 4)) return false;
  const YuvDecodeTables& tables = decodeTables[bt709];
  for (int64_t y = 0; y < size.height; ++y) {
    const uint8_t* yuy2 = Rows{src.data, src.step}[y];
    uint8_t* pixels = Rows{dst.data, dst.step}[y];
    const auto* alphas = alpha ? reinterpret_cast<uint16_t*>(Rows{alpha->data, alpha->step}[y]) : nullptr;
    for (int64_t x = 0; x < size.width; x += 2) DecodePair(tables, yuy2 + 2 * x, pixels + 4 * x);
    for (int64_t x = 0; x < size.width; ++x) {
      const uint16_t value = alphas == nullptr ? 4096 : Load(alphas + x);
      pixels[4 * x + 3] = DecodeAlpha(value);
      if (value > kLargestAlpha) Store(reinterpret_cast<uint32_t*>(pixels + 4 * x), 0xFF000000);  // black
    }
  }
  return true;
}

}  // namespace vorlinde
