/*
 * Tests the in-place square and square root of four-sample float images. TestInPlace compares
 * random images with a reference computed in double precision. SpecialValues then puts one unusual
 * value at each place of a small image and also checks the returned status and the floating-point
 * control register.
 */
#include "pixel/arithmetic.h"

#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <limits>

#include "core/fp_control.h"
#include "tests/support/image.h"

namespace vorlinde {
namespace {

using test::ExpectSameImage;
using test::FillRandom;
using test::ForEachImageCase;
using test::ForEachLevel;
using test::ImageCase;
using test::TestImage;

constexpr float kInfinity = std::numeric_limits<float>::infinity();
constexpr float kTiny = std::numeric_limits<float>::denorm_min();
// Bit 22 is set in the first and clear in the second, which makes them quiet and signalling. Both
// carry a payload, unlike kDefaultNaN, which x86 yields for the root of a negative number.
const float kQuietNaN = std::bit_cast<float>(0x7FC12345), kSignallingNaN = std::bit_cast<float>(0xFFA12345);
const float kDefaultNaN = std::bit_cast<float>(0xFFC00000);

// --- square and square root of images

template <class Operation, class Expected>
void TestInPlace(Operation operation, Expected expectedOf) {
  ForEachImageCase([&](const ImageCase& c) {
    if (c.layout.upwards) return;
    const TestImage<float> src(c.size, 4, c.layout), expected(c.size, 4);
    FillRandom(src);
    expected.fill([&](int x, int y, int s) { return expectedOf(src.get(x, y, s)); });
    ForEachLevel([&] {
      const TestImage<float> image(src);
      ASSERT_EQ(operation(image.data(), image.step(), image.size()), Status::Ok);
      ExpectSameImage(expected, image);
    });
  });
}

TEST(SquareAndRoot, AreCorrectlyRounded) {
  // A product of two floats has at most 48 significant bits and is exact in double, so only the
  // cast rounds.
  TestInPlace(Square_F32C4InPlace, [](float v) { return static_cast<float>(double{v} * v); });
  TestInPlace(Sqrt_F32C4InPlace, [](float v) { return static_cast<float>(std::sqrt(double{v})); });
}

TEST(SquareAndRoot, SpecialValues) {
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
    // 60 is 5 * 3 pixels of 4 samples; place 37 is sample 1 of the pixel at x = 4, y = 1. Odd
    // places also get padded rows.
    for (int place = 0; place < 60; ++place) {
      SCOPED_TRACE(testing::Message() << c.value << " at " << place);
      const auto at = [place](float value) {
        return [=](int x, int y, int s) { return (y * 5 + x) * 4 + s == place ? value : 9.0f; };
      };
      const TestImage<float> src(size, 4, {.padding = 4 * (place % 2)}), expected(size, 4);
      src.fill(at(c.value));
      expected.fill([&](int x, int y, int s) { return src.get(x, y, s) == 9 ? 3.0f : c.root; });
      ForEachLevel([&] {
        const TestImage<float> image(src);
        // Under this setting a denormal would count as zero, yet kTiny must give its true root and
        // -kTiny an error. The register must also come back unchanged, without new flags.
        SetMxcsrBits(0x40, 0x7F);  // denormals as zero, no flags
        const uint32_t before = GetMxcsr();
        const Status status = Sqrt_F32C4InPlace(image.data(), image.step(), size);
        const uint32_t after = GetMxcsr();
        // Restored before the assertions, since a failing ASSERT leaves the lambda at once.
        RestoreMxcsr(settings);
        // Negative zero and the NaNs compare false here, so they are expected to succeed.
        ASSERT_EQ(status, c.value < 0 ? Status::SqrtOfNegative : Status::Ok);
        ASSERT_EQ(after, before);
        ExpectSameImage(expected, image);
      });
    }
  }
}

}  // namespace
}  // namespace vorlinde
