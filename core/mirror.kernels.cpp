// Rows are exchanged as they are, or reversed: a vector from one end, with its pixels turned round, goes to the other
// end. In place, both ends are read before either is written.
#include "core/mirror.h"

#include <cstring>

#include "core/copy_row.h"
#include "core/simd.h"

namespace vorlinde::LEVEL {
namespace {

// The pixels of a vector in reverse order.
template <int kPixelBytes>
__m128i Reversed(__m128i pixels) {
  // 0x1B picks the four 32-bit lanes as 3, 2, 1, 0; 0x4E below exchanges the two halves. A 16-byte
  // pixel fills the vector and stays as it is.
  if constexpr (kPixelBytes == 4) return _mm_shuffle_epi32(pixels, 0x1B);
  if constexpr (kPixelBytes == 8) return _mm_shuffle_epi32(pixels, 0x4E);
  return pixels;
}

// The size is judged before the axis, so an empty image with an unknown axis yields BadSize. An
// unknown axis passes both tests for two rows or columns and is caught by the last one.
Status CheckMirror(ImageSize size, MirrorAxis axis) {
  if (size.IsEmpty()) return Status::BadSize;
  if ((axis == MirrorAxis::TopBottom || axis == MirrorAxis::Both) && size.height < 2) return Status::BadSize;
  if ((axis == MirrorAxis::LeftRight || axis == MirrorAxis::Both) && size.width < 2) return Status::BadSize;
  if (axis != MirrorAxis::TopBottom && axis != MirrorAxis::LeftRight && axis != MirrorAxis::Both)
    return Status::BadAxis;
  return Status::Ok;
}

template <int kPixelBytes>
Status Mirror(const void* src, int32_t srcStep, void* dst, int32_t dstStep, ImageSize size, MirrorAxis axis) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (const Status status = CheckMirror(size, axis); status != Status::Ok) return status;
  const int64_t rowBytes = int64_t{size.width} * kPixelBytes;
  const Rows<const char> in{static_cast<const char*>(src), srcStep};
  const Rows<char> out{static_cast<char*>(dst), dstStep};
  for (int64_t y = 0; y < size.height; ++y) {
    // Only LeftRight keeps a row at its height. Otherwise, with three rows, row 0 goes to row 2
    // and row 1 stays in the middle.
    char* to = out[axis == MirrorAxis::LeftRight ? y : size.height - 1 - y];
    if (axis == MirrorAxis::TopBottom) {
      CopyForward(in[y], to, rowBytes);
    } else {
      // ReverseCopy counts back from the end of the row, so it gets the address just behind the
      // last pixel.
      ReverseCopy<kPixelBytes>(in[y], to + rowBytes, size.width);
    }
  }
  return Status::Ok;
}

template <int kPixelBytes>
Status MirrorInPlace(void* data, int32_t step, ImageSize size, MirrorAxis axis) {
  if (AnyNull(data)) return Status::NullPointer;
  if (const Status status = CheckMirror(size, axis); status != Status::Ok) return status;
  const int64_t rowBytes = int64_t{size.width} * kPixelBytes;
  const Rows<char> rows{static_cast<char*>(data), step};
  // Each exchange settles two pixels, so half the width is enough; going on would swap them back.
  // With five pixels, 0 and 4 and then 1 and 3 change places, and pixel 2 stays.
  const auto reverseRow = [&](int64_t y) { SwapReverse<kPixelBytes>(rows[y], rows[y] + rowBytes, size.width / 2); };
  if (axis == MirrorAxis::LeftRight) {
    for (int64_t y = 0; y < size.height; ++y) reverseRow(y);
    return Status::Ok;
  }
  // Rows are handled in pairs from the outside in, and stopping at half the height keeps a pair
  // from being exchanged twice.
  for (int64_t y = 0; y < size.height / 2; ++y) {
    char* opposite = rows[size.height - 1 - y];
    if (axis == MirrorAxis::TopBottom) {
      SwapRowBytes(rows[y], opposite, rowBytes);
    } else {
      // Here the two ends belong to different rows, so the whole width is exchanged: the first
      // pixel of the upper row with the last of the lower one.
      SwapReverse<kPixelBytes>(rows[y], opposite + rowBytes, size.width);
    }
  }
  // With an odd height the middle row is its own opposite and the loop leaves it out. Half a turn
  // still has to reverse it; TopBottom leaves it as it is.
  if (axis == MirrorAxis::Both && size.height % 2 == 1) reverseRow(size.height / 2);
  return Status::Ok;
}

}  // namespace

template <int kPixelBytes>
void ReverseCopy(const void* src, void* dstEnd, int64_t pixels) {
  const auto* in = static_cast<const char*>(src);
  auto* out = static_cast<char*>(dstEnd);
  const int64_t bytes = pixels * kPixelBytes;
  int64_t done = 0;
  // With five pixels of 4 bytes, one vector carries pixels 0 to 3 to places 4 to 1, and the loop
  // below puts pixel 4 at place 0.
  for (; done + 16 <= bytes; done += 16) StoreBytes(out - done - 16, Reversed<kPixelBytes>(LoadBytes(in + done)));
  for (; done < bytes; done += kPixelBytes) std::memcpy(out - done - kPixelBytes, in + done, kPixelBytes);
}

// The two stretches must not overlap, so within one row `pixels` may be at most half of the row's
// pixels. For ten pixels of 4 bytes and a count of 5, a vector exchanges 0 to 3 with 6 to 9, then
// 4 and 5 change places singly.
template <int kPixelBytes>
void SwapReverse(void* start, void* end, int64_t pixels) {
  auto* front = static_cast<char*>(start);
  auto* back = static_cast<char*>(end);
  const int64_t bytes = pixels * kPixelBytes;
  int64_t done = 0;
  for (; done + 16 <= bytes; done += 16) {
    const __m128i first = LoadBytes(front + done), last = LoadBytes(back - done - 16);
    StoreBytes(front + done, Reversed<kPixelBytes>(last));
    StoreBytes(back - done - 16, Reversed<kPixelBytes>(first));
  }
  // Handles what is left below 16 bytes; pixels of 16 bytes never get here.
  for (; done < bytes; done += kPixelBytes) {
    char pixel[kPixelBytes];
    std::memcpy(pixel, front + done, kPixelBytes);
    std::memcpy(front + done, back - done - kPixelBytes, kPixelBytes);
    std::memcpy(back - done - kPixelBytes, pixel, kPixelBytes);
  }
}

// Pixels keep their order, so their size does not matter and the rest can go byte by byte. The two
// rows must not overlap.
void SwapRowBytes(void* a, void* b, int64_t bytes) {
  auto* first = static_cast<char*>(a);
  auto* second = static_cast<char*>(b);
  int64_t i = 0;
  for (; i + 16 <= bytes; i += 16) {
    const __m128i v = LoadBytes(first + i), w = LoadBytes(second + i);
    StoreBytes(first + i, w);
    StoreBytes(second + i, v);
  }
  for (; i < bytes; ++i) {
    const char byte = first[i];
    first[i] = second[i];
    second[i] = byte;
  }
}

// Callers in other files can link only the sizes instantiated here. The image functions below use
// 4 and 16.
#define VORLINDE_MIRROR_KERNELS(bytes)                           \
  template void ReverseCopy<bytes>(const void*, void*, int64_t); \
  template void SwapReverse<bytes>(void*, void*, int64_t);
VORLINDE_MIRROR_KERNELS(4)
VORLINDE_MIRROR_KERNELS(8)
VORLINDE_MIRROR_KERNELS(16)
#undef VORLINDE_MIRROR_KERNELS

Status Mirror_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                   MirrorAxis axis) {
  return Mirror<4>(src, srcStep, dst, dstStep, size, axis);
}
Status Mirror_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, MirrorAxis axis) {
  return Mirror<16>(src, srcStep, dst, dstStep, size, axis);
}
Status Mirror_U8C4InPlace(uint8_t* data, int32_t step, ImageSize size, MirrorAxis axis) {
  return MirrorInPlace<4>(data, step, size, axis);
}
Status Mirror_F32C4InPlace(float* data, int32_t step, ImageSize size, MirrorAxis axis) {
  return MirrorInPlace<16>(data, step, size, axis);
}

}  // namespace vorlinde::LEVEL
