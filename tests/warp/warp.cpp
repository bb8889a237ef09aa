// Whole warps: which pixels they write, what they reproduce, their edges and their checks.
#include "warp/warp.h"

#include <sys/mman.h>

#include <cmath>
#include <numbers>
#include <utility>

#include "tests/support/heap.h"
#include "tests/support/numbers.h"
#include "tests/warp/images.h"
#include "warp/geometry.h"

namespace vorlinde::test {
namespace {

using enum InterpolationKind;
using enum WarpLayout;
using Bytes = WarpImage<uint8_t>;

// Runs whole warps on small images and compares the complete destination, background included,
// with pixels computed another way. Call gathers the arguments, and Any sends one affine map
// through the affine, perspective and quadrangle warps, so that one expectation serves all three.
// Tests that change a field of a Call do so before running it, as the fields are read at that
// time. The other tests cover statuses, the order of checks, and the geometry functions that turn
// rectangles and quadrangles into maps.
constexpr int32_t kNearest = InterpolationCode(Nearest), kLinear = InterpolationCode(Linear);
constexpr int32_t Smooth(InterpolationKind kind) { return InterpolationCode(kind, WarpEdgeMode::SmoothEdges); }
constexpr WarpAffineCoeffs kIdentity{1, 0, 0, 0, 1, 0};

// The corners run from the upper left to the upper right and on around, which counts as clockwise
// with y pointing down.
WarpQuad Square(double first, double last) { return {{{first, first}, {last, first}, {last, last}, {first, last}}}; }
WarpPerspectiveCoeffs InPerspective(const WarpAffineCoeffs& c) {
  return {c.c00, c.c01, c.c02, c.c10, c.c11, c.c12, 0, 0, 1};
}

// The arguments of any of the three warps.
struct Call {
  // Takes the whole images as rectangles. It keeps pointers into both images, so they must outlive
  // the call. The sample type survives only in the format.
  template <class T>
  Call(const WarpImage<T>& from, const WarpImage<T>& to, int32_t how)
      : src(from.data()),
        dst(to.data()),
        srcSize(from.size()),
        srcStep(from.step()),
        dstStep(to.step()),
        srcRect(from.rect()),
        dstRect(to.rect()),
        format(from.format()),
        interpolation(how) {}

  Status Affine(const WarpAffineCoeffs& c) const {
    return WarpAffineCore(src, srcSize, srcStep, &srcRect, dst, dstStep, &dstRect, format, &c, interpolation);
  }
  Status Perspective(const WarpPerspectiveCoeffs& c) const {
    return WarpPerspectiveCore(src, srcSize, srcStep, &srcRect, dst, dstStep, &dstRect, format, &c, interpolation);
  }
  Status QuadToQuad(const WarpQuad& from, const WarpQuad& to) const {
    return WarpAffineQuadToQuadCore(src, srcSize, srcStep, &srcRect, &from, dst, dstStep, &dstRect, &to, format,
                                    interpolation);
  }
  // The same map by warp number 0, 1 or 2.
  Status Any(int warp, const WarpAffineCoeffs& c) const {
    // The third warp gets the corners of the current srcRect and where c takes them, so a changed
    // srcRect changes both quadrangles.
    const WarpClipRect corners = CornersOf(srcRect);
    return warp == 0   ? Affine(c)
           : warp == 1 ? Perspective(InPerspective(c))
                       : QuadToQuad(AffineRectCorners(kIdentity, corners), AffineRectCorners(c, corners));
  }

  const void* src;
  void* dst;
  ImageSize srcSize;
  int32_t srcStep, dstStep;
  ImageRect srcRect, dstRect;
  WarpPixelFormat format;
  int32_t interpolation;
};

TEST(Warp, QuarterTurnsMirrorsAndShiftsMoveTheWholeImage) {
  for (const ImageSize size : {ImageSize{7, 5}, ImageSize{1920, 9}, ImageSize{60000, 4}}) {
    const Bytes src(size, C1, 1);
    for (int turn = 0; turn < 8; ++turn) {
      const double angle = turn % 4 * std::numbers::pi / 2, mirror = turn < 4 ? 1 : -1;
      // Cosine and sine of a quarter turn miss 0 by about 1e-16, so the warps get nearly whole
      // coefficients. The expected image uses the rounded ones.
      WarpAffineCoeffs c{mirror * std::cos(angle), -std::sin(angle), 0, mirror * std::sin(angle), std::cos(angle), 0};
      const int xx = std::lrint(c.c00), xy = std::lrint(c.c01), yx = std::lrint(c.c10), yy = std::lrint(c.c11);
      const int width = xx * (size.width - 1) + xy * (size.height - 1);
      const int height = yx * (size.width - 1) + yy * (size.height - 1);
      // Shifts the result so that its smallest column is 1 and its smallest row 2, which leaves a
      // margin to watch. For 7 by 5 pixels and turn 1, width is -4 and height 6, so left is 5, top
      // is 2 and the destination measures 7 by 10.
      const int left = 1 + std::max(0, -width), top = 2 + std::max(0, -height);
      c.c02 = left, c.c12 = top;
      const Bytes background({std::abs(width) + 3, std::abs(height) + 4}, C1, 2), expected = background;
      for (int y = 0; y < size.height; ++y) {
        for (int x = 0; x < size.width; ++x) {
          expected.set(xx * x + xy * y + left, yx * x + yy * y + top, 0, src.get(x, y));
        }
      }
      for (int warp = 0; warp < 3; ++warp) {
        for (const InterpolationKind kind : kKinds) {
          SCOPED_TRACE(testing::Message() << size.width << ", turn " << turn << ", warp " << warp << ", " << int(kind));
          ForEachLevel([&] {
            // The widest image runs only on levels 0 and 1.
            if (size.width > 2000 && ActiveCpuLevel > 1) return;
            const Bytes dst = background;
            // Smooth edges must change nothing here, because the edges run through pixel centres.
            ASSERT_EQ(Call(src, dst, Smooth(kind)).Any(warp, c), Status::Ok);
            dst.expectSameAs(expected);
          });
        }
      }
    }
  }
}

// Exact for corners in halves of a pixel.
bool Covers(const WarpQuad& quad, double x, double y) {
  // A point is inside if no two sides see it on opposite sides. A side through the point sets
  // neither flag, so the border counts as covered, and the corners may turn either way. This holds
  // for convex quadrangles.
  bool left = false, right = false;
  for (int i = 0; i < 4; ++i) {
    const WarpPoint a = quad[i], b = quad[(i + 1) % 4];
    const double side = (b.x - a.x) * (y - a.y) - (b.y - a.y) * (x - a.x);
    left |= side < 0;
    right |= side > 0;
  }
  return !(left && right);
}

// The border runs through the centres of the outer pixels, so a width of 1 covers a single x. The
// coordinates are doubles because source points are tested too.
bool Covers(const ImageRect& r, double x, double y) {
  return x >= r.x && x <= r.x + r.width - 1 && y >= r.y && y <= r.y + r.height - 1;
}

// warp(call) of a white source must whiten the pixels that are covered(x, y), and no other.
template <class Warp, class Covered>
void ExpectCoverage(std::mt19937& random, Warp warp, Covered covered) {
  const Bytes src({9, 9}, C1, 1), dst({20, 20}, C1, 1), expected = dst;
  // Gives 1 at least a quarter of the time, to favour rectangles at the edge or of one pixel.
  const auto upTo = [&](int most) { return random() % 4 == 0 ? 1 : 1 + int(random() % most); };
  Call call(src, dst, kLinear);
  // The largest start is 7 and the largest size 13, so the rectangle stays within 20 pixels.
  // Braces evaluate from left to right, which keeps the random sequence fixed.
  call.dstRect = {upTo(8) - 1, upTo(8) - 1, upTo(13), upTo(13)};
  src.fill([](int, int, int) { return 255; });
  dst.fill([](int, int, int) { return 0; });
  bool any = false;
  // The comma notes that some pixel is expected before it yields 255.
  expected.fill([&](int x, int y, int) { return Covers(call.dstRect, x, y) && covered(x, y) ? any = true, 255 : 0; });
  const Status status = warp(call);
  // The warp may report a quadrangle outside only if no pixel was expected. It may also return Ok
  // without writing one.
  ASSERT_TRUE(status == Status::Ok || (!any && status == Status::DestinationQuadOutside)) << int(status);
  dst.expectSameAs(expected);
}

TEST(Warp, WritesExactlyThePixelsOfItsQuadrangle) {
  std::mt19937 random(1);
  // Whole and half coordinates keep the products in Covers exact, so pixels on an edge are judged
  // without rounding.
  const auto point = [&] { return WarpPoint{random() % 56 / 2.0 - 5, random() % 28 - 5.0}; };
  for (int i = 0; i < 20000 && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    const WarpQuad quad{point(), point(), point(), point()};
    const ImageRect all{0, 0, 9, 9};
    WarpPerspectiveCoeffs c;
    // Random corners often form no convex quadrangle, and those are skipped.
    if (PerspectiveCoefficientsFromQuad(&all, &quad, &c) != Status::Ok) continue;
    // A nearly singular upper left block is skipped as well, because the perspective warp refuses
    // such maps even when the whole matrix can be inverted.
    if (std::abs(c.c00 * c.c11 - c.c01 * c.c10) < 1e-6) continue;
    ExpectCoverage(
        random, [&](const Call& call) { return call.Perspective(c); },
        [&](int x, int y) { return Covers(quad, x, y); });
  }
}

TEST(Warp, WritesWhatTheSourceQuadrangleCoversOfTheSourceRectangle) {
  std::mt19937 random(2);
  const auto point = [&] { return WarpPoint{random() % 15 - 3.0, random() % 15 - 3.0}; };
  for (int i = 0; i < 20000 && !HasFailure(); ++i) {
    SCOPED_TRACE(i);
    const WarpQuad from{point(), point(), point(), point()};
    if (!IsConvex(QuadOrientation(from))) continue;
    const double sign = i % 2 ? 1 : -1;
    WarpQuad to;
    // The map is x = u + sign * v + 4, y = sign * u - v + 9, a mirrored turn enlarged by the root
    // of 2. Whole corners stay whole, and the inverse below needs only a division by 2.
    for (int k = 0; k < 4; ++k) to[k] = {from[k].x + sign * from[k].y + 4, sign * from[k].x - from[k].y + 9};
    const ImageRect srcRect{1, 2, 1 + int(random() % 8), 1 + int(random() % 7)};
    // The Call arrives by value, so the new source rectangle applies to this one warp.
    const auto warp = [&](Call call) { return call.srcRect = srcRect, call.QuadToQuad(from, to); };
    ExpectCoverage(random, warp, [&](int x, int y) {
      const double u = (x - 4 + sign * (y - 9)) / 2, v = (sign * (x - 4) - (y - 9)) / 2;
      // A source point must lie in the quadrangle and in the rectangle, since the warp draws only
      // where the two overlap.
      return Covers(from, u, v) && Covers(srcRect, u, v);
    });
  }
}

TEST(Warp, ReachesAPixelThatItMissesOnlyByRounding) {
  const Bytes src({4, 4}, C1, 1), dst({1, 1}, C1, 2);
  const Call call(src, dst, kNearest);
  // The two misses lie on either side of the tolerance of 1e-10. The first map starts just right
  // of the only pixel, the second ends just above it.
  for (const double miss : {5e-11, 2e-10}) {
    const Status expected = miss < 1e-10 ? Status::Ok : Status::DestinationQuadOutside;
    EXPECT_EQ(call.Affine({1, 0, miss, 0, 1, 0}), expected);
    EXPECT_EQ(call.Affine({1, 0, 0, 0, 1, -3 - miss}), expected);
  }
}

TEST(Warp, WarnsOfAQuadrangleBetweenTwoColumnsOrRows) {
  const Bytes src({4, 4}, C1, 1), dst({4, 4}, C1, 2), before = dst;
  const Call call(src, dst, Smooth(Nearest));
  // The columns reached run from 1.2 to 1.8, so the quadrangle holds no pixel centre. Smoothing
  // must not write its neighbours either. The second map does the same with rows.
  EXPECT_EQ(call.Affine({0.1, 0.1, 1.2, 0, 1, 0}), Status::DestinationQuadOutside);
  EXPECT_EQ(call.Affine({1, 0, 0, 0.1, 0.1, 1.2}), Status::DestinationQuadOutside);
  dst.expectSameAs(before);
}

TEST(Warp, ReproducesPolynomialsUpToTheBorders) {
  const WarpImage<float> src({12, 9}, C4, 1), dst({40, 40}, C4, 1);
  const ImageRect srcRect{2, 0, 10, 9};
  const WarpAffineCoeffs c{2, -1.5, 12.25, 1.5, 2, 0.5};  // 2.5 times a turn
  for (const InterpolationKind kind : {Linear, CubicLagrange}) {
    // Linear interpolation reproduces a plane exactly and the cubic one also terms up to the third
    // power. Any larger difference than rounding is therefore a wrong weight or position, also
    // where the window is pushed inwards at a border.
    const auto value = [&](double x, double y, int channel) {
      return 1 + channel * x + 2 * y + (kind == Linear ? 0 : (x * x * x + x * y * y - y * y * y) / 20);
    };
    src.fill(value);
    for (int warp = 0; warp < 3; ++warp) {
      ForEachLevel([&] {
        const WarpImage<float> expected = dst, actual = dst;
        expected.fill([&](int x, int y, int channel) -> float {
          // The inverse of a turn scaled by 2.5 is its transpose divided by 6.25.
          const double dx = x - c.c02, dy = y - c.c12, u = (2 * dx + 1.5 * dy) / 6.25, v = (2 * dy - 1.5 * dx) / 6.25;
          return Covers(srcRect, u, v) ? value(u, v, channel) : dst.get(x, y, channel);
        });
        Call call(src, actual, InterpolationCode(kind));
        call.srcRect = srcRect;
        ASSERT_EQ(call.Any(warp, c), Status::Ok);
        actual.expectSameAs(expected, 2e-4);
      });
    }
  }
}

TEST(Warp, FastLevelsStayCloseToLevel0) {
  const Bytes src({90, 70}, C4, 1), background({130, 130}, C4, 2);
  for (const InterpolationKind kind : {Linear, CubicLagrange}) {
    // Makes a fresh copy of the background for each run, so no level draws over the result of
    // another.
    const auto warped = [&] {
      const Bytes dst = background;
      EXPECT_EQ(Call(src, dst, Smooth(kind)).Perspective({1.1, -0.6, 40, 0.6, 1.1, -3, 1e-3, -2e-3, 1}), Status::Ok);
      return dst;
    };
    // Computed before ForEachLevel starts, this image is what the results of the levels are held
    // against.
    const Bytes reference = warped();
    ForEachLevel([&] { warped().expectSameAs(reference, kind == Linear ? 1 : 2); });
  }
}

TEST(Warp, OperationsHaveTheirFormats) {
  const WarpAffineCoeffs c{1, 0, 1, 0, 1, 2};
  const WarpPerspectiveCoeffs p = InPerspective(c);
  const WarpQuad from = Square(0, 3), to{{{1, 2}, {4, 2}, {4, 5}, {1, 5}}};
  // The unnamed first parameter only carries the sample type. The operation and its map are passed
  // as they are, so a function with the wrong sample or map type does not compile.
  const auto expectShift = [&]<class T>(T, WarpLayout layout, auto operation, auto map) {
    ForEachLevel([&] {
      const WarpImage<T> src({4, 4}, layout, 1), dst({6, 6}, layout, 2), expected = dst;
      const ImageRect srcRect = src.rect(), dstRect = dst.rect();
      // The map moves the image by one column and two rows, and pixels outside the target square
      // keep their background.
      expected.fill(
          [&](int x, int y, int s) { return Covers(to, x, y) ? src.get(x - 1, y - 2, s) : dst.get(x, y, s); });
      T *in = static_cast<T*>(src.data()), *out = static_cast<T*>(dst.data());
      // The type of the map tells the quadrangle warps apart, which take the source quadrangle as
      // an additional argument.
      if constexpr (std::is_same_v<decltype(map), const WarpQuad*>) {
        EXPECT_EQ(operation(in, src.size(), src.step(), &srcRect, &from, out, dst.step(), &dstRect, map, 1),
                  Status::Ok);
      } else {
        EXPECT_EQ(operation(in, src.size(), src.step(), &srcRect, out, dst.step(), &dstRect, map, 1), Status::Ok);
      }
      dst.expectSameAs(expected);
    });
  };
  expectShift(uint8_t{}, C1, WarpAffine_U8C1, &c);
  expectShift(uint8_t{}, C4, WarpAffine_U8C4, &c);
  expectShift(float{}, C1, WarpAffine_F32C1, &c);
  expectShift(float{}, C4, WarpAffine_F32C4, &c);
  expectShift(uint8_t{}, C4, WarpPerspective_U8C4, &p);
  expectShift(float{}, C4, WarpPerspective_F32C4, &p);
  expectShift(uint8_t{}, C4, WarpAffineQuadToQuad_U8C4, &to);
  expectShift(float{}, C4, WarpAffineQuadToQuad_F32C4, &to);
}

TEST(Warp, SmallSourcesGetASimplerInterpolation) {
  const auto warped = [](ImageSize size, InterpolationKind kind) {
    const Bytes src(size, C1, 1), dst({16, 16}, C1, 2);
    // Enlarges by 3 whatever the size of the source. The backgrounds have the same seed, so pixels
    // outside the source are equal in both results.
    EXPECT_EQ(Call(src, dst, InterpolationCode(kind)).QuadToQuad(Square(0, 5), Square(0, 15)), Status::Ok);
    return std::vector(static_cast<uint8_t*>(dst.data()), static_cast<uint8_t*>(dst.data()) + 256);
  };
  // Linear needs two samples in both directions and cubic four. With one column, cubic falls back
  // to nearest, and with three to linear. The unequal pairs at 2 and 4 mark where the fuller kind
  // begins.
  EXPECT_EQ(warped({1, 6}, CubicLagrange), warped({1, 6}, Nearest));
  EXPECT_EQ(warped({6, 1}, Linear), warped({6, 1}, Nearest));
  EXPECT_NE(warped({2, 2}, Linear), warped({2, 2}, Nearest));
  EXPECT_EQ(warped({3, 6}, CubicLagrange), warped({3, 6}, Linear));
  EXPECT_EQ(warped({6, 3}, CubicLagrange), warped({6, 3}, Linear));
  EXPECT_NE(warped({4, 4}, CubicLagrange), warped({4, 4}, Linear));
}

TEST(Warp, SmoothsTheOuterPixelsOfSlantedEdges) {
  // A shear by a quarter of a pixel, of 100 over 200: each step of the staircase becomes a ramp.
  constexpr int kExpected[5][7] = {{200, 100, 100, 100, 100, 200, 200},
                                   {200, 125, 100, 100, 100, 175, 200},
                                   {200, 150, 100, 100, 100, 150, 200},
                                   {200, 175, 100, 100, 100, 125, 200},
                                   {200, 200, 100, 100, 100, 100, 200}};
  ForEachFormat([&]<class T>(T, WarpLayout layout) {
    const WarpImage<T> src({4, 5}, layout, 1);
    src.fill([](int, int, int) { return 100; });
    // A shear, its mirror image, and both with rows and columns exchanged. In row 1 the left edge
    // lies at 1.25, so pixel 1 gets three quarters of 100 and one quarter of 200, which is 125.
    // The right edge at 4.25 gives pixel 5 the value 175.
    for (const WarpAffineCoeffs& c : {WarpAffineCoeffs{1, 0.25, 1, 0, 1, 0}, WarpAffineCoeffs{-1, 0.25, 4, 0, 1, 0},
                                      WarpAffineCoeffs{0, 1, 0, 1, 0.25, 1}, WarpAffineCoeffs{0, 1, 0, -1, 0.25, 4}}) {
      for (int warp = 0; warp < 3; ++warp) {
        const bool transposed = c.c00 == 0;
        const WarpImage<T> dst(transposed ? ImageSize{5, 7} : ImageSize{7, 5}, layout, 2, {.padding = 3});
        const WarpImage<T> expected = dst;
        dst.fill([](int, int, int) { return 200; });
        // For the exchanged maps the same table is read with x as its row.
        expected.fill([&](int x, int y, int) { return transposed ? kExpected[x][y] : kExpected[y][x]; });
        ASSERT_EQ(Call(src, dst, Smooth(Nearest)).Any(warp, c), Status::Ok);
        dst.expectSameAs(expected);
      }
    }
  });
}

// Both long edges move by a thousandth of a row in each column. Where they meet a pixel, rounding decides whether its
// row's span holds it.
TEST(Warp, SmoothEdgesHaveNoHoles) {
  const Bytes src({2000, 4}, C1, 1), dst({2000, 2010}, C1, 2), expected = dst;
  src.fill([](int, int, int) { return 200; });
  for (const WarpAffineCoeffs& c :
       {WarpAffineCoeffs{1, 0, 0, 0.001, 1, 2000.4}, {1, 0, 0, 0.001, -1, 2003.4}, {1, 0, 0, -0.001, 1, 2002.6}}) {
    SCOPED_TRACE(c.c12);
    dst.fill([](int, int, int) { return 0; });
    expected.fill([&](int x, int y, int) {
      // Measured down a column, the strip reaches 1.5 rows to both sides of its middle and then
      // fades over one more row. At a distance of 1.9 the factor is 0.6 and the pixel 120. A hole
      // in the edge would show as a 0 or 200 in the ramp.
      const double fromMiddle = std::abs(y - (c.c10 * x + c.c11 * 1.5 + c.c12));
      return std::lround(200 * std::clamp(2.5 - fromMiddle, 0.0, 1.0));
    });
    ASSERT_EQ(Call(src, dst, Smooth(Linear)).Affine(c), Status::Ok);
    dst.expectSameAs(expected);
  }
}

TEST(Warp, SmoothsEdgesInTheirOrder) {
  // A diagonal sliver that covers no pixel. In columns 1 and 2, its upper edge gives the pixel above 7/8 of the one
  // below, and its lower edge gives that one 5/8 of the pixel above. Its upright ends blend nothing.
  const WarpQuad sliver{{{0.5, 0.625}, {2.5, 2.625}, {2.5, 3.125}, {0.5, 1.125}}};
  // Each blend reads what the one before it wrote. In column 1, the upper edge first turns 60 into
  // 60/8 + 120 * 7/8, rounded to 113. The lower edge then turns 120 into 120 * 3/8 + 113 * 5/8,
  // rounded to 116.
  constexpr uint8_t kUpperFirst[5][2] = {{0, 0}, {113, 60}, {116, 173}, {180, 176}, {240, 240}};
  // With the lower edge first, 120 becomes 83 from the unchanged 60, and only then does 60 become
  // 80.
  constexpr uint8_t kLowerFirst[5][2] = {{0, 0}, {80, 60}, {83, 140}, {180, 143}, {240, 240}};
  // A side that is clipped moves the first edge to the end.
  for (const bool clipped : {false, true}) {
    const Bytes src({2, 2}, C1, 1), dst({4, 5}, C1, 2), expected = dst;
    dst.fill([](int, int y, int) { return 60 * y; });
    expected.fill(
        [&](int x, int y, int) { return x == 1 || x == 2 ? (clipped ? kLowerFirst : kUpperFirst)[y][x - 1] : 60 * y; });
    Call call(src, dst, Smooth(Nearest));
    // The destination now ends at column 2, before the right end of the sliver at 2.5. Both
    // checked columns remain inside.
    if (clipped) call.dstRect.width = 3;
    ASSERT_EQ(call.QuadToQuad(Square(0, 1), sliver), Status::Ok);
    dst.expectSameAs(expected);
  }
}

TEST(Warp, SmoothsNoEdgeOfAClippedSourceQuadrangle) {
  const Bytes src({8, 8}, C1, 1), smooth({20, 20}, C1, 2), hard = smooth;
  const WarpQuad to{{{5, 0}, {15, 3}, {12, 13}, {2, 10}}};
  // The source quadrangle reaches to 8, one past the last pixel, so it is clipped to the image.
  // Its smooth result must then equal the hard one throughout.
  EXPECT_EQ(Call(src, smooth, Smooth(Linear)).QuadToQuad(Square(0, 8), to), Status::Ok);
  EXPECT_EQ(Call(src, hard, kLinear).QuadToQuad(Square(0, 8), to), Status::Ok);
  smooth.expectSameAs(hard);
}

TEST(Warp, SmoothsNothingBeyondTheLastRow) {
  // The edge from a to b is computed to end just below row 99, and the memory ends with that row.
  const Bytes src({8, 8}, C1, 1), dst({200, 100}, C1, 2);
  const WarpPoint a{13.52380648057851, 0.613107816086188}, b{173, 99}, c{173, 98.5};
  // The corner before last lies half a row above the second one, and the fourth completes the
  // parallelogram. Only the status is compared; the destination has no row 100 to which smoothing
  // could write.
  EXPECT_EQ(Call(src, dst, Smooth(Nearest)).QuadToQuad(Square(0, 7), {a, b, c, {a.x, a.y - 0.5}}), Status::Ok);
}

TEST(Warp, TheFourthCornerOnlyDecidesTheStatus) {
  // Rounding keeps the map of these equal squares just short of the identity.
  ASSERT_EQ(QuadToQuadAffineCoeffs(Square(0, 7), Square(0, 7)).c00, 0.9999999999999999);
  const Bytes src({8, 8}, C1, 1);
  for (const double shift : {0.0, 1.0}) {
    const Bytes dst({8, 8}, C1, 2);
    WarpQuad to = Square(0, 7);
    to[3].x += shift;
    // Three corners fix the map. Moving the fourth by a pixel changes the status, but the image is
    // drawn all the same.
    EXPECT_EQ(Call(src, dst, kNearest).QuadToQuad(Square(0, 7), to), shift ? Status::QuadCornerMismatch : Status::Ok);
    // With a factor just below 1, column 7 ends slightly left of its pixel and is still drawn,
    // thanks to the tolerance for rounding.
    dst.expectSameAs(src);
  }
  // A far corner may miss by 1e-10 of its coordinate.
  const Bytes dst({8, 8}, C1, 2);
  // At 4e6 the allowance is 4e-4, which lies between the two misses.
  for (const double miss : {1e-4, 1e-3}) {
    WarpQuad to = Square(0, 4e6);
    to[3].y += miss;
    EXPECT_EQ(Call(src, dst, kNearest).QuadToQuad(Square(0, 4), to),
              miss < 4e-4 ? Status::Ok : Status::QuadCornerMismatch);
  }
}

TEST(Warp, ChecksInOrderAndWritesNothing) {
  const Bytes src({8, 8}, P4, 1), dst({8, 8}, P4, 2), before = dst;
  // Copies the plane pointers of the destination and drops the last, to test that a missing plane
  // is found.
  PlanePointers<uint8_t> threePlanes = *static_cast<PlanePointers<uint8_t>*>(dst.data());
  threePlanes[3] = nullptr;
  for (int warp = 0; warp < 3; ++warp) {
    SCOPED_TRACE(warp);
    Call call(src, dst, Smooth(Linear));
    WarpAffineCoeffs c = kIdentity;
    const auto run = [&] {
      // The quadrangle warp keeps a fixed source square here, because srcRect is spoiled below and
      // should not move its quadrangles.
      return warp < 2 ? call.Any(warp, c) : call.QuadToQuad(Square(0, 7), AffineRectCorners(c, {0, 0, 7, 7}));
    };
    // Drawn to in place of dst, which must stay equal to its background until the end.
    const Bytes other = dst;
    ExpectEveryAllocationChecked([&] { return Call(src, other, kLinear).Any(warp, c); },
                                 [&] { other.expectSameAs(before); });
    // Each fault is found before those above it.
    c.c02 = 100;
    EXPECT_EQ(run(), Status::DestinationQuadOutside);
    // Leaves one column of the rectangle inside the source. That is too narrow for the first two
    // warps, while the quadrangle warp passes this check and reports the destination.
    call.srcRect.x = 7;
    EXPECT_EQ(run(), warp == 2 ? Status::DestinationQuadOutside : Status::RectTooSmall);
    // Now the rectangle lies wholly below the source, which is found before its size is judged.
    call.srcRect.y = 8;
    EXPECT_EQ(run(), Status::RectOutsideSource);
    // Without c11 the matrix is singular. The quadrangle warp sees the same fault as a target
    // square flattened to a line.
    c.c11 = 0;
    EXPECT_EQ(run(), warp == 2 ? Status::QuadNotConvex : Status::SingularTransform);
    call.dst = &threePlanes;
    EXPECT_EQ(run(), Status::NullPointer);
    for (const int32_t format : {6, 15, 24, -3}) {
      call.format = WarpPixelFormat{format};
      EXPECT_EQ(run(), Status::BadArgument);
    }
    for (const int32_t interpolation : {0, 3, 5, 8, 1 | 1 << 30}) {
      call.interpolation = interpolation;
      EXPECT_EQ(run(), Status::BadInterpolation);
    }
    for (int32_t* step : {&call.srcStep, &call.dstStep}) {
      // Both steps are made valid before one is spoiled, so each is tested alone. The
      // interpolation is still wrong from the loop above, which shows that only the perspective
      // warp checks steps first.
      call.srcStep = call.dstStep = 8, *step = 0;
      EXPECT_EQ(run(), warp == 1 ? Status::BadStep : Status::BadInterpolation);
    }
    for (int32_t* field : {&call.srcSize.width, &call.srcRect.x, &call.srcRect.height, &call.dstRect.y}) {
      // The field gets its old value back, so the next round again has a single bad size or
      // position.
      const int32_t good = std::exchange(*field, -1);
      EXPECT_EQ(run(), Status::BadSize);
      *field = good;
    }
    // The null source wins over the bad step and interpolation that are still set.
    call.srcSize = {}, call.src = nullptr;
    EXPECT_EQ(run(), Status::NullPointer);
    dst.expectSameAs(before);
  }
  uint8_t pixel;
  const ImageRect one{0, 0, 1, 1};
  const WarpQuad quad = Square(0, 1);
  // Missing rectangles, coefficients and quadrangles are reported as null pointers, even though
  // the source size is empty.
  EXPECT_EQ(WarpAffine_U8C1(&pixel, {}, 1, nullptr, &pixel, 1, &one, &kIdentity, 1), Status::NullPointer);
  EXPECT_EQ(WarpAffine_U8C1(&pixel, {}, 1, &one, &pixel, 1, &one, nullptr, 1), Status::NullPointer);
  EXPECT_EQ(WarpPerspective_U8C4(&pixel, {}, 1, &one, &pixel, 1, &one, nullptr, 1), Status::NullPointer);
  EXPECT_EQ(WarpAffineQuadToQuad_U8C4(&pixel, {}, 1, &one, &quad, &pixel, 1, &one, nullptr, 1), Status::NullPointer);
}

TEST(Warp, RefusesSingularAndNonFiniteMaps) {
  const Bytes src({11, 50}, C1, 1), dst({60, 60}, C1, 2), before = dst;
  const Call call(src, dst, kLinear);
  // The first determinant is -1e-12 and the second about 2e-12, too close to 0 although the
  // coefficients look harmless. The last one overflows to infinity.
  const WarpAffineCoeffs affine[] = {{0, 1e-6, 0, 1e-6, 0, 0},
                                     {1, 1 - 1e-12, 0, 1 - 1e-12, 1, 0},
                                     {-1, 0, kNaN, 0, 1, 0},
                                     {kInfinity, 0, 0, 0, 1, 0},
                                     {1e200, 0, 0, 0, 1e200, 0}};
  for (const WarpAffineCoeffs& c : affine) {
    EXPECT_EQ(call.Affine(c), Status::SingularTransform);
    EXPECT_EQ(call.Perspective(InPerspective(c)), Status::SingularTransform);
  }
  // In the third, the denominator 1 - 0.15x reaches 0 at about 6.7, inside the 11 columns. In the
  // fourth, neither the upper left block nor c22 is 0, but the whole determinant cancels: -0.0834
  // + 0.081 + 0.0024.
  const WarpPerspectiveCoeffs perspective[] = {
      {1, 1, 0, 1, 1, 1, 1, 0, 1},      // the upper left block
      {1, 0, 1, 0, 1, 1, 1, 1, 0},      // c22
      {1, 0, 0, 0, 1, 0, -0.15, 0, 1},  // the horizon crosses the source
      {0.3, 0.5, 6, 0.1, 0.1, 29, 0.011000000000000001, 0.015000000000000001, 1.5700000000000003},
      {1e160, 0, 0, 0, 1e160, 0, 0, 0, 1e160}};  // the adjugate overflows
  for (const WarpPerspectiveCoeffs& c : perspective) EXPECT_EQ(call.Perspective(c), Status::SingularTransform);
  // Products of such sides are about 1e-320, below the normal range of doubles, and do not count
  // as a turn.
  EXPECT_EQ(call.QuadToQuad(Square(0, 1e-160), Square(0, 5)), Status::QuadNotConvex);
  EXPECT_EQ(call.QuadToQuad(Square(0, 5), Square(0, 1e-160)), Status::QuadNotConvex);
  dst.expectSameAs(before);
}

TEST(Warp, StaysInsideItsRectanglesWithAnyMatrix) {
  std::mt19937 random(3);
  // About a quarter of the numbers are special: zero, one, not finite, huge, or with a random
  // exponent.
  const auto number = [&]() -> double {
    const double plain = std::uniform_real_distribution(-2.0, 2.0)(random);
    const double odd[] = {0, 1, kNaN, kInfinity, plain * 1e15, std::ldexp(plain, int(random() % 2000) - 1000)};
    return random() % 4 == 0 ? odd[random() % 6] : plain;
  };
  int done = 0;
  ForEachFormat([&]<class T>(T, WarpLayout layout) {
    ForEachLevel([&] {
      const Layout memory{.guardBefore = random() % 2 == 0};
      const WarpImage<T> src({6, 5}, layout, 1, memory), dst({12, 12}, layout, 2, memory), before = dst;
      for (int i = 0; i < 500; ++i) {
        Call call(src, dst, Smooth(kKinds[random() % 3]));
        // Leaves a ring of one pixel around the rectangle, which must survive whatever the matrix.
        call.dstRect = {1, 1, 10, 10};
        WarpPerspectiveCoeffs c{number(),     number(),     5 * number(), number(), number(),
                                5 * number(), number() / 9, number() / 9, number()};
        // Every fifth matrix gets a c11 that makes the upper left block almost singular.
        if (i % 5 == 0) c.c11 = c.c01 * c.c10 / c.c00 * (1 + 1e-9);
        // The source square sticks out by a pixel on two sides and has one corner moved, so it
        // needs clipping and is sometimes not convex.
        WarpQuad from = Square(-1, 5);
        from[random() % 4].x += number();
        const WarpAffineCoeffs affine{c.c00, c.c01, c.c02, c.c10, c.c11, c.c12};
        for (const Status status : {call.Perspective(c), call.Affine(affine), call.Any(2, affine),
                                    call.QuadToQuad(from, AffineRectCorners(affine, {0, 0, 5, 4}))}) {
          done += status == Status::Ok;
        }
      }
      // Puts the old pixels back inside the rectangle, so that the comparison below judges only
      // the ring around it.
      dst.fill([&](int x, int y, int c) {
        return (Covers(ImageRect{1, 1, 10, 10}, x, y) ? before : dst).get(x, y, c);
      });
      dst.expectSameAs(before);
    });
  });
  // Makes sure that enough of the maps were accepted and drawn, as refused ones prove nothing.
  EXPECT_GT(done, 3000);
}

TEST(Warp, ReachesRowsOfPlanesBeyond4GiB) {
  // Three such steps come to about 6.4e9 bytes. Row 3 therefore starts beyond 4 GiB, and its
  // offset fits neither 32-bit type. The mapping reserves addresses, and memory is used just for
  // the pages touched.
  constexpr int32_t kStep = INT32_MAX - 100;
  constexpr size_t kBytes = 3 * size_t{kStep} + 100;
  auto* memory = static_cast<uint8_t*>(
      mmap(nullptr, kBytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0));
  if (memory == MAP_FAILED) GTEST_SKIP() << "no room for 6 GiB of addresses";
  const Rows<uint8_t> rows{memory, kStep};
  // Source and destination planes share the same far rows, 10 bytes apart. The destination is 8
  // wide and starts at byte 30, after the last source plane.
  PlanePointers<uint8_t> from{memory, memory + 10, memory + 20}, to{memory + 30, memory + 40, memory + 50};
  const Bytes src({4, 4}, P3, 1);
  for (const InterpolationKind kind : kKinds) {
    const Bytes expected({8, 4}, P3, 2), actual = expected;
    // One index runs over four rows of three planes with four samples each: i / 12 is the row, i /
    // 4 % 3 the plane and i % 4 the column.
    for (int i = 0; i < 4 * 3 * 4; ++i) rows[i / 12][i / 4 % 3 * 10 + i % 4] = src.get(i % 4, i / 12, i / 4 % 3);
    // The assignment clears the far pixel and passes the same 0 to the ordinary image, so both
    // warps start alike.
    expected.fill([&](int x, int y, int plane) { return rows[y][30 + 10 * plane + x] = 0; });
    Call call(src, expected, Smooth(kind));
    ASSERT_EQ(call.Affine({1, 0.3, 1, 0, 1, 0}), Status::Ok);
    // The first warp drew to ordinary memory and gave the expected image. The same call now runs
    // on the far planes, with the pointer arrays swapped in.
    call.src = &from, call.dst = &to, call.srcStep = call.dstStep = kStep;
    ASSERT_EQ(call.Affine({1, 0.3, 1, 0, 1, 0}), Status::Ok);
    actual.fill([&](int x, int y, int plane) { return rows[y][30 + 10 * plane + x]; });
    actual.expectSameAs(expected);
  }
  munmap(memory, kBytes);
}

TEST(WarpGeometry, TellsConvexQuadranglesAndTheirTurn) {
  EXPECT_EQ(QuadOrientation(Square(0, 1)), QuadTurn::Clockwise);
  EXPECT_EQ(QuadOrientation({{{0, 0}, {0, 1}, {1, 1}, {1, 0}}}), QuadTurn::Anticlockwise);
  // In turn: sides that cross, a corner that points inwards, a coordinate that is no number, and a
  // corner on the straight line between its neighbours. Only the last is degenerate rather than
  // not convex.
  EXPECT_EQ(QuadOrientation({{{0, 0}, {1, 1}, {1, 0}, {0, 1}}}), QuadTurn::NotConvex);
  EXPECT_EQ(QuadOrientation({{{0, 0}, {4, 0}, {1, 1}, {0, 4}}}), QuadTurn::NotConvex);
  EXPECT_EQ(QuadOrientation({{{kNaN, 0}, {0, 1}, {1, 1}, {1, 0}}}), QuadTurn::NotConvex);
  EXPECT_EQ(QuadOrientation({{{0, 0}, {2, 0}, {1, 1}, {0, 2}}}), QuadTurn::Degenerate);
}

TEST(WarpGeometry, MakesTheQuadrangleOfARectangle) {
  WarpQuad quad{};
  const auto make = [&](ImageRect rect, WarpAffineCoeffs c) { return AffineQuadFromCoefficients(&rect, &quad, &c); };
  EXPECT_EQ(AffineQuadFromCoefficients(nullptr, &quad, &kIdentity), Status::NullPointer);
  EXPECT_EQ(make({-1, 0, 4, 2}, kIdentity), Status::BadSize);
  // A refused rectangle leaves the quadrangle as it was.
  EXPECT_EQ(quad, WarpQuad{});
  EXPECT_EQ(make({0, 0, 4, 2}, {-1, 0, 10, 0, 1, 0}), Status::Ok);
  EXPECT_EQ(quad, (WarpQuad{{{10, 0}, {7, 0}, {7, 1}, {10, 1}}}));
  EXPECT_EQ(make({INT32_MAX, INT32_MAX, 3, 3}, kIdentity), Status::Ok);
  // The last corner lies above the largest int32_t, so it has to be computed in doubles.
  EXPECT_EQ(quad, Square(INT32_MAX, INT32_MAX + 2.0));
  EXPECT_EQ(make({5, 5, 1, 1}, kIdentity), Status::SingularTransform);
  // A single pixel is reported as singular, yet its quadrangle is written.
  EXPECT_EQ(quad, Square(5, 5));
  EXPECT_EQ(make({0, 0, 4, 2}, {kNaN, 0, 0, 0, 1, 0}), Status::SingularTransform);
}

TEST(WarpGeometry, SolvesThePerspectiveOfAQuadrangleBothWays) {
  WarpPerspectiveCoeffs c{};
  const auto solve = [&](ImageRect rect, WarpQuad quad) { return PerspectiveCoefficientsFromQuad(&rect, &quad, &c); };
  const WarpQuad quad{{{5, 7}, {120, 15}, {100, 90}, {12, 70}}}, crossed{quad[0], quad[1], quad[3], quad[2]};
  EXPECT_EQ(PerspectiveCoefficientsFromQuad(nullptr, &quad, &c), Status::NullPointer);
  // The quadrangle is crossed as well, so the status shows that the size is checked first. The
  // next line shows that convexity comes before the rectangle being too small.
  EXPECT_EQ(solve({0, 0, 0, 5}, crossed), Status::BadSize);
  EXPECT_EQ(solve({0, 0, 1, 5}, crossed), Status::QuadNotConvex);
  EXPECT_EQ(solve({0, 0, 1, 5}, quad), Status::RectTooSmall);
  EXPECT_EQ(solve({0, 0, 5, 1}, quad), Status::RectTooSmall);
  EXPECT_EQ(solve({0, 0, 5, 5}, Square(0, 1e-160)), Status::QuadNotConvex);
  // None of the refused calls has written to the coefficients.
  EXPECT_EQ(c.c22, 0);
  ASSERT_EQ(solve({10, 20, 100, 50}, quad), Status::Ok);
  // The rectangle is given here by its corners, 10 + 99 and 20 + 49, not by its size. The two maps
  // must carry the corners there and back.
  const WarpPerspectiveCoeffs back = RectToQuadPerspectiveCoeffs({10, 20, 109, 69}, quad, WarpDirection::Backward);
  const WarpQuad corners{{{10, 20}, {109, 20}, {109, 69}, {10, 69}}};
  const auto distance = [](WarpPoint a, WarpPoint b) { return std::hypot(a.x - b.x, a.y - b.y); };
  for (int i = 0; i < 4; ++i) {
    EXPECT_LT(distance(Carry(c, corners[i]), quad[i]), 1e-12);
    EXPECT_LT(distance(Carry(back, quad[i]), corners[i]), 1e-12);
  }
}

}  // namespace
}  // namespace vorlinde::test
