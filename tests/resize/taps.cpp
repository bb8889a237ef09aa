/*
 * Holds the resize code against plain reference formulas at three depths. The weight builders are
 * compared with closed-form kernels computed in double. The dispatched kernels are then fed axes
 * made by PlacedTaps, and their output must equal, bit for bit, a scalar sum that adds the taps in
 * the same order. The whole-image functions are last compared, within a tolerance, with the
 * Lanczos definition summed pixel by pixel. Image tests run at each CPU level the machine offers,
 * with a fresh destination every time, so no level can pass on what another one wrote.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "resize/kernels.h"
#include "resize/weights.h"
#include "tests/support/image.h"
#include "tests/support/resize.h"

namespace vorlinde::test {
namespace {

// --- weights

using BuildWeights = void (*)(const float* fractions, int32_t count, float* weights);

// Asks the builder for a single fraction, so the result is one record of kTaps weights, first tap
// first.
template <int kTaps>
std::vector<float> Weights(BuildWeights build, float fraction) {
  std::vector<float> weights(kTaps);
  build(&fraction, 1, weights.data());
  return weights;
}

// The two-parameter family of cubics that the B-spline, Catmull-Rom and the one between them belong to.
double CubicKernel(double b, double c, double x) {
  x = std::abs(x);
  // At x = 0.5 with b = 0 and c = 0.5 this is (9 * 0.125 - 15 * 0.25 + 6) / 6 = 0.5625, the 9/16
  // expected below of Catmull-Rom halfway between two pixels.
  if (x < 1) return ((12 - 9 * b - 6 * c) * x * x * x + (-18 + 12 * b + 6 * c) * x * x + 6 - 2 * b) / 6;
  if (x < 2) {
    return ((-b - 6 * c) * x * x * x + (6 * b + 30 * c) * x * x + (-12 * b - 48 * c) * x + 8 * b + 24 * c) / 6;
  }
  return 0;
}

// The cubic through the nodes -1, 0, 1 and 2 that is 1 at one of them and 0 at the others.
double Lagrange(int node, double t) {
  double product = 1;
  for (int other = -1; other <= 2; ++other) {
    // Each factor is 0 at its own node and 1 at `node`. For node 0 and t = 0.5 the product is 1.5
    // * 0.5 * 0.75 = 0.5625.
    if (other != node) product *= (t - other) / (node - other);
  }
  return product;
}

TEST(Weights, CubicsFollowTheirKernels) {
  for (int i = 0; i <= 64; ++i) {
    // Sixty-fourths are exact in float, so builder and formula see the same position. Both ends, 0
    // and 1, are included.
    const float t = static_cast<float>(i) / 64;
    const auto lagrange = Weights<4>(BuildCubicLagrangeWeights, t), spline = Weights<4>(BuildCubicBSplineWeights, t),
               catmullRom = Weights<4>(BuildCubicCatmullRomWeights, t),
               between = Weights<4>(BuildCubicB05C03Weights, t);
    for (int tap = 0; tap < 4; ++tap) {
      // Tap 1 is the pixel at or before the position, so the taps lie at -1, 0, 1 and 2. For t =
      // 0.25 the distances are -1.25, -0.25, 0.75 and 1.75.
      const double distance = tap - 1 - t;
      EXPECT_NEAR(lagrange[tap], Lagrange(tap - 1, t), 1e-7) << t;
      EXPECT_NEAR(spline[tap], CubicKernel(1, 0, distance), 1e-7) << t;
      EXPECT_NEAR(catmullRom[tap], CubicKernel(0, 0.5, distance), 1e-7) << t;
      EXPECT_NEAR(between[tap], CubicKernel(0.5, 0.3, distance), 1e-7) << t;
    }
  }
}

TEST(Weights, CubicsAreExactWhereFloatsAre) {
  using Record = std::vector<float>;
  for (const auto build : {BuildCubicLagrangeWeights, BuildCubicCatmullRomWeights}) {
    EXPECT_EQ(Weights<4>(build, 0), (Record{0, 1, 0, 0}));
    // A fraction of 1 does occur: one just below 1 in double can round up to it in float, as in
    // PlacedTaps. The weight must then sit wholly on the next pixel.
    EXPECT_EQ(Weights<4>(build, 1), (Record{0, 0, 1, 0}));
    EXPECT_EQ(Weights<4>(build, 0.5f), (Record{-1 / 16.f, 9 / 16.f, 9 / 16.f, -1 / 16.f}));
  }
  EXPECT_EQ(Weights<4>(BuildCubicLagrangeWeights, 0.25f), (Record{-7 / 128.f, 105 / 128.f, 35 / 128.f, -5 / 128.f}));
  EXPECT_EQ(Weights<4>(BuildCubicCatmullRomWeights, 0.25f), (Record{-9 / 128.f, 111 / 128.f, 29 / 128.f, -3 / 128.f}));
  // Sixths have no exact float, so here the builder must arrive at the very float that the
  // division gives.
  EXPECT_EQ(Weights<4>(BuildCubicBSplineWeights, 0), (Record{1 / 6.f, 2 / 3.f, 1 / 6.f, 0}));
  EXPECT_EQ(Weights<4>(BuildCubicB05C03Weights, 0.5f), (Record{-13 / 480.f, 253 / 480.f, 253 / 480.f, -13 / 480.f}));
}

double Lanczos(double x) {
  const double angle = M_PI * std::abs(x);
  // The centre is split off because the quotient would be 0 / 0 there. At x = 0.5 the result is 3
  // * 1 * 0.5 / (pi / 2)^2, about 0.608.
  return x == 0 ? 1 : angle >= 3 * M_PI ? 0 : 3 * std::sin(angle) * std::sin(angle / 3) / (angle * angle);
}

TEST(Weights, LanczosFollowsItsKernelAndAddsUpToOne) {
  // The table has a sample every 0.01. Entries 300 to 303 lie at or beyond 3, where the kernel is
  // 0.
  for (int i = 0; i < 304; ++i) EXPECT_NEAR(LanczosKernelSamples[i], Lanczos(i / 100.0), 1e-7) << i;
  for (int i = 0; i <= 300; ++i) {
    const float t = static_cast<float>(i) / 300;
    const auto weights = Weights<6>(BuildLanczosWeights, t);
    double exact[6], exactSum = 0, sum = 0;
    // Six raw kernel values do not add up to exactly 1, so their sum is kept to normalise the
    // reference in the next loop.
    for (int tap = 0; tap < 6; ++tap) exactSum += exact[tap] = Lanczos(tap - 2 - t);
    for (int tap = 0; tap < 6; ++tap) {
      EXPECT_NEAR(weights[tap], exact[tap] / exactSum, 1e-4) << t;  // the table is read with straight lines
      sum += weights[tap];
    }
    EXPECT_NEAR(sum, 1, 3e-7) << t;
  }
  // On whole positions equality is demanded, so no small remainder may leak into the neighbouring
  // taps.
  EXPECT_EQ(Weights<6>(BuildLanczosWeights, 0), (std::vector<float>{0, 0, 1, 0, 0, 0}));
  EXPECT_EQ(Weights<6>(BuildLanczosWeights, 1), (std::vector<float>{0, 0, 0, 1, 0, 0}));
}

// --- kernels

constexpr ImageSize kSource{37, 31};

constexpr auto kCubicInterior = VORLINDE_DISPATCHED(CubicInterior);
constexpr auto kLanczosInterior = VORLINDE_DISPATCHED(LanczosInterior);
constexpr auto kLanczosClamped = VORLINDE_DISPATCHED(ResizeLanczosClamped);

using Kernel = decltype(kCubicInterior);

// `count` positions from `from` to `to`, both included.
struct PlacedTaps {
  // The axis gets pointers into both vectors, which therefore have to be declared, and so built,
  // before it. Weights may be overwritten later, but resizing a vector or copying the struct would
  // leave the axis pointing at the wrong memory.
  PlacedTaps(int taps, BuildWeights build, int32_t srcLength, int32_t count, double from, double to)
      : firstTap(count), weights(count * taps), axis{srcLength, count, taps, firstTap.data(), weights.data()} {
    for (int i = 0; i < count; ++i) {
      // A single position has no spacing, and count - 1 would divide by zero.
      const double position = count > 1 ? from + i * (to - from) / (count - 1) : from;
      const float fraction = static_cast<float>(position - std::floor(position));
      // Half of the taps lie at or before the position. With 4 taps, position 5.3 gives first tap
      // 4 and fraction 0.3; with 6 taps the first one is 3.
      firstTap[i] = static_cast<int32_t>(std::floor(position)) - (taps / 2 - 1);
      build(&fraction, 1, &weights[i * taps]);
    }
  }

  std::vector<int32_t> firstTap;
  std::vector<float> weights;
  ResizeAxis axis;
};

// One sample of a source row, filtered for column i. The weights of taps on or beyond an edge that is exceeded are
// added up, and that edge pixel comes last.
template <class T>
float FilterColumn(const TestImage<T>& src, int y, int sample, const ResizeAxis& columns, int i, bool backwards) {
  const int taps = columns.weightsEach, first = columns.firstTap[i], edge = first < 0 ? 0 : columns.srcLength - 1;
  // A window that ends exactly on the last column does not exceed it and is summed as any other.
  const bool exceeds = first < 0 || first + taps - 1 > edge;
  float edgeWeight = 0, sum = 0;
  for (int n = 0; n < taps; ++n) {
    // Adding the taps from the other end gives the same sum on paper but may round differently in
    // float, which a bitwise comparison would show.
    const int tap = backwards ? taps - 1 - n : n;
    const float weight = columns.weights[i * taps + tap];
    const int x = std::clamp(first + tap, 0, columns.srcLength - 1);
    // With first = -2 and 6 taps, taps 0, 1 and 2 all land on column 0. Their weights are added
    // first and multiplied once by that pixel, after columns 1 to 3 have been summed.
    if (exceeds && x == edge)
      edgeWeight += weight;
    else
      sum += weight * static_cast<float>(src.get(x, y, sample));
  }
  return exceeds ? sum + edgeWeight * static_cast<float>(src.get(edge, y, sample)) : sum;
}

template <class T>
void TestKernel(Kernel kernel, const ResizeAxis& columns, const ResizeAxis& rows) {
  // Each pixel type comes with a different memory layout. The padding of 5 bytes also puts rows of
  // wider samples at addresses that are not multiples of their size.
  const struct {
    PixelType type;
    Layout memory;
  } images[] = {
      {PixelType::C1, {.guardBefore = true}},
      {PixelType::C3, {.padding = 5}},
      {PixelType::C4x, {.missingSamples = 1}},
      {PixelType::C4, {.upwards = true}},
  };
  const int taps = rows.weightsEach;
  for (const auto& image : images) {
    SCOPED_TRACE(testing::Message() << "sample type " << int(kSampleType<T>) << ", pixel type " << int(image.type));
    const TestImage<T> src({columns.srcLength, rows.srcLength}, SamplesOf(image.type), image.memory),
        old({columns.count, rows.count}, SamplesOf(image.type), image.memory);
    FillRandom(src, 1);
    // Another seed than the source, so that a sample left alone cannot be mistaken for one copied
    // from the source.
    FillRandom(old, 2);
    // The reference has to add in the order of the kernel under test: from the last column tap to
    // the first for C1, except in the clamped Lanczos kernel.
    const bool backwards = image.type == PixelType::C1 && kernel.bodies[0] != L0::ResizeLanczosClamped;
    const TestImage<T> expected(old);
    expected.fill([&](int x, int y, int s) {
      // The sample of a C4x pixel that is no channel must keep its old value.
      if (s >= ChannelsOf(image.type)) return old.get(x, y, s);
      const bool firstRowLast = std::is_same_v<T, int16_t> && !(image.type == PixelType::C4x && s == 0);
      float sum = 0;
      for (int n = 0; n < taps; ++n) {
        // Where firstRowLast holds, 4 taps are added in the order 1, 2, 3, 0. The clamp only
        // matters for axes that reach beyond the source.
        const int tap = (n + firstRowLast) % taps, row = std::clamp(rows.firstTap[y] + tap, 0, rows.srcLength - 1);
        sum += FilterColumn(src, row, s, columns, x, backwards) * rows.weights[y * taps + tap];
      }
      return RoundResized<T>(sum);
    });
    ForEachLevel([&] {
      const TestImage<T> dst(old);
      const ResizePlane plane{src.data(), src.step(), dst.data(), dst.step()};
      Scratch heap;
      // A failed ASSERT leaves only this lambda; ForEachLevel looks for the fatal failure and
      // stops.
      ASSERT_EQ(kernel({{kSampleType<T>, image.type}, columns, rows}, {&plane, 1}, heap), Status::Ok);
      ExpectSameImage(expected, dst);
    });
  }
}

// An image of `size` between the positions `from` and `size - to`, made smaller, larger, and to a single pixel.
void TestKernel(Kernel kernel, int taps, BuildWeights build, double from, double to) {
  for (const ImageSize size : {ImageSize{29, 23}, ImageSize{70, 58}, ImageSize{4, 3}, ImageSize{1, 1}}) {
    SCOPED_TRACE(testing::Message() << "to " << size.width << " x " << size.height);
    // Here `to` is turned from a distance to the far edge into a position.
    const PlacedTaps columns(taps, build, kSource.width, size.width, from, kSource.width - to);
    const PlacedTaps rows(taps, build, kSource.height, size.height, from, kSource.height - to);
    TestKernel<uint8_t>(kernel, columns.axis, rows.axis);
    TestKernel<uint16_t>(kernel, columns.axis, rows.axis);
    TestKernel<int16_t>(kernel, columns.axis, rows.axis);
    TestKernel<float>(kernel, columns.axis, rows.axis);
  }
}

TEST(Taps, InteriorsAddTheirTapsInOrder) {
  // With 37 columns the last position is 34.99, so its taps are 33 to 36 and just fit. At 35 the
  // last tap would be 37, outside the source. Starting at 1 likewise puts the first tap on column
  // 0.
  TestKernel(kCubicInterior, 4, BuildCubicLagrangeWeights, 1, 2.01);
  TestKernel(kCubicInterior, 4, BuildCubicBSplineWeights, 5.3, 9);
  // Six taps need one more pixel on either side: position 2 starts at column 0, and 33.99 ends at
  // column 36.
  TestKernel(kLanczosInterior, 6, BuildLanczosWeights, 2, 3.01);
}

TEST(Taps, LanczosAddsItsTapsInOrderAndRepeatsTheEdges) {
  TestKernel(kLanczosClamped, 6, BuildLanczosWeights, 2, 3.01);
  // From the first pixel to the last: the taps begin at -2 and end three columns beyond the edge.
  TestKernel(kLanczosClamped, 6, BuildLanczosWeights, 0, 1);
}

// One row whose columns weigh a sample of 1 with any float, so that this float is the sum to be rounded.
template <class T>
void TestRounding() {
  std::vector<float> sums{-70000, -300, 300, 70000};
  for (const float half : {0.5f, 1.5f, 2.5f, 3.5f, 7.5f, 254.5f, 255.5f, 32767.5f, 32768.5f, 65534.5f}) {
    float sum = half;
    // Starts eight floats below the half, so the 16 steps that follow cover 8 floats below it, the
    // half itself and 7 above, each with both signs.
    for (int i = 0; i < 8; ++i) sum = std::nextafter(sum, 0.0f);
    for (int i = 0; i < 16; ++i, sum = std::nextafter(sum, 1e9f)) sums.insert(sums.end(), {sum, -sum});
  }
  const int count = static_cast<int>(sums.size());
  // All columns and the one row stand at position 1, where the fraction is 0 and the weights are
  // exactly 0, 1, 0, 0.
  PlacedTaps columns(4, BuildCubicLagrangeWeights, 4, count, 1, 1), rows(4, BuildCubicLagrangeWeights, 4, 1, 1, 1);
  // Replaces the single 1, so with a source of ones and a row weight of 1 the kernel's sum is
  // exactly sums[i].
  for (int i = 0; i < count; ++i) columns.weights[i * 4 + 1] = sums[i];
  const TestImage<T> src({4, 4}, 1), expected({count, 1}, 1);
  src.fill([](int, int, int) { return 1; });
  expected.fill([&](int x, int, int) { return RoundResized<T>(sums[x]); });
  ForEachLevel([&] {
    const TestImage<T> dst({count, 1}, 1);
    const ResizePlane plane{src.data(), src.step(), dst.data(), dst.step()};
    Scratch heap;
    kCubicInterior({{kSampleType<T>, PixelType::C1}, columns.axis, rows.axis}, {&plane, 1}, heap);
    ExpectSameImage(expected, dst);
  });
}

TEST(Taps, RoundHalvesAwayFromZeroAndSaturate) {
  TestRounding<uint8_t>();
  TestRounding<uint16_t>();
  TestRounding<int16_t>();
}

// --- whole images

// The definition: 6 x 6 pixels around each position, repeated beyond the edges of the image, not of the rectangle.
template <class T, class Resize>
void TestWholeImage(Resize resize, double tolerance) {
  const TestImage<T> src(kSource, 4, {.padding = 4});
  FillRandom(src);
  // The whole image, a part inside it, and its bottom right corner. Taps around the second still
  // find real pixels outside the rectangle.
  for (const ImageRect& rect : {ImageRect{0, 0, 37, 31}, ImageRect{1, 9, 20, 22}, ImageRect{34, 29, 3, 2}}) {
    for (const double factor : {0.45, 1.0, 2.3}) {
      SCOPED_TRACE(testing::Message() << "column " << rect.x << ", factor " << factor);
      // The small addend keeps a product that rounding left just under a whole number from losing
      // a pixel. The corner's height needs the lower limit: 2 * 0.45 = 0.9 would become 0.
      const ImageSize size{static_cast<int>(rect.width * factor + 1e-7),
                           std::max(static_cast<int>(rect.height * factor + 1e-7), 1)};
      const auto position = [&](int i, int32_t start, int32_t count) {
        // Divides by the unrounded length: 20 columns at factor 2.3 put column i at i * 19 / 45,
        // so column 45 falls on the last one. A product of 1 or less has no usable spacing and
        // stays at the start.
        return start + (count * factor > 1 ? i * (count - 1) / (count * factor - 1) : 0);
      };
      const TestImage<T> expected(size, 4);
      expected.fill([&](int x, int y, int s) {
        const double u = position(x, rect.x, rect.width), v = position(y, rect.y, rect.height);
        const int left = static_cast<int>(u + 1e-7) - 2, top = static_cast<int>(v + 1e-7) - 2;
        double sum = 0, weights = 0;
        for (int row = top; row < top + 6; ++row) {
          for (int column = left; column < left + 6; ++column) {
            // The weight belongs to the unclamped place of the tap, while its sample comes from
            // the nearest pixel of the image.
            const double weight = Lanczos(column - u) * Lanczos(row - v);
            const int nearestX = std::clamp(column, 0, kSource.width - 1),
                      nearestY = std::clamp(row, 0, kSource.height - 1);
            sum += weight * src.get(nearestX, nearestY, s);
            weights += weight;
          }
        }
        // Negative lobes can carry the quotient outside 0 to 255, so it is clamped before the
        // cast.
        return static_cast<T>(std::is_integral_v<T> ? std::clamp(std::round(sum / weights), 0.0, 255.0)
                                                    : sum / weights);
      });
      ForEachLevel([&] {
        const TestImage<T> dst(size, 4);
        ASSERT_EQ(resize(src.data(), kSource, src.step(), &rect, dst.data(), dst.step(), size, factor, factor,
                         InterpolationKind::Lanczos3),
                  Status::Ok);
        ExpectSameImage(expected, dst, tolerance);
      });
    }
  }
}

TEST(Lanczos, ResizesWholeImages) {
  // The reference works in double with exact sines, so bytes may be off by one step, and floats,
  // filled with 0 to 1, by 5e-4.
  TestWholeImage<uint8_t>(Resize_U8C4, 1);
  TestWholeImage<float>(Resize_F32C4, 5e-4);
}

}  // namespace
}  // namespace vorlinde::test
