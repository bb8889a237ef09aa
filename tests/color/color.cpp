/*
 * Checks color conversions by computing the wanted samples with plain scalar formulas and
 * comparing them with what the conversion wrote. The image tests for 4:2:2 and gray fill a source
 * with random bytes and run the conversion once per CPU level. Where a conversion uses coarser
 * arithmetic above level 0, the formula is picked by ActiveCpuLevel, so the expected image has to
 * be built inside the level loop. The matrix and float tests expect one result for all levels and
 * build it before the loop. The argument tests pass several bad arguments together, so the
 * returned status also tells which check comes first.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>

#include "color/bt709.h"
#include "color/color_matrix.h"
#include "color/gray.h"
#include "color/hsv.h"
#include "color/yuv.h"
#include "color/yuy2.h"
#include "core/fp_control.h"
#include "tests/support/formula.h"
#include "tests/support/interference.h"
#include "tests/support/numbers.h"

namespace vorlinde::test {
namespace {

using enum PixelType;
using Triple = std::array<int, 3>;

// The formulas shift right before they clamp, and such a shift rounds down, so a sum of -57
// becomes -1 and then 0 here.
int ToByte(int value) { return std::clamp(value, 0, 255); }

// Reads samples 0 to 2 and no fourth one, so it also works on the last pixel of an image whose
// memory ends after its third sample.
Triple PixelAt(const TestImage<uint8_t>& image, int x, int y) {
  return {image.get(x, y, 0), image.get(x, y, 1), image.get(x, y, 2)};
}

// An operation on the first three samples of four-byte pixels: to another image, which keeps its fourth samples, and in
// place. The memory of both images ends with the third sample of the last pixel.
template <class Operation>
void TestPixels(Operation operation, Triple (*expectedPixel)(Triple), bool withUpwardRows = true) {
  for (const bool inPlace : {false, true}) {
    ExpectFormula<uint8_t>(
        {.type = C4x, .upwards = withUpwardRows, .inPlace = inPlace},
        [&](auto& src, auto& dst) { return operation(src.data(), src.step(), dst.data(), dst.step(), dst.size()); },
        [&](auto& src, auto&, int x, int y, int s) { return expectedPixel(PixelAt(src, x, y))[s]; });
  }
  const TestImage<uint8_t> src({11, 1}, 4), dst(src);
  ExpectSampleUntouched(dst, 3, [&] { operation(src.data(), src.step(), dst.data(), dst.step(), dst.size()); });
  uint8_t bytes[4] = {};
  // The size is empty too, so this status shows that the null check comes before the size check.
  EXPECT_EQ(operation(bytes, 4, nullptr, 4, ImageSize{0, 0}), Status::NullPointer);
  // One zero dimension is enough for the size to be refused.
  EXPECT_EQ(operation(bytes, 4, bytes, 4, ImageSize{1, 0}), Status::BadSize);
}

// --- 4:2:2

// R, G, B by the exact formula, and by 16-bit products with weights for the pixel type.
Triple DecodeExact(int y, int cb, int cr) {
  // Weights with 16 fraction bits; the constants at the end take in the offsets 16 of y and 128 of
  // chroma. No half is added, so results round down: y = 235 with cb = cr = 128 gives 16706139 >>
  // 16 = 254 for red, not 255.
  const int luma = 76284 * y;
  return {ToByte((luma + 104595 * cr - 14608761) >> 16), ToByte((luma - 53281 * cr - 25690 * cb + 8887730) >> 16),
          ToByte((luma + 132186 * cb - 18140365) >> 16)};
}
// Returns red first, like DecodeExact; the caller puts the samples in pixel order. Each product
// loses 9 bits before the sum and 3 bits remain for the final shift, so the results can differ
// from the exact ones. For y = 235, luma is 219 * 4767 >> 9 = 2039, and 2039 >> 3 = 254.
Triple DecodeFastToBgra(int y, int cb, int cr) {
  const int luma = ((y - 16) * 4767) >> 9, u = cb - 128, v = cr - 128;
  return {ToByte((luma + ((v * 6537) >> 9)) >> 3), ToByte((luma - ((u * 1605) >> 9) - ((v * 3330) >> 9)) >> 3),
          ToByte((luma + ((u * 8261) >> 9)) >> 3)};
}
// Keeps one more fraction bit than DecodeFastToBgra. The green weights are negative here, and
// shifting a negative product rounds it away from zero: u = 1 adds -3203 >> 9 = -7, where the
// other formula subtracts 1605 >> 9 = 3. Merging the two would change the expected bytes.
Triple DecodeFastToRgb(int y, int cb, int cr) {
  const int luma = ((y - 16) * 9536) >> 9, u = cb - 128, v = cr - 128;
  return {ToByte((luma + ((v * 13074) >> 9)) >> 4), ToByte((luma + ((u * -3203) >> 9) + ((v * -6660) >> 9)) >> 4),
          ToByte((luma + ((u * 16523) >> 9)) >> 4)};
}

// `red` is the place of red in a pixel, 0 or 2; blue has the other one.
template <class Decode>
void TestDecode(Decode decode, int samples, int red, int minWidth, Triple (*fast)(int, int, int)) {
  ForEachImageCase([&](const ImageCase& c) {
    // The conversion to four-byte pixels answers a width of 1 with BadSize, so such cases can't be
    // compared.
    if (c.size.width < minWidth) return;
    const TestImage<uint8_t> src(c.size, 2, c.layout);
    FillRandom(src);
    // The choice between the two formulas depends on the level, so the expected image is made anew
    // for each one.
    ForEachLevel([&] {
      const TestImage<uint8_t> expected(c.size, samples), dst(c.size, samples, c.dstLayout);
      expected.fill([&](int x, int y, int s) {
        // The same number is handed to Yuy2ToBgra_U8C4 as the fourth sample by the wrapper in the
        // Decodes test.
        if (s == 3) return 77;
        // In a row of odd width the last pixel has no partner: with width 5 this is x = 4.
        const bool oddLast = x % 2 == 0 && x + 1 == c.size.width;
        // Sample 1 holds Cb at even x and Cr at odd x, shared by a pair: x = 2 and x = 3 both use
        // Cb of 2 and Cr of 3. A last pixel without a partner takes Cr from the pair before it, so
        // x = 4 of width 5 reads x = 3. With width 1 there is no such pair, and its one chroma
        // byte serves as both.
        const int cb = src.get(x / 2 * 2, y, 1), cr = src.get(oddLast ? std::max(x - 1, 0) : x / 2 * 2 + 1, y, 1);
        // A pixel without a partner follows the exact formula at all levels, even where its
        // neighbours use the fast one.
        const Triple color = (ActiveCpuLevel == 0 || oddLast ? DecodeExact : fast)(src.get(x, y), cb, cr);
        // The formulas return red, green, blue; with red in place 2 the index 2 - s turns that
        // into blue, green, red.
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
  TestDecode(toBgra, 4, 2, 2, DecodeFastToBgra);
  TestDecode(Yuy2ToRgb_U8C3, 3, 0, 1, DecodeFastToRgb);
}

struct Rgb {
  int r, g, b;
  friend Rgb operator+(Rgb a, Rgb b) { return {a.r + b.r, a.g + b.g, a.b + b.b}; }
};
// 1081344 is the offset 16 plus one half, in units of 1/65536. Black therefore gives 16 and white
// (14355480 + 1081344) >> 16 = 235, so no clamp is needed.
int Luma(Rgb c) { return (16843 * c.r + 33030 * c.g + 6423 * c.b + 1081344) >> 16; }

// Y, Cb, Cr of the first of two pixels; `rounding` is that of the chroma of a pair.
Triple EncodeExact(Rgb first, Rgb second, int rounding) {
  // Chroma comes from the sum of both pixels, and the shift by 17 instead of 16 halves it. A
  // rounding of 1 << 16 is one half at this scale, while 1 << 14 is one eighth and so rounds up
  // just from a fraction of 7/8.
  const Rgb sum = first + second;
  const int offset = (128 << 17) + rounding;
  return {Luma(first), (28770 * sum.b - 9699 * sum.r - 19071 * sum.g + offset) >> 17,
          (28770 * sum.r - 24117 * sum.g - 4653 * sum.b + offset) >> 17};
}
// Every product is divided before the sum, which loses bits that EncodeExact keeps. The constants
// hold the offset and the rounding together: 2112 is 16 * 128 + 64, one half, and 8200 is 128 * 64
// + 8, one eighth. White gives (8389 + 16450 + 3199 + 2112) >> 7 = 235.
Triple EncodeFast(Rgb first, Rgb second) {
  const Rgb sum = first + second;
  const auto part = [](int sample, int weight) { return sample * weight / 2048; };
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
    // Reads a pixel in either sample order: green stays at 1, and blue takes place 2 when red is
    // at 0, or 0 when red is at 2.
    const auto color = [&](int x, int y) { return Rgb{src.get(x, y, red), src.get(x, y, 1), src.get(x, y, 2 - red)}; };
    ForEachLevel([&] {
      const TestImage<uint8_t> expected(c.size, 2), dst(c.size, 2, c.dstLayout);
      expected.fill([&](int x, int y, int s) {
        const bool oddLast = x % 2 == 0 && x + 1 == c.size.width;
        // x ^ 1 joins 0 with 1 and 2 with 3. Both pixels of a pair get the same chroma because the
        // sum doesn't depend on their order; the order matters for luma, which is taken from the
        // first argument. A last pixel without a partner is paired with itself, so its chroma is
        // its own.
        const Rgb own = color(x, y), partner = oddLast ? own : color(x ^ 1, y);
        const bool exact = ActiveCpuLevel == 0 || !hasFastFormula || oddLast;
        // Sample 0 is Y; sample 1 is Cb at even x and Cr at odd x.
        return (exact ? EncodeExact(own, partner, rounding) : EncodeFast(own, partner))[s == 0 ? 0 : 1 + x % 2];
      });
      ASSERT_EQ(encode(src.data(), src.step(), dst.data(), dst.step(), c.size), Status::Ok);
      ExpectSameImage(expected, dst);
    });
  });
}

TEST(Yuy2, Encodes) {
  // The two encoders differ in three ways: this one needs at least two pixels, rounds chroma by an
  // eighth and has a fast formula above level 0. The other accepts a single pixel, rounds by a
  // half and is exact at all levels.
  TestEncode(BgraToYuy2_U8C4, 4, 2, 2, 1 << 14, true);
  TestEncode(RgbToYuy2_U8C3, 3, 0, 1, 1 << 16, false);
}

TEST(Yuy2, ChecksItsArguments) {
  uint8_t bytes[16] = {};
  // An empty size goes along with the null pointer, so the null check must come first.
  EXPECT_EQ(BgraToYuy2_U8C4(nullptr, 8, bytes, 4, {0, 0}), Status::NullPointer);
  EXPECT_EQ(BgraToYuy2_U8C4(bytes, 8, bytes + 8, 4, {1, 1}), Status::BadSize);
  EXPECT_EQ(Yuy2ToBgra_U8C4(bytes, 4, bytes + 8, 8, {1, 1}, 255), Status::BadSize);
  EXPECT_EQ(Yuy2ToBgra_U8C4(bytes, 4, nullptr, 8, {2, 1}, 255), Status::NullPointer);
  EXPECT_EQ(RgbToYuy2_U8C3(bytes, 4, bytes + 8, 8, {1, 0}), Status::BadSize);
  EXPECT_EQ(Yuy2ToRgb_U8C3(bytes, 4, bytes + 8, 8, {0, 1}), Status::BadSize);
  // The array serves as source and destination of the calls above, so a byte written by a refused
  // call would show here.
  for (const uint8_t byte : bytes) EXPECT_EQ(byte, 0);
}

// --- color matrix

constexpr ColorMatrix3x4 kMatrix{{{0.3f, 0.6f, 0.1f, 0.01f}, {-0.25f, -0.5f, 0.75f, 0.5f}, {1.5f, -0.4f, -0.1f, -7}}};

// The offset is added right after the first product, before the other two. Float addition isn't
// associative, so another grouping can change the last bits of the expected sample.
float Mix(const ColorMatrix3x4& matrix, int c, float s0, float s1, float s2) {
  const float* row = matrix.rows[c];
  return ((row[0] * s0 + row[3]) + row[1] * s1) + row[2] * s2;
}

TEST(ColorMatrix, MixesFloats) {
  ForEachImageCase([&](const ImageCase& c) {
    // This function refuses a negative step, so images stored bottom row first are left out, as
    // they are in MixesBytes.
    if (c.layout.upwards) return;
    Layout layout = c.layout;
    layout.missingSamples = 1;
    const TestImage<float> src(c.size, 4, layout), old(c.size, 4, {.padding = 8, .missingSamples = 1});
    FillRandom(src, 1);
    FillRandom(old, 2);
    // The fourth sample has two sources: what the destination held before when another image is
    // written, and the source itself in place. Hence one expected image for each.
    const auto mixed = [&](const TestImage<float>& fourth) {
      const TestImage<float> expected(fourth);
      expected.fill([&](int x, int y, int s) {
        return s == 3 ? fourth.get(x, y, 3) : Mix(kMatrix, s, src.get(x, y, 0), src.get(x, y, 1), src.get(x, y, 2));
      });
      return expected;
    };
    const TestImage<float> expected = mixed(old), expectedInPlace = mixed(src);
    ForEachLevel([&] {
      // The destination and the in-place image are copied afresh for each level, as the calls
      // overwrite them.
      const TestImage<float> dst(old), data(src);
      ASSERT_EQ(ColorMatrix_F32C4x(src.data(), src.step(), dst.data(), dst.step(), c.size, &kMatrix), Status::Ok);
      ExpectSameImage(expected, dst);
      ASSERT_EQ(ColorMatrix_F32C4xInPlace(data.data(), data.step(), c.size, &kMatrix), Status::Ok);
      ExpectSameImage(expectedInPlace, data);
    });
  });
}

template <class Sample>
Sample Rounded(float value) {
  using Limits = std::numeric_limits<Sample>;
  // The clamp has to come before the cast, because converting a float outside the range of the
  // integer type is undefined. In the default rounding mode halves go to the even neighbour: 253.5
  // and 254.5 both become 254.
  return static_cast<Sample>(std::nearbyint(std::clamp<float>(value, Limits::min(), Limits::max())));
}

TEST(ColorMatrix, MixesBytes) {
  const auto mix = [](Triple s) {
    Triple result;
    for (int c = 0; c < 3; ++c) result[c] = Rounded<uint8_t>(Mix(kMatrix, c, s[0], s[1], s[2]));
    return result;
  };
  TestPixels([](auto... args) { return ColorMatrix_U8C4x(args..., &kMatrix); }, mix, false);
}

TEST(ColorMatrix, RoundsBytesHalfToEvenInAnyRoundingMode) {
  // The float next above 0.5 still counts as a half and gives 0; the one after it gives 1. Values
  // far outside the byte range stop at 0 or 255, and a NaN becomes 0.
  const std::pair<float, int> cases[] = {{0.5f, 0},     {0.50000006f, 0}, {0.5000001f, 1}, {1.5f, 2},  {253.5f, 254},
                                         {254.5f, 254}, {255.7f, 255},    {-0.3f, 0},      {300, 255}, {-300, 0},
                                         {1e20f, 255},  {-1e20f, 0},      {kNaN, 0}};
  constexpr auto planar = VORLINDE_DISPATCHED(ColorMatrixPlanarRow<uint8_t>);
  ForEachLevel([&] {
    for (const auto& [value, expected] : cases) {
      // All weights are 0, so each of the three results is the offset alone, whatever the pixel
      // holds.
      const ColorMatrix3x4 matrix{{{0, 0, 0, value}, {0, 0, 0, value}, {0, 0, 0, value}}};
      uint8_t pixel[4] = {9, 9, 9, 9};
      // The caller's mode is set to round up, under which 0.5 would become 1. The function must
      // round to nearest all the same and hand the caller's mode back.
      const uint32_t before = SetMxcsrRounding(kRoundUp);
      EXPECT_EQ(ColorMatrix_U8C4x(pixel, 4, pixel, 4, {1, 1}, &matrix), Status::Ok);
      EXPECT_EQ(GetMxcsr() & kRoundingMask, kRoundUp);
      // The mode is restored before the row kernel runs further down, so that kernel is tested
      // with the mode the test started in.
      RestoreMxcsr(before);
      EXPECT_EQ(std::vector<int>(pixel, pixel + 4), (std::vector{expected, expected, expected, 9})) << value;
      // The plane distances of 1 and 2 bytes make the first three bytes of the pixel three planes
      // of one sample each. The input is the result of the call before, which doesn't matter with
      // weights of 0.
      planar(pixel, pixel, {{1, 2}, {1, 2}}, 1, matrix);
      EXPECT_EQ(std::vector<int>(pixel, pixel + 4), (std::vector{expected, expected, expected, 9})) << value;
    }
  });
}

// The row kernels of one sample type, with three planes and with three samples a pixel.
template <class Sample>
void TestMatrixRows() {
  constexpr auto interleaved = VORLINDE_DISPATCHED(ColorMatrixRow<C3, Sample>);
  constexpr auto interleavedOfFour = VORLINDE_DISPATCHED(ColorMatrixRow<C4x, Sample>);
  constexpr auto planar = VORLINDE_DISPATCHED(ColorMatrixPlanarRow<Sample>);
  // 37 is no multiple of 4, 8 or 16, so a kernel that works in such blocks also has samples left
  // over.
  constexpr int kWidth = 37;
  // The planes are the rows of an image.
  const TestImage<Sample> planes({kWidth, 3}, 1, {.padding = 8}), pixels({kWidth, 1}, 3),
      ofFour({kWidth, 1}, 4, {.missingSamples = 1});
  FillRandom(planes);
  // Sample s of pixel x is taken from row s of the planes. All three layouts hold the same
  // numbers, so one mixed image serves to check all three kernels.
  pixels.fill([&](int x, int, int s) { return planes.get(x, s); });
  ofFour.fill([&](int x, int, int s) { return s == 3 ? Sample{1} : planes.get(x, s); });
  const TestImage<Sample> mixedPlanes({kWidth, 3}, 1), mixedPixels({kWidth, 1}, 3), mixedOfFour(ofFour);
  mixedPlanes.fill([&](int x, int y, int) {
    const float value = Mix(kMatrix, y, planes.get(x, 0), planes.get(x, 1), planes.get(x, 2));
    // Floats are compared as computed; the integer types are rounded and limited to their range.
    if constexpr (std::is_same_v<Sample, float>) return value;
    return Rounded<Sample>(value);
  });
  mixedPixels.fill([&](int x, int, int s) { return mixedPlanes.get(x, s); });
  mixedOfFour.fill([&](int x, int, int s) { return s == 3 ? Sample{1} : mixedPlanes.get(x, s); });
  const int64_t step = planes.step();
  ForEachLevel([&] {
    const TestImage<Sample> a(planes), b(pixels), c(ofFour);
    // The second and third planes start one and two rows, counted in bytes, after the first.
    planar(a.data(), a.data(), {{step, 2 * step}, {step, 2 * step}}, kWidth, kMatrix);
    ExpectSameImage(mixedPlanes, a);
    interleaved(b.data(), b.data(), kWidth, kMatrix);
    ExpectSameImage(mixedPixels, b);
    interleavedOfFour(c.data(), c.data(), kWidth, kMatrix);
    ExpectSameImage(mixedOfFour, c);
  });
  ExpectSampleUntouched(ofFour, 3, [&] { interleavedOfFour(ofFour.data(), ofFour.data(), 9, kMatrix); });
}

TEST(ColorMatrix, RowKernelsOfEverySampleType) {
  TestMatrixRows<float>();
  TestMatrixRows<uint8_t>();
  TestMatrixRows<uint16_t>();
  TestMatrixRows<int16_t>();
}

TEST(ColorMatrix, TurnsWhatIsNotANumberIntoZero) {
  // The first row has a NaN as weight and the last one as offset, and both must give 0 instead of
  // a limit of the 16-bit range. The middle row passes -5 through, so a NaN in one channel must
  // not spoil its neighbour.
  const ColorMatrix3x4 matrix{{{kNaN, 0, 0, 0}, {1, 0, 0, 0}, {1, 0, 0, kNaN}}};
  ForEachLevel([&] {
    constexpr auto row = VORLINDE_DISPATCHED(ColorMatrixRow<C3, int16_t>);
    int16_t pixel[] = {-5, 1, 1};
    row(pixel, pixel, 1, matrix);
    EXPECT_EQ(std::vector(pixel, pixel + 3), (std::vector<int16_t>{0, -5, 0}));
  });
}

TEST(ColorMatrix, PassesInfinitiesWithoutAnInvalidOperation) {
  ForEachLevel([] {
    // The infinity meets finite terms alone, so no sum subtracts infinities, and its sign follows
    // the first weight of each row: 0.3, -0.25, 1.5. Arithmetic on the signalling NaN would be an
    // invalid operation, so the fourth sample must stay out of the sums.
    float pixel[] = {kInfinity, 0, 0, kSignallingNaN};
    WithTraps([&] { ColorMatrix_F32C4xInPlace(pixel, 16, {1, 1}, &kMatrix); });
    EXPECT_EQ(std::vector(pixel, pixel + 3), (std::vector{kInfinity, -kInfinity, kInfinity}));
  });
}

TEST(ColorMatrix, ChecksItsArguments) {
  float data[4] = {};
  EXPECT_EQ(ColorMatrix_F32C4xInPlace(data, 16, {0, 1}, nullptr), Status::NullPointer);
  // With both the step and the size wrong, the size is reported first.
  EXPECT_EQ(ColorMatrix_F32C4xInPlace(data, 0, {1, 0}, &kMatrix), Status::BadSize);
  EXPECT_EQ(ColorMatrix_F32C4x(data, 16, data, -16, {1, 1}, &kMatrix), Status::BadStep);
  EXPECT_EQ(ColorMatrix_F32C4x(data, 0, data, 16, {1, 1}, &kMatrix), Status::BadStep);
  EXPECT_EQ(data[0], 0);
}

// --- YUV and YCbCr

TEST(Yuv, ConvertsFullRange) {
  TestPixels(RgbToYuv_U8C4x, [](Triple rgb) -> Triple {
    const auto [r, g, b] = rgb;
    // The weights add up to 65536, so a gray pixel keeps its value as luma and gets 128 for both
    // chroma samples.
    const int luma = 19595 * r + 38470 * g + 7471 * b;
    // Adding 32767 instead of 32768 rounds an exact half down.
    const int toBlue = (b * 65536 - luma + 32767) >> 16, toRed = (r * 65536 - luma + 32767) >> 16;
    // Just the last sample needs the clamp: pure red gives toRed = 179 and 128 + 156 = 284, while
    // pure blue reaches 128 + 111 = 239.
    return {luma >> 16, 128 + (toBlue * 32244 >> 16), ToByte(128 + (toRed * 57475 >> 16))};
  });
  TestPixels(YuvToRgb_U8C4x, [](Triple yuv) -> Triple {
    const int y = yuv[0] << 16, u = yuv[1] - 128, v = yuv[2] - 128;
    return {ToByte((y + 74711 * v) >> 16), ToByte((y - 25821 * u - 38076 * v) >> 16), ToByte((y + 133169 * u) >> 16)};
  });
}

TEST(Yuv, ConvertsVideoRange) {
  TestPixels(RgbToYCbCr_U8C4x, [](Triple rgb) -> Triple {
    const auto [r, g, b] = rgb;
    // The offset 128 and one half. These are the weights of EncodeExact for a single pixel, hence
    // a shift by 16 and not 17.
    constexpr int kOffset = (128 << 16) + (1 << 15);
    return {Luma({r, g, b}), (28770 * b - 9699 * r - 19071 * g + kOffset) >> 16,
            (28770 * r - 24117 * g - 4653 * b + kOffset) >> 16};
  });
  TestPixels(YCbCrToRgb_U8C4x, [](Triple ycc) -> Triple {
    const int y = 76284 * (ycc[0] - 16), cb = ycc[1] - 128, cr = ycc[2] - 128;
    return {ToByte((y + 104595 * cr) >> 16), ToByte((y - 25690 * cb - 53281 * cr) >> 16),
            ToByte((y + 132186 * cb) >> 16)};
  });
}

// --- HSV

Triple ToHsv(Triple rgb) {
  const auto [r, g, b] = rgb;
  const int max = std::max({r, g, b}), range = max - std::min({r, g, b});
  // Gray has no hue, and black would also divide by zero below.
  if (range == 0) return {0, 0, max};
  const float scale = 1.0f / range, fromR = (max - r) * scale, fromG = (max - g) * scale, fromB = (max - b) * scale;
  // When two channels share the maximum, blue is asked before green and green before red. Magenta
  // thus gives 4 - 0 + 1 = 5, and 5 * 255 / 6 + 0.5 = 213.
  const float sextant = b == max ? 4 - fromR + fromG : g == max ? 2 + fromR - fromB : (g - b) * scale;
  float hue = sextant * 255 / 6;
  // Reds with more blue than green come out negative: (255, 0, 1) gives about -0.17, which wraps
  // to 254.83 and rounds to 255.
  if (hue < 0) hue += 255;
  return {static_cast<int>(hue + 0.5f), static_cast<int>(static_cast<float>(range) / max * 255 + 0.5f), max};
}
Triple FromHsv(Triple hsv) {
  const int h = hsv[0], s = hsv[1], v = hsv[2];
  // Hue 255 is the full circle. Its position would be 6, one past the last of the six sextants, so
  // it is treated as 0.
  const float position = h == 255 ? 0 : h * 360.0f / 255 / 60, saturation = s / 255.0f;
  const float fraction = position - std::floor(position);
  // Takes the given share of the saturation away from v and rounds. Hue 85 with s = v = 255 gives
  // position 2 and fraction 0, so p and t are 0 and the result is (0, 255, 0).
  const auto part = [&](float share) { return static_cast<int>(0.5f + (1 - saturation * share) * v); };
  const int p = part(1), q = part(fraction), t = part(1 - fraction);
  const Triple sextants[] = {{v, t, p}, {q, v, p}, {p, v, t}, {p, q, v}, {t, p, v}, {v, p, q}};
  return sextants[static_cast<int>(position)];
}

TEST(Hsv, Converts) {
  TestPixels(RgbToHsv_U8C4x, ToHsv);
  TestPixels(HsvToRgb_U8C4x, FromHsv);
}

TEST(Hsv, ConvertsRows) {
  const auto test = [](PixelType type, auto convertRow, Triple (*expectedPixel)(Triple)) {
    ExpectFormula<uint8_t>(
        {.type = type},
        [&](auto& src, auto& dst) {
          // The row kernels know no step, so the image is walked row by row here.
          for (int y = 0; y < dst.size().height; ++y) convertRow(src.row(y), dst.row(y), dst.size().width);
        },
        [&](auto& src, auto&, int x, int y, int s) { return expectedPixel(PixelAt(src, x, y))[s]; });
  };
  test(C3, VORLINDE_DISPATCHED(RgbToHsvRow<C3>), ToHsv);
  test(C3, VORLINDE_DISPATCHED(HsvToRgbRow<C3>), FromHsv);
  test(C4x, VORLINDE_DISPATCHED(RgbToHsvRow<C4x>), ToHsv);
  test(C4x, VORLINDE_DISPATCHED(HsvToRgbRow<C4x>), FromHsv);
}

TEST(Hsv, ConvertsKnownColorsInPackedPixels) {
  const struct {
    std::vector<uint8_t> rgb, hsv;
    // False where a hue rounded to a byte doesn't lead back. Yellow has hue 42.5, stored as 43,
    // and returns as (252, 255, 0); (255, 0, 1) has hue 255 and returns as pure red.
    bool backToo = true;
  } cases[] = {
      {{255, 0, 0}, {0, 255, 255}},
      {{0, 255, 0}, {85, 255, 255}},
      {{0, 0, 255}, {170, 255, 255}},
      {{0, 0, 0}, {0, 0, 0}},
      {{77, 77, 77}, {0, 0, 77}},
      {{1, 0, 0}, {0, 255, 1}},
      {{255, 255, 0}, {43, 255, 255}, false},
      {{255, 0, 255}, {213, 255, 255}, false},
      {{0, 255, 255}, {128, 255, 255}, false},
      {{255, 0, 1}, {255, 255, 255}, false},
      {{200, 100, 50}, {14, 191, 200}, false},
  };
  constexpr auto toHsv = VORLINDE_DISPATCHED(RgbToHsvRow<C3>);
  constexpr auto toRgb = VORLINDE_DISPATCHED(HsvToRgbRow<C3>);
  ForEachLevel([&] {
    for (const auto& c : cases) {
      std::vector<uint8_t> pixel(3);
      toHsv(c.rgb.data(), pixel.data(), 1);
      EXPECT_EQ(pixel, c.hsv);
      if (!c.backToo) continue;
      toRgb(c.hsv.data(), pixel.data(), 1);
      EXPECT_EQ(pixel, c.rgb);
    }
  });
}

// --- gray

template <class Operation>
void TestGray(Operation operation, int samples, std::array<int, 3> weights) {
  ForEachImageCase([&](const ImageCase& c) {
    Layout layout = c.layout;
    // Four-sample images end after the third sample of their last pixel, three-sample images are
    // complete.
    layout.missingSamples = samples - 3;
    const TestImage<uint8_t> src(c.size, samples, layout), expected(c.size, 1);
    FillRandom(src);
    ForEachLevel([&] {
      expected.fill([&](int x, int y, int) {
        // Weights have 12 fraction bits and 2048 is one half. The fast sum drops 8 bits of each
        // product first, which leaves 4 bits and a half of 8. With the default weights the pixel
        // (1, 0, 2) shows the difference: exact is 4207 >> 12 = 1, fast is (4 + 0 + 3 + 8) >> 4 =
        // 0.
        int exact = 2048, fast = 8;
        for (int s = 0; s < 3; ++s) {
          exact += src.get(x, y, s) * weights[s];
          fast += src.get(x, y, s) * weights[s] / 256;
        }
        return ToByte(ActiveCpuLevel == 0 ? exact >> 12 : fast >> 4);
      });
      const TestImage<uint8_t> dst(c.size, 1, c.dstLayout);
      ASSERT_EQ(operation(src.data(), src.step(), dst.data(), dst.step(), c.size), Status::Ok);
      ExpectSameImage(expected, dst);
    });
  });
}

TEST(Gray, WeighsBytes) {
  const auto weighted = [](const float* weights) {
    return [weights](auto... args) { return RgbToGrayWeighted_U8C4x(args..., weights); };
  };
  // Weights are turned into multiples of 1/4096 and held within 0 to 32767: -1 becomes 0, while
  // 1e20 and 7.99999 both become 32767. A null pointer stands for the default weights.
  const float defaults[] = {0.299f, 0.587f, 0.114f}, large[] = {1, 0.5f, 7.5f}, extreme[] = {-1, 1e20f, 7.99999f};
  TestGray(RgbToGray_U8C3, 3, {1225, 2404, 467});
  TestGray(weighted(nullptr), 4, {1225, 2404, 467});
  TestGray(weighted(defaults), 4, {1225, 2404, 467});
  TestGray(weighted(large), 4, {4096, 2048, 30720});
  TestGray(weighted(extreme), 4, {0, 32767, 32767});
  // The image kernel returns nothing here, so the wrapper supplies the status that TestGray asks
  // for.
  const auto weightedC3 = [&](auto... args) {
    VORLINDE_DISPATCHED(RgbToGrayImage_U8<C3>)(args..., large);
    return Status::Ok;
  };
  TestGray(weightedC3, 3, {4096, 2048, 30720});
}

TEST(Gray, WeighsFloats) {
  const float own[] = {0.5f, -2, 0.3f}, defaults[] = {0.299f, 0.587f, 0.114f};
  const TestImage<float> src({13, 3}, 4, {.upwards = true, .missingSamples = 1}), expected({13, 3}, 1);
  FillRandom(src);
  for (const float* given : {own, static_cast<const float*>(nullptr)}) {
    const float* weights = given ? given : defaults;
    expected.fill([&](int x, int y, int) {
      return weights[0] * src.get(x, y, 0) + weights[1] * src.get(x, y, 1) + weights[2] * src.get(x, y, 2);
    });
    ForEachLevel([&] {
      const TestImage<float> dst({13, 3}, 1, {.padding = 4});
      ASSERT_EQ(RgbToGrayWeighted_F32C4x(src.data(), src.step(), dst.data(), dst.step(), src.size(), given),
                Status::Ok);
      ExpectSameImage(expected, dst);
    });
  }
}

TEST(Gray, ChecksItsArguments) {
  uint8_t bytes[4] = {};
  float floats[4] = {};
  EXPECT_EQ(RgbToGray_U8C3(nullptr, 3, bytes, 1, {0, 1}), Status::NullPointer);
  // Null weights are allowed, so the empty size is what gets reported.
  EXPECT_EQ(RgbToGrayWeighted_U8C4x(bytes, 4, bytes, 1, {0, 1}, nullptr), Status::BadSize);
  EXPECT_EQ(RgbToGrayWeighted_F32C4x(floats, 16, nullptr, 4, {1, 0}, nullptr), Status::NullPointer);
  EXPECT_EQ(RgbToGrayWeighted_F32C4x(floats, 16, floats, 4, {1, 0}, nullptr), Status::BadSize);
}

// --- BT.709

TEST(Bt709, FollowsTheCurve) {
  const struct {
    // Samples below vmin stay on the straight part of the curve and samples above vmax aren't cut
    // off: 0.01 gives 0.01 * 4.5 = 0.045, -0.1 gives -0.45, and 1.5 stays above 1.
    float vmin, vmax, light, signal, lightOfSignal;  // the last one is what `light` gives, taken as a signal
  } cases[] = {
      {0, 1, 0, 0, 0},
      {0, 1, 0.01f, 0.045f, 0.01f / 4.5f},
      {0, 1, 1, 1, 1},
      {0, 1, -0.1f, -0.45f, -0.1f / 4.5f},
      {0, 1, 0.5f, 0.705515f, 0.259589f},
      {0, 1, 1.5f, 1.219982f, 2.300862f},
      {0, 255, 128, 180.2680f, 66.6778f},
      {-5, 3, -5, -5, -5},
  };
  for (const auto& c : cases) {
    float pixel[4] = {c.light, c.light, c.light, 7}, result[4] = {0, 0, 0, 9};
    // This call must come first, since the next one works in place and overwrites the pixel.
    EXPECT_EQ(LinearToBt709_F32C4x(pixel, 16, result, 16, {1, 1}, c.vmin, c.vmax), Status::Ok);
    EXPECT_EQ(Bt709ToLinear_F32C4x(pixel, 16, pixel, 16, {1, 1}, c.vmin, c.vmax), Status::Ok);
    for (int s = 0; s < 3; ++s) {
      // The tolerance grows with the range, as the results are scaled to it.
      EXPECT_NEAR(result[s], c.signal, 2e-5 * (c.vmax - c.vmin)) << c.light;
      EXPECT_NEAR(pixel[s], c.lightOfSignal, 2e-5 * (c.vmax - c.vmin)) << c.light;
    }
    EXPECT_EQ(result[3], 9);
    EXPECT_EQ(pixel[3], 7);
  }
}

TEST(Bt709, ConvertsImagesSampleBySample) {
  for (const auto convert : {LinearToBt709_F32C4x, Bt709ToLinear_F32C4x}) {
    const auto convertImage = [=](auto& src, auto& dst) {
      return convert(src.data(), src.step(), dst.data(), dst.step(), dst.size(), 0, 1);
    };
    ExpectFormula<float>({.type = C4x, .upwards = false}, convertImage, [=](auto& src, auto&, int x, int y, int s) {
      // Each sample of the image must equal the same sample converted alone in a 1 by 1 image, so
      // position and neighbours have no influence. Three floats are enough, because the fourth
      // sample isn't touched.
      float alone[3] = {src.get(x, y, s)};
      convert(alone, 16, alone, 16, {1, 1}, 0, 1);
      return alone[0];
    });
    const TestImage<float> src({2, 1}, 4), dst(src);
    ExpectSampleUntouched(dst, 3, [&] { convertImage(src, dst); });
  }
}

TEST(Bt709, ChecksItsArguments) {
  float pixel[4] = {};
  // An empty range is reported before the null pointer. The lines after it put the null pointer
  // before the size and the size before the steps.
  EXPECT_EQ(LinearToBt709_F32C4x(nullptr, 16, pixel, 16, {1, 1}, 1, 1), Status::BadGammaRange);
  EXPECT_EQ(LinearToBt709_F32C4x(nullptr, 16, pixel, 16, {0, 1}, 0, 1), Status::NullPointer);
  EXPECT_EQ(Bt709ToLinear_F32C4x(pixel, -16, pixel, 16, {0, 1}, 0, 1), Status::BadSize);
  EXPECT_EQ(Bt709ToLinear_F32C4x(pixel, 16, pixel, 0, {1, 1}, 0, 1), Status::BadStep);
  EXPECT_EQ(Bt709ToLinear_F32C4x(pixel, 0, pixel, 16, {1, 1}, 0, 1), Status::BadStep);
}

}  // namespace
}  // namespace vorlinde::test
