// Each source row is reduced along the row once, into a ring with a slot for each row of the mask. A destination row is
// the fold of all slots, from the first to the last, wherever the top of its window happens to lie.
#include "filters/min_max.h"

#include <algorithm>

#include "core/copy.h"
#include "core/extrema.h"
#include "core/memory.h"

namespace vorlinde::LEVEL {
namespace {

// The samples of a ring as they are compared: with their top bit flipped, U16 have the order of S16.
template <class T>
using RingSample = std::conditional_t<std::is_same_v<T, uint16_t>, int16_t, T>;

// From samples of type T to those of its ring, or back.
template <class T, class Lane, int kCount>
[[gnu::always_inline]] inline Lanes<Lane, kCount> Flipped(Lanes<Lane, kCount> lanes) {
  // Flipping the top bit is its own inverse, so the same call takes samples into the ring and back
  // out. Unsigned order becomes signed order: 30000 turns into -2768 and 40000 into 7232, and 0
  // and 65535 become the two ends of the S16 range. Other types pass through unchanged.
  if constexpr (std::is_same_v<T, uint16_t>) {
    for (int v = 0; v < lanes.kVectors; ++v) lanes[v] ^= Lane(0x8000);
  }
  return lanes;
}

// Stores three of every four samples. Bytes go out through 64-bit words: with two stores a pixel, a detour through
// memory would show.
template <class T, int kCount>
[[gnu::always_inline]] inline void StoreThreeOfFour(T* dst, Lanes<T, kCount> lanes) {
  if constexpr (sizeof(T) == 1 && kCount >= 16) {
#pragma GCC unroll 16
    for (int i = 0; i < kCount; i += 8) {
      // Each vector is seen as two 64-bit words of two pixels. For i = 24 this is word 1 of vector
      // 1, which holds bytes 24 to 31.
      const uint64_t twoPixels = Lanes<uint64_t, 2>::Vector(lanes[i / 16])[i / 8 % 2];
      for (const int pixel : {0, 1}) {
        Store(reinterpret_cast<uint16_t*>(dst + i + 4 * pixel), static_cast<uint16_t>(twoPixels >> 32 * pixel));
        // The shift by 16 or 48 brings the third byte of the pixel to the bottom, and the
        // narrowing to a byte drops the fourth, so dst[i + 4 * pixel + 3] is not written.
        dst[i + 4 * pixel + 2] = twoPixels >> (32 * pixel + 16);
      }
    }
  } else {
    T samples[kCount];
    StoreLanes(samples, lanes);
    StoreKeepingFourth<Fourth::Untouched, kCount>(dst, samples);
  }
}

// Folds the slots in memory order and turns the result back into samples of type T. For U16 the
// ring must already be flipped, because the comparison here is signed.
template <Extreme kExtreme, Fourth kFourth, class T>
void FoldRing(const T* ring, int64_t rowLength, T* dst, int64_t count, int32_t slots) {
  using Lane = RingSample<T>;
  // Rows takes its step in bytes, while rowLength counts samples.
  const Rows rows{reinterpret_cast<const Lane*>(ring), rowLength * int64_t{sizeof(T)}};
  FoldRows<kExtreme, Lane>(rows, slots, count, [dst](int64_t i, const auto& extrema) {
    Lane* to = reinterpret_cast<Lane*>(dst + i);
    if constexpr (kFourth == Fourth::Computed) {
      StoreLanes(to, Flipped<T>(extrema));
    } else {
      // The samples left out are those at offsets 3, 7 and so on from `to`, so a block has to
      // begin at the first sample of a pixel.
      StoreThreeOfFour(to, Flipped<T>(extrema));
    }
  });
}

// Handles C4x images. The first check that fails decides the status, and no failure is reported
// after a destination sample has been written, since the ring is allocated before the first row.
template <Extreme kExtreme, auto kCopyRow, class T>
Status MinMaxFilter(const T* src, int32_t srcStep, T* dst, int32_t dstStep, ImageSize size, FilterMaskSize mask,
                    FilterAnchor anchor) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (srcStep <= 0 || dstStep <= 0) return Status::BadStep;
  if (mask.IsEmpty()) return Status::BadMaskSize;
  if (!anchor.IsInside(mask)) return Status::BadAnchor;
  // In a mask of one pixel each sample is its own extremum, so the rows are copied without a ring.
  if (mask.width > 1 || mask.height > 1) {
    return MinMaxFilterRows<kExtreme, T, PixelType::C4x>(src, srcStep, dst, dstStep, size, mask, anchor);
  }
  for (int64_t y = 0; y < size.height; ++y) {
    // The length is computed in 64 bits, as four times a large width would not fit into 32.
    kCopyRow(Rows{src, srcStep}[y], Rows{dst, dstStep}[y], int64_t{4} * size.width);
  }
  return Status::Ok;
}

}  // namespace

template <Extreme kExtreme, class T>
[[gnu::noinline]] void MinMaxFilterRowPass(const T* src, T* ringRow, int64_t count, int64_t span, int64_t distance) {
  // Rounds up, so a last partial distance still counts: a span of 10 at distance 3 takes the four
  // samples at 0, 3, 6 and 9.
  const int64_t pixels = (span + distance - 1) / distance;
  if constexpr (sizeof(T) == 1) {
    // Doubling needs room for its windows to reach beyond its results, so it takes the row in stretches.
    constexpr int64_t kStretch = 8192;
    if (span <= kStretch) {
      // A stretch of 8192 results with a span of at most 8192 reaches over at most 16383 samples,
      // which fit into this buffer. Wider spans take the general fold below.
      alignas(32) T scratch[2 * kStretch];
      for (int64_t i = 0; i < count; i += kStretch) {
        // Stretches share no results but overlap in what they read, because the windows at the end
        // of one reach into the next. A count of 20000 is split into 8192, 8192 and 3616.
        LengthenWindows<kExtreme>(src + i, 1, ringRow + i, pixels, std::min(kStretch, count - i), distance, scratch);
      }
      return;
    }
  }
  // The row is presented as `pixels` rows that each start `distance` samples after the one before.
  // Folding column i of these then yields src[i], src[i + distance] and so on. U16 are compared
  // here in their own unsigned type and flipped only as they enter the ring.
  FoldRows<kExtreme, T>(Rows{src, distance * int64_t{sizeof(T)}}, pixels, count,
                        [ringRow](int64_t i, auto extrema) { StoreLanes(ringRow + i, Flipped<T>(extrema)); });
}

template <Extreme kExtreme, class T>
[[gnu::noinline]] void MinMaxFilterColumnPass(const T* ring, int64_t rowLength, T* dst, int64_t count,
                                              int32_t maskHeight) {
  FoldRing<kExtreme, Fourth::Computed>(ring, rowLength, dst, count, maskHeight);
}

template <Extreme kExtreme, class T>
[[gnu::noinline]] void MinMaxFilterColumnPass_C4x(const T* ring, int64_t rowLength, T* dst, int64_t pixels,
                                                  int32_t maskHeight) {
  // The count includes the fourth samples, so the ring must hold a readable value in each of them,
  // the last one too.
  FoldRing<kExtreme, Fourth::Untouched>(ring, rowLength, dst, 4 * pixels, maskHeight);
}

template <Extreme kExtreme, class T, PixelType kType>
Status MinMaxFilterRows(const T* src, int32_t srcStep, T* dst, int32_t dstStep, ImageSize size, FilterMaskSize mask,
                        FilterAnchor anchor) {
  constexpr int64_t kSamples = SamplesOf(kType), kAligned = 32 / sizeof(T);
  // The slot length is rounded up to a multiple of 32 bytes. Five C4x pixels of floats have a
  // count of 19, without the last fourth sample, and get slots of 24. A C4x count is one short of
  // a multiple of four, so slot[count] still lies within its slot.
  const int64_t count = RowSamples(kType, size.width), rowLength = (count + kAligned - 1) & -kAligned;
  // Bounding rowLength first keeps its product with the 32-bit mask height within 64 bits.
  const auto ring = rowLength <= INT32_MAX ? MakeBuffer<T>(rowLength * mask.height) : nullptr;
  if (!ring) return Status::NoMemory;
  // Points at the top left sample of the first window, so windows[row] is source row `row -
  // anchor.y`, moved left by anchor.x pixels.
  const Rows windows{Rows{src, srcStep}[-anchor.y] - anchor.x * kSamples, srcStep};
  // y is the destination row whose window ends with source row `row`. It is negative while the
  // ring fills: with a mask height of 3, rows 0 and 1 are only stored, and row 2 completes the
  // window of y = 0.
  for (int64_t row = 0, y = 1 - mask.height; y < size.height; ++row, ++y) {
    // The new row replaces the one that has just left the window. With a height of 3, row 3 goes
    // into slot 0, and y = 1 is folded from rows 3, 1, 2 in that order, which matters for equal
    // zeros and NaN.
    T* slot = ring.get() + row % mask.height * rowLength;
    MinMaxFilterRowPass<kExtreme>(windows[row], slot, count, mask.width * kSamples, kSamples);
    if (kType == PixelType::C4x) slot[count] = 0;  // the ring has a last fourth sample, which the source may lack
    if (y < 0) continue;
    T* results = Rows{dst, dstStep}[y];
    if constexpr (kType == PixelType::C4x) {
      MinMaxFilterColumnPass_C4x<kExtreme>(ring.get(), rowLength, results, size.width, mask.height);
    } else {
      MinMaxFilterColumnPass<kExtreme>(ring.get(), rowLength, results, count, mask.height);
    }
  }
  return Status::Ok;
}

// The templates are defined in this source file, so other files can link only to the combinations
// listed here. The passes exist for four sample types, the complete filters for U8 and F32 alone.
#define INSTANTIATE_PASSES(kExtreme, T)                                                    \
  template void MinMaxFilterRowPass<kExtreme>(const T*, T*, int64_t, int64_t, int64_t);    \
  template void MinMaxFilterColumnPass<kExtreme>(const T*, int64_t, T*, int64_t, int32_t); \
  template void MinMaxFilterColumnPass_C4x<kExtreme>(const T*, int64_t, T*, int64_t, int32_t);
#define INSTANTIATE_FILTERS(kExtreme, kType)                                                                        \
  template Status MinMaxFilterRows<kExtreme, uint8_t, kType>(const uint8_t*, int32_t, uint8_t*, int32_t, ImageSize, \
                                                             FilterMaskSize, FilterAnchor);                         \
  template Status MinMaxFilterRows<kExtreme, float, kType>(const float*, int32_t, float*, int32_t, ImageSize,       \
                                                           FilterMaskSize, FilterAnchor);
#define INSTANTIATE(kExtreme)                  \
  INSTANTIATE_PASSES(kExtreme, uint8_t)        \
  INSTANTIATE_PASSES(kExtreme, int16_t)        \
  INSTANTIATE_PASSES(kExtreme, uint16_t)       \
  INSTANTIATE_PASSES(kExtreme, float)          \
  INSTANTIATE_FILTERS(kExtreme, PixelType::C1) \
  INSTANTIATE_FILTERS(kExtreme, PixelType::C3) \
  INSTANTIATE_FILTERS(kExtreme, PixelType::C4) \
  INSTANTIATE_FILTERS(kExtreme, PixelType::C4x)
// The macros bring their own semicolons, and they have to stand after the template definitions
// they instantiate.
INSTANTIATE(Extreme::Min)
INSTANTIATE(Extreme::Max)

Status MinFilter_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                       FilterMaskSize mask, FilterAnchor anchor) {
  // The copy routine must match the sample type and is used only for the 1 x 1 mask.
  return MinMaxFilter<Extreme::Min, CopyRow_U8C4x>(src, srcStep, dst, dstStep, size, mask, anchor);
}
Status MaxFilter_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                       FilterMaskSize mask, FilterAnchor anchor) {
  return MinMaxFilter<Extreme::Max, CopyRow_U8C4x>(src, srcStep, dst, dstStep, size, mask, anchor);
}
Status MinFilter_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                        FilterMaskSize mask, FilterAnchor anchor) {
  return MinMaxFilter<Extreme::Min, CopyRow_F32C4x>(src, srcStep, dst, dstStep, size, mask, anchor);
}
Status MaxFilter_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                        FilterMaskSize mask, FilterAnchor anchor) {
  return MinMaxFilter<Extreme::Max, CopyRow_F32C4x>(src, srcStep, dst, dstStep, size, mask, anchor);
}

}  // namespace vorlinde::LEVEL
