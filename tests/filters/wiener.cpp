/*
 * Compares the Wiener filters with a plain reference that must match to the last bit, and with the
 * textbook formula in double. RunningSums gives each window's sum and sum of squares, and
 * FilterChannel turns these into output samples and a noise term, so the order of float operations
 * here is part of the expectation. Source images need a border that covers the window, and Apply
 * makes the call with a buffer of the size WienerBufferSize reports. Other tests cover the row
 * steps, constants, scaling and the order of argument checks.
 */
#include "filters/wiener.h"

#include <array>
#include <optional>

#include "tests/support/image.h"
#include "tests/support/interference.h"
#include "tests/support/numbers.h"

namespace vorlinde::test {
namespace {

using enum PixelType;
using Noise = std::array<float, 4>;

struct Window {
  FilterMaskSize mask;
  FilterAnchor anchor;

  // The anchor counts from the right and bottom: a window ends anchor.x columns right of its pixel
  // and anchor.y rows below. A 4 x 3 mask anchored at (0, 2) reaches 3 columns left, none right
  // and 2 rows down.
  Border border() const { return {mask.width - 1 - anchor.x, mask.height - 1 - anchor.y, anchor.x, anchor.y}; }
  int cells() const { return mask.width * mask.height; }
};

// Calls test(filter, type, T{}) for the six filters.
template <class Test>
void ForEachFilter(Test test) {
  const auto run = [&](auto filter, PixelType type, auto sample) {
    SCOPED_TRACE(testing::Message() << sizeof sample << "-byte samples, pixel type " << static_cast<int>(type));
    test(filter, type, sample);
  };
  run(WienerFilter_U8C1, C1, uint8_t{}), run(WienerFilter_U8C4, C4, uint8_t{}), run(WienerFilter_U8C4x, C4x, uint8_t{});
  run(WienerFilter_F32C1, C1, 0.f), run(WienerFilter_F32C4, C4, 0.f), run(WienerFilter_F32C4x, C4x, 0.f);
}

template <class T>
TestImage<T> MakeImage(PixelType type, ImageSize size, Border border = {}, Layout layout = {}) {
  // C4x pixels hold four samples but filter three, so SamplesOf sizes images while ChannelsOf
  // bounds the loops over channels.
  layout.missingSamples = type == C4x;
  return TestImage<T>(size, SamplesOf(type), layout, border);
}

// With a buffer of just the size for the filtered channels, full of NaNs and at an odd address.
template <class Filter, class T>
void Apply(Filter filter, PixelType type, const TestImage<T>& src, const TestImage<T>& dst, Window window, Noise& noise,
           bool traps = true) {
  int32_t bytes = 0;
  ASSERT_EQ(WienerBufferSize(src.size(), window.mask, ChannelsOf(type), &bytes), Status::Ok);
  const GuardedMemory buffer(bytes, false);
  // A sum that is read before it is written then cannot pass by luck as a plausible number.
  FillWithSignallingNaNs(buffer.data(), bytes);
  const auto call = [&] {
    ASSERT_EQ(filter(src.data(), src.step(), dst.data(), dst.step(), src.size(), window.mask, window.anchor,
                     noise.data(), buffer.data()),
              Status::Ok);
  };
  traps ? WithTraps(call) : call();
}

// The sums of one channel's samples or of their squares, row after row, in the order that defines the result.
template <class T>
std::vector<float> RunningSums(const TestImage<T>& src, Window window, int channel, bool squares) {
  const auto [width, height] = src.size();
  const auto [across, down] = window.mask;
  // Differences of bytes are exact in a float, so they are taken first; other types add term by
  // term from the left. Float addition is not associative, so another grouping could change the
  // last bits.
  const bool bytes = sizeof(T) == 1;
  const auto at = [&, border = window.border()](int x, int y) {
    const float v = src.get(x - border.left, y - border.top, channel);
    return squares ? v * v : v;
  };
  std::vector<float> sums(width * height);
  for (int i = 0; i < window.cells(); ++i) sums[0] += at(i % across, i / across);
  for (int x = 1; x < width; ++x) {
    float& sum = sums[x] = sums[x - 1];
    for (int y = 0; y < down; ++y) {
      sum = bytes ? sum + (at(x - 1 + across, y) - at(x - 1, y)) : sum - at(x - 1, y) + at(x - 1 + across, y);
    }
  }
  for (int y = 0; y + 1 < height; ++y) {
    // These are the sums of the row that enters the window and of the row that leaves it, and
    // their difference. They slide right with x, so each window's sum follows from the one above
    // it.
    float in = 0, out = 0, change = 0;
    for (int x = 0; x < across; ++x) {
      in += at(x, y + down), out += at(x, y);
      change = bytes ? change + (at(x, y + down) - at(x, y)) : change + at(x, y + down) - at(x, y);
    }
    for (int x = 0; x < width; ++x) {
      const float above = sums[y * width + x];
      sums[(y + 1) * width + x] = src.samples() == 1 ? above + change : above - out + in;
      // The image and its border have width + across - 1 columns, so at the last pixel column x +
      // across lies outside.
      if (x + 1 == width) break;
      const float a = at(x + across, y + down), b = at(x, y + down), c = at(x + across, y), d = at(x, y);
      change = bytes ? change + ((a - b) - (c - d)) : change + a - b - c + d;
      in = bytes ? in + (a - b) : in + a - b;
      out = bytes ? out + (c - d) : out + c - d;
    }
  }
  return sums;
}

// Filters one channel, and returns the noise term: the one given, or else its estimate.
template <class T>
float FilterChannel(const TestImage<T>& src, const TestImage<T>& dst, Window window, int channel,
                    std::optional<float> term) {
  const auto [width, height] = src.size();
  const std::vector<float> sums = RunningSums(src, window, channel, false),
                           squares = RunningSums(src, window, channel, true);
  const float share = 1.f / window.cells();
  // The variance times the number of cells, the scale of the noise term too. Samples 0, 0, 2, 2
  // have squares that sum to 8, less 4 * 4 / 4, which leaves 4. Rounding can push the difference
  // below zero, hence the lower bound.
  const auto spread = [&](int i, float least) { return std::max(squares[i] - sums[i] * sums[i] * share, least); };
  if (!term) {
    double total = 0;
    for (int y = 0; y < height; ++y) {
      double row = 0;
      for (int x = 0; x < width; ++x) row += spread(y * width + x, 0);
      total += src.samples() == 1 ? static_cast<float>(row / width) : row * (1.0 / width);
    }
    term = total / height;
  }
  for (int i = 0; i < width * height; ++i) {
    const float sample = src.get(i % width, i / width, channel), mean = sums[i] * share, v = spread(i, *term);
    // As v is at least the term, the gain starts at 0, which gives the mean, and grows towards 1.
    // With no noise a flat window has v = 0, and the gain of 1 avoids 0 / 0.
    float value = (sample - mean) * (v == 0 ? 1 : (v - *term) / v) + mean;
    // The rounded share can put the mean of equal bytes just under a whole number, and truncation
    // would then lose one.
    if (sizeof(T) == 1 && sums[i] == sample * window.cells()) value = sample;
    dst.set(i % width, i / width, channel, sizeof(T) == 2 ? Scaled<int16_t>(value, 0) : static_cast<T>(value));
  }
  return *term;
}

template <class T>
float SquaredRange(const TestImage<T>& src, PixelType type) {
  float min = kInfinity, max = -kInfinity;
  // The loop returns each sample as read, so the image stays the same. Floats from -1 to 3 give
  // 16.
  src.fill([&](int x, int y, int s) {
    const T v = src.get(x, y, s);
    if (s < ChannelsOf(type)) min = std::min<float>(min, v), max = std::max<float>(max, v);
    return v;
  });
  return sizeof(T) == 1 ? 65025 : (max - min) * (max - min);
}

// The windows take turns. Of the large ones, the first has the most cells whose sums of bytes are always exact, and the
// last is too wide even for those of one row.
Window WindowFor(ImageSize size) {
  // Floats hold every whole number up to 2^24 = 16777216. The squares of 129 x 2 = 258 bytes sum
  // to at most 258 * 65025 = 16776450, and one more cell could pass the limit; one row of 600 can
  // reach 39015000. A width of 9 picks 5 x 6, as 9 % 7 is 2.
  const Window windows[] = {{{2, 2}, {0, 0}}, {{3, 3}, {1, 1}},   {{5, 6}, {4, 1}},  {{129, 2}, {7, 1}},
                            {{2, 7}, {1, 6}}, {{7, 57}, {3, 15}}, {{600, 2}, {9, 0}}};
  return windows[size.width % std::size(windows)];
}

// Mostly bright, so that sums of squares leave the exact floats, but with dark rows that make them change a lot.
template <class T>
void FillBright(const TestImage<T>& image) {
  FillRandom(image);
  if constexpr (sizeof(T) == 1) {
    image.fill([&](int x, int y, int s) { return image.get(x, y, s) | (y % 5 == 1 ? 0 : 0xC0); });
  }
}

TEST(Wiener, GivesTheSameBitsAtEveryLevelAndAddress) {
  ForEachFilter([]<class T>(auto filter, PixelType type, T) {
    ForEachImageCase([&](const ImageCase& c) {
      if (c.layout.upwards) return;
      const Window window = WindowFor(c.size);
      const auto src = MakeImage<T>(type, c.size, window.border(), c.layout),
                 old = MakeImage<T>(type, c.size, {}, c.dstLayout);
      FillBright(src), FillRandom(old, 2);
      const float range = SquaredRange(src, type), share = 1.f / window.cells();
      for (const bool estimates : {false, true}) {
        Noise given = {0.003f, 0.07f, 0x1p-23f, 0.999f};
        // One level under 2^-23, in the last filtered channel, makes the filter estimate the noise
        // of every channel. The third level above is exactly 2^-23 and still counts as given.
        if (estimates) given[ChannelsOf(type) - 1] = 0x1.fp-24f;
        const TestImage<T> expected(old);
        // Given levels, and entries past the filtered channels, must come back unchanged.
        Noise expectedNoise = given;
        for (int s = 0; s < ChannelsOf(type); ++s) {
          if (estimates) {
            const float term = FilterChannel(src, expected, window, s, std::nullopt);
            expectedNoise[s] = sizeof(T) == 1 ? term * (1.f / 65025) * share : term * share / range;
          } else {
            // This turns a level into a term: 0.003 for bytes and a 2 x 2 mask gives 0.003 * 65025
            // * 4, about 780.3.
            FilterChannel(src, expected, window, s, given[s] * range * window.mask.width * window.mask.height);
          }
        }
        ForEachLevel([&] {
          const TestImage<T> dst(old);
          Noise noise = given;
          Apply(filter, type, src, dst, window, noise);
          ExpectSameImage(expected, dst);
          ASSERT_EQ(noise, expectedNoise);
        });
      }
    });
  });
}

template <class T, PixelType kType>
void TestRowSteps() {
  ForEachImageCase([&](const ImageCase& c) {
    const Window window = WindowFor(c.size);
    const Border border = window.border();
    const auto src = MakeImage<T>(kType, c.size, border, c.layout), expected = MakeImage<T>(kType, c.size);
    FillBright(src);
    // WienerOutputRow takes terms, not levels, so the levels below are scaled by the cells and the
    // squared range.
    const float unit = window.cells() * SquaredRange(src, kType);
    const Noise terms = {0.05f * unit, 0, 0.5f * unit, 0.01f * unit};
    for (int s = 0; s < ChannelsOf(kType); ++s) FilterChannel(src, expected, window, s, terms[s]);
    ForEachLevel([&] {
      const auto dst = MakeImage<T>(kType, c.size, {}, c.dstLayout);
      const TestImage<float> samples({c.size.width, 1}, SamplesOf(kType)), squares(samples);
      // The same row of sums is handed on from y to y, so that WienerLocalStats can derive each
      // row from the one above, as RunningSums does. The rows must go from 0 up without gaps.
      const WienerSums sums{samples.data(), squares.data()};
      // Points at the first cell of the first window. The pointer counts samples, so border.left
      // is multiplied by the samples of a pixel.
      const Rows<const T> windows{src.row(-border.top) - border.left * SamplesOf(kType), src.step()};
      for (int y = 0; y < c.size.height; ++y) {
        VORLINDE_DISPATCHED(WienerLocalStats<T, kType>)(windows, window.mask, c.size.width, y, sums);
        VORLINDE_DISPATCHED(WienerOutputRow<T, kType>)
        (src.row(y), sums, window.mask, terms.data(), dst.row(y), c.size.width);
      }
      ExpectSameImage(expected, dst);
    });
  });
}

// None of the six filters takes C3 pixels or int16_t samples; only direct calls reach those.
TEST(Wiener, RowStepsServeEveryTypeOfSampleAndPixel) {
  TestRowSteps<uint8_t, C3>();
  TestRowSteps<float, C1>(), TestRowSteps<float, C3>(), TestRowSteps<float, C4>(), TestRowSteps<float, C4x>();
  TestRowSteps<int16_t, C1>(), TestRowSteps<int16_t, C3>(), TestRowSteps<int16_t, C4>(), TestRowSteps<int16_t, C4x>();
}

TEST(Wiener, RowsTruncateBytesAndRoundAndSaturate16Bits) {
  // Four cells, a gain of 1 / 2, and the means 0, 0 and 2^17. The last gain is not a number, and counts as 1.
  float samples[] = {0, 0, 0x1p19f, 0}, squares[] = {0x1p20f, 0x1p20f, 0x1p36f + 0x1p20f, kNaN};
  // For a sum of 0 the gain is (2^20 - 2^19) / 2^20 = 1 / 2. So 255 gives 127.5, cut to 127 or
  // rounded to 128, and -253 gives -126.5, rounded to the even -126. The third value, 65536,
  // exceeds both types and ends as 255 and 32767.
  const float term = 0x1p19f;
  const uint8_t bytes[] = {255, 253, 0, 9};
  const int16_t shorts[] = {255, -253, 0, 9};
  ForEachLevel([&] {
    std::array<uint8_t, 4> truncated;
    std::array<int16_t, 4> rounded;
    VORLINDE_DISPATCHED(WienerOutputRow<uint8_t, C1>)(bytes, {samples, squares}, {2, 2}, &term, truncated.data(), 4);
    VORLINDE_DISPATCHED(WienerOutputRow<int16_t, C1>)(shorts, {samples, squares}, {2, 2}, &term, rounded.data(), 4);
    EXPECT_EQ(truncated, (std::array<uint8_t, 4>{127, 126, 255, 9}));
    EXPECT_EQ(rounded, (std::array<int16_t, 4>{128, -126, 32767, 9}));
  });
}

// A noise level of 0.9 is above every variance, and gives the mean of the window.
TEST(Wiener, FollowsTheMeanAndVarianceOfEachWindow) {
  ForEachFilter([]<class T>(auto filter, PixelType type, T) {
    const Window window{{4, 3}, {0, 2}};
    const auto src = MakeImage<T>(type, {37, 21}, window.border()), dst = MakeImage<T>(type, src.size());
    FillRandom(src);
    for (const float level : {0.03f, 0.9f}) {
      Noise noise = {level, level, level, level};
      Apply(filter, type, src, dst, window, noise);
      // The noise variance in the units of the samples. For bytes no variance exceeds 127.5
      // squared, a quarter of 65025, so a level of 0.9 brings the gain to 0.
      const double floor = level * SquaredRange(src, type);
      for (int i = 0; i < 37 * 21; ++i) {
        const int x = i % 37, y = i / 37, s = i % ChannelsOf(type);
        double mean = 0, variance = 0;
        for (int k = 0; k < 12; ++k) mean += src.get(x - k % 4, y + k / 4, s) / 12.0;
        for (int k = 0; k < 12; ++k) variance += std::pow(src.get(x - k % 4, y + k / 4, s) - mean, 2) / 12;
        const double value = mean + (src.get(x, y, s) - mean) * std::max(0.0, 1 - floor / variance);
        // A truncated byte lies up to 1 below the exact value, so the middle of that range is
        // compared, with a margin of a half plus some rounding.
        ASSERT_NEAR(dst.get(x, y, s), sizeof(T) == 1 ? value - 0.5 : value, sizeof(T) == 1 ? 0.501 : 1e-4);
      }
    }
  });
}

TEST(Wiener, ConstantsStayConstant) {
  ForEachFilter([]<class T>(auto filter, PixelType type, T) {
    for (const FilterMaskSize mask : {FilterMaskSize{2, 2}, {3, 3}, {5, 5}, {11, 11}, {41, 37}}) {
      const Window window{mask, {1, 1}};
      const auto src = MakeImage<T>(type, {5, 2}, window.border()), dst = MakeImage<T>(type, src.size());
      for (int value = 0; value < 256; ++value) {
        const T constant = sizeof(T) == 1 ? value : value * 0.37f - 20;
        src.fill([&](int, int, int) { return constant; });
        for (const float level : {0.f, 0.01f}) {
          // Starting one off the constant reveals samples that were not written. Fourth samples of
          // C4x start equal, since the filter leaves them alone.
          dst.fill([&](int, int, int s) { return s < ChannelsOf(type) ? T(constant + 1) : constant; });
          Noise noise = {level, level, level, level};
          Apply(filter, type, src, dst, window, noise);
          ASSERT_NO_FATAL_FAILURE(ExpectSameImage(dst, src))
              << mask.width << " x " << mask.height << ", noise " << level;
          // An estimate replaces the level 0. For bytes the squares of 41 x 37 cells can sum to
          // 98642925, beyond the exact floats, so it may be slightly off.
          ASSERT_NEAR(noise[0], level, sizeof(T) == 1 ? 1e-4 : 0);
        }
      }
    }
  });
}

TEST(Wiener, OpaquePicturesStayOpaqueWhileNoiseIsEstimated) {
  const Window window{{3, 3}, {1, 1}};
  const auto src = MakeImage<uint8_t>(C4, {9, 4}, window.border()), dst = MakeImage<uint8_t>(C4, src.size());
  FillRandom(src);
  src.fill([&](int x, int y, int s) { return s == 3 ? 255 : src.get(x, y, s); });
  ForEachLevel([&] {
    Noise noise = {};
    Apply(WienerFilter_U8C4, C4, src, dst, window, noise);
    // Nine samples of 255 sum to exactly 9 * 255 = 2295, the case in which FilterChannel keeps a
    // byte as it is.
    for (int i = 0; i < 36; ++i) ASSERT_EQ(dst.get(i % 9, i / 9, 3), 255);
  });
}

TEST(Wiener, FloatsScaleByPowersOfTwoAndKeptSamplesDoNotCount) {
  const Window window{{3, 5}, {1, 2}};
  const auto src = MakeImage<float>(C4x, {13, 6}, window.border()), scaled = src;
  const auto expected = MakeImage<float>(C4x, src.size()), dst = expected;
  FillRandom(src);
  // A factor of 1024 changes only exponents, so the output must scale exactly, while the estimates
  // are relative to the squared range and must stay equal. The NaNs and infinities would spoil
  // that range if fourth samples counted.
  scaled.fill([&](int x, int y, int s) { return s < 3 ? src.get(x, y, s) * 1024 : x % 2 ? kNaN : kInfinity; });
  Noise noise = {}, scaledNoise = {};
  Apply(WienerFilter_F32C4x, C4x, src, expected, window, noise);
  Apply(WienerFilter_F32C4x, C4x, scaled, dst, window, scaledNoise, /*traps=*/false);
  expected.fill([&](int x, int y, int s) { return expected.get(x, y, s) * (s < 3 ? 1024 : 1); });
  ExpectSameImage(expected, dst);
  EXPECT_EQ(noise, scaledNoise);
}

TEST(Wiener, LeavesFourthSamplesToOtherThreads) {
  ForEachFilter([]<class T>(auto filter, PixelType type, T) {
    if (type != C4x) return;
    const Window window{{2, 2}, {0, 0}};
    const auto src = MakeImage<T>(type, {5, 2}, window.border()), dst = MakeImage<T>(type, src.size());
    Noise noise = {0.1f, 0.1f, 0.1f};
    char buffer[512];
    ExpectSampleUntouched(dst, 3, [&] {
      filter(src.data(), src.step(), dst.data(), dst.step(), src.size(), window.mask, window.anchor, noise.data(),
             buffer);
    });
  });
}

TEST(Wiener, ChecksInOrderAndWritesNothing) {
  ForEachFilter([]<class T>(auto filter, PixelType type, T) {
    const T src[16] = {};
    std::array<T, 4> dst = {7};
    char buffer[256];
    Noise noise = {};
    const auto call = [&](ImageSize size, FilterMaskSize mask, FilterAnchor anchor, int32_t srcStep, int32_t dstStep,
                          float level) {
      noise[ChannelsOf(type) - 1] = level;
      return filter(src, srcStep, dst.data(), dstStep, size, mask, anchor, noise.data(), buffer);
    };
    // Calls here carry later faults too, so the status shows which check comes first: pointers,
    // size, mask, anchor, steps, then noise level.
    EXPECT_EQ(filter(nullptr, 0, dst.data(), 0, {}, {}, {}, noise.data(), buffer), Status::NullPointer);
    EXPECT_EQ(filter(src, 0, nullptr, 0, {}, {}, {}, noise.data(), buffer), Status::NullPointer);
    EXPECT_EQ(filter(src, 0, dst.data(), 0, {}, {}, {}, nullptr, buffer), Status::NullPointer);
    EXPECT_EQ(filter(src, 0, dst.data(), 0, {}, {}, {}, noise.data(), nullptr), Status::NullPointer);
    EXPECT_EQ(call({1, 0}, {1, 1}, {2, 2}, 0, 0, 1), Status::BadSize);
    EXPECT_EQ(call({1, 1}, {1, 2}, {2, 2}, 0, 0, 1), Status::BadMaskSize);
    EXPECT_EQ(call({1, 1}, {2, 1}, {2, 2}, 0, 0, 1), Status::BadMaskSize);
    for (const FilterAnchor anchor : {FilterAnchor{-1, 0}, {2, 0}, {0, -1}, {0, 2}}) {
      EXPECT_EQ(call({1, 1}, {2, 2}, anchor, 0, 0, 1), Status::BadAnchor);
    }
    EXPECT_EQ(call({1, 1}, {2, 2}, {1, 1}, 0, 8, 1), Status::BadStep);
    EXPECT_EQ(call({1, 1}, {2, 2}, {1, 1}, 8, -8, 1), Status::BadStep);
    // Valid levels run from 0 to just under 1. The last filtered channel holds the bad one, so
    // checking only the first level is not enough.
    for (const float level : {1.f, -0.001f, kNaN}) {
      EXPECT_EQ(call({1, 1}, {2, 2}, {1, 1}, 8, 8, level), Status::BadNoiseLevel);
    }
    EXPECT_EQ(dst, (std::array<T, 4>{7}));
  });
}

TEST(WienerBufferSize, AnswersOrRefuses) {
  const auto answer = [](ImageSize size, FilterMaskSize mask, int32_t channels) {
    int32_t bytes = 0;
    const Status status = WienerBufferSize(size, mask, channels, &bytes);
    // One number holds both results: a refusal must leave bytes at 0, or the sum would not match.
    return static_cast<int32_t>(status) + bytes;
  };
  EXPECT_EQ(answer({10, 1}, {3, 3}, 1), 271);
  EXPECT_EQ(answer({10, 9}, {3, 3}, 3), 591);
  EXPECT_EQ(answer({10, 1}, {3, 3}, 4), 719);
  EXPECT_EQ(WienerBufferSize({}, {}, 2, nullptr), Status::NullPointer);
  EXPECT_EQ(answer({10, 0}, {1, 1}, 2), -6);
  EXPECT_EQ(answer({10, 1}, {1, 1}, 2), -53);
  EXPECT_EQ(answer({10, 1}, {3, 1}, 4), -33);
  EXPECT_EQ(answer({10, 1}, {1, 3}, 4), -33);
  // Two rows of floats for 2^26 pixels of four channels take 2^31 bytes, one more than an int32_t
  // holds.
  EXPECT_EQ(answer({1 << 26, 1}, {3, 3}, 4), -6);
  EXPECT_EQ(answer({INT32_MAX, 1}, {INT32_MAX, 3}, 1), -6);
}

}  // namespace
}  // namespace vorlinde::test
