/*
 * Tests premultiplication and composition of 8-bit pixels, from whole images down to the row and
 * plane kernels. An integer model written with truncating products supplies the expected images,
 * and a few pixels worked out by hand check the library without that model. ForEachKind walks the
 * twelve kinds and ForEachLevel repeats the library calls for each setting, so expected images are
 * filled outside the level loop and destinations are created inside it. The last test covers
 * refused arguments and which of several errors is reported.
 */
#include <gtest/gtest.h>

#include <algorithm>
#include <array>

#include "alpha/compose.h"
#include "alpha/premultiply.h"
#include "tests/support/image.h"

namespace vorlinde::test {
namespace {

using Image = TestImage<uint8_t>;

// Each product is truncated on its own, so regrouping the factors would change results: 100 * 200
// / 255 is 78, and 78 * 127 / 255 is then 38.
int Product(int x, int y) { return x * y / 255; }

// One sample of a composition, by the definition of the operators.
uint8_t Composed(int op, int a, int alphaA, int b, int alphaB) {
  // Only the first six kinds multiply colours by their alphas here; op % 6 then selects the same
  // operator for both halves.
  if (op < 6) {
    a = Product(a, alphaA);
    b = Product(b, alphaB);
  }
  switch (op % 6) {
    case 0:
      return std::min(a + Product(b, 255 - alphaA), 255);
    case 1:
      return Product(a, alphaB);
    case 2:
      return Product(a, 255 - alphaB);
    case 3:
      // The two products are truncated separately before they are added, so the sum can fall below
      // the exact value.
      return std::min(Product(a, alphaB) + Product(b, 255 - alphaA), 255);
    case 4:
      return std::min(Product(a, 255 - alphaB) + Product(b, 255 - alphaA), 255);
    default:
      return std::min(a + b, 255);
  }
}

uint8_t ComposedAlpha(int op, int alphaA, int alphaB) {
  // With both alphas 128, the formula of kind 3 would give 64 + 63 = 127, yet the result must be
  // alpha B, 128. The other kinds treat the alphas as colours that are already premultiplied,
  // hence the + 6.
  return op % 6 == 3 ? alphaB : Composed(op % 6 + 6, alphaA, alphaA, alphaB, alphaB);
}

template <class Test>
void ForEachKind(Test test) {
  for (int op = 0; op < 12; ++op) {
    // Adds the kind to the message of any failure inside the callback, which otherwise shows only
    // the shared line.
    SCOPED_TRACE(testing::Message() << "kind " << op);
    test(static_cast<AlphaCompositionOp>(op), op);
  }
}

TEST(Premultiply, EveryPairOfBytes) {
  const Image src({256, 256}, 4), expected(src);
  // 256 columns of colours by 256 rows of alphas cover each pair of bytes once per colour sample.
  src.fill([](int x, int y, int s) { return s == 3 ? y : s == 1 ? 255 - x : x; });
  expected.fill([&](int x, int y, int s) { return s == 3 ? y : Product(src.get(x, y, s), y); });
  ForEachLevel([&] {
    const Image dst(src.size(), 4);
    ASSERT_EQ(PremultiplyAlpha_U8C4(src.data(), src.step(), dst.data(), dst.step(), src.size()), Status::Ok);
    ExpectSameImage(expected, dst);
  });
}

TEST(Premultiply, EverySizeAlsoInPlace) {
  ForEachImageCase([](const ImageCase& c) {
    const Image src(c.size, 4, c.layout), expected(src);
    FillRandom(src);
    expected.fill(
        [&](int x, int y, int s) { return s == 3 ? src.get(x, y, 3) : Product(src.get(x, y, s), src.get(x, y, 3)); });
    ForEachLevel([&] {
      // The destination has a layout of its own, so a kernel that used the source step for both
      // would be noticed where the two differ.
      const Image dst(c.size, 4, c.dstLayout), image(src);
      ASSERT_EQ(PremultiplyAlpha_U8C4(src.data(), src.step(), dst.data(), dst.step(), c.size), Status::Ok);
      ExpectSameImage(expected, dst);
      ASSERT_EQ(PremultiplyAlpha_U8C4(image.data(), image.step(), image.data(), image.step(), c.size), Status::Ok);
      ExpectSameImage(expected, image);
    });
  });
}

TEST(Compose, EveryKindAndSizeAlsoInPlace) {
  ForEachImageCase([](const ImageCase& c) {
    const Image a(c.size, 4, c.layout), b(c.size, 4, {.padding = 3}), expected(c.size, 4);
    FillRandom(a, 1);
    FillRandom(b, 2);
    ForEachKind([&](AlphaCompositionOp op, int kind) {
      expected.fill([&](int x, int y, int s) {
        const int alphaA = a.get(x, y, 3), alphaB = b.get(x, y, 3);
        return s == 3 ? ComposedAlpha(kind, alphaA, alphaB)
                      : Composed(kind, a.get(x, y, s), alphaA, b.get(x, y, s), alphaB);
      });
      ForEachLevel([&] {
        // Composition must also work when the destination is one of its inputs, so each input is
        // copied once per level and then overwritten.
        const Image separate(c.size, 4, c.dstLayout), overA(a), overB(b);
        const auto expectComposed = [&](const Image& top, const Image& bottom, const Image& dst) {
          ASSERT_EQ(AlphaCompose_U8C4(top.data(), top.step(), bottom.data(), bottom.step(), dst.data(), dst.step(),
                                      c.size, op),
                    Status::Ok);
          ExpectSameImage(expected, dst);
        };
        expectComposed(a, b, separate);
        expectComposed(overA, b, overA);
        expectComposed(a, overB, overB);
      });
    });
  });
}

TEST(Compose, KnownPixels) {
  using enum AlphaCompositionOp;
  using Pixel = std::array<uint8_t, 4>;
  // The first case, traced: 200 * 128 / 255 = 100 and 100 * 200 / 255 = 78, of which 78 * 127 /
  // 255 = 38 remains, so 138. Its alpha is 128 + 200 * 127 / 255 = 227. The second case needs the
  // clamp, as 200 + 200 passes 255, and the fourth the exact alpha B.
  const struct {
    AlphaCompositionOp op;
    Pixel a, b, result;
  } cases[] = {
      {Over, {200, 0, 255, 128}, {100, 50, 255, 200}, {138, 19, 227, 227}},
      {OverPremultiplied, {200, 10, 0, 0}, {200, 250, 0, 77}, {255, 255, 0, 77}},
      {In, {200, 255, 0, 5}, {1, 2, 3, 200}, {2, 3, 0, 3}},
      {Atop, {0, 0, 0, 128}, {0, 0, 0, 128}, {0, 0, 0, 128}},
      {XorPremultiplied, {7, 8, 9, 255}, {1, 2, 3, 0}, {7, 8, 9, 255}},
      {Plus, {255, 100, 0, 200}, {255, 100, 0, 200}, {255, 156, 0, 255}},
  };
  for (const auto& c : cases) {
    Pixel result;
    AlphaCompose_U8C4(c.a.data(), 4, c.b.data(), 4, result.data(), 4, {1, 1}, c.op);
    EXPECT_EQ(result, c.result) << "kind " << static_cast<int>(c.op);
  }
}

TEST(Compose, ConstantAlphas) {
  ForEachImageCase([](const ImageCase& c) {
    const Image a(c.size, 4, c.layout), b(c.size, 4, {.padding = 3}), expected(c.size, 4);
    FillRandom(a, 1);
    FillRandom(b, 2);
    // Alpha A steps through 0, 42, 85, 127, 170, 212 and 255, alpha B through 0, 63, 127, 191 and
    // 255. As 7 and 5 share no factor, 35 successive widths would meet each pair, the two extremes
    // included.
    const int alphaA = c.size.width % 7 * 255 / 6, alphaB = c.size.width % 5 * 255 / 4;
    ForEachKind([&](AlphaCompositionOp op, int kind) {
      // The alphas come from the arguments, so the fourth sample is composed like a colour and
      // ComposedAlpha plays no part.
      expected.fill(
          [&](int x, int y, int s) { return Composed(kind, a.get(x, y, s), alphaA, b.get(x, y, s), alphaB); });
      ForEachLevel([&] {
        const Image dst(c.size, 4, c.dstLayout);
        // Only the low byte of an alpha counts.
        ASSERT_EQ(AlphaComposeConstant_U8C4(a.data(), a.step(), alphaA + 256, b.data(), b.step(), alphaB - 256,
                                            dst.data(), dst.step(), c.size, op),
                  Status::Ok);
        ExpectSameImage(expected, dst);
      });
    });
  });
}

// The rows that a kind reads beside the colours of A; the kernels get null for the others.
bool NeedsB(int kind) { return kind % 6 != 1 && kind % 6 != 2; }
// Kinds below 6 need alpha A to premultiply. Of the others, 6, 9 and 10 weigh B with 255 - alpha
// A.
bool NeedsAlphaA(int kind) { return kind < 6 || kind == 6 || kind == 9 || kind == 10; }
// Among the premultiplied kinds only 6 and 11 leave A unweighted and so do without alpha B.
bool NeedsAlphaB(int kind) { return kind < 6 || (kind != 6 && kind != 11); }

TEST(Compose, ConstantAlphasKeepingTheFourthSample) {
  for (int width = 1; width < 40; ++width) {
    const Image a({width, 1}, 4, {.missingSamples = 1}), b(a), old(a);
    FillRandom(a, 1);
    FillRandom(b, 2);
    FillRandom(old, 3);
    ForEachKind([&](AlphaCompositionOp op, int kind) {
      const Image expected(old);
      // The fourth sample is expected from the old destination, which differs from both inputs, so
      // a kernel that copies or composes it fails.
      expected.fill([&](int x, int, int s) {
        return s == 3 ? old.get(x, 0, 3) : Composed(kind, a.get(x, 0, s), 200, b.get(x, 0, s), 100);
      });
      ForEachLevel([&] {
        // Starts from the old contents at each level, because the kernel has to leave the fourth
        // samples as they were.
        const Image dst(old);
        ComposeConstantRow_U8C4x(a.data(), 200, NeedsB(kind) ? b.data() : nullptr, 100, dst.data(), width, op);
        ExpectSameImage(expected, dst);
      });
    });
  }
}

TEST(Compose, Planes) {
  // Widths up to 69 include each remainder of a 32-pixel block, both alone and after a full block.
  for (int width = 1; width < 70; ++width) {
    const Image a({width, 1}, 1), alphaA(a), b(a), alphaB(a), colors(a), alphas(a);
    FillRandom(a, 1);
    FillRandom(alphaA, 2);
    FillRandom(b, 3);
    FillRandom(alphaB, 4);
    ForEachKind([&](AlphaCompositionOp op, int kind) {
      colors.fill([&](int x, int, int) {
        return Composed(kind, a.get(x, 0), alphaA.get(x, 0), b.get(x, 0), alphaB.get(x, 0));
      });
      alphas.fill([&](int x, int, int) { return ComposedAlpha(kind, alphaA.get(x, 0), alphaB.get(x, 0)); });
      ForEachLevel([&] {
        const Image dst(a.size(), 1);
        // Planes that a kind does not read are passed as null, so the helpers above must match
        // what the kernels touch.
        ComposeColorPlaneRow_U8(a.data(), NeedsAlphaA(kind) ? alphaA.data() : nullptr,
                                NeedsB(kind) ? b.data() : nullptr, NeedsAlphaB(kind) ? alphaB.data() : nullptr,
                                dst.data(), width, op);
        ExpectSameImage(colors, dst);
        // For kind 3 the resulting alpha is alpha B alone, so alpha A is null.
        ComposeAlphaPlaneRow_U8(kind % 6 == 3 ? nullptr : alphaA.data(), alphaB.data(), dst.data(), width, op);
        ExpectSameImage(alphas, dst);
      });
    });
  }
}

TEST(Premultiply, RowsWithOtherAlphas) {
  for (int width = 1; width < 40; ++width) {
    // Runs from 6 at width 1 to 255 at width 39, so full opacity is included and zero is not.
    const uint8_t alpha = width * 255 / 39;
    const Image a({width, 1}, 4), b(a), pixels(a), samples(a), products(a);
    FillRandom(a, 1);
    FillRandom(b, 2);
    // Three different rules for the fourth sample: here it becomes the constant alpha, in samples
    // it is multiplied like the rest, and in products it is multiplied by the fourth sample of b.
    pixels.fill([&](int x, int, int s) { return s == 3 ? alpha : Product(a.get(x, 0, s), alpha); });
    samples.fill([&](int x, int, int s) { return Product(a.get(x, 0, s), alpha); });
    products.fill([&](int x, int, int s) { return Product(a.get(x, 0, s), b.get(x, 0, s)); });
    ForEachLevel([&] {
      const Image dst(a.size(), 4);
      PremultiplyConstantAlphaRow_U8C4(a.data(), dst.data(), alpha, width);
      ExpectSameImage(pixels, dst);
      // The row counts single samples here, hence four times the width.
      PremultiplyConstantAlphaRow_U8C1(a.data(), dst.data(), alpha, width * 4);
      ExpectSameImage(samples, dst);
      MultiplyPlaneRows_U8(a.data(), b.data(), dst.data(), width * 4);
      ExpectSameImage(products, dst);
    });
  }
}

TEST(Checks, ComeInTheirOrder) {
  using enum AlphaCompositionOp;
  // Two rows with a step of 8 bytes, exactly what the 2 by 2 size needs.
  const uint8_t a[16] = {1, 2, 3, 4};
  uint8_t dst[16] = {};
  const ImageSize good{2, 2}, empty{0, 2}, negative{2, -1};
  // The values just past both ends of the twelve kinds.
  constexpr auto kBad = static_cast<AlphaCompositionOp>(12), kNegative = static_cast<AlphaCompositionOp>(-1);
  ForEachLevel([&] {
    // Several arguments are wrong at once in some of these calls, which pins the order: null
    // pointers first, then the size, then the kind.
    EXPECT_EQ(PremultiplyAlpha_U8C4(a, 8, nullptr, 8, empty), Status::NullPointer);
    EXPECT_EQ(PremultiplyAlpha_U8C4(a, 8, dst, 8, negative), Status::BadSize);
    EXPECT_EQ(AlphaCompose_U8C4(a, 8, nullptr, 8, dst, 8, good, In), Status::NullPointer);
    EXPECT_EQ(AlphaCompose_U8C4(nullptr, 8, a, 8, dst, 8, empty, kBad), Status::NullPointer);
    EXPECT_EQ(AlphaCompose_U8C4(a, 8, a, 8, dst, 8, empty, kBad), Status::BadSize);
    EXPECT_EQ(AlphaCompose_U8C4(a, 8, a, 8, dst, 8, good, kBad), Status::BadCompositionKind);
    EXPECT_EQ(AlphaComposeConstant_U8C4(a, 8, 1, a, 8, 1, dst, 8, good, kNegative), Status::BadCompositionKind);
  });
  // A refused call must not write, so the destination still holds its zeros after all levels.
  for (const uint8_t byte : dst) EXPECT_EQ(byte, 0);
}

}  // namespace
}  // namespace vorlinde::test
