/*
 * Checks the region resize for the interpolation kinds with a fixed number of taps, sample by
 * sample and in its use of memory. Position maps a destination column or row to its taps and
 * weights; Weighted() and Blended() turn two of them into one sample with the same order of
 * operations as the code under test, so that ExpectExact() can compare without a tolerance at each
 * level. Resize() makes the actual call in a guarded buffer of the counted size. The later tests
 * cover small sources, the rounding order at the rim, buffers at shifted addresses or with too few
 * bytes, and separate planes.
 */
#include "region_resize/core.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <map>
#include <string_view>
#include <vector>

#include "region_resize/rim.h"
#include "resize/weights.h"
#include "tests/support/heap.h"
#include "tests/support/image.h"
#include "tests/support/interference.h"
#include "tests/support/numbers.h"
#include "tests/support/resize.h"

namespace vorlinde::test {
namespace {

using enum InterpolationKind;

constexpr InterpolationKind kKinds[] = {Nearest,         Linear,      CubicLagrange, CubicBSpline,
                                        CubicCatmullRom, CubicB05C03, Lanczos3};

struct Job {
  ImageSize src;
  ImageRect from, to;
  double xFactor, yFactor, xShift = 0, yShift = 0;

  // The image starts at 0 and not at the rectangle, so pixels before `to` exist and can be checked
  // for stray writes.
  ImageSize Destination() const { return {to.x + to.width, to.y + to.height}; }
  RegionResizePlan Plan(InterpolationKind kind) const {
    RegionResizePlan plan{};
    EXPECT_EQ(
        PrepareRegionResize(this, src, &from, this, &to, xFactor, yFactor, xShift, yShift, int(kind), this, &plan),
        Status::Ok);
    return plan;
  }
  int32_t WorkBytes(InterpolationKind kind, int channels) const {
    int32_t bytes = 0;
    EXPECT_EQ(RegionResizeBufferSize(&from, &to, channels, int(kind), &bytes), Status::Ok);
    return bytes;
  }
};

// In a buffer of the counted size that ends `spare` bytes before an unreadable page, and without the heap.
template <class T>
void Resize(const Job& job, InterpolationKind kind, PixelType type, const TestImage<T>& src, const TestImage<T>& dst,
            int spare = 0) {
  const int32_t bytes = job.WorkBytes(kind, ChannelsOf(type));
  const GuardedMemory work(bytes + spare, false);
  FillWithSignallingNaNs(work.data(), bytes);
  // A pattern behind the counted bytes, counted again after the call; a lower count means that the
  // resize wrote past its size.
  std::fill_n(work.data() + bytes, spare, char(-1));
  const RefusingHeap heap;
  ASSERT_EQ(RegionResizeCore(src.data(), job.src, src.step(), dst.data(), dst.step(), job.Plan(kind), work.data(),
                             bytes, SamplesOf(type), ResizeLayout{ChannelsOf(type)}, kSampleType<T>, false),
            Status::Ok);
  EXPECT_EQ(heap.requests(), 0);
  EXPECT_EQ(std::count(work.data() + bytes, work.data() + bytes + spare, char(-1)), spare);
}

// --- every sample on its own

// A destination column or row in the source.
struct Position {
  Position(InterpolationKind kind, int i, double invFactor, double shift, int srcLength) : last(srcLength - 1) {
    // Pixel centres are mapped onto each other. The taps then lie evenly around s: for s = 4.3,
    // linear uses 4 and 5, cubic 3 to 6 and Lanczos 2 to 7.
    const double s = (i + 0.5) * invFactor - 0.5 + shift;
    taps = kind == Nearest ? 1 : kind == Linear ? 2 : kind == Lanczos3 ? 6 : 4;
    first = kind == Nearest ? int((i + 0.5) * invFactor + shift - 1e-10) : int(std::floor(s)) - (taps / 2 - 1);
    // Taps before the image take precedence, so a source that is shorter than the taps can have
    // more behind it that are not counted here. For 10 pixels and four taps from 8 on, the last
    // tap is 11 and the result is 2.
    outside = first < 0 ? first : std::max(first + taps - 1 - last, 0);
    const float t = float(s - std::floor(s));
    // The 1e-7 keeps a product that rounding left just below a whole number from being cut to the
    // next lower one. A fraction of 0.25 gives 4096.
    whole = int((s - std::floor(s)) * 16384 + 1e-7);
    weights[0] = kind == Nearest ? 1 : 1 - t;
    weights[1] = t;
    if (kind == CubicLagrange) BuildCubicLagrangeWeights(&t, 1, weights);
    if (kind == CubicBSpline) BuildCubicBSplineWeights(&t, 1, weights);
    if (kind == CubicCatmullRom) BuildCubicCatmullRomWeights(&t, 1, weights);
    if (kind == CubicB05C03) BuildCubicB05C03Weights(&t, 1, weights);
    if (kind == Lanczos3) BuildLanczosWeights(&t, 1, weights);
  }
  int Source(int tap) const { return std::clamp(first + tap, 0, last); }

  int last, taps, first;
  int outside;  // taps before the image (negative) or behind it
  int whole;    // the second linear weight, of 16384
  float weights[6];
};

// A sum as it is written out: "3 2 01" is value(3) w3 + value(2) w2 + value(0) (w0 + w1), from the left.
template <class Value>
float Sum(std::string_view terms, const Position& position, Value value) {
  float sum = 0;
  for (size_t i = 0; i < terms.size(); ++i) {
    const size_t start = i;
    // Digits without a space between them are taps that fall on the same edge pixel. Their weights
    // are added first, in the order written, and the product uses the value of the first digit.
    float weight = position.weights[terms[i] - '0'];
    while (++i < terms.size() && terms[i] != ' ') weight += position.weights[terms[i] - '0'];
    const float product = value(terms[start] - '0') * weight;
    sum = start == 0 ? product : sum + product;
  }
  return sum;
}

// By the number of taps outside.
struct Sums {
  std::map<int, std::string_view> up, down, mixed;
  std::string_view firstLast;
};
// The key is Position::outside. A cubic key of -1 means that tap 0 lies before the image and
// repeats tap 1, hence "01"; a key of 2 means that taps 2 and 3 repeat tap 1, hence "123". The
// three maps hold different orders of the same sum, which round differently in floats.
const Sums kCubicSums{{{-2, "012 3"}, {-1, "01 2 3"}, {0, "0 1 2 3"}, {1, "0 1 23"}, {2, "0 123"}},
                      {{-2, "3 012"}, {-1, "3 2 01"}, {0, "3 2 1 0"}, {1, "23 1 0"}, {2, "123 0"}},
                      {{-2, "3 012"}, {-1, "2 3 01"}, {0, "1 2 3 0"}},
                      "1 2 3 0"};
const Sums kLanczosSums{{{-3, "0123 4 5"},
                         {-2, "012 3 4 5"},
                         {-1, "01 2 3 4 5"},
                         {0, "0 1 2 3 4 5"},
                         {1, "0 1 2 3 45"},
                         {2, "0 1 2 345"},
                         {3, "0 1 2345"}},
                        {{-3, "5 4 0123"},
                         {-2, "5 4 3 012"},
                         {-1, "5 4 3 2 01"},
                         {0, "5 4 3 2 1 0"},
                         {1, "45 3 2 1 0"},
                         {2, "345 2 1 0"},
                         {3, "2345 1 0"}},
                        {{-3, "5 4 0123"},
                         {-2, "3 5 4 012"},
                         {-1, "2 3 5 4 01"},
                         {0, "1 2 3 5 4 0"},
                         {1, "1 2 3 45 0"},
                         {2, "1 2 345 0"},
                         {3, "1 2345 0"}},
                        "1 2 3 4 5 0"};

template <class T>
T Weighted(const TestImage<T>& src, PixelType type, int channel, const Position& x, const Position& y) {
  const bool lanczos = x.taps == 6, one = type == PixelType::C1, isSigned = std::is_same_v<T, int16_t>;
  // `side` means that taps are outside to the left or right while all rows are inside. Columns are
  // merged just in that case; above and below the image they are read one by one, and Source()
  // repeats the edge.
  const bool interior = x.outside == 0 && y.outside == 0, side = !interior && y.outside == 0;
  const Sums& sums = lanczos ? kLanczosSums : kCubicSums;
  // The order of a row's columns depends on the pixel type, the place and in some cases the row
  // tap. These cases mirror the code under test: changing an order there changes float rounding
  // and has to be repeated here.
  const auto columns = [&](int rowTap) {
    if (interior) return (one ? sums.down : sums.up).at(0);
    const int merged = side ? x.outside : 0;
    if (side && type == PixelType::C4x && (!isSigned || channel == 0)) return sums.up.at(merged);
    if (lanczos && one) return (merged == -1 && rowTap == 5 ? sums.down : sums.up).at(merged);
    return (rowTap == 1 && (y.outside > 0 || (side && lanczos)) ? sums.mixed : sums.down).at(merged);
  };
  // Rows are merged before the image but not behind it, where the capped key selects the unmerged
  // order and Source() repeats the last row.
  std::string_view rows = sums.mixed.at(std::min(y.outside, 0));
  if (interior) rows = isSigned && !(type == PixelType::C4x && channel == 0) ? sums.firstLast : sums.up.at(0);
  return RoundResized<T>(Sum(rows, y, [&](int rowTap) {
    return Sum(columns(rowTap), x, [&](int tap) { return float(src.get(x.Source(tap), y.Source(rowTap), channel)); });
  }));
}

template <class T>
T Blended(const TestImage<T>& src, int channel, const Position& x, const Position& y) {
  const auto at = [&](int column, int row) { return src.get(x.Source(column), y.Source(row), channel); };
  const auto blend = [](auto a, auto b, const Position& p, int shift) {
    if constexpr (std::is_floating_point_v<T>) {
      return p.weights[0] * a + p.weights[1] * b;
    } else {
      // The added half makes this round to the nearest, with halves going up, also below zero:
      // -0.5 becomes 0. 64 bits hold the products of both passes.
      return (int64_t{a} * (16384 - p.whole) + int64_t{b} * p.whole + (1 << (shift - 1))) >> shift;
    }
  };
  // Both row taps are clamped to the same edge row, so blending the columns once is enough. In a
  // corner the two columns are equal as well, and the blend returns that sample unchanged.
  if (y.outside != 0) return T(blend(at(0, 0), at(1, 0), x, 14));
  if (x.outside != 0) return T(blend(at(0, 0), at(0, 1), y, 14));
  // Bytes keep 6 fraction bits after the first pass so that they are not rounded twice. Halfway
  // between 0 and 255 the first pass gives (255 * 8192 + 128) >> 8 = 8160, which is 127.5 * 64,
  // and the second one gives 128. The 16-bit types are rounded to whole numbers in between.
  constexpr int kKeptBits = sizeof(T) == 1 ? 6 : 0;  // between the two directions
  const auto across = [&](int row) {
    if constexpr (std::is_floating_point_v<T>) {
      // Algebraically the same as the blend above, but rounded differently, so the two float forms
      // cannot be exchanged.
      return at(0, row) + (at(1, row) - at(0, row)) * x.weights[1];
    } else {
      return blend(at(0, row), at(1, row), x, 14 - kKeptBits);
    }
  };
  return T(blend(across(0), across(1), y, 14 + kKeptBits));
}

// Sets the plan's rectangle to sample(channel, column, row).
template <class T, class Sample>
void FillPlan(const Job& job, InterpolationKind kind, PixelType type, const TestImage<T>& image, Sample sample) {
  const RegionResizePlan plan = job.Plan(kind);
  for (int y = plan.y0; y < plan.y0 + plan.height; ++y) {
    // Kind, inverse factors and source shifts come from the plan, so the model uses the very
    // numbers that the resize gets.
    const Position row(plan.kind, y, plan.invYFactor, plan.ySourceShift, job.src.height);
    for (int x = plan.x0; x < plan.x0 + plan.width; ++x) {
      const Position column(plan.kind, x, plan.invXFactor, plan.xSourceShift, job.src.width);
      for (int c = 0; c < ChannelsOf(type); ++c) image.set(x, y, c, sample(c, column, row));
    }
  }
}

template <class T>
void ExpectExact(const Job& job, InterpolationKind kind, PixelType type, const TestImage<T>& src) {
  const TestImage<T> old(job.Destination(), SamplesOf(type), src.layout());
  // Random old content shows up writes outside the plan's rectangle and to the fourth sample of
  // C4x, since `expected` keeps it there.
  FillRandom(old, 2);
  const TestImage<T> expected(old);
  FillPlan(job, kind, type, expected, [&](int c, const Position& x, const Position& y) {
    // Nearest reads without clamping and so relies on the plan to leave out positions beyond the
    // source.
    if (x.taps == 1) return src.get(x.first, y.first, c);
    return x.taps == 2 ? Blended(src, c, x, y) : Weighted(src, type, c, x, y);
  });
  ForEachLevel([&] {
    const TestImage<T> dst(old);
    WithTraps([&] { Resize(job, kind, type, src, dst); });
    ExpectSameImage(expected, dst);
  });
}

// Tests below pick jobs 0, 1 and 3 by their index, so new jobs belong at the end.
constexpr Job kJobs[] = {
    {{9, 8}, {0, 0, 9, 8}, {0, 0, 70, 110}, 7.3, 13.1, 0.4, 1.7},  // wide strips
    {{37, 31}, {0, 0, 37, 31}, {0, 0, 30, 24}, 0.77, 0.71, 0.3, -0.2},
    {{6, 6}, {0, 0, 6, 6}, {0, 0, 6, 6}, 1, 1},                       // one interior pixel for Lanczos
    {{23, 19}, {5, 4, 9, 40}, {3, 2, 29, 25}, 1.9, 1.3, -4.25, 0.5},  // taps beyond the rectangle
    {{700, 7}, {0, 0, 700, 7}, {0, 0, 430, 9}, 0.613, 1.2},           // several strips of the interior
    {{1000, 9}, {0, 0, 1000, 9}, {0, 0, 25, 4}, 0.025, 0.5},
    {{12, 12}, {0, 0, 12, 12}, {17, 0, 1, 40}, 3.1, 3.3},
    {{1, 5}, {0, 0, 1, 5}, {0, 0, 5, 11}, 4.5, 2.1, 0.5},
    {{5, 4}, {0, 0, 5, 4}, {0, 0, 17, 9}, 3.3, 2.2},
};

template <class T>
class RegionSamples : public testing::Test {};
using SampleTypes = testing::Types<uint8_t, uint16_t, int16_t, float>;
TYPED_TEST_SUITE(RegionSamples, SampleTypes);

TYPED_TEST(RegionSamples, EveryPixelIsAsComputedAlone) {
  const std::pair<PixelType, Layout> formats[] = {
      {PixelType::C1, {}},
      {PixelType::C1, {.padding = 3, .upwards = true}},
      {PixelType::C3, {.padding = 5, .guardBefore = true}},
      {PixelType::C4x, {.missingSamples = 1}},
      {PixelType::C4, {.padding = 1, .upwards = true, .guardBefore = true}}};
  for (const Job& job : kJobs) {
    for (const auto& [type, layout] : formats) {
      const TestImage<TypeParam> src(job.src, SamplesOf(type), layout);
      FillRandom(src);
      for (const InterpolationKind kind : kKinds) {
        SCOPED_TRACE(testing::Message() << "job " << &job - kJobs << ", kind " << int(kind) << ", type " << int(type));
        ExpectExact(job, kind, type, src);
        // A failed ASSERT leaves just the helper it is in, so the loops have to be stopped here.
        if (this->HasFatalFailure()) return;
      }
    }
  }
}

// Negative zeros keep their sign only in sums that start from their first product.
TEST(RegionCore, SumsStartFromTheirFirstProduct) {
  const TestImage<float> src(kJobs[0].src, 1);
  src.fill([](int, int, int) { return -0.0f; });
  ExpectExact(kJobs[0], CubicBSpline, PixelType::C1, src);
}

TEST(RegionCore, ZeroWeightsStillMultiply) {
  const Job job{{6, 6}, {0, 0, 6, 6}, {0, 0, 6, 6}, 1, 1};
  const TestImage<float> src(job.src, 1), dst(job.src, 1);
  // At a factor of 1 the Lanczos weights are 1 for the pixel itself and 0 for the rest. Pixels 0
  // to 2 on the diagonal have (3, 3) among their taps, and infinity times 0 is NaN; code that
  // skipped zero weights would give 1.
  src.fill([](int x, int y, int) { return x == 3 && y == 3 ? kInfinity : 1; });
  Resize(job, Lanczos3, PixelType::C1, src, dst);
  for (int i = 0; i < 3; ++i) EXPECT_TRUE(std::isnan(dst.get(i, i))) << i;
}

TEST(RegionCore, SmallSourcesRepeatTheirEdges) {
  for (int width = 1; width <= 12; ++width) {
    for (const int height : {width, 13 - width}) {
      const Job job{{width, height}, {0, 0, 12, 12}, {0, 0, 32, 22}, 2.6, 1.7, 0.5, 0.3};
      const TestImage<float> src(job.src, 4);
      FillRandom(src);
      for (const InterpolationKind kind : kKinds) {
        SCOPED_TRACE(testing::Message() << width << " x " << height << ", kind " << int(kind));
        const TestImage<float> dst(job.Destination(), 4), expected(dst);
        // Sources this small can have taps outside on both sides at once, which the tables of sums
        // do not describe. A plain sum in doubles over clamped taps serves instead, and so the
        // comparison needs a tolerance.
        FillPlan(job, kind, PixelType::C4, expected, [&](int c, const Position& x, const Position& y) {
          double sum = 0;
          for (int j = 0; j < y.taps; ++j) {
            for (int i = 0; i < x.taps; ++i)
              sum += double(x.weights[i]) * y.weights[j] * src.get(x.Source(i), y.Source(j), c);
          }
          return float(sum);
        });
        Resize(job, kind, PixelType::C4, src, dst);
        ExpectSameImage(expected, dst, 1e-6);
      }
    }
  }
}

// 93, 97, 52 and 28 weigh 55.5 in all, and just less if they are added from the right.
TEST(RegionCore, TheOrderOfARimDecidesItsRounding) {
  // One case each for a rim above, left and right of the image. The row weights add up to 1 on the
  // sample row, so the columns alone decide the result. A full 55.5 would round to 56, and 55
  // proves that the columns were added from the right. The weights are set by hand, which is why
  // LanczosBorder is called directly.
  const struct {
    int32_t firstColumn, firstRow;
    float columnWeights[6], rowWeights[6];
    int sampleColumn, sampleRow;
  } cases[] = {{0, -3, {0.1f, 0.2f, 0.3f, 0.4f, 0, 0}, {0.25f, 0.25f, 0.25f, 0.25f, 0, 0}, 0, 0},
               {-1, 0, {0.1f, 0, 0.2f, 0.3f, 0.4f, 0}, {0, 0, 1, 0, 0, 0}, 0, 2},
               {1, 0, {0.1f, 0.2f, 0.3f, 0.4f, 0, 0}, {0, 0, 1, 0, 0, 0}, 1, 2}};
  for (const auto& c : cases) {
    const TestImage<uint16_t> src({6, 6}, 4);
    src.fill([&](int x, int y, int) {
      constexpr uint16_t kSamples[] = {93, 97, 52, 28, 0, 0};
      return y == c.sampleRow && x >= c.sampleColumn ? kSamples[x - c.sampleColumn] : 0;
    });
    const ResizePlan plan{{ResizeSampleType::U16, PixelType::C4},
                          {6, 1, 6, &c.firstColumn, c.columnWeights},
                          {6, 1, 6, &c.firstRow, c.rowWeights}};
    ForEachLevel([&] {
      const TestImage<uint16_t> dst({1, 1}, 4);
      VORLINDE_DISPATCHED(LanczosBorder)(plan, {src.data(), src.step(), dst.data(), dst.step()});
      EXPECT_EQ(dst.get(0, 0), 55) << "case " << &c - cases;
    });
  }
}

// --- memory

template <class T>
void TestEveryAddress(PixelType type) {
  constexpr Job kTight[] = {{{100, 9}, {0, 0, 100, 9}, {3, 3, 64, 64}, 0.9, 11},  // sizes that no count rounds up
                            {{9, 9}, {0, 0, 9, 9}, {4, 4, 1, 1}, 1, 1},
                            {{640, 8}, {0, 0, 640, 8}, {0, 0, 16, 16}, 0.025, 2}};
  for (const Job& job : kTight) {
    const TestImage<T> src(job.src, SamplesOf(type));
    FillRandom(src);
    for (const InterpolationKind kind : {Nearest, Linear, CubicCatmullRom, Lanczos3}) {
      SCOPED_TRACE(testing::Message() << "job " << &job - kTight << ", kind " << int(kind) << ", type " << int(type));
      const TestImage<T> old(job.Destination(), SamplesOf(type)), expected(old);
      Resize(job, kind, type, src, expected);
      // The size stays the same while the end moves away from the guarded page, so the buffer
      // starts at 64 successive addresses, counting the run without spare bytes.
      for (int spare = 1; spare < 64 && !testing::Test::HasFailure(); ++spare) {
        const TestImage<T> dst(old);
        Resize(job, kind, type, src, dst, spare);
        ExpectSameImage(expected, dst);
      }
    }
  }
}

TEST(RegionCore, TheCountedBytesSufficeAtEveryAddress) {
  for (const PixelType type : {PixelType::C1, PixelType::C4x, PixelType::C4}) {
    TestEveryAddress<uint8_t>(type);
    TestEveryAddress<float>(type);
  }
}

TEST(RegionCore, FewerBytesDoAllOrNothing) {
  const Job& job = kJobs[1];
  const TestImage<uint8_t> src(job.src, 4), old(job.Destination(), 4), expected(old);
  FillRandom(src);
  Resize(job, Lanczos3, PixelType::C4, src, expected);
  int refused = 0;
  // Whatever the size, the call either reports NoMemory and leaves the destination as it was, or
  // delivers the complete image. The checks after the loop make sure that both outcomes occurred.
  for (int bytes = 1; bytes < 4000; bytes += 37) {
    const GuardedMemory work(bytes, false);
    const TestImage<uint8_t> dst(old);
    const Status status = RegionResizeCore(src.data(), job.src, src.step(), dst.data(), dst.step(), job.Plan(Lanczos3),
                                           work.data(), bytes, 4, ResizeLayout::C4, ResizeSampleType::U8, false);
    refused += status == Status::NoMemory;
    ExpectSameImage(status == Status::NoMemory ? old : expected, dst);
  }
  EXPECT_GT(refused, 0);
  EXPECT_LT(refused, 4000 / 37);
}

TEST(RegionCore, PlanesAreResizedAlike) {
  const Job& job = kJobs[3];
  for (const int count : {3, 4}) {
    for (const InterpolationKind kind : {Nearest, Linear, CubicLagrange, Lanczos3}) {
      std::vector<TestImage<int16_t>> src, dst, expected;
      const void* srcPlanes[4] = {};
      void* dstPlanes[4] = {};
      // Pointers to the samples are stored while the vectors are still being filled, so a
      // reallocation would leave them dangling.
      for (auto* images : {&src, &dst, &expected}) images->reserve(4);  // they stay where they are
      for (int plane = 0; plane < count; ++plane) {
        FillRandom(src.emplace_back(job.src, 1), plane);
        srcPlanes[plane] = src[plane].data();
        dstPlanes[plane] = dst.emplace_back(job.Destination(), 1).data();
        Resize(job, kind, PixelType::C1, src[plane], expected.emplace_back(job.Destination(), 1));
      }
      std::vector<char> work(job.WorkBytes(kind, count));
      const auto resize = [&](ResizeLayout layout) {
        return RegionResizeCore(srcPlanes, job.src, src[0].step(), dstPlanes, dst[0].step(), job.Plan(kind),
                                work.data(), work.size(), 1, layout, ResizeSampleType::S16, true);
      };
      ASSERT_EQ(resize(ResizeLayout{count}), Status::Ok);
      for (int plane = 0; plane < count; ++plane) ExpectSameImage(expected[plane], dst[plane]);
      EXPECT_EQ(resize(ResizeLayout::C1), Status::BadArgument);
      // Two arguments are bad here, the null buffer and the C1 layout, and the null buffer is
      // expected to be reported.
      EXPECT_EQ(RegionResizeCore(srcPlanes, job.src, src[0].step(), dstPlanes, dst[0].step(), job.Plan(kind), nullptr,
                                 work.size(), 1, ResizeLayout::C1, ResizeSampleType::S16, true),
                Status::NullPointer);
      // With three planes the fourth pointer is null, which has to be noticed before anything is
      // read through it.
      EXPECT_EQ(resize(ResizeLayout::C4), count == 4 ? Status::Ok : Status::NullPointer);
    }
  }
}

}  // namespace
}  // namespace vorlinde::test
