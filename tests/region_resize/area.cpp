/*
 * Checks area averages from RegionResizeCore against two models that work pixel by pixel. A Job
 * holds the geometry, its Plan() says which destination pixels are written, and Average() runs it
 * in a guarded buffer while a RefusingHeap is alive. ForRandomJobs makes jobs and images and hands
 * them to ExpectIntegral, which integrates over the source and compares with a tolerance, or
 * through TestBits to AddedInOrder, which repeats the additions in their order and compares
 * without one. Both models fill their image through Expected(), which keeps whatever a job must
 * leave alone. The remaining tests use ramps, flat images, narrow rectangles, planes and small
 * images whose results can be worked out by hand.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <limits>
#include <random>
#include <vector>

#include "region_resize/core.h"
#include "tests/support/heap.h"
#include "tests/support/image.h"
#include "tests/support/interference.h"
#include "tests/support/numbers.h"
#include "tests/support/resize.h"

namespace vorlinde::test {
namespace {

constexpr auto kArea = InterpolationCode(InterpolationKind::AreaAverage);
constexpr PixelType kPixelTypes[] = {PixelType::C1, PixelType::C3, PixelType::C4, PixelType::C4x};

struct Job {
  ImageSize srcSize;
  double xFactor, yFactor;
  double xShift = 0, yShift = 0;
  // This default reads srcSize, so srcSize has to stay declared before it. The default dstRect may
  // be larger than the scaled source, because the plan cuts it: 300 columns at a factor of 1 / 3
  // end at column 100.
  ImageRect srcRect = {0, 0, srcSize.width, srcSize.height};
  ImageRect dstRect = {0, 0, 1000, 1000};

  RegionResizePlan Plan() const {
    RegionResizePlan plan{};
    PrepareRegionResize(this, srcSize, &srcRect, this, &dstRect, xFactor, yFactor, xShift, yShift, kArea, this, &plan);
    return plan;
  }
  // Ends with the last pixel that is written.
  ImageSize DstSize() const { return {Plan().x0 + Plan().width, Plan().y0 + Plan().height}; }
};

std::ostream& operator<<(std::ostream& out, const Job& job) {
  return out << job.srcSize.width << " x " << job.srcSize.height << ", factors " << job.xFactor << " and "
             << job.yFactor << ", shifts " << job.xShift << " and " << job.yShift << ", columns " << job.srcRect.x
             << " + " << job.srcRect.width << " to " << job.dstRect.x << " on";
}

// Runs a job without a heap, in a buffer of the counted size that has an odd address and ends near an unreadable page.
template <class T>
void Average(const Job& job, const void* src, int32_t srcStep, void* dst, int32_t dstStep, PixelType type,
             bool planar = false) {
  int32_t bytes = 0;
  ASSERT_EQ(RegionResizeBufferSize(&job.srcRect, &job.dstRect, ChannelsOf(type), kArea, &bytes), Status::Ok);
  // Zero to three extra bytes, depending on the source width, move the start of the buffer
  // relative to the guarded page, so jobs of different widths meet different alignments.
  const int spare = job.srcSize.width % 4;
  const GuardedMemory work(bytes + spare, false);
  FillWithSignallingNaNs(work.data(), bytes);
  // Created after the work buffer, so that the requests counted below come from the plan and the
  // resize and not from this function's own memory.
  const RefusingHeap heap;
  ASSERT_EQ(RegionResizeCore(src, job.srcSize, srcStep, dst, dstStep, job.Plan(), work.data(), bytes, SamplesOf(type),
                             static_cast<ResizeLayout>(ChannelsOf(type)), kSampleType<T>, planar),
            Status::Ok);
  EXPECT_EQ(heap.requests(), 0);
  for (int i = 0; i < spare; ++i) EXPECT_EQ(work.data()[bytes + i], 0);
}

template <class T>
TestImage<T> Averaged(const Job& job, const TestImage<T>& src, PixelType type = PixelType::C1) {
  TestImage<T> dst(job.DstSize(), src.samples(), src.layout());
  Average<T>(job, src.data(), src.step(), dst.data(), dst.step(), type);
  return dst;
}

// Calls test(job, source, type) for random images of all pixel types, and for jobs with whole and other ratios, with
// shifts that make areas reach over the edges, and with rectangles that make the buffer small.
template <class T, class Test>
void ForRandomJobs(int count, const std::vector<double>& ratios, Test test) {
  // The count is also the seed. A repeated call with the same ratios makes the same jobs, and
  // callers that want other jobs for another sample type pass another count, such as 121 instead
  // of 120.
  std::mt19937 random(count);
  const auto below = [&](double limit) { return int(random() % int(limit)); };
  for (int i = 0; i < count && !testing::Test::HasFailure(); ++i) {
    const double xRatio = ratios[below(ratios.size())], yRatio = below(3) ? ratios[below(ratios.size())] : xRatio;
    // Room for up to about 40 areas across and 4 down, capped to keep the models fast. At the
    // largest ratios the caps leave a source much smaller than one area, so most of that area is
    // repeated edge.
    const ImageSize size{1 + below(std::min(xRatio * 40, 700.0)), 1 + below(std::min(yRatio * 4, 60.0))};
    Job job{size, 1 / xRatio, 1 / yRatio};
    const int shifts = below(3);  // none, whole source pixels, any
    // Shifts count in destination pixels. A whole number of source pixels is therefore divided by
    // the ratio: 3 source pixels at a ratio of 2 are a shift of 1.5. Otherwise the shift is a
    // multiple of 0.001 below 2.
    const auto shift = [&](double ratio) { return shifts == 1 ? below(ratio * 2) / ratio : below(2000) / 1000.0; };
    if (shifts > 0) job.xShift = shift(xRatio), job.yShift = shift(yRatio);
    if (below(4) == 0) job.srcRect = {below(size.width), below(size.height), 1 + below(20), size.height};
    if (below(4) == 0) job.dstRect = {below(3), below(2), 1 + below(40), 3};
    if (job.Plan().width == 0) continue;
    for (const PixelType type : kPixelTypes) {
      SCOPED_TRACE(testing::Message() << job << ", pixel type " << int(type) << ", sample type "
                                      << int(kSampleType<T>));
      const Layout layout{i % 4, i % 3 == 0, i % 2 == 0, SamplesOf(type) - ChannelsOf(type)};
      const TestImage<T> src(size, SamplesOf(type), layout);
      FillRandom(src, i);
      test(job, src, type);
    }
  }
}

// What a job leaves in a new destination; mean(x, y, channel) counts from the first pixel that is written.
template <class T, class Mean>
TestImage<T> Expected(const Job& job, const TestImage<T>& src, PixelType type, Mean mean) {
  const RegionResizePlan plan = job.Plan();
  TestImage<T> image(job.DstSize(), src.samples(), src.layout());
  image.fill([&](int x, int y, int s) {
    // Pixels before the plan's rectangle and samples that are no channel, as in C4x, keep what the
    // new image holds, so a stray write there makes the comparison fail.
    if (x < plan.x0 || y < plan.y0 || s >= ChannelsOf(type)) return image.get(x, y, s);
    const double value = mean(x - plan.x0, y - plan.y0, s);
    return static_cast<T>(std::is_integral_v<T> ? std::trunc(value + std::copysign(0.5, value)) : value);
  });
  return image;
}

// The integral over the source with repeated edges.
template <class T>
void ExpectIntegral(const Job& job, const TestImage<T>& src, PixelType type) {
  // Length of source pixel i that lies under destination position `at`, where the first pixel
  // reaches endlessly to the left and the last one to the right. With 4 pixels, a factor of 0.5
  // and `at` = -0.5, the area runs from -1 to 1: pixel 0 gets 1 - (-1) = 2 and pixel 1 gets
  // nothing. A single pixel is both first and last and gets the whole area.
  const auto share = [](int i, int length, long double at, double factor) {
    const long double from = at / factor, to = (at + 1) / factor;
    return std::max(0.0L, (i == length - 1 ? to : std::min(to, i + 1.0L)) - (i == 0 ? from : std::max(from, i + 0.0L)));
  };
  const RegionResizePlan plan = job.Plan();
  const TestImage expected = Expected(job, src, type, [&](int x, int y, int s) {
    long double sum = 0;
    for (int u = 0; u < job.srcSize.width; ++u) {
      const long double width = share(u, job.srcSize.width, plan.x0 + x - job.xShift, job.xFactor);
      for (int v = 0; width > 0 && v < job.srcSize.height; ++v) {
        sum += width * share(v, job.srcSize.height, plan.y0 + y - job.yShift, job.yFactor) * src.get(u, v, s);
      }
    }
    return sum * job.xFactor * job.yFactor;
  });
  ExpectSameImage(expected, Averaged(job, src, type), std::is_integral_v<T> ? 1 : 1e-4);
}

template <class T>
void TestIntegrals() {
  ForRandomJobs<T>(150, {1.01, 1.5, 2, 3, 7.3, 16, 41, 260.5, 513, 5000.25, 1e5, 1e8}, ExpectIntegral<T>);
  // Areas so large that even bytes are added in doubles, inside the source and over its edges.
  const Job large[] = {{{11, 5}, 0.4, 1e-5, 0.4, 0.5}, {{70, 1}, 1 / 20.5, 1e-5, 0.4, 0.5}, {{1, 9}, 1e-5, 0.4, 0.5}};
  for (const Job& job : large) {
    for (const PixelType type : kPixelTypes) {
      SCOPED_TRACE(testing::Message() << job << ", pixel type " << int(type));
      const TestImage<T> src(job.srcSize, SamplesOf(type));
      FillRandom(src);
      ExpectIntegral(job, src, type);
    }
  }
}

TEST(RegionAreaAverage, IsTheMeanOfTheCoveredArea) {
  TestIntegrals<uint8_t>();
  TestIntegrals<uint16_t>();
  TestIntegrals<int16_t>();
  TestIntegrals<float>();
}

// An area along one axis: a head and a tail with their weights, and the whole positions between them.
struct Footprint {
  // Weights are in source pixels. The head belongs to position begin - 1 and the tail to position
  // end, so neighbours can share a position: from 0 on with a ratio of 2.5, the first area is {0,
  // 2, 0, 0.5} and the second {3, 5, 0.5, 0}, and both use position 2.
  int begin, end;
  double head, tail;
};

struct Axis {
  Axis(double start, double ratio) : ratio(ratio), first(int(std::floor(start + 1e-10))) {
    // The part of position `first` that the first area covers: a start of 0.25 gives 0.75, a whole
    // start gives 0. A start just below a whole number leaves a tiny lead, which is dropped by
    // moving on to that number: 2.99999999 becomes 3.
    lead = std::fmod(1 - start + first, 1);
    if (lead <= 1e-7) first = int(std::lround(start));
  }
  bool IsWhole() const { return lead <= 1e-7 && std::fmod(ratio, 1) <= 1e-7; }

  std::vector<Footprint> Footprints(int count, bool blocks) const {
    std::vector<Footprint> all;
    for (int i = 0, n = int(ratio); i < count; ++i) {
      if (blocks) {
        // Each block is placed from `first` and not from its neighbour, so the tiny excess of a
        // ratio like 4 + 5e-8 does not add up.
        all.push_back({first + i * n, first + (i + 1) * n, 0, 0});
      } else if (i == 0 && lead <= 1e-7) {
        all.push_back({first, first + n, 0, ratio - n});
      } else {
        // The head is what the previous area left of the shared position, so rounding errors pass
        // from area to area. After a tail of 0 the head is 1: the third area at a ratio of 2.5 is
        // {6, 7, 1, 0.5}. The 1e-7 saves a whole position from being lost to rounding, at the
        // price of a tail that can be slightly negative, which Add() skips.
        const double head = i == 0 ? lead : 1 - all.back().tail, whole = std::floor(ratio - head + 1e-7);
        const int begin = (i == 0 ? first : all.back().end) + 1;
        all.push_back({begin, begin + int(whole), head, ratio - head - whole});
      }
    }
    return all;
  }

  double ratio;
  int first;
  double lead;
};

// Adds value(i) over a footprint; the whole positions from `eightsFrom` on go in eights, as long as there are eight.
template <class Sum, class Value>
Sum Add(const Footprint& f, int eightsFrom, Value value) {
  Sum s[8] = {f.head > 1e-7 ? Sum(value(f.begin - 1) * f.head) : Sum{}};
  // Positions before and behind the full eights go to s[0] one after the other. For begin 1, end
  // 20 and eightsFrom 4, positions 1 to 3 go to s[0], and 4 to 19 are spread over eight sums that
  // are joined after 19. The order of that joining decides the float rounding, so it has to match
  // the code under test.
  const int eightsEnd = eightsFrom + std::max(f.end - eightsFrom, 0) / 8 * 8;
  for (int i = f.begin; i < f.end; ++i) {
    s[i >= eightsFrom && i < eightsEnd ? (i - eightsFrom) % 8 : 0] += value(i);
    if (i + 1 == eightsEnd && i >= eightsFrom) s[0] = ((s[0] + s[4]) + (s[2] + s[6])) + ((s[1] + s[5]) + (s[3] + s[7]));
  }
  return f.tail > 1e-7 ? s[0] + Sum(value(f.end) * f.tail) : s[0];
}

// Pixel by pixel, with every rounding.
template <class T>
TestImage<T> AddedInOrder(const Job& job, const TestImage<T>& src, PixelType type) {
  const RegionResizePlan plan = job.Plan();
  const ImageSize size = job.srcSize;
  const Axis xs(plan.x0 * plan.invXFactor + plan.xSourceShift, plan.invXFactor);
  const Axis ys(plan.y0 * plan.invYFactor + plan.ySourceShift, plan.invYFactor);
  const bool blocks = xs.IsWhole() && ys.IsWhole();
  const auto columns = xs.Footprints(plan.width, blocks), rows = ys.Footprints(plan.height, blocks);
  // True if blocks of 2, 4, 8 or 16 positions stay within the image. A single block that needs a
  // repeated edge makes it false for the whole job.
  const auto powerOfTwoInside = [&](const std::vector<Footprint>& all, int length) {
    const int n = all[0].end - all[0].begin;
    return blocks && n > 1 && 16 % n == 0 && all[0].begin >= 0 && all.back().end <= length;
  };
  const bool eights =
      type == PixelType::C1 && !(powerOfTwoInside(columns, size.width) && powerOfTwoInside(rows, size.height));
  return Expected(job, src, type, [&](int x, int y, int s) {
    const auto area = [&]<class Sum>(Sum) {
      // Eights start at a multiple of 4 positions from the first area's start, not at the area's
      // own start. With xs.first = 0 and begin = 3 they start at 4. Without eights the start is at
      // or behind the end, which leaves Add() no full eight.
      int eightsFrom = eights ? columns[x].begin : columns[x].end;
      while ((eightsFrom - xs.first) % 4 != 0) ++eightsFrom;
      // The rows of a column are added first, then the column sums. Swapping the two would change
      // the float rounding.
      return plan.areaScale * Add<Sum>(columns[x], eightsFrom, [&](int u) {
               return Add<Sum>(rows[y], rows[y].end, [&](int v) {
                 return Sum(src.get(std::clamp(u, 0, size.width - 1), std::clamp(v, 0, size.height - 1), s));
               });
             });
    };
    // Whole blocks have no heads or tails, so integer samples are added exactly and their order
    // does not matter.
    return blocks && std::is_integral_v<T> ? area(int64_t{}) : area(float{});
  });
}

template <class T>
void TestBits(int count, const std::vector<double>& ratios) {
  ForRandomJobs<T>(count, ratios, [](const Job& job, const TestImage<T>& src, PixelType type) {
    // Computed once and outside WithTraps, so that each level has to meet the same image and the
    // model's own arithmetic runs without traps.
    const TestImage expected = AddedInOrder(job, src, type);
    ForEachLevel([&] { WithTraps([&] { ExpectSameImage(expected, Averaged(job, src, type)); }); });
  });
}

TEST(RegionAreaAverage, AddsInOrder) {
  const std::vector<double> whole = {1 + 5e-8, 2, 2, 3, 4, 4 + 5e-8, 6, 8, 9, 11, 16, 17, 32, 90};
  // Ratios just below a whole number are not whole for Axis. From 0 on, 3 - 9e-8 gives the second
  // area a head of 9e-8, which is skipped, and the third one a head of 1.8e-7, which is added.
  const std::vector<double> any = {1.001, 1.25, 1.5, 5 / 3.0, 2,  2.5,  3 - 9e-8, 3,     7.5,  8 - 2e-8,
                                   8,     9.25, 12,  13.7,    16, 18.5, 21,       26.75, 100.3};
  for (const auto& ratios : {whole, any, {2, 4, 8, 16}, {1.5, 2.5, 3, 3.0004, 5 / 3.0, 9 / 7.0}}) {
    TestBits<uint8_t>(120, ratios);
    TestBits<uint16_t>(40, ratios);
    TestBits<int16_t>(41, ratios);
    TestBits<float>(121, ratios);
  }
}

TEST(RegionAreaAverage, HasFloatSumsUpToTheirLimit) {
  const auto test = []<class T>(T, const Job& job) {
    const TestImage<T> src(job.srcSize, 4);
    FillRandom(src);
    ExpectSameImage(AddedInOrder(job, src, PixelType::C4), Averaged(job, src, PixelType::C4));
  };
  test(uint16_t{}, {{5000, 200}, 1 / 245.5, 1 / 2.5});
  test(float{}, {{8171, 5}, 1 / 4085.5, 1 / 2.5});
}

// One channel has partial sums here too, unless only the rows are shared.
TEST(RegionAreaAverage, AgreesWithWholeImages) {
  const TestImage<float> src({207, 30}, 1), three(src.size(), 3);
  FillRandom(src);
  three.fill([&](int x, int y, int) { return src.get(x, y); });
  const ImageRect all{0, 0, 207, 30};
  for (const double xRatio : {1 / double{1.0f / 3}, 9.0, 11.5, 23.0, 25.875}) {
    for (const double yRatio : {2.5, 3.0}) {
      const Job job{src.size(), 1 / xRatio, 1 / yRatio};
      SCOPED_TRACE(job);
      const TestImage<float> whole(job.DstSize(), 1), region = Averaged(job, src);
      ResizeRequest request = Request(src, all, whole, InterpolationKind::AreaAverage);
      request.xFactor = job.xFactor;
      request.yFactor = job.yFactor;
      ASSERT_EQ(ResizeFront(request), Status::Ok);
      // Here the columns are whole and only the rows are shared, so the whole-image result has no
      // partial sums. Three equal channels give the region code that plain order too, since it
      // adds in eights for C1 alone.
      if (std::fmod(xRatio, 1) == 0 && yRatio == 2.5) {
        const TestImage oneByOne = Averaged(job, three, PixelType::C3);
        region.fill([&](int x, int y, int) { return oneByOne.get(x, y); });
      }
      ExpectSameImage(region, whole);
    }
  }
}

// Next to 2^24, ones are lost unless they meet each other first.
TEST(RegionAreaAverage, AddsPowersOfTwoFromLeftToRight) {
  for (const int width : {8, 40}) {
    const TestImage<float> src({width, 8}, 1);
    src.fill([](int x, int y, int) { return y > 0 ? 0 : x % 8 == 0 ? 0x1p24f : 1; });
    // Blocks of 8 x 8 inside the image are added in plain order. 2^24 + 1 rounds back to 2^24 in a
    // float, so all seven ones are lost and 2^24 / 64 = 2^18 remains.
    EXPECT_EQ(Averaged({src.size(), 0.125, 0.125}, src).get(0, 0), 0x1p18f);
    // Seven rows are no power of two, so the columns go in eights: 2^24 + 1 stays 2^24, then 2 is
    // added for columns 2 and 6, then 4 for the odd columns, which makes 2^24 + 6.
    EXPECT_EQ(Averaged({src.size(), 0.125, 1 / 7.0}, src).get(0, 0), float((0x1p24 + 6) * (0.125 * (1 / 7.0))));
    // The second row of areas reaches below the image.
    EXPECT_EQ(Averaged({src.size(), 0.125, 0.125, 0, 0.5}, src).get(0, 0), (5 * 0x1p24f + 32) / 64);
  }
}

TEST(RegionAreaAverage, RoundsHalvesAwayFromZero) {
  const int16_t pairs[][3] = {{12, 13, 13}, {-12, -13, -13}, {0, -1, -1}, {1, -1, 0}, {-32768, -32767, -32768}};
  const TestImage<int16_t> src({10, 2}, 1);
  src.fill([&](int x, int, int) { return pairs[x / 2][x % 2]; });
  const TestImage dst = Averaged({src.size(), 0.5, 0.5}, src);
  for (int x = 0; x < 5; ++x) EXPECT_EQ(dst.get(x, 0), pairs[x][2]);
}

// Wherever the rectangle starts, and however factor and shift were rounded.
TEST(RegionAreaAverage, FindsTheCentresOfARamp) {
  const TestImage<float> src({300, 300}, 4);
  // The mean of a ramp over an area is the ramp's value at the area's centre: at a factor of 1 /
  // 3, pixel 1 covers 3, 4 and 5 and gives 4.
  src.fill([](int x, int y, int s) { return s == 0 ? x : y; });
  for (const double factor : {1 / 3.0, double{1.0f / 3}, 0.33333333, 0.5, 0.5 + 1e-8, 0.5 - 1e-8}) {
    for (const double shift : {0.0, 1e-8, -1e-8, 2.5e-8, -2.5e-8}) {
      for (const int start : {0, 1, 7}) {
        const Job job{.srcSize = src.size(),
                      .xFactor = factor,
                      .yFactor = factor,
                      .xShift = shift,
                      .yShift = shift,
                      .dstRect = {start, start, 200, 200}};
        SCOPED_TRACE(job);
        const TestImage dst = Averaged(job, src, PixelType::C4);
        ASSERT_EQ(dst.size().width, std::lround(300 * factor));
        for (int i = start; i < dst.size().width; ++i) {
          for (const int s : {0, 1}) ASSERT_NEAR(dst.get(i, i, s), (i + 0.5) / factor - 0.5, 1e-3) << i;
        }
      }
    }
  }
}

TEST(RegionAreaAverage, ReadsNoShareOfATenMillionth) {
  const TestImage<float> src({6, 6}, 1);
  // One NaN column and row show what is read, since even a tiny weight would turn the sum into
  // NaN. 1.0f / 3 is slightly more than a third, so the second area starts about 9e-8 before
  // position 3 and must leave position 2 alone.
  src.fill([](int x, int y, int) { return x == 2 || y == 2 ? kNaN : 1; });
  const TestImage after = Averaged({src.size(), 1.0f / 3, 1.0f / 3}, src);
  EXPECT_TRUE(std::isnan(after.get(0, 1)) && std::isnan(after.get(1, 0)));
  EXPECT_NEAR(after.get(1, 1), 1, 1e-6);
  // The same for a tail: the first area reaches 5e-8 into column 2, while its 1.5 rows stay clear
  // of row 2.
  EXPECT_NEAR(Averaged({src.size(), 1 / (2 + 5e-8), 1 / 1.5}, src).get(0, 0), 1, 1e-6);
}

template <class T>
void TestFlat(T value) {
  // Around the ratios at which sums become doubles, and far beyond.
  const double ratios[] = {2, 2.5, 16, 22, 23, 245.5, 256, 257, 501.5, 512, 520.5, 4200, 5000.5, 65000.5, 1e8, 0x1p30};
  const TestImage<T> row({5000, 1}, 1);
  row.fill([&](int, int, int) { return value; });
  for (const double xRatio : ratios) {
    for (const double yRatio : ratios) {
      // All rows are one. Large areas are mostly made of the repeated edge.
      const ImageSize size{int(std::min(xRatio * 2, 5000.0)), int(std::min(yRatio * 2, 600.0))};
      // Puts half of the first area before the image when the ratio is large.
      const auto shift = [](double ratio) { return ratio > 600 ? 0.5 : 0; };
      const Job job{size, 1 / xRatio, 1 / yRatio, shift(xRatio), shift(yRatio)};
      SCOPED_TRACE(job);
      const TestImage<T> dst(job.DstSize(), 1), expected(dst);
      expected.fill([&](int, int, int) { return value; });
      Average<T>(job, row.data(), 0, dst.data(), dst.step(), PixelType::C1);
      ExpectSameImage(expected, dst);
    }
  }
}

TEST(RegionAreaAverage, KeepsFlatImages) {
  TestFlat<uint8_t>(255);
  TestFlat<uint16_t>(65535);
  TestFlat<int16_t>(32767);
  TestFlat<int16_t>(32765);  // shows a drift upwards, which the store would hide of the largest value
  TestFlat<int16_t>(-32768);
}

// The buffer of a narrow rectangle has no room for the columns of even one area.
template <class T>
void TestNarrowBuffers(double yFactor, double yShift) {
  for (const PixelType type : kPixelTypes) {
    const TestImage<T> src({9000, 5}, SamplesOf(type));
    FillRandom(src);
    for (const double ratio : {50.0, 333.3, 4100.5}) {
      const Job wide{.srcSize = src.size(),
                     .xFactor = 1 / ratio,
                     .yFactor = yFactor,
                     .xShift = 0.4,
                     .yShift = yShift,
                     .dstRect = {1, 0, 1, 2}};
      Job narrow = wide;
      // Destination column 1 covers 0.6 to 1.6 ratios of the source because of the shift of 0.4,
      // so its centre is at 1.1 ratios. Ten columns around it are enough to keep the pixel in the
      // plan, while the counted buffer becomes small.
      narrow.srcRect = {int(1.1 * ratio) - 5, 0, 10, 5};
      SCOPED_TRACE(narrow);
      ASSERT_EQ(narrow.Plan().width, 1);
      ExpectSameImage(Averaged(wide, src, type), Averaged(narrow, src, type));
    }
  }
}

TEST(RegionAreaAverage, GivesTheSameBitsInAnyBuffer) {
  TestNarrowBuffers<float>(0.4, 0);
  // Areas so high that integers are added in doubles.
  TestNarrowBuffers<uint8_t>(1e-5, 0.5);
  TestNarrowBuffers<uint16_t>(1e-5, 0.5);
  TestNarrowBuffers<int16_t>(1e-5, 0.5);
}

TEST(RegionAreaAverage, ServesPlanes) {
  for (const double factor : {0.5, 0.09}) {
    const Job job{.srcSize = {70, 25}, .xFactor = factor, .yFactor = 0.5, .xShift = 0.5, .dstRect = {0, 2, 99, 99}};
    for (const PixelType type : {PixelType::C3, PixelType::C4}) {
      std::vector<TestImage<float>> src, dst;
      for (int plane = 0; plane < 4; ++plane) {
        FillRandom(src.emplace_back(job.srcSize, 1), plane);
        dst.emplace_back(job.DstSize(), 1);
      }
      const TestImage untouched(dst[3]);
      // The pointers are taken after both vectors have their final size, because growing would
      // move the images. C3 gets four pointers too, and its fourth plane has to stay untouched.
      const float* from[] = {src[0].data(), src[1].data(), src[2].data(), src[3].data()};
      float* into[] = {dst[0].data(), dst[1].data(), dst[2].data(), dst[3].data()};
      Average<float>(job, from, src[0].step(), into, dst[0].step(), type, true);
      for (int plane = 0; plane < 4; ++plane) {
        EXPECT_EQ(from[plane], src[plane].data());
        ExpectSameImage(plane < ChannelsOf(type) ? Averaged(job, src[plane]) : untouched, dst[plane]);
      }
    }
  }
}

TEST(RegionAreaAverage, ChecksFactorsAndSmoothsOutlines) {
  const TestImage<uint8_t> src({4, 2}, 1), dst({3, 1}, 1);
  src.fill([](int x, int, int) { return 40 * (x + 1); });
  const ImageRect all{0, 0, 4, 2}, to{0, 0, 3, 1};
  char work[144];
  const auto resize = [&](double xFactor, double yFactor, double xShift, int32_t interpolation) {
    return RegionResize_U8C1(src.data(), src.size(), src.step(), &all, dst.data(), dst.step(), &to, xFactor, yFactor,
                             xShift, 0, interpolation, work);
  };
  for (const double factor : {1.0, std::nextafter(0x1p-30, 0)}) {
    EXPECT_EQ(resize(factor, 0.5, 0.5, kArea), Status::BadScaleFactor);
    EXPECT_EQ(resize(0.5, factor, 0.5, kArea), Status::BadScaleFactor);
  }
  ASSERT_EQ(resize(0x1p-30, 0.5, 0.5, kArea), Status::Ok);
  EXPECT_EQ(dst.get(0, 0), 100);  // half of it is the left edge, and nearly half the right one

  ASSERT_EQ(
      resize(0.5, 0.5, 0.25, InterpolationCode(InterpolationKind::AreaAverage, RegionResizeEdgeMode::BlendOverZero)),
      Status::Ok);
  // Column 1 covers source columns 1.5 to 3.5, all inside the image: (80 / 2 + 120 + 160 / 2) / 2
  // = 120. Columns 0 and 2 reach over an edge.
  EXPECT_EQ(dst.get(1, 0), 120);
  EXPECT_EQ(dst.get(0, 0), 90);
  EXPECT_EQ(dst.get(2, 0), 30);
}

}  // namespace
}  // namespace vorlinde::test
