/*
 * Checks the conversions between bytes and wider samples, the generated test pictures and the
 * thresholds. Most conversion and threshold tests go through TestSamples, which feeds a list of
 * chosen values to ExpectFormula and compares each result with a formula written out per sample.
 * The generators are compared with literal lists or known properties of the picture, after GraysOf
 * has reduced it to one value per pixel. Floating-point settings belong to the thread, so the test
 * that changes the rounding mode restores it at its end. The last test fixes the order of the
 * error checks.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>
#include <numbers>
#include <type_traits>

#include "core/fp_control.h"
#include "pixel/generators.h"
#include "pixel/range.h"
#include "pixel/threshold.h"
#include "tests/support/formula.h"
#include "tests/support/interference.h"
#include "tests/support/numbers.h"

namespace vorlinde::test {
namespace {

using enum PixelType;

// Runs operate(src, dst, size) on images that are filled with `values` in turn. Each sample must become
// expected(value, s).
template <class Dst, class Src, class Operate, class Expected>
void TestSamples(const std::vector<Src>& values, PixelType type, Operate operate, Expected expected) {
  // The counter lives outside the fill, so a second image goes on where the first stopped, and
  // small images still reach later values. The list must not be empty, as its size is the divisor.
  size_t next = 0;
  const auto fill = [&](auto& src) { src.fill([&](int, int, int) { return values[next++ % values.size()]; }); };
  // Dst comes first among the template parameters of TestSamples so that callers name only it,
  // while Src follows from the list. The operation returns nothing here, so callers that care
  // about the status assert it themselves.
  ExpectFormula<Src, Dst>(
      {.type = type, .upwards = false, .fill = fill}, [&](auto& src, auto& dst) { operate(src, dst, dst.size()); },
      [&](auto& src, auto&, int x, int y, int s) { return expected(src.get(x, y, s), s); });
}

// --- range conversions

constexpr struct FloatRange {
  // The later ranges strain the arithmetic. Near 1e6 floats lie 1/16 apart, so many bytes share a
  // result. With -infinity or NaN as a bound the scale or offset is no longer finite. In the last
  // range 255 / 1e-43 overflows to infinity, while 1e-43 / 255 rounds to 0.
  float min, max;
} kRanges[] = {{0, 1}, {-1, 1}, {0, 255}, {16, 16.7f}, {1e6f, 1e6f + 1}, {-kInfinity, 1}, {0, kNaN}, {0, 1e-43f}};

TEST(Range, ScalesBytesToFloats) {
  std::vector<uint8_t> bytes(256);
  for (int i = 0; i < 256; ++i) bytes[i] = static_cast<uint8_t>(i);
  for (const FloatRange& range : kRanges) {
    const float min = range.min, max = range.max;
    SCOPED_TRACE(testing::Message() << min << " to " << max);
    const auto test = [&](auto scale, PixelType type) {
      TestSamples<float>(
          bytes, type,
          [&](auto& src, auto& dst, ImageSize size) {
            ASSERT_EQ(scale(src.data(), src.step(), dst.data(), dst.step(), size, min, max), Status::Ok);
          },
          [&](uint8_t v, int) { return static_cast<float>(v) * ((max - min) / 255) + min; });
    };
    test(ScaleToF32_U8C1, C1);
    // Only the range 0 to 1 goes on to the four-sample types.
    if (min != 0 || max != 1) continue;  // the types differ in their rows only
    test(ScaleToF32_U8C4, C4);
    test(ScaleToF32_U8C4x, C4x);
  }
}

// The definition, sample by sample.
uint8_t ScaledByte(float v, float min, float max) {
  // The offset moves min to 0 and adds a half, so that cutting off the fraction rounds to nearest.
  // For the range 0 to 255 the factor is 1 and the offset 0.5.
  const float factor = 255 / (max - min), offset = (0 - factor) * min + 0.5f;
  // The bounds are settled before any scaling, so infinities and huge values never reach the
  // conversion to int. A NaN fails both comparisons and goes on.
  if (v >= max) return 255;
  if (v <= min) return 0;
  const float t = v * factor + offset;
  // Written as a negation so that a NaN t also gives 0, whether it comes from v or from a range
  // whose factor or offset is not finite.
  if (!(t >= 1)) return 0;
  const int whole = static_cast<int>(t);
  // A t that is whole came from a value exactly halfway between two bytes, and an odd one is taken
  // down to the even neighbour: 2.5 gives t = 3 and then 2, whereas 1.5 gives t = 2 and stays 2.
  const bool oddTie = whole % 2 == 1 && static_cast<float>(whole) == t;
  // The limit keeps the result within a byte should rounding in t carry it past 255.
  return static_cast<uint8_t>(std::min(whole - oddTie, 255));
}

TEST(Range, ScalesFloatsToBytes) {
  for (const FloatRange& range : kRanges) {
    const float min = range.min, max = range.max;
    SCOPED_TRACE(testing::Message() << min << " to " << max);
    std::vector<float> values = {min, max, kNaN, -kNaN, kInfinity, -kInfinity, 3e38f, -3e38f, -1e8f, 0, -0.0f};
    // The step is half a byte, with i = 45 at min and i = 555 at max, so the values also run past
    // both ends. Odd multiples such as i = 46 aim at the ties, and the neighbouring floats fall on
    // either side of them.
    for (int i = 0; i < 600; ++i) {  // every half byte and its neighbours
      const float value = min + (max - min) * static_cast<float>(i - 45) / 510;
      values.insert(values.end(), {std::nextafter(value, -kInfinity), value, std::nextafter(value, kInfinity)});
    }
    const auto test = [&](auto scale, PixelType type) {
      TestSamples<uint8_t>(
          values, type,
          [&](auto& src, auto& dst, ImageSize size) {
            const auto call = [&] {
              ASSERT_EQ(scale(src.data(), src.step(), dst.data(), dst.step(), size, min, max), Status::Ok);
            };
            std::isnan(max) ? call() : WithTraps(call);  // to compare a NaN bound is invalid
          },
          [&](float v, int) { return ScaledByte(v, min, max); });
    };
    test(ScaleToU8_F32C1, C1);
    if (min != 0 || max != 1) continue;  // the types differ in their rows only
    test(ScaleToU8_F32C4, C4);
    test(ScaleToU8_F32C4x, C4x);
  }
}

TEST(Range, RoundsTheSameWhateverTheCallerHasSet) {
  const TestImage<float> src({255, 1}, 1);
  src.fill([](int x, int, int) { return static_cast<float>(x) + 0.5f; });
  const TestImage<uint8_t> expected(src.size(), 1);
  // Ties go to the even byte: 2.5 becomes 2 + 0 = 2 and 3.5 becomes 3 + 1 = 4.
  expected.fill([](int x, int, int) { return static_cast<uint8_t>(x + x % 2); });
  // `initial` is kept for the restore at the end, while `before` is read after the change and so
  // includes rounding toward zero. If the conversion followed that mode, 3.5 would become 3 and
  // not 4.
  const uint32_t initial = SetMxcsrRounding(kRoundTowardZero), before = GetMxcsr();
  ForEachLevel([&] {
    const TestImage<uint8_t> dst(src.size(), 1);
    ScaleToU8_F32C1(src.data(), src.step(), dst.data(), dst.step(), src.size(), 0, 255);
    EXPECT_EQ(GetMxcsr(), before);
    ExpectSameImage(expected, dst);
  });
  RestoreMxcsr(initial);
}

TEST(Range, LeavesTheFourthSampleToOtherThreads) {
  const TestImage<uint8_t> bytes({7, 1}, 4);
  const TestImage<float> floats({7, 1}, 4);
  // The two images swap roles: floats is the destination here and the source of the next check.
  ExpectSampleUntouched(floats, 3, [&] {
    ScaleToF32_U8C4x(bytes.data(), bytes.step(), floats.data(), floats.step(), floats.size(), 0, 1);
  });
  ExpectSampleUntouched(bytes, 3, [&] {
    ScaleToU8_F32C4x(floats.data(), floats.step(), bytes.data(), bytes.step(), bytes.size(), 0, 1);
  });
}

template <class Int>
void TestWholeRange() {
  using Limits = std::numeric_limits<Int>;
  constexpr auto fromBytes = VORLINDE_DISPATCHED(ScaleRowFromU8<Int>);
  constexpr auto toBytes = VORLINDE_DISPATCHED(ScaleRowToU8<Int>);
  constexpr auto toThreeOfFour = VORLINDE_DISPATCHED(ScaleRowToU8<Int, C4x>);
  // The difference is taken in 64 bits because it overflows an int32_t. It divides evenly by 255:
  // 65535 / 255 = 257 for the 16-bit types and 16843009 for 32 bits, so byte b stands for exactly
  // min + b * kPerByte.
  constexpr int64_t kRange = int64_t{Limits::max()} - Limits::min(), kPerByte = kRange / 255;
  std::vector<uint8_t> bytes;
  std::vector<Int> exact, between;  // values of the bytes, and those next to the middle of two
  for (int64_t byte = 0; byte < 256; ++byte) {
    const int64_t value = Limits::min() + byte * kPerByte;
    bytes.push_back(static_cast<uint8_t>(byte));
    exact.push_back(static_cast<Int>(value));
    // Two values are stored per byte, the lowest and the highest that must still round to it. For
    // uint16_t, 257 / 2 = 128, so byte 1 gets 129 and 385, and byte 2 starts at 386. The limits
    // keep bytes 0 and 255 from leaving the type.
    between.push_back(static_cast<Int>(std::max<int64_t>(value - kPerByte / 2, Limits::min())));
    between.push_back(static_cast<Int>(std::min<int64_t>(value + kPerByte / 2, Limits::max())));
  }
  ForEachLevel([&] {
    std::vector<Int> widened(256);
    fromBytes(bytes.data(), widened.data(), 256);
    EXPECT_EQ(widened, exact);
    // The 9 marks samples that must not be written: C4x has to skip every fourth one.
    std::vector<uint8_t> narrowed(512), colours(512, 9);
    toBytes(between.data(), narrowed.data(), 512);
    toThreeOfFour(between.data(), colours.data(), 512);
    for (int i = 0; i < 512; ++i) {
      // As each byte has two entries in `between`, entry i belongs to byte i / 2.
      ASSERT_EQ(narrowed[i], i / 2);
      ASSERT_EQ(colours[i], i % 4 == 3 ? 9 : i / 2);
    }
  });
}

TEST(Range, ScalesBetweenBytesAndWholeRanges) {
  TestWholeRange<uint16_t>();
  TestWholeRange<int16_t>();
  TestWholeRange<int32_t>();
}

// --- generators

template <class T>
std::vector<T> GraysOf(const TestImage<T>& image) {
  std::vector<T> samples;
  image.expectPaddingUntouched();
  for (int y = 0; y < image.size().height; ++y) {
    for (int x = 0; x < image.size().width; ++x) {
      // The generators fill all four samples alike, the fourth included, so one of them can stand
      // for the pixel in the returned list.
      for (int s = 1; s < 4; ++s) EXPECT_EQ(image.get(x, y, s), image.get(x, y, 0));
      samples.push_back(image.get(x, y, 0));
    }
  }
  return samples;
}

TEST(Generators, Ramps) {
  const TestImage<uint8_t> bytes({4, 3}, 4, {.padding = 3});
  const TestImage<float> floats({4, 3}, 4, {.padding = 2});
  const auto byteRamp = [&](float offset, float slope, RampKind kind) {
    EXPECT_EQ(GenerateRamp_U8C4(bytes.data(), bytes.step(), bytes.size(), offset, slope, kind), Status::Ok);
    return GraysOf(bytes);
  };
  using Bytes = std::vector<uint8_t>;
  // The ramp is offset + slope * x, and halves round up: 0, 0.5, 1 and 1.5 give 0, 1, 1 and 2.
  EXPECT_EQ(byteRamp(0, 0.5f, RampKind::AlongX), (Bytes{0, 1, 1, 2, 0, 1, 1, 2, 0, 1, 1, 2}));
  EXPECT_EQ(byteRamp(254, 0.5f, RampKind::AlongY), (Bytes{254, 254, 254, 254, 255, 255, 255, 255, 255, 255, 255, 255}));
  // The ramp is 1 - x * y, so the second row would run 1, 0, -1, -2, and negative values stop at
  // 0.
  EXPECT_EQ(byteRamp(1, -1, RampKind::AlongProduct), (Bytes{1, 1, 1, 1, 1, 0, 0, 0, 1, 0, 0, 0}));
  // A kind outside the enumeration returns Ok and leaves the picture alone, so the result of the
  // call before is expected again. These two calls must stay next to each other.
  EXPECT_EQ(byteRamp(9, 9, static_cast<RampKind>(3)), (Bytes{1, 1, 1, 1, 1, 0, 0, 0, 1, 0, 0, 0}));
  // A NaN offset gives black. The parentheses make this a list of twelve zeros, where braces would
  // give a single 12.
  EXPECT_EQ(byteRamp(kNaN, 1, RampKind::AlongX), Bytes(12));
  const auto floatRamp = [&](RampKind kind) {
    EXPECT_EQ(GenerateRamp_F32C4(floats.data(), floats.step(), floats.size(), 1, 0.5f, kind), Status::Ok);
    return GraysOf(floats);
  };
  using Floats = std::vector<float>;
  EXPECT_EQ(floatRamp(RampKind::AlongX), (Floats{1, 1.5f, 2, 2.5f, 1, 1.5f, 2, 2.5f, 1, 1.5f, 2, 2.5f}));
  EXPECT_EQ(floatRamp(RampKind::AlongY), (Floats{1, 1, 1, 1, 1.5f, 1.5f, 1.5f, 1.5f, 2, 2, 2, 2}));
  // Floats are neither rounded nor clamped: the last sample is 1 + 0.5 * (3 * 2) = 4.
  EXPECT_EQ(floatRamp(RampKind::AlongProduct), (Floats{1, 1, 1, 1, 1, 1.5f, 2, 2.5f, 1, 2, 3, 4}));
}

TEST(Generators, ZonePlateIsSymmetricAboutItsCentre) {
  for (const ImageSize size : {ImageSize{1, 1}, {31, 21}, {30, 20}}) {
    const TestImage<uint8_t> bytes(size, 4, {.padding = 3});
    const TestImage<float> floats(size, 4, {.padding = 2});
    EXPECT_EQ(GenerateZonePlate_U8C4(bytes.data(), bytes.step(), size), Status::Ok);
    EXPECT_EQ(GenerateZonePlate_F32C4(floats.data(), floats.step(), size), Status::Ok);
    std::vector<float> samples = GraysOf(floats);
    const std::vector<uint8_t> plate = GraysOf(bytes);
    // Reading the list backwards turns the picture by 180 degrees, which must not change it.
    EXPECT_TRUE(std::equal(plate.begin(), plate.end(), plate.rbegin()));
    EXPECT_TRUE(std::equal(samples.begin(), samples.end(), samples.rbegin()));
    // Only odd sizes have a pixel exactly at the centre, where the phase is 0 and the sine adds
    // nothing to the mean.
    if (size.width % 2 == 0) continue;
    const int x = size.width / 2, y = size.height / 2;
    EXPECT_EQ(bytes.get(x, y), 127);
    EXPECT_EQ(floats.get(x, y), 0.49999f);
    // The phase grows with the square of the distance: pi / 2 at the radius sqrt(height).
    if (size.height == 1) continue;
    // For the 31 by 21 picture the phase three pixels from the centre is pi * 9 / 42, about 0.673,
    // which gives a sample of about 0.812.
    EXPECT_NEAR(floats.get(x + 3, y), 0.49999 * (1 + std::sin(std::numbers::pi * 9 / (2 * size.height))), 1e-6);
  }
}

// --- thresholds

template <class T>
const std::vector<T>& ThresholdSamples() {
  // The list is built once for each T, and being static it outlives the reference that is
  // returned.
  static const std::vector<T> samples = [] {
    std::vector<T> values;
    // For uint8_t the cast wraps, -150 becoming 106, so the 550 numbers cover all bytes; the wider
    // types keep the values beyond a byte.
    for (int i = -150; i < 400; ++i) values.push_back(static_cast<T>(i));
    if constexpr (std::is_same_v<T, int16_t>) values.insert(values.end(), {32767, -32768, 10000, -10000});
    if constexpr (std::is_same_v<T, float>) {
      values.insert(values.end(), {-0.0f, 0.0f, kNaN, -kNaN, kInfinity, -kInfinity, 1e-45f, -1e-45f});
    }
    return values;
  }();
  return samples;
}

// The order of the integers; of floats -NaN, -infinity, ..., -0, +0, ..., infinity, NaN.
template <class T>
bool Precedes(T a, T b) {
  if constexpr (std::is_same_v<T, float>) {
    // A plain < is false for a NaN on either side and treats -0 and +0 as equal, so it could not
    // place them in this order.
    return std::strong_order(a, b) < 0;
  } else {
    return a < b;
  }
}

template <class T, PixelType kType>
void TestThresholdKernels() {
  SCOPED_TRACE(testing::Message() << ChannelsOf(kType) << " of " << SamplesOf(kType) << " samples of type "
                                  << typeid(T).name());
  constexpr int kChanged = ChannelsOf(kType);
  // The arrays hold no more than the samples that change.
  const auto perSample = [](std::vector<T> values) {
    // The vectors have exactly kChanged elements, so a kernel that loads one more reads past them.
    // The formulas below index them by s, which must therefore stay below kChanged.
    return std::vector<T>(values.begin(), values.begin() + kChanged);
  };
  const std::vector<T> lo = perSample({0, 20, 30, 40}), valueLo = perSample({1, 2, 3, 4});
  // The second channel has 20 as both its lower and its upper threshold, so only 20 itself passes
  // there.
  const std::vector<T> hi = perSample({100, 20, T(250), 50}), valueHi = perSample({5, 6, 7, 8});
  const auto test = [](auto kernel, auto expected, auto... arguments) {
    TestSamples<T>(
        ThresholdSamples<T>(), kType,
        [&](auto& src, auto& dst, ImageSize size) {
          kernel(src.data(), src.step(), dst.data(), dst.step(), size, arguments...);
        },
        expected);
  };

  constexpr auto replace = VORLINDE_DISPATCHED(ThresholdValueKernel<T, kType>);
  // Thresholds themselves are kept: in the second channel 19 becomes 2 and 20 stays 20. A NaN
  // fails the comparison and is kept as well.
  const auto below = [&](T v, int s) { return v < lo[s] ? valueLo[s] : v; };
  const auto above = [&](T v, int s) { return v > lo[s] ? valueLo[s] : v; };
  test(replace, below, lo.data(), valueLo.data(), ThresholdSide::Below);
  test(replace, above, lo.data(), valueLo.data(), ThresholdSide::Above);

  if constexpr (kChanged != 4) {
    constexpr auto clamp = VORLINDE_DISPATCHED(ThresholdClampKernel<T, kType>);
    // The order of the operands matters for floats: a NaN fails the comparison and turns into the
    // threshold, unlike in the replacing kernel, and -0 against a threshold of 0 gives +0.
    const auto atLeast = [&](T v, int s) { return v > lo[s] ? v : lo[s]; };
    const auto atMost = [&](T v, int s) { return v < lo[s] ? v : lo[s]; };
    test(clamp, atLeast, lo.data(), ThresholdSide::Below);
    test(clamp, atMost, lo.data(), ThresholdSide::Above);

    constexpr auto outside = VORLINDE_DISPATCHED(ThresholdOutsideValuesKernel<T, kType>);
    const auto inside = [&](T v, int s) {
      // Precedes gives the NaNs a place: a positive one lies above hi and becomes valueHi, a
      // negative one becomes valueLo. Likewise -0 lies below a threshold of +0 and is replaced.
      return Precedes(hi[s], v) ? valueHi[s] : Precedes(v, lo[s]) ? valueLo[s] : v;
    };
    // The kernel takes the upper pair first, whereas the ThresholdOutsideValues primitives take
    // the lower pair first.
    test(outside, inside, hi.data(), valueHi.data(), lo.data(), valueLo.data());
  }
}

template <class T>
void TestThresholdKernelsOf() {
  TestThresholdKernels<T, C1>();
  TestThresholdKernels<T, C3>();
  TestThresholdKernels<T, C4>();
  TestThresholdKernels<T, C4x>();
}

TEST(Threshold, KernelsReplaceWhatLiesBeyond) {
  TestThresholdKernelsOf<uint8_t>();
  TestThresholdKernelsOf<int16_t>();
  TestThresholdKernelsOf<float>();
}

TEST(Threshold, LeavesTheFourthFloatToOtherThreads) {
  constexpr auto replace = VORLINDE_DISPATCHED(ThresholdValueKernel<float, C4x>);
  const float ones[] = {1, 1, 1};
  const TestImage<float> src({5, 1}, 4), dst(src);
  ExpectSampleUntouched(dst, 3, [&] {
    replace(src.data(), src.step(), dst.data(), dst.step(), dst.size(), ones, ones, ThresholdSide::Below);
  });
}

TEST(Threshold, PrimitivesWorkInPlace) {
  const float zero[4] = {}, nan[4] = {kNaN, kNaN, kNaN, kNaN}, ones[4] = {1, 1, 1, 1};
  const float start[8] = {-1, -0.0f, kNaN, 2, 0, -kInfinity, 0.5f, kInfinity};
  const auto run = [&](auto operation) {
    // Each run gets its own copy of the start values, because the operation overwrites them.
    std::vector<float> pixels(start, start + 8);
    EXPECT_EQ(operation(pixels.data(), ImageSize{1, 2}), Status::Ok);
    std::vector<uint32_t> bits(8);
    // Results are compared as bits, since a NaN differs from itself as a float and -0 would pass
    // for +0.
    std::memcpy(bits.data(), pixels.data(), 32);
    return bits;
  };
  const auto bitsOf = [](std::vector<float> floats) {
    std::vector<uint32_t> bits(8);
    std::memcpy(bits.data(), floats.data(), 32);
    return bits;
  };
  ForEachLevel([&] {
    EXPECT_EQ(run([&](float* p, ImageSize size) { return ThresholdBelowValue_F32C4InPlace(p, 16, size, zero, zero); }),
              bitsOf({0, -0.0f, kNaN, 2, 0, 0, 0.5f, kInfinity}));
    EXPECT_EQ(run([&](float* p, ImageSize size) { return ThresholdAboveValue_F32C4InPlace(p, 16, size, zero, ones); }),
              bitsOf({-1, -0.0f, kNaN, 1, 0, -kInfinity, 1, 1}));
    // Comparisons with a NaN threshold are false, so nothing may be replaced.
    EXPECT_EQ(run([&](float* p, ImageSize size) { return ThresholdBelowValue_F32C4InPlace(p, 16, size, nan, ones); }),
              bitsOf({start, start + 8}));
    // The same eight floats are taken as one row of eight single-channel pixels. The NaN counts as
    // above 1 and becomes 5.
    EXPECT_EQ(run([&](float* p, ImageSize size) {
                return ThresholdOutsideValues_F32C1InPlace(p, 4, {size.height * 4, 1}, -1, -5, 1, 5);
              }),
              bitsOf({-1, -0.0f, 5, 5, 0, -5, 0.5f, 5}));
    // Both thresholds belong to the range that is kept: 10 and 20 stay, 9 becomes 1 and 21 becomes
    // 2.
    uint8_t bytes[] = {0, 9, 10, 11, 20, 21, 255};
    EXPECT_EQ(ThresholdOutsideValues_U8C1InPlace(bytes, 7, {7, 1}, 10, 1, 20, 2), Status::Ok);
    EXPECT_EQ(std::vector(bytes, bytes + 7), (std::vector<uint8_t>{1, 1, 10, 11, 20, 2, 2}));
  });
}

TEST(Threshold, EqualThresholdsKeepOneValue) {
  const auto test = []<class T>(auto threshold, T bound) {
    TestSamples<T>(
        ThresholdSamples<T>(), C1,
        [&](auto& src, auto& dst, ImageSize size) {
          ASSERT_EQ(threshold(src.data(), src.step(), dst.data(), dst.step(), size, bound, 1, bound, 2), Status::Ok);
        },
        [&](T v, int) { return Precedes(v, bound)   ? 1
                               : Precedes(bound, v) ? 2
                                                    : v; });
  };
  // The type of the bound selects T, so the byte has to be written as uint8_t{20}; a plain 20
  // would make T an int.
  test(ThresholdOutsideValues_U8C1, uint8_t{20});
  test(ThresholdOutsideValues_F32C1, 20.0f);
}

// --- checks: every error is found in its order, and writes nothing

TEST(ConversionChecks, ComeInTheirOrder) {
  uint8_t a[64] = {}, bytes[64] = {};
  float floats[64] = {};
  const ImageSize good{2, 2}, empty{2, 0};
  ForEachLevel([&] {
    // The range comes before pointers, sizes and steps, and it is bad when min equals max, as
    // here, or exceeds it.
    EXPECT_EQ(ScaleToF32_U8C4(nullptr, 0, floats, 0, empty, 1, 1), Status::BadRange);
    EXPECT_EQ(ScaleToF32_U8C4(nullptr, 0, floats, 0, empty, 0, 1), Status::NullPointer);
    EXPECT_EQ(ScaleToF32_U8C4(a, 0, floats, 0, empty, 0, 1), Status::BadSize);
    EXPECT_EQ(ScaleToU8_F32C4x(floats, 32, bytes, 0, good, 0, 1), Status::BadStep);
    EXPECT_EQ(ScaleToU8_F32C4x(floats, 0, bytes, 8, good, 0, 1), Status::BadStep);
    EXPECT_EQ(ScaleToU8_F32C1(floats, 32, nullptr, 8, empty, 1, 0), Status::BadRange);

    EXPECT_EQ(GenerateRamp_U8C4(nullptr, 0, empty, 0, 1, RampKind::AlongX), Status::NullPointer);
    // The ramp reports a bad step before an empty size, while the scaling calls above report the
    // size first.
    EXPECT_EQ(GenerateRamp_F32C4(floats, 0, empty, 0, 1, RampKind::AlongX), Status::BadStep);
    EXPECT_EQ(GenerateZonePlate_U8C4(bytes, 8, empty), Status::BadSize);

    EXPECT_EQ(ThresholdOutsideValues_U8C1(a, 0, nullptr, 0, empty, 9, 0, 1, 0), Status::NullPointer);
    EXPECT_EQ(ThresholdOutsideValues_U8C1(a, 0, bytes, 0, empty, 9, 0, 1, 0), Status::BadSize);
    EXPECT_EQ(ThresholdOutsideValues_U8C1(a, 2, bytes, -2, good, 9, 0, 1, 0), Status::BadStep);
    EXPECT_EQ(ThresholdOutsideValues_U8C1(a, 0, bytes, 2, good, 9, 0, 1, 0), Status::BadStep);
    // Crossed thresholds, 9 above 1, are noticed only once pointers, size and steps are in order.
    // Equal ones are allowed.
    EXPECT_EQ(ThresholdOutsideValues_U8C1(a, 2, bytes, 2, good, 9, 0, 1, 0), Status::BadThresholds);
    EXPECT_EQ(ThresholdOutsideValues_F32C1InPlace(floats, 8, good, 1, 0, 0, 0), Status::BadThresholds);
    EXPECT_EQ(ThresholdBelowValue_F32C4InPlace(floats, 0, empty, nullptr, floats), Status::BadSize);
    // The arrays of thresholds and values are checked last, so their null pointers yield to a bad
    // size or step.
    EXPECT_EQ(ThresholdAboveValue_F32C4InPlace(floats, 0, good, nullptr, floats), Status::BadStep);
    EXPECT_EQ(ThresholdAboveValue_F32C4InPlace(floats, 32, good, floats, nullptr), Status::NullPointer);
  });
  // The arrays started as zeros, so this shows that the refused calls left the destinations as
  // they were.
  for (const uint8_t byte : bytes) EXPECT_EQ(byte, 0);
  for (const float sample : floats) EXPECT_EQ(sample, 0);
}

}  // namespace
}  // namespace vorlinde::test
