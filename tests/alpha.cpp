/*
 * Checks alpha premultiplication and the twelve composition kinds against a plain integer model.
 * Product, Composed and ComposedAlpha form that model, and the tests fill an expected image from
 * it before calling the library. Each comparison is repeated inside ForEachLevel, with separate
 * and with in-place destinations.
 */
#include <gtest/gtest.h>

#include <algorithm>

#include "alpha/compose.h"
#include "alpha/premultiply.h"
#include "tests/support/image.h"

namespace vorlinde {
namespace {

using test::ExpectSameImage;
using test::FillRandom;
using test::ForEachImageCase;
using test::ForEachLevel;
using test::ImageCase;
using test::TestImage;
using Image = TestImage<uint8_t>;

int Product(int x, int y) { return x * y / 255; }

// One sample of a composition, by the definition of the operators.
uint8_t Composed(int op, int a, int alphaA, int b, int alphaB) {
  // Kinds 0 to 5 take plain colours and multiply them by their own alpha first. Kinds 6 to 11 are
  // the same six operators on colours that already are.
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
      return std::min(Product(a, alphaB) + Product(b, 255 - alphaA), 255);
    case 4:
      return std::min(Product(a, 255 - alphaB) + Product(b, 255 - alphaA), 255);
    default:
      return std::min(a + b, 255);
  }
}

uint8_t ComposedAlpha(int op, int alphaA, int alphaB) {
  // Alphas go through the premultiplied variant, as kinds below 6 would multiply them by
  // themselves. Kind 3 returns alpha B directly, because its two truncated products can lose one.
  return op % 6 == 3 ? alphaB : Composed(op % 6 + 6, alphaA, alphaA, alphaB, alphaB);
}

template <class Test>
void ForEachKind(Test test) {
  for (int op = 0; op < 12; ++op) {
    SCOPED_TRACE(testing::Message() << "kind " << op);
    test(static_cast<AlphaCompositionOp>(op), op);
  }
}

TEST(Premultiply, EveryPairOfBytes) {
  const Image src({256, 256}, 4), expected(src);
  // The column gives the colour and the row the alpha, so all 65536 pairs occur. Sample 1 runs
  // backwards to tell the channels apart.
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
      // The in-place copy is made anew for each level, since the call overwrites it.
      const Image dst(c.size, 4, {.padding = 5}), image(src);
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
        // The two copies become destinations below, while a and b must stay intact for the next
        // level and kind.
        const Image separate(c.size, 4, {.padding = 5}), overA(a), overB(b);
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

}  // namespace
}  // namespace vorlinde
