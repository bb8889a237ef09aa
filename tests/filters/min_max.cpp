/*
 * Tests the minimum and maximum filters against a plain search of each window, at each CPU level.
 * TestFilter varies sizes, masks, anchors and layouts; ExpectFilter fills a source whose border is
 * just as wide as the mask reaches, builds the expected image from nested Search calls and
 * compares the filter's output with it. The order in which the search visits rows and columns is
 * part of the expectation, because it decides which of several equal values or NaNs is kept.
 * Separate tests run the row and column passes alone, very long masks and offsets, and the order
 * of the argument checks.
 */
#include "filters/min_max.h"

#include <gtest/gtest.h>
#include <sys/mman.h>

#include <bit>

#include "tests/support/heap.h"
#include "tests/support/image.h"
#include "tests/support/interference.h"

namespace vorlinde::test {
namespace {

// value(0) to value(count - 1); only a better one replaces the first.
template <Extreme kExtreme, class Value>
auto Search(int count, Value value) {
  auto best = value(0);
  for (int i = 1; i < count; ++i) {
    const auto next = value(i);
    // Strict comparisons keep the first of equal values, so 0.0 followed by -0.0 stays 0.0.
    // Comparisons with NaN are false, so a later NaN never wins and a NaN that came first is never
    // replaced.
    if (kExtreme == Extreme::Max ? next > best : next < best) best = next;
  }
  return best;
}

// Floats are full of ties, and of NaNs that can be told apart.
template <class T>
void FillWithTies(const TestImage<T>& image) {
  if constexpr (std::is_floating_point_v<T>) {
    std::mt19937 random;
    image.fill([&](int, int, int) {
      // The whole numbers run from -49 to 49. The OR sets the exponent and the quiet bit of a NaN
      // and leaves its sign and the rest of its payload random.
      const float values[] = {
          0.0f, -0.0f, 0.0f, -0.0f, random() % 99 - 49.0f, std::bit_cast<float, uint32_t>(0x7FC00000 | random())};
      return values[random() % 6];
    });
  } else {
    FillRandom(image);
  }
}

template <Extreme kExtreme, class T, PixelType kType, class Filter>
void ExpectFilter(Filter filter, ImageSize size, FilterMaskSize mask, FilterAnchor anchor, Layout layout = {}) {
  SCOPED_TRACE(testing::Message() << size.width << " x " << size.height << " with " << mask.width << " x "
                                  << mask.height);
  layout.missingSamples = kType == PixelType::C4x;
  const Border border{anchor.x, anchor.y, mask.width - 1 - anchor.x, mask.height - 1 - anchor.y};
  const TestImage<T> src(size, SamplesOf(kType), layout, border);
  layout.padding *= 2;
  const TestImage<T> old(size, SamplesOf(kType), layout);
  FillWithTies(src);
  FillRandom(old, 2);
  const TestImage<T> expected(old);
  expected.fill([&](int x, int y, int s) {
    // True only for the fourth sample of C4x, which has to keep what the destination held before.
    if (s == ChannelsOf(kType)) return old.get(x, y, s);
    return Search<kExtreme>(mask.height, [&](int slot) {
      // Visits the rows by their slots in a ring of mask.height rows, where row r, counted from
      // the top of the border, lies in slot r % mask.height. With height 3 and y = 4 the window
      // holds rows 4, 5 and 6, and slots 0, 1, 2 give j = 2, 0, 1, so rows 6, 4, 5. Going from top
      // to bottom instead would keep other zeros and NaNs.
      const int j = (slot + mask.height - y % mask.height) % mask.height;
      return Search<kExtreme>(mask.width, [&](int i) { return src.get(x - anchor.x + i, y - anchor.y + j, s); });
    });
  });
  ForEachLevel([&] {
    // A fresh copy for each level, so that the results of the level before cannot hide samples
    // that this one fails to write.
    const TestImage<T> dst(old);
    ASSERT_EQ(filter(src.data(), src.step(), dst.data(), dst.step(), size, mask, anchor), Status::Ok);
    ExpectSameImage(expected, dst);
  });
}

template <Extreme kExtreme, class T, PixelType kType, class Filter>
void TestFilter(Filter filter) {
  for (int width = 1; width <= 45; ++width) {
    // Mask and image height follow different remainders of the width, and taking the anchor modulo
    // the mask size keeps it inside the mask. Width 27 gives 27 x 7 pixels, a 14 x 3 mask and the
    // anchor (13, 0), in the last column.
    for (const FilterMaskSize mask : {FilterMaskSize{1, 1}, {1 + width % 14, 1 + width % 5}, {1, 3}}) {
      ExpectFilter<kExtreme, T, kType>(filter, {width == 45 ? 151 : width, 1 + width % 7}, mask,
                                       {width / 2 % mask.width, width / 3 % mask.height},
                                       {.padding = width % 4, .guardBefore = width % 3 == 0});
    }
  }
}

TEST(MinMaxFilter, EverySizeAndAnchor) {
  TestFilter<Extreme::Min, uint8_t, PixelType::C4x>(MinFilter_U8C4x);
  TestFilter<Extreme::Max, uint8_t, PixelType::C4x>(MaxFilter_U8C4x);
  TestFilter<Extreme::Min, float, PixelType::C4x>(MinFilter_F32C4x);
  TestFilter<Extreme::Max, float, PixelType::C4x>(MaxFilter_F32C4x);
}

template <Extreme kExtreme, class T, PixelType... kTypes>
void TestPixelTypes() {
  (TestFilter<kExtreme, T, kTypes>(VORLINDE_DISPATCHED(MinMaxFilterRows<kExtreme, T, kTypes>)), ...);
}

TEST(MinMaxFilter, OtherPixelTypes) {
  using enum PixelType;
  TestPixelTypes<Extreme::Min, uint8_t, C1, C3, C4>();
  TestPixelTypes<Extreme::Max, uint8_t, C1, C3, C4>();
  TestPixelTypes<Extreme::Min, float, C1, C3, C4>();
  TestPixelTypes<Extreme::Max, float, C1, C3, C4>();
}

template <class T, class Filter>
void TestFourthUntouched(Filter filter, int width) {
  const TestImage<T> src({width, 1}, 4, {}, {.right = 1}), dst(src.size(), 4);
  for (const int maskWidth : {1, 2}) {
    // All fourth samples exist here, unlike in ExpectFilter. Even storing an old value back would
    // be wrong, as it could undo what another thread has just written.
    ExpectSampleUntouched(dst, 3, [&] {
      filter(src.data(), src.step(), dst.data(), dst.step(), src.size(), {maskWidth, 1}, {0, 0});
    });
  }
}

TEST(MinMaxFilter, LeavesFourthSamplesToOtherThreads) {
  TestFourthUntouched<uint8_t>(MinFilter_U8C4x, 37);
  TestFourthUntouched<float>(MaxFilter_F32C4x, 9);
}

TEST(MinMaxFilter, LongRowsAndWideMasks) {
  for (const int maskWidth : {9, 2048, 2049}) {
    const TestImage<uint8_t> src({4200, 1}, 4, {}, {.right = maskWidth - 1}), expected(src.size(), 4), dst(expected);
    src.fill([](int x, int, int s) { return x == 2050 + 1000 * s; });
    expected.fill([&](int x, int, int s) {
      // The window covers x to x + maskWidth - 1 and yields 1 where it contains the channel's
      // single 1. For width 9 and channel 0 that is x from 2042 to 2050.
      return s == 3 ? dst.get(x, 0, s) : x <= 2050 + 1000 * s && x + maskWidth > 2050 + 1000 * s;
    });
    ASSERT_EQ(MaxFilter_U8C4x(src.data(), src.step(), dst.data(), dst.step(), src.size(), {maskWidth, 1}, {0, 0}),
              Status::Ok);
    ExpectSameImage(expected, dst);

    // The minimum of the negative is the negative of the maximum.
    for (const auto* image : {&src, &expected}) {
      image->fill([&](int x, int, int s) { return s == 3 ? image->get(x, 0, s) : 255 - image->get(x, 0, s); });
    }
    ASSERT_EQ(MinFilter_U8C4x(src.data(), src.step(), dst.data(), dst.step(), src.size(), {maskWidth, 1}, {0, 0}),
              Status::Ok);
    ExpectSameImage(expected, dst);
  }
}

TEST(MinMaxFilter, WindowsThatStartMoreThan2GiBBeforeThePixel) {
  // One step of 1.5 GiB still fits in 31 bits, but the two steps up to the window's first row make
  // 3 GiB. The last row needs only the 4 bytes of its one pixel.
  constexpr int64_t kStep = 3 << 29, kBytes = 2 * kStep + 4;
  // This mostly takes address space: anonymous pages get memory when they are touched, and the
  // test writes to three places.
  void* memory = mmap(nullptr, kBytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  if (memory == MAP_FAILED) GTEST_SKIP() << "no address space";
  auto* top = static_cast<uint8_t*>(memory);
  // Row y is nonzero only in channel y, so the result 1, 2, 3 needs all three rows. The 9 is the
  // untouched fourth sample.
  for (int y = 0; y < 3; ++y) top[y * kStep + y] = 1 + y;
  std::vector<uint8_t> dst(4, 9);
  EXPECT_EQ(MaxFilter_U8C4x(top + 2 * kStep, kStep, dst.data(), 4, {1, 1}, {1, 3}, {0, 2}), Status::Ok);
  EXPECT_EQ(dst, (std::vector<uint8_t>{1, 2, 3, 9}));
  munmap(memory, kBytes);
}

template <Extreme kExtreme, class T>
void TestShortPasses(int samples) {
  for (const int width : {1, 2, 3, 16, 19}) {
    const int count = samples * width;
    const TestImage<T> src({width, 2}, samples, {}, {.right = 2}), ring({width, 2}, samples);
    const TestImage<T> old({width, 1}, samples), expected(old);
    FillRandom(src);
    const auto alongRow = [&](int x, int y, int s) {
      return Search<kExtreme>(3, [&](int i) { return src.get(x + i, y, s); });
    };
    ForEachLevel([&] {
      // Does the work of a 3 x 2 mask by hand: the row pass fills two ring rows, which the column
      // pass then joins.
      for (int y = 0; y < 2; ++y)
        VORLINDE_DISPATCHED(MinMaxFilterRowPass<kExtreme, T>)(src.row(y), ring.row(y), count, 3 * samples, samples);
      // Unsigned results lie in the ring with their top bit flipped, so that signed comparisons
      // order them: 0 becomes -32768 and 65535 becomes 32767. The column pass has to flip them
      // back, as expected holds plain values.
      EXPECT_EQ(ring.get(0, 0), T(alongRow(0, 0, 0) ^ (std::is_signed_v<T> ? 0 : 0x8000)));
      // Four samples run twice, first with the fourth one kept, then with all of them written. The
      // C4x pass is given its width in pixels, the other one in samples.
      for (int channels = samples == 4 ? 3 : samples; channels <= samples; ++channels) {
        const TestImage<T> dst(old);
        expected.fill([&](int x, int, int s) {
          return s == channels ? old.get(x, 0, s) : Search<kExtreme>(2, [&](int y) { return alongRow(x, y, s); });
        });
        if (channels < samples)
          VORLINDE_DISPATCHED(MinMaxFilterColumnPass_C4x<kExtreme, T>)(ring.data(), count, dst.data(), width, 2);
        if (channels == samples)
          VORLINDE_DISPATCHED(MinMaxFilterColumnPass<kExtreme, T>)(ring.data(), count, dst.data(), count, 2);
        ExpectSameImage(expected, dst);
      }
    });
  }
}

TEST(MinMaxFilter, PassesOf16BitSamples) {
  for (const int samples : {1, 4}) {
    TestShortPasses<Extreme::Min, int16_t>(samples);
    TestShortPasses<Extreme::Max, int16_t>(samples);
    TestShortPasses<Extreme::Min, uint16_t>(samples);
    TestShortPasses<Extreme::Max, uint16_t>(samples);
  }
}

TEST(MinMaxFilter, ChecksInOrder) {
  const TestImage<float> src({2, 2}, 4, {}, {1, 1, 1, 1}), dst({2, 2}, 4), untouched(dst);
  FillRandom(src);
  const float* s = src.data();
  float* d = dst.data();
  // Many of these calls have several bad arguments, so the status tells which check comes first:
  // pointers, size, steps, mask size, anchor.
  EXPECT_EQ(MinFilter_F32C4x(nullptr, 0, d, 0, {0, 2}, {0, 0}, {3, 3}), Status::NullPointer);
  EXPECT_EQ(MinFilter_F32C4x(s, 0, nullptr, 0, {0, 2}, {0, 0}, {3, 3}), Status::NullPointer);
  EXPECT_EQ(MinFilter_F32C4x(s, 0, d, 0, {0, 2}, {0, 0}, {3, 3}), Status::BadSize);
  EXPECT_EQ(MinFilter_F32C4x(s, 0, d, 32, {2, 2}, {0, 0}, {3, 3}), Status::BadStep);
  EXPECT_EQ(MinFilter_F32C4x(s, 64, d, -32, {2, 2}, {0, 0}, {3, 3}), Status::BadStep);
  // Steps of 1 get past the step check, although a row has 32 bytes.
  EXPECT_EQ(MinFilter_F32C4x(s, 1, d, 1, {2, 2}, {3, 0}, {3, 3}), Status::BadMaskSize);
  for (const FilterAnchor anchor : {FilterAnchor{3, 0}, {-1, 0}, {0, 3}, {0, -1}}) {
    EXPECT_EQ(MinFilter_F32C4x(s, 64, d, 32, {2, 2}, {3, 3}, anchor), Status::BadAnchor);
  }
  // A ring of (1 << 27) + 1 rows of 32 bytes needs 2^32 + 32 bytes, which 32-bit arithmetic would
  // reduce to 32. The next call needs about 2^66 bytes, too many even for 64 bits.
  EXPECT_EQ(MinFilter_F32C4x(s, 64, d, 32, {2, 2}, {1, (1 << 27) + 1}, {0, 0}), Status::NoMemory);
  EXPECT_EQ(MinFilter_F32C4x(s, 64, d, 32, {INT32_MAX, 2}, {1, INT32_MAX}, {0, 0}), Status::NoMemory);
  // The copy in untouched is older than all the calls above, so a write by one of those would show
  // up here as well.
  ExpectEveryAllocationChecked(
      [&] {
        return MinFilter_F32C4x(s, 64, d, 32, {2, 2}, {3, 3}, {1, 1});
      },
      [&] { ExpectSameImage(untouched, dst); });
}

}  // namespace
}  // namespace vorlinde::test
