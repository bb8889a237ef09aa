/*
 * Checks dilation and erosion against NaiveExtremum, a direct search of the mask around each
 * pixel, and then the element-wise minima and maxima they can be built from.
 * ExpectNaiveInNextFormat lets the shape tests rotate through operations and layouts instead of
 * running every combination, and ExpectMorphology in masks.h builds the state and makes the calls.
 * The rotation keeps a counter that all tests share, so the format of a call depends on the calls
 * made before it.
 */
#include "morphology/morphology.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <optional>

#include "core/cpu_info.h"
#include "tests/morphology/masks.h"
#include "tests/support/heap.h"
#include "tests/support/numbers.h"

namespace vorlinde::test {
namespace {

template <class T>
TestImage<T> NaiveExtremum(Extreme extreme, const Mask& mask, const TestImage<T>& src, Layout dstLayout = {}) {
  const ImageSize size = src.size();
  TestImage<T> expected(size, src.samples(), dstLayout);
  expected.fill([&](int x, int y, int s) {
    std::optional<T> best;
    for (int j = 0; j < mask.size.height; ++j) {
      for (int i = 0; i < mask.size.width; ++i) {
        // Cells that are not set have no say, so a mask without any set cell leaves best empty,
        // and the source sample comes out unchanged.
        if (!mask.isSet(i, j)) continue;
        // Clamping repeats the edge pixels, as BorderType::Replicate asks: in an image 9 wide, x =
        // 8 with i = 4 and an anchor of 2 would read column 10 and reads column 8 instead.
        const T v = src.get(std::clamp(x + i - mask.anchor.x, 0, size.width - 1),
                            std::clamp(y + j - mask.anchor.y, 0, size.height - 1), s);
        if (!best || (extreme == Extreme::Max ? v > *best : v < *best)) best = v;
      }
    }
    return best.value_or(src.get(x, y, s));
  });
  return expected;
}

template <class T>
void ExpectNaiveExtremum(Extreme extreme, const Mask& mask, const TestImage<T>& src, Layout dstLayout = {}) {
  ExpectMorphology(extreme, mask, src, NaiveExtremum(extreme, mask, src, dstLayout));
}

// Each call takes the next of the eight operations and of the layouts; nine calls in a row take all operations.
void ExpectNaiveInNextFormat(const Mask& mask, ImageSize size) {
  static unsigned turn = 0;
  // After a failure the remaining calls are skipped, so a loop does not repeat the same report
  // many times.
  if (testing::Test::HasFailure()) return;
  ++turn;
  // The three low bits of turn % 9 choose operation, channels and type. The values 0 and 8 choose
  // the same, and 1 to 8 cover all eight. Turn 6 erodes floats of four channels with a source
  // padding of 4. As 9, 5 and 4 share no factor, each operation meets each layout in time.
  const Extreme extreme = turn % 9 & 1 ? Extreme::Max : Extreme::Min;
  const int channels = turn % 9 & 2 ? 4 : 1;
  const auto run = [&]<class T>(T) {
    const int padding = turn % 5 * sizeof(T);
    const TestImage<T> src(size, channels, {.padding = padding, .guardBefore = turn % 2 == 0});
    FillRandom(src, turn);
    ExpectNaiveExtremum(extreme, mask, src, {.padding = 2 * padding, .guardBefore = turn % 4 < 2});
  };
  turn % 9 & 4 ? run(float{}) : run(uint8_t{});
}

TEST(Morphology, RectanglesOfEveryWidth) {
  for (const int n : {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 17, 25, 49, 63, 64, 65, 200}) {
    for (const int anchor : {0, n / 2, n - 1}) {
      // The widths lie around the mask's own width and its multiples, from images narrower than
      // the mask to ones far wider.
      for (const int width : {1, 2, n / 2 + 1, n, n + 1, 2 * n - 1, 2 * n, 2 * n + 1, 3 * n + 2, n + 150}) {
        for (int i = 0; i < 4; ++i) ExpectNaiveInNextFormat({{n, 1 + i % 2}, {anchor, 0}}, {width, 2});
      }
    }
  }
}

TEST(Morphology, RectanglesOfEveryHeight) {
  for (int n = 1; n <= 8; ++n) {
    for (int anchor = 0; anchor < n; ++anchor) {
      // The heights go from images lower than the mask to more than three times its height.
      for (int height = 1; height <= 3 * n + 4; ++height) {
        for (const int width : {7, 149}) ExpectNaiveInNextFormat({{2, n}, {1, anchor}}, {width, height});
      }
    }
  }
}

TEST(Morphology, EveryShapeWithEveryAnchor) {
  const char* const pictures[] = {
      "......./......./..###../..###../......./......./",  // the anchor lies outside on every side
      "..#../.###./#####/.###./..#../",
      ".####./....../..#.../######/..##../",
      "#.#.#/.#.#./#...#/",
      "#..##.#/",
      "../../",
  };
  for (const char* picture : pictures) {
    Mask mask(picture, {});
    for (int cell = 0; cell < std::ssize(mask.cells); ++cell) {
      // Each cell serves as the anchor, set or not: cell 7 of a mask 5 wide is (2, 1).
      mask.anchor = {cell % mask.size.width, cell / mask.size.width};
      for (const ImageSize size : {ImageSize{1, 1}, {2, 11}, {9, 2}, {mask.size.width, mask.size.height}, {151, 13}}) {
        for (int i = 0; i < 2; ++i) ExpectNaiveInNextFormat(mask, size);
      }
    }
  }
}

TEST(Morphology, RunsLongerThanTheImage) {
  Mask mask({90, 5}, {70, 1});
  // Each pair is the first column of a run and the one after its last. Around the anchor in column
  // 70, the full row reaches 70 pixels left and 19 right, so in images up to 20 wide it covers the
  // whole row from every pixel.
  const int runs[5][2] = {{68, 71}, {0, 90}, {60, 80}, {70, 71}, {2, 72}};
  for (int i = 0; i < 90 * 5; ++i) mask.cells[i] = i % 90 >= runs[i / 90][0] && i % 90 < runs[i / 90][1];
  for (const int width : {1, 3, 19, 20, 69, 70, 90, 200}) {
    for (int i = 0; i < 9; ++i) ExpectNaiveInNextFormat(mask, {width, 7});
  }
}

TEST(Morphology, ACreatedStateServesNarrowerImagesToo) {
  const auto test = []<class T>(T, int channels, auto create, auto dilate) {
    for (const Mask& mask : {Mask({5, 3}, {1, 2}), Mask(".#./###/.#./", {1, 1}), Mask("#.#/.#./", {2, 0})}) {
      MorphologyState* state = nullptr;
      ASSERT_EQ(create(70, mask.cells.data(), mask.size, mask.anchor, &state), Status::Ok);
      // The state is made for a width of 70 and must serve any narrower image without being built
      // again.
      for (const int width : {70, 37, 2}) {
        SCOPED_TRACE(testing::Message() << width << " x " << channels << " with " << mask);
        const TestImage<T> src({width, 6}, channels);
        FillRandom(src, width);
        const TestImage<T> expected = NaiveExtremum(Extreme::Max, mask, src);
        ForEachLevel([&] {
          const TestImage<T> dst(src.size(), channels);
          ASSERT_EQ(dilate(src.data(), src.step(), dst.data(), dst.step(), src.size(), BorderType::Replicate, state),
                    Status::Ok);
          ExpectSameImage(expected, dst);
        });
      }
      FreeMorphologyState(state);
    }
  };
  test(uint8_t{}, 1, CreateMorphologyState_U8C1, Dilate_U8C1);
  test(uint8_t{}, 4, CreateMorphologyState_U8C4, Dilate_U8C4);
  test(float{}, 1, CreateMorphologyState_F32C1, Dilate_F32C1);
  test(float{}, 4, CreateMorphologyState_F32C4, Dilate_F32C4);
}

TEST(Morphology, InfinitiesStayInfinite) {
  for (const float infinity : {kInfinity, -kInfinity}) {
    for (const Mask& mask : {Mask("#.#/.#./", {1, 1}), Mask({8, 1}, {7, 0})}) {
      const TestImage<float> src({20, 4}, 1);
      // A search that started from the largest finite float, and not from a sample, would give
      // that number where a window holds only infinities.
      src.fill([&](int x, int, int) { return x == 19 ? -0.0f : infinity; });
      for (const Extreme extreme : {Extreme::Min, Extreme::Max}) ExpectNaiveExtremum(extreme, mask, src);
    }
  }
}

// Some or all rows of the destination are aligned, and none is a whole number of vectors.
TEST(Morphology, ImagesThatOutgrowTheCache) {
  int32_t cacheBytes = 0;
  QueryLargestCacheSize(&cacheBytes);
  // The image takes at least 16 MiB and about half the largest cache or more. A row is 8191 * 4 =
  // 32764 bytes, so 16 MiB needs 513 rows; 4 bytes of padding make the step 32768 and give all
  // rows the same alignment.
  const ImageSize size{8191, std::max(cacheBytes / 2, 16 << 20) / (8191 * 4) + 1};
  const TestImage<float> src(size, 1);
  src.fill([](int x, int y, int) { return x + y; });
  for (const auto& [padding, maskHeight] : {std::pair{0, 4}, {0, 5}, {4, 5}}) {
    const int below = maskHeight - 2;
    const TestImage<float> expected(size, 1, {.padding = padding, .guardBefore = true});
    // Samples grow downwards, so the maximum is in the lowest row of the mask, which saves the
    // slow search. With a height of 5 and the anchor in row 1 that is 3 rows below, or the last
    // row of the image.
    expected.fill([&](int x, int y, int) { return x + std::min(y + below, size.height - 1); });
    ExpectMorphology(Extreme::Max, {{1, maskHeight}, {0, 1}}, src, expected);
  }
}

TEST(Morphology, ChecksInOrderAndAllocatesNothing) {
  const Mask mask({3, 3}, {1, 1});
  MorphologyState *state = nullptr, *bytes = nullptr, *gray = nullptr;
  ASSERT_EQ(CreateMorphologyState_F32C4(4, mask.cells.data(), mask.size, mask.anchor, &state), Status::Ok);
  ASSERT_EQ(CreateMorphologyState_U8C4(4, mask.cells.data(), mask.size, mask.anchor, &bytes), Status::Ok);
  ASSERT_EQ(CreateMorphologyState_F32C1(4, mask.cells.data(), mask.size, mask.anchor, &gray), Status::Ok);
  const TestImage<float> src({5, 2}, 4), dst(src), untouched(src);
  FillRandom(src);
  const float* s = src.data();
  float* d = dst.data();
  constexpr BorderType kGood = BorderType::Replicate, kBad{};
  // The faults of later checks stay in place, so the status shows the order: pointers, size,
  // steps, alignment of steps, border type, the width of the state, and last its sample type and
  // channels.
  ForEachLevel([&] {
    EXPECT_EQ(Dilate_F32C4(nullptr, 0, d, 0, {0, 0}, kBad, state), Status::NullPointer);
    EXPECT_EQ(Dilate_F32C4(s, 0, nullptr, 0, {0, 0}, kBad, state), Status::NullPointer);
    EXPECT_EQ(Dilate_F32C4(s, 0, d, 0, {0, 0}, kBad, nullptr), Status::NullPointer);
    EXPECT_EQ(Dilate_F32C4(s, 0, d, 0, {5, 0}, kBad, bytes), Status::BadSize);
    EXPECT_EQ(Dilate_F32C4(s, 79, d, 80, {5, 2}, kBad, bytes), Status::BadStep);
    EXPECT_EQ(Dilate_F32C4(s, 82, d, -80, {5, 2}, kBad, bytes), Status::BadStep);
    // A row of 2^28 pixels takes 2^32 bytes, which would wrap to 0 in 32 bits and seem to fit the
    // step.
    EXPECT_EQ(Dilate_F32C4(s, 80, d, 80, {1 << 28, 2}, kBad, bytes), Status::BadStep);
    EXPECT_EQ(Dilate_F32C4(s, 80, d, 82, {5, 2}, kBad, bytes), Status::MisalignedStep);
    EXPECT_EQ(Dilate_F32C4(s, 80, d, 80, {5, 2}, kBad, bytes), Status::BadArgument);
    EXPECT_EQ(Dilate_F32C4(s, 80, d, 80, {5, 2}, kGood, bytes), Status::BadSize);
    EXPECT_EQ(Dilate_F32C4(s, 80, d, 80, {4, 2}, kGood, bytes), Status::BadArgument);
    EXPECT_EQ(Erode_F32C4(s, 80, d, 80, {4, 2}, kGood, gray), Status::BadArgument);
  });
  ExpectSameImage(untouched, dst);
  {
    // With the heap refusing requests, a valid call must still succeed, and without even asking.
    const RefusingHeap heap;
    EXPECT_EQ(Dilate_F32C4(s, 80, d, 80, {3, 2}, kGood, state), Status::Ok);
    EXPECT_EQ(heap.requests(), 0);
  }
  for (MorphologyState* made : {state, bytes, gray}) FreeMorphologyState(made);
}

template <class T, class Operation, class Replaces>
void TestInPlace(Operation operation, Replaces replaces) {
  for (int count = 1; count < 100; ++count) {
    const TestImage<T> src({count, 1}, 1), old(src), expected(src);
    FillRandom(src, 1);
    FillRandom(old, 2);
    if constexpr (std::is_floating_point_v<T>) {
      // A comparison with a NaN is false and zeros of either sign are equal, so in all four pairs
      // the old element must stay, NaN or sign included.
      const float pairs[4][2] = {{kNaN, 1}, {1, kQuietNaN}, {0.0f, -0.0f}, {-0.0f, 0.0f}};
      // Steps of 3 share no factor with the 4 pairs, so longer rows meet all of them, and count %
      // 3 shifts their places.
      for (int x = count % 3; x < count; x += 3) src.set(x, 0, 0, pairs[x % 4][0]), old.set(x, 0, 0, pairs[x % 4][1]);
    }
    expected.fill(
        [&](int x, int, int) { return replaces(src.get(x, 0), old.get(x, 0)) ? src.get(x, 0) : old.get(x, 0); });
    ForEachLevel([&] {
      const TestImage<T> row(old);
      operation(src.data(), row.data(), count);
      ExpectSameImage(expected, row);
    });
  }
}

TEST(ElementExtrema, InPlace) {
  TestInPlace<float>(VecElementMax_F32InPlace, std::greater{});
  TestInPlace<float>(VecElementMin_F32InPlace, std::less{});
  TestInPlace<uint8_t>(VecElementMax_U8InPlace, std::greater{});
  TestInPlace<uint8_t>(VecElementMin_U8InPlace, std::less{});
  TestInPlace<uint16_t>(VecElementMaxKernel_U16, std::greater{});
  TestInPlace<uint16_t>(VecElementMinKernel_U16, std::less{});
  uint8_t byte = 0;
  EXPECT_EQ(VecElementMax_U8InPlace(nullptr, &byte, 0), Status::NullPointer);
  EXPECT_EQ(VecElementMax_U8InPlace(&byte, &byte, 0), Status::BadSize);
  EXPECT_EQ(VecElementMax_U8InPlace(&byte, &byte, 1), Status::Ok);
}

TEST(ElementExtrema, OfNeighbours) {
  for (int count = 1; count < 100; ++count) {
    const TestImage<uint8_t> src({count + 1, 1}, 1), expected({count, 1}, 1), dst(expected);
    FillRandom(src);
    ForEachLevel([&] {
      for (const bool max : {false, true}) {
        // The comparison equals max exactly when the right neighbour is wanted. For 3 and 7 it is
        // true, so the maximum takes index x + 1 and the minimum x.
        expected.fill([&](int x, int, int) { return src.get(x + ((src.get(x + 1, 0) > src.get(x, 0)) == max), 0); });
        (max ? VecPairMax_U8 : VecPairMin_U8)(src.data(), dst.data(), count);
        ExpectSameImage(expected, dst);
      }
    });
  }
}

}  // namespace
}  // namespace vorlinde::test
