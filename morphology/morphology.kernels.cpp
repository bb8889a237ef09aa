// A rectangle is a pass along the rows and one down the columns. A mask of row runs is a pass along the rows for each
// different run, and a fold of the rows that its runs name. Any other mask is a fold of shifted rows, one for each set
// cell. All three keep the rows that they still need in a ring in the state's work buffer.
#include "morphology/morphology.h"

#include <algorithm>
#include <limits>

#include "core/border.h"
#include "core/copy.h"
#include "core/extrema.h"
#include "core/memory.h"
#include "morphology/columns.h"
#include "morphology/rows.h"

namespace vorlinde::LEVEL {
namespace {

// A format of pixels, with its primitives.
template <class T, int kSamples, auto kCopy, auto kCopyWithBorder, auto kAddBorder>
struct Format {
  using Sample = T;
  static constexpr int kChannels = kSamples;
  // ApplyMask compares this with the sample type of the state, so a state made for floats is
  // refused by the byte functions and the other way round.
  static constexpr auto kSampleType =
      std::is_floating_point_v<T> ? MorphologySampleType::F32 : MorphologySampleType::U8;
  static constexpr auto Copy = kCopy;
  static constexpr auto CopyWithBorder = kCopyWithBorder;
  static constexpr auto AddBorder = kAddBorder;
};
using U8C1 = Format<uint8_t, 1, CopyImage_U8C1, CopyReplicateBorder_U8C1, ReplicateBorder_U8C1InPlace>;
using U8C4 = Format<uint8_t, 4, CopyImage_U8C4, CopyReplicateBorder_U8C4, ReplicateBorder_U8C4InPlace>;
using F32C1 = Format<float, 1, CopyImage_F32C1, CopyReplicateBorder_F32C1, ReplicateBorder_F32C1InPlace>;
using F32C4 = Format<float, 4, CopyImage_F32C4, CopyReplicateBorder_F32C4, ReplicateBorder_F32C4InPlace>;

// Aligned rows of `count` samples, from `memory` on.
template <class T>
Rows<T> WorkRows(void* memory, int64_t count) {
  // Start and step are both rounded up to 32 bytes: 10 floats take 40 bytes, and (40 + 31) & -32
  // gives a step of 64. The start can move up by as many as 31 bytes, which the buffer must have
  // to spare.
  return {reinterpret_cast<T*>(AlignedUp<32>(static_cast<uint8_t*>(memory))), (count * int64_t{sizeof(T)} + 31) & -32};
}

// One axis of a rectangle on an image. If the anchor lies outside the rectangle, the result is that of an anchor on its
// edge, shifted; the pixels that the shift leaves see nothing but the edge of the image, as their neighbour does.
struct Placement {
  // At most one of the two is above 0, as the anchor cannot lie outside on both sides. With 10
  // pixels, a length of 3 and an anchor of -2, srcStart is 2, dstStart 0 and size 8: results 0 to
  // 7 come from windows that start at pixels 2 to 9. An anchor of 4 gives srcStart 0 and dstStart
  // 2 instead. The clamps leave at least one pixel to compute.
  int32_t srcStart, dstStart;
  int32_t size;       // pixels to compute
  MaskWindow window;  // without the cells that only ever repeat an edge pixel

  Placement(int32_t imageSize, int32_t length, int32_t anchor)
      : srcStart(std::clamp(-anchor, 0, imageSize - 1)),
        dstStart(std::clamp(anchor - (length - 1), 0, imageSize - 1)),
        size(imageSize - srcStart - dstStart) {
    const int32_t inside = std::clamp(anchor, 0, length - 1);
    // A reach of size - 1 already gets from any pixel to either edge. For 4 pixels, a length of 21
    // and an anchor of 10, both sides shrink to 3 and the window becomes {7, 3}. ColumnExtrema
    // relies on this limit.
    const int64_t before = std::min(inside, size - 1), after = std::min(length - 1 - inside, size - 1);
    window = {before + 1 + after, before};
  }
};

template <Extreme kExtreme, class F, class T>
void ApplyRectangle(Rows<const T> src, Rows<T> dst, ImageSize size, const MorphologyState& state) {
  const Placement x(size.width, state.maskWidth, state.anchorX), y(size.height, state.maskHeight, state.anchorY);
  // From here on, both images begin at the first pixel to compute, so the passes count rows and
  // samples from 0 and know nothing of the shift.
  src.first = src[y.srcStart] + int64_t{x.srcStart} * F::kChannels;
  dst.first = dst[y.dstStart] + int64_t{x.dstStart} * F::kChannels;
  const int64_t count = int64_t{x.size} * F::kChannels;
  // Row 0 is the scratch row of the passes along x. The ring for the columns starts at row 1, so a
  // pass can write to the ring without touching its own scratch.
  const Rows<T> work = WorkRows<T>(state.workBuffer, count);
  // Part of the fixed order: small images of one channel take trees for all widths.
  const bool prefersTrees = F::kChannels == 1 && count * y.size * sizeof(T) <= 16384;
  // ColumnExtrema calls this when a row is due, not for all rows up front. There is one window per
  // row here, so each row gets a fresh RowExtrema.
  const auto rowPass = [=](int64_t row, T* results) {
    RowExtrema<kExtreme, T, F::kChannels>(src[row], x.size, work[0]).Write(x.window, results, prefersTrees);
  };
  ColumnExtrema<kExtreme, T, decltype(rowPass)>(rowPass, dst, count, y.size, y.window, {work[1], work.step}).Write();
  // Smaller only if an anchor lay outside its side of the rectangle. The computed block is already
  // at its final place, and its edge pixels are spread over the rows and columns that are left.
  if (x.size < size.width || y.size < size.height) {
    F::AddBorder(dst.first, dst.step, {x.size, y.size}, size, y.dstStart, x.dstStart);
  }
}

template <Extreme kExtreme, class T>
[[gnu::noinline]] void FoldListedRows(const T* const* rows, int64_t rowCount, T* dst, int64_t count) {
  FoldRows<kExtreme, T>(rows, rowCount, count, [dst](int64_t i, auto extrema) { StoreLanes(dst + i, extrema); });
}

template <Extreme kExtreme, class F, class T>
void ApplyRowRuns(Rows<const T> src, Rows<T> dst, ImageSize size, const MorphologyState& state) {
  const auto& runs = *static_cast<const MorphologyRuns*>(state.algorithmRecord);
  const int64_t count = int64_t{size.width} * F::kChannels;
  // The work buffer begins with a table of one row pointer for each entry of the fold. The aligned
  // rows follow it: the scratch row, then the ring.
  const auto window = reinterpret_cast<const T**>(AlignedUp<alignof(T*)>(state.workBuffer));
  const Rows<T> work = WorkRows<T>(window + runs.rowCount, count);
  // The ring has `height` groups of `runCount` rows, after the scratch row. With a height of 3 and
  // 2 runs, row 4 and run 1 give 1 + 4 % 3 * 2 + 1, so work[4].
  const auto passOf = [&](int32_t y, int32_t run) { return work[1 + y % runs.height * runs.runCount + run]; };
  for (int64_t y = 0, passed = 0; y < size.height; ++y) {
    const int64_t top = y - runs.anchorY;
    // Passes are made just ahead of the fold. Row top + height - 1 takes the slots of row top - 1,
    // which no later window needs. At the bottom no rows are added, and the last ones stay in the
    // ring.
    for (; passed < std::min<int64_t>(top + runs.height, size.height); ++passed) {
      RowExtrema<kExtreme, T, F::kChannels> row(src[passed], size.width, work[0]);
      // RowExtrema wants growing windows and may read the row that it wrote last, so the runs must
      // be stored from the longest to the shortest, and one object has to serve them all.
      for (int32_t run = runs.runCount - 1; run >= 0; --run) {
        row.Write({Load(runs.runLength + run), Load(runs.runAnchor + run)}, passOf(passed, run));
      }
    }
    for (int32_t i = 0; i < runs.rowCount; ++i) {
      // The border is replicated by naming an edge row again: at y = 0 with an anchor of 1, offset
      // 0 means row -1 and becomes row 0.
      const int64_t row = std::clamp<int64_t>(top + Load(runs.rowOffset + i), 0, size.height - 1);
      window[i] = passOf(row, Load(runs.rowRun + i));
    }
    FoldListedRows<kExtreme>(window, runs.rowCount, dst[y], count);
  }
}

// The extrema under the set cells, row by row from slot `top` of the ring on; of equal ones, the last stays.
template <Extreme kExtreme, class T>
[[gnu::noinline]] void FoldCells(const MorphologyState& state, Rows<T> ring, int64_t top, bool rightToLeft, T* dst,
                                 int64_t count) {
  using Limits = std::numeric_limits<T>;
  // Infinity, not the largest finite float: otherwise the minimum of a window full of infinities
  // would be a value that is not in it.
  constexpr T kLargest = Limits::has_infinity ? Limits::infinity() : Limits::max();
  // For floats Limits::min() is a small positive number, so the maximum has to start from minus
  // infinity. Bytes start from 0, or from 255 for the minimum.
  constexpr T kNeutral = kExtreme == Extreme::Min ? kLargest : Limits::has_infinity ? T(-kLargest) : Limits::min();
  const int64_t width = state.maskWidth, height = state.maskHeight, channels = state.channels;
  const int64_t firstCell = rightToLeft ? width - 1 : 0, endCell = rightToLeft ? -1 : width;
  const int64_t direction = rightToLeft ? -1 : 1;
  const Rows mask{state.mask, width};
  WalkPieces<T, kFoldVectors>(
      count, [=](int64_t i, auto piece) __attribute__((always_inline)) {
        Lanes<T, piece> extrema;
        for (int v = 0; v < extrema.kVectors; ++v) extrema[v] = typename Lanes<T, piece>::Vector{} + kNeutral;
        // The ring is read from its oldest row on, as mask row 0 belongs to slot `top`: with 3
        // slots and a top of 2 the order is 2, 0, 1.
        for (int64_t row = 0, slot = top; row < height; ++row, slot = slot + 1 < height ? slot + 1 : 0) {
          for (int64_t cell = firstCell; cell != endCell; cell += direction) {
            // Ring rows start anchorX pixels left of the image, so cell 0 needs no shift. Cell 2
            // of a four-channel mask reads 8 samples further on.
            if (mask[row][cell]) extrema = Pick<kExtreme>(extrema, LoadLanes<piece>(ring[slot] + cell * channels + i));
          }
        }
        StoreLanes(dst + i, extrema);
      });
}

template <Extreme kExtreme, class F, class T>
void ApplyGenericMask(Rows<const T> src, Rows<T> dst, ImageSize size, const MorphologyState& state) {
  const Rows ring{reinterpret_cast<T*>(state.workBuffer), state.borderedRowBytes};
  const int64_t slots = state.maskHeight;
  for (int64_t y = 0, copied = 0; y < size.height; ++y) {
    // The first destination row fills all slots, each later one replaces a single slot. With 3
    // slots and an anchor of 1, y = 0 copies source rows 0, 0 and 1, and y = 1 puts row 2 into
    // slot 0. Slot y % slots is thus the top of the window.
    for (; copied < y + slots; ++copied) {
      // One row at a time, with maskWidth - 1 extra pixels, anchorX of them on the left, so that
      // FoldCells can read every cell without looking for the edges.
      F::CopyWithBorder(src[std::clamp<int64_t>(copied - state.anchorY, 0, size.height - 1)], src.step, {size.width, 1},
                        ring[copied % slots], ring.step, {size.width + state.maskWidth - 1, 1}, 0, state.anchorX);
    }
    // Part of the fixed order: windows that stick out on the right and nowhere else go through their rows backwards.
    const bool fits = size.width >= state.maskWidth && y >= state.anchorY && y + state.bottomExtent < size.height;
    // Only in floats can the order of the comparisons show, so integers take a single direction
    // and leave nothing for the second call. With a width of 10, one channel and a right extent of
    // 2, 8 samples go forwards and 2 backwards.
    const int64_t backwards = std::is_floating_point_v<T> && fits ? state.rightExtent * F::kChannels : 0;
    const int64_t forwards = int64_t{size.width} * F::kChannels - backwards;
    FoldCells<kExtreme>(state, ring, y % slots, false, dst[y], forwards);
    // Ring and destination move on by the same number of samples, so each cell keeps its distance
    // from its pixel.
    FoldCells<kExtreme>(state, Rows{ring.first + forwards, ring.step}, y % slots, true, dst[y] + forwards, backwards);
  }
}

// The checks run in an order that matters: the state is not read before it is known not to be
// null. The state is const, but the algorithms write to its work buffer, so calls that run at the
// same time need a state each.
template <Extreme kExtreme, class F, class T = typename F::Sample>
Status ApplyMask(Rows<const T> src, Rows<T> dst, ImageSize size, BorderType border, const MorphologyState* state) {
  constexpr int64_t kPixelBytes = F::kChannels * sizeof(T);
  if (AnyNull(src.first, dst.first, state)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (!StepHoldsRow(std::min(src.step, dst.step), size.width, kPixelBytes)) return Status::BadStep;
  // A low bit set in either step survives the OR: 6 | 8 is 14, and 14 % 4 is 2, so one test covers
  // both. For bytes it cannot fail.
  if ((src.step | dst.step) % sizeof(T) != 0) return Status::MisalignedStep;
  if (border != BorderType::Replicate) return Status::BadArgument;
  // The generic mask uses a row step that is fixed in the state, so the rows of a wider image
  // would run into each other in the ring.
  if (size.width > state->maxWidth) return Status::BadSize;
  if (state->sampleType != F::kSampleType || state->channels != F::kChannels) return Status::BadArgument;
  switch (state->algorithm) {
    case MorphologyAlgorithm::GenericMask:
      ApplyGenericMask<kExtreme, F>(src, dst, size, *state);
      break;
    case MorphologyAlgorithm::Rectangle:
      ApplyRectangle<kExtreme, F>(src, dst, size, *state);
      break;
    case MorphologyAlgorithm::RowRuns:
      ApplyRowRuns<kExtreme, F>(src, dst, size, *state);
      break;
    case MorphologyAlgorithm::EmptyMask:
      // A fold over no cells would leave its neutral start value in every pixel, so this case
      // never gets to one.
      return F::Copy(src.first, src.step, dst.first, dst.step, size);
  }
  return Status::Ok;
}

template <Extreme kExtreme, class T>
Status PickInPlace(const T* src, T* srcDst, int64_t count) {
  if (AnyNull(src, srcDst)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  // The order of the operands matters: srcDst comes second, and its element stays when the two are
  // equal or one is a NaN.
  PickRow<kExtreme>(src, srcDst, srcDst, count);
  return Status::Ok;
}

}  // namespace

// This and the functions below only choose the extreme and the format. The checks and the choice
// of the algorithm are shared in ApplyMask.
Status Dilate_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                   BorderType border, const MorphologyState* state) {
  return ApplyMask<Extreme::Max, U8C1>({src, srcStep}, {dst, dstStep}, size, border, state);
}
Status Dilate_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                   BorderType border, const MorphologyState* state) {
  return ApplyMask<Extreme::Max, U8C4>({src, srcStep}, {dst, dstStep}, size, border, state);
}
Status Dilate_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, BorderType border,
                    const MorphologyState* state) {
  return ApplyMask<Extreme::Max, F32C1>({src, srcStep}, {dst, dstStep}, size, border, state);
}
Status Dilate_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, BorderType border,
                    const MorphologyState* state) {
  return ApplyMask<Extreme::Max, F32C4>({src, srcStep}, {dst, dstStep}, size, border, state);
}
Status Erode_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size, BorderType border,
                  const MorphologyState* state) {
  return ApplyMask<Extreme::Min, U8C1>({src, srcStep}, {dst, dstStep}, size, border, state);
}
Status Erode_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size, BorderType border,
                  const MorphologyState* state) {
  return ApplyMask<Extreme::Min, U8C4>({src, srcStep}, {dst, dstStep}, size, border, state);
}
Status Erode_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, BorderType border,
                   const MorphologyState* state) {
  return ApplyMask<Extreme::Min, F32C1>({src, srcStep}, {dst, dstStep}, size, border, state);
}
Status Erode_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size, BorderType border,
                   const MorphologyState* state) {
  return ApplyMask<Extreme::Min, F32C4>({src, srcStep}, {dst, dstStep}, size, border, state);
}

Status VecElementMax_F32InPlace(const float* src, float* srcDst, int64_t count) {
  return PickInPlace<Extreme::Max>(src, srcDst, count);
}
Status VecElementMin_F32InPlace(const float* src, float* srcDst, int64_t count) {
  return PickInPlace<Extreme::Min>(src, srcDst, count);
}
Status VecElementMax_U8InPlace(const uint8_t* src, uint8_t* srcDst, int64_t count) {
  return PickInPlace<Extreme::Max>(src, srcDst, count);
}
Status VecElementMin_U8InPlace(const uint8_t* src, uint8_t* srcDst, int64_t count) {
  return PickInPlace<Extreme::Min>(src, srcDst, count);
}
// Pointers and count go straight to PickRow, so the caller has to vouch for them.
void VecElementMaxKernel_U16(const uint16_t* src, uint16_t* srcDst, int64_t count) {
  PickRow<Extreme::Max>(src, srcDst, srcDst, count);
}
void VecElementMinKernel_U16(const uint16_t* src, uint16_t* srcDst, int64_t count) {
  PickRow<Extreme::Min>(src, srcDst, srcDst, count);
}

// Reads one sample more than it writes: a count of 4 needs src[0] to src[4]. A count of zero or
// less does nothing.
void VecPairMax_U8(const uint8_t* src, uint8_t* dst, int64_t count) {
  if (count > 0) PickRow<Extreme::Max>(src, src + 1, dst, count);
}
void VecPairMin_U8(const uint8_t* src, uint8_t* dst, int64_t count) {
  if (count > 0) PickRow<Extreme::Min>(src, src + 1, dst, count);
}

}  // namespace vorlinde::LEVEL
