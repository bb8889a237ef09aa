/*
 * Checks region resizing against results worked out separately in the tests: which destination
 * pixels are written, which source positions they read, and how partly covered border pixels are
 * blended. The planning tests call PrepareRegionResize or PlanTaps and look at the numbers; the
 * others run the public functions, largely through the Resize helpers, and compare pixels or
 * status codes. An interpolation code joins a kind with an optional edge mode: without one a pixel
 * counts when its centre is covered, with one the whole pixels form the inside and a blended ring
 * surrounds them.
 */
#include "region_resize/region_resize.h"

#include <gtest/gtest.h>
#include <sys/mman.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <vector>

#include "region_resize/plan.h"
#include "tests/support/heap.h"
#include "tests/support/image.h"
#include "tests/support/numbers.h"

namespace vorlinde::test {
namespace {

using enum InterpolationKind;
using enum RegionResizeEdgeMode;

constexpr InterpolationKind kKinds[] = {Nearest, Linear, CubicCatmullRom, Lanczos3};

// Takes a source edge to factor * edge + shift in the destination, so edge 10 with factor 2 and
// shift 0.25 lands on 20.25. The case tables rely on the defaults: {} is the identity, and {0}
// zeroes xFactor alone.
struct Mapping {
  double xFactor = 1, yFactor = 1, xShift = 0, yShift = 0;
};

ImageRect Whole(ImageSize size) { return {0, 0, size.width, size.height}; }

// In a buffer of the counted size before an unreadable page, and without the heap.
template <class T>
Status Resize(const TestImage<T>& src, ImageRect from, const TestImage<T>& dst, ImageRect to, Mapping m,
              int32_t interpolation) {
  int32_t bytes = 1;
  // The status is not looked at, because for bad arguments the resize call itself has to report
  // the error. ChecksInOrderBeforeItWrites depends on that.
  RegionResizeBufferSize(&from, &to, src.samples(), interpolation, &bytes);
  const GuardedMemory work(bytes, false);
  // Declared after the work buffer, so that its scope covers the resize call but not the making of
  // the buffer.
  const RefusingHeap heap;
  const auto call = [&](auto oneChannel, auto fourChannels) {
    // Anything but one sample per pixel goes to the four-channel function, so images passed here
    // need 1 or 4 channels.
    return (src.samples() == 1 ? oneChannel : fourChannels)(src.data(), src.size(), src.step(), &from, dst.data(),
                                                            dst.step(), &to, m.xFactor, m.yFactor, m.xShift, m.yShift,
                                                            interpolation, work.data());
  };
  if constexpr (sizeof(T) == 1) {
    return call(RegionResize_U8C1, RegionResize_U8C4);
  } else {
    return call(RegionResize_F32C1, RegionResize_F32C4);
  }
}

template <class T>
Status Resize(const TestImage<T>& src, const TestImage<T>& dst, Mapping mapping, int32_t interpolation) {
  return Resize(src, Whole(src.size()), dst, Whole(dst.size()), mapping, interpolation);
}

template <class T>
void Fill(const TestImage<T>& image, T value) {
  image.fill([=](int, int, int) { return value; });
}

// --- plans and checks

RegionResizePlan Plan(ImageSize size, ImageRect from, ImageRect to, Mapping m, int32_t interpolation) {
  RegionResizePlan plan{};
  // EXPECT rather than ASSERT, since ASSERT returns without a value and this function has a
  // result. The address of m fills the image and work pointers: a plan needs them to be non-null,
  // but there are no pixels here.
  EXPECT_EQ(
      PrepareRegionResize(&m, size, &from, &m, &to, m.xFactor, m.yFactor, m.xShift, m.yShift, interpolation, &m, &plan),
      Status::Ok);
  return plan;
}

TEST(RegionResize, WritesCoveredCentresOrWholePixels) {
  // In the first row the x edges are 10 * 2 + 0.25 = 20.25 and 50 * 2 + 0.25 = 100.25. The centres
  // 20.5 to 99.5 lie between them, which gives 80 columns from 20; with an edge mode only the
  // whole pixels 21 to 99 remain, which gives 79. The rows with 5e-11 and 2e-10 lie on either side
  // of the tolerance for an edge that just misses a centre. The rows with INT32_MAX would overflow
  // if a rectangle's end were added up in 32 bits.
  const struct {
    ImageRect from;
    Mapping mapping;
    int32_t interpolation;
    std::array<int32_t, 4> written;
    ImageRect to = {0, 0, 200, 200};
  } cases[] = {
      {{10, 5, 40, 30}, {2, 1.5, 0.25, -0.5}, int(Linear), {20, 7, 80, 45}},
      {{10, 5, 40, 30}, {2, 1.5, 0.25, -0.5}, InterpolationCode(Linear, BlendIntoDestination), {21, 7, 79, 45}},
      {{1, 1, 2, 2}, {1, 1, 1.5 + 5e-11, 1.5 - 5e-11}, int(Nearest), {2, 2, 3, 3}},
      {{1, 1, 2, 2}, {1, 1, 1.5 + 2e-10, 1.5 - 2e-10}, int(Nearest), {3, 2, 2, 2}},
      {{5, 0, 10, 10}, {2, 1, 5e-11, -5e-11}, InterpolationCode(Linear, BlendOverZero), {10, 0, 20, 10}},
      {{90, 70, INT32_MAX, 40}, {2, 1}, int(Linear), {180, 70, 20, 10}},
      {{0, 0, 100, 80}, {1, 1, -10.3}, int(Linear), {3, 2, 50, 50}, {3, 2, 50, 50}},
      {{0, 0, 100, 80}, {0.5, 0.25}, InterpolationCode(AreaAverage, BlendOverZero), {0, 0, 50, 20}},
      {{0, 0, 100, 80}, {1e300, 1}, int(Linear), {INT32_MAX - 5, 0, 5, 9}, {INT32_MAX - 5, 0, 100, 9}},
  };
  // The reference matters: the index in the failure message is the distance of c from the start of
  // the table, which a copy would not have.
  for (const auto& c : cases) {
    const RegionResizePlan plan = Plan({100, 80}, c.from, c.to, c.mapping, c.interpolation);
    EXPECT_EQ((std::array{plan.x0, plan.y0, plan.width, plan.height}), c.written) << "case " << &c - cases;
  }
}

TEST(RegionResize, SuitsTheKindToTheWholeSource) {
  // The shorter side decides: 5 or 4 pixels turn Lanczos3 into CubicLagrange, and 3 turn it into
  // Linear.
  const struct {
    ImageSize size;
    InterpolationKind wanted, used;
  } cases[] = {{{6, 6}, Lanczos3, Lanczos3}, {{5, 99}, Lanczos3, CubicLagrange}, {{99, 4}, Lanczos3, CubicLagrange},
               {{3, 99}, Lanczos3, Linear},  {{4, 4}, CubicB05C03, CubicB05C03}, {{99, 3}, CubicB05C03, Linear},
               {{1, 1}, Linear, Linear}};
  for (const auto& c : cases) {
    // The source rectangle is a single pixel throughout, so a kind chosen by the rectangle instead
    // of the image would fail even the 6 by 6 case.
    EXPECT_EQ(Plan(c.size, {0, 0, 1, 1}, {0, 0, 9, 9}, {}, InterpolationCode(c.wanted, BlendOverZero)).kind, c.used)
        << &c - cases;
  }
}

TEST(RegionResize, PositionsAreExactToTheLastBit) {
  const RegionResizePlan thirds = Plan({9, 9}, {0, 0, 9, 9}, {0, 0, 9, 9}, {3, 3, 5, 5}, int(Linear));
  EXPECT_EQ(thirds.xSourceShift, -5.0 / 3);  // not -5 times a third
  EXPECT_EQ(thirds.ySourceShift, -5.0 / 3);

  // With factor 1 the position is column + 0.5 - shift - 0.5. In the first row, 0.5 + 2^-60 would
  // round to 0.5 and lose the weight if the shift came between the halves. In the second, the
  // fraction 0.5 - 1e-9 must stay a double until it is scaled, or it would give 8192. In the last,
  // doubles near 2^24 are about 3.7e-9 apart, so a tolerance of 1e-10 applied before the shift
  // would vanish.
  const struct {
    InterpolationKind kind;
    ResizeSampleType type;
    int32_t column;
    double shift;
    float weight;                                                       // of source column 1; the first tap is column 0
  } cases[] = {{Linear, ResizeSampleType::F32, 0, -0x1p-60, 0x1p-60f},  // the shift comes after both halves
               {Linear, ResizeSampleType::U8, 0, -0.5 + 1e-9, 8191},    // this fraction is 0.5 as a float
               {Linear, ResizeSampleType::U8, 0, -0.5 + 1e-12, 8192},   // a rounding error is forgiven
               {Nearest, ResizeSampleType::U8, 1 << 24, 0x1p24 - 0.5, 0}};  // the tolerance comes after the shift
  for (const auto& c : cases) {
    const RegionResizePlan region = Plan({9, 9}, {0, 0, 9, 9}, {c.column, 0, 1, 1}, {1, 1, c.shift}, int(c.kind));
    Scratch scratch;
    ResizePlan plan;
    ASSERT_EQ(PlanTaps(region, {9, 9}, {c.type, PixelType::C1}, scratch, &plan), Status::Ok);
    EXPECT_EQ(plan.columns.firstTap[0], 0) << "case " << &c - cases;
    // Nearest compares 0 with 0 here; its check is the first tap above.
    EXPECT_EQ(c.kind == Linear ? plan.columns.weights[0] : 0, c.weight) << "case " << &c - cases;
  }
}

TEST(RegionResize, ChecksInOrderBeforeItWrites) {
  const TestImage<uint8_t> src({10, 8}, 4), dst({9, 9}, 4), old(dst);
  FillRandom(src);
  constexpr ImageRect kGood{0, 0, 9, 8}, kOutside{10, 0, 1, 1};
  constexpr int32_t kBoth = InterpolationCode(Linear, BlendOverZero) | InterpolationCode(Linear, BlendIntoDestination);
  // The order of the checks shows because the earlier rows carry later errors too: the first has a
  // negative rectangle, a zero factor and the bad code 3, and must report BadSize. Further down, 2
  // * 1e308 overflows to infinity and has to end as EmptyDestination, and the edges 0.25 and 1.75
  // enclose no whole pixel, which is empty as well once an edge mode is set.
  const struct {
    Status status;
    ImageRect from, to;
    Mapping mapping;
    int32_t interpolation;
  } cases[] = {
      {Status::BadSize, {-1, 0, 2, 2}, kGood, {0}, 3},
      {Status::BadSize, {0, 0, 2, 0}, kGood, {0}, 3},
      {Status::BadSize, kOutside, {0, -1, 2, 2}, {0}, 3},
      {Status::BadSize, kOutside, {0, 0, 0, 2}, {0}, 3},
      {Status::BadScaleFactor, kOutside, kGood, {0}, 3},
      {Status::BadScaleFactor, kOutside, kGood, {1, -1}, 3},
      {Status::BadScaleFactor, kOutside, kGood, {kNaN}, 3},
      {Status::BadScaleFactor, kOutside, kGood, {1, kInfinity}, 3},
      {Status::BadScaleFactor, kOutside, kGood, {1, 1, -kInfinity}, 3},
      {Status::BadScaleFactor, kOutside, kGood, {1, 1, 0, kNaN}, 3},
      {Status::BadInterpolation, kOutside, kGood, {}, 0},
      {Status::BadInterpolation, kOutside, kGood, {}, 3},
      {Status::BadInterpolation, kOutside, kGood, {}, 9},
      {Status::BadInterpolation, kOutside, kGood, {}, kBoth},
      {Status::BadScaleFactor, kOutside, kGood, {1, 0.5}, int(AreaAverage)},
      {Status::BadScaleFactor, kOutside, kGood, {0.5, 1}, int(AreaAverage)},
      {Status::RectOutsideSource, kOutside, kGood, {}, int(Linear)},
      {Status::RectOutsideSource, {0, 8, 1, 1}, kGood, {}, int(Linear)},
      {Status::EmptyDestination, kGood, kGood, {1, 1, 0x1p32}, int(Linear)},
      {Status::EmptyDestination, kGood, kGood, {1, 1, 0, -0x1p32}, int(Linear)},
      {Status::EmptyDestination, {2, 0, 1, 1}, kGood, {1e308}, int(Linear)},
      {Status::EmptyDestination, {0, 0, 1, 1}, kGood, {1.5, 1, 0.25}, InterpolationCode(Linear, BlendOverZero)},
      {Status::BadSize, kGood, {0, 0, INT32_MAX, 9}, {}, int(Linear)},
  };
  for (const auto& c : cases) {
    EXPECT_EQ(Resize(src, c.from, dst, c.to, c.mapping, c.interpolation), c.status) << "case " << &c - cases;
  }
  char work;
  // Each of the first five rounds nulls one pointer while the source height is 0, so NullPointer
  // must win over BadSize. The sixth nulls none and shows that the height is indeed refused.
  for (int null = 0; null < 6; ++null) {
    const auto unless = [=](int i, auto* pointer) { return i == null ? nullptr : pointer; };
    EXPECT_EQ(RegionResize_U8C4(unless(0, src.data()), {10, 0}, src.step(), unless(1, &kGood), unless(2, dst.data()),
                                dst.step(), unless(3, &kGood), 1, 1, 0, 0, int(Linear), unless(4, &work)),
              null < 5 ? Status::NullPointer : Status::BadSize);
  }
  // No refused call may have touched a destination pixel.
  ExpectSameImage(old, dst);
}

TEST(RegionResize, CountsItsWorkBuffer) {
  constexpr ImageRect kFrom{0, 0, 100, 10}, kTo{7, 9, 100, 50};
  // The rows with 2 channels fix the order: an empty rectangle is reported before the channel
  // count, and the channel count before the bad code 3.
  const struct {
    int32_t channels, interpolation, bytesOrError;
    ImageRect to = {7, 9, 100, 50};
  } cases[] = {
      {4, int(Nearest), 720},
      {4, int(Linear), 6608},
      {1, int(Linear), 2768},
      {4, int(CubicBSpline), 15056},
      {4, InterpolationCode(Lanczos3, BlendIntoDestination), 18768},
      {1, int(AreaAverage), 912},
      {2, 3, int(Status::BadChannelCount)},
      {3, 3, int(Status::BadInterpolation)},
      {2, int(AreaAverage), int(Status::BadSize), {0, 0, 0, 1}},
      {4, int(Lanczos3), int(Status::BadSize), {0, 0, 1 << 24, 1}},
  };
  for (const auto& c : cases) {
    int32_t bytes = 0;
    const Status status = RegionResizeBufferSize(&kFrom, &c.to, c.channels, c.interpolation, &bytes);
    // The sum fits both outcomes as long as Ok is zero and a refused call leaves bytes at 0.
    EXPECT_EQ(bytes + int(status), c.bytesOrError) << "case " << &c - cases;
  }
  int32_t bytes;
  EXPECT_EQ(RegionResizeBufferSize(nullptr, &kTo, 2, 3, &bytes), Status::NullPointer);
  EXPECT_EQ(RegionResizeBufferSize(&kFrom, nullptr, 2, 3, &bytes), Status::NullPointer);
  EXPECT_EQ(RegionResizeBufferSize(&kFrom, &kTo, 2, 3, nullptr), Status::NullPointer);
}

// --- what a resize means

TEST(RegionResize, ARampGivesThePositions) {
  const Mapping m{1.7, 0.6, -2.3, 4.1};
  const TestImage<float> src({30, 40}, 4), dst({50, 30}, 4), expected(dst);
  // Even samples hold their own column and odd ones their row, so a resized sample reads out the
  // source position it was taken from.
  src.fill([](int x, int y, int s) { return float(s % 2 == 0 ? x : y); });
  const ImageRect to{5, 8, 35, 17};
  for (int y = to.y; y < to.y + to.height; ++y) {
    for (int x = to.x; x < to.x + to.width; ++x) {
      // The inverse mapping of the pixel centre; the half taken off below turns it into a source
      // index. Column 5 gives (5.5 + 2.3) / 1.7 - 0.5, about 4.09. The rectangle keeps the
      // positions far enough inside the source that its borders do not bend the ramp.
      const double position[2] = {(x + 0.5 - m.xShift) / m.xFactor, (y + 0.5 - m.yShift) / m.yFactor};
      for (int s = 0; s < 4; ++s) expected.set(x, y, s, float(position[s % 2] - 0.5));
    }
  }
  // Nearest may be off by half a pixel, hence its wide tolerance. The comparison spans the whole
  // image, so pixels outside the rectangle must also stay as they were.
  for (const auto& [kind, tolerance] :
       {std::pair{Nearest, 0.5001}, {Linear, 1e-5}, {CubicBSpline, 2e-5}, {Lanczos3, 0.03}}) {
    ASSERT_EQ(Resize(src, Whole(src.size()), dst, to, m, int(kind)), Status::Ok);
    ExpectSameImage(expected, dst, tolerance);
  }
}

template <class T>
void TestTiles(int channels) {
  // The mapping refers to the whole destination image, not to a tile's corner, so the same one
  // serves each tile.
  const Mapping m{2.3, 0.8, 0.6, -0.3};
  const TestImage<T> src({19, 27}, channels), upwards(src.size(), channels, {.padding = 3, .upwards = true});
  FillRandom(src);
  FillRandom(upwards);
  for (const InterpolationKind kind : kKinds) {
    SCOPED_TRACE(testing::Message() << "kind " << int(kind) << ", " << channels << " channels");
    const TestImage<T> expected({45, 21}, channels);
    ASSERT_EQ(Resize(src, expected, m, int(kind)), Status::Ok);
    ForEachLevel([&] {
      const TestImage<T> dst(expected.size(), channels);
      for (int y = 0; y < 21; y += 7) {
        for (int x = 0; x < 45; x += 3) {
          // A failed ASSERT leaves only the lambda, so the comparison for the next level still
          // runs.
          ASSERT_EQ(Resize(upwards, Whole(src.size()), dst, {x, y, 3, 7}, m, int(kind)), Status::Ok);
        }
      }
      ExpectSameImage(expected, dst);
    });
  }
}

TEST(RegionResize, TilesOfABottomUpSourceGiveTheSameBytes) {
  for (const int channels : {1, 4}) {
    TestTiles<uint8_t>(channels);
    TestTiles<float>(channels);
  }
}

TEST(RegionResize, NearestTakesTheFirstOfTwoAndStaysInside) {
  const TestImage<uint8_t> src({100, 1}, 1), dst({51, 1}, 1);
  src.fill([](int x, int, int) { return x; });
  ASSERT_EQ(Resize(src, dst, {0.5, 1}, int(Nearest)), Status::Ok);
  // The centre of column x falls on 2x + 1, the border between source pixels 2x and 2x + 1, and
  // the first is taken.
  for (int x = 0; x < 50; ++x) EXPECT_EQ(dst.get(x, 0), 2 * x);
  // The source now ends at 50.49999999995, just short of the centre 50.5, which the tolerance
  // still accepts. Its position is slightly above 100, so it has to be held at the last pixel, 99.
  ASSERT_EQ(Resize(src, dst, {0.5, 1, 0.49999999995}, int(Nearest)), Status::Ok);
  EXPECT_EQ(dst.get(50, 0), 99);
}

// The tolerance of the rectangle is many source pixels then; the smallest factor has no inverse.
TEST(RegionResize, TinyFactorsStayInside) {
  for (const bool guardBefore : {false, true}) {
    const TestImage<uint8_t> src({8, 8}, 1, {.guardBefore = guardBefore});
    Fill<uint8_t>(src, 200);
    for (const InterpolationKind kind : kKinds) {
      for (const double factor : {1e-12, 1e-30, 5e-324}) {
        // With factor 1e-12, a centre 5e-11 from the shift lies 50 source pixels away, on either
        // side of an image only 8 wide. With shift 0.5 the distance is zero, and zero times an
        // infinite inverse would be NaN.
        for (const double shift : {0.5 - 5e-11, 0.5, 0.5 + 5e-11}) {
          const TestImage<uint8_t> dst({1, 1}, 1);
          ASSERT_EQ(Resize(src, dst, {factor, factor, shift, shift}, int(kind)), Status::Ok);
          EXPECT_EQ(dst.get(0, 0), 200) << int(kind) << ", " << factor << ", " << shift;
        }
      }
    }
  }
}

TEST(RegionResize, ReachesBeyondTwoGigabytes) {
  // The rows read and written at the end start near 3992 * 2^20 bytes, beyond what a signed 32-bit
  // offset can hold.
  constexpr int64_t kStep = 1 << 20, kRows = 4000;
  void* memory =
      mmap(nullptr, kStep * kRows, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  ASSERT_NE(memory, MAP_FAILED);
  // Both images share the mapping: source rows use bytes 0 to 7 of each step and destination rows
  // 64 to 72, so they never overlap.
  const Rows<uint8_t> src{static_cast<uint8_t*>(memory), kStep}, dst{src.first + 64, kStep};
  // Eight rows above the source rectangle are filled too, so that taps reaching over its top would
  // also find 200.
  for (int y = kRows - 16; y < kRows; ++y) std::fill_n(src[y], 8, 200);
  const ImageRect from{0, kRows - 8, 8, 8}, to{0, 0, 9, kRows};
  std::vector<char> work(1 << 20);
  for (const InterpolationKind kind : kKinds) {
    for (int y = kRows - 8; y < kRows; ++y) std::fill_n(dst[y], 9, 0);
    ASSERT_EQ(RegionResize_U8C1(src.first, {8, kRows}, kStep, &from, dst.first, kStep, &to, 1, 1, 0.5, 0,
                                InterpolationCode(kind, BlendOverZero), work.data()),
              Status::Ok);
    for (int y = kRows - 8; y < kRows; ++y) {
      // The source covers 0.5 to 8.5, so columns 0 and 8 get half of 200 and the seven between are
      // whole.
      EXPECT_EQ(std::vector(dst[y], dst[y] + 9), (std::vector<uint8_t>{100, 200, 200, 200, 200, 200, 200, 200, 100}));
    }
  }
  munmap(memory, kStep * kRows);
}

// --- the ring

double Overlap(int pixel, double low, double high) {
  // Length of the part of [pixel, pixel + 1] between low and high, or 0 when they are apart: pixel
  // 1 with low 1.3 and a distant high gives 0.7.
  return std::max(std::min(pixel + 1.0, high) - std::max<double>(pixel, low), 0.0);
}

template <class T>
void TestRing(int channels, Mapping m, ImageRect to) {
  // The resize without an edge mode supplies the inside values, and old supplies what lies beneath
  // the ring.
  const TestImage<T> src({8, 4}, channels), old({24, 12}, channels, {.padding = 1, .upwards = true}), sharp(old);
  FillRandom(src, 1);
  FillRandom(old, 2);
  ASSERT_EQ(Resize(src, Whole(src.size()), sharp, to, m, int(Linear)), Status::Ok);
  const double left = std::max<double>(m.xShift, to.x),
               right = std::min<double>(8 * m.xFactor + m.xShift, to.x + to.width);
  const double top = std::max<double>(m.yShift, to.y),
               bottom = std::min<double>(4 * m.yFactor + m.yShift, to.y + to.height);
  for (const RegionResizeEdgeMode mode : {BlendOverZero, BlendIntoDestination}) {
    const TestImage<T> expected(old);
    expected.fill([&](int x, int y, int s) {
      const float coverage = float(Overlap(x, left, right) * Overlap(y, top, bottom));
      if (coverage == 0) return old.get(x, y, s);
      // A ring pixel borrows the nearest whole pixel. With x edges 1.3 and 20.26 the whole columns
      // are 2 to 19, so column 1 takes column 2 at coverage 0.7. The clamp needs at least one
      // whole pixel each way, which new mappings must keep to.
      const T inside = sharp.get(std::clamp<int>(x, std::ceil(left), std::floor(right) - 1),
                                 std::clamp<int>(y, std::ceil(top), std::floor(bottom) - 1), s);
      if (coverage == 1) return inside;
      const float under = mode == BlendOverZero ? 0 : old.get(x, y, s), value = (inside - under) * coverage + under;
      // Bytes round halves up, with a little slack for a float that falls just short of a half.
      return T(sizeof(T) == 1 ? std::floor(value + 0.5000001) : value);
    });
    ForEachLevel([&] {
      const TestImage<T> dst(old);
      ASSERT_EQ(Resize(src, Whole(src.size()), dst, to, m, InterpolationCode(Linear, mode)), Status::Ok);
      ExpectSameImage(expected, dst);
    });
  }
}

TEST(RegionResize, TheRingGetsItsCoverageOfTheNearestPixel) {
  const std::pair<Mapping, ImageRect> cases[] = {
      {{10.25 / 8, 5.75 / 4, 10.25, 3}, {0, 0, 24, 12}},  // no top
      {{2.37, 2.1, 1.3, 0.9}, {0, 0, 24, 12}},
      {{2.37, 2.1, 1.3, 0.9}, {2, 0, 22, 9}},   // cut off on the left and at the bottom
      {{0.25, 0.5, 4.5, 6.7}, {0, 0, 24, 12}},  // around one pixel
  };
  for (const auto& [mapping, to] : cases) {
    for (const int channels : {1, 4}) {
      SCOPED_TRACE(testing::Message() << "factor " << mapping.xFactor << ", " << channels << " channels");
      TestRing<uint8_t>(channels, mapping, to);
      TestRing<float>(channels, mapping, to);
    }
  }
}

TEST(RegionResize, OnesOverZeroAddUpToTheArea) {
  const TestImage<float> src({7, 9}, 1), dst({30, 20}, 1);
  Fill(src, 1.0f);
  Fill(dst, 0.0f);
  // The mapped source ends near 24.69 and 15.14, inside the destination, so no area is cut off and
  // the coverages must sum to all of it.
  ASSERT_EQ(Resize(src, dst, {3.14, 1.618, 2.71, 0.577}, InterpolationCode(Lanczos3, BlendOverZero)), Status::Ok);
  double sum = 0;
  for (int i = 0; i < 30 * 20; ++i) sum += dst.get(i % 30, i / 30);
  EXPECT_NEAR(sum, 7 * 3.14 * 9 * 1.618, 1e-3);
}

TEST(RegionResize, OverZeroIgnoresWhatTheRingHeld) {
  const TestImage<float> src({1, 1}, 1), dst({3, 1}, 1);
  Fill(src, 1.0f);
  // NaN times zero is still NaN, so the old value must stay out of the blend altogether.
  Fill<float>(dst, kNaN);
  ASSERT_EQ(Resize(src, dst, {2, 1, 0.25}, InterpolationCode(Nearest, BlendOverZero)), Status::Ok);
  EXPECT_EQ(dst.get(0, 0), 0.75f);
  EXPECT_EQ(dst.get(2, 0), 0.25f);
}

TEST(RegionResize, RoundingErrorsMakeNoRing) {
  // 77 means untouched, while 0 means a ring pixel was written but rounded down: an overlap of
  // 2e-15 is dropped, one of 5e-11 is not. In the last three rows column 7 is covered by about a
  // half; 0.5 - 2^-24 still rounds to 1, and 0.5 - 2^-23 falls to 0.
  const struct {
    double factor, shift;
    int column, expected;
  } cases[] = {{29.0 / 7, 0, 29, 77}, {1, 10 - 2e-15, 9, 77},   {1, 9.99999999995, 9, 0}, {1, 10.00000000005, 9, 77},
               {1, 0.5, 7, 1},        {1, 0.5 - 0x1p-24, 7, 1}, {1, 0.5 - 0x1p-23, 7, 0}};
  const TestImage<uint8_t> src({7, 1}, 1), dst({31, 1}, 1);
  Fill<uint8_t>(src, 1);
  for (const auto& c : cases) {
    Fill<uint8_t>(dst, 77);
    ASSERT_EQ(Resize(src, dst, {c.factor, 1, c.shift}, InterpolationCode(Nearest, BlendOverZero)), Status::Ok);
    EXPECT_EQ(dst.get(c.column, 0), c.expected) << "case " << &c - cases;
  }
}

// Less 1e-10, this edge is 1024 again, although it lies more than 1e-10 behind it.
TEST(RegionResize, TheRingStaysInTheDestinationRectangle) {
  const TestImage<uint8_t> src({4, 1}, 1), dst({1030, 1}, 1);
  Fill<uint8_t>(src, 1);
  Fill<uint8_t>(dst, 77);
  ASSERT_EQ(Resize(src, Whole(src.size()), dst, {1024, 0, 6, 1}, {1, 1, 1024 + 1e-10},
                   InterpolationCode(Nearest, BlendOverZero)),
            Status::Ok);
  // Column 1023 lies just before the rectangle and must not become part of a ring, while 1024
  // counts as fully covered.
  EXPECT_EQ(dst.get(1023, 0), 77);
  EXPECT_EQ(dst.get(1024, 0), 1);
}

}  // namespace
}  // namespace vorlinde::test
