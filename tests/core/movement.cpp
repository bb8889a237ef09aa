// Copies, fills, channels, mirrors and borders.
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <limits>

#include "core/border.h"
#include "core/channels.h"
#include "core/copy.h"
#include "core/fill.h"
#include "core/mirror.h"
#include "core/vec_copy.h"
#include "tests/support/image.h"
#include "tests/support/interference.h"

namespace vorlinde::test {
namespace {

// --- copies

TEST(VecCopy, CopiesMovesAndZeroes) {
  // Integers go through the float functions by pointer cast, so the results below hold only if the
  // samples are moved as raw bits.
  const int32_t start[] = {1, 2, 3, 4, 5};
  int32_t run[5];
  EXPECT_EQ(VecCopy_F32(reinterpret_cast<const float*>(start), reinterpret_cast<float*>(run), 5), Status::Ok);
  // The two ranges share three values, and the move must act as if the whole source were read
  // first: 1, 2, 3, 4 land on places 1 to 4. A plain forward loop would spread the first 1 over
  // the rest of the run.
  EXPECT_EQ(VecMove_S32(run, run + 1, 4), Status::Ok);
  EXPECT_EQ(std::vector(run, run + 5), (std::vector{1, 1, 2, 3, 4}));
  EXPECT_EQ(VecMove_S32(run + 2, run, 3), Status::Ok);
  EXPECT_EQ(std::vector(run, run + 5), (std::vector{2, 3, 4, 3, 4}));
  EXPECT_EQ(VecZero_F32(reinterpret_cast<float*>(run) + 1, 3), Status::Ok);
  EXPECT_EQ(std::vector(run, run + 5), (std::vector{2, 0, 0, 0, 4}));
  // A null pointer is reported before the length is looked at, and a length of zero is refused
  // instead of being taken as nothing to do.
  EXPECT_EQ(VecCopy_U8(nullptr, nullptr, 0), Status::NullPointer);
  EXPECT_EQ(VecMove_S32(start, run, 0), Status::BadSize);
  EXPECT_EQ(run[4], 4);

  int16_t shorts[] = {-1, -2, -3, -4};
  EXPECT_EQ(VecMove_S16(shorts, shorts + 1, 2), Status::Ok);
  // Three bytes end in the middle of the second short. After the move it holds -1, which is
  // 0xFFFF; clearing its low byte on a little-endian CPU leaves 0xFF00, or -256.
  EXPECT_EQ(VecZero_U8(reinterpret_cast<uint8_t*>(shorts), 3), Status::Ok);
  EXPECT_EQ(std::vector(shorts, shorts + 4), (std::vector<int16_t>{0, -256, -2, -4}));

  uint8_t bytes[] = {1, 2, 3, 4, 5};
  EXPECT_EQ(VecCopy_U8(bytes, bytes + 2, 2), Status::Ok);
  EXPECT_EQ(std::vector(bytes, bytes + 5), (std::vector<uint8_t>{1, 2, 1, 2, 5}));
}

// Runs a copy function over the image cases and CPU levels. The expected image is built once per
// case through get and fill, apart from the function under test, and keeps the default layout
// while source and destination take theirs from the case.
template <class T, class Copy>
void TestCopy(Copy copy, int samples) {
  ForEachImageCase([&](const ImageCase& c) {
    const TestImage<T> src(c.size, samples, c.layout), expected(c.size, samples);
    FillRandom(src);
    expected.fill([&](int x, int y, int s) { return src.get(x, y, s); });
    ForEachLevel([&] {
      // A new destination for each level keeps the correct result of one level from hiding a
      // failure of the next.
      const TestImage<T> dst(c.size, samples, c.dstLayout);
      ASSERT_EQ(copy(src.data(), src.step(), dst.data(), dst.step(), c.size), Status::Ok);
      ExpectSameImage(expected, dst);
    });
  });
}

TEST(Copy, CopiesEveryPixelAndNothingElse) {
  TestCopy<uint8_t>(CopyImage_U8C1, 1);
  TestCopy<uint8_t>(CopyImage_U8C4, 4);
  TestCopy<float>(CopyImage_F32C1, 1);
  TestCopy<float>(CopyImage_F32C4, 4);
}

TEST(Copy, RunsOf128KiBAndMore) {
  // Each row holds 131,077 bytes, five more than 128 KiB, so a short tail is left after the long
  // run. Only the source asks for padding.
  const TestImage<uint8_t> src({(128 << 10) + 5, 2}, 1, {.padding = 3});
  FillRandom(src);
  ForEachLevel([&] {
    const TestImage<uint8_t> dst(src.size(), 1);
    ASSERT_EQ(CopyImage_U8C1(src.data(), src.step(), dst.data(), dst.step(), src.size()), Status::Ok);
    ExpectSameImage(src, dst);
  });
}

// Rows that overlap come out as if a loop had copied element after element.
template <class T, class Copy>
void TestOverlappingCopy(Copy copy, int samples) {
  constexpr ImageSize kSize{23, 3};
  // Distances count samples, not pixels. With one sample per pixel, 22, 23 and 24 surround the row
  // length of 23; at 24 the first row already writes into the source of the second.
  for (const int distance : {-40, -1, 0, 1, 3, 4, 17, 22, 23, 24, 60}) {
    SCOPED_TRACE(distance);
    const int count = kSize.width * samples;
    // The rows lie inside a larger array, so that stray writes on either side show up too. Writes
    // start between 60 and 160; with four samples per pixel they end at 160 + 3 * 92 = 436 at
    // most, out of 676 elements.
    std::vector<T> expected(400 + 3 * count);
    // A period of 251 instead of 256 keeps the pattern out of step with blocks whose size is a
    // power of two, so a block taken from the wrong place differs.
    for (size_t i = 0; i < expected.size(); ++i) expected[i] = static_cast<T>(i % 251);
    const std::vector<T> start = expected;
    const int src = 100, dst = src + distance;
    // Reading and writing the same vector is what defines the forward order: at distance 1 each
    // value read has just been written, so element 100 spreads over the whole destination.
    for (int i = 0; i < 3 * count; ++i) expected[dst + i] = expected[src + i];
    ForEachLevel([&] {
      std::vector<T> actual = start;
      // The step equals the row length, so the three rows form one run without gaps, just as the
      // single loop above treats them.
      const int32_t step = count * sizeof(T);
      ASSERT_EQ(copy(&actual[src], step, &actual[dst], step, kSize), Status::Ok);
      ASSERT_EQ(actual, expected);
    });
  }
}

TEST(Copy, OverlappingRowsAreCopiedForwards) {
  TestOverlappingCopy<uint8_t>(CopyImage_U8C1, 1);
  TestOverlappingCopy<uint8_t>(CopyImage_U8C4, 4);
  TestOverlappingCopy<float>(CopyImage_F32C1, 1);
  TestOverlappingCopy<float>(CopyImage_F32C4, 4);
}

// Checks row copies that carry three samples of each pixel and leave the destination's fourth as
// it was. Widths 1 to 39 meet every remainder of blocks of 4, 8, 16 or 32 pixels.
template <class T, class Copy>
void TestCopyKeepingFourth(Copy copy) {
  for (int width = 1; width < 40; ++width) {
    // The memory of both rows ends with the third sample of the last pixel.
    const TestImage<T> src({width, 1}, 4, {.missingSamples = 1}), old({width, 1}, 4, {.missingSamples = 1});
    FillRandom(src, 1);
    FillRandom(old, 2);
    const TestImage<T> expected(old);
    expected.fill([&](int x, int y, int s) { return s == 3 ? old.get(x, y, s) : src.get(x, y, s); });
    ForEachLevel([&] {
      const TestImage<T> dst(old);
      // The length counts the fourth samples as well, although both rows stop one sample short of
      // it. The kernel must therefore end its last access at the third sample.
      copy(src.data(), dst.data(), 4 * width);
      ExpectSameImage(expected, dst);
    });
  }
}

TEST(Copy, KeepsTheFourthSample) {
  TestCopyKeepingFourth<uint8_t>(CopyRow_U8C4x);
  TestCopyKeepingFourth<uint16_t>(CopyRow_U16C4x);
  TestCopyKeepingFourth<float>(CopyRow_F32C4x);
}

// --- fills

template <class T, class Value, class Fill>
void TestFill(Fill fill, int samples, Value value, const T* pixel) {
  ForEachImageCase([&](const ImageCase& c) {
    const TestImage<T> expected(c.size, samples, c.layout);
    // The colour arrives twice: value has the form that the function takes, a sample or a pointer
    // to a pixel, while pixel is always an array that can be indexed by sample.
    expected.fill([&](int, int, int s) { return pixel[s]; });
    ForEachLevel([&] {
      const TestImage<T> dst(c.size, samples, c.layout);
      ASSERT_EQ(fill(value, dst.data(), dst.step(), c.size), Status::Ok);
      ExpectSameImage(expected, dst);
    });
  });
}

TEST(Fill, FillsEveryPixelAndNothingElse) {
  const uint8_t bytes[] = {1, 2, 3, 4};
  const float floats[] = {std::bit_cast<float>(0x7FA12345), -0.0f, 3, 4};  // a signalling NaN keeps its bits
  TestFill(FillImage_U8C1, 1, bytes[0], bytes);
  TestFill(FillImage_U8C4, 4, bytes, bytes);
  TestFill(FillImage_F32C4, 4, floats, floats);
  // The one-sample fill takes its float by value. It is given -0.0f, which equals 0.0f as a number
  // and differs from it only in the sign bit.
  TestFill(FillImage_F32C1, 1, floats[1], floats + 1);
}

TEST(Fill, LongRunsKeepTheirPhase) {
  const uint8_t pixel[] = {1, 2, 3, 4};
  // These are 400,004 bytes. If some block of the run began at an offset that is no multiple of
  // four, its samples would come out rotated, for example as 2, 3, 4, 1.
  const TestImage<uint8_t> expected({100'001, 1}, 4);
  expected.fill([&](int, int, int s) { return pixel[s]; });
  ForEachLevel([&] {
    const TestImage<uint8_t> dst(expected.size(), 4);
    FillImage_U8C4(pixel, dst.data(), dst.step(), dst.size());
    ExpectSameImage(expected, dst);
  });
}

template <class T, class Fill>
void TestFillChannel(Fill fill) {
  ForEachImageCase([&](const ImageCase& c) {
    const TestImage<T> old(c.size, 4, c.layout);
    FillRandom(old);
    for (int channel = 0; channel < 4; ++channel) {
      const TestImage<T> expected(old);
      expected.fill([&](int x, int y, int s) { return s == channel ? T{77} : old.get(x, y, s); });
      ForEachLevel([&] {
        const TestImage<T> dst(old);
        // The function has no channel argument. The caller picks the channel by moving the pointer
        // to that sample of the first pixel, while step and size stay those of the whole image.
        ASSERT_EQ(fill(T{77}, dst.data() + channel, dst.step(), c.size), Status::Ok);
        ExpectSameImage(expected, dst);
      });
    }
  });
}

TEST(Fill, FillsOneChannel) {
  TestFillChannel<uint8_t>(FillChannel_U8C4);
  TestFillChannel<float>(FillChannel_F32C4);
  const TestImage<uint8_t> image({19, 1}, 4);
  // The call writes sample 0 of each pixel, and the check is about its neighbour, sample 1.
  ExpectSampleUntouched(image, 1, [&] { FillChannel_U8C4(7, image.data(), image.step(), image.size()); });
}

// Tests the three row kernels for one pixel size in bytes. A pixel is modelled as kPixelBytes
// samples of one byte, so the same code serves sizes such as 3, 6 and 12 that match no integer
// type.
template <int kPixelBytes>
void TestRowFills() {
  constexpr auto fill = VORLINDE_DISPATCHED(FillRow<kPixelBytes>);
  constexpr auto setMasked = VORLINDE_DISPATCHED(SetRowMasked<kPixelBytes>);
  constexpr auto copyMasked = VORLINDE_DISPATCHED(CopyRowMasked<kPixelBytes>);
  for (const int width : {1, 7, 8, 33, 70, 40'001}) {
    SCOPED_TRACE(testing::Message() << width << " pixels of " << kPixelBytes << " bytes");
    const ImageSize size{width, 1};
    const TestImage<uint8_t> src(size, kPixelBytes), old(size, kPixelBytes), mask(size, 1);
    FillRandom(src, 1);
    FillRandom(old, 2);
    // Groups of eight that are taken whole, left out whole, and mixed.
    mask.fill([](int x, int, int) { return x / 8 % 3 == 0 ? 1 : x / 8 % 3 == 1 ? 0 : x % 2 * 0x80; });
    const TestImage<uint8_t> filled(old), set(old), copied(old);
    // FillRow and SetRowMasked read a single pixel from src, hence the fixed position 0, 0.
    // CopyRowMasked reads the pixel at the same place as the one it writes.
    filled.fill([&](int, int, int s) { return src.get(0, 0, s); });
    // Any nonzero mask byte selects its pixel. The mask uses both 1 and 0x80, so a kernel that
    // tests only the lowest or only the highest bit fails. At width 33 the lone last pixel is left
    // out (32 / 8 % 3 is 1); at width 70 the last six fall into a mixed group.
    set.fill([&](int x, int, int s) { return mask.get(x, 0) ? src.get(0, 0, s) : old.get(x, 0, s); });
    copied.fill([&](int x, int, int s) { return mask.get(x, 0) ? src.get(x, 0, s) : old.get(x, 0, s); });
    ForEachLevel([&] {
      const TestImage<uint8_t> a(old), b(old), c(old);
      fill(src.data(), a.data(), width);
      ExpectSameImage(filled, a);
      setMasked(src.data(), b.data(), width, mask.data());
      ExpectSameImage(set, b);
      copyMasked(src.data(), c.data(), width, mask.data());
      ExpectSameImage(copied, c);
    });
  }
}

TEST(Fill, RowKernelsOfEveryPixelSize) {
  TestRowFills<1>();
  TestRowFills<2>();
  TestRowFills<3>();
  TestRowFills<4>();
  TestRowFills<6>();
  TestRowFills<8>();
  TestRowFills<12>();
  TestRowFills<16>();
}

// --- channels

template <class T, class Copy>
void TestChannelCopy(Copy copy, int srcSamples, int dstSamples) {
  ForEachImageCase([&](const ImageCase& c) {
    // The width decides which channels are used, so the image cases vary them without another
    // loop: width 6 reads sample 2 and writes sample 1. An image with one sample per pixel has
    // only index 0.
    const int from = srcSamples == 4 ? c.size.width % 4 : 0, to = dstSamples == 4 ? (c.size.width / 4) % 4 : 0;
    const TestImage<T> src(c.size, srcSamples, c.layout), old(c.size, dstSamples, c.dstLayout);
    FillRandom(src, 1);
    FillRandom(old, 2);
    const TestImage<T> expected(old);
    expected.fill([&](int x, int y, int s) { return s == to ? src.get(x, y, from) : old.get(x, y, s); });
    ForEachLevel([&] {
      const TestImage<T> dst(old);
      ASSERT_EQ(copy(src.data() + from, src.step(), dst.data() + to, dst.step(), c.size), Status::Ok);
      ExpectSameImage(expected, dst);
    });
  });
}

TEST(Channels, CopyOneSampleOfEachPixel) {
  TestChannelCopy<uint8_t>(ExtractChannel_U8C4, 4, 1);
  TestChannelCopy<uint8_t>(InsertChannel_U8C4, 1, 4);
  TestChannelCopy<uint8_t>(CopyChannel_U8C4, 4, 4);
  TestChannelCopy<float>(ExtractChannel_F32C4, 4, 1);
  TestChannelCopy<float>(InsertChannel_F32C4, 1, 4);
  TestChannelCopy<float>(CopyChannel_F32C4, 4, 4);
  const TestImage<uint8_t> src({19, 1}, 4), dst(src);
  // The first call writes sample 0 and the second sample 2, so sample 1 lies between two written
  // neighbours and must still be left alone.
  ExpectSampleUntouched(dst, 1, [&] {
    InsertChannel_U8C4(src.data(), src.step(), dst.data(), dst.step(), dst.size());
    CopyChannel_U8C4(src.data(), src.step(), dst.data() + 2, dst.step(), dst.size());
  });
}

TEST(Channels, ReorderByEveryOrder) {
  const TestImage<uint8_t> old({37, 2}, 4, {.padding = 3});
  FillRandom(old);
  // Four indices of two bits each make 256 orders, including those that repeat a sample. Code 27
  // gives 3, 2, 1, 0, which reverses the pixel; code 0 copies sample 0 to all four places.
  for (int code = 0; code < 256; ++code) {
    const int32_t order[] = {code & 3, code >> 2 & 3, code >> 4 & 3, code >> 6};
    SCOPED_TRACE(testing::PrintToString(order));
    const TestImage<uint8_t> expected(old);
    // order[s] names the source of destination sample s, not the place that sample s goes to. The
    // two readings differ for orders such as 1, 2, 3, 0.
    expected.fill([&](int x, int y, int s) { return old.get(x, y, order[s]); });
    ForEachLevel([&] {
      const TestImage<uint8_t> image(old), dst(old.size(), 4, {.upwards = true});
      // In place, a pixel must be read completely before it is written: with order 1, 0, 2, 3 an
      // early write to sample 0 would destroy the value that sample 1 needs.
      ASSERT_EQ(ReorderChannels_U8C4InPlace(image.data(), image.step(), image.size(), order), Status::Ok);
      ExpectSameImage(expected, image);
      ReorderChannelsKernel_U8C4(old.data(), old.step(), dst.data(), dst.step(), old.size(), order);
      ExpectSameImage(expected, dst);
    });
  }
}

// --- mirror

template <class T, class Copy, class InPlace>
void TestMirror(Copy mirror, InPlace mirrorInPlace) {
  ForEachImageCase([&](const ImageCase& c) {
    // The in-place function refuses a single row or column along its axis with BadSize, as the
    // checks at the end expect, so such sizes are left out for all axes here.
    if (c.size.width < 2 || c.size.height < 2) return;
    const TestImage<T> src(c.size, 4, c.layout), expected(c.size, 4);
    FillRandom(src);
    for (const MirrorAxis axis : {MirrorAxis::TopBottom, MirrorAxis::LeftRight, MirrorAxis::Both}) {
      // TopBottom changes the order of the rows and LeftRight that of the columns. With Both and
      // an odd height, the middle row keeps its place but is still reversed: in 5 x 3 pixels, (0,
      // 1) comes from (4, 1).
      const bool rows = axis != MirrorAxis::LeftRight, columns = axis != MirrorAxis::TopBottom;
      expected.fill([&](int x, int y, int s) {
        return src.get(columns ? c.size.width - 1 - x : x, rows ? c.size.height - 1 - y : y, s);
      });
      ForEachLevel([&] {
        // The image is taken from src again at each level, because mirroring twice restores the
        // original and a reused image would fail at every second level.
        const TestImage<T> dst(c.size, 4, c.dstLayout), image(src);
        ASSERT_EQ(mirror(src.data(), src.step(), dst.data(), dst.step(), c.size, axis), Status::Ok);
        ExpectSameImage(expected, dst);
        ASSERT_EQ(mirrorInPlace(image.data(), image.step(), c.size, axis), Status::Ok);
        ExpectSameImage(expected, image);
      });
    }
  });
}

TEST(Mirror, ExchangesWholePixels) {
  TestMirror<uint8_t>(Mirror_U8C4, Mirror_U8C4InPlace);
  TestMirror<float>(Mirror_F32C4, Mirror_F32C4InPlace);
}

TEST(Mirror, RowKernelsOfEightBytePixels) {
  constexpr auto reverse = VORLINDE_DISPATCHED(ReverseCopy<8>);
  constexpr auto swap = VORLINDE_DISPATCHED(SwapReverse<8>);
  for (const int width : {1, 2, 3, 8, 9}) {
    const TestImage<uint64_t> src({width, 1}, 1), expected({width, 1}, 1);
    FillRandom(src);
    expected.fill([&](int x, int, int) { return src.get(width - 1 - x, 0); });
    ForEachLevel([&] {
      const TestImage<uint64_t> dst({width, 1}, 1), image(src);
      // The destination pointer is the end of the row, one past its last pixel, because the kernel
      // writes backwards from there while it reads forwards.
      reverse(src.data(), dst.data() + width, width);
      ExpectSameImage(expected, dst);
      // The last argument counts pairs, not pixels. Width 9 makes four exchanges and leaves pixel
      // 4 in place; width 1 asks for none at all.
      swap(image.data(), image.data() + width, width / 2);
      ExpectSameImage(expected, image);
    });
  }
}

// --- borders

constexpr Border kBorders[] = {{0, 0, 0, 0}, {0, 2, 3, 0}, {9, 0, 0, 1}, {1, 1, 1, 1}, {20, 3, 17, 2}};

// place(src, dst, placement...) against the definition; a null `constant` stands for the nearest pixel of the image.
template <class T, class Place>
void TestBorder(Place place, int samples, const T* constant) {
  for (const Border& border : kBorders) {
    for (const int width : {1, 2, 15, 40}) {
      SCOPED_TRACE(testing::Message() << "width " << width << ", left " << border.left);
      const ImageSize size{width, 3}, outer{width + border.left + border.right, 3 + border.top + border.bottom};
      const TestImage<T> src(size, samples, {.padding = 2}), expected(outer, samples);
      FillRandom(src);
      expected.fill([&](int x, int y, int s) {
        // u and v are coordinates in the source image, outside its range within the border. With
        // left 20, right 17 and width 2, x = 0 gives u = -20 and takes column 0, x = 21 is column
        // 1 itself, and x = 38 gives u = 18 and takes column 1.
        const int u = x - border.left, v = y - border.top;
        const int nearestX = std::clamp(u, 0, size.width - 1), nearestY = std::clamp(v, 0, size.height - 1);
        // A pixel belongs to the border if clamping changed either coordinate. The corners
        // therefore get the constant, or else the corner pixel of the image.
        return constant && (u != nearestX || v != nearestY) ? constant[s] : src.get(nearestX, nearestY, s);
      });
      ForEachLevel([&] {
        const TestImage<T> dst(outer, samples, {.padding = 7});
        ASSERT_EQ(place(src, dst, border), Status::Ok);
        ExpectSameImage(expected, dst);
      });
    }
  }
}

// Tests both forms of the replicated border against the same definition: first the one that copies
// the image, then the one that finds the image already inside the destination.
template <class T, class Copy, class InPlace>
void TestReplicateBorder(Copy copy, InPlace inPlace, int samples) {
  TestBorder<T>(
      [&](const TestImage<T>& src, const TestImage<T>& dst, const Border& border) {
        return copy(src.data(), src.step(), src.size(), dst.data(), dst.step(), dst.size(), border.top, border.left);
      },
      samples, nullptr);
  TestBorder<T>(
      [&](const TestImage<T>& src, const TestImage<T>& dst, const Border& border) {
        // The in-place form receives the address of the inner image, not of the outer corner. It
        // has to reach back by border.top rows and border.left pixels to write the upper and left
        // parts.
        T* image = dst.row(border.top) + border.left * samples;
        // Rows are copied one at a time because source and destination ask for different padding.
        for (int y = 0; y < src.size().height; ++y) {
          std::memcpy(dst.row(border.top + y) + border.left * samples, src.row(y),
                      src.size().width * samples * sizeof(T));
        }
        return inPlace(image, dst.step(), src.size(), dst.size(), border.top, border.left);
      },
      samples, nullptr);
}

TEST(Border, RepeatsTheNearestPixel) {
  TestReplicateBorder<uint8_t>(CopyReplicateBorder_U8C1, ReplicateBorder_U8C1InPlace, 1);
  TestReplicateBorder<uint8_t>(CopyReplicateBorder_U8C4, ReplicateBorder_U8C4InPlace, 4);
  TestReplicateBorder<float>(CopyReplicateBorder_F32C1, ReplicateBorder_F32C1InPlace, 1);
  TestReplicateBorder<float>(CopyReplicateBorder_F32C4, ReplicateBorder_F32C4InPlace, 4);
}

TEST(Border, InPlaceLeavesTheImageItselfAlone) {
  // Inner and outer size are equal below, so there is no border to write. Even storing an
  // unchanged value into this constant array would be undefined, and faults where the array sits
  // in a read-only page.
  static const uint8_t readOnly[] = {1, 2, 3, 4};
  ForEachLevel([] {
    EXPECT_EQ(ReplicateBorder_U8C1InPlace(const_cast<uint8_t*>(readOnly), 2, {2, 2}, {2, 2}, 0, 0), Status::Ok);
  });
}

TEST(Border, SurroundsWithAConstant) {
  const uint8_t value[] = {9, 8, 7, 6};
  // Adapts a function with a constant to the place(src, dst, border) form. The inner lambda must
  // capture by value, since copy and constant are parameters that end when the outer one returns.
  // The constant is a byte for one sample per pixel and a pointer otherwise.
  const auto with = [](auto copy, auto constant) {
    return [=](const TestImage<uint8_t>& src, const TestImage<uint8_t>& dst, const Border& border) {
      return copy(src.data(), src.step(), src.size(), dst.data(), dst.step(), dst.size(), border.top, border.left,
                  constant);
    };
  };
  TestBorder(with(CopyConstantBorder_U8C1, value[0]), 1, value);
  TestBorder(with(CopyConstantBorder_U8C3, value), 3, value);
  TestBorder(with(CopyConstantBorder_U8C4, value), 4, value);
}

// --- checks: every error is found in its order, and writes nothing

TEST(Checks, ComeInTheirOrder) {
  uint8_t a[64] = {}, b[64] = {};
  const ImageSize good{2, 2}, empty{0, 2}, negative{2, INT32_MIN}, outer{4, 4};
  const int32_t order[] = {0, 1, 2, 4}, reverse[] = {3, 2, 1, 0};
  ForEachLevel([&] {
    // Most calls below break more than one rule, and the status tells which check comes first.
    // Here both a null destination and an empty size are wrong, and the pointer wins.
    EXPECT_EQ(CopyImage_U8C4(a, 8, nullptr, 8, empty), Status::NullPointer);
    EXPECT_EQ(CopyImage_U8C4(a, 8, b, 8, negative), Status::BadSize);
    EXPECT_EQ(FillImage_U8C4(nullptr, b, 8, empty), Status::NullPointer);
    EXPECT_EQ(FillImage_U8C1(1, b, 8, empty), Status::BadSize);
    EXPECT_EQ(FillChannel_U8C4(1, nullptr, 8, empty), Status::NullPointer);
    EXPECT_EQ(FillChannel_U8C4(1, b, 8, empty), Status::BadSize);
    EXPECT_EQ(ExtractChannel_U8C4(nullptr, 8, b, 8, empty), Status::NullPointer);
    EXPECT_EQ(InsertChannel_U8C4(a, 8, b, 8, empty), Status::BadSize);
    EXPECT_EQ(VecZero_U8(nullptr, 0), Status::NullPointer);
    EXPECT_EQ(VecZero_U8(b, -1), Status::BadSize);

    // The order for this function is pointers, step, size and then the indices. Index 4 in order
    // is thus reported only once everything else is valid.
    EXPECT_EQ(ReorderChannels_U8C4InPlace(b, 0, empty, nullptr), Status::NullPointer);
    EXPECT_EQ(ReorderChannels_U8C4InPlace(b, 0, empty, order), Status::BadStep);
    EXPECT_EQ(ReorderChannels_U8C4InPlace(b, 8, empty, order), Status::BadSize);
    EXPECT_EQ(ReorderChannels_U8C4InPlace(b, 8, good, order), Status::BadChannelIndex);
    // This call succeeds and does write, but reordering zeros gives zeros, so the final check of b
    // still holds.
    EXPECT_EQ(ReorderChannels_U8C4InPlace(b, 8, {1, 1}, reverse), Status::Ok);

    constexpr auto kBadAxis = static_cast<MirrorAxis>(3);
    EXPECT_EQ(Mirror_U8C4(a, 8, nullptr, 8, good, kBadAxis), Status::NullPointer);
    EXPECT_EQ(Mirror_U8C4(a, 8, b, 8, empty, kBadAxis), Status::BadSize);
    EXPECT_EQ(Mirror_U8C4(a, 8, b, 8, good, kBadAxis), Status::BadAxis);
    EXPECT_EQ(Mirror_U8C4InPlace(nullptr, 8, empty, kBadAxis), Status::NullPointer);
    // In place, an axis needs at least two rows or two columns to exchange, and Both needs both.
    EXPECT_EQ(Mirror_U8C4InPlace(b, 8, {2, 1}, MirrorAxis::TopBottom), Status::BadSize);
    EXPECT_EQ(Mirror_U8C4InPlace(b, 8, {1, 2}, MirrorAxis::LeftRight), Status::BadSize);
    EXPECT_EQ(Mirror_U8C4InPlace(b, 8, {2, 1}, MirrorAxis::Both), Status::BadSize);

    EXPECT_EQ(CopyReplicateBorder_U8C1(nullptr, 0, good, b, 8, outer, 1, 1), Status::NullPointer);
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 0, good, b, 8, empty, 1, 1), Status::BadStep);
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 8, good, b, 0, empty, 1, 1), Status::BadStep);
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 8, empty, b, 8, outer, 1, 1), Status::BadSize);
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 8, good, b, 8, outer, 1, -1), Status::BadSize);
    // The placed image must fit: left 3 plus width 2 makes 5, more than the outer width of 4.
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 8, good, b, 8, outer, 1, 3), Status::BadSize);
    // INT32_MAX + 2 would wrap to a negative number in 32 bits and seem to fit, so the comparison
    // has to avoid that sum.
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 8, good, b, 8, outer, INT32_MAX, 0), Status::BadSize);
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 8, good, b, 8, outer, 0, INT32_MAX), Status::BadSize);
    EXPECT_EQ(CopyReplicateBorder_U8C4(a, 8, good, b, 8, outer, 0, 1 << 30), Status::BadSize);  // 0 bytes in 32 bits
    EXPECT_EQ(ReplicateBorder_U8C1InPlace(nullptr, 0, empty, outer, 1, 1), Status::NullPointer);
    EXPECT_EQ(ReplicateBorder_U8C1InPlace(b, 0, empty, outer, 1, 1), Status::BadStep);
    EXPECT_EQ(ReplicateBorder_U8C1InPlace(b, 8, good, outer, -1, 1), Status::BadSize);
    EXPECT_EQ(CopyConstantBorder_U8C1(a, 0, empty, nullptr, 8, outer, 1, 1, 7), Status::NullPointer);
    EXPECT_EQ(CopyConstantBorder_U8C1(a, 0, empty, b, 8, outer, 1, 1, 7), Status::BadStep);
    EXPECT_EQ(CopyConstantBorder_U8C1(a, 8, empty, b, -8, outer, 1, 1, 7), Status::BadStep);
    // The pointer to the constant is checked after the sizes, unlike the image pointers: top 3
    // plus height 2 exceeds 4, and BadSize wins over the null constant. The next call has a valid
    // placement and reports the null.
    EXPECT_EQ(CopyConstantBorder_U8C4(a, 8, good, b, 8, outer, 3, 1, nullptr), Status::BadSize);
    EXPECT_EQ(CopyConstantBorder_U8C4(a, 8, good, b, 8, outer, 1, 1, nullptr), Status::NullPointer);
  });
  // b started as zeros, while the fills above would have written 1 and the borders 7, so a write
  // before a failed check would show here.
  for (const uint8_t byte : b) EXPECT_EQ(byte, 0);
}

}  // namespace
}  // namespace vorlinde::test
