/*
 * Checks extremes, sums and means of images and of single runs, at each CPU level, mostly for
 * exact equality with a plain reference. ForEachImage supplies images of scattered values. Since
 * rounding makes a sum depend on its order, the references repeat that order: InLanes deals the
 * elements out to lanes, and SumsOfFloatRows, SumsInDouble and SumsInBlocks each join the lanes in
 * their own way. Changing a lane count or a pair of brackets in one of them therefore changes the
 * result that the tests demand.
 */
#include <array>
#include <cfloat>
#include <numeric>

#include "filters/extremes.h"
#include "filters/sums.h"
#include "tests/support/image.h"
#include "tests/support/numbers.h"

namespace vorlinde::test {
namespace {

using enum PixelType;
using enum AccuracyHint;
using Image = TestImage<float>;

// Of both signs and many magnitudes, so that even sums in double depend on their order.
float Scattered(std::mt19937& random) {
  const float fraction = std::uniform_real_distribution<float>(-1, 1)(random);
  // Two thirds of the values keep their size, the others shrink by up to 2^-39. With the 24 bits
  // of a float, a sum can then need more than the 53 bits of a double. The cast comes before the
  // minus because random() is unsigned.
  return std::ldexp(fraction, random() % 3 ? 0 : -static_cast<int>(random() % 40));
}

// Kept fourth samples are NaN, and the last one is missing.
void ForEachImage(PixelType type, const std::function<void(const Image&)>& test) {
  std::mt19937 random;
  ForEachImageCase([&](ImageCase c) {
    c.layout.missingSamples = type == C4x;
    const Image image(c.size, SamplesOf(type), c.layout);
    image.fill([&](int, int, int s) { return s < ChannelsOf(type) ? Scattered(random) : kNaN; });
    test(image);
  });
}

template <PixelType kType>
void TestExtremes() {
  using Results = std::array<float, 4>;
  ForEachImage(kType, [](const Image& src) {
    const int width = src.size().width, height = src.size().height;
    // NaNs lie on diagonals, such as at (1, 0), (0, 1) and (8, 0). The first pixel never becomes
    // one, because a NaN there would stay the result.
    src.fill([&](int x, int y, int s) { return (x > 0 || y > 0) && (x + y) % 7 == 1 ? kNaN : src.get(x, y, s); });
    // Searches the first rows of the image in reading order. Channels that the type lacks stay 0,
    // and since expect compares all four elements, a function that stores a fourth result for C4x
    // is found out.
    const auto extreme = [&](int rows, auto beyond) {
      Results best = {};
      for (int s = 0; s < ChannelsOf(kType); ++s) {
        for (int i = 0; i < width * rows; ++i) {
          const float v = src.get(i % width, i / width, s);
          if (i == 0 || beyond(v, best[s])) best[s] = v;
        }
      }
      return best;
    };
    const auto expect = [&](int rows, auto find) {
      Results min = {}, max = {};
      find(min.data(), max.data());
      ASSERT_EQ(min, extreme(rows, std::less()));
      ASSERT_EQ(max, extreme(rows, std::greater()));
    };
    ForEachLevel([&] {
      expect(height, [&](float* min, float* max) {
        VORLINDE_DISPATCHED(ImageMinKernel_F32<kType>)(src.data(), src.step(), width, height, min);
        VORLINDE_DISPATCHED(ImageMaxKernel_F32<kType>)(src.data(), src.step(), width, height, max);
      });
      expect(height, [&](float* min, float* max) {
        if (kType == C1 || kType == C4x) {
          ASSERT_EQ(
              (kType == C1 ? ImageMinMax_F32C1 : ImageMinMax_F32C4x)(src.data(), src.step(), src.size(), min, max),
              Status::Ok);
        } else {
          VORLINDE_DISPATCHED(ImageMinMaxKernel_F32<kType>)(src.data(), src.step(), width, height, min, max);
        }
      });
      // The row functions see the first row alone, so the reference is limited to one row too.
      expect(1, [&](float* min, float* max) {
        VORLINDE_DISPATCHED(RowMin_F32<kType>)(src.data(), width, min);
        VORLINDE_DISPATCHED(RowMax_F32<kType>)(src.data(), width, max);
      });
      // The functions for runs count samples, which equals the width in pixels only for C1.
      if (kType != C1) return;
      expect(1, [&](float* min, float* max) {
        ASSERT_EQ(VecMin_F32(src.data(), width, min), Status::Ok);
        ASSERT_EQ(VecMax_F32(src.data(), width, max), Status::Ok);
      });
    });
  });
}

TEST(Extremes, OfEachChannelIgnoreLaterNaNs) {
  TestExtremes<C1>(), TestExtremes<C3>(), TestExtremes<C4>(), TestExtremes<C4x>();
}

TEST(Extremes, HaveTheFirstPositionThatHoldsThem) {
  struct Found {
    float value;
    int32_t column, row;
  };
  // The first case has its minimum and its maximum twice, and the earlier position counts. A NaN
  // is passed over unless it comes first. With nothing but infinities, a search that starts from
  // infinity and waits for something smaller would never find a position.
  const struct {
    std::array<float, 6> rowsOfThree;
    Found min, max;
  } cases[] = {
      {{5, 2, 1, 1, 9, 9}, {1, 2, 0}, {9, 1, 1}},
      {{1, 2, 2, kNaN, 100, -1}, {-1, 2, 1}, {100, 1, 1}},
      {{kNaN, 1, 2, 3, 4, 5}, {kNaN, 0, 0}, {kNaN, 0, 0}},
      {{kInfinity, kInfinity, kInfinity, kInfinity, kInfinity, kInfinity}, {kInfinity, 0, 0}, {kInfinity, 0, 0}}};
  ForEachLevel([&] {
    for (const auto& c : cases) {
      for (const Layout layout : {Layout{}, {.padding = 4}, {.padding = 7, .upwards = true}}) {
        const TestImage<float> src({3, 2}, 1, layout);
        src.fill([&](int x, int y, int) { return c.rowsOfThree[3 * y + x]; });
        Found min, max;
        ImageMinIndexKernel_F32C1(src.data(), src.step(), 3, 2, &min.value, &min.column, &min.row);
        ImageMaxIndexKernel_F32C1(src.data(), src.step(), 3, 2, &max.value, &max.column, &max.row);
        // Compares bits, since a NaN is not equal to itself. Found consists of three 4-byte
        // members, so no padding takes part.
        EXPECT_EQ(std::memcmp(&min, &c.min, sizeof min), 0) << min.value << " at " << min.column << ", " << min.row;
        EXPECT_EQ(std::memcmp(&max, &c.max, sizeof max), 0) << max.value << " at " << max.column << ", " << max.row;
      }
    }
  });
}

TEST(Extremes, FirstNaNsEmptyRowsAndSearches) {
  std::vector<float> samples(48);
  std::iota(samples.begin(), samples.end(), 0);
  samples[1] = kNaN;
  ForEachLevel([&] {
    float min[3], max[3];
    // The step of 0 reads the same 12 pixels three times. Channel 1 starts with the NaN and keeps
    // it, while channels 0 and 2 run from 0 to 44 and from 2 to 46.
    ImageMinMax_F32C4x(samples.data(), 0, {12, 3}, min, max);
    EXPECT_TRUE(min[0] == 0 && max[0] == 44 && std::isnan(min[1]) && std::isnan(max[1]) && min[2] == 2 && max[2] == 46);
    // An empty row leaves the starting values, FLT_MAX for a minimum and -FLT_MAX for a maximum.
    // The arrays have three elements, so C4x must not store a fourth.
    VORLINDE_DISPATCHED(RowMin_F32<C3>)(samples.data(), 0, min);
    VORLINDE_DISPATCHED(RowMax_F32<C4x>)(samples.data(), 0, max);
    EXPECT_TRUE(min[2] == FLT_MAX && max[2] == -FLT_MAX);
    // Only the first sample of each pixel is compared, and the result is a pixel index: from
    // samples[1] in steps of 3 come 1, 4, 7, 10, 13, so 13 is at 4. Without a match the result is
    // the count, as for NaN, which equals nothing, not even the NaN in the first pixel. -0 does
    // match 0.
    EXPECT_EQ(VORLINDE_DISPATCHED(FindFirstEqual_F32<C3>)(&samples[1], 16, 13), 4);
    EXPECT_EQ(VORLINDE_DISPATCHED(FindFirstEqual_F32<C4>)(&samples[1], 12, 13), 3);
    EXPECT_EQ(VORLINDE_DISPATCHED(FindFirstEqual_F32<C4x>)(&samples[2], 12, 22), 5);
    EXPECT_EQ(VORLINDE_DISPATCHED(FindFirstEqual_F32<C4>)(&samples[1], 12, kNaN), 12);
    EXPECT_EQ(VORLINDE_DISPATCHED(FindFirstEqual_F32<C4>)(&samples[0], 12, -0.f), 0);
  });
}

template <class Sum, int kLanes, class T>
std::array<Sum, kLanes> InLanes(const T* src, int64_t count) {
  std::array<Sum, kLanes> lanes = {};
  // Element i goes to lane i % kLanes, so a rest that fills no whole group lands in the first
  // lanes: with 16 lanes, elements 16 and 17 join lanes 0 and 1.
  for (int64_t i = 0; i < count; ++i) lanes[i % kLanes] += Load(src + i);
  return lanes;
}

using Sums = std::array<double, 4>;

template <PixelType kType>
Sums SumsOfFloatRows(const Image& src) {
  Sums sums = {};
  for (int y = 0; y < src.size().height; ++y) {
    // The lanes hold 16 pixels of C1, 4 of C3 or 2 of C4 and C4x. They are added up in float and
    // start anew in each row; only the totals of the rows are added in double.
    constexpr int kLanes = kType == C1 ? 16 : kType == C3 ? 12 : 8;
    const auto l = InLanes<float, kLanes>(src.row(y), RowSamples(kType, src.size().width));
    if constexpr (kType == C1) {
      const auto column = [&](int k) { return (l[k] + l[k + 4]) + (l[k + 8] + l[k + 12]); };
      // C1 keeps the even and the odd lanes apart over all rows and joins them only in the return
      // statement, which can round differently from joining them row by row.
      sums[0] += column(0) + column(2), sums[1] += column(1) + column(3);
    } else if constexpr (kType == C3) {
      for (int s = 0; s < 3; ++s) sums[s] += (l[s] + l[s + 6]) + (l[s + 3] + l[s + 9]);
    } else {
      // For C4x the NaNs of the fourth samples gather in lanes 3 and 7, which this loop leaves
      // out.
      for (int s = 0; s < ChannelsOf(kType); ++s) sums[s] += l[s] + l[s + 4];
    }
  }
  return kType == C1 ? Sums{sums[0] + sums[1]} : sums;
}

template <PixelType kType>
void TestRowSums() {
  ForEachImage(kType, [](const Image& src) {
    ForEachLevel([&] {
      Sums sums = {};
      VORLINDE_DISPATCHED(ImageSumRows_F32<kType>)
      (src.data(), src.step(), src.size().width, src.size().height, sums.data());
      ASSERT_EQ(sums, SumsOfFloatRows<kType>(src));
    });
  });
}

template <PixelType kType, class Operation>
void TestSumsAndMeans(Operation sum, Operation mean) {
  ForEachImage(kType, [&](const Image& src) {
    const int width = src.size().width, pixels = width * src.size().height;
    Sums inOrder = {};
    for (int s = 0; s < ChannelsOf(kType); ++s) {
      for (int i = 0; i < pixels; ++i) inOrder[s] += src.get(i % width, i / width, s);
    }
    ForEachLevel([&] {
      for (const AccuracyHint hint : {None, Fast, Accurate, AccuracyHint{-1}}) {
        // Level 0 and Accurate add pixel by pixel in double. Above level 0 the other hints, even
        // the unknown -1, add rows in float lanes.
        Sums expected = ActiveCpuLevel == 0 || hint == Accurate ? inOrder : SumsOfFloatRows<kType>(src), actual = {};
        ASSERT_EQ(sum(src.data(), src.step(), src.size(), actual.data(), hint), Status::Ok);
        ASSERT_EQ(actual, expected);
        // The mean is the sum times the reciprocal, not a division, and the two can differ in the
        // last bit: 49 * (1.0 / 49) is slightly less than 1.
        for (double& v : expected) v *= 1.0 / pixels;
        ASSERT_EQ(mean(src.data(), src.step(), src.size(), actual.data(), hint), Status::Ok);
        ASSERT_EQ(actual, expected);
      }
    });
  });
}

TEST(Sums, OfImagesFollowTheHintAboveLevel0) {
  TestSumsAndMeans<C4>(ImageSumKernel_F32C4, ImageMean_F32C4);
  TestSumsAndMeans<C4x>(ImageSumC4x, ImageMean_F32C4x);
  TestRowSums<C1>(), TestRowSums<C3>();
}

TEST(Sums, MeansCountPixelsBeyond31Bits) {
  const std::vector<float> row(4 * 1024, 3);
  Sums mean = {};
  // 1024 * 2^21 pixels are 2^31, one more than an int32_t can hold. The step of 0 lets a single
  // row stand for all of them.
  ASSERT_EQ(ImageMean_F32C4(row.data(), 0, {1024, 1 << 21}, mean.data(), Fast), Status::Ok);
  EXPECT_EQ(mean, (Sums{3, 3, 3, 3}));
}

using Pair = std::pair<double, double>;
Pair AsPair(F64c sum) { return {sum.re, sum.im}; }

// The even and the odd lanes of eight doubles.
template <class T>
Pair SumsInDouble(const T* src, int64_t count) {
  // In a complex run the even lanes hold the real and the odd lanes the imaginary parts, so the
  // pair is the complex sum. For a real run the caller adds the two.
  const auto l = InLanes<double, 8>(src, count);
  return {(l[0] + l[4]) + (l[2] + l[6]), (l[1] + l[5]) + (l[3] + l[7])};
}

Pair SumsInBlocks(const float* src, int64_t count) {
  Pair sums;
  // Each block of 32768 elements starts with new float lanes, so a lane adds at most 2048 elements
  // before its value goes into a double. The pair starts at zero, as the default constructor of
  // std::pair sets its numbers to 0.
  for (int64_t i = 0; i < count; i += 32768) {
    const auto l = InLanes<float, 16>(src + i, std::min<int64_t>(count - i, 32768));
    // Joins lanes 8 apart first, unlike SumsOfFloatRows, which starts with lanes 4 apart.
    const auto column = [&](int k) { return (l[k] + l[k + 8]) + (l[k + 4] + l[k + 12]); };
    sums.first += column(0) + column(2), sums.second += column(1) + column(3);
  }
  return sums;
}

TEST(Sums, OfRunsHaveAFixedOrderAtAnyAddress) {
  std::mt19937 random;
  // Runs through 1 to 70, then 32803, 65536 and 98269: one block and a rest, exactly two blocks,
  // and two blocks with a long rest.
  for (int count = 1; count < 100000; count += count < 70 ? 1 : 32733) {
    SCOPED_TRACE(count);
    const Image floats({count, 1}, 1);
    const TestImage<double> doubles({count, 1}, 1);
    floats.fill([&](int, int, int) { return Scattered(random); });
    // Dividing by 3 fills the low bits of the doubles, so that their sums have to round as well.
    doubles.fill([&](int, int, int) { return Scattered(random) / 3.0; });
    const float* f = floats.data();
    const double* d = doubles.data();
    const Pair blocks = SumsInBlocks(f, count), wide = SumsInDouble(f, count);
    const auto l = InLanes<double, 8>(d, count);
    // The mean has an order of its own: two double lanes over whole groups of four, then the
    // remaining elements one by one.
    const auto two = InLanes<double, 2>(f, count & ~3);
    const double meanSum = std::accumulate(f + (count & ~3), f + count, two[0] + two[1]);
    ForEachLevel([&] {
      ASSERT_EQ(VecSumBlocked_F32(f, count), blocks.first + blocks.second);
      ASSERT_EQ(VecSumDouble_F32(f, count), wide.first + wide.second);
      // Joins lanes 2 apart first, whereas the complex sum of the same doubles, checked below by
      // SumsInDouble, starts with lanes 4 apart.
      ASSERT_EQ(VecSum_F64(d, count), ((l[0] + l[2]) + (l[4] + l[6])) + ((l[1] + l[3]) + (l[5] + l[7])));
      if (count % 2 == 0) {
        ASSERT_EQ(AsPair(VecSumBlocked_F32c(reinterpret_cast<const F32c*>(f), count / 2)), blocks);
        ASSERT_EQ(AsPair(VecSumDouble_F32c(reinterpret_cast<const F32c*>(f), count / 2)), wide);
        ASSERT_EQ(AsPair(VecSum_F64c(reinterpret_cast<const F64c*>(d), count / 2)), SumsInDouble(d, count));
      }
      for (const AccuracyHint hint : {None, Fast, Accurate}) {
        // Only Fast selects the float blocks here; None adds in double, unlike for images.
        const bool fast = ActiveCpuLevel > 0 && hint == Fast;
        const double rounded = static_cast<float>(fast ? blocks.first + blocks.second : wide.first + wide.second);
        ASSERT_EQ(VecSumHint_F32(f, count, hint), rounded);
        float mean;
        ASSERT_EQ(VecMean_F32(f, count, &mean, hint), Status::Ok);
        // The fast mean divides the sum after it was rounded to float, the other one divides the
        // unrounded double.
        ASSERT_EQ(mean, static_cast<float>((fast ? rounded : meanSum) / count));
      }
    });
  }
}

TEST(Sums, AMeanAddsWhatFollowsItsGroupsOfFourLast) {
  // The 1 is lost in the even lane, or in any sum that is formed before the large elements have cancelled.
  const float elements[] = {0x1p60f, -0x1p60f, 0, 0, 1};
  ForEachLevel([&] {
    float mean;
    // The group of four cancels to 0, then the 1 is added, and 1 / 5 remains.
    VecMean_F32(elements, 5, &mean, None);
    EXPECT_EQ(mean, 0.2f);
  });
}

TEST(Sums, Of16BitsAreExactBeyond32Bits) {
  // 2^18 times -32768 is -2^33, too large for 32 bits but exact in a double. The 5 extra elements
  // leave a rest behind blocks of 8 or more.
  constexpr int kCount = (1 << 18) + 5;
  const std::vector<int16_t> lowest(kCount, -32768);
  const std::vector<S16c> pairs(kCount, {32767, -32768});
  ForEachLevel([&] {
    EXPECT_EQ(VecSum_S16(lowest.data(), kCount), -32768.0 * kCount);
    EXPECT_EQ(AsPair(VecSum_S16c(pairs.data(), kCount)), Pair(32767.0 * kCount, -32768.0 * kCount));
  });
}

// The value is multiplied by 2^-scaleFactor: -5 with factor 1 is -2.5 and rounds to -2. The last
// cases fit a multiplier that turns to 0 from 1023 on and to infinity from -1024 down. DBL_MAX
// then gives 0 instead of 2, and 0 times infinity is NaN, which becomes INT32_MIN.
TEST(ScaleRoundToS32, RoundsToEvenAndSaturates) {
  const struct {
    double value;
    int32_t scaleFactor, result;
  } cases[] = {{2.5, 0, 2},          {3.5, 0, 4},           {-5, 1, -2},           {1.5, -1, 3},
               {1e10, 0, INT32_MAX}, {-1e10, 0, INT32_MIN}, {kNaN, 0, INT32_MIN},  {2147483646.9, 0, INT32_MAX},
               {DBL_MAX, 1022, 4},   {DBL_MAX, 1023, 0},    {0, -1024, INT32_MIN}, {1, INT32_MIN, INT32_MAX}};
  ForEachLevel([&] {
    for (const auto& c : cases) EXPECT_EQ(ScaleRoundToS32(c.value, c.scaleFactor), c.result) << c.value;
    const double values[] = {5, -7};
    int32_t results[2];
    ScaleRoundToS32Pair(values, results, 1);
    // Both values are ties, 2.5 and -3.5, and go to the even neighbours 2 and -4.
    EXPECT_TRUE(results[0] == 2 && results[1] == -4);
  });
}

TEST(Statistics, CheckPointersThenSizesAndWriteNothing) {
  const float src[4] = {};
  float single = 7;
  double wide = 7;
  for (const auto& minMax : {ImageMinMax_F32C1, ImageMinMax_F32C4x}) {
    // The empty size is wrong too, so NullPointer shows that pointers are checked first.
    EXPECT_EQ(minMax(nullptr, 0, {}, &single, &single), Status::NullPointer);
    EXPECT_EQ(minMax(src, 0, {}, nullptr, &single), Status::NullPointer);
    EXPECT_EQ(minMax(src, 0, {}, &single, nullptr), Status::NullPointer);
    EXPECT_EQ(minMax(src, 0, {1, 0}, &single, &single), Status::BadSize);
  }
  for (const auto& sum : {ImageSumKernel_F32C4, ImageSumC4x, ImageMean_F32C4, ImageMean_F32C4x}) {
    EXPECT_EQ(sum(nullptr, 0, {}, &wide, None), Status::NullPointer);
    EXPECT_EQ(sum(src, 0, {}, nullptr, None), Status::NullPointer);
    EXPECT_EQ(sum(src, 0, {0, 1}, &wide, None), Status::BadSize);
  }
  // The hint is a pack because VecMin_F32 and VecMax_F32 take none.
  const auto checkRun = [&](auto operation, auto... hint) {
    EXPECT_EQ(operation(nullptr, 0, &single, hint...), Status::NullPointer);
    EXPECT_EQ(operation(src, 0, nullptr, hint...), Status::NullPointer);
    EXPECT_EQ(operation(src, 0, &single, hint...), Status::BadSize);
  };
  checkRun(VecMin_F32), checkRun(VecMax_F32), checkRun(VecMean_F32, None);
  // All calls above failed, so both results must still hold the 7 they started with.
  EXPECT_TRUE(single == 7 && wide == 7);
}

}  // namespace
}  // namespace vorlinde::test
