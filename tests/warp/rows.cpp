// The rows of the warps against their formulas, one sample at a time.
#include "warp/rows.h"

#include <algorithm>
#include <cmath>
#include <optional>

#include "tests/support/numbers.h"
#include "tests/warp/images.h"

namespace vorlinde::test {
namespace {

using enum InterpolationKind;

// Draws scenes twice, once with the row functions and once with plain formulas for single samples,
// and demands the same result from both. Draw picks the row function that suits a Scene, while
// DrawPlainly steps the coordinates with Sums and samples through LinearSample, CubicSample or a
// direct read. Level 0 and the levels above it round differently, so this switch chooses between
// two sets of formulas. The order of additions and each narrowing to float are part of those
// formulas, since the images are compared without tolerance. Later tests check values worked out
// by hand and points far outside the source.
bool Fast() { return ActiveCpuLevel > 0; }

double ToFloat(double value) {
  const volatile float rounded = value;  // or g++ 12 may skip the rounding
  return rounded;
}

// Integers are clamped before the conversion, which then cuts off the fraction: 255.5 gives 255
// for bytes. Floats pass unchanged, NaN included.
template <class T>
T Limited(double value) {
  return std::is_integral_v<T> ? std::clamp<double>(value, 0, std::numeric_limits<T>::max()) : value;
}

// Ties go to the even neighbour in the default rounding mode, so 101.5 gives 102 but 2.5 gives 2.
template <class T>
T FromFloat(float value) {
  return Limited<T>(std::is_integral_v<T> ? std::nearbyint(value) : value);
}

template <class T>
T LinearSample(const WarpImage<T>& src, double x, double y, int c, int maxX, int maxY) {
  // The cell starts at most at max - 1, so that first + 1 can still be read on the last column or
  // row. Level 0 moves up to the next sample within 1e-7 of it, which leaves a slightly negative
  // fraction: 4.99999995 becomes cell 5 and -5e-8.
  const auto cell = [](double position, int max) {
    const int whole = position + (Fast() ? 0 : 1e-7), first = std::min(whole, max - 1);
    return std::pair{first, whole >= max && !Fast() ? 1 : position - first};
  };
  const auto [u, fx] = cell(x, maxX);
  const auto [v, fy] = cell(y, maxY);
  const T p00 = src.get(u, v, c), p01 = src.get(u + 1, v, c), p10 = src.get(u, v + 1, c),
          p11 = src.get(u + 1, v + 1, c);
  if (!Fast()) {
    const double top = p00 + (double(p01) - p00) * fx, bottom = p10 + (double(p11) - p10) * fx;
    // Bytes are rounded here by the added half, while 16-bit samples just lose their fraction when
    // converted.
    return sizeof(T) == 1 ? ((bottom - top) * fy + 0.5) + top : (bottom - top) * fy + top;
  }
  if constexpr (sizeof(T) == 1) {
    // Weights have 14 fractional bits. The first pass drops 8 of the sum's bits and the second the
    // remaining 20, with 524288 as half a unit. For 255, 0, 0, 255 at (0.1, 0.5), wx is 1638, the
    // rows give 14688 and 1631, and the result is 127 where exact arithmetic gives 127.5.
    const int wx = std::lrint(fx * 16384), wy = std::lrint(fy * 16384);
    const int top = (p00 * (16384 - wx) + p01 * wx) >> 8, bottom = (p10 * (16384 - wx) + p11 * wx) >> 8;
    return (top * (16384 - wy) + bottom * wy + 524288) >> 20;
  }
  const float top = (p01 - p00) * float(fx) + p00, bottom = (p11 - p10) * float(fx) + p10;
  return FromFloat<T>((bottom - top) * float(fy) + top);
}

// The weight of one of four samples at -1, 0, 1 and 2, for a point at t. At t = 0.5 the weights
// are -1/16, 9/16, 9/16 and -1/16. Regrouping the terms, or leaving out the narrowing of t * t,
// can change the last bits of the sum.
double DoubleWeight(int tap, double t) {
  if (tap == 0) return ((t * (-1.0 / 6)) * t - 1.0 / 3) * t + t * (t * 0.5);
  if (tap == 1) return ((t * (t * (t * 0.5)) + 1) - ToFloat(t * t)) - t * 0.5;
  return tap == 2 ? (((t * -0.5) * t) * t + t * (t * 0.5)) + t : (t * (t * (1.0 / 6))) * t - t * (1.0 / 6);
}

// The same polynomials as DoubleWeight, in floats. Each row of kC holds the factors of t cubed, t
// squared, t and 1 for one tap.
float FloatWeight(int tap, float t) {
  constexpr float kC[4][4] = {
      {-1.0f / 6, 0.5, -1.0f / 3, 0}, {0.5, -1, -0.5, 1}, {-0.5, 0.5, 1, 0}, {1.0f / 6, 0, -1.0f / 6, 0}};
  const float t2 = t * t, t3 = t * t2;
  return (t3 * kC[tap][0] + t2 * kC[tap][1]) + (t * kC[tap][2] + kC[tap][3]);
}

// Here the distance counts from the first sample of the window, not from the second, and is
// rounded to 1/512 first. A distance of 1.5 gives -1024, 9216, 9216 and -1024, which add up to
// 16384.
int FixedWeight(int tap, double distance) {
  double weight = 16384;
  for (int other = 0; other < 4; ++other) {
    if (other != tap) weight *= (std::nearbyint(distance * 512) / 512 - other) / (tap - other);
  }
  return std::lrint(weight);
}

template <class T>
T CubicSample(const WarpImage<T>& src, double x, double y, int c) {
  const double nudge = Fast() ? 0 : 1e-7;
  // The window is pushed inwards at the borders instead of reading outside, so the point may lie
  // outside its middle cell. For x = 0.5, u is 0 and t is -0.5. The source must measure at least 4
  // by 4.
  const int u = std::clamp(int(x + nudge) - 1, 0, src.size().width - 4);
  const int v = std::clamp(int(y + nudge) - 1, 0, src.size().height - 4);
  if (!Fast()) {
    double total = 0;
    // Interleaved layouts add the last row first. With large values that cancel, the order decides
    // what is left of the small ones.
    for (const int r : src.planar() ? std::array{0, 1, 2, 3} : std::array{3, 0, 1, 2}) {
      double row = 0;
      for (int i = 0; i < 4; ++i) row += src.get(u + i, v + r, c) * DoubleWeight(i, ToFloat((x - 1) - u));
      total += row * DoubleWeight(r, ToFloat((y - 1) - v));
    }
    return Limited<T>(std::is_integral_v<T> ? total + 0.5 : total);
  }
  if constexpr (sizeof(T) == 1) {
    // Starts with half of 1 << 20, the scale after both passes. Negative weights can take the sum
    // below 0 or above 255, hence the limits at the end.
    int total = 524288;
    for (int r = 0; r < 4; ++r) {
      int row = 0;
      for (int i = 0; i < 4; ++i) row += src.get(u + i, v + r, c) * FixedWeight(i, x - u);
      total += (row >> 8) * FixedWeight(r, y - v);
    }
    return Limited<T>(total >> 20);
  }
  const auto row = [&](int r) {
    const auto tap = [&](int i) { return src.get(u + i, v + r, c) * FloatWeight(i, (float(x) - u) - 1); };
    return ((tap(0) + tap(1)) + (tap(2) + tap(3))) * FloatWeight(r, (float(y) - v) - 1);
  };
  // Rows are paired as 0 with 2 and 1 with 3, unlike the taps within a row, and the float sums
  // depend on it.
  return FromFloat<T>((row(0) + row(2)) + (row(1) + row(3)));
}

// A map from destination to source, with the columns to draw in each row from firstRow on. Both
// ends of a span are drawn, and x1 < x0 makes it empty. The list itself must have at least one
// span, as dstSize takes its largest x1.
struct Scene {
  const char* name;
  ImageSize srcSize;
  WarpPerspectiveCoeffs back;  // affine rows take it if c22 is 1 and c20 is 0
  int32_t firstRow;
  std::vector<WarpRowSpan> spans;
  std::optional<WarpClipRect> bounds = {};

  bool affine() const { return back.c22 == 1 && back.c20 == 0 && !bounds; }
  ImageSize dstSize() const {
    return {std::ranges::max(spans, {}, &WarpRowSpan::x1).x1 + 1, firstRow + static_cast<int32_t>(spans.size())};
  }
};

template <class T>
void Draw(const Scene& scene, InterpolationKind kind, const WarpImage<T>& src, const WarpImage<T>& dst) {
  // The first span belongs to firstRow, not to row 0, and the last row is inclusive. The rows
  // above firstRow must keep their background.
  const WarpBand band{src.data(),
                      src.size(),
                      src.step(),
                      dst.data(),
                      dst.step(),
                      src.format(),
                      kind,
                      scene.firstRow,
                      scene.dstSize().height - 1,
                      scene.spans.data()};
  const WarpPerspectiveCoeffs& c = scene.back;
  if (scene.bounds) return WarpPerspectiveRowsBounded(band, c, *scene.bounds);
  if (scene.affine()) return VORLINDE_DISPATCHED(WarpAffineRows)(band, {c.c00, c.c01, c.c02, c.c10, c.c11, c.c12});
  VORLINDE_DISPATCHED(WarpPerspectiveRows)(band, c);
}

// One of the three sums for the pixels of a span.
std::vector<double> Sums(const Scene& scene, int row, double perColumn, double perRow, double constant) {
  // Added up row by row rather than multiplied, since repeated additions round differently.
  double base = perRow * scene.firstRow + constant;
  for (int r = 0; r < row; ++r) base += perRow;
  // Affine rows add one column at a time. The others start with two sums, or three for an odd
  // count, and then add two columns to the sum before last: of five pixels, the fourth follows
  // from the second and the fifth from the third.
  const int count = scene.spans[row].x1 - scene.spans[row].x0 + 1, single = scene.affine() ? count : 2 + count % 2;
  std::vector<double> sums{perColumn * scene.spans[row].x0 + base};
  for (int i = 1; i < count; ++i) sums.push_back(i < single ? sums[i - 1] + perColumn : sums[i - 2] + 2 * perColumn);
  return sums;
}

template <class T>
void DrawPlainly(const Scene& scene, InterpolationKind kind, const WarpImage<T>& src, const WarpImage<T>& dst) {
  const WarpPerspectiveCoeffs& m = scene.back;
  // Above level 0, coordinates are narrowed to float except for the nearest and linear affine
  // rows, which stay in double.
  const bool toFloats = Fast() && (!scene.affine() || kind == CubicLagrange);
  // Only the fast bounded rows stop their linear cells at the bounds. Otherwise the last column
  // and row of the source are the limit.
  const WarpClipRect cells =
      Fast() && scene.bounds ? *scene.bounds : WarpClipRect{0, 0, src.size().width - 1, src.size().height - 1};
  for (int r = 0; r < std::ssize(scene.spans); ++r) {
    const auto xs = Sums(scene, r, m.c00, m.c01, m.c02), ys = Sums(scene, r, m.c10, m.c11, m.c12);
    const auto ws = Sums(scene, r, m.c20, m.c21, m.c22);
    for (int i = 0; i <= scene.spans[r].x1 - scene.spans[r].x0; ++i) {
      // Multiplies by the reciprocal instead of dividing, which can differ in the last bit: 49 *
      // (1 / 49.0) stays just below 1.
      double x = xs[i] * (1 / ws[i]), y = ys[i] * (1 / ws[i]);
      if (toFloats) x = ToFloat(x), y = ToFloat(y);
      if (scene.bounds && !scene.bounds->Contains({x, y})) continue;
      // At a tie such as 0.5, nearbyint takes the even sample 0, whereas adding a half and cutting
      // off takes sample 1.
      const auto nearest = [&](double p) -> int { return toFloats ? std::nearbyint(p) : p + 0.5; };
      for (int c = 0; c < src.channels(); ++c) {
        dst.set(scene.spans[r].x0 + i, scene.firstRow + r, c,
                kind == Nearest  ? src.get(nearest(x), nearest(y), c)
                : kind == Linear ? LinearSample(src, x, y, c, cells.xMax, cells.yMax)
                                 : CubicSample(src, x, y, c));
      }
    }
  }
}

// Odd and even, empty, of one block and of several.
const std::vector<WarpRowSpan> kSpans = {{0, 140}, {3, 3},  {9, 8},  {2, 3},    {5, 7},
                                         {1, 64},  {0, 64}, {7, -9}, {11, 139}, {1, 140}};

// The coefficients put points where rounding matters. In the second scene, column 140 lands on 14,
// the last column of the source. In the third it lands on -5e-8, within the 1e-7 that level 0
// allows. Around column 8900, floats are about 0.001 apart. In the last scene, numerator and
// denominator of x are both 0 at column 70, so x is NaN there.
const Scene kScenes[] = {
    {"turned", {50, 44}, {0.31, -0.27, 4.1, 0.27, 0.31, 0.3, 0, 0, 1}, 2, kSpans},
    {"tenths, corner to corner", {15, 10}, {0.1, 0, 0, 0, 1, 0, 0, 0, 1}, 0, kSpans},
    {"halves, just short of each pixel", {71, 6}, {-0.5, 0, 70 - 5e-8, 0, 0.5, 0.5 - 5e-8, 0, 0, 1}, 0, kSpans},
    {"smallest window", {4, 4}, {3.0 / 140, 0, 0, 0, 1.0 / 3, 0, 0, 0, 1}, 0, kSpans},
    {"far right, where floats are coarse", {9000, 4}, {1.013, 0, 8800.7, 0.02, 0, 0.1, 0, 0, 1}, 0, kSpans},
    {"tilted", {50, 44}, {-0.31, 0.27, -4.1, -0.27, -0.31, -0.3, -0.002, -0.01, -1.1}, 2, kSpans},
    {"tenths in pairs, corner to corner", {15, 10}, {0.3, 0, 0, 0, 3, 0, 0, 0, 3}, 0, kSpans},
    {"halves by a reciprocal", {6, 10}, {1.5, 0, 0, 0, 49, 0, 0, 0, 49}, 0, kSpans},
    {"bounded", {30, 20}, {0.31, -0.27, 4.1, 0.17, 1.3, -6, 0.002, 0.01, 1.1}, 2, kSpans, {{7, 2, 25, 15}}},
    {"on the bounds", {30, 20}, {0.25, 0, 0, 0, 1, 0, 0, 0, 1}, 0, kSpans, {{1, 1, 20, 6}}},
    {"across the horizon", {30, 20}, {1, 0, -70, 0.5, 1, -35, 0.125, 0, -8.75}, 0, kSpans, {{0, 0, 29, 19}}},
};

TEST(WarpRows, FollowTheirFormulasInAllFormats) {
  ForEachFormat([]<class T>(T, WarpLayout layout) {
    for (const Scene& scene : kScenes) {
      for (const Layout memory : {Layout{}, Layout{.padding = 7, .upwards = true, .guardBefore = true}}) {
        const WarpImage<T> src(scene.srcSize, layout, 1, memory), background(scene.dstSize(), layout, 9, memory);
        for (const InterpolationKind kind : kKinds) {
          SCOPED_TRACE(testing::Message() << scene.name << ", " << sizeof(T) << " bytes, kind " << int(kind));
          ForEachLevel([&] {
            // Both start from the same background, so pixels written outside the spans show as
            // differences.
            const WarpImage<T> expected = background, actual = background;
            DrawPlainly(scene, kind, src, expected);
            Draw(scene, kind, src, actual);
            actual.expectSameAs(expected);
          });
        }
      }
    }
  });
}

// The value at one point of a source that is 0 except for the given samples, from (left, top) on.
template <class T>
T SampleAt(InterpolationKind kind, WarpPoint point, int left, int top, std::vector<std::vector<T>> rows,
           WarpLayout layout = WarpLayout::C1) {
  const WarpImage<T> src({12, 12}, layout, 1), dst({1, 1}, layout, 2);
  src.fill([&](int x, int y, int) {
    // A negative offset wraps to a huge size_t, so one comparison covers both sides.
    return size_t(y - top) < rows.size() && size_t(x - left) < rows[0].size() ? rows[y - top][x - left] : 0;
  });
  // A map with nothing but constants takes the single pixel to the point. Its c22 of 1 selects the
  // affine rows.
  Draw({"", {}, {0, 0, point.x, 0, 0, point.y, 0, 0, 1}, 0, {{0, 0}}}, kind, src, dst);
  return dst.get(0, 0);
}

TEST(WarpRows, GiveTheValuesWorkedOutByHand) {
  ForEachLevel([] {
    EXPECT_EQ(SampleAt<uint8_t>(Linear, {2.1, 7.5}, 2, 7, {{255, 0}, {0, 255}}), Fast() ? 127 : 128);
    EXPECT_EQ(SampleAt<uint16_t>(Linear, {2.5, 7}, 2, 7, {{101, 102}}), Fast() ? 102 : 101);
    // Level 0 computes 1000 - 5e-5 from sample 5 and cuts it to 999. The fast levels start from
    // sample 4 and round to 1000.
    EXPECT_EQ(SampleAt<uint16_t>(Linear, {5 - 5e-8, 2}, 4, 2, {{0, 1000, 2000}}), Fast() ? 1000 : 999);
    EXPECT_EQ(std::bit_cast<uint32_t>(SampleAt<float>(Linear, {2.7, 5.3}, 2, 5, {{0.1, 0.2}, {0.3, 0.9}})),
              Fast() ? 0x3EAB851E : 0x3EAB851F);
    EXPECT_EQ(SampleAt<uint8_t>(CubicLagrange, {5.3, 7}, 4, 7, {{0, 255, 64, 128}}), Fast() ? 212 : 213);
    // The exact value is 2.5: level 0 adds a half and gets 3, the fast levels round to the even 2.
    EXPECT_EQ(SampleAt<uint16_t>(CubicLagrange, {5.5, 7}, 4, 7, {{5, 5, 0, 0}}), Fast() ? 2 : 3);
    // The window cannot start before column 0, so t is -0.5. The last two weights are then -0.3125
    // and 0.0625.
    EXPECT_EQ(SampleAt<float>(CubicLagrange, {0.5, 7}, 0, 7, {{0, 0, 1, 1}}), -0.25);
    // The infinite neighbour has weight 0 but still takes part, and infinity times 0 is NaN.
    EXPECT_TRUE(std::isnan(SampleAt<float>(Linear, {2, 2}, 2, 2, {{1, kInfinity}})));
    EXPECT_EQ(std::bit_cast<uint32_t>(SampleAt<float>(Nearest, {2, 2}, 2, 2, {{kSignallingNaN}})),
              std::bit_cast<uint32_t>(kSignallingNaN));
  });
}

TEST(WarpRows, AddTheRowsOfPlanarWindowsInAnotherOrder) {
  // The weights are -1/16, 9/16, 9/16, -1/16. The first and last row cancel, if they are added before the others.
  const std::vector<std::vector<float>> column = {{0x1p80}, {1}, {1}, {-0x1p80}};
  // In C4 the outer rows cancel first and leave 9/16 + 9/16. In P4 the middle rows are added to 2
  // to the power 76 and vanish.
  EXPECT_EQ(SampleAt<float>(CubicLagrange, {5, 5.5}, 5, 4, column, WarpLayout::C4), 1.125);
  EXPECT_EQ(SampleAt<float>(CubicLagrange, {5, 5.5}, 5, 4, column, WarpLayout::P4), 0);
}

TEST(WarpRows, ReadOnlyTheSourceWhereverThePointLies) {
  ForEachFormat([]<class T>(T, WarpLayout layout) {
    for (const bool guardBefore : {false, true}) {
      const WarpImage<T> src({5, 4}, layout, 1, {.guardBefore = guardBefore}), dst({3, 1}, layout, 2);
      // With a source of zeros, a result inside it can be 0, or NaN if the weights are not finite.
      // The destination starts at 7, so an unwritten last pixel fails too.
      src.fill([](int, int, int) { return 0; });
      for (const double far : {-1.0, 5.0, -3e9, 3e9, 1e300, -double{kInfinity}, double{kInfinity}, double{kNaN}}) {
        for (const InterpolationKind kind : kKinds) {
          // A denominator of 1 takes the affine rows, 2 and 0 the perspective ones. Dividing by 0
          // makes the coordinates infinite or NaN.
          for (const double denominator : {1, 2, 0}) {
            ForEachLevel([&] {
              dst.fill([](int, int, int) { return 7; });
              Draw({"", {}, {0, 0, far, 0, 0, far, 0, 0, denominator}, 0, {{0, 2}}}, kind, src, dst);
              ASSERT_TRUE(dst.get(2, 0) == 0 || std::isnan(dst.get(2, 0))) << far;
            });
          }
        }
      }
    }
  });
}

TEST(WarpRows, StayInsideARowWhoseLastColumnIsNoFloat) {
  // Above 2 to the power 24, floats hold only even integers. This odd column rounds to 16777220,
  // one past the end of the row.
  constexpr int32_t kLast = 16'777'219;
  const TestImage<uint8_t> src({kLast + 1, 4}, 1), dst({1, 1}, 1);
  const WarpRowSpan span{0, 0};
  for (int y = 0; y < 4; ++y) std::fill_n(src.row(y) + kLast - 3, 4, 200);
  // The left neighbour of the target is black, so a point that slips to it, or blends with it, no
  // longer gives 200.
  src.set(kLast - 1, 3, 0, 0);
  for (const InterpolationKind kind : kKinds) {
    ForEachLevel([&] {
      dst.set(0, 0, 0, 0);
      VORLINDE_DISPATCHED(WarpPerspectiveRows)
      ({src.data(), src.size(), src.step(), dst.data(), 1, WarpPixelFormat{}, kind, 0, 0, &span},
       {0, 0, kLast, 0, 0, 3, 0, 0, 1});
      EXPECT_EQ(dst.get(0, 0), 200);
    });
  }
}

}  // namespace
}  // namespace vorlinde::test
