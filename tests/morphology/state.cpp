/*
 * Builds morphology states from small masks and checks what the build decides: the algorithm, the
 * window and its anchor, the run tables, the byte count and the status for bad input. StateOf
 * makes a state for the tests that look inside one and ties its release to a shared pointer. The
 * other tests call build or the typed create functions themselves. A size query returns a byte
 * count and no state, and that count has to equal the total in the state that an allocating build
 * returns.
 */
#include "morphology/state.h"

#include <gtest/gtest.h>

#include <array>
#include <memory>

#include "tests/morphology/masks.h"
#include "tests/support/heap.h"

namespace vorlinde::test {
namespace {

using enum MorphologyAlgorithm;
using enum MorphologyBuildMode;
using enum MorphologySampleType;

// The deleter runs even for a null pointer, and FreeMorphologyState answers that with a status, so
// a failed build can still be released.
auto StateOf(const Mask& mask, bool noRowRuns = false) {
  MorphologyState* state = nullptr;
  EXPECT_EQ(mask.build(F32, 4, 100, &state, nullptr, Allocate, noRowRuns), Status::Ok);
  return std::shared_ptr<MorphologyState>(state, FreeMorphologyState);
}

const Mask kPlus(".#./###/.#./", {1, 1}), kLetterH("#.#/###/#.#/", {1, 1}), kSquare({3, 3}, {1, 1});

TEST(MorphologyState, FindsTheShapeAndTheWindow) {
  // The window is width, height, anchor x and anchor y. For Rectangle and RowRuns it is the box
  // around the set cells: .../.##/.##/ with anchor (0, 0) gives 2 by 2 with the anchor at (-1,
  // -1). GenericMask keeps the full mask, empty rows included.
  const struct {
    Mask mask;
    MorphologyAlgorithm algorithm;
    std::array<int32_t, 4> window;
    bool noRowRuns = false;
  } cases[] = {
      {{".../.../", {1, 1}}, EmptyMask, {3, 2, 0, 0}},
      {kSquare, Rectangle, {3, 3, 1, 1}, true},
      {{".../.##/.##/", {0, 0}}, Rectangle, {2, 2, -1, -1}},
      {{"#../.../.../", {1, 2}}, Rectangle, {1, 1, 1, 2}},
      {{"...../..#../.###./", {2, 2}}, RowRuns, {3, 2, 1, 1}},
      {{"###/.../###/", {1, 1}}, RowRuns, {3, 3, 1, 1}},
      {kPlus, GenericMask, {3, 3, 1, 1}, true},
      {{".#./###/.#./", {0, 1}}, GenericMask, {3, 3, 0, 1}},  // a run misses the anchor
      {{".#./###/.../", {1, 2}}, GenericMask, {3, 3, 1, 2}},  // the box misses it
      {{"##./.##/", {1, 0}}, GenericMask, {3, 2, 1, 0}},      // one length in two places
      {{"#.#./", {0, 0}}, GenericMask, {4, 1, 0, 0}},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.mask);
    const auto state = StateOf(c.mask, c.noRowRuns);
    EXPECT_EQ(state->algorithm, c.algorithm);
    EXPECT_EQ((std::array{state->maskWidth, state->maskHeight, state->anchorX, state->anchorY}), c.window);
    // The stored mask keeps its full size even where the window is trimmed.
    EXPECT_EQ(std::vector(state->mask, state->mask + c.mask.cells.size()), c.mask.cells);
    EXPECT_EQ(state->workBuffer == nullptr, c.algorithm == EmptyMask);
    EXPECT_EQ(state->dilateMask, c.algorithm == GenericMask ? state->mask : nullptr);
  }
}

TEST(MorphologyState, ListsRunsFromTheLongest) {
  const auto state = StateOf({"..#./..../####/.##./..#./", {2, 0}});
  ASSERT_EQ(state->algorithm, RowRuns);
  const auto& runs = *static_cast<const MorphologyRuns*>(state->algorithmRecord);
  // Row 1 is empty and takes no entry. Each length is stored once and rows refer to it by index,
  // so both rows of length 1 have run 2. A run's anchor is counted from its first cell: #### has
  // 2, .##. has 1.
  EXPECT_EQ(std::vector(runs.rowOffset, runs.rowOffset + runs.rowCount), (std::vector{0, 2, 3, 4}));
  EXPECT_EQ(std::vector(runs.rowRun, runs.rowRun + runs.rowCount), (std::vector{2, 0, 1, 2}));
  EXPECT_EQ(std::vector(runs.runLength, runs.runLength + runs.runCount), (std::vector{4, 2, 1}));
  EXPECT_EQ(std::vector(runs.runAnchor, runs.runAnchor + runs.runCount), (std::vector{2, 1, 0}));
}

TEST(MorphologyState, Sizes) {
  // An empty mask needs 112 bytes even at the largest width. For the square, one F32 channel less
  // saves 2400 bytes, 6 times 100 floats.
  const struct {
    Mask mask;
    MorphologySampleType type;
    int32_t channels, maxWidth, bytes;
  } cases[] = {
      {{".../.../.../", {1, 1}}, F32, 4, INT32_MAX, 112},
      {kSquare, F32, 4, 100, 10064},
      {kSquare, F32, 3, 100, 7664},
      {kLetterH, F32, 4, 100, 10016},
      {kPlus, F32, 4, 100, 11800},
      {{{5, 5}, {2, 2}}, U8, 1, 640, 7072},
  };
  for (const auto& c : cases) {
    SCOPED_TRACE(c.mask);
    int32_t bytes = 0;
    MorphologyState* state = nullptr;
    ASSERT_EQ(c.mask.build(c.type, c.channels, c.maxWidth, &state, &bytes, QuerySize), Status::Ok);
    EXPECT_EQ(bytes, c.bytes);
    EXPECT_EQ(state, nullptr);
    ASSERT_EQ(c.mask.build(c.type, c.channels, c.maxWidth, &state, nullptr, Allocate), Status::Ok);
    EXPECT_EQ(state->totalBytes, c.bytes);
    EXPECT_EQ(FreeMorphologyState(state), Status::Ok);
  }
}

TEST(MorphologyState, RefusesSizesThatDoNotFit) {
  for (const Mask& mask : {kSquare, kPlus, kLetterH}) {
    for (const auto mode : {QuerySize, InitInPlace, Allocate}) {
      // The zeroed block and the 7 show that a refused build writes none of its outputs. 1 << 28
      // pixels of four floats take 2^32 bytes, beyond int32_t.
      MorphologyState block{}, *state = &block;
      int32_t bytes = 7;
      EXPECT_EQ(mask.build(U8, 1, INT32_MAX, &state, &bytes, mode), Status::NoMemory);
      EXPECT_EQ(mask.build(F32, 4, 1 << 28, &state, &bytes, mode), Status::NoMemory);
      EXPECT_TRUE(state == &block && block.totalBytes == 0 && bytes == 7);
    }
  }
}

TEST(MorphologyState, ChecksInOrder) {
  // Where a call has several faults, the status tells which is checked first: a null mask before a
  // size of 0, the size before the anchor, the anchor before a null state pointer.
  const uint8_t* cells = kSquare.cells.data();
  MorphologyState* state = nullptr;
  EXPECT_EQ(CreateMorphologyState_U8C1(0, nullptr, {3, 3}, {1, 1}, &state), Status::NullPointer);
  EXPECT_EQ(CreateMorphologyState_U8C4(0, cells, {3, 3}, {3, 0}, &state), Status::BadSize);
  EXPECT_EQ(CreateMorphologyState_F32C1(9, cells, {3, 0}, {3, 0}, &state), Status::BadSize);
  for (const FilterAnchor anchor : {FilterAnchor{3, 0}, {-1, 0}, {0, 3}, {0, -1}}) {
    EXPECT_EQ(CreateMorphologyState_F32C4(9, cells, {3, 3}, anchor, nullptr), Status::BadAnchor);
  }
  EXPECT_EQ(kSquare.build(U8, -1, 9, &state, nullptr, Allocate), Status::BadArgument);
  EXPECT_EQ(kSquare.build(MorphologySampleType{2}, 1, 9, &state, nullptr, Allocate), Status::BadArgument);
  EXPECT_EQ(kSquare.build(U8, 1, 9, &state, nullptr, MorphologyBuildMode{3}), Status::BadArgument);
  // 65536 by 32768 is 2^31 cells, one more than int32_t holds. The refusal has to come before the
  // cells are read, since there are nine of them.
  EXPECT_EQ(CreateMorphologyState_U8C1(9, cells, {1 << 16, 1 << 15}, {1, 1}, &state), Status::NoMemory);
  EXPECT_EQ(kSquare.build(U8, 1, 9, &state, nullptr, QuerySize), Status::NullPointer);
  EXPECT_EQ(kSquare.build(U8, 1, 9, &state, nullptr, InitInPlace), Status::NullPointer);
  EXPECT_EQ(kSquare.build(U8, 1, 9, nullptr, nullptr, Allocate), Status::NullPointer);
  EXPECT_EQ(FreeMorphologyState(nullptr), Status::NullPointer);
  ExpectEveryAllocationChecked(
      [&] {
        const Status status = CreateMorphologyState_U8C1(9, cells, {3, 3}, {1, 1}, &state);
        return status == Status::Ok ? FreeMorphologyState(state) : status;
      },
      [&] { EXPECT_EQ(state, nullptr); });
}

}  // namespace
}  // namespace vorlinde::test
