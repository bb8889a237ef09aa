/*
 * Compares resizes with a plain model that computes each destination sample alone. Taps works out
 * for one axis which source pixels each destination position uses, Interpolate combines the taps
 * of a column and a row into a sample, and the tests compare an image filled that way with what
 * ResizeFront writes. The model has no Lanczos, which is checked by agreement with itself, by its
 * fallbacks and by single values. Further tests do without the model: they check polynomials,
 * shifts, planes, work in place, offsets beyond 32 bits, and the order and effect of refusals.
 */
#include "resize/resize.h"

#include <gtest/gtest.h>
#include <sys/mman.h>

#include <algorithm>
#include <cmath>
#include <functional>
#include <limits>
#include <random>
#include <type_traits>
#include <vector>

#include "tests/support/heap.h"
#include "tests/support/image.h"
#include "tests/support/interference.h"
#include "tests/support/resize.h"

namespace vorlinde::test {
namespace {

constexpr InterpolationKind kNearest = InterpolationKind::Nearest, kLinear = InterpolationKind::Linear,
                            kCubic = InterpolationKind::CubicLagrange, kLanczos = InterpolationKind::Lanczos3;

ImageRect Whole(ImageSize size) { return {0, 0, size.width, size.height}; }

// --- every pixel on its own, in plain arithmetic

struct Tap {
  int first;    // of the taps
  double part;  // linear: the second tap's; cubic: the position, which is 0 at the second tap
};

// Where the columns of a destination lie in the source, by the rules for edges; the same for rows.
std::vector<Tap> Taps(InterpolationKind interpolation, int start, int count, int length, int dstCount) {
  const double factor = double(dstCount) / count, scaled = count * factor;
  // Nearest steps by source pixels per destination pixel, while the other kinds put the first and
  // last pixels of both sides on each other: 5 columns to 17 step by 4 / 16 = 0.25. A single
  // destination pixel gets a step of 0, which avoids dividing by zero.
  const double step = interpolation == kNearest ? 1 / factor : scaled > 1 ? (count - 1) / (scaled - 1) : 0;
  // Nearest samples at the centres of destination pixels. For 10 columns to 4 the step is 2.5 and
  // the positions are 1.25, 3.75, 6.25 and 8.75, which pick columns 1, 3, 6 and 8.
  double position = interpolation == kNearest ? step / 2 : 0;
  std::vector<Tap> taps;
  for (int i = 0; i < dstCount; ++i, position += step) {
    // Repeated addition may leave a position a hair below a whole number, and the 1e-7 still
    // counts it as that number. The index is relative to the rectangle, but the column is one of
    // the whole image, so the edge rules below concern the image; taps may lie outside the
    // rectangle.
    const int index = int(position + 1e-7), column = start + index;
    if (interpolation == kNearest) {
      taps.push_back({column, 0});
    } else if (interpolation == kLinear) {
      // The last column has no right neighbour, so the pair moves one to the left and its second
      // tap gets the full weight. This needs at least two columns.
      taps.push_back(column == length - 1 ? Tap{column - 1, 1} : Tap{column, position - index});
    } else if (column == length - 1) {
      // The four taps end at the last column, and position 2, counted from the second tap, is the
      // last tap itself.
      taps.push_back({column - 3, 2});
    } else {
      // Four taps normally start one column before the position. At column 0 they move right and
      // at the last but one they move left, so that they stay inside, and the position moves the
      // other way: it lies in -1 to 0 at the left and in 1 to 2 at the right. With a length of 4,
      // the taps start at column 0 everywhere.
      const int moved = column == 0 ? 1 : column == length - 2 ? -1 : 0;
      taps.push_back({column + moved - 1, position - (index + moved)});
    }
  }
  return taps;
}

int Weight(double part) { return int(part * 16384 + 1e-7); }

// These are the factors of the first, second and third differences of four taps at positions -1,
// 0, 1 and 2. At t = 0 they are 1, 0 and 0, which yields the second tap; at t = 2 they are 3, 3
// and 1, which yields the fourth.
struct Newton {
  float k1, k2, k3;
  // Members are initialised in the order of their declaration, and k2 reads k1 as k3 reads k2, so
  // the declaration must keep this order.
  explicit Newton(float t) : k1(1 + t), k2(t * k1 * 0.5f), k3((t - 1) * k2 / 3) {}
};

// A destination sample; at(column, row) gives those of the source.
template <class Sample, class At>
Sample Interpolate(InterpolationKind interpolation, At at, Tap x, Tap y) {
  if (interpolation == kNearest) return at(x.first, y.first);
  if (interpolation == kCubic) {
    const Newton across(x.part), down(y.part);
    float rows[4];
    for (int row = 0; row < 4; ++row) {
      const float a = at(x.first, y.first + row), b = at(x.first + 1, y.first + row),
                  c = at(x.first + 2, y.first + row), d = at(x.first + 3, y.first + row);
      // These are the differences b - a, c - 2b + a and d - 3c + 3b - a. The comparison with the
      // resized image is exact, so the grouping matters: another one could round differently in
      // float.
      const float d1 = b - a, d2 = (c - b) - d1, d3 = (((b - c) - c) + d) - d2;
      rows[row] = ((a + d3 * across.k3) + d2 * across.k2) + d1 * across.k1;
    }
    const auto [a, b, c, d] = rows;
    // The same differences as in a row, but grouped in another way, and below the first tap is
    // added last. The two directions must not be merged into one helper, since their roundings
    // differ.
    const float d1 = b - a, d2 = (c - d1) - b, d3 = (((d - d2) - c) - c) + b;
    return RoundResized<Sample>(((d3 * down.k3 + d2 * down.k2) + d1 * down.k1) + a);
  }
  const Sample samples[2][2] = {{at(x.first, y.first), at(x.first + 1, y.first)},
                                {at(x.first, y.first + 1), at(x.first + 1, y.first + 1)}};
  if constexpr (std::is_floating_point_v<Sample>) {
    // Across, the difference of the samples is scaled; down, both rows are weighted and added. In
    // float the two forms do not always agree in the last digit.
    const auto across = [&](const Sample* s) { return s[0] + (s[1] - s[0]) * float(x.part); };
    return across(samples[0]) * (1 - float(y.part)) + across(samples[1]) * float(y.part);
  } else {
    // Bytes keep 6 fraction bits after the first direction, and 16-bit samples are rounded to
    // whole numbers there. Halfway between 10 and 11, bytes carry on 672, which is 10.5 * 64,
    // while 16-bit samples carry on 11. The second shift takes out the 14 bits of the weight
    // together with the kept ones.
    constexpr int kKeptBits = sizeof(Sample) == 1 ? 6 : 0;  // between the two directions
    const auto blend = [](int64_t a, int64_t b, int weight, int shift) {
      // The two weights add up to 16384, so equal samples stay as they are. Half of the divisor is
      // added before the shift, which rounds halves up, for negative samples too: -10.5 becomes
      // -10.
      return (a * (16384 - weight) + b * weight + (int64_t{1} << (shift - 1))) >> shift;
    };
    const auto across = [&](const Sample* s) { return blend(s[0], s[1], Weight(x.part), 14 - kKeptBits); };
    return Sample(blend(across(samples[0]), across(samples[1]), Weight(y.part), 14 + kKeptBits));
  }
}

struct ResizeCase {
  ImageSize src;
  ImageRect rect;
  ImageSize dst;
};

// Besides enlarging, shrinking and equal sizes, there are rectangles inside an image, a single
// destination pixel, and a rectangle of only the last corner pixel, where the step of linear and
// cubic is 0 and each destination pixel repeats that corner.
constexpr ResizeCase kCases[] = {
    {{4, 4}, {0, 0, 4, 4}, {8, 8}},      {{5, 7}, {0, 0, 5, 7}, {5, 7}},       {{13, 6}, {0, 0, 13, 6}, {40, 23}},
    {{37, 64}, {0, 0, 37, 64}, {9, 31}}, {{64, 37}, {0, 0, 64, 37}, {31, 5}},  {{9, 8}, {2, 3, 5, 4}, {17, 9}},
    {{20, 9}, {7, 0, 13, 9}, {1, 1}},    {{16, 5}, {15, 4, 1, 1}, {3, 2}},     {{101, 11}, {1, 2, 99, 9}, {100, 8}},
    {{8, 12}, {0, 0, 8, 12}, {19, 11}},  {{518, 4}, {0, 0, 518, 4}, {2091, 4}}};

template <class Sample>
class ResizeSamples : public testing::Test {};
using SampleTypes = testing::Types<uint8_t, uint16_t, int16_t, float>;
TYPED_TEST_SUITE(ResizeSamples, SampleTypes);

TYPED_TEST(ResizeSamples, EveryPixelIsAsComputedAlone) {
  using Sample = TypeParam;
  // Three-sample pixels may stand in four-sample images, whose fourth samples are neither read nor written.
  const struct {
    int samples;
    ResizeLayout layout;
  } formats[] = {{1, ResizeLayout::C1}, {3, ResizeLayout::C3}, {4, ResizeLayout::C3}, {4, ResizeLayout::C4}};
  for (const InterpolationKind interpolation : {kNearest, kLinear, kCubic}) {
    for (const auto& format : formats) {
      for (const ResizeCase& c : kCases) {
        SCOPED_TRACE(testing::Message() << "interpolation " << int(interpolation) << ", " << format.samples
                                        << " samples, layout " << int(format.layout) << ", " << c.src.width << " x "
                                        << c.src.height << " to " << c.dst.width << " x " << c.dst.height);
        const bool upwards = c.dst.width % 2 == 0;
        // This is 1 for three samples in a step of four and 0 otherwise. The source gets it only
        // where its rows do not run upwards, so there are also runs with a real fourth sample that
        // must be ignored.
        const int missing = format.samples - int(format.layout);
        const TestImage<Sample> src(c.src, format.samples,
                                    {.padding = 3, .upwards = upwards, .missingSamples = upwards ? 0 : missing});
        const TestImage<Sample> expected(c.dst, format.samples, {.missingSamples = missing});
        FillRandom(src);
        const auto columns = Taps(interpolation, c.rect.x, c.rect.width, c.src.width, c.dst.width);
        const auto rows = Taps(interpolation, c.rect.y, c.rect.height, c.src.height, c.dst.height);
        expected.fill([&](int x, int y, int s) {
          // Only the fourth sample of a C3 pixel in a step of four has this number. It must still
          // hold the 7 that dst is filled with below.
          if (s == int(format.layout)) return Sample(7);
          const auto at = [&](int column, int row) { return src.get(column, row, s); };
          return Interpolate<Sample>(interpolation, at, columns[x], rows[y]);
        });
        ForEachLevel([&] {
          const TestImage<Sample> dst(c.dst, format.samples, {.padding = 5, .missingSamples = missing});
          dst.fill([](int, int, int) { return Sample(7); });
          ResizeRequest request = Request(src, c.rect, dst, interpolation);
          // The sample count of the images does not tell C3 from C4 when pixels are four samples
          // apart, so the layout is set here.
          request.layout = format.layout;
          WithTraps([&] { ASSERT_EQ(ResizeFront(request), Status::Ok); });
          ExpectSameImage(expected, dst);
        });
        // An ASSERT inside a lambda leaves only that lambda; without this, one error would be
        // repeated for the remaining cases.
        if (this->HasFatalFailure()) return;
      }
    }
  }
}

// Four-byte pixels are estimated first. Only about one sample in 100,000 lies so near to a half that the estimate alone
// would be wrong, so this takes many.
TEST(Resize, EstimatedCubicIsExact) {
  // The seed is fixed, so each run of the test sees the same images. The patterns share this
  // generator by reference, and it runs on from one size to the next.
  std::mt19937 random(1);
  const struct {
    const char* name;
    // Called once for each sample. In the ramps, sample 0 changes only down the image and sample 3
    // only across, with jumps where the value wraps at 256. The hardest pattern picks one bit of a
    // 16-bit mask by the position modulo 4, with one mask for the first two samples and another
    // for the last two.
    std::function<int(int x, int y, int s)> value;
  } patterns[] = {
      {"noise", [&](int, int, int) { return random() % 256; }},
      {"flat areas", [](int x, int y, int s) { return (x / 9 * 37 + y / 7 * 101 + s * 85) % 256; }},
      {"ramps", [](int x, int y, int s) { return (x * s + y * (3 - s)) % 256; }},
      {"edges", [&](int, int, int) { return random() % 2 * 255; }},
      // The 4 x 4 images of 0 and 255 that need the widest margins at 203 x 150: between the middle rows, and outside.
      {"hardest", [](int x, int y, int s) { return ((s < 2 ? 0xBD2F : 0x1B53) >> (y % 4 * 4 + x % 4) & 1) * 255; }}};
  // The step follows from the sizes less one: 81 to 401 gives 80 / 400 = 1 / 5, and 11 to 201
  // gives 10 / 200 = 1 / 20, which does reach 0.5.
  const struct {
    ImageSize src, dst;
  } sizes[] = {{{61, 47}, {331, 212}},
               {{397, 301}, {262, 190}},
               {{4, 4}, {203, 150}},     // most pixels lie outside their middle taps
               {{81, 61}, {401, 301}},   // fifths
               {{11, 11}, {201, 201}}};  // twentieths, so some are exactly halfway
  for (const auto& pattern : patterns) {
    for (const auto& size : sizes) {
      SCOPED_TRACE(testing::Message() << pattern.name << ", width " << size.src.width << " to " << size.dst.width);
      const TestImage<uint8_t> src(size.src, 4, {.upwards = size.dst.width % 2 == 0}), expected(size.dst, 4);
      src.fill(pattern.value);
      const auto columns = Taps(kCubic, 0, size.src.width, size.src.width, size.dst.width);
      const auto rows = Taps(kCubic, 0, size.src.height, size.src.height, size.dst.height);
      expected.fill([&](int x, int y, int s) {
        const auto at = [&](int column, int row) { return src.get(column, row, s); };
        return Interpolate<uint8_t>(kCubic, at, columns[x], rows[y]);
      });
      ForEachLevel([&] {
        const TestImage<uint8_t> dst(size.dst, 4, {.padding = 5});
        WithTraps([&] { ASSERT_EQ(ResizeFront(Request(src, Whole(size.src), dst, kCubic)), Status::Ok); });
        ExpectSameImage(expected, dst);
      });
    }
  }
}

// The result is written over its own source, so no row or pixel may be overwritten while a later
// one still needs it. A resize into separate memory tells what must come out.
TYPED_TEST(ResizeSamples, ShrinksInPlace) {
  const ImageSize size{90, 40};
  const ImageRect all = Whole(size);
  for (const InterpolationKind interpolation : {kNearest, kLinear, kCubic, kLanczos}) {
    for (const int samples : {1, 3, 4}) {
      // Losing just one row or column is the tightest case, since the writing then stays close
      // behind the reading.
      for (const ImageSize dstSize : {ImageSize{90, 39}, {89, 40}, {61, 38}, {8, 8}}) {
        SCOPED_TRACE(testing::Message() << "interpolation " << int(interpolation) << ", " << samples
                                        << " samples, width " << dstSize.width);
        const TestImage<TypeParam> src(size, samples, {.padding = 4, .upwards = dstSize.width % 2 == 0});
        const TestImage<TypeParam> expected(dstSize, samples), result(dstSize, samples);
        FillRandom(src);
        ForEachLevel([&] {
          WithTraps([&] { ASSERT_EQ(ResizeFront(Request(src, all, expected, interpolation)), Status::Ok); });
          // The resize destroys its source, so each run needs a new image.
          const TestImage<TypeParam> image(src);
          // The request takes the size and the factors from expected. Only the address and the
          // step are then replaced, by those of the source, whose rows may run upwards.
          ResizeRequest request = Request(image, all, expected, interpolation);
          request.dst = image.data();
          request.dstStep = image.step();
          ASSERT_EQ(ResizeFront(request), Status::Ok);
          // The result fills just the first corner of the larger image and is taken out for the
          // comparison.
          result.fill([&](int x, int y, int s) { return image.get(x, y, s); });
          ExpectSameImage(expected, result);
        });
      }
    }
  }
}

TYPED_TEST(ResizeSamples, PlanesAreResizedAlike) {
  using Sample = TypeParam;
  const ImageSize size{11, 9}, dstSize{17, 6};
  const ImageRect rect{1, 2, 10, 6};
  for (const ResizeLayout layout : {ResizeLayout::C3, ResizeLayout::C4}) {
    std::vector<TestImage<Sample>> src, dst, expected;
    const void* srcPlanes[4];
    void* dstPlanes[4];
    for (auto* images : {&src, &dst, &expected}) images->reserve(4);  // they stay where they are
    for (int plane = 0; plane < int(layout); ++plane) {
      // Each plane has its own seed, so planes that are mixed up do not compare equal.
      FillRandom(src.emplace_back(size, 1), plane);
      dst.emplace_back(dstSize, 1);
      srcPlanes[plane] = src[plane].data();
      dstPlanes[plane] = dst[plane].data();
      ASSERT_EQ(ResizeFront(Request(src[plane], rect, expected.emplace_back(dstSize, 1), kLinear)), Status::Ok);
    }
    ResizeRequest request = Request(src[0], rect, dst[0], kLinear);
    request.src = srcPlanes;
    request.dst = dstPlanes;
    request.planar = true;
    request.layout = layout;
    ASSERT_EQ(ResizeFront(request), Status::Ok);
    for (int plane = 0; plane < int(layout); ++plane) ExpectSameImage(expected[plane], dst[plane]);

    const int last = int(layout) - 1;
    // The last plane is the one to test, because a check of only the first pointer, or of three
    // for C4, would miss it.
    dstPlanes[last] = nullptr;
    EXPECT_EQ(ResizeFront(request), Status::NullPointer);
    // The destination is made valid again, so the next refusal can only come from the source.
    dstPlanes[last] = dst[last].data();
    srcPlanes[last] = nullptr;
    EXPECT_EQ(ResizeFront(request), Status::NullPointer);
  }
}

TYPED_TEST(ResizeSamples, EveryAllocationIsChecked) {
  const ImageRect all{0, 0, 11, 9};
  for (const InterpolationKind interpolation : {kNearest, kLinear, kCubic, kLanczos}) {
    for (const int samples : {1, 3, 4}) {
      // At 17 the step is 10 / 16, and column 4 lies at 2.5. At 18 it is 10 / 17, whose multiples
      // never end in a half.
      for (const int width : {17, 18}) {  // only at 18 does no column lie halfway, and the cubic is estimated
        const TestImage<TypeParam> src({11, 9}, samples), dst({width, 6}, samples), old(dst);
        FillRandom(src);
        ExpectEveryAllocationChecked([&] { return ResizeFront(Request(src, all, dst, interpolation)); },
                                     [&] { ExpectSameImage(old, dst); });
      }
    }
  }
}

// --- what a resize means

// A polynomial that an interpolation reproduces, at the places where destination pixels lie.
TEST(Resize, ReproducesPolynomials) {
  const ImageSize size{12, 10}, dstSize{29, 33};
  const struct {
    InterpolationKind interpolation;
    int degree;
  } cases[] = {{kLinear, 1}, {kCubic, 3}};
  for (const auto& c : cases) {
    const auto value = [&](double x, double y) {
      // Linear is exact for degree 1 and cubic for degree 3, also at the edges, where the taps
      // move but still lie on the same polynomial.
      return 1 + std::pow(x / 8 - 0.5, c.degree) - std::pow(y / 9, c.degree);
    };
    const TestImage<float> src(size, 4), dst(dstSize, 4), expected(dstSize, 4);
    src.fill([&](int x, int y, int s) { return float(s + value(x, y)); });
    // The factors 11 / 28 and 9 / 32 are the sizes less one, as the first and last pixels of both
    // images coincide. The sample number is added to tell the four samples apart.
    expected.fill([&](int x, int y, int s) { return float(s + value(x * 11.0 / 28, y * 9.0 / 32)); });
    const ImageRect all = Whole(size);
    ASSERT_EQ(Resize_F32C4(src.data(), size, src.step(), &all, dst.data(), dst.step(), dstSize, 29.0 / 12, 33.0 / 10,
                           c.interpolation),
              Status::Ok);
    ExpectSameImage(expected, dst, 2e-5);
  }
}

TEST(Resize, WritesOnlyWhatTheRectangleReaches) {
  const TestImage<uint8_t> src({10, 10}, 4);
  FillRandom(src);
  const ImageRect all = Whole(src.size());
  for (const InterpolationKind interpolation : {kNearest, kLinear, kCubic}) {
    // Ten pixels at 1.5 reach 15. Both images must agree there, so a larger destination neither
    // stretches the result nor gets its remaining pixels written.
    const TestImage<uint8_t> dst({20, 20}, 4), exact({15, 15}, 4);
    dst.fill([](int, int, int) { return 7; });
    for (const auto* image : {&dst, &exact}) {
      ASSERT_EQ(Resize_U8C4(src.data(), src.size(), src.step(), &all, image->data(), image->step(), image->size(), 1.5,
                            1.5, interpolation),
                Status::Ok);
    }
    for (int y = 0; y < 20; ++y) {
      for (int x = 0; x < 20; ++x) ASSERT_EQ(dst.get(x, y), x < 15 && y < 15 ? exact.get(x, y) : 7) << x << ", " << y;
    }
  }
}

// Sources that are too small for a filter get the next simpler one.
TEST(Resize, SuitsTheFilterToTheSource) {
  // The shorter side decides for both directions: cubic needs 4 pixels and linear 2. Lanczos with
  // 7 becomes cubic, and with 3 it goes down two steps to linear.
  const struct {
    ImageSize size;
    InterpolationKind wanted, used;
  } cases[] = {{{3, 50}, kCubic, kLinear},   {{50, 3}, kCubic, kLinear},  {{1, 50}, kCubic, kNearest},
               {{50, 1}, kLinear, kNearest}, {{1, 1}, kLinear, kNearest}, {{3, 3}, kNearest, kNearest},
               {{7, 50}, kLanczos, kCubic},  {{50, 7}, kLanczos, kCubic}, {{3, 50}, kLanczos, kLinear}};
  for (const auto& c : cases) {
    const TestImage<uint8_t> src(c.size, 4), dst({30, 20}, 4), expected({30, 20}, 4);
    FillRandom(src);
    const ImageRect all = Whole(c.size);
    const auto columns = Taps(c.used, 0, c.size.width, c.size.width, 30);
    const auto rows = Taps(c.used, 0, c.size.height, c.size.height, 20);
    expected.fill([&](int x, int y, int s) {
      return Interpolate<uint8_t>(
          c.used, [&](int column, int row) { return src.get(column, row, s); }, columns[x], rows[y]);
    });
    ASSERT_EQ(ResizeFront(Request(src, all, dst, c.wanted)), Status::Ok);
    ExpectSameImage(expected, dst);
  }
}

// Between two pixels, only Lanczos has a third tap on either side.
TEST(Resize, EightPixelsSufficeForLanczos) {
  const TestImage<float> src({8, 8}, 1), dst({15, 8}, 1);
  // The step is 7 / 14, so column 7 lies at 3.5 and its six taps are columns 1 to 6. Only column 1
  // is not zero, so the result is the weight of the outermost tap: 0.0243 at distance 2.5, divided
  // by the weights' sum of 0.9943. The four taps of a cubic would give 0.
  src.fill([](int x, int, int) { return float(x == 1); });
  ASSERT_EQ(ResizeFront(Request(src, Whole(src.size()), dst, kLanczos)), Status::Ok);
  EXPECT_NEAR(dst.get(7, 4), 0.0245, 1e-4);
}

// Factors that are steps between source pixels, and shifted positions, also out of the image.
TEST(Resize, StepsAndShifts) {
  const TestImage<float> src({10, 10}, 1);
  const TestImage<float> turned(src.size(), 1);
  // Each sample holds its own position, so the result shows directly where the resize has looked.
  // The images are constant in the other direction, which therefore cannot affect the values.
  src.fill([](int x, int, int) { return float(x); });
  turned.fill([](int, int y, int) { return float(y); });
  const ImageRect all = Whole(src.size());
  // A shift moves the positions but not their number. Linear at step 3 has the positions 0, 3, 6
  // and 9; shifted by 1.5, they become 1.5, 4.5, 7.5 and 10.5, and the last is held at 9. Even
  // 1e300 must end at an edge and not overflow an index.
  const struct {
    InterpolationKind interpolation;
    double step, shift;
    std::vector<float> columns;  // -1 where nothing is written
  } cases[] = {
      {kNearest, 2.5, 0, {1, 3, 6, 8, -1, -1}},    {kLinear, 2.5, 0, {0, 2.5, 5, 7.5, -1, -1}},
      {kLinear, 0.5, 0, {0, 0.5, 1, 1.5, 2, 2.5}}, {kLinear, 3, 1.5, {1.5, 4.5, 7.5, 9, -1, -1}},
      {kLinear, 2, -3, {0, 0, 1, 3, 5, -1}},       {kCubic, 3, 1.5, {1.5, 4.5, 7.5, 9, -1, -1}},
      {kNearest, 30, 0, {9, -1, -1, -1, -1, -1}},  {kNearest, 4, 1e300, {9, 9, -1, -1, -1, -1}},
      {kLinear, 4, -1e300, {0, 0, 0, -1, -1, -1}},
  };
  for (const auto& c : cases) {
    for (const bool down : {false, true}) {
      SCOPED_TRACE(testing::Message() << "case " << &c - cases << (down ? ", rows" : ", columns"));
      const TestImage<float> dst(down ? ImageSize{1, 6} : ImageSize{6, 1}, 1);
      dst.fill([](int, int, int) { return -1; });
      ResizeRequest request = Request(down ? turned : src, all, dst, c.interpolation);
      request.coordinateMode = ResizeCoordinateMode::SourceSteps;
      (down ? request.yFactor : request.xFactor) = c.step;
      (down ? request.yShift : request.xShift) = c.shift;
      ASSERT_EQ(ResizeFront(request), Status::Ok);
      for (int i = 0; i < 6; ++i) EXPECT_FLOAT_EQ(down ? dst.get(0, i) : dst.get(i, 0), c.columns[i]) << i;
    }
  }
}

// The centre of the only destination pixel may lie behind the last source pixel.
TEST(Resize, NearestStaysInsideTheImage) {
  const TestImage<uint8_t> src({1, 3}, 4), dst({1, 3}, 4);
  FillRandom(src);
  const ImageRect all = Whole(src.size());
  // The factor 0.5 makes a step of 2, whose centre is 1, but column 0 is the only one.
  ASSERT_EQ(Resize_U8C4(src.data(), src.size(), src.step(), &all, dst.data(), dst.step(), dst.size(), 0.5, 1, kNearest),
            Status::Ok);
  ExpectSameImage(src, dst);
}

TEST(Resize, ReadsBeyondTwoGigabytes) {
  // The last row starts at 3999 * 2^20 = 4,193,255,424 bytes, beyond signed 32 bits. The mapping
  // is anonymous, so pages that were not written read as zero and the huge image needs little real
  // memory.
  constexpr int64_t kStep = 1 << 20, kRows = 4000;
  void* memory =
      mmap(nullptr, kStep * kRows, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  ASSERT_NE(memory, MAP_FAILED);
  const Rows<uint8_t> rows{static_cast<uint8_t*>(memory), kStep};
  // These are the four pixels of the last row, the only ones that are not zero so far.
  std::fill_n(rows[kRows - 1], 16, 200);
  const ImageRect all{0, 0, 4, kRows};
  for (const InterpolationKind interpolation : {kNearest, kLinear, kCubic}) {
    const TestImage<uint8_t> dst({4, 8000}, 4);
    ASSERT_EQ(Resize_U8C4(rows.first, {4, kRows}, kStep, &all, dst.data(), dst.step(), dst.size(), 1, 2, interpolation),
              Status::Ok);
    EXPECT_EQ(dst.get(3, 7999), 200);
    // Row 5000 lies near source row 2500, also beyond 2 GiB, and must still be zero.
    EXPECT_EQ(dst.get(0, 5000), 0);
  }

  // The last taps of the last rows have numbers behind the largest that 32 bits hold.
  std::fill_n(rows.first + INT32_MAX - 8, 40, 200);
  // With a step of one byte, rows overlap and an image of INT32_MAX rows fits into the mapping.
  // Destination row 1 lies halfway between the last two rows, and its third tap below would have
  // the number 2^31. The filled bytes cover the last eight rows, so any tap held inside the image
  // reads 200.
  const ImageRect bottom{0, INT32_MAX - 2, 8, 2};
  const TestImage<uint8_t> dst({8, 3}, 4);
  ASSERT_EQ(Resize_U8C4(rows.first, {8, INT32_MAX}, 1, &bottom, dst.data(), dst.step(), dst.size(), 1, 1.5, kLanczos),
            Status::Ok);
  EXPECT_EQ(dst.get(0, 1), 200);
  munmap(memory, kStep * kRows);
}

TEST(Resize, ChecksBeforeItWrites) {
  const TestImage<uint8_t> src({10, 8}, 4), dst({5, 5}, 4);
  const ImageRect rect = Whole(src.size());
  const ResizeRequest good = Request(src, rect, dst, kLinear);
  // The unspoiled request must succeed, so that each refusal below is due to the change made to
  // it.
  ASSERT_EQ(ResizeFront(good), Status::Ok);
  dst.fill([](int, int, int) { return 7; });

  // The first rectangle also starts below the image, yet counts as BadSize, so the sign is checked
  // before the position. The next to last begins at row 8 of 8, just outside.
  const ImageRect negative{-1, 9, 2, 2}, empty{0, 0, 0, 2}, right{10, 0, 1, 1}, below{0, 8, 1, 1}, one{0, 0, 1, 1};
  const double nan = std::numeric_limits<double>::quiet_NaN();
  const struct {
    Status status;
    void (*spoil)(ResizeRequest& request);
  } simple[] = {
      {Status::NullPointer, [](ResizeRequest& r) { r.src = nullptr; }},
      {Status::NullPointer, [](ResizeRequest& r) { r.dst = nullptr; }},
      {Status::NullPointer, [](ResizeRequest& r) { r.srcRect = nullptr; }},
      {Status::BadSize, [](ResizeRequest& r) { r.srcSize.height = 0; }},
      {Status::BadSize, [](ResizeRequest& r) { r.dstSize.width = 0; }},
      {Status::BadScaleFactor, [](ResizeRequest& r) { r.xFactor = 0, r.interpolation = InterpolationKind{3}; }},
      {Status::BadInterpolation,
       [](ResizeRequest& r) {
         // An unknown interpolation is refused even for a source of one pixel, where a simpler
         // filter would replace a valid one.
         r.srcSize = {1, 1}, r.interpolation = InterpolationKind{3};
       }},
      {Status::BadInterpolation, [](ResizeRequest& r) { r.interpolation = InterpolationKind::CubicCatmullRom; }},
      {Status::BadArgument, [](ResizeRequest& r) { r.sampleType = ResizeSampleType{4}; }},
      {Status::BadArgument, [](ResizeRequest& r) { r.layout = ResizeLayout{2}; }},
      {Status::DestinationSizeZero, [](ResizeRequest& r) { r.yFactor = 0.05; }},
  };
  for (const auto& c : simple) {
    ResizeRequest request = good;
    c.spoil(request);
    EXPECT_EQ(ResizeFront(request), c.status) << "case " << &c - simple;
  }
  // One pixel at 0.4 rounds to nothing and is refused. NaN is false in each ordered comparison, so
  // a test for factors at or below zero would not catch it.
  const struct {
    Status status;
    const ImageRect& rect;
    double factor;
  } rects[] = {{Status::BadSize, negative, 1},          {Status::BadSize, empty, 1},
               {Status::RectOutsideSource, right, 1},   {Status::RectOutsideSource, below, 1},
               {Status::DestinationSizeZero, one, 0.4}, {Status::BadScaleFactor, one, nan}};
  for (const auto& c : rects) {
    EXPECT_EQ(Resize_U8C4(src.data(), src.size(), src.step(), &c.rect, dst.data(), dst.step(), dst.size(), c.factor,
                          c.factor, kLinear),
              c.status);
  }
  // A sample from each row and column, in changing channels, shows that the refused requests left
  // the 7 in place.
  for (int y = 0; y < 5; ++y) EXPECT_EQ(dst.get(y, y, y % 4), 7);
}

}  // namespace
}  // namespace vorlinde::test
