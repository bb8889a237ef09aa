/*
 * Checks the arithmetic on float and byte images against results computed one sample at a time in
 * plain C++. The tests for general shapes wrap a primitive in an adapter taking a source and a
 * destination image, and pass it with a formula through TestImages or TestInPlace to
 * ExpectFormula. The others build an input and an expected image once, then run the primitive
 * inside ForEachLevel and compare with ExpectSameImage. Primitives that work in place overwrite
 * their input, so these runs construct a new image from the untouched one. The last test calls
 * primitives with several wrong arguments at once to fix which error wins.
 */
#include "pixel/arithmetic.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>

#include "core/fp_control.h"
#include "pixel/arithmetic_u8.h"
#include "tests/support/formula.h"
#include "tests/support/interference.h"
#include "tests/support/numbers.h"

namespace vorlinde::test {
namespace {

// --- arithmetic on images

using enum PixelType;

// Each sample must become expectedOf(sample of src, old sample of dst, channel).
template <class T, class Operation, class Expected>
void TestImages(PixelType type, Operation operation, Expected expectedOf, bool inPlace = false) {
  // No size is passed here, so the shapes come from ExpectFormula. Both images are read at the
  // same x, y and s, and s is handed on because constants differ by channel.
  ExpectFormula<T>({.type = type, .inPlace = inPlace}, operation, [&](auto& src, auto& old, int x, int y, int s) {
    return expectedOf(src.get(x, y, s), old.get(x, y, s), s);
  });
}

TEST(FloatImages, MeetTheConstantOfTheirChannel) {
  using Image = TestImage<float>;
  constexpr float kConstants[] = {0.3f, -7, 1e-3f, 11};
  // The second argument, the old destination sample, has no name because the result must not
  // depend on it.
  const auto product = [&](float v, float, int s) { return v * kConstants[s]; };
  const auto sum = [&](float v, float, int s) { return v + kConstants[s]; };
  // The parameter `constants` is taken by value, so the array decays to a pointer while
  // kConstants[0] stays a single float, and one adapter serves both kinds of primitive. The inner
  // lambda captures by copy because it outlives this call.
  const auto outOfPlace = [&](auto primitive, auto constants) {
    return [=](const Image& src, const Image& dst) {
      return primitive(src.data(), src.step(), constants, dst.data(), dst.step(), dst.size());
    };
  };
  const auto inPlace = [&](auto primitive, auto constants) {
    return [=](const Image&, const Image& dst) { return primitive(constants, dst.data(), dst.step(), dst.size()); };
  };
  TestImages<float>(C1, outOfPlace(MultiplyConstant_F32C1, kConstants[0]), product);
  TestImages<float>(C4, outOfPlace(MultiplyConstant_F32C4, kConstants), product);
  TestImages<float>(C4x, outOfPlace(MultiplyConstant_F32C4x, kConstants), product);
  TestImages<float>(C4x, outOfPlace(AddConstant_F32C4x, kConstants), sum);
  TestImages<float>(C1, inPlace(MultiplyConstant_F32C1InPlace, kConstants[0]), product, true);
  TestImages<float>(C4, inPlace(MultiplyConstant_F32C4InPlace, kConstants), product, true);
  TestImages<float>(C4x, inPlace(MultiplyConstant_F32C4xInPlace, kConstants), product, true);
  TestImages<float>(C4x, inPlace(AddConstant_F32C4xInPlace, kConstants), sum, true);
}

TEST(FloatImages, AddUp) {
  // These primitives accumulate into dst but still read a separate src, so the inPlace flag of
  // TestImages keeps its default of false. The formula then gets the source sample as a and the
  // old destination sample as b.
  const auto add = [](auto primitive) {
    return [=](const TestImage<float>& src, const TestImage<float>& dst) {
      return primitive(src.data(), src.step(), dst.data(), dst.step(), dst.size());
    };
  };
  const auto sum = [](float a, float b, int) { return a + b; };
  TestImages<float>(C1, add(AddImage_F32C1InPlace), sum);
  TestImages<float>(C4, add(AddImage_F32C4InPlace), sum);
}

TEST(FloatImages, LeaveTheFourthSampleOutOfTheArithmetic) {
  const float constants[] = {1, 2, 3};
  // These values betray arithmetic on the fourth sample: -0 plus +0 gives +0, infinity times 0
  // gives NaN, and an operation on a signalling NaN is invalid and returns a quiet one. The
  // constants array has three elements, so there is no fourth one to read.
  for (const float fourth : {-0.0f, kInfinity, kSignallingNaN}) {
    const TestImage<float> old({9, 1}, 4), expected({9, 1}, 4);
    old.fill([&](int, int, int s) { return s == 3 ? fourth : 1.0f; });
    // The addition runs first and the multiplication second, so the three channels become (1 + 1)
    // * 1 = 2, (1 + 2) * 2 = 6 and (1 + 3) * 3 = 12.
    expected.fill([&](int, int, int s) { return s == 3 ? fourth : (1 + constants[s]) * constants[s]; });
    ForEachLevel([&] {
      const TestImage<float> image(old);
      WithTraps([&] {
        AddConstant_F32C4xInPlace(constants, image.data(), image.step(), image.size());
        MultiplyConstant_F32C4xInPlace(constants, image.data(), image.step(), image.size());
      });
      ExpectSameImage(expected, image);
    });
  }
}

TEST(FloatImages, LeaveTheFourthSampleToOtherThreads) {
  const float constants[] = {1, 2, 3};
  const TestImage<float> src({5, 1}, 4), dst(src);
  // Loading four samples and storing the fourth back unchanged would satisfy a comparison of
  // values, but it could undo a write that another thread made in between. Both the form with a
  // source and the one in place are run.
  ExpectSampleUntouched(dst, 3, [&] {
    AddConstant_F32C4x(src.data(), src.step(), constants, dst.data(), dst.step(), dst.size());
    MultiplyConstant_F32C4xInPlace(constants, dst.data(), dst.step(), dst.size());
  });
}

TEST(ByteImages, ScaledSumOfAllPairs) {
  const TestImage<uint8_t> src({256, 256}, 1), old({256, 256}, 1), expected({256, 256}, 1);
  // Source samples hold their column and destination samples their row, so the 256 by 256 pixels
  // cover each pair of bytes once. Their sum is formed as an int of up to 510 and cannot wrap
  // before it is scaled.
  src.fill([](int x, int, int) { return x; });
  old.fill([](int, int y, int) { return y; });
  for (const int32_t scaleFactor : kScaleFactors) {
    SCOPED_TRACE(scaleFactor);
    expected.fill([&](int x, int y, int) { return Scaled<uint8_t>(x + y, scaleFactor); });
    ForEachLevel([&] {
      const TestImage<uint8_t> sum(old);
      // A failed ASSERT returns from this lambda only, not from the test.
      ASSERT_EQ(AddImageScaled_U8C1InPlace(src.data(), src.step(), sum.data(), sum.step(), sum.size(), scaleFactor),
                Status::Ok);
      ExpectSameImage(expected, sum);
    });
  }
}

TEST(ByteImages, ScaledSumOfAnyShape) {
  for (const int32_t scaleFactor : {0, 1, 3, -2, 10}) {
    const auto add = [=](auto primitive) {
      return [=](const TestImage<uint8_t>& src, const TestImage<uint8_t>& dst) {
        return primitive(src.data(), src.step(), dst.data(), dst.step(), dst.size(), scaleFactor);
      };
    };
    const auto sum = [=](int a, int b, int) { return Scaled<uint8_t>(a + b, scaleFactor); };
    TestImages<uint8_t>(C1, add(AddImageScaled_U8C1InPlace), sum);
    TestImages<uint8_t>(C4, add(AddImageScaled_U8C4InPlace), sum);
  }
}

TEST(ByteImages, NormalisedProductOfAllPairs) {
  const TestImage<uint8_t> a({256, 256}, 1), b({256, 256}, 1), expected({256, 256}, 1), product({256, 256}, 1);
  a.fill([](int x, int, int) { return x; });
  b.fill([](int, int y, int) { return y; });
  // The quotient is truncated, not rounded: 2 * 127 = 254 gives 0, while 15 * 17 = 255 gives 1.
  // The largest product, 255 * 255, gives 255, so nothing has to be clamped.
  expected.fill([](int x, int y, int) { return x * y / 255; });
  ForEachLevel([&] {
    MultiplyNormalizedKernel_U8C1(a.data(), a.step(), b.data(), b.step(), product.data(), product.step(), a.size());
    ExpectSameImage(expected, product);
  });
}

TEST(ByteImages, NormalisedProductOfEveryType) {
  using Image = TestImage<uint8_t>;
  constexpr uint8_t kConstants[] = {200, 255, 3, 128};
  // The constant 255 must return v itself. With 3 the result steps up at multiples of 85: v = 84
  // gives 252 / 255 = 0 and v = 85 gives 1.
  const auto product = [&](int v, int, int s) { return v * kConstants[s] / 255; };
  // The adapter supplies Status::Ok itself, so that a kernel fits where a primitive returning a
  // status is expected.
  const auto withConstants = [&](auto kernel, auto constants) {
    return [=](const Image& src, const Image& dst) {
      kernel(src.data(), src.step(), constants, dst.data(), dst.step(), dst.size());
      return Status::Ok;
    };
  };
  TestImages<uint8_t>(C1, withConstants(MultiplyConstantNormalizedKernel_U8C1, kConstants[0]), product);
  TestImages<uint8_t>(C3, withConstants(MultiplyConstantNormalizedKernel_U8C3, kConstants), product);
  TestImages<uint8_t>(C4, withConstants(MultiplyConstantNormalizedKernel_U8C4, kConstants), product);
  TestImages<uint8_t>(C4x, withConstants(MultiplyConstantNormalizedKernel_U8C4x, kConstants), product);
  TestImages<uint8_t>(
      C4x,
      [](const Image& src, const Image& dst) {
        // dst is passed both as the second factor and as the result, which is why the formula
        // below multiplies by b, the old destination sample. The kernel must read a sample of dst
        // before it overwrites it.
        MultiplyNormalizedKernel_U8C4x(src.data(), src.step(), dst.data(), dst.step(), dst.data(), dst.step(),
                                       dst.size());
        return Status::Ok;
      },
      [](int a, int b, int) { return a * b / 255; });
}

TEST(ByteImages, NormalisedProductToAnotherImage) {
  constexpr uint8_t kConstants[] = {200, 255, 3, 128};
  const auto test = [&](PixelType type, auto primitive, auto constants) {
    ExpectFormula<uint8_t>(
        {.type = type, .upwards = false},
        [&](auto& src, auto& dst) {
          return primitive(src.data(), src.step(), constants, dst.data(), dst.step(), dst.size());
        },
        [&](auto& src, auto&, int x, int y, int s) { return src.get(x, y, s) * kConstants[s] / 255; });
  };
  test(C1, MultiplyConstantNormalized_U8C1, kConstants[0]);
  test(C4, MultiplyConstantNormalized_U8C4, kConstants);
}

TEST(ByteImages, NormalisedProductInPlace) {
  // The constant 0 must clear its channel and 255 must keep it. Four equal constants allow the
  // comparison with the single-channel primitive further down.
  constexpr uint8_t kConstants[] = {200, 255, 0, 128}, kEqual[] = {77, 77, 77, 77};
  const TestImage<uint8_t> old({37, 3}, 4, {.padding = 3});
  FillRandom(old);
  for (const uint8_t* constants : {kConstants, kEqual}) {
    const TestImage<uint8_t> expected(old);
    expected.fill([&](int x, int y, int s) { return old.get(x, y, s) * constants[s] / 255; });
    ForEachLevel([&] {
      // `samples` has the same row of 4 * 37 = 148 bytes as `image`, but seen as 148 pixels of one
      // channel.
      const TestImage<uint8_t> image(old), samples({4 * 37, 3}, 1, {.padding = 3});
      ASSERT_EQ(MultiplyConstantNormalized_U8C4InPlace(constants, image.data(), image.step(), image.size()),
                Status::Ok);
      ExpectSameImage(expected, image);
      // This compares addresses, not contents, and leaves the lambda for the current level when
      // the constants differ by channel, since one constant could not reproduce them.
      if (constants != kEqual) return;
      // Column x of the gray image is sample x % 4 of pixel x / 4, so column 6 takes sample 2 of
      // pixel 1.
      samples.fill([&](int x, int y, int) { return old.get(x / 4, y, x % 4); });
      MultiplyConstantNormalized_U8C1InPlace(kEqual[0], samples.data(), samples.step(), samples.size());
      // Rows are compared one at a time and only over their 148 sample bytes, which keeps the
      // padding out of it.
      for (int y = 0; y < 3; ++y) ASSERT_EQ(std::memcmp(samples.row(y), image.row(y), 4 * 37), 0);
    });
  }
}

// --- square and square root of images

template <class Operation, class Expected>
void TestInPlace(Operation operation, Expected expectedOf) {
  ExpectFormula<float>(
      {.type = C4, .upwards = false, .inPlace = true},
      [&](auto&, auto& image) { return operation(image.data(), image.step(), image.size()); },
      [&](auto& src, auto&, int x, int y, int s) { return expectedOf(src.get(x, y, s)); });
}

TEST(SquareAndRoot, AreCorrectlyRounded) {
  // The product of two 24-bit significands fits the 53 bits of a double, so it is exact and the
  // cast is the only rounding.
  TestInPlace(Square_F32C4InPlace, [](float v) { return static_cast<float>(double{v} * v); });
  // A double has enough spare bits that rounding its square root once more to float still gives
  // the correctly rounded float root.
  TestInPlace(Sqrt_F32C4InPlace, [](float v) { return static_cast<float>(std::sqrt(double{v})); });
}

TEST(SquareAndRoot, SpecialValues) {
  // Negative numbers, down to the smallest denormal, become the default NaN, whereas -0 keeps its
  // sign and NaNs come back as they went in.
  const struct {
    float value, root;
  } cases[] = {
      {-1, kDefaultNaN},
      {-kInfinity, kDefaultNaN},
      {-kTiny, kDefaultNaN},
      {-0.0f, -0.0f},
      {0, 0},
      {kInfinity, kInfinity},
      {4, 2},
      {kTiny, 3.74339207e-23f},
      {kQuietNaN, kQuietNaN},
      {kSignallingNaN, kSignallingNaN},
  };
  const ImageSize size{5, 3};
  const uint32_t settings = GetMxcsr();
  for (const auto& c : cases) {
    // The 5 by 3 image has 60 samples, and the special value visits each of them in turn, so that
    // no position within a vector or a row's remainder is missed.
    for (int place = 0; place < 60; ++place) {
      SCOPED_TRACE(testing::Message() << c.value << " at " << place);
      const auto at = [place](float value) {
        // The place counts samples row by row: place 27 is y = 1, x = 1, s = 3, as (5 + 1) * 4 + 3
        // = 27.
        return [=](int x, int y, int s) { return (y * 5 + x) * 4 + s == place ? value : 9.0f; };
      };
      const TestImage<float> src(size, 4, {.padding = 4 * (place % 2)}), expected(size, 4);
      src.fill(at(c.value));
      // None of the cases is 9, and a NaN compares unequal to it, so only the special sample gets
      // c.root.
      expected.fill([&](int x, int y, int s) { return src.get(x, y, s) == 9 ? 3.0f : c.root; });
      ForEachLevel([&] {
        const TestImage<float> image(src);
        // The mask covers the six exception flags and the denormals-as-zero bit, and the value
        // sets only the latter. With that bit in force a plain root would take kTiny for 0 and
        // -kTiny for -0, yet the expected results are those of the true values.
        SetMxcsrBits(0x40, 0x7F);  // denormals as zero, no flags
        const uint32_t before = GetMxcsr();
        const Status status = Sqrt_F32C4InPlace(image.data(), image.step(), size);
        const uint32_t after = GetMxcsr();
        // The settings must be back before the checks: a failing ASSERT would otherwise leave them
        // changed, and with denormals taken as zero `c.value < 0` would be false for -kTiny.
        RestoreMxcsr(settings);
        ASSERT_EQ(status, c.value < 0 ? Status::SqrtOfNegative : Status::Ok);
        // Equality also covers the exception flags, so an invalid or inexact operation inside the
        // primitive must leave no trace.
        ASSERT_EQ(after, before);
        ExpectSameImage(expected, image);
      });
    }
  }
}

// --- checks: every error is found in its order, and writes nothing

TEST(ArithmeticChecks, ComeInTheirOrder) {
  float image[16] = {}, other[16] = {};
  uint8_t bytes[16] = {}, otherBytes[16] = {};
  constexpr float kConstants[4] = {1, 1, 1, 1};
  constexpr uint8_t kByteConstants[4] = {1, 1, 1, 1};
  constexpr ImageSize kGood{1, 1}, kNarrow{0, 1}, kLow{1, 0};
  ForEachLevel([&] {
    // Each call with two faults shows which check comes first; here the null constants win over
    // the width of 0.
    EXPECT_EQ(MultiplyConstant_F32C4(image, 16, nullptr, other, 16, kNarrow), Status::NullPointer);
    EXPECT_EQ(MultiplyConstant_F32C4(image, 16, kConstants, other, 16, kNarrow), Status::BadSize);
    EXPECT_EQ(AddConstant_F32C4xInPlace(kConstants, nullptr, 16, kNarrow), Status::NullPointer);
    EXPECT_EQ(AddImage_F32C1InPlace(nullptr, 4, image, 4, kNarrow), Status::NullPointer);
    // With four channels a width of 0 is reported before the null source, but the next call shows
    // the null source reported before a height of 0. The single-channel form above puts the
    // pointer before the width.
    EXPECT_EQ(AddImage_F32C4InPlace(nullptr, 16, image, 16, kNarrow), Status::BadSize);
    EXPECT_EQ(AddImage_F32C4InPlace(nullptr, 16, image, 16, kLow), Status::NullPointer);
    EXPECT_EQ(AddImage_F32C4InPlace(other, 16, image, 16, kLow), Status::BadSize);

    for (const auto& operation : {Square_F32C4InPlace, Sqrt_F32C4InPlace}) {
      // The order here is pointer, size, step, and a negative step is refused just like 0.
      EXPECT_EQ(operation(nullptr, 0, kLow), Status::NullPointer);
      EXPECT_EQ(operation(image, 0, kLow), Status::BadSize);
      EXPECT_EQ(operation(image, 0, kGood), Status::BadStep);
      EXPECT_EQ(operation(image, -16, kGood), Status::BadStep);
    }

    EXPECT_EQ(AddImageScaled_U8C1InPlace(nullptr, 4, bytes, 4, kNarrow, 10), Status::NullPointer);
    EXPECT_EQ(AddImageScaled_U8C4InPlace(nullptr, 4, bytes, 4, kNarrow, 10), Status::BadSize);
    EXPECT_EQ(AddImageScaled_U8C4InPlace(nullptr, 4, bytes, 4, kLow, 10), Status::NullPointer);
    EXPECT_EQ(AddImageScaled_U8C4InPlace(otherBytes, 4, bytes, 4, kLow, 10), Status::BadSize);
    EXPECT_EQ(MultiplyConstantNormalized_U8C4(bytes, 0, nullptr, otherBytes, 4, kNarrow), Status::NullPointer);
    // For this primitive a step of 0, in either image, wins over the bad size, the reverse of the
    // order in Square and Sqrt.
    EXPECT_EQ(MultiplyConstantNormalized_U8C4(bytes, 4, kByteConstants, otherBytes, 0, kNarrow), Status::BadStep);
    EXPECT_EQ(MultiplyConstantNormalized_U8C4(bytes, 0, kByteConstants, otherBytes, 4, kNarrow), Status::BadStep);
    EXPECT_EQ(MultiplyConstantNormalized_U8C4InPlace(kByteConstants, bytes, 4, kNarrow), Status::BadSize);
    EXPECT_EQ(MultiplyConstantNormalized_U8C1(bytes, 0, 1, nullptr, 4, kNarrow), Status::NullPointer);
    EXPECT_EQ(MultiplyConstantNormalized_U8C1(bytes, 0, 1, otherBytes, 4, kNarrow), Status::BadStep);
    EXPECT_EQ(MultiplyConstantNormalized_U8C1(bytes, 4, 1, otherBytes, 0, kNarrow), Status::BadStep);
    EXPECT_EQ(MultiplyConstantNormalized_U8C1InPlace(1, bytes, 4, kNarrow), Status::BadSize);
  });
}

}  // namespace
}  // namespace vorlinde::test
