// Masks for tests, and one call that makes a state and applies it.
#pragma once

#include <cstring>
#include <string_view>
#include <vector>

#include "morphology/morphology.h"
#include "tests/support/image.h"

namespace vorlinde::test {

// The shape of a morphology mask, stored row by row with one byte per cell. A nonzero byte is a
// set cell, and the constructors use two different values, 1 and 0x80, for it.
struct Mask {
  FilterMaskSize size;
  FilterAnchor anchor;
  std::vector<uint8_t> cells;

  Mask(FilterMaskSize fullSize, FilterAnchor at) : size(fullSize), anchor(at), cells(size.width * size.height, 1) {}
  // Rows of '#' and '.', each ended by a '/'.
  Mask(const char* picture, FilterAnchor at) : size{static_cast<int32_t>(std::strcspn(picture, "/")), 0}, anchor(at) {
    // The width is the length of the first row, and each '/' adds one to the height, so rows must
    // be equally long and the last one needs its '/' too. The picture ".#./###/.#./" gives 3 x 3
    // and nine cells.
    for (const char c : std::string_view(picture))
      c == '/' ? void(++size.height) : cells.push_back(c == '#' ? 0x80 : 0);
  }

  bool isSet(int x, int y) const { return cells[y * size.width + x] != 0; }
  Status build(MorphologySampleType type, int channels, int32_t maxWidth, MorphologyState** state, int32_t* bytes,
               MorphologyBuildMode mode, bool noRowRuns = false) const {
    return BuildMorphologyState(type, channels, maxWidth, cells.data(), size, anchor, state, bytes, mode, noRowRuns);
  }
};

inline std::ostream& operator<<(std::ostream& out, const Mask& mask) {
  // Large masks are cut after 100 cells to keep failure messages short.
  for (size_t i = 0; i < mask.cells.size() && i < 100; ++i) {
    out << (mask.cells[i] ? '#' : '.') << ((i + 1) % mask.size.width == 0 ? "/" : "");
  }
  return out << " (" << mask.size.width << " x " << mask.size.height << ") at " << mask.anchor.x << ", "
             << mask.anchor.y;
}

// Expects `expected` at every level from one state for just this width. It lies in memory of just its size, which
// starts wherever that puts it.
template <class T>
void ExpectMorphology(Extreme extreme, const Mask& mask, const TestImage<T>& src, const TestImage<T>& expected) {
  SCOPED_TRACE(testing::Message() << (extreme == Extreme::Max ? "dilate " : "erode ") << src.size().width << " x "
                                  << src.size().height << " x " << src.samples() << " with " << mask);
  constexpr auto kType = sizeof(T) == 1 ? MorphologySampleType::U8 : MorphologySampleType::F32;
  const int channels = src.samples(), width = src.size().width;
  int32_t bytes = 0;
  // The first build only asks for the size, the second fills the memory; both need the same
  // arguments, or the size would not fit the state.
  ASSERT_EQ(mask.build(kType, channels, width, nullptr, &bytes, MorphologyBuildMode::QuerySize), Status::Ok);
  const GuardedMemory memory(bytes, false);
  // Junk instead of zeros shows a build that relies on cleared memory.
  std::memset(memory.data(), 0x7F, bytes);
  auto* state = reinterpret_cast<MorphologyState*>(memory.data());
  ASSERT_EQ(mask.build(kType, channels, width, &state, nullptr, MorphologyBuildMode::InitInPlace), Status::Ok);

  const auto operation = [&] {
    const bool max = extreme == Extreme::Max;
    if constexpr (sizeof(T) == 1) {
      // A count of channels other than 1 is taken as 4.
      return channels == 1 ? (max ? Dilate_U8C1 : Erode_U8C1) : (max ? Dilate_U8C4 : Erode_U8C4);
    } else {
      return channels == 1 ? (max ? Dilate_F32C1 : Erode_F32C1) : (max ? Dilate_F32C4 : Erode_F32C4);
    }
  }();
  const TestImage<T> dst(src.size(), channels, expected.layout());
  ForEachLevel([&] {
    // Wiping the samples before each call keeps the result of the level before from passing for
    // this one. The state is built once and serves all levels.
    for (int y = 0; y < src.size().height; ++y) std::memset(dst.row(y), 0x33, width * channels * sizeof(T));
    ASSERT_EQ(operation(src.data(), src.step(), dst.data(), dst.step(), src.size(), BorderType::Replicate, state),
              Status::Ok);
    ExpectSameImage(expected, dst);
  });
}

}  // namespace vorlinde::test
