/*
 * Checks shrinking by area average against means worked out in plain double or float arithmetic.
 * Shrink turns two images, a rectangle and two factors into a request, ResizeFront carries it out,
 * and the outcome is compared with sums weighted by Share or with values known in advance. Factors
 * are destination pixels per source pixel, so the tests mostly pass the reciprocal of a ratio.
 * Where checks run inside ForEachLevel, the reference does not depend on the run, so each run has
 * to meet the same values. Later tests cover planes, large offsets, refused requests and failing
 * allocations.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <type_traits>
#include <vector>

#include "core/memory.h"
#include "tests/support/heap.h"
#include "tests/support/image.h"
#include "tests/support/interference.h"
#include "tests/support/resize.h"

namespace vorlinde::test {
namespace {

// The layout's value doubles as the number of samples that are resized, while pixelStep is the
// distance between neighbouring pixels in samples. Of the formats below, only C3 with a step of 4
// has a difference between the two, and its fourth sample must survive the resize.
struct Format {
  ResizeLayout layout;
  int pixelStep;
  int samples() const { return static_cast<int>(layout); }
  bool keepsFourth() const { return pixelStep > samples(); }
};
constexpr Format kFormats[] = {
    {ResizeLayout::C1, 1}, {ResizeLayout::C3, 3}, {ResizeLayout::C3, 4}, {ResizeLayout::C4, 4}};

template <class T>
ResizeRequest Shrink(const TestImage<T>& src, const ImageRect& rect, const TestImage<T>& dst, double xFactor,
                     double yFactor, Format format) {
  ResizeRequest request = Request(src, rect, dst, InterpolationKind::AreaAverage);
  // The factors are given by the caller because some tests need ratios that the sizes alone do not
  // tell, such as 2 + 5e-8 for two source columns and one destination pixel.
  request.xFactor = xFactor;
  request.yFactor = yFactor;
  request.pixelStep = format.pixelStep;
  request.layout = format.layout;
  return request;
}

// The part of source position i that destination position j covers.
double Share(int i, int j, double ratio, int length) {
  // This is the overlap of [i, i + 1) with [j * ratio, (j + 1) * ratio), cut off at the end of the
  // source. With a ratio of 1.5, position 1 gives min(2, 1.5) - 1 = 0.5 to destination 0 and 2 -
  // 1.5 = 0.5 to destination 1. Positions apart give a negative difference, which becomes 0.
  return std::max(0.0, std::min({i + 1.0, (j + 1) * ratio, double(length)}) - std::max<double>(i, j * ratio));
}

struct Case {
  ImageSize src, dst;
};
// The ratios run from 1 over whole numbers such as 2, 3 and 6 and fractions such as 2.5 and 33 /
// 32 up to 300, and often differ between the directions.
constexpr Case kCases[] = {
    {{7, 5}, {7, 5}},   {{8, 6}, {4, 3}},    {{24, 9}, {8, 3}},    {{30, 4}, {5, 2}},  {{5, 5}, {2, 2}},
    {{9, 4}, {6, 4}},   {{13, 8}, {13, 5}},  {{40, 30}, {29, 17}}, {{31, 7}, {1, 1}},  {{1, 1}, {1, 1}},
    {{279, 2}, {3, 2}}, {{3, 495}, {3, 5}},  {{1050, 3}, {10, 1}}, {{33, 3}, {32, 2}}, {{160, 24}, {10, 2}},
    {{300, 8}, {1, 1}}, {{2000, 3}, {7, 2}},
};

template <class T>
void TestMeans() {
  for (const Format& format : kFormats) {
    for (const Case& c : kCases) {
      SCOPED_TRACE(testing::Message() << c.src.width << " x " << c.src.height << " to " << c.dst.width << " x "
                                      << c.dst.height << ", layout " << format.samples() << " of " << format.pixelStep);
      // The rectangle lies in a larger image, and reaches over its right and lower end.
      const ImageRect rect{2, 1, c.src.width + 9, c.src.height + 9};
      // The image ends where the source of the case ends, at column 2 + width and row 1 + height,
      // so the nine extra columns and rows of the rectangle must be cut off and must not change
      // the mean.
      const TestImage<T> src({c.src.width + 2, c.src.height + 1}, format.pixelStep,
                             {.padding = 3, .upwards = c.src.width % 2 == 0, .missingSamples = format.keepsFourth()});
      // This has one column and one row more than the factors reach. Each dst starts from it, so a
      // write beyond the result shows up as a difference from the random contents.
      const TestImage<T> old({c.dst.width + 1, c.dst.height + 1}, format.pixelStep, {.padding = 5});
      FillRandom(src, 1);
      FillRandom(old, 2);
      const double xRatio = double(c.src.width) / c.dst.width, yRatio = double(c.src.height) / c.dst.height;
      ForEachLevel([&] {
        const TestImage<T> dst(old);
        WithTraps([&] { ASSERT_EQ(ResizeFront(Shrink(src, rect, dst, 1 / xRatio, 1 / yRatio, format)), Status::Ok); });
        dst.expectPaddingUntouched();
        for (int y = 0; y <= c.dst.height; ++y) {
          for (int x = 0; x <= c.dst.width; ++x) {
            for (int s = 0; s < format.pixelStep; ++s) {
              if (x == c.dst.width || y == c.dst.height || s >= format.samples()) {
                ASSERT_EQ(dst.get(x, y, s), old.get(x, y, s)) << "(" << x << ", " << y << ") is not covered";
                continue;
              }
              double sum = 0;
              // The loops visit only positions with a share. For 5 rows to 2, y = 1 starts at
              // int(2.5) = 2 and stops before 5; row 2 counts half and rows 3 and 4 count fully,
              // which makes the 2.5 that the sum is divided by.
              for (int v = int(y * yRatio); v < std::min<double>(c.src.height, (y + 1) * yRatio); ++v) {
                for (int u = int(x * xRatio); u < std::min<double>(c.src.width, (x + 1) * xRatio); ++u) {
                  sum += Share(u, x, xRatio, c.src.width) * Share(v, y, yRatio, c.src.height) *
                         src.get(u + rect.x, v + rect.y, s);
                }
              }
              // Rounding to a whole sample moves the mean by up to 0.5; the other 0.01 is for the
              // inexact sums.
              const double tolerance = std::is_floating_point_v<T> ? 1e-5 : 0.51;
              ASSERT_NEAR(dst.get(x, y, s), sum / (xRatio * yRatio), tolerance) << "(" << x << ", " << y << ") " << s;
            }
          }
        }
      });
    }
  }
}

TEST(AreaAverage, IsTheMeanOfTheCoveredArea) {
  TestMeans<uint8_t>();
  TestMeans<uint16_t>();
  TestMeans<float>();
}

// Sums are floats: rows are added from the top, then columns from the left, each share rounded before it is added.
TEST(AreaAverage, AddsInOrder) {
  for (const double ratio : {1.0, 1.25, 1.5, 2.0, 2.5, 20.0, 20.5}) {
    // The cast drops a last area that is not complete: at 1.5, 82 columns give 54 pixels, which
    // cover 81 of them.
    const ImageSize size{82, 41}, to{int(82 / ratio), int(41 / ratio)};
    const TestImage<float> src(size, 4), expected(to, 4);
    FillRandom(src);
    expected.fill([&](int x, int y, int s) {
      float area = 0;
      for (int u = 0; u < size.width; ++u) {
        float column = 0;
        // The product is made in double and rounded to float before the addition. Positions
        // outside the area add 0, which leaves the sum as it is, so the loops may run over the
        // whole image without disturbing the order.
        for (int v = 0; v < size.height; ++v) column += float(src.get(u, v, s) * Share(v, y, ratio, size.height));
        area += float(column * Share(u, x, ratio, size.width));
      }
      // The sum is multiplied by the product of the two factors. Dividing by the area could round
      // differently, and the comparison below allows no tolerance.
      return float(area * ((1 / ratio) * (1 / ratio)));
    });
    const ImageRect all{0, 0, size.width, size.height};
    ForEachLevel([&] {
      const TestImage<float> dst(to, 4);
      ASSERT_EQ(ResizeFront(Shrink(src, all, dst, 1 / ratio, 1 / ratio, {ResizeLayout::C4, 4})), Status::Ok);
      ExpectSameImage(expected, dst);
    });
  }
}

// Even where the source is no longer than that one area.
TEST(AreaAverage, KeepsTheScaleOfARatioJustAboveAWholeNumber) {
  for (const int length : {2, 4}) {
    const TestImage<uint8_t> src({length, 1}, 1), dst({1, 1}, 1);
    src.fill([](int x, int, int) { return x; });
    const ImageRect all{0, 0, length, 1};
    // Columns 0 and 1 sum to 1, and 1 / (2 + 5e-8) lies just below 0.5, so the result is 0; a
    // ratio taken as exactly 2 would round up to 1. At length 4 the sliver of column 2 must not
    // count either: its 5e-8 * 2 would lift the mean above a half.
    ASSERT_EQ(ResizeFront(Shrink(src, all, dst, 1 / (2 + 5e-8), 1, kFormats[0])), Status::Ok);
    EXPECT_EQ(dst.get(0, 0), 0) << length;  // a little less than a half
  }
}

TEST(AreaAverage, RoundsHalvesUp) {
  // Sums of whole areas, most of them an odd multiple of half the area. The product of 1 / 15 and 1 / 6 is a little
  // less than 1 / 90, and leaves its half below. Three pixels are too few for 16-bit sums.
  const struct {
    // Halves go up and not to the even neighbour: 10 / 4 = 2.5 becomes 3, and 3 / 6 = 0.5 becomes
    // 1.
    int columns, rows, sum, mean;
  } cases[] = {{2, 2, 2, 1}, {2, 2, 10, 3},     {2, 2, 7, 2},   {2, 1, 3, 2},
               {3, 2, 3, 1}, {3, 2, 1521, 254}, {15, 6, 135, 1}};
  for (const auto& c : cases) {
    for (const int width : {3, 4, 9}) {
      const TestImage<uint8_t> src({width * c.columns, c.rows}, 4), dst({width, 1}, 4), expected({width, 1}, 4);
      src.fill([&](int x, int y, int) {
        // The pixels of a block are numbered down its columns, and each takes up to 255 of what
        // its predecessors left. For a sum of 1521 in 3 x 2 pixels, five get 255 and the sixth
        // gets 246. Every block is alike, so one mean holds for the whole row.
        const int before = (x % c.columns * c.rows + y) * 255;
        return std::clamp(c.sum - before, 0, 255);
      });
      expected.fill([&](int, int, int) { return c.mean; });
      const ImageRect all{0, 0, width * c.columns, c.rows};
      ForEachLevel([&] {
        ASSERT_EQ(ResizeFront(Shrink(src, all, dst, 1.0 / c.columns, 1.0 / c.rows, kFormats[3])), Status::Ok);
        ExpectSameImage(expected, dst);
      });
    }
  }
}

// Pixels of four bytes have sums of their own. Ratios are source positions for each destination position.
TEST(AreaAverage, AgreesBetweenLayouts) {
  // The last two ratios lie closely on either side of 2, where both layouts must make the same
  // choice between a whole and a fractional ratio.
  const double ratios[] = {1, 2, 3, 1.5, 2.5, 5 / 3.0, 4 / 3.0, 8 / 7.0, 11, 2 - 1.5e-7, 2 + 1.5e-7};
  const TestImage<uint8_t> src({61, 13}, 4);
  FillRandom(src);
  const ImageRect all{0, 0, 61, 13};
  for (const double xRatio : ratios) {
    for (const double yRatio : ratios) {
      SCOPED_TRACE(testing::Message() << "ratios " << xRatio << " and " << yRatio);
      const TestImage<uint8_t> three({int(61 / xRatio), int(13 / yRatio)}, 4), four(three);
      ASSERT_EQ(ResizeFront(Shrink(src, all, three, 1 / xRatio, 1 / yRatio, {ResizeLayout::C3, 4})), Status::Ok);
      ASSERT_EQ(ResizeFront(Shrink(src, all, four, 1 / xRatio, 1 / yRatio, {ResizeLayout::C4, 4})), Status::Ok);
      // C3 leaves the fourth sample alone, so it is taken from the other image and only the first
      // three are really compared.
      three.fill([&](int x, int y, int s) { return s == 3 ? four.get(x, y, s) : three.get(x, y, s); });
      ExpectSameImage(three, four);
    }
  }
}

// A constant image stays constant, whatever its blocks look like.
template <class T>
void TestConstant(T value, ImageSize size, double xFactor, double yFactor, double tolerance = 0) {
  SCOPED_TRACE(testing::Message() << +value << ", " << size.width << " x " << size.height << ", factors " << xFactor
                                  << " and " << yFactor);
  // All rows of a high image are one.
  const TestImage<T> src({size.width, size.height > 1000 ? 1 : size.height}, 1);
  src.fill([&](int, int, int) { return value; });
  // The 1e-7 keeps a product that rounding left just below a whole number from losing a pixel. An
  // extent such as 3 * 0.2 = 0.6 still makes one pixel.
  const ImageSize to{std::max(1, int(size.width * xFactor + 1e-7)), std::max(1, int(size.height * yFactor + 1e-7))};
  const TestImage<T> dst(to, 1), expected(to, 1);
  expected.fill([&](int, int, int) { return value; });
  const ImageRect all{0, 0, size.width, size.height};
  ResizeRequest request = Shrink(src, all, dst, xFactor, yFactor, kFormats[0]);
  // Request saw an image of one row. The true height with a step of 0 makes each row read that
  // same memory, so 40 million rows cost no more than one.
  request.srcSize = size;
  if (size.height > 1000) request.srcStep = 0;
  ASSERT_EQ(ResizeFront(request), Status::Ok);
  ExpectSameImage(expected, dst, tolerance);
}

TEST(AreaAverage, KeepsConstantImages) {
  for (int length = 1; length < 130; ++length) {
    for (int part = 1; part <= length; part += 1 + length / 20) {
      const double factor = double(part) / length;
      TestConstant<uint8_t>(255, {length, 3}, factor, 0.7);
      TestConstant<uint16_t>(65535, {3, length}, 0.7, factor);
      TestConstant<float>(0.3f, {length, length}, factor, factor, 1e-6);
      // A fatal failure leaves only TestConstant, so the loops have to stop themselves.
      if (HasFatalFailure()) return;
    }
  }
  // The source is smaller than the area of its only destination pixel.
  TestConstant<uint8_t>(200, {3, 3}, 0.2, 0.2);
  // The area is 2.5 x 5 pixels, but only 2 x 3 exist. Dividing by the whole area would give 200 *
  // 6 / 12.5 = 96, so the divisor must be what is covered.
  TestConstant<uint16_t>(200, {2, 3}, 0.4, 0.2);
  TestConstant<float>(200, {1, 1}, 0.5, 0.5);
  // Ratios a little above a whole number, whose last area ends behind the source.
  TestConstant<uint8_t>(200, {20, 5}, 1 / (10 + 3e-7), 1 / (2.5 + 1e-7));
  // Thirteen areas of 18 + 1e-7 rows end 1.3e-6 behind row 234.
  TestConstant<float>(200, {3, 234}, 1, 1 / (18 + 1e-7), 1e-4);
  // Sums that do not fit 32 bits, or the digits of a float.
  TestConstant<uint8_t>(255, {10000, 10000}, 1e-4, 1e-4);
  TestConstant<uint8_t>(201, {1, 200'001}, 1, 1 / 200'000.5);
  // This is just large enough: 65535 * 257 * 256 = 4,311,678,720 exceeds 32 bits, while 256 x 256
  // pixels would still fit.
  TestConstant<uint16_t>(65535, {257, 256}, 1.0 / 257, 1.0 / 256);
  TestConstant<uint16_t>(65535, {1, 513}, 1, 1 / 512.5);
  TestConstant<uint16_t>(65533, {2001, 2001}, 1 / 1000.5, 1 / 1000.5);
  // A float sum of 0.3 stops growing at 8,388,608, where neighbouring floats are 1 apart, far
  // short of the 12 million needed here.
  TestConstant<float>(0.3f, {2, 40'000'000}, 0.5, 1 / 4e7);
}

// The destination size leaves the last area 1e-7 of its length to reach behind the source: here, two rows.
TEST(AreaAverage, ReadsNoRowBehindTheLast) {
  // Two areas of 2e7 + 0.9 rows end at 40,000,001.8, although the source has 40,000,000 rows.
  const TestImage<uint8_t> src({1, 40'000'000}, 1), dst({1, 2}, 1), expected({1, 2}, 1);
  const ImageRect all{0, 0, 1, 40'000'000};
  ASSERT_EQ(ResizeFront(Shrink(src, all, dst, 1, 1 / (2e7 + 0.9), kFormats[0])), Status::Ok);
  expected.fill([&](int, int, int) { return src.get(0, 0); });
  ExpectSameImage(expected, dst);
}

TEST(AreaAverage, ServesPlanes) {
  const ImageSize size{31, 9}, to{12, 4};
  const ImageRect rect{1, 2, 30, 7};
  for (const ResizeLayout layout : {ResizeLayout::C3, ResizeLayout::C4}) {
    std::vector<TestImage<uint16_t>> src, dst, expected;
    std::vector<const void*> from;
    std::vector<void*> into;
    for (int plane = 0; plane < static_cast<int>(layout); ++plane) {
      FillRandom(src.emplace_back(size, 1), plane);
      FillRandom(dst.emplace_back(to, 1));
      FillRandom(expected.emplace_back(to, 1));
      ASSERT_EQ(ResizeFront(Shrink(src[plane], rect, expected[plane], 0.4, 0.6, kFormats[0])), Status::Ok);
    }
    // The pointers are collected after the vectors have stopped growing, because emplace_back may
    // move the images.
    for (const auto& plane : src) from.push_back(plane.data());
    for (const auto& plane : dst) into.push_back(plane.data());
    ResizeRequest request = Shrink(src[0], rect, dst[0], 0.4, 0.6, {layout, 0});
    // A planar request passes arrays with one pointer for each plane. The steps come from the
    // first planes, so all planes must share them.
    request.src = from.data();
    request.dst = into.data();
    request.planar = true;
    ASSERT_EQ(ResizeFront(request), Status::Ok);
    for (size_t plane = 0; plane < dst.size(); ++plane) ExpectSameImage(expected[plane], dst[plane]);
  }
}

TEST(AreaAverage, ReadsImagesAboveTwoGiB) {
  constexpr int32_t kStep = 1 << 30;
  // The memory ends with the one pixel of the last row, which starts at 3 * 2^30, an offset beyond
  // a signed 32-bit number. The first samples are 0, 10, 20 and 30, so their mean is 15.
  const GuardedMemory memory(3 * int64_t{kStep} + 4, false);
  for (int64_t y = 0; y < 4; ++y) memory.data()[y * kStep] = static_cast<char>(10 * y);
  const ImageRect all{0, 0, 1, 4};
  uint8_t pixel[4] = {};
  const auto* src = reinterpret_cast<const uint8_t*>(memory.data());
  ASSERT_EQ(Resize_U8C4(src, {1, 4}, kStep, &all, pixel, 4, {1, 1}, 1, 0.25, InterpolationKind::AreaAverage),
            Status::Ok);
  EXPECT_EQ(pixel[0], 15);
}

TEST(AreaAverage, Checks) {
  const TestImage<uint8_t> src({4, 4}, 4), dst({2, 2}, 4), old(dst);
  const ImageRect all{0, 0, 4, 4};
  const auto resize = [&](ImageRect rect, double xFactor, double yFactor) {
    return ResizeFront(Shrink(src, rect, dst, xFactor, yFactor, kFormats[3]));
  };
  // The zero factor is wrong as well, which fixes the order: the rectangle is checked before the
  // factors.
  EXPECT_EQ(resize({4, 0, 1, 1}, 0, 2), Status::RectOutsideSource);
  EXPECT_EQ(resize(all, -1, 2), Status::BadScaleFactor);
  EXPECT_EQ(resize(all, 1, 1.5), Status::BadInterpolation);
  EXPECT_EQ(resize(all, 1.5, 1), Status::BadInterpolation);
  // Enlarging alone would be BadInterpolation, as above, but a factor of zero is reported first.
  EXPECT_EQ(resize(all, 2, 0), Status::BadScaleFactor);
  EXPECT_EQ(resize({0, -1, 4, 4}, 1, 1), Status::BadSize);
  EXPECT_EQ(resize({0, 0, 4, 0}, 1, 1), Status::BadSize);
  // Four columns at 0.1 make 0.4 of a pixel, which is refused, while TestConstant gets one pixel
  // from 0.5.
  EXPECT_EQ(resize(all, 0.1, 0.5), Status::DestinationSizeZero);
  ResizeRequest request = Shrink(src, all, dst, 0.5, 0.5, kFormats[3]);
  request.sampleType = ResizeSampleType::S16;
  EXPECT_EQ(ResizeFront(request), Status::NotSupported);

  ExpectSameImage(old, dst);
}

// Each kind of sums takes memory of its own: 16-bit ones of whole pixels and of parts, floats, and doubles.
TEST(AreaAverage, ChecksEveryAllocation) {
  // The ratios are 2, then 1.5, then 12 / 7 by 6 / 5. The last area can sum to 255 * 90,000 =
  // 22,950,000, past the 16,777,216 up to which a float holds each whole number.
  const Case cases[] = {{{12, 6}, {6, 3}}, {{12, 6}, {8, 4}}, {{12, 6}, {7, 5}}, {{300, 300}, {1, 1}}};
  for (const auto& c : cases) {
    SCOPED_TRACE(testing::Message() << "to " << c.dst.width << " x " << c.dst.height);
    const TestImage<uint8_t> src(c.src, 4), dst(c.dst, 4);
    FillRandom(src);
    const TestImage old(dst);
    const ImageRect all{0, 0, c.src.width, c.src.height};
    ExpectEveryAllocationChecked([&] { return ResizeFront(Request(src, all, dst, InterpolationKind::AreaAverage)); },
                                 [&] { ExpectSameImage(old, dst); });
  }
}

}  // namespace
}  // namespace vorlinde::test
