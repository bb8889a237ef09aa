// A row is written from a pattern: the pixel repeated until it fills a whole number of vectors. That takes 16 bytes for
// pixels of 1, 2, 4, 8 and 16 bytes and 48 for pixels of 3, 6 and 12.
#include "core/fill.h"

#include <algorithm>
#include <cstring>
#include <numeric>

#include "core/simd.h"

namespace vorlinde::LEVEL {
namespace {

// The pattern is as long as the least common multiple of the pixel size and 16, so each repetition
// begins with the first byte of a pixel.
template <int kPixelBytes>
struct Pattern {
  static constexpr int kBytes = std::lcm(kPixelBytes, 16);
  __m128i vectors[kBytes / 16];

  explicit Pattern(const void* pixel) {
    // kBytes is a multiple of the pixel size, so the last copy ends exactly at the end of the
    // array: for 3-byte pixels, 16 copies at offsets 0, 3, ..., 45 fill 48 bytes.
    for (int i = 0; i < kBytes; i += kPixelBytes) std::memcpy(reinterpret_cast<char*>(vectors) + i, pixel, kPixelBytes);
  }

  // `bytes` may be 0 but not negative, because the tail copy turns it into an unsigned size.
  void Write(void* dst, int64_t bytes) const {
    // Once a part of a long run stands in the cache, the C library copies it faster than these vectors are written.
    constexpr int64_t kPart = 16 * 1024 / kBytes * kBytes;
    auto* out = static_cast<char*>(dst);
    // Runs shorter than two parts are written from the vectors alone. Longer ones get only their
    // first part that way. With a pattern of 48 bytes a part has 16368, so a run of 40000 bytes
    // gets 16368 from the vectors and then copies of 16368 and 7264.
    const int64_t written = bytes < 2 * kPart ? bytes : kPart;
    int64_t i = 0;
    for (; i + kBytes <= written; i += kBytes) {
      for (int v = 0; v < kBytes / 16; ++v) StoreBytes(out + i + 16 * v, vectors[v]);
    }
    // Here i is a multiple of kBytes, so the rest, shorter than one pattern, starts again at the
    // pattern's first byte. For long runs nothing is left, as a part is a whole number of
    // patterns.
    std::memcpy(out + i, vectors, written - i);
    // Each copy starts at a multiple of kPart and is no longer than kPart, so it stays in phase
    // with the pixels and never overlaps its source.
    for (i = written; i < bytes; i += kPart) std::memcpy(out + i, out, std::min(kPart, bytes - i));
  }
};

template <int kPixelBytes>
Status FillImage(const void* pixel, void* dst, int32_t dstStep, ImageSize size) {
  if (AnyNull(pixel, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  // The pixel is copied before anything is written, so it may itself lie inside the image.
  const Pattern<kPixelBytes> pattern(pixel);
  // Without gaps the rows become one run: 100 x 50 pixels of 4 bytes with a step of 400 are filled
  // as 5000 pixels at once. A negative step never equals the row's bytes, so such images go row by
  // row.
  const RowRuns runs = JoinRows(size, RowStep{dstStep, int64_t{size.width} * kPixelBytes});
  const Rows<char> rows{static_cast<char*>(dst), dstStep};
  for (int64_t y = 0; y < runs.count; ++y) pattern.Write(rows[y], runs.length * kPixelBytes);
  return Status::Ok;
}

template <class Sample>
Status FillChannel(Sample value, Sample* dst, int32_t dstStep, ImageSize size) {
  if (AnyNull(dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  for (int64_t y = 0; y < size.height; ++y) {
    Sample* row = Rows{dst, dstStep}[y];
    // The last write goes to sample 4 * (width - 1), so nothing behind the chosen sample of the
    // last pixel is touched, even if `dst` points to a fourth sample.
    for (int64_t x = 0; x < size.width; ++x) Store(row + 4 * x, value);
  }
  return Status::Ok;
}

// Writes the pixels that the mask selects, eight at a time where it selects all or none of them.
// `source(x)` points to the pixel to write at x, with at least seven more behind it.
template <int kPixelBytes, class Source>
void WriteMasked(Source source, void* dst, int64_t pixels, const uint8_t* mask) {
  constexpr uint64_t kLowBits = 0x0101010101010101, kHighBits = kLowBits << 7;
  auto* out = static_cast<char*>(dst);
  const auto writeOne = [&](int64_t x) {
    if (mask[x] != 0) std::memcpy(out + x * kPixelBytes, source(x), kPixelBytes);
  };
  int64_t x = 0;
  for (; x + 8 <= pixels; x += 8) {
    const uint64_t selected = Load(reinterpret_cast<const uint64_t*>(mask + x));
    if (selected == 0) continue;
    // A byte of 0 becomes 0xFF by the subtraction and keeps its high bit; 0x80 becomes 0x7F and
    // 0xFF is cancelled by ~selected. A borrow can also flag a 0x01, but only above a byte that
    // really is 0, so the answer for all eight together is exact.
    const bool anyZeroByte = ((selected - kLowBits) & ~selected & kHighBits) != 0;
    if (anyZeroByte) {
      for (int64_t i = x; i < x + 8; ++i) writeOne(i);
    } else {
      std::memcpy(out + x * kPixelBytes, source(x), 8 * kPixelBytes);
    }
  }
  // Fewer than eight pixels are left. Taking them singly keeps reads of the mask within `pixels`
  // bytes.
  for (; x < pixels; ++x) writeOne(x);
}

}  // namespace

Status FillImage_U8C1(uint8_t value, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return FillImage<1>(&value, dst, dstStep, size);
}
Status FillImage_U8C4(const uint8_t value[4], uint8_t* dst, int32_t dstStep, ImageSize size) {
  return FillImage<4>(value, dst, dstStep, size);
}
// Only the size of a pixel counts: a float is copied as four bytes, without arithmetic.
Status FillImage_F32C1(float value, float* dst, int32_t dstStep, ImageSize size) {
  return FillImage<4>(&value, dst, dstStep, size);
}
Status FillImage_F32C4(const float value[4], float* dst, int32_t dstStep, ImageSize size) {
  return FillImage<16>(value, dst, dstStep, size);
}

Status FillChannel_U8C4(uint8_t value, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return FillChannel(value, dst, dstStep, size);
}
Status FillChannel_F32C4(float value, float* dst, int32_t dstStep, ImageSize size) {
  return FillChannel(value, dst, dstStep, size);
}

// The pattern is built anew in each call, whereas FillImage builds it once for all rows.
template <int kPixelBytes>
void FillRow(const void* pixel, void* dst, int64_t pixels) {
  Pattern<kPixelBytes>(pixel).Write(dst, pixels * kPixelBytes);
}

template <int kPixelBytes>
void SetRowMasked(const void* pixel, void* dst, int64_t pixels, const uint8_t* mask) {
  // WriteMasked copies eight pixels at once from the source's address, so the one pixel has to
  // stand there eight times. The source can then ignore x.
  char eight[8 * kPixelBytes];
  for (int i = 0; i < 8; ++i) std::memcpy(eight + i * kPixelBytes, pixel, kPixelBytes);
  WriteMasked<kPixelBytes>([&](int64_t) { return eight; }, dst, pixels, mask);
}

template <int kPixelBytes>
void CopyRowMasked(const void* src, void* dst, int64_t pixels, const uint8_t* mask) {
  const auto* in = static_cast<const char*>(src);
  WriteMasked<kPixelBytes>([in](int64_t x) { return in + x * kPixelBytes; }, dst, pixels, mask);
}

// The templates are defined in this file, so other files can link only the sizes instantiated
// here. A new pixel size needs a line of its own below.
#define VORLINDE_ROW_FILLS(bytes)                                                 \
  template void FillRow<bytes>(const void*, void*, int64_t);                      \
  template void SetRowMasked<bytes>(const void*, void*, int64_t, const uint8_t*); \
  template void CopyRowMasked<bytes>(const void*, void*, int64_t, const uint8_t*);
VORLINDE_ROW_FILLS(1)
VORLINDE_ROW_FILLS(2)
VORLINDE_ROW_FILLS(3)
VORLINDE_ROW_FILLS(4)
VORLINDE_ROW_FILLS(6)
VORLINDE_ROW_FILLS(8)
VORLINDE_ROW_FILLS(12)
VORLINDE_ROW_FILLS(16)
#undef VORLINDE_ROW_FILLS

}  // namespace vorlinde::LEVEL
