// The conversions of the object, against plain formulas for a pixel. Samples are named by their letters, so one formula
// serves all orders.
#include <gtest/gtest.h>

#include <array>
#include <bit>
#include <cmath>
#include <string_view>

#include "tests/support/host.h"
#include "tests/support/interference.h"
#include "tests/support/numbers.h"

namespace vorlinde {
namespace {

using enum PixelFormat;
using Image = ImageDescriptor;
using test::Describe;
using test::DstLayout;
using test::ExpectSameImage;
using test::FillRandom;
using test::ForEachImageCase;
using test::ImageCase;
using test::kInfinity;
using test::Object;
using test::TestImage;

// The position of a letter in samples is the index of that sample in memory, so finding a letter
// of one format in another gives the reordering.
struct Format {
  PixelFormat code;
  std::string_view samples;
};
// kBytes and kFloats list the same orders at the same indices, which ChangeTheSampleType relies on
// when it compares i with j.
constexpr Format kBytes[] = {{BgraU8, "BGRA"}, {ArgbU8, "ARGB"}, {RgbaU8, "RGBA"}};
constexpr Format kWords[] = {{BgraU16, "BGRA"}, {ArgbU16, "ARGB"}};
constexpr Format kFloats[] = {{BgraF32, "BGRA"}, {ArgbF32, "ARGB"}, {RgbaF32, "RGBA"}};

using Operation = bool (IVorlinder4::*)(const Image*, const Image*);

// --- Sample types and orders

// Every sample of the destination has to become value(source sample of the same letter); an unsupported conversion
// writes nothing.
template <class Src, class Dst, class Value>
void TestConversion(Operation operation, const Format& from, const Format& to, bool supported, Value value) {
  SCOPED_TRACE(testing::Message() << from.samples << " to " << to.samples);
  ForEachImageCase([&](const ImageCase& c) {
    const TestImage<Src> src(c.size, 4, c.layout);
    const TestImage<Dst> dst(c.size, 4, DstLayout(c)), expected(c.size, 4);
    FillRandom(src);
    FillRandom(dst, 2);
    // Both images are filled first, because an unsupported conversion expects the old contents of
    // dst. From BGRA to ARGB, s = 0 is A and reads source sample 3.
    expected.fill([&](int x, int y, int s) {
      return supported ? value(src.get(x, y, from.samples.find(to.samples[s]))) : dst.get(x, y, s);
    });
    const Image source = Describe(src, from.code), destination = Describe(dst, to.code);
    ASSERT_EQ((Object().*operation)(&source, &destination), supported);
    ExpectSameImage(expected, dst);
  });
}

constexpr auto kSame = [](auto v) { return v; };
constexpr auto kByteToFloat = [](uint8_t v) { return v * std::bit_cast<float>(0x3B808081); };
// Adding 0.5 and truncating rounds halves up: 0.5 gives 127.5 and then 128. The cast is defined
// only while the sum is above -1 and below 256, so inputs far outside 0 to 1 are left to
// LimitFloats.
constexpr auto kFloatToByte = [](float v) { return static_cast<uint8_t>(v * 255 + 0.5f); };

TEST(Conversions, ChangeTheOrderOfSamples) {
  for (const Format& from : kBytes) {
    for (const Format& to : kBytes) {
      if (from.code == to.code) continue;
      TestConversion<uint8_t, uint8_t>(&IVorlinder4::ConvertChannelOrder, from, to, true, kSame);
      TestConversion<uint8_t, uint8_t>(&IVorlinder4::ConvertFormat, from, to, true, kSame);
    }
  }
  for (const Format& from : kFloats) {
    for (const Format& to : kFloats) {
      if (from.code == to.code) continue;
      TestConversion<float, float>(&IVorlinder4::ConvertChannelOrder, from, to, true, kSame);
      TestConversion<float, float>(&IVorlinder4::ConvertFormat, from, to, true, kSame);
    }
  }
}

// One descriptor is both source and destination, so the formats are equal, and still the samples
// have to be reversed: 1, 2, 3, 4 becomes 4, 3, 2, 1. A sample has to be read before its mirror
// image is written over it.
TEST(Conversions, ReverseSamplesInPlace) {
  for (const PixelFormat format : {BgraU8, ArgbU8}) {
    uint8_t pixels[] = {1, 2, 3, 4, 5, 6, 7, 8};
    const Image image{pixels, 2, 1, 8, 4, {}, format, 0, 0};
    EXPECT_TRUE(Object().ConvertChannelOrder(&image, &image));
    EXPECT_EQ(std::to_array(pixels), (std::array<uint8_t, 8>{4, 3, 2, 1, 8, 7, 6, 5}));
  }
}

TEST(Conversions, ChangeTheSampleType) {
  // Each entry is a source order, a space and a destination order. The lists differ by direction:
  // BGRA to RGBA exists just for bytes to floats. Pairs not listed have to return false and leave
  // the destination alone.
  constexpr std::string_view kToFloat[] = {"BGRA BGRA", "ARGB ARGB", "BGRA ARGB", "BGRA RGBA"},
                             kToByte[] = {"BGRA BGRA", "ARGB ARGB", "ARGB BGRA"};
  const auto contains = [](const auto& pairs, const Format& from, const Format& to) {
    return std::any_of(std::begin(pairs), std::end(pairs), [&](std::string_view pair) {
      return pair.substr(0, 4) == from.samples && pair.substr(5) == to.samples;
    });
  };
  for (int i = 0; i < 3; ++i) {
    for (int j = 0; j < 3; ++j) {
      // ConvertU8F32 takes no change of order and no RGBA, so of the nine pairs two are supported.
      const bool sameOrder = i == j && i != 2;
      TestConversion<uint8_t, float>(&IVorlinder4::ConvertFormat, kBytes[i], kFloats[j],
                                     contains(kToFloat, kBytes[i], kFloats[j]), kByteToFloat);
      TestConversion<float, uint8_t>(&IVorlinder4::ConvertFormat, kFloats[i], kBytes[j],
                                     contains(kToByte, kFloats[i], kBytes[j]), kFloatToByte);
      TestConversion<uint8_t, float>(&IVorlinder4::ConvertU8F32, kBytes[i], kFloats[j], sameOrder, kByteToFloat);
      // nearbyint follows the rounding mode, by default halves to even, unlike kFloatToByte: a
      // product of 126.5 gives 126 here and 127 there.
      TestConversion<float, uint8_t>(&IVorlinder4::ConvertU8F32, kFloats[i], kBytes[j], sameOrder,
                                     [](float v) { return static_cast<uint8_t>(std::nearbyint(v * 255)); });
    }
  }
  for (const Format& words : kWords) {
    for (const Format& floats : kFloats) {
      // BGRA and ARGB are accepted on either side, so this call may reorder as well; RGBA floats
      // are refused.
      const bool supported = floats.code != RgbaF32;
      TestConversion<uint16_t, float>(&IVorlinder4::ConvertU16F32, words, floats, supported,
                                      [](uint16_t v) { return v / 65535.0f; });
      TestConversion<float, uint16_t>(&IVorlinder4::ConvertU16F32, floats, words, supported,
                                      [](float v) { return static_cast<uint16_t>(v * 65535 + 0.5f); });
    }
  }
}

// 128 * 128 pixels of 4 samples are 65536, one for each value: the last is (127 * 128 + 127) * 4 +
// 3 = 65535.
TEST(Conversions, MapEvery16BitValueToFloatAndBack) {
  const TestImage<uint16_t> words({128, 128}, 4), back({128, 128}, 4);
  const TestImage<float> floats({128, 128}, 4), expected({128, 128}, 4);
  words.fill([](int x, int y, int s) { return (y * 128 + x) * 4 + s; });
  expected.fill([&](int x, int y, int s) { return words.get(x, y, s) / 65535.0f; });
  const Image from = Describe(words, BgraU16), to = Describe(floats, BgraF32), last = Describe(back, BgraU16);
  EXPECT_TRUE(Object().ConvertU16F32(&from, &to));
  ExpectSameImage(expected, floats);
  EXPECT_TRUE(Object().ConvertU16F32(&to, &last));
  ExpectSameImage(words, back);
}

TEST(Conversions, LimitFloats) {
  // NaN of either sign and values below 0 become 0, and what exceeds 1 becomes the largest value.
  // 0.5 gives 32767.5 as a word and rounds up to 32768.
  const struct {
    float v;
    uint8_t byte;
    uint16_t word;
  } cases[] = {{-0.1f, 0, 0},      {std::nanf(""), 0, 0}, {-std::nanf(""), 0, 0},  {-kInfinity, 0, 0},
               {0.5f, 128, 32768}, {1, 255, 65535},       {kInfinity, 255, 65535}, {1e30f, 255, 65535}};
  for (const auto& c : cases) {
    const TestImage<float> src({1, 1}, 4);
    const TestImage<uint8_t> bytes({1, 1}, 4);
    const TestImage<uint16_t> words({1, 1}, 4);
    src.fill([&](int, int, int) { return c.v; });
    const Image from = Describe(src, ArgbF32), toBytes = Describe(bytes, BgraU8), toWords = Describe(words, BgraU16);
    EXPECT_TRUE(Object().ConvertFormat(&from, &toBytes) && Object().ConvertU16F32(&from, &toWords));
    EXPECT_EQ(bytes.get(0, 0, 2), c.byte) << c.v;
    EXPECT_EQ(words.get(0, 0, 2), c.word) << c.v;
  }
}

// --- Alpha

// The samples of a pixel by their letters.
template <class T>
struct Pixel {
  std::array<T, 4> samples;
  std::string_view letters;
  // The search stops at the last sample, so a letter that is missing reads index 3 instead of
  // running past the array.
  T operator[](char letter) const {
    int s = 0;
    while (s < 3 && letters[s] != letter) ++s;
    return samples[s];
  }
};
template <class T>
Pixel<T> PixelAt(const TestImage<T>& image, int x, int y, const Format& format) {
  return {{image.get(x, y, 0), image.get(x, y, 1), image.get(x, y, 2), image.get(x, y, 3)}, format.samples};
}

// Composes random images and expects formula(foreground pixel, background pixel, letter).
template <class T, class Formula>
void TestCompose(const Format& format, Flag premultiplied, Formula formula) {
  SCOPED_TRACE(testing::Message() << format.samples << ", " << sizeof(T) << "-byte samples, " << +premultiplied);
  ForEachImageCase([&](const ImageCase& c) {
    const TestImage<T> front(c.size, 4, c.layout), back(c.size, 4, {.upwards = c.layout.upwards}),
        dst(c.size, 4, DstLayout(c)), expected(c.size, 4);
    FillRandom(front);
    FillRandom(back, 2);
    // expected is complete before either call, since the second one writes into back while it
    // still serves as background.
    expected.fill([&](int x, int y, int s) {
      return formula(PixelAt(front, x, y, format), PixelAt(back, x, y, format), format.samples[s]);
    });
    const Image f = Describe(front, format.code), b = Describe(back, format.code), d = Describe(dst, format.code);
    ASSERT_TRUE(Object().ComposeOver(&d, &f, &b, premultiplied));
    ExpectSameImage(expected, dst);
    ASSERT_TRUE(Object().ComposeOver(&b, &f, &b, premultiplied));  // over itself
    ExpectSameImage(expected, back);
  });
}

TEST(Alpha, ComposesFloats) {
  for (const Format& format : kFloats) {
    TestCompose<float>(format, 0, [](const auto& f, const auto& b, char s) {
      // Without the flag the colors come out multiplied by alpha and are not divided by the new
      // one: a foreground of 1 at alpha 0.5 over a background of alpha 0 gives 0.5, not 1.
      const float visible = (1 - f['A']) * b['A'];
      return s == 'A' ? visible + f['A'] : visible * b[s] + f['A'] * f[s];
    });
    // 7 is a flag that is set without being 1. One formula serves the colors and alpha alike.
    TestCompose<float>(format, 7, [](const auto& f, const auto& b, char s) { return (1 - f['A']) * b[s] + f[s]; });
  }
}

TEST(Alpha, ComposesBytes) {
  // BGRA truncates after every product, while ARGB below divides the sum once. With f = 100 at
  // alpha 100 over b = 100 at alpha 255, BGRA gives 39 + 60 = 99 and ARGB (10000 + 15500) / 255 =
  // 100.
  TestCompose<uint8_t>(kBytes[0], 0, [](const auto& f, const auto& b, char s) {
    const int visible = b['A'] * (255 - f['A']) / 255;
    return s == 'A' ? f['A'] + visible : f[s] * f['A'] / 255 + b[s] * b['A'] / 255 * (255 - f['A']) / 255;
  });
  TestCompose<uint8_t>(kBytes[0], 1, [](const auto& f, const auto& b, char s) {
    // Random colors may exceed their alpha, so the sum may pass 255 and is limited: 255 at alpha 0
    // over 255 would be 510.
    return std::min(f[s] + b[s] * (255 - f['A']) / 255, 255);
  });
  TestCompose<uint8_t>(kBytes[1], 0, [](const auto& f, const auto& b, char s) {
    const int visible = b['A'] * (255 - f['A']) / 255;
    return s == 'A' ? f['A'] + visible : (f[s] * f['A'] + b[s] * visible) / 255;
  });
  TestCompose<uint8_t>(kBytes[1], 1, [](const auto& f, const auto& b, char s) {
    return std::min(f[s] + b[s] * (255 - f['A']) / 255, 255);
  });
}

// Multiplies and divides images by alpha, and follows the descriptor's flag.
template <class T, class Multiply, class Divide>
void TestPremultiply(const Format& format, Multiply multiply, Divide divide) {
  SCOPED_TRACE(testing::Message() << format.samples << ", " << sizeof(T) << "-byte samples");
  ForEachImageCase([&](const ImageCase& c) {
    const TestImage<T> image(c.size, 4, c.layout), dst(c.size, 4, DstLayout(c)), product(c.size, 4),
        quotient(c.size, 4);
    FillRandom(image);
    // Every third pixel of the first row gets alpha 0, so that the case without a division is sure
    // to occur.
    for (int x = 0; x < c.size.width; x += 3) image.set(x, 0, format.samples.find('A'), 0);
    // product and quotient are both computed from the samples as they are now, because Premultiply
    // and Unpremultiply change the image in place.
    product.fill([&](int x, int y, int s) {
      const Pixel<T> pixel = PixelAt(image, x, y, format);
      return format.samples[s] == 'A' ? pixel['A'] : multiply(pixel.samples[s], pixel['A']);
    });
    quotient.fill([&](int x, int y, int s) {
      const Pixel<T> pixel = PixelAt(image, x, y, format);
      return format.samples[s] == 'A' ? pixel['A'] : pixel['A'] == 0 ? 0 : divide(pixel.samples[s], pixel['A']);
    });
    Image descriptor = Describe(image, format.code), to = Describe(dst, format.code);
    to.premultiplied = 1;
    ASSERT_TRUE(Object().UnpremultiplyTo(&descriptor, &to));  // a copy, as the source is not premultiplied
    EXPECT_EQ(to.premultiplied, 0);
    ExpectSameImage(image, dst);
    // 2 has to count as premultiplied just like 1.
    descriptor.premultiplied = 2;
    ASSERT_TRUE(Object().UnpremultiplyTo(&descriptor, &to));
    ExpectSameImage(quotient, dst);

    descriptor.premultiplied = 0;
    ASSERT_TRUE(Object().Premultiply(&descriptor));
    EXPECT_EQ(descriptor.premultiplied, 1);
    ExpectSameImage(product, image);
    // The result is not compared with the original samples, because bytes lose precision on the
    // way: 100 at alpha 3 becomes 300 / 255 = 1, and 1 * 255 / 3 is 85.
    ASSERT_TRUE(Object().Unpremultiply(&descriptor));
    EXPECT_EQ(descriptor.premultiplied, 0);
    const TestImage<T> divided(image);
    ASSERT_TRUE(Object().Unpremultiply(&descriptor));  // nothing left to do
    ExpectSameImage(divided, image);
  });
}

TEST(Alpha, PremultipliesAndBack) {
  for (int order : {0, 1}) {
    TestPremultiply<float>(
        kFloats[order], [](float v, float a) { return a * v; }, [](float v, float a) { return v / a; });
    // A byte above its alpha would divide to more than 255: 200 at alpha 100 gives 510, limited to
    // 255.
    TestPremultiply<uint8_t>(
        kBytes[order], [](int v, int a) { return v * a / 255; },
        [](int v, int a) { return std::min(v * 255 / a, 255); });
  }
}

TEST(Alpha, DividesEveryByteExactly) {
  for (const Format& format : {kBytes[0], kBytes[1]}) {
    const TestImage<uint8_t> image({256, 256}, 4), expected({256, 256}, 4);
    const int alpha = static_cast<int>(format.samples.find('A'));
    // x is the color and y the alpha, so the image holds each pair of byte values once.
    image.fill([&](int x, int y, int s) { return s == alpha ? y : x; });
    expected.fill([&](int x, int y, int s) { return s == alpha ? y : y == 0 ? 0 : std::min(x * 255 / y, 255); });
    Image descriptor = Describe(image, format.code);
    descriptor.premultiplied = 1;
    EXPECT_TRUE(Object().Unpremultiply(&descriptor));
    ExpectSameImage(expected, image);
  }
}

// --- Packed 4:2:2

using Bytes = std::vector<uint8_t>;

// Treats the bytes as one row of BGRA pixels. Two pixels become four bytes, so the pixel count has
// to be even. The vector is taken by value because the descriptor wants a pointer to writable
// bytes.
Bytes Encode(Bytes bgra, Flag bt709) {
  Bytes yuy2(bgra.size() / 2);
  const int32_t width = static_cast<int32_t>(bgra.size() / 4);
  const Image src{bgra.data(), width, 1, 4 * width, 4, {}, BgraU8, 0, 0};
  const Image dst{yuy2.data(), width, 1, 2 * width, 2, {}, Yuy2, 0, 0};
  EXPECT_TRUE(Object().BgraToYuy2Alpha(&src, &dst, nullptr, bt709));
  return yuy2;
}

// Without an alpha image the decoded alpha is 255, which the expected values below contain.
Bytes Decode(Bytes yuy2, Flag bt709) {
  Bytes bgra(yuy2.size() * 2);
  const int32_t width = static_cast<int32_t>(yuy2.size() / 2);
  const Image src{yuy2.data(), width, 1, 2 * width, 2, {}, Yuy2, 0, 0};
  const Image dst{bgra.data(), width, 1, 4 * width, 4, {}, BgraU8, 0, 0};
  EXPECT_TRUE(Object().Yuy2AlphaToBgra(&src, nullptr, &dst, bt709));
  return bgra;
}

TEST(Yuy2, EncodesKnownColors) {
  const Bytes white{255, 255, 255, 0, 255, 255, 255, 0}, black{0, 0, 0, 0, 0, 0, 0, 0},
      gray{128, 128, 128, 0, 128, 128, 128, 0}, blue{255, 0, 0, 0, 255, 0, 0, 0},
      blueAndBlack{255, 0, 0, 0, 0, 0, 0, 0}, yellow{0, 255, 255, 0, 0, 255, 255, 0};
  EXPECT_EQ(Encode(white, 0), (Bytes{235, 128, 235, 128}));
  EXPECT_EQ(Encode(black, 0), (Bytes{16, 128, 16, 128}));
  EXPECT_EQ(Encode(gray, 0), (Bytes{126, 128, 126, 128}));
  EXPECT_EQ(Encode(blue, 0), (Bytes{41, 240, 41, 110}));
  // The bytes are Y, Cb, Y, Cr, and a pair shares its chroma: blue and black average 240 with 128
  // to 184, and 110 with 128 to 119.
  EXPECT_EQ(Encode(blueAndBlack, 0), (Bytes{41, 184, 16, 119}));
  EXPECT_EQ(Encode(white, 1), (Bytes{255, 128, 255, 128}));
  EXPECT_EQ(Encode(gray, 1), (Bytes{128, 128, 128, 128}));
  // A flag of 2 selects the same constants as 1. Blue would reach a Cb of 128 + 0.511 * 255 = 258,
  // which is limited to 255.
  EXPECT_EQ(Encode(blue, 2), (Bytes{18, 255, 18, 116}));
  EXPECT_EQ(Encode(yellow, 1), (Bytes{237, 0, 237, 140}));

  EXPECT_EQ(Decode({235, 128, 16, 128}, 0), (Bytes{255, 255, 255, 255, 0, 0, 0, 255}));
  EXPECT_EQ(Decode({41, 240, 41, 110}, 0), (Bytes{255, 0, 0, 255, 255, 0, 0, 255}));
  EXPECT_EQ(Decode({255, 128, 0, 128}, 1), (Bytes{255, 255, 255, 255, 0, 0, 0, 255}));
}

TEST(Yuy2, RoundsToTheNearestValue) {
  using Three = std::array<double, 3>;
  constexpr double kLuma = 255.0 / 219, kChroma = 255.0 / 224;
  const struct {
    Bytes (*convert)(Bytes, Flag);
    Flag bt709;
    // zero is subtracted from the inputs before the weights apply, and constants are added to the
    // weighted sum.
    Three zero, constants;
    std::array<Three, 3> weights;  // of B, G, R in Y, Cb, Cr, or of Y, Cb, Cr in B, G, R
  } cases[] = {
      {Encode, 0, {}, {16, 128, 128}, {{{0.098, 0.504, 0.257}, {0.439, -0.291, -0.148}, {-0.071, -0.368, 0.439}}}},
      {Encode, 1, {}, {0, 128, 128}, {{{0.072, 0.715, 0.213}, {0.511, -0.394, -0.117}, {-0.047, -0.464, 0.511}}}},
      {Decode,
       0,
       {16, 128, 128},
       {},
       {{{kLuma, 1.772 * kChroma, 0}, {kLuma, -0.344 * kChroma, -0.714 * kChroma}, {kLuma, 0, 1.402 * kChroma}}}},
  };
  for (const auto& c : cases) {
    const bool encodes = c.convert == Encode;
    std::vector<std::array<uint8_t, 3>> colors;
    // 61 is odd, so the low byte runs through all its values, while the step keeps the count near
    // 275000 colors.
    for (int i = 0; i < 256 * 256 * 256; i += 61) {
      colors.push_back({static_cast<uint8_t>(i), static_cast<uint8_t>(i >> 8), static_cast<uint8_t>(i >> 16)});
    }
    Bytes pairs;
    for (const auto& [x, y, z] : colors) {
      // Both pixels of a pair get one color, so averaging the chroma changes nothing. For
      // decoding, x, y and z are Y, Cb and Cr.
      const Bytes pair = encodes ? Bytes{x, y, z, 0, x, y, z, 0} : Bytes{x, y, x, z};
      pairs.insert(pairs.end(), pair.begin(), pair.end());
    }
    const Bytes converted = c.convert(pairs, c.bt709);
    for (size_t i = 0; i < colors.size(); ++i) {
      for (int r = 0; r < 3; ++r) {
        double exact = c.constants[r];
        for (int s = 0; s < 3; ++s) exact += c.weights[r][s] * (colors[i][s] - c.zero[s]);
        // An encoded pair has Cr in byte 3, behind the second Y. A decoded pair takes 8 bytes, of
        // which the first pixel is compared.
        const int actual = encodes ? converted[4 * i + (r == 2 ? 3 : r)] : converted[8 * i + r];
        ASSERT_NEAR(actual, std::clamp(exact, 0.0, 255.0), 0.50001) << "color " << i << ", result " << r;
      }
    }
  }
}

TEST(Yuy2, ColorsReturn) {
  std::mt19937 random(1);
  for (const Flag bt709 : {0, 1}) {
    for (int i = 0; i < 20000; ++i) {
      Bytes pair(8, 255);
      // Both pixels are equal, so sharing the chroma costs nothing and the error that remains
      // comes from rounding. The values run from 40 to 215.
      for (int s = 0; s < 3; ++s) pair[s] = pair[s + 4] = static_cast<uint8_t>(40 + random() % 176);
      const Bytes back = Decode(Encode(pair, bt709), bt709);
      for (int s = 0; s < 8; ++s) ASSERT_NEAR(back[s], pair[s], 3) << "sample " << s << ", " << +bt709;
    }
  }
}

TEST(Yuy2, CarriesAlphaInAnImageOfItsOwn) {
  ForEachImageCase([&](const ImageCase& c) {
    const TestImage<uint8_t> src(c.size, 4, c.layout), yuy2(c.size, 2, DstLayout(c)), dst(c.size, 4, DstLayout(c));
    const TestImage<uint16_t> alpha(c.size, 1, c.layout);
    src.fill([](int x, int y, int s) { return s == 3 ? 7 * x + y : 200; });
    // The 1 here and the 2 below mark samples that were not written: with an odd width the last
    // column has no partner, and both its entry in the alpha image and its decoded alpha stay.
    alpha.fill([](int, int, int) { return 1; });
    dst.fill([](int, int, int) { return 2; });
    Image from = Describe(src, BgraU8), packed = Describe(yuy2, Yuy2), to = Describe(dst, BgraU8),
          plane = Describe(alpha, AlphaQ12);
    ASSERT_TRUE(Object().BgraToYuy2Alpha(&from, &packed, &plane, 0));
    ASSERT_TRUE(Object().Yuy2AlphaToBgra(&packed, &plane, &to, 0));
    for (int y = 0; y < c.size.height; ++y) {
      for (int x = 0; x < c.size.width; ++x) {
        const bool isPaired = x < c.size.width / 2 * 2;
        // Alpha is a fraction of 4096, truncated: 255 gives 4096 and 1 gives 16. Decoding has to
        // return the exact byte.
        ASSERT_EQ(alpha.get(x, y), isPaired ? std::trunc(src.get(x, y, 3) / 255.0 * 4096) : 1);
        ASSERT_EQ(dst.get(x, y, 3), isPaired ? src.get(x, y, 3) : 2);
      }
    }
    alpha.expectPaddingUntouched();
    dst.expectPaddingUntouched();
    yuy2.expectPaddingUntouched();
    if (c.size.width < 2) return;
    // 4098 is above 4096, the code of full alpha. The pixel decodes to opaque black, and its
    // partner keeps its color.
    alpha.set(1, 0, 0, 4098);  // is no alpha
    ASSERT_TRUE(Object().Yuy2AlphaToBgra(&packed, &plane, &to, 0));
    const Bytes black{0, 0, 0, 255};
    for (int s = 0; s < 4; ++s) ASSERT_EQ(dst.get(1, 0, s), black[s]);
    EXPECT_NEAR(dst.get(0, 0, 0), 200, 1);
    plane.format = GrayF32;
    EXPECT_FALSE(Object().BgraToYuy2Alpha(&from, &packed, &plane, 0));
  });
}

TEST(Yuy2, ConvertsWithTheLibrarysConstants) {
  for (const int32_t width : {2, 3, 17}) {
    const TestImage<uint8_t> src({width, 2}, 4, {.padding = 1}), yuy2({width, 2}, 2, {.padding = 1}),
        dst({width, 2}, 4, {.padding = 1});
    src.fill([](int, int y, int s) { return s == 3 ? 9 : y == 0 ? 255 : 90; });
    // GrayF32 fits none of these images, and the calls have to succeed all the same, so they
    // cannot go by the format.
    const Image from = Describe(src, GrayF32), packed = Describe(yuy2, GrayF32), to = Describe(dst, GrayF32);
    ASSERT_TRUE(Object().BgraToYuy2(&from, &packed));
    // 9 is the alpha to write, the same as in src. With an odd width the last column has to come
    // back too, unlike with BgraToYuy2Alpha.
    ASSERT_TRUE(Object().Yuy2ToBgra(&packed, &to, 9));
    ExpectSameImage(src, dst, 1);
    EXPECT_EQ(yuy2.get(1, 0), 235);
    yuy2.expectPaddingUntouched();
  }
}

// --- Float luma and chroma

// One pass over three samples at a time, as floats.
using Colors = std::array<float, 3>;
Colors Pass(Colors a, Colors b, float (*operation)(float, float)) {
  return {operation(a[0], b[0]), operation(a[1], b[1]), operation(a[2], b[2])};
}
float Add(float a, float b) { return a + b; }
float Multiply(float a, float b) { return a * b; }
Colors Mix(Colors v, const float (&m)[3][4]) {
  Colors result;
  // Float addition is not associative, so this grouping, with the constant added to the first
  // product, decides the last bits.
  for (int k = 0; k < 3; ++k) result[k] = ((m[k][0] * v[0] + m[k][3]) + m[k][1] * v[1]) + m[k][2] * v[2];
  return result;
}

Colors ToYCbCr(Colors rgb) {
  const float matrix[3][4] = {
      {0.299f, 0.587f, 0.114f, 0}, {-0.168736f, -0.331264f, 0.5f, 0.5f}, {0.5f, -0.418688f, -0.081312f, 0.5f}};
  // Luma is scaled without an offset, so white is 219 / 255. Chroma is centered at 0.5 * 224 / 255
  // + 16 / 255 = 128 / 255.
  const Colors scaled = Pass(Mix(rgb, matrix), {219 / 255.0f, 224 / 255.0f, 224 / 255.0f}, Multiply);
  return Pass(scaled, {0, 16 / 255.0f, 16 / 255.0f}, Add);
}
Colors ToRgb(Colors yCbCr) {
  const float matrix[3][4] = {{1, 0, 1.402f, 0}, {1, -0.344f, -0.714f, 0}, {1, 1.772f, 0, 0}};
  // Undoes ToYCbCr from its last step to its first. The 0.5 has to go after the scaling, as it was
  // added before it.
  const Colors moved = Pass(yCbCr, {0, -16 / 255.0f, -16 / 255.0f}, Add);
  const Colors scaled = Pass(moved, {255 / 219.0f, 255 / 224.0f, 255 / 224.0f}, Multiply);
  return Mix(Pass(scaled, {0, -0.5f, -0.5f}, Add), matrix);
}

TEST(YCbCr, ConvertsColorsAndKeepsTheDestinationsAlpha) {
  const struct {
    Operation operation;
    Colors (*convert)(Colors);
  } directions[] = {{&IVorlinder4::RgbToYCbCr, ToYCbCr}, {&IVorlinder4::YCbCrToRgb, ToRgb}};
  for (const auto& direction : directions) {
    ForEachImageCase([&](const ImageCase& c) {
      const TestImage<float> src(c.size, 4, c.layout), dst(c.size, 4, DstLayout(c)), expected(c.size, 4);
      FillRandom(src);
      FillRandom(dst, 2);
      // Sample 0 is alpha and has to stay what it was in the destination: dst in the first call,
      // src itself in the second. The second expectation has to be computed before the call
      // overwrites src.
      const auto convert = [&](const TestImage<float>& alpha) {
        expected.fill([&](int x, int y, int s) {
          const Colors colors{src.get(x, y, 1), src.get(x, y, 2), src.get(x, y, 3)};
          return s == 0 ? alpha.get(x, y, 0) : direction.convert(colors)[s - 1];
        });
      };
      const Image from = Describe(src, ArgbF32), to = Describe(dst, ArgbF32);
      convert(dst);
      ASSERT_TRUE((Object().*direction.operation)(&from, &to));
      ExpectSameImage(expected, dst);
      convert(src);
      ASSERT_TRUE((Object().*direction.operation)(&from, &from));
      ExpectSameImage(expected, src);
    });
  }
}

// Writing back an alpha that was read earlier could undo a store by another thread, so sample 0
// must not be written even with its old value.
TEST(YCbCr, LeavesAlphaToOtherThreads) {
  const TestImage<float> src({3, 1}, 4), dst(src);
  const Image from = Describe(src, ArgbF32), to = Describe(dst, ArgbF32);
  IVorlinder4& object = Object();
  test::ExpectSampleUntouched(dst, 0,
                              [&] { EXPECT_TRUE(object.RgbToYCbCr(&from, &to) && object.YCbCrToRgb(&to, &to)); });
}

TEST(YCbCr, WhiteReturnsExactly) {
  float pixel[4] = {0.5f, 1, 1, 1};
  const Image image{reinterpret_cast<uint8_t*>(pixel), 1, 1, 16, 16, {}, ArgbF32, 0, 0};
  EXPECT_TRUE(Object().RgbToYCbCr(&image, &image));
  EXPECT_FLOAT_EQ(pixel[1], 219 / 255.0f);
  EXPECT_FLOAT_EQ(pixel[2], 128 / 255.0f);
  EXPECT_FLOAT_EQ(pixel[3], 128 / 255.0f);
  EXPECT_TRUE(Object().YCbCrToRgb(&image, &image));
  // The forward values may be a few units in the last place off, but white has to come back as
  // exactly 1.
  for (int s = 1; s < 4; ++s) EXPECT_EQ(pixel[s], 1);
}

// --- A host that traps on invalid arithmetic

TEST(Traps, AreNotSprungByValidPixels) {
  // With alpha 0, 0 / 0 is an invalid operation, and so is converting an infinity or 1e8 * 255 to
  // int32_t, which cannot hold them. Limiting the result afterwards would come too late, as the
  // trap has sprung by then.
  float transparent[] = {0, 0, 0.5f, 0}, farOut[] = {kInfinity, -1e8f, 1e8f, 0};
  uint8_t bytes[4];
  Image empty{reinterpret_cast<uint8_t*>(transparent), 1, 1, 16, 16, {}, ArgbF32, 0, 1};
  const Image floats{reinterpret_cast<uint8_t*>(farOut), 1, 1, 16, 16, {}, ArgbF32, 0, 0};
  const Image converted{bytes, 1, 1, 4, 4, {}, ArgbU8, 0, 0};
  test::WithTraps([&] {
    EXPECT_TRUE(Object().Unpremultiply(&empty));
    EXPECT_TRUE(Object().ConvertU8F32(&floats, &converted));
    // This call comes last because it overwrites farOut, which ConvertU8F32 reads. The infinity is
    // the alpha and has to come through unchanged.
    EXPECT_TRUE(Object().YCbCrToRgb(&floats, &floats));
  });
  EXPECT_EQ(std::to_array(transparent), (std::array<float, 4>{}));
  EXPECT_EQ(std::to_array(bytes), (std::array<uint8_t, 4>{255, 0, 255, 0}));
  EXPECT_EQ(farOut[0], kInfinity);
}

}  // namespace
}  // namespace vorlinde
