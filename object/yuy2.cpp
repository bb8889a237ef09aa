// Packed 4:2:2 to B,G,R,A and back, with alpha in an image of its own. Every sample stands for a few fixed-point numbers
// in a table, and a conversion is a sum of them. Each direction builds its tables when it is first used.
#include <atomic>

#include "object/operations.h"
#include "object/platform.h"

namespace vorlinde {
namespace {

// The tables' numbers have 20 fractional bits.
constexpr double kOne = 1 << 20;
int32_t Round(int32_t fixed) { return (fixed + (1 << 19)) >> 20; }

uint8_t Saturate(int32_t value) { return static_cast<uint8_t>(std::clamp(value, 0, 255)); }

// What one colour of a pixel adds to Y, Cb and Cr, or takes away from them.
struct YuvParts {
  int32_t y, cb, cr;
};
struct YuvEncodeTables {
  YuvParts red[256], green[256], blue[256];
  int32_t darkest;  // the luma of black
};
struct YuvDecodeTables {
  int32_t luma[256], crToRed[256], cbToGreen[256], crToGreen[256], cbToBlue[256];
};

// For BT.601 and BT.709.
YuvEncodeTables encodeTables[2];
YuvDecodeTables decodeTables[2];

void BuildYuvTables() {
  const auto build = [](YuvParts(&table)[256], double y, double cb, double cr) {
    for (int i = 0; i < 256; ++i) {
      table[i] = {static_cast<int32_t>(i * y * kOne), static_cast<int32_t>(i * cb * kOne),
                  static_cast<int32_t>(i * cr * kOne)};
    }
  };
  build(encodeTables[0].red, 0.257, 0.148, 0.439);
  build(encodeTables[0].green, 0.504, 0.291, 0.368);
  build(encodeTables[0].blue, 0.098, 0.439, 0.071);
  encodeTables[0].darkest = 16;
  build(encodeTables[1].red, 0.213, 0.117, 0.511);
  build(encodeTables[1].green, 0.715, 0.394, 0.464);
  build(encodeTables[1].blue, 0.072, 0.511, 0.047);
}

void BuildYuvDecodeTables() {
  const auto build = [](int32_t(&table)[256], int zero, double factor) {
    for (int i = 0; i < 256; ++i) table[i] = static_cast<int32_t>((i - zero) * factor * kOne);
  };
  build(decodeTables[0].luma, 16, 255.0 / 219);
  build(decodeTables[0].crToRed, 128, 1.402 * 255 / 224);
  build(decodeTables[0].cbToGreen, 128, 0.344 * 255 / 224);
  build(decodeTables[0].crToGreen, 128, 0.714 * 255 / 224);
  build(decodeTables[0].cbToBlue, 128, 1.772 * 255 / 224);
  build(decodeTables[1].luma, 0, 1);
  build(decodeTables[1].crToRed, 128, 1.5401);
  build(decodeTables[1].cbToGreen, 128, 0.1829);
  build(decodeTables[1].crToGreen, 128, 0.4588);
  build(decodeTables[1].cbToBlue, 128, 1.8160);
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

YuvParts Encode(const YuvEncodeTables& tables, const uint8_t* pixel) {
  const YuvParts &b = tables.blue[pixel[0]], &g = tables.green[pixel[1]], &r = tables.red[pixel[2]];
  return {Round(r.y + g.y + b.y) + tables.darkest, Round(b.cb - g.cb - r.cb) + 128, Round(r.cr - g.cr - b.cr) + 128};
}

void EncodePair(const YuvEncodeTables& tables, const uint8_t* pixels, uint8_t* yuy2) {
  const YuvParts first = Encode(tables, pixels), second = Encode(tables, pixels + 4);
  yuy2[0] = static_cast<uint8_t>(first.y);
  yuy2[1] = Saturate((first.cb + second.cb) >> 1);
  yuy2[2] = static_cast<uint8_t>(second.y);
  yuy2[3] = Saturate((first.cr + second.cr) >> 1);
}

void Decode(const YuvDecodeTables& tables, uint8_t luma, uint8_t cb, uint8_t cr, uint8_t* pixel) {
  const int32_t y = tables.luma[luma];
  pixel[0] = Saturate(Round(y + tables.cbToBlue[cb]));
  pixel[1] = Saturate(Round(y - tables.cbToGreen[cb] - tables.crToGreen[cr]));
  pixel[2] = Saturate(Round(y + tables.crToRed[cr]));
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
    for (int64_t x = 0; x < size.width; x += 2) EncodePair(tables, pixels + 4 * x, yuy2 + 2 * x);
    if (!alpha) continue;
    auto* alphas = reinterpret_cast<uint16_t*>(Rows{alpha->data, alpha->step}[y]);
    for (int64_t x = 0; x < size.width; ++x) Store(alphas + x, EncodeAlpha(pixels[4 * x + 3]));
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
    for (int64_t x = 0; x < size.width; ++x) {
      const uint8_t* pair = yuy2 + x / 2 * 4;
      uint8_t* pixel = pixels + 4 * x;
      const uint16_t a = alphas == nullptr ? 4096 : Load(alphas + x);
      if (a > kLargestAlpha) {  // not an alpha: black
        Store(reinterpret_cast<uint32_t*>(pixel), 0xFF000000);
      } else {
        Decode(tables, pair[x % 2 * 2], pair[1], pair[3], pixel);
        pixel[3] = DecodeAlpha(a);
      }
    }
  }
  return true;
}

}  // namespace vorlinde
