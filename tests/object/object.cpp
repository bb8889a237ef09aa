// The object through its interface, as a host uses it. Images have the layouts of ForEachImageCase, so every operation
// meets padded rows, both signs of the step, and unreadable pages around its images.
#include <gtest/gtest.h>

#include <bit>
#include <cmath>
#include <functional>

#include "tests/support/host.h"

namespace vorlinde {
namespace {

using enum PixelFormat;
using test::Describe;
using test::ExpectSameImage;
using test::FillRandom;
using test::ForEachImageCase;
using test::ImageCase;
using test::LoadObject;
using test::Object;
using test::TestImage;

// --- The interface

TEST(Interface, CountsReferencesAndFindsItsRevisions) {
  IVorlinder4* object = LoadObject();
  ASSERT_NE(object, nullptr);
  // The object arrives with one reference, which the test gives back at its end; every count below
  // builds on that.
  EXPECT_EQ(object->AddRef(), 2u);
  EXPECT_EQ(object->Release(), 1u);
  for (const InterfaceId& id : {IUnknown::kId, IVorlinder::kId, IVorlinder2::kId, IVorlinder3::kId, IVorlinder4::kId}) {
    void* found = nullptr;
    EXPECT_EQ(object->QueryInterface(&id, &found), kSuccess);
    // Each revision is the same pointer, so a host may mix them. A successful query adds a
    // reference, which is why the next Release answers 1 and not 0.
    EXPECT_EQ(found, object);
    EXPECT_EQ(object->Release(), 1u);
  }
  InterfaceId unknown = IVorlinder::kId;
  // One flipped bit in the last byte makes an id that differs as little as possible, so a
  // comparison that stops early would accept it.
  unknown.data4[7] ^= 1;
  // The pointer starts out as the object, so that the null check below shows that refused queries
  // clear it.
  void* found = object;
  EXPECT_EQ(static_cast<uint32_t>(object->QueryInterface(&unknown, &found)), 0x80004002);
  EXPECT_EQ(static_cast<uint32_t>(object->QueryInterface(nullptr, &found)), 0x80004002);
  EXPECT_EQ(found, nullptr);
  EXPECT_EQ(static_cast<uint32_t>(object->QueryInterface(&IUnknown::kId, nullptr)), 0x80004005);
  EXPECT_EQ(object->Release(), 0u);
}

// The number of a virtual function's entry in the table of its object, from 1.
template <class Interface, class Function>
int Entry(Function Interface::*function) {
  // In the Itanium C++ ABI the first word of a pointer to a virtual member function holds the byte
  // offset of its table entry, on many platforms plus 1. The division drops that 1: with 8-byte
  // pointers the third entry gives 17 / 8 = 2, and 2 + 1 = 3.
  uintptr_t offset;
  std::memcpy(&offset, &function, sizeof offset);
  return static_cast<int>(offset / sizeof(void*)) + 1;
}

TEST(Interface, HasItsTableInTheOrderThatHostsKnow) {
  using I = IVorlinder4;
  const int entries[] = {
      Entry(&I::QueryInterface),  Entry(&I::AddRef),
      Entry(&I::Release),         Entry(&I::Copy),
      Entry(&I::Resize),          Entry(&I::ConvertChannelOrder),
      Entry(&I::Yuy2ToBgra),      Entry(&I::BgraToYuy2),
      Entry(&I::FillChannel),     Entry(&I::ComposeOver),
      Entry(&I::ReorderChannels), Entry(&I::Premultiply),
      Entry(&I::YCbCrToRgb),      Entry(&I::RgbToYCbCr),
      Entry(&I::FlipVertical),    Entry(&I::CopyFlipVertical),
      Entry(&I::CopyChannel),     Entry(&I::Invert),
      Entry(&I::Square),          Entry(&I::SquareRoot),
      Entry(&I::ClampBelow),      Entry(&I::ConvertU8F32),
      Entry(&I::ConvertU16F32),   Entry(&I::UnpremultiplyTo),
      Entry(&I::Unpremultiply),   Entry(&I::ConvertFormat),
      Entry(&I::Yuy2AlphaToBgra), Entry(&I::BgraToYuy2Alpha),
  };
  // Hosts call by position, so a method put in the middle would shift all that follow it. The
  // bound is the length of the list and has to grow with it.
  for (int i = 0; i < 28; ++i) EXPECT_EQ(entries[i], i + 1);
}

// A host that knows nothing but the table.
TEST(Interface, ServesAHostWithADeclarationOfItsOwn) {
  // The fields repeat the binary layout that a compiled host has built in. Reordering or resizing
  // a field of the library's descriptor makes the calls below read wrong values.
  struct Image {
    void* data;
    int32_t width, height, step, bytesPerPixel;
    char reserved[8];
    int32_t format;
    char orientation, premultiplied;
  };
  uint8_t pixels[] = {1, 2, 3, 4, 5, 6, 7, 8};
  Image image{pixels, 2, 1, 8, 4, {}, 0, 0, 0};
  IVorlinder4* object = LoadObject();
  // The first word of the object is the address of its table, whose entries count from 0 here: 10
  // is ReorderChannels, 17 is Invert and 2 is Release, one less than their numbers in the test
  // above.
  void** table = *reinterpret_cast<void***>(object);
  // Each entry names the old sample that moves to its place: 1, 2, 3, 4 becomes 4, 4, 2, 1.
  // Inverting sample 0 then turns the first 4 into 255 - 4 = 251.
  const int32_t order[4] = {3, 3, 1, 0};
  EXPECT_TRUE(reinterpret_cast<bool (*)(void*, Image*, const int32_t*)>(table[10])(object, &image, order));
  EXPECT_TRUE(reinterpret_cast<bool (*)(void*, Image*, int32_t)>(table[17])(object, &image, 0));
  EXPECT_EQ(std::vector(pixels, pixels + 8), (std::vector<uint8_t>{251, 4, 2, 1, 247, 8, 6, 5}));
  EXPECT_EQ(reinterpret_cast<uint32_t (*)(void*)>(table[2])(object), 0u);
}

// --- Operations that move samples or change them one by one

// Runs an operation on a random image in place; sample s of pixel (x, y) has to become value(old image, x, y, s).
template <class T, class Operation, class Value>
void TestInPlace(PixelFormat format, int samples, Operation operation, Value value) {
  ForEachImageCase([&](const ImageCase& c) {
    const TestImage<T> image(c.size, samples, c.layout);
    FillRandom(image);
    // The old samples are kept because the operation overwrites its own input, and a rule such as
    // the flip needs a row other than the one it is asked for. The expected image has the default
    // layout, so the comparison goes by pixels and not by memory.
    const TestImage<T> old(image), expected(c.size, samples);
    expected.fill([&](int x, int y, int s) { return value(old, x, y, s); });
    ASSERT_TRUE(operation(Describe(image, format)));
    ExpectSameImage(expected, image);
  });
}

// The same for an operation that writes to another image, which may keep some of its samples.
template <class T, class Operation, class Value>
void TestTo(PixelFormat format, int srcSamples, int dstSamples, Operation operation, Value value) {
  ForEachImageCase([&](const ImageCase& c) {
    const TestImage<T> src(c.size, srcSamples, c.layout);
    const TestImage<T> dst(c.size, dstSamples, test::DstLayout(c));
    FillRandom(src);
    // The destination gets random samples as well, so that a sample which the operation has to
    // keep has a known value and any stray write to it shows.
    FillRandom(dst, 2);
    const TestImage<T> old(dst), expected(c.size, dstSamples);
    // The rule sees the source and the old destination, since an operation such as CopyChannel
    // takes one sample from the first and leaves the others of the second.
    expected.fill([&](int x, int y, int s) { return value(src, old, x, y, s); });
    ASSERT_TRUE(operation(Describe(src, format), Describe(dst, format)));
    ExpectSameImage(expected, dst);
  });
}

using Image = ImageDescriptor;

TEST(Moves, CopyAndFlip) {
  // The first argument only carries the sample type into the lambda; its value is not used.
  const auto test = [](auto sample, PixelFormat format, int samples) {
    using T = decltype(sample);
    TestTo<T>(
        format, samples, samples, [](const Image& src, const Image& dst) { return Object().Copy(&src, &dst); },
        [](const auto& src, const auto&, int x, int y, int s) { return src.get(x, y, s); });
    TestTo<T>(
        format, samples, samples,
        [](const Image& src, const Image& dst) { return Object().CopyFlipVertical(&src, &dst); },
        [](const auto& src, const auto&, int x, int y, int s) { return src.get(x, src.size().height - 1 - y, s); });
    TestInPlace<T>(
        format, samples, [](const Image& image) { return Object().FlipVertical(&image); },
        [](const auto& old, int x, int y, int s) { return old.get(x, old.size().height - 1 - y, s); });
  };
  // The four calls cover pixels of 1, 4, 4 and 16 bytes.
  test(uint8_t{}, GrayU8, 1);
  test(uint8_t{}, ArgbU8, 4);
  test(float{}, GrayF32, 1);
  test(float{}, BgraF32, 4);
}

TEST(Moves, TouchTheCommonSizeInMemoryOrder) {
  // The common size is 3 x 2: the narrower width is the source's and the lower height is the
  // destination's. The source is stored upwards, so its row 3 lies lowest in memory.
  const TestImage<uint8_t> src({3, 4}, 1, {.upwards = true}), dst({5, 2}, 1), expected({5, 2}, 1);
  FillRandom(src);
  const Image from = Describe(src, GrayU8), to = Describe(dst, GrayU8);
  const auto expect = [&](int firstRow, int nextRow) {
    // Columns 3 and 4 lie outside the common size and have to keep the 0 they were cleared to.
    expected.fill([&](int x, int y, int) { return x < 3 ? src.get(x, y == 0 ? firstRow : nextRow) : 0; });
    ExpectSameImage(expected, dst);
    dst.fill([](int, int, int) { return 0; });
  };
  dst.fill([](int, int, int) { return 0; });
  EXPECT_TRUE(Object().Copy(&from, &to));
  // The copy starts at the lowest rows in memory, so row 3 of the source lands in row 0 and row 2
  // in row 1. The row numbers of the source would have given 0 and 1.
  expect(3, 2);
  EXPECT_TRUE(Object().CopyFlipVertical(&from, &to));
  // The flip reverses only the two rows that the plain copy takes, not all four of the source: 3,
  // 2 becomes 2, 3.
  expect(2, 3);
}

TEST(Channels, FillInvertCopyAndReorder) {
  const auto test = [](auto sample, PixelFormat gray, PixelFormat four, auto filled, auto inverted) {
    using T = decltype(sample);
    for (int channel = 0; channel < 4; ++channel) {
      SCOPED_TRACE(testing::Message() << sizeof(T) << "-byte samples, channel " << channel);
      // It wraps from 3 to 0 and never equals channel, so swapping the source and destination
      // channels in an implementation cannot go unnoticed.
      const int other = (channel + 1) % 4;
      TestInPlace<T>(
          four, 4, [=](const Image& image) { return Object().FillChannel(&image, channel, 126); },
          [=](const auto& old, int x, int y, int s) { return s == channel ? filled : old.get(x, y, s); });
      TestInPlace<T>(
          four, 4, [=](const Image& image) { return Object().Invert(&image, channel); },
          [=](const auto& old, int x, int y, int s) {
            return s == channel ? inverted(old.get(x, y, s)) : old.get(x, y, s);
          });
      const auto copy = [=](const Image& src, const Image& dst) {
        return Object().CopyChannel(&src, &dst, channel, other);
      };
      TestTo<T>(four, 4, 4, copy, [=](const auto& src, const auto& old, int x, int y, int s) {
        return s == other ? src.get(x, y, channel) : old.get(x, y, s);
      });
      // An image with one sample per pixel has no channel to choose: here the destination channel
      // is ignored, and in the next case the source channel is.
      TestTo<T>(four, 4, 1, copy,
                [=](const auto& src, const auto&, int x, int y, int) { return src.get(x, y, channel); });
      TestTo<T>(gray, 1, 4, copy, [=](const auto& src, const auto& old, int x, int y, int s) {
        return s == other ? src.get(x, y) : old.get(x, y, s);
      });
      // One sample is used twice, so at least one is lost. For channel 0 the order is 1, 3, 0, 0:
      // sample 0 is overwritten first but still needed for the last two, so a pixel has to be read
      // whole before any of it is written.
      const int32_t order[4] = {other, 3, channel, channel};
      TestInPlace<T>(
          four, 4, [=](const Image& image) { return Object().ReorderChannels(&image, order); },
          [=](const auto& old, int x, int y, int s) { return old.get(x, y, order[s]); });
    }
    // Channel 9 would be refused for four samples, but a grey image has only one, and the argument
    // is not looked at.
    TestInPlace<T>(
        gray, 1, [](const Image& image) { return Object().Invert(&image, 9); },
        [=](const auto& old, int x, int y, int s) { return inverted(old.get(x, y, s)); });
  };
  test(uint8_t{}, GrayU8, ArgbU8, uint8_t{126}, [](uint8_t v) { return static_cast<uint8_t>(255 - v); });
  // The bits are the float nearest to 1/255, so byte value 126 becomes about 0.494. The expected
  // value is a product with exactly this float, because dividing by 255 could round differently in
  // the last bit.
  test(float{}, GrayF32, BgraF32, 126 * std::bit_cast<float>(0x3B808081), [](float v) { return 1 - v; });
}

TEST(Arithmetic, WorksOnAllSamples) {
  // There is one bound for each sample in memory order, all different, so a bound applied to the
  // wrong sample shows.
  const float low[4] = {0.1f, 0.5f, 0, 0.9f};
  TestInPlace<float>(
      ArgbF32, 4, [](const Image& image) { return Object().Square(&image); },
      [](const auto& old, int x, int y, int s) { return old.get(x, y, s) * old.get(x, y, s); });
  TestInPlace<float>(
      BgraF32, 4, [](const Image& image) { return Object().SquareRoot(&image); },
      [](const auto& old, int x, int y, int s) { return std::sqrt(old.get(x, y, s)); });
  TestInPlace<float>(
      BgraF32, 4, [&](const Image& image) { return Object().ClampBelow(&image, low); },
      [&](const auto& old, int x, int y, int s) { return std::max(old.get(x, y, s), low[s]); });

  // A negative sample makes the answer false, yet the whole image is written: -4 becomes NaN and 9
  // becomes 3. Unlike the refusals below, this false does not mean that the pixels are untouched.
  const TestImage<float> image({2, 1}, 4);
  image.fill([](int x, int, int) { return x == 0 ? -4.0f : 9.0f; });
  const Image descriptor = Describe(image, BgraF32);
  EXPECT_FALSE(Object().SquareRoot(&descriptor));  // though it is done
  EXPECT_TRUE(std::isnan(image.get(0, 0, 1)));
  EXPECT_EQ(image.get(1, 0, 1), 3);
}

TEST(Resize, ScalesFromTheFirstRowWhateverTheStep) {
  // 7 is not among the consecutive values 0 to 2, but it has to succeed too and is held to the
  // same rule as 1 and 2.
  for (const int32_t interpolation : {0, 1, 2, 7}) {
    for (const bool upwards : {false, true}) {
      const TestImage<uint8_t> src({20, 10}, 4, {.upwards = upwards}), dst({10, 20}, 4);
      // Samples depend only on the row and the channel, which makes the source row readable from
      // the result. The largest is 20 * 9 + 3 = 183, so nothing overflows a byte.
      src.fill([](int, int y, int s) { return 20 * y + s; });
      // The destination is called grey although its pixels have four samples; the resize has to
      // succeed all the same and fill all four.
      const Image from = Describe(src, RgbaU8), to = Describe(dst, GrayU8);
      ASSERT_TRUE(Object().Resize(&from, &to, interpolation));
      for (int y = 0; y < 20; ++y) {
        // Only the nearest pixel is found by pixel centres; the others lay the first and last rows on each other.
        const double row = interpolation == 0 ? y / 2 : y * 9 / 19.0;
        // For y = 10 the nearest row is 5, so sample 0 is 100; the other modes give row 90 / 19,
        // about 4.74, and a sample near 94.7. The tolerance of 1 leaves room for rounding.
        for (int s = 0; s < 4; ++s) EXPECT_NEAR(dst.get(5, y, s), 20 * row + s, 1);
      }
    }
  }
}

// --- Refusals

using Change = std::function<void(Image& src, Image& dst)>;
using Call = std::function<bool(IVorlinder4& object, Image* src, Image* dst)>;
constexpr int32_t kBadOrder[4] = {0, 1, 2, 4};
constexpr float kLow[4] = {9, 9, 9, 9};

// Both images are 6 x 3 pixels of 16 bytes and of the same format.
const struct {
  const char* why;
  PixelFormat format;
  // Spoils the descriptors after they were made, and stays empty where the format or the arguments
  // are reason enough. A row takes 6 * 16 = 96 bytes, so a step of 95 or -95 is one byte short.
  Change change;
  // Must answer false. Where two operations are joined with ||, both have to refuse, since one
  // success would make the whole true.
  Call call;
} kRefusals[] = {
    {"no room for the source's pixels", BgraF32, [](Image&, Image& dst) { dst.bytesPerPixel = 4; },
     [](auto& o, Image* src, Image* dst) { return o.Copy(src, dst); }},
    {"rows too close for the source's pixels", BgraF32, [](Image&, Image& dst) { dst.step = -95; },
     [](auto& o, Image* src, Image* dst) { return o.Copy(src, dst); }},
    {"no room for a resized row", RgbaF32, [](Image&, Image& dst) { dst.step = 95; },
     [](auto& o, Image* src, Image* dst) { return o.Resize(src, dst, 1); }},
    {"not an image to resize", GrayF32, {}, [](auto& o, Image* src, Image* dst) { return o.Resize(src, dst, 1); }},
    {"nothing to resize", BgraF32, [](Image& src, Image&) { src.width = 0; },
     [](auto& o, Image* src, Image* dst) { return o.Resize(src, dst, 1); }},
    {"rows too close to flip", GrayU8, [](Image&, Image& dst) { dst.step = 95; },
     [](auto& o, Image*, Image* dst) { return o.FlipVertical(dst); }},
    {"rows too close for a flipped copy", GrayU8, [](Image&, Image& dst) { dst.step = 0; },
     [](auto& o, Image* src, Image* dst) { return o.CopyFlipVertical(src, dst); }},
    {"no such channel to fill", ArgbF32, {}, [](auto& o, Image*, Image* dst) { return o.FillChannel(dst, 4, 1); }},
    {"a pixel size that is not the format's",
     ArgbU8,
     {},
     [](auto& o, Image*, Image* dst) { return o.FillChannel(dst, 0, 1); }},
    {"no such channel to invert", ArgbF32, {}, [](auto& o, Image*, Image* dst) { return o.Invert(dst, -1); }},
    {"nothing known to invert", BgraU16, {}, [](auto& o, Image*, Image* dst) { return o.Invert(dst, 0); }},
    {"no such channel to copy",
     ArgbF32,
     {},
     [](auto& o, Image* src, Image* dst) { return o.CopyChannel(src, dst, 0, 4); }},
    {"no such sample in an order",
     ArgbF32,
     {},
     [](auto& o, Image*, Image* dst) { return o.ReorderChannels(dst, kBadOrder); }},
    {"no order for floats", ArgbF32, {}, [](auto& o, Image*, Image* dst) { return o.ReorderChannels(dst, nullptr); }},
    {"no order for bytes", ArgbU8, {}, [](auto& o, Image*, Image* dst) { return o.ReorderChannels(dst, nullptr); }},
    {"no bounds", ArgbF32, {}, [](auto& o, Image*, Image* dst) { return o.ClampBelow(dst, nullptr); }},
    {"no floats", BgraU8, {}, [](auto& o, Image*, Image* dst) { return o.ClampBelow(dst, kLow); }},
    {"steps that 4:2:2 conversions refuse", BgraU8, [](Image& src, Image&) { src.step = -96; },
     [](auto& o, Image* src, Image* dst) { return o.Yuy2ToBgra(src, dst, 1) || o.BgraToYuy2(src, dst); }},
    {"not 4:2:2", BgraU8, {}, [](auto& o, Image* src, Image* dst) { return o.Yuy2AlphaToBgra(src, nullptr, dst, 0); }},
    {"colours that are not A,R,G,B floats",
     BgraF32,
     {},
     [](auto& o, Image* src, Image* dst) { return o.RgbToYCbCr(src, dst) || o.YCbCrToRgb(src, dst); }},
    {"a pixel size of 0 in a composition", ArgbF32, [](Image& src, Image&) { src.bytesPerPixel = 0; },
     [](auto& o, Image* src, Image* dst) { return o.ComposeOver(dst, src, dst, 0); }},
    {"no alpha to compose with",
     GrayF32,
     {},
     [](auto& o, Image* src, Image* dst) { return o.ComposeOver(dst, src, src, 0); }},
    {"premultiplied already", BgraF32, [](Image&, Image& dst) { dst.premultiplied = 2; },
     [](auto& o, Image*, Image* dst) { return o.Premultiply(dst); }},
    {"no alpha to multiply with", GrayU8, {}, [](auto& o, Image*, Image* dst) { return o.Premultiply(dst); }},
};

TEST(Refusals, WriteNothing) {
  for (const auto& refusal : kRefusals) {
    SCOPED_TRACE(refusal.why);
    // The memory holds four floats per pixel whatever the format says, so 16 bytes remain the
    // pixel size even under a byte format; some refusals rest on just that mismatch.
    const TestImage<float> src({6, 3}, 4), dst({6, 3}, 4);
    FillRandom(src);
    FillRandom(dst, 2);
    const TestImage<float> old(dst);
    Image from = Describe(src, refusal.format), to = Describe(dst, refusal.format);
    if (refusal.change) refusal.change(from, to);
    // Read after the change, because one case sets the flag itself. A refused call must not mark
    // the image as premultiplied either.
    const Flag premultiplied = to.premultiplied;
    EXPECT_FALSE(refusal.call(Object(), &from, &to));
    EXPECT_EQ(to.premultiplied, premultiplied);
    ExpectSameImage(old, dst);
  }
}

TEST(Refusals, NoPixelsAreNoFaultInLoopsOfTheObject) {
  Image empty{nullptr, 0, 3, 16, 16, {}, ArgbF32, 0, 0};
  EXPECT_TRUE(Object().FlipVertical(&empty) && Object().CopyFlipVertical(&empty, &empty));
  EXPECT_FALSE(Object().Invert(&empty, 0));  // without data
  uint8_t data;
  // Any address that is not null will do: with a width of 0 there is no pixel to read behind it.
  empty.data = &data;
  EXPECT_TRUE(Object().Invert(&empty, 0));
  EXPECT_TRUE(Object().RgbToYCbCr(&empty, &empty));
  EXPECT_TRUE(Object().Premultiply(&empty));
  // Some operations refuse an empty image even with an address, where those above accept it. Both
  // answers are fixed here, so a common check for emptiness in front of all operations would break
  // one group.
  EXPECT_FALSE(Object().Copy(&empty, &empty));
  EXPECT_FALSE(Object().Square(&empty));
}

}  // namespace
}  // namespace vorlinde
