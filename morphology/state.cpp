// One scan of the mask finds the run of each row, and from these the algorithm. The state's block then holds, in this
// order: the head, the algorithm's record, the mask, the work buffer.
#include "morphology/state.h"

#include <algorithm>
#include <cstring>
#include <functional>
#include <new>

#include "core/memory.h"

namespace vorlinde {
namespace {

using Algorithm = MorphologyAlgorithm;

// Records and arrays are placed by these sizes: the record starts 96 bytes into the block, and the
// arrays of a RowRuns record 64 bytes after that.
static_assert(sizeof(MorphologyState) == 96 && sizeof(MorphologyRuns) == 64);

constexpr int64_t RoundUpTo16(int64_t bytes) { return (bytes + 15) & -16; }

// Lets the four arrays follow one another from `memory` on.
void PlaceArrays(MorphologyRuns& runs, int32_t* memory, int64_t rowCount, int64_t runCount) {
  // The counts are capacities while the mask is scanned (its height for all four arrays) and the
  // exact numbers in CopyRuns, so a finished record has no gaps.
  runs.rowOffset = memory;
  runs.rowRun = runs.rowOffset + rowCount;
  runs.runLength = runs.rowRun + rowCount;
  runs.runAnchor = runs.runLength + runCount;
}

// The place of a length among the runs, which go from the longest to the shortest.
int32_t PlaceOfRun(const MorphologyRuns& runs, int32_t length) {
  // With lengths 7, 5, 3, a length of 5 gives 1, 4 gives 2, and 2 gives 3, which is `runCount`.
  // For an unlisted length the result is thus where to insert it, possibly past the last entry.
  return std::lower_bound(runs.runLength, runs.runLength + runs.runCount, length, std::greater{}) - runs.runLength;
}

// Lists a run unless it is known. False if a run of its length lies in other columns.
bool AddRun(MorphologyRuns& runs, int32_t length, int32_t anchor) {
  const int32_t place = PlaceOfRun(runs, length);
  // For equal lengths, an equal distance from the first cell to the anchor means equal columns.
  if (place < runs.runCount && runs.runLength[place] == length) return runs.runAnchor[place] == anchor;
  // Starts at the new last slot and moves shorter runs back by one, so the order that PlaceOfRun
  // searches by is kept. A row adds one run at most, so the room for one entry per mask row
  // suffices.
  for (int32_t i = runs.runCount++; i > place; --i) {
    runs.runLength[i] = runs.runLength[i - 1];
    runs.runAnchor[i] = runs.runAnchor[i - 1];
  }
  runs.runLength[place] = length;
  runs.runAnchor[place] = anchor;
  return true;
}

// `runs` comes empty, with room for an entry for each row of the mask. It describes a Rectangle or RowRuns afterwards.
Algorithm AnalyseMorphologyMask(const uint8_t* mask, FilterMaskSize size, FilterAnchor anchor, bool allowsRowRuns,
                                MorphologyRuns& runs) {
  const auto isSet = [](uint8_t cell) { return cell != 0; };
  // These start at the opposite edges, so the first run found replaces both.
  int32_t left = size.width, right = 0, top = 0;
  bool runsCoverAnchor = true;
  for (int32_t y = 0; y < size.height; ++y) {
    const uint8_t *row = Rows{mask, size.width}[y], *rowEnd = row + size.width;
    const int32_t first = std::find_if(row, rowEnd, isSet) - row;
    if (first == size.width) continue;
    const int32_t end = std::find(row + first, rowEnd, 0) - row;
    // A row of 0 1 1 0 1 has `first` 1 and `end` 3, and the set cell at 4 makes the mask generic.
    // This early return leaves the box in `runs` at zero and its lists incomplete, so nothing may
    // use them for a GenericMask.
    if (std::any_of(row + end, rowEnd, isSet) || !AddRun(runs, end - first, anchor.x - first)) {
      return Algorithm::GenericMask;
    }
    // A run beside the anchor rules out RowRuns but not a Rectangle, so the scan goes on.
    runsCoverAnchor &= first <= anchor.x && anchor.x < end;
    left = std::min(left, first);
    right = std::max(right, end);
    if (runs.rowCount == 0) top = y;
    runs.rowOffset[runs.rowCount] = y - top;
    runs.rowRun[runs.rowCount++] = end - first;  // the length stands in for the index until all runs are known
  }
  if (runs.rowCount == 0) return Algorithm::EmptyMask;
  // A later, longer run shifts the places of shorter ones. Rows of length 3, 5, 3 first put 3 at
  // place 0, then 5 pushes it to 1, and the final indices are 1, 0, 1.
  for (int32_t i = 0; i < runs.rowCount; ++i) runs.rowRun[i] = PlaceOfRun(runs, runs.rowRun[i]);

  runs.width = right - left;
  // Rows are listed from top to bottom, so the last offset gives the height. Empty rows between
  // runs count here but not in `rowCount`.
  runs.height = runs.rowOffset[runs.rowCount - 1] + 1;
  runs.anchorX = anchor.x - left;
  runs.anchorY = anchor.y - top;
  // A single run means that all listed rows cover the same columns; equal counts mean that no
  // empty row lies between them.
  if (runs.runCount == 1 && runs.rowCount == runs.height) return Algorithm::Rectangle;
  // The anchor lies in the mask but perhaps not in the box: with two empty rows on top and
  // `anchor.y` 0, `anchorY` is -2. Its column needs no such test, since `runsCoverAnchor` implies
  // it.
  const bool boxHoldsAnchor = runs.anchorY >= 0 && runs.anchorY < runs.height;
  return allowsRowRuns && runsCoverAnchor && boxHoldsAnchor ? Algorithm::RowRuns : Algorithm::GenericMask;
}

// What lies behind the head of a block, in bytes.
struct BlockSizes {
  int64_t record = 0;
  int64_t mask = 0;
  int64_t work = 0;
  int64_t borderedRow = 0;  // a row of `work`

  // Summed in 64 bits, so that the caller can compare it with the 32-bit limit before narrowing
  // it.
  int64_t Total() const { return int64_t{sizeof(MorphologyState)} + record + mask + work; }
};

BlockSizes SizesOf(Algorithm algorithm, const MorphologyRuns& runs, FilterMaskSize maskSize, int64_t maxWidth,
                   int64_t pixelBytes) {
  // A row that is too long by itself counts as just too long, which keeps all products within 64 bits.
  const auto rowBytes = [pixelBytes](int64_t pixels) { return std::min<int64_t>(pixels * pixelBytes, INT32_MAX); };
  // The height of the box, not of the mask; GenericMask must use `maskSize` instead, as the box
  // may be unset.
  const int64_t alignedRow = rowBytes(maxWidth) + 32, height = runs.height;
  // Rounded up so that the work buffer behind the mask copy has the same alignment to 16 bytes as
  // the copy.
  BlockSizes sizes{.mask = RoundUpTo16(int64_t{maskSize.width} * maskSize.height)};
  switch (algorithm) {
    case Algorithm::GenericMask:
      sizes.record = 16;  // no record, but room to align the mask
      // One-byte pixels, a `maxWidth` of 100 and a 5 by 3 mask give 105 bytes, rounded up to 112,
      // and so 2 * 112 * 3 = 672 bytes of work.
      sizes.borderedRow = RoundUpTo16(rowBytes(maxWidth + maskSize.width));
      sizes.work = 2 * sizes.borderedRow * maskSize.height;
      break;
    case Algorithm::Rectangle:
      sizes.record = 32;
      sizes.work = 2 * height * alignedRow + 32 * (height + 1);
      break;
    case Algorithm::RowRuns:
      // Two arrays have an entry per row and two an entry per run: 3 rows with 2 different runs
      // take 64 + 8 * 5 = 104 bytes.
      sizes.record = sizeof(MorphologyRuns) + 2 * sizeof(int32_t) * (runs.rowCount + runs.runCount);
      // One row for each pair of a run and a box row, and one more. With 2 runs, a box height of 3
      // and 100 one-byte pixels that is 7 * 132 + 40 * 4 = 1084 bytes.
      sizes.work = (runs.runCount * height + 1) * alignedRow + 40 * (height + 1);
      break;
    case Algorithm::EmptyMask:
      break;
  }
  return sizes;
}

const MorphologyRuns* CopyRuns(const MorphologyRuns& runs, void* memory) {
  auto* copy = new (memory) MorphologyRuns(runs);
  // The copied pointers still lead to the scratch arrays of BuildMorphologyState, so they are
  // redirected to the memory right behind the record before anything is stored through them.
  PlaceArrays(*copy, reinterpret_cast<int32_t*>(copy + 1), runs.rowCount, runs.runCount);
  for (int32_t i = 0; i < runs.rowCount; ++i) {
    Store(copy->rowOffset + i, runs.rowOffset[i]);
    Store(copy->rowRun + i, runs.rowRun[i]);
  }
  for (int32_t i = 0; i < runs.runCount; ++i) {
    Store(copy->runLength + i, runs.runLength[i]);
    Store(copy->runAnchor + i, runs.runAnchor[i]);
  }
  return copy;
}

// Writes all that depends on the mask into a block whose head is zero but for the algorithm.
void DescribeMask(MorphologyState& state, const uint8_t* mask, FilterMaskSize maskSize, FilterAnchor anchor,
                  const MorphologyRuns& runs, const BlockSizes& sizes) {
  uint8_t* const record = reinterpret_cast<uint8_t*>(&state + 1);
  uint8_t* maskCopy = record + sizes.record;
  // Takes only the box out of `runs`; the cases without a usable box replace it.
  MorphologyRect window = runs;
  switch (state.algorithm) {
    case Algorithm::GenericMask:
      window = {maskSize.width, maskSize.height, anchor.x, anchor.y};
      // Moves the copy up within the 16 bytes reserved as record, as the block may start at any
      // address. The work buffer is placed from `maskCopy` and moves along.
      maskCopy = AlignedUp<16>(record);
      state.erodeMask = state.dilateMask = maskCopy;
      // The anchor's own column belongs to neither side: a width of 5 with the anchor at 1 leaves
      // 3.
      state.rightExtent = maskSize.width - 1 - anchor.x;
      state.bottomExtent = maskSize.height - 1 - anchor.y;
      state.borderedRowBytes = sizes.borderedRow;
      break;
    case Algorithm::Rectangle:
      state.algorithmRecord = new (record) MorphologyRect(window);
      break;
    case Algorithm::RowRuns:
      state.algorithmRecord = CopyRuns(runs, record);
      break;
    case Algorithm::EmptyMask:
      window = {maskSize.width, maskSize.height, 0, 0};
      // The record has no bytes here, so this is also the address of the mask copy.
      state.algorithmRecord = record;
      break;
  }
  // The whole mask is kept for every algorithm, even where `window` is only the box.
  std::memcpy(maskCopy, mask, int64_t{maskSize.width} * maskSize.height);
  state.mask = maskCopy;
  state.workBuffer = sizes.work > 0 ? maskCopy + sizes.mask : nullptr;
  state.maskWidth = window.width;
  state.maskHeight = window.height;
  state.anchorX = window.anchorX;
  state.anchorY = window.anchorY;
}

template <MorphologySampleType kSampleType, int kChannels>
Status CreateMorphologyState(int32_t maxWidth, const uint8_t* mask, FilterMaskSize maskSize, FilterAnchor anchor,
                             MorphologyState** state) {
  // Allocate does not use `sizeOut`, so null will do, and the final 0 permits RowRuns.
  return BuildMorphologyState(kSampleType, kChannels, maxWidth, mask, maskSize, anchor, state, nullptr,
                              MorphologyBuildMode::Allocate, 0);
}

}  // namespace

Status BuildMorphologyState(MorphologySampleType sampleType, int32_t channels, int32_t maxWidth, const uint8_t* mask,
                            FilterMaskSize maskSize, FilterAnchor anchor, MorphologyState** state, int32_t* sizeOut,
                            MorphologyBuildMode mode, int32_t noRowRuns) {
  using enum MorphologyBuildMode;
  using enum MorphologySampleType;
  if (AnyNull(mask)) return Status::NullPointer;
  if (maxWidth <= 0 || maskSize.IsEmpty()) return Status::BadSize;
  if (!anchor.IsInside(maskSize)) return Status::BadAnchor;
  if (sampleType != U8 && sampleType != F32) return Status::BadArgument;
  if (channels != 1 && channels != 3 && channels != 4) return Status::BadArgument;
  if (mode != QuerySize && mode != InitInPlace && mode != Allocate) return Status::BadArgument;
  // Bounds the cell count before any memory is requested, which also keeps the sums in SizesOf
  // within 64 bits.
  if (int64_t{maskSize.width} * maskSize.height > INT32_MAX) return Status::NoMemory;

  const auto arrays = MakeBuffer<int32_t>(4 * int64_t{maskSize.height});
  if (!arrays) return Status::NoMemory;
  // The scan counts up from these zeros.
  MorphologyRuns runs{};
  PlaceArrays(runs, arrays.get(), maskSize.height, maskSize.height);
  const Algorithm algorithm = AnalyseMorphologyMask(mask, maskSize, anchor, noRowRuns == 0, runs);
  const BlockSizes sizes = SizesOf(algorithm, runs, maskSize, maxWidth, channels * (sampleType == F32 ? 4 : 1));
  if (sizes.Total() > INT32_MAX) return Status::NoMemory;

  // The size depends on the cells, the anchor and `noRowRuns` too, so a later InitInPlace needs
  // the same arguments for this size to fit.
  if (mode == QuerySize) {
    if (AnyNull(sizeOut)) return Status::NullPointer;
    *sizeOut = sizes.Total();
    return Status::Ok;
  }
  // `*state` is read only for InitInPlace; for Allocate it may be uninitialised, and it is written
  // only on success.
  if (AnyNull(state) || (mode == InitInPlace && AnyNull(*state))) return Status::NullPointer;
  void* block = mode == InitInPlace ? *state : AllocBuffer(sizes.Total());
  if (!block) return Status::NoMemory;

  // Zeroes the head, so that the masks and extents that DescribeMask sets for GenericMask alone
  // are null or 0 otherwise.
  MorphologyState& head = *new (block) MorphologyState{};
  head.totalBytes = sizes.Total();
  head.sampleType = sampleType;
  head.channels = channels;
  head.maxWidth = maxWidth;
  head.reserved = -1;
  head.algorithm = algorithm;
  // Needs `head.algorithm` to be set, as it chooses the layout by it.
  DescribeMask(head, mask, maskSize, anchor, runs, sizes);
  *state = &head;
  return Status::Ok;
}

Status CreateMorphologyState_U8C1(int32_t maxWidth, const uint8_t* mask, FilterMaskSize maskSize, FilterAnchor anchor,
                                  MorphologyState** state) {
  return CreateMorphologyState<MorphologySampleType::U8, 1>(maxWidth, mask, maskSize, anchor, state);
}
Status CreateMorphologyState_U8C4(int32_t maxWidth, const uint8_t* mask, FilterMaskSize maskSize, FilterAnchor anchor,
                                  MorphologyState** state) {
  return CreateMorphologyState<MorphologySampleType::U8, 4>(maxWidth, mask, maskSize, anchor, state);
}
Status CreateMorphologyState_F32C1(int32_t maxWidth, const uint8_t* mask, FilterMaskSize maskSize, FilterAnchor anchor,
                                   MorphologyState** state) {
  return CreateMorphologyState<MorphologySampleType::F32, 1>(maxWidth, mask, maskSize, anchor, state);
}
Status CreateMorphologyState_F32C4(int32_t maxWidth, const uint8_t* mask, FilterMaskSize maskSize, FilterAnchor anchor,
                                   MorphologyState** state) {
  return CreateMorphologyState<MorphologySampleType::F32, 4>(maxWidth, mask, maskSize, anchor, state);
}

Status FreeMorphologyState(MorphologyState* state) {
  if (AnyNull(state)) return Status::NullPointer;
  // Head, record, mask and work buffer are one block, so one release is enough. A state built by
  // InitInPlace lies in the caller's memory and must not come here.
  FreeBuffer(state);
  return Status::Ok;
}

}  // namespace vorlinde
