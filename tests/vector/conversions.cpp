/*
 * Checks the conversions between integers, floats and half-precision floats. Most go through
 * TestRuns, which lays the values out in runs of many lengths, computes the expected image from a
 * plain formula and compares it with the kernel's output at each level. Rounded is the reference
 * for results that are integers, and ValueOf decodes a half to a double for the half-precision
 * tests. Other tests use tables of chosen cases for ties, saturation and NaNs, or change the MXCSR
 * register to see how the conversions treat the caller's settings.
 */
#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <limits>
#include <numeric>

#include "core/fp_control.h"
#include "tests/support/image.h"
#include "vector/convert.h"
#include "vector/half.h"

namespace vorlinde::test {
namespace {

// The half-precision tests further down use just the first two.
constexpr RoundingMode kModes[] = {RoundingMode::TowardZero, RoundingMode::NearestEven, RoundingMode::NearestAway};

// Runs convert(src, dst, count) on all values and on short runs of them; each must become expected(value).
template <class Dst, class Src, class Convert, class Expected>
void TestRuns(const std::vector<Src>& values, Convert convert, Expected expected) {
  std::vector<int> counts(20);
  std::iota(counts.begin(), counts.end(), 1);
  counts.push_back(static_cast<int>(values.size()));
  // The position carries over from run to run, so a value lands at different places in different
  // runs. The last run is as long as the list and takes each value once, from wherever the others
  // stopped. The list must not be empty, because of the modulo.
  size_t next = 0;
  for (const int count : counts) {
    const TestImage<Src> src({count, 1}, 1);
    const TestImage<Dst> converted({count, 1}, 1);
    src.fill([&](int, int, int) { return values[next++ % values.size()]; });
    converted.fill([&](int x, int, int) { return expected(src.get(x, 0)); });
    ForEachLevel([&] {
      const TestImage<Dst> dst({count, 1}, 1);
      convert(src.data(), dst.data(), count);
      ExpectSameImage(converted, dst);
    });
  }
}

template <class Int, class Float>
void TestToFloat() {
  constexpr auto convert = VORLINDE_DISPATCHED(VecConvertToFloatKernel<Float, Int>);
  constexpr Int kMin = std::numeric_limits<Int>::min(), kMax = std::numeric_limits<Int>::max();
  // The last two do not fit the 24 bits of a float and are ties: 16777217 becomes 16777216 and
  // 16777219 becomes 16777220. In the narrower types they wrap to 1 and 3.
  TestRuns<Float>(std::vector<Int>{kMin, kMin + 1, 0, 1, 77, kMax - 1, kMax, Int((1 << 24) + 1), Int((1 << 24) + 3)},
                  convert, [](Int v) { return static_cast<Float>(v); });
}

TEST(Convert, IntegersToFloats) {
  TestToFloat<int8_t, float>();
  TestToFloat<uint8_t, float>();
  TestToFloat<int16_t, float>();
  TestToFloat<uint16_t, float>();
  TestToFloat<int32_t, float>();
  TestToFloat<int32_t, double>();
  TestRuns<float>(
      std::vector<uint16_t>{0, 1, 32768, 65535},
      [](const uint16_t* src, float* dst, int count) { EXPECT_EQ(VecConvertToF32_U16(src, dst, count), Status::Ok); },
      [](uint16_t v) { return v; });
}

// v / 2^scaleFactor, rounded and saturated.
template <class Int>
Int Rounded(double v, RoundingMode mode, int scaleFactor) {
  // NaN has to be caught first, because neither the rounding nor the clamp would turn it into a
  // number that can be cast.
  if (std::isnan(v)) return 0;
  v = std::ldexp(v, -scaleFactor);
  // For 2.5 the three modes give 2, 2 and 3. std::rint follows the current rounding direction, so
  // this must run with round to nearest.
  v = mode == RoundingMode::TowardZero    ? std::trunc(v)
      : mode == RoundingMode::NearestEven ? std::rint(v)
                                          : std::round(v);
  // The clamp comes before the cast, which is undefined for a double outside the range of Int.
  // Infinities end at the limits.
  return static_cast<Int>(std::clamp<double>(v, std::numeric_limits<Int>::min(), std::numeric_limits<Int>::max()));
}

template <class Int, class Float>
void TestToInteger() {
  constexpr auto convert = VORLINDE_DISPATCHED(VecConvertToIntegerKernel<Int, Float>);
  SCOPED_TRACE(testing::Message() << "to " << typeid(Int).name() << " from " << typeid(Float).name());
  using Limits = std::numeric_limits<Float>;
  std::vector<Float> values = {
      0, -Float{0}, 3e9f, -3e9f, Limits::max(), Limits::infinity(), Limits::quiet_NaN(), -Limits::quiet_NaN()};
  // Quarter steps around the ends of the integer types give ties, their neighbours and the first
  // values out of range: 126 + 1.5 = 127.5 is the tie above the largest int8_t. Where a float has
  // no room for the fraction, the cast rounds it away.
  for (const double end : {0.0, 126.0, 255.0, 32767.0, 65535.0, 8388609.0, 2147483646.0, 2147483648.0}) {
    for (double step = -2; step <= 2; step += 0.25) {
      const auto value = static_cast<Float>(end + step);
      values.insert(values.end(), {value, -value});
    }
  }
  for (const RoundingMode mode : kModes) {
    // At 149 and 1000 each finite float gives 0, but infinity must still saturate.
    for (const int scaleFactor : {0, 1, -3, -14, 31, 149, 1000}) {
      SCOPED_TRACE(testing::Message() << "mode " << static_cast<int>(mode) << ", scale factor " << scaleFactor);
      TestRuns<Int>(
          values, [&](const Float* src, Int* dst, int count) { convert(src, dst, count, mode, scaleFactor); },
          [&](Float v) { return Rounded<Int>(v, mode, scaleFactor); });
    }
  }
}

TEST(Convert, FloatsToIntegers) {
  TestToInteger<int8_t, float>();
  TestToInteger<uint8_t, float>();
  TestToInteger<int16_t, float>();
  TestToInteger<uint16_t, float>();
  TestToInteger<int32_t, float>();
  TestToInteger<int32_t, double>();
}

TEST(Convert, TiesAwayFromZeroAddAHalfFirst) {
  // This is 0.5 - 2^-25. Adding 0.5 in float lands halfway between two floats and rounds to 1, so
  // cutting the fraction off gives 1, though the number itself is nearer to 0. The double below
  // behaves alike.
  const float belowHalf = std::nextafter(0.5f, 0.0f);
  const double doubleBelowHalf = std::nextafter(0.5, 0.0);
  uint8_t byte;
  int32_t fromFloat, fromDouble;
  // A mode outside the enumeration must act like NearestAway: the other two modes would give 0
  // here.
  EXPECT_EQ(VecConvertToU8_F32(&belowHalf, &byte, 1, static_cast<RoundingMode>(-1), 0), Status::Ok);
  // From float to int32_t the exact answer 0 is expected, unlike in the other two conversions.
  L0::VecConvertToIntegerKernel(&belowHalf, &fromFloat, 1, RoundingMode::NearestAway, 0);
  L0::VecConvertToIntegerKernel(&doubleBelowHalf, &fromDouble, 1, RoundingMode::NearestAway, 0);
  EXPECT_EQ(byte, 1);
  EXPECT_EQ(fromFloat, 0);
  EXPECT_EQ(fromDouble, 1);
}

TEST(Convert, HugeMultipliersSaturateEverythingButZero) {
  const float values[] = {1e-40f, 0, -1e-40f};
  uint16_t scaled[3];
  const MxcsrScope roundDown(kRoundDown, kRoundingMask);
  // This scale factor has no positive counterpart in int32_t. An infinite multiplier would turn 0
  // into NaN, yet 0 must stay 0, while the tiny positive number saturates and the negative one is
  // cut off at 0.
  EXPECT_EQ(VecConvertToU16_F32(values, scaled, 3, RoundingMode::TowardZero, INT32_MIN), Status::Ok);
  EXPECT_EQ(std::vector(scaled, scaled + 3), (std::vector<uint16_t>{65535, 0, 0}));
}

TEST(Convert, LeavesTheCallersFloatingPointSettings) {
  const float values[] = {2.5f, std::numeric_limits<float>::signaling_NaN(), 3e9f, 1e-40f};
  // The mask leaves out the exception mask bits, so the signalling NaN below does not end the
  // test.
  const uint32_t initial = SetMxcsrBits(kRoundDown | 0x40 | 0x10, ~0x1F80u);  // denormals as zero, an old underflow
  const uint32_t before = GetMxcsr();
  ForEachLevel([&] {
    uint8_t bytes[4];
    uint16_t halves[4];
    VecConvertToU8_F32(values, bytes, 4, RoundingMode::NearestEven, 0);
    VecConvertToF16Kernel_F32(values, halves, 4, RoundingMode::NearestEven);
    // The whole register is compared, status flags included, so the NaN and the overflow to a half
    // must leave no trace.
    EXPECT_EQ(GetMxcsr(), before);
    EXPECT_EQ(bytes[0], 2);
  });
  RestoreMxcsr(initial);
}

TEST(Convert, LongIntegersToIntegers) {
  // Halves go away from zero: with scale factor 1, 3 becomes 2 and -3 becomes -2; with 2, 1 / 4
  // becomes 0. INT64_MAX is there because adding a half to it in 64 bits would overflow.
  const struct {
    int32_t scaleFactor;
    std::vector<int64_t> values;
    std::vector<int32_t> expected;
  } cases[] = {
      {0, {7, -7, int64_t{1} << 40}, {7, -7, INT32_MAX}},
      {1, {3, -3, 1, -1, 5, 4294967295, -4294967297, 0}, {2, -2, 1, -1, 3, INT32_MAX, INT32_MIN, 0}},
      {2, {6, -6, 2, -2, 1, -1}, {2, -2, 1, -1, 0, 0}},
      {4, {int64_t{1} << 40, -(int64_t{1} << 40), 24}, {INT32_MAX, INT32_MIN, 2}},
      {32, {INT64_MAX, INT64_MIN, int64_t{3} << 31}, {INT32_MAX, INT32_MIN, 2}},
  };
  for (const auto& c : cases) {
    ForEachLevel([&] {
      std::vector<int32_t> converted(c.values.size());
      VecConvertToS32Kernel_S64(c.values.data(), converted.data(), static_cast<int64_t>(c.values.size()),
                                c.scaleFactor);
      EXPECT_EQ(converted, c.expected) << "scale factor " << c.scaleFactor;
    });
  }
}

TEST(Convert, ChecksComeInTheirOrder) {
  uint16_t u16[2] = {};
  float f32[2] = {};
  uint8_t u8[2] = {};
  ForEachLevel([&] {
    // Both arguments are wrong here, and the null pointer is reported ahead of the size.
    EXPECT_EQ(VecConvertToF32_U16(nullptr, f32, 0), Status::NullPointer);
    EXPECT_EQ(VecConvertToF32_U16(u16, f32, 0), Status::BadSize);
    EXPECT_EQ(VecConvertToU8_F32(f32, nullptr, 0, RoundingMode::NearestEven, 0), Status::NullPointer);
    EXPECT_EQ(VecConvertToU16_F32(f32, u16, -1, RoundingMode::NearestEven, 0), Status::BadSize);
    EXPECT_EQ(VecConvertToU8_F32(f32, u8, -1, RoundingMode::NearestEven, 0), Status::BadSize);
  });
}

// --- half-precision floats

bool IsHalfNaN(uint16_t half) { return (half & 0x7FFF) > 0x7C00; }

// The value of a half that is not a NaN.
double ValueOf(uint16_t half) {
  // Normal numbers have an implied bit of 1024 above the fraction: 0x3E00 has exponent 15 and
  // fraction 512, so it is 1536 / 1024 = 1.5. Exponent 0 has no such bit and counts in units of
  // 2^-24.
  const int exponent = half >> 10 & 31, fraction = half & 0x3FF;
  const double magnitude = exponent == 31  ? std::numeric_limits<double>::infinity()
                           : exponent == 0 ? std::ldexp(fraction, -24)
                                           : std::ldexp(1024 + fraction, exponent - 25);
  return half & 0x8000 ? -magnitude : magnitude;
}

std::vector<uint16_t> AllHalves() {
  std::vector<uint16_t> halves(65536);
  std::iota(halves.begin(), halves.end(), uint16_t{0});
  return halves;
}

TEST(Half, WidensExactlyAndComesBack) {
  // The floats are compared as integers, since a NaN is not equal to itself and its payload
  // matters here.
  TestRuns<uint32_t>(
      AllHalves(),
      [](const uint16_t* src, uint32_t* dst, int count) {
        VecConvertToF32Kernel_F16(src, reinterpret_cast<float*>(dst), count);
      },
      [](uint16_t half) {
        if (!IsHalfNaN(half)) return std::bit_cast<uint32_t>(static_cast<float>(ValueOf(half)));
        // A NaN keeps its sign and payload and becomes quiet: 0x7C01 gives 0x7FC02000.
        return (half & 0x8000u) << 16 | 0x7FC00000u | (half & 0x3FFu) << 13;
      });
  std::vector<float> values;
  for (const uint16_t half : AllHalves()) {
    if (!IsHalfNaN(half)) values.push_back(static_cast<float>(ValueOf(half)));
  }
  ForEachLevel([&] {
    // Each value has an exact half, so both modes must return it unchanged.
    for (const RoundingMode mode : {RoundingMode::TowardZero, RoundingMode::NearestEven}) {
      std::vector<uint16_t> halves(values.size());
      VecConvertToF16Kernel_F32(values.data(), halves.data(), static_cast<int64_t>(values.size()), mode);
      for (size_t i = 0; i < values.size(); ++i) {
        // The sign needs its own check, because -0 and 0 are equal in the next comparison.
        ASSERT_EQ(std::signbit(values[i]), halves[i] >> 15);
        ASSERT_EQ(ValueOf(halves[i]), values[i]);
      }
    }
  });
}

TEST(Half, RoundsToTheNearestOrTowardZero) {
  std::vector<float> values;
  std::vector<uint16_t> nearest, truncated;
  const auto add = [&](float value, int toNearest, int towardZero) {
    for (const int sign : {0, 0x8000}) {
      values.push_back(sign ? -value : value);
      nearest.push_back(static_cast<uint16_t>(toNearest | sign));
      truncated.push_back(static_cast<uint16_t>(towardZero | sign));
    }
  };
  for (int half = 0; half < 0x7C00; ++half) {
    // The largest finite half is followed by what would be the next one if there were more exponents.
    const double next = half == 0x7BFF ? 65536 : ValueOf(static_cast<uint16_t>(half + 1));
    // The midpoint of neighbouring halves needs one bit more than a half has, so it is exact as a
    // float.
    const auto middle = static_cast<float>((ValueOf(static_cast<uint16_t>(half)) + next) / 2);
    add(std::nextafter(middle, 0.0f), half, half);
    // A tie goes to the even pattern, so an odd half moves up by one. For 0x7BFF that is 0x7C00,
    // infinity.
    add(middle, half + half % 2, half);
    add(std::nextafter(middle, 1e9f), half + 1, half);
  }
  // A number that is too large becomes infinity when rounded to nearest, but the largest finite
  // half when rounded toward zero. Infinity itself stays in both modes.
  add(1e10f, 0x7C00, 0x7BFF);
  add(std::numeric_limits<float>::infinity(), 0x7C00, 0x7C00);
  add(1e-40f, 0, 0);
  // The nearest mode gives one fixed NaN, while the other keeps the upper ten bits of the
  // fraction: those of 0x7FE02000 are 0x301, which gives 0x7F01.
  add(std::bit_cast<float>(0x7FC00000), 0x7FFF, 0x7E00);
  add(std::bit_cast<float>(0x7FE02000), 0x7FFF, 0x7F01);
  const auto count = static_cast<int64_t>(values.size());
  ForEachLevel([&] {
    std::vector<uint16_t> halves(values.size());
    VecConvertToF16Kernel_F32(values.data(), halves.data(), count, RoundingMode::NearestEven);
    EXPECT_EQ(halves, nearest);
    VecConvertToF16Kernel_F32(values.data(), halves.data(), count, RoundingMode::TowardZero);
    EXPECT_EQ(halves, truncated);
  });
}

TEST(Half, FromIntegers) {
  // From 2048 on, halves are 2 apart, then 4, and 16 just below 32768. So 2049 and 2051 are ties
  // that go to 2048 and 2052, and 32767 becomes 32768 or, toward zero, 32752.
  const std::vector<int16_t> values = {0, -1, 2049, 2051, 4099, 32767, -32767, -32768};
  const struct {
    RoundingMode mode;
    std::vector<double> expected;
  } cases[] = {
      {RoundingMode::NearestEven, {0, -1, 2048, 2052, 4100, 32768, -32768, -32768}},
      {RoundingMode::TowardZero, {0, -1, 2048, 2050, 4096, 32752, -32752, -32768}},
  };
  for (const auto& c : cases) {
    ForEachLevel([&] {
      std::vector<uint16_t> halves(values.size());
      VecConvertToF16Kernel_S16(values.data(), halves.data(), static_cast<int64_t>(values.size()), c.mode);
      std::vector<double> converted(values.size());
      std::transform(halves.begin(), halves.end(), converted.begin(), ValueOf);
      EXPECT_EQ(converted, c.expected);
      // As a double -0 would pass for 0, so the bits are checked too.
      EXPECT_EQ(halves[0], 0);
    });
  }
}

TEST(Half, ToIntegers) {
  for (const RoundingMode mode : {RoundingMode::TowardZero, RoundingMode::NearestEven}) {
    // The largest finite half is 65504. Divided by 2^16 it still rounds to 1, divided by 2^17 it
    // gives 0 in both modes.
    for (const int scaleFactor : {-200, -13, 0, 1, 16, 17, 200}) {
      TestRuns<int16_t>(
          AllHalves(),
          [&](const uint16_t* src, int16_t* dst, int count) {
            VecConvertToS16Kernel_F16(src, dst, count, mode, scaleFactor);
          },
          [&](uint16_t half) {
            return IsHalfNaN(half) ? int16_t{0} : Rounded<int16_t>(ValueOf(half), mode, scaleFactor);
          });
    }
  }
}

TEST(Half, ToIntegersRoundsAsTheCallerDoes) {
  constexpr uint32_t kFlushToZero = 0x8000;
  const uint16_t halves[] = {0x3E00, 0xBE00, 0, 0x7C00, 0xFC00};  // 1.5, -1.5, 0 and the infinities
  // NearestEven stands for the direction in MXCSR here: 1.5 gives 1 or 2 depending on the
  // settings. Rounding up still turns 1.5 / 2^16 into 1, but at 17 finite values give 0. A factor
  // of 2^-127 is denormal as a float; if it were flushed to 0, infinity times it would be NaN, and
  // the infinities must still saturate.
  const struct {
    uint32_t settings;
    int32_t scaleFactor;
    std::vector<int16_t> expected;
  } cases[] = {
      {kRoundDown, 0, {1, -2, 0, 32767, -32768}},       {kRoundUp, 0, {2, -1, 0, 32767, -32768}},
      {kRoundTowardZero, 0, {1, -1, 0, 32767, -32768}}, {kRoundUp, 16, {1, 0, 0, 32767, -32768}},
      {kRoundUp, 17, {0, 0, 0, 32767, -32768}},         {kFlushToZero, 127, {0, 0, 0, 32767, -32768}},
  };
  for (const auto& c : cases) {
    ForEachLevel([&] {
      std::vector<int16_t> integers(5);
      const MxcsrScope settings(c.settings, kRoundingMask | kFlushToZero);
      VecConvertToS16Kernel_F16(halves, integers.data(), 5, RoundingMode::NearestEven, c.scaleFactor);
      EXPECT_EQ(integers, c.expected) << std::hex << c.settings;
    });
  }
}

}  // namespace
}  // namespace vorlinde::test
