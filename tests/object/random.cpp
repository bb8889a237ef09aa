// Random descriptors for every operation: whatever a host says of its images, nothing but the pixels of a destination may
// change, and nothing at all if the answer is false. Images end or begin at unreadable pages, and may overlap.
#include <gtest/gtest.h>
#include <sys/mman.h>

#include <algorithm>
#include <array>
#include <climits>
#include <random>

#include "tests/support/host.h"

namespace vorlinde {
namespace {

using Image = ImageDescriptor;
using test::GuardedMemory;
using test::Object;

// All choices of a case come from one engine, so its seed alone brings the case back. The order of
// the draws is part of that: a draw added or moved gives every later choice of the same seed
// another value. The standard does not fix the algorithm of the distribution, so another standard
// library may make other cases from a seed.
class Random {
 public:
  explicit Random(unsigned seed) : engine_(seed) {}
  int Between(int low, int high) { return std::uniform_int_distribution<int>(low, high)(engine_); }
  bool OneIn(int n) { return Between(1, n) == 1; }
  template <class T>
  T Of(std::initializer_list<T> values) {
    // The list must not be empty. Writing a value several times makes it likelier: 0, 0, 0, 1, 4,
    // 7, 16 gives 0 in three draws of seven.
    return values.begin()[Between(0, static_cast<int>(values.size()) - 1)];
  }

 private:
  std::mt19937 engine_;
};

int PixelBytes(PixelFormat format) {
  switch (format) {
    case PixelFormat::BgraF32:
    case PixelFormat::ArgbF32:
    case PixelFormat::RgbaF32:
      return 16;
    case PixelFormat::BgraU16:
    case PixelFormat::ArgbU16:
      return 8;
    case PixelFormat::BgraU8:
    case PixelFormat::ArgbU8:
    case PixelFormat::RgbaU8:
    case PixelFormat::GrayF32:
      return 4;
    case PixelFormat::Yuy2:
    case PixelFormat::AlphaQ12:
      return 2;
    default:
      // Besides one-byte formats this takes in numbers that are no format at all, such as the -1
      // or 17 that RandomImage may draw.
      return 1;
  }
}

// An image and what its descriptor says of the memory around `data`.
struct RandomImage {
  Image image{};
  int64_t rowBytes = 0;  // of memory that the host provides
  int64_t before = 0;    // bytes from the lowest row to the first
  int64_t bytes = 0;     // of all rows

  RandomImage(Random& random, PixelFormat format, int readPixelBytes) {
    image.format = random.OneIn(8) ? static_cast<PixelFormat>(random.Between(-1, 17)) : format;
    // The size follows the format just drawn, not the one asked for, so even a strange format
    // mostly comes with a size that matches it.
    image.bytesPerPixel = random.OneIn(6) ? random.Of({-1, 0, 0, 1, 2, 3, 4, 8, 16, 17}) : PixelBytes(image.format);
    image.premultiplied = random.Of<Flag>({0, 0, 1, 7});
    image.width = random.OneIn(12) ? random.Of({INT_MIN, -1, 0, 1}) : random.Between(1, 40);
    image.height = random.OneIn(12) ? random.Of({INT_MIN, -1, 0, 1}) : random.Between(1, 9);
    // A destination without a pixel size takes the pixels of any source.
    const int pixelBytes =
        image.bytesPerPixel > 0 ? std::max({image.bytesPerPixel, PixelBytes(image.format), readPixelBytes}) : 16;
    // Memory is given for the largest pixel that the descriptor, its format or the operation may
    // suggest: 10 pixels of BgraF32 with a stated size of 4 get 160 bytes, not 40. A negative
    // width gives 0.
    rowBytes = std::max<int64_t>(0, int64_t{image.width} * pixelBytes);
    // The width is at most 40 here, since INT_MAX is only put in further down, so the row fits 32
    // bits. Added bytes such as 1 or 7 make padded rows that are not aligned.
    const auto step = static_cast<int32_t>(rowBytes) + random.Of({0, 0, 0, 1, 4, 7, 16});
    image.step = random.OneIn(2) ? step : -step;
    if (random.OneIn(12)) image.step = random.Between(-step, step);  // rows that overlap
    // With one row or none the step leads nowhere, so even its extreme values must do no harm.
    if (image.height <= 1 && random.OneIn(2)) image.step = random.Of({INT_MIN, -1, 0, INT_MAX});
    if (random.OneIn(30)) {  // one row for all
      image.step = 0;
      image.height = INT_MAX;
    }
    // An empty image may still claim a huge other side. This comes after the step was computed,
    // which therefore never sees INT_MAX.
    if (image.width <= 0 && random.OneIn(2)) image.height = INT_MAX;
    if (image.height <= 0 && random.OneIn(2)) image.width = INT_MAX;
    // An empty image leaves before and bytes at 0: it gets no memory, and ForEachRow visits
    // nothing.
    if (image.width <= 0 || image.height <= 0) return;
    // From the first row to the last. With 3 rows, a step of -100 and rows of 80 bytes it is -200:
    // the first row lies 200 bytes above the lowest, and the whole takes 280 bytes.
    const int64_t distance = int64_t{image.step} * (image.height - 1);
    before = std::max<int64_t>(0, -distance);
    bytes = std::abs(distance) + rowBytes;
  }

  // Puts the lowest row here.
  void PlaceAt(char* memory) { image.data = reinterpret_cast<uint8_t*>(memory) + before; }

  // Calls visit(address, bytes) for every row, as far as it holds pixels of the size that the descriptor tells.
  template <class Visit>
  void ForEachRow(Visit visit) const {
    if (bytes == 0 || image.data == nullptr) return;
    // Only the stated pixels may change, so padding and the extra memory behind smaller pixels
    // must stay. Without a usable pixel size the whole row is allowed.
    const int64_t pixels = image.bytesPerPixel > 0 ? int64_t{image.width} * image.bytesPerPixel : rowBytes;
    // With a step of 0 all rows are the same bytes, so one visit is enough where the height may be
    // INT_MAX.
    for (int64_t y = 0; y < (image.step == 0 ? 1 : image.height); ++y) visit(image.data + y * image.step, pixels);
  }
};

constexpr std::initializer_list<PixelFormat> kFormats = {
    PixelFormat::BgraU8, PixelFormat::ArgbU8,   PixelFormat::BgraF32, PixelFormat::ArgbF32,
    PixelFormat::GrayU8, PixelFormat::GrayF32,  PixelFormat::BgraU16, PixelFormat::ArgbU16,
    PixelFormat::Yuy2,   PixelFormat::AlphaQ12, PixelFormat::RgbaU8,  PixelFormat::RgbaF32};
// The test replaces this before it makes an image, so it does not clash with the -1 that
// RandomImage may draw as a format.
constexpr auto kAny = static_cast<PixelFormat>(-1);

struct Operation {
  const char* name;
  std::array<PixelFormat, 3> formats;  // mostly; kAny stands for the format of the image before, or for a random one
  unsigned written;                    // bit i stands for image i
  // Gets three images even if the operation takes fewer; the entries that a shorter format list
  // leaves out are zero, and those images are made as well.
  bool (*run)(IVorlinder4& object, Image* a, Image* b, Image* c, Random& random);
  // Makes the memory large enough for what the operation reads by its own rule: 2 bytes per pixel
  // for Yuy2ToBgra and 4 for BgraToYuy2, even if the random format has only 1.
  int readPixelBytes = 1;  // where the format of the source is not looked at
};
std::ostream& operator<<(std::ostream& out, const Operation& operation) { return out << operation.name; }

constexpr unsigned kFirst = 1, kSecond = 2, kThird = 4;
using I = IVorlinder4;
using R = Random;
using enum PixelFormat;
const Operation kOperations[] = {
    {"Copy", {kAny, kAny}, kSecond, [](I& o, Image* a, Image* b, Image*, R&) { return o.Copy(a, b); }},
    {"Resize",
     {kAny, kAny},
     kSecond,
     [](I& o, Image* a, Image* b, Image*, R& r) { return o.Resize(a, b, r.Between(-1, 3)); }},
    {"ConvertChannelOrder",
     {kAny, kAny},
     kSecond,
     [](I& o, Image* a, Image* b, Image*, R&) { return o.ConvertChannelOrder(a, b); }},
    {"Yuy2ToBgra",
     {Yuy2, BgraU8},
     kSecond,
     [](I& o, Image* a, Image* b, Image*, R&) { return o.Yuy2ToBgra(a, b, 7); },
     2},
    {"BgraToYuy2", {BgraU8, Yuy2}, kSecond, [](I& o, Image* a, Image* b, Image*, R&) { return o.BgraToYuy2(a, b); }, 4},
    {"FillChannel",
     {kAny},
     kFirst,
     [](I& o, Image* a, Image*, Image*, R& r) { return o.FillChannel(a, r.Between(-1, 4), 7); }},
    {"ComposeOver",
     {kAny, kAny, kAny},
     kFirst,
     [](I& o, Image* a, Image* b, Image* c, R& r) {
       return o.ComposeOver(a, b, c, r.Of<Flag>({0, 1, 8}));
     }},
    {"ReorderChannels",
     {kAny},
     kFirst,
     [](I& o, Image* a, Image*, Image*, R& r) {
       // Repeated numbers are valid in an order. One time in nine the last is INT_MIN, which is no
       // sample and must not be used as an index.
       const int32_t order[4] = {r.Between(0, 3), r.Between(0, 3), r.Between(0, 3), r.OneIn(9) ? INT_MIN : 1};
       return o.ReorderChannels(a, r.OneIn(9) ? nullptr : order);
     }},
    {"Premultiply", {kAny}, kFirst, [](I& o, Image* a, Image*, Image*, R&) { return o.Premultiply(a); }},
    {"YCbCrToRgb",
     {ArgbF32, ArgbF32},
     kSecond,
     [](I& o, Image* a, Image* b, Image*, R&) { return o.YCbCrToRgb(a, b); }},
    {"RgbToYCbCr",
     {ArgbF32, ArgbF32},
     kSecond,
     [](I& o, Image* a, Image* b, Image*, R&) { return o.RgbToYCbCr(a, b); }},
    {"FlipVertical", {kAny}, kFirst, [](I& o, Image* a, Image*, Image*, R&) { return o.FlipVertical(a); }},
    {"CopyFlipVertical",
     {kAny, kAny},
     kSecond,
     [](I& o, Image* a, Image* b, Image*, R&) { return o.CopyFlipVertical(a, b); }},
    {"CopyChannel",
     {kAny, kAny},
     kSecond,
     [](I& o, Image* a, Image* b, Image*, R& r) { return o.CopyChannel(a, b, r.Between(-1, 4), r.Between(-1, 4)); }},
    {"Invert",
     {kAny},
     kFirst,
     [](I& o, Image* a, Image*, Image*, R& r) {
       return o.Invert(a, r.Of({-1, 0, 1, 2, 3, INT_MAX}));
     }},
    {"Square", {kAny}, kFirst, [](I& o, Image* a, Image*, Image*, R&) { return o.Square(a); }},
    {"SquareRoot", {kAny}, kFirst, [](I& o, Image* a, Image*, Image*, R&) { return o.SquareRoot(a); }},
    {"ClampBelow",
     {kAny},
     kFirst,
     [](I& o, Image* a, Image*, Image*, R& r) {
       const float low[4] = {0.5f, -1, 2, 1e30f};
       return o.ClampBelow(a, r.OneIn(9) ? nullptr : low);
     }},
    {"ConvertU8F32", {kAny, kAny}, kSecond, [](I& o, Image* a, Image* b, Image*, R&) { return o.ConvertU8F32(a, b); }},
    {"ConvertU16F32",
     {kAny, kAny},
     kSecond,
     [](I& o, Image* a, Image* b, Image*, R&) { return o.ConvertU16F32(a, b); }},
    {"UnpremultiplyTo",
     {kAny, kAny},
     kSecond,
     [](I& o, Image* a, Image* b, Image*, R&) { return o.UnpremultiplyTo(a, b); }},
    {"Unpremultiply", {kAny}, kFirst, [](I& o, Image* a, Image*, Image*, R&) { return o.Unpremultiply(a); }},
    {"ConvertFormat",
     {kAny, kAny},
     kSecond,
     [](I& o, Image* a, Image* b, Image*, R&) { return o.ConvertFormat(a, b); }},
    {"Yuy2AlphaToBgra",
     {Yuy2, AlphaQ12, BgraU8},
     kThird,
     [](I& o, Image* a, Image* b, Image* c, R& r) {
       return o.Yuy2AlphaToBgra(a, b, c, r.Of<Flag>({0, 1, 8}));
     }},
    {"BgraToYuy2Alpha",
     {BgraU8, Yuy2, AlphaQ12},
     kSecond | kThird,
     [](I& o, Image* a, Image* b, Image* c, R& r) {
       return o.BgraToYuy2Alpha(a, b, c, r.Of<Flag>({0, 1, 8}));
     }},
};

// The memory that some images lie in, and what it held before the operation.
struct Memory {
  GuardedMemory bytes;
  // What the memory should hold. It starts equal to bytes, and Accept changes it only where a
  // write was allowed, so any later difference is a write that was not.
  std::vector<char> before;

  Memory(int64_t size, Random& random) : bytes(size, random.OneIn(2)), before(size) {
    // The top bit of each byte stays clear, so any four bytes make a float that is neither
    // negative, infinite nor NaN, wherever a row begins. SquareRoot answers false for negative
    // samples after writing them, which would break the rule tested here.
    for (char& byte : before) byte = static_cast<char>(random.Between(0, 127));  // floats are not negative
    std::copy(before.begin(), before.end(), bytes.data());
  }
  // Takes over what the operation wrote to these bytes.
  void Accept(const uint8_t* address, int64_t count) {
    std::copy_n(address, count, before.data() + (reinterpret_cast<const char*>(address) - bytes.data()));
  }
};

class EveryOperation : public testing::TestWithParam<Operation> {};

TEST_P(EveryOperation, ChangesNothingElse) {
  const Operation& operation = GetParam();
  int successes = 0;
  for (unsigned seed = 0; seed < 2000; ++seed) {
    Random random(seed);
    std::vector<RandomImage> images;
    for (PixelFormat format : operation.formats) {
      if (format == kAny) {
        // Half of the time the format of the image before is repeated, because operations that
        // want equal formats would otherwise seldom succeed.
        format = !images.empty() && random.OneIn(2) ? images.back().image.format : random.Of(kFormats);
      }
      images.emplace_back(random, format, operation.readPixelBytes);
    }

    // One memory for all images, or one for each.
    std::vector<std::unique_ptr<Memory>> memories;
    if (random.OneIn(4)) {
      int64_t size = 0;
      for (const RandomImage& image : images) size = std::max(size, image.bytes);
      memories.push_back(std::make_unique<Memory>(size, random));
      for (RandomImage& image : images) {
        // Each image lies at the start or at the end of the shared memory, so images can overlap
        // wholly, partly or not at all. For the largest one both places are the same.
        image.PlaceAt(memories[0]->bytes.data() + random.Of<int64_t>({0, size - image.bytes}));
      }
    } else {
      for (RandomImage& image : images) {
        memories.push_back(std::make_unique<Memory>(image.bytes, random));
        image.PlaceAt(memories.back()->bytes.data());
      }
    }
    Image* arguments[3];
    for (int i = 0; i < 3; ++i) {
      if (random.OneIn(40)) images[i].image.data = nullptr;
      // These point into the vector, which no longer grows at this stage. A null descriptor and
      // null data are drawn separately, so both kinds of missing image occur.
      arguments[i] = random.OneIn(40) ? nullptr : &images[i].image;
    }

    const bool done = operation.run(Object(), arguments[0], arguments[1], arguments[2], random);
    successes += done;
    for (int i = 0; i < 3; ++i) {
      // After a false answer nothing is accepted, so the comparison below demands that all memory
      // is unchanged. Otherwise only images whose bit is set may differ: with 6 these are the
      // second and the third.
      if (!done || (operation.written >> i & 1) == 0 || arguments[i] == nullptr) continue;
      // There are three images in every case, so a single memory can only be the shared one.
      Memory& memory = *memories[memories.size() == 1 ? 0 : i];
      images[i].ForEachRow([&](const uint8_t* row, int64_t bytes) { memory.Accept(row, bytes); });
    }
    for (const auto& memory : memories) {
      ASSERT_TRUE(std::equal(memory->before.begin(), memory->before.end(), memory->bytes.data()))
          << "seed " << seed << ", answer " << done;
    }
  }
  // If nearly all cases were refused, the test would pass without having seen a write.
  EXPECT_GT(successes, 20);
}

// Three images of 6 x 3 pixels that share one memory, with `step` bytes between their rows.
struct Images {
  static constexpr int kWidth = 6, kHeight = 3, kRowBytes = kWidth * 16;
  Image images[3];

  Images(char* memory, int32_t step, const std::array<PixelFormat, 3>& formats, unsigned seed) {
    std::mt19937 random(seed);
    for (int i = 0; i < 3; ++i) {
      // The rows of the three images lie side by side: image 1 starts 96 bytes after image 0. Any
      // step of at least 3 * 96 = 288 therefore keeps them apart.
      auto* data = reinterpret_cast<uint8_t*>(memory) + i * kRowBytes;
      images[i] = {data, kWidth, kHeight, step, PixelBytes(formats[i]), {}, formats[i], 0, 0};
      for (int b = 0; b < kHeight * kRowBytes; ++b) Byte(i, b) = random() % 128;
    }
  }
  uint8_t& Byte(int image, int b) const {
    // b counts pixel bytes without the gaps: 100 is byte 4 of row 1. The product is made in 64
    // bits because two far steps exceed 32.
    return images[image].data[int64_t{images[image].step} * (b / kRowBytes) + b % kRowBytes];
  }
};

TEST_P(EveryOperation, ReachesRowsThatAreFarApart) {
  // Two steps make 4294967282, beyond a signed 32-bit offset and 14 bytes short of 4 GiB, so the
  // last row of the first image crosses that border as well.
  constexpr int32_t kFar = INT32_MAX - 6;
  // The third image's last row ends 288 bytes after two steps, well within the extra 4096.
  constexpr int64_t kBytes = int64_t{kFar} * 2 + 4096;
  // Only the pages that are touched take up memory, so the gaps of about 2 GiB cost address space
  // and little else.
  void* const far = mmap(nullptr, kBytes, PROT_READ | PROT_WRITE, MAP_PRIVATE | MAP_ANONYMOUS | MAP_NORESERVE, -1, 0);
  ASSERT_NE(far, MAP_FAILED);
  std::vector<char> near(Images::kHeight * 3 * Images::kRowBytes);
  const Operation& operation = GetParam();
  int successes = 0;
  for (const PixelFormat first : kFormats) {
    for (const PixelFormat second : kFormats) {
      std::array<PixelFormat, 3> formats = operation.formats;
      // Operations with formats of their own keep them and simply repeat the same case; the others
      // meet all pairs of formats.
      if (formats[0] == kAny) formats = {first, second, second};
      const Images expected(near.data(), 3 * Images::kRowBytes, formats, 1);
      const Images actual(static_cast<char*>(far), kFar, formats, 1);
      // The descriptors are passed by value, so a flag changed by the operation stays in this
      // call, while the pixels are written through the data pointers and can be compared
      // afterwards.
      const auto run = [&](Images images) {
        // A new generator with the same seed gives both runs the same channels, flags and orders.
        Random random(2);
        return operation.run(Object(), &images.images[0], &images.images[1], &images.images[2], random);
      };
      const bool done = run(expected);
      successes += done;
      // The near run is the model: the far one has to give the same answer and, below, the same
      // bytes in all three images, sources included.
      ASSERT_EQ(run(actual), done);
      for (int i = 0; i < 3; ++i) {
        for (int b = 0; b < Images::kHeight * Images::kRowBytes; ++b) {
          ASSERT_EQ(actual.Byte(i, b), expected.Byte(i, b)) << "image " << i << ", byte " << b;
        }
      }
    }
  }
  EXPECT_GT(successes, 0);
  munmap(far, kBytes);
}

// The names become parts of test names, so they have to be unique and made of letters and digits.
INSTANTIATE_TEST_SUITE_P(Object, EveryOperation, testing::ValuesIn(kOperations),
                         [](const auto& info) { return info.param.name; });

}  // namespace
}  // namespace vorlinde
