/*
 * Tests the conversions between YUY2 and RGB or BGRA, and the 3 by 4 colour matrix on floats. For
 * YUY2 there are two reference formulas, an exact one and one that follows lower-precision
 * products, and ActiveCpuLevel together with the position in the row decides which applies.
 * Expected images are therefore filled inside ForEachLevel, while the matrix test computes its own
 * once per case. Argument checks follow each group.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "color/color_matrix.h"
#include "color/yuy2.h"
#include "tests/support/image.h"

namespace vorlinde {
namespace {

using test::ExpectSameImage;
using test::FillRandom;
using test::ForEachImageCase;
using test::ForEachLevel;
using test::ImageCase;
using test::TestImage;

using Triple = std::array<int, 3>;

int ToByte(int value) { return std::clamp(value, 0, 255); }

// --- 4:2:2

// R, G, B by the exact formula, and by 16-bit products with weights for the pixel type.
Triple DecodeExact(int y, int cb, int cr) {
  // The constants fold in the offsets of 16 for luma and 128 for chroma, and the shift rounds
  // down. Y = 235 with neutral chroma gives 254 in all three, not 255.
  const int luma = 76284 * y;
  return {ToByte((luma + 104595 * cr - 14608761) >> 16), ToByte((luma - 53281 * cr - 25690 * cb + 8887730) >> 16),
          ToByte((luma + 132186 * cb - 18140365) >> 16)};
}
Triple DecodeFastToBgra(int y, int cb, int cr) {
  const int luma = ((y - 16) * 4767) >> 9, u = cb - 128, v = cr - 128;
  // Where a term is subtracted, its product is shifted before the sign is applied. For u = 1 that
  // is -(1605 >> 9) = -3, while shifting -1605 would give -4, so the two forms are not
  // interchangeable.
  return {ToByte((luma + ((v * 6537) >> 9)) >> 3), ToByte((luma - ((u * 1605) >> 9) - ((v * 3330) >> 9)) >> 3),
          ToByte((luma + ((u * 8261) >> 9)) >> 3)};
}
Triple DecodeFastToRgb(int y, int cb, int cr) {
  const int luma = ((y - 16) * 9536) >> 9, u = cb - 128, v = cr - 128;
  // Here the weights themselves are negative and the shift rounds towards minus infinity. The sums
  // keep four fractional bits, one more than the BGRA variant.
  return {ToByte((luma + ((v * 13074) >> 9)) >> 4), ToByte((luma + ((u * -3203) >> 9) + ((v * -6660) >> 9)) >> 4),
          ToByte((luma + ((u * 16523) >> 9)) >> 4)};
}

// `red` is the place of red in a pixel, 0 or 2; blue has the other one.
template <class Decode>
void TestDecode(Decode decode, int samples, int red, int minWidth, Triple (*fast)(int, int, int)) {
  ForEachImageCase([&](const ImageCase& c) {
    if (c.size.width < minWidth) return;
    const TestImage<uint8_t> src(c.size, 2, c.layout);
    FillRandom(src);
    ForEachLevel([&] {
      const TestImage<uint8_t> expected(c.size, samples), dst(c.size, samples, {.padding = 5});
      expected.fill([&](int x, int y, int s) {
        if (s == 3) return 77;
        const bool oddLast = x % 2 == 0 && x + 1 == c.size.width;
        // Cb sits in the even pixel of a pair and Cr in the odd one. The last pixel of an odd
        // width has no partner and borrows Cr from the pair before: at width 5, x = 4 reads it at
        // x = 3. At width 1 it falls back to its own chroma byte.
        const int cb = src.get(x / 2 * 2, y, 1), cr = src.get(oddLast ? std::max(x - 1, 0) : x / 2 * 2 + 1, y, 1);
        // An unpaired last pixel uses the exact formula at all levels, so one row can mix both
        // formulas.
        const Triple color = (ActiveCpuLevel == 0 || oddLast ? DecodeExact : fast)(src.get(x, y), cb, cr);
        return color[red == 0 ? s : 2 - s];
      });
      ASSERT_EQ(decode(src.data(), src.step(), dst.data(), dst.step(), c.size), Status::Ok);
      ExpectSameImage(expected, dst);
    });
  });
}

TEST(Yuy2, Decodes) {
  const auto toBgra = [](const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
    return Yuy2ToBgra_U8C4(src, srcStep, dst, dstStep, size, 77);
  };
  // The BGRA conversion refuses a width of 1, the RGB one accepts it, hence the different minimum
  // widths.
  TestDecode(toBgra, 4, 2, 2, DecodeFastToBgra);
  TestDecode(Yuy2ToRgb_U8C3, 3, 0, 1, DecodeFastToRgb);
}

struct Rgb {
  int r, g, b;
  friend Rgb operator+(Rgb a, Rgb b) { return {a.r + b.r, a.g + b.g, a.b + b.b}; }
};
// 1081344 is 16.5 * 65536, the luma offset plus one half for rounding. White gives 235.
int Luma(Rgb c) { return (16843 * c.r + 33030 * c.g + 6423 * c.b + 1081344) >> 16; }

// Y, Cb, Cr of the first of two pixels; `rounding` is that of the chroma of a pair.
Triple EncodeExact(Rgb first, Rgb second, int rounding) {
  const Rgb sum = first + second;
  // The sum of two pixels is halved by the 17th bit of the shift, and 1 << 16 would be one half.
  // The weights of each chroma row add up to 0, so greys give 128, and results stay within 16 to
  // 240 without a clamp.
  const int offset = (128 << 17) + rounding;
  return {Luma(first), (28770 * sum.b - 9699 * sum.r - 19071 * sum.g + offset) >> 17,
          (28770 * sum.r - 24117 * sum.g - 4653 * sum.b + offset) >> 17};
}
Triple EncodeFast(Rgb first, Rgb second) {
  const Rgb sum = first + second;
  const auto part = [](int sample, int weight) { return sample * weight / 2048; };
  // Each term is truncated before the sum. 2112 is 16.5 * 128, and 8200 is 128 * 64 + 8, which
  // adds one eighth, as 1 << 14 does in the exact formula.
  return {(first.r * 8422 / 256 + first.g * 16515 / 256 + first.b * 3212 / 256 + 2112) >> 7,
          (part(sum.b, 28770) - part(sum.r, 9699) - part(sum.g, 19071) + 8200) >> 6,
          (part(sum.r, 28770) - part(sum.g, 24117) - part(sum.b, 4653) + 8200) >> 6};
}

template <class Encode>
void TestEncode(Encode encode, int samples, int red, int minWidth, int rounding, bool hasFastFormula) {
  ForEachImageCase([&](const ImageCase& c) {
    if (c.size.width < minWidth) return;
    const TestImage<uint8_t> src(c.size, samples, c.layout);
    FillRandom(src);
    const auto color = [&](int x, int y) { return Rgb{src.get(x, y, red), src.get(x, y, 1), src.get(x, y, 2 - red)}; };
    ForEachLevel([&] {
      const TestImage<uint8_t> expected(c.size, 2), dst(c.size, 2, {.padding = 5});
      expected.fill([&](int x, int y, int s) {
        const bool oddLast = x % 2 == 0 && x + 1 == c.size.width;
        // x ^ 1 swaps the two pixels of a pair. An unpaired last pixel counts twice, so its chroma
        // is its own.
        const Rgb own = color(x, y), partner = oddLast ? own : color(x ^ 1, y);
        const bool exact = ActiveCpuLevel == 0 || !hasFastFormula || oddLast;
        // The second byte is Cb in even pixels and Cr in odd ones. Chroma uses only the sum of the
        // pair, so it does not matter which pixel comes first.
        return (exact ? EncodeExact(own, partner, rounding) : EncodeFast(own, partner))[s == 0 ? 0 : 1 + x % 2];
      });
      ASSERT_EQ(encode(src.data(), src.step(), dst.data(), dst.step(), c.size), Status::Ok);
      ExpectSameImage(expected, dst);
    });
  });
}

TEST(Yuy2, Encodes) {
  // The two encoders round chroma differently, by one eighth and by one half, and only the BGRA
  // one has a fast formula.
  TestEncode(BgraToYuy2_U8C4, 4, 2, 2, 1 << 14, true);
  TestEncode(RgbToYuy2_U8C3, 3, 0, 1, 1 << 16, false);
}

TEST(Yuy2, ChecksItsArguments) {
  uint8_t bytes[16] = {};
  // A null pointer is reported even though the size is empty as well.
  EXPECT_EQ(BgraToYuy2_U8C4(nullptr, 8, bytes, 4, {0, 0}), Status::NullPointer);
  EXPECT_EQ(BgraToYuy2_U8C4(bytes, 8, bytes + 8, 4, {1, 1}), Status::BadSize);
  EXPECT_EQ(Yuy2ToBgra_U8C4(bytes, 4, bytes + 8, 8, {1, 1}, 255), Status::BadSize);
  EXPECT_EQ(Yuy2ToBgra_U8C4(bytes, 4, nullptr, 8, {2, 1}, 255), Status::NullPointer);
  EXPECT_EQ(RgbToYuy2_U8C3(bytes, 4, bytes + 8, 8, {1, 0}), Status::BadSize);
  EXPECT_EQ(Yuy2ToRgb_U8C3(bytes, 4, bytes + 8, 8, {0, 1}), Status::BadSize);
  for (const uint8_t byte : bytes) EXPECT_EQ(byte, 0);
}

// --- color matrix

constexpr ColorMatrix3x4 kMatrix{{{0.3f, 0.6f, 0.1f, 0.01f}, {-0.25f, -0.5f, 0.75f, 0.5f}, {1.5f, -0.4f, -0.1f, -7}}};

float Mix(const ColorMatrix3x4& matrix, int c, float s0, float s1, float s2) {
  const float* row = matrix.rows[c];
  // The offset joins the first product before the other two are added. Float sums depend on their
  // grouping, so reordering this can change last bits.
  return ((row[0] * s0 + row[3]) + row[1] * s1) + row[2] * s2;
}

TEST(ColorMatrix, MixesFloats) {
  ForEachImageCase([&](const ImageCase& c) {
    if (c.layout.upwards) return;
    test::Layout layout = c.layout;
    layout.missingSamples = 1;
    const TestImage<float> src(c.size, 4, layout), old(c.size, 4, {.padding = 8, .missingSamples = 1});
    FillRandom(src, 1);
    FillRandom(old, 2);
    // Builds the expected image with the fourth samples of the given one: those of the old
    // destination for separate images, those of the source in place.
    const auto mixed = [&](const TestImage<float>& fourth) {
      const TestImage<float> expected(fourth);
      expected.fill([&](int x, int y, int s) {
        return s == 3 ? fourth.get(x, y, 3) : Mix(kMatrix, s, src.get(x, y, 0), src.get(x, y, 1), src.get(x, y, 2));
      });
      return expected;
    };
    const TestImage<float> expected = mixed(old), expectedInPlace = mixed(src);
    ForEachLevel([&] {
      const TestImage<float> dst(old), data(src);
      ASSERT_EQ(ColorMatrix_F32C4x(src.data(), src.step(), dst.data(), dst.step(), c.size, &kMatrix), Status::Ok);
      ExpectSameImage(expected, dst);
      ASSERT_EQ(ColorMatrix_F32C4xInPlace(data.data(), data.step(), c.size, &kMatrix), Status::Ok);
      ExpectSameImage(expectedInPlace, data);
    });
  });
}

TEST(ColorMatrix, ChecksItsArguments) {
  float data[4] = {};
  // The null matrix is reported although the width is 0; next, the empty size wins over the step
  // of 0.
  EXPECT_EQ(ColorMatrix_F32C4xInPlace(data, 16, {0, 1}, nullptr), Status::NullPointer);
  EXPECT_EQ(ColorMatrix_F32C4xInPlace(data, 0, {1, 0}, &kMatrix), Status::BadSize);
  EXPECT_EQ(ColorMatrix_F32C4x(data, 16, data, -16, {1, 1}, &kMatrix), Status::BadStep);
  EXPECT_EQ(data[0], 0);
}

}  // namespace
}  // namespace vorlinde
