/*
 * Checks the fixed filters against the matrices of weights they stand for, and the float filters
 * also against one exact order of operations. The table kKernels gives the weights, divisor and
 * served layouts of each kind. Types binds an entry point to its column of that table, and
 * ForEachCell runs a test on each combination the column lists. Expected samples come from
 * Types::Weighted, which sums over the whole matrix in integers, or from InOrder, which repeats
 * the float arithmetic step by step. Types::Expect compares whole images at each level and changes
 * the rounding mode only around the call.
 */
#include "filters/fixed/fixed_filter.h"

#include <array>
#include <cfenv>
#include <string_view>

#include "tests/support/formula.h"
#include "tests/support/numbers.h"

namespace vorlinde::test {
namespace {

using enum FixedFilterKind;
using enum PixelType;

using Weights = std::vector<std::vector<int>>;

// Builds weights[y][x] = down[y] * across[x]. Across {1, 0, -1} and down {1, 2, 1} give the rows
// {1, 0, -1}, {2, 0, -2} and {1, 0, -1}.
Weights Product(const std::vector<int>& across, const std::vector<int>& down) {
  Weights weights;
  for (const int factor : down) {
    // emplace_back returns the new row itself, so the loop scales the stored copy and leaves
    // across unchanged.
    for (int& weight : weights.emplace_back(across)) weight *= factor;
  }
  return weights;
}

// Side has to be odd for side / 2 to be the middle. Centred(3, 16, -1) adds up to 16 - 8 = 8.
Weights Centred(int side, int centre, int around) {
  Weights weights(side, std::vector<int>(side, around));
  weights[side / 2][side / 2] = centre;
  return weights;
}

// Weights form a square with an odd side, and they are applied as they stand, without mirroring. A
// layout missing from a type's string must be refused with NotSupported.
struct Kernel {
  FixedFilterKind kind;
  std::array<std::string_view, 5> layouts;  // for U8 and S16, U16, F32, U8 to S16, S8 to S16; x stands for C4x
  Weights weights;
  int divisor = 1;

  // A side of 3 gives 1 and a side of 5 gives 2; the window reaches this far in each direction.
  int radius() const { return weights.size() / 2; }
  Border border() const { return {radius(), radius(), radius(), radius()}; }
};

// Where a divisor is given, it equals the sum of the weights, so an even area keeps its value: the
// weights of Gauss5x5 add up to 571. The weights of the other kernels add up to 0.
const Kernel kKernels[] = {
    {PrewittX, {"134x", "", "134x", "", ""}, Product({1, 0, -1}, {1, 1, 1})},
    {PrewittY, {"134x", "", "134x", "", ""}, Product({1, 1, 1}, {-1, 0, 1})},
    {SobelX, {"134x", "", "134x", "1", "1"}, Product({1, 0, -1}, {1, 2, 1})},
    {SobelY, {"134x", "", "134x", "1", "1"}, Product({1, 2, 1}, {-1, 0, 1})},
    {SobelSecondX, {"", "", "1", "1", "1"}, Product({1, -2, 1}, {1, 2, 1})},
    {SobelSecondY, {"", "", "1", "1", "1"}, Product({1, 2, 1}, {1, -2, 1})},
    {ScharrX, {"", "", "1", "1", "1"}, Product({-1, 0, 1}, {3, 10, 3})},
    {ScharrY, {"", "", "1", "1", "1"}, Product({3, 10, 3}, {-1, 0, 1})},
    {HighPass3x3, {"134x", "", "134x", "1", "1"}, Centred(3, 8, -1)},
    {Gauss3x3, {"134x", "134x", "134x", "", ""}, Product({1, 2, 1}, {1, 2, 1}), 16},
    {Sharpen3x3, {"134x", "", "134x", "", ""}, Centred(3, 16, -1), 8},
    {Box3x3, {"13x", "13x", "13x", "", ""}, Centred(3, 1, 1), 9},
    {SobelX5x5, {"", "", "1", "1", "1"}, Product({1, 2, 0, -2, -1}, {1, 4, 6, 4, 1})},
    {SobelY5x5, {"", "", "1", "1", "1"}, Product({1, 4, 6, 4, 1}, {-1, -2, 0, 2, 1})},
    {SobelSecondX5x5, {"", "", "1", "1", "1"}, Product({1, 0, -2, 0, 1}, {1, 4, 6, 4, 1})},
    {SobelSecondY5x5, {"", "", "1", "1", "1"}, Product({1, 4, 6, 4, 1}, {1, 0, -2, 0, 1})},
    {Laplace5x5,
     {"134x", "", "134x", "134", "1"},
     {{-1, -3, -4, -3, -1}, {-3, 0, 6, 0, -3}, {-4, 6, 20, 6, -4}, {-3, 0, 6, 0, -3}, {-1, -3, -4, -3, -1}}},
    {Gauss5x5,
     {"134x", "134x", "134x", "", ""},
     {{2, 7, 12, 7, 2}, {7, 31, 52, 31, 7}, {12, 52, 127, 52, 12}, {7, 31, 52, 31, 7}, {2, 7, 12, 7, 2}},
     571},
    {HighPass5x5, {"134x", "", "134x", "", ""}, Centred(5, 24, -1)},
    {Box5x5, {"13x", "13x", "13x", "", ""}, Centred(5, 1, 1), 25},
};

// kColumn is the index into Kernel::layouts. The filters for U8 and S16 share column 0, so they
// must serve the same layouts.
template <class Source, class Destination, const auto& kFunction, int kColumn>
struct Types {
  using Src = Source;
  using Dst = Destination;
  static constexpr const auto& kFilter = kFunction;

  static bool Serves(const Kernel& kernel, PixelType layout) {
    // The layout serves as an index into the four characters, so C1, C3, C4 and C4x must have the
    // values 0 to 3. Other values must not be passed in.
    return kernel.layouts[kColumn].find("134x"[static_cast<int>(layout)]) != std::string_view::npos;
  }

  static void ForEachCell(const std::function<void(const Kernel&, PixelType)>& test) {
    for (const Kernel& kernel : kKernels) {
      for (const PixelType layout : {C1, C3, C4, C4x}) {
        SCOPED_TRACE(testing::Message() << "kind " << int(kernel.kind) << ", layout " << int(layout));
        // After the first failure the remaining cells are skipped, which keeps one fault from
        // filling the log.
        if (Serves(kernel, layout) && !testing::Test::HasFailure()) test(kernel, layout);
      }
    }
  }

  static Status Run(const TestImage<Src>& src, const TestImage<Dst>& dst, const Kernel& kernel, PixelType layout) {
    return kFilter(src.data(), src.step(), dst.data(), dst.step(), dst.size(), kernel.kind, layout);
  }

  // The whole matrix of weights. Float samples have to be small integers.
  static Dst Weighted(const Kernel& kernel, const TestImage<Src>& src, int x, int y, int sample) {
    const int r = kernel.radius();
    // The sum is exact in 64 bits. The order of additions therefore plays no part here, unlike in
    // InOrder.
    int64_t sum = 0;
    for (int j = -r; j <= r; ++j) {
      for (int i = -r; i <= r; ++i) sum += kernel.weights[j + r][i + r] * int64_t(src.get(x + i, y + j, sample));
    }
    if constexpr (std::is_same_v<Dst, float>) {
      // Floats are multiplied by the rounded reciprocal, integers are divided in double. For a
      // divisor such as 9 the two can differ in the last bit.
      return sum * (1.0f / kernel.divisor);
    } else {
      return Scaled<Dst>(double(sum) / kernel.divisor, 0);
    }
  }

  // At every level and in the given rounding mode, each sample must become formula(kernel, src, x, y, sample).
  static void Expect(const Kernel& kernel, PixelType layout, const TestImage<Src>& src, auto formula,
                     int rounding = FE_TONEAREST) {
    const TestImage<Dst> old(src.size(), src.samples(), src.layout());
    FillRandom(old, 2);
    // The samples beyond the channels of the layout keep their old random values, and each level
    // starts from a copy of the same old image.
    const TestImage<Dst> expected(old);
    expected.fill(
        [&](int x, int y, int s) { return s < ChannelsOf(layout) ? formula(kernel, src, x, y, s) : old.get(x, y, s); });
    ForEachLevel([&] {
      const TestImage<Dst> dst(old);
      // The expected image is complete by now and was computed in the default mode. The mode goes
      // back before the comparison.
      std::fesetround(rounding);
      // An ASSERT would return at once on failure and leave the changed rounding mode behind for
      // later tests.
      EXPECT_EQ(Run(src, dst, kernel, layout), Status::Ok);
      std::fesetround(FE_TONEAREST);
      ExpectSameImage(expected, dst);
    });
  }
};

using F32 = Types<float, float, FixedFilter_F32, 2>;
using AllTypes =
    testing::Types<Types<uint8_t, uint8_t, FixedFilter_U8, 0>, Types<int16_t, int16_t, FixedFilter_S16, 0>,
                   Types<uint16_t, uint16_t, FixedFilter_U16, 1>, F32, Types<uint8_t, int16_t, FixedFilter_U8ToS16, 3>,
                   Types<int8_t, int16_t, FixedFilter_S8ToS16, 4>>;

// The range of an integer type; for floats one in which all sums are exact.
template <class T>
constexpr int kLowest = std::is_integral_v<T> ? int(std::numeric_limits<T>::min()) : -9999;
// The largest float sum comes from Gauss5x5: 571 * 9999 = 5709429 is below 2^24, so float holds it
// exactly.
template <class T>
constexpr int kHighest = std::is_integral_v<T> ? int(std::numeric_limits<T>::max()) : 9999;

// Every second stretch of 20 pixels has so little contrast that its derivatives do not saturate.
template <class T>
void FillIntegers(const TestImage<T>& image) {
  std::mt19937 random(1);
  image.fill([&](int x, int, int) {
    const int value = std::uniform_int_distribution(kLowest<T>, kHighest<T>)(random);
    // Bytes in the quiet stretches lie between 0 and 7. Left of the image x % 40 is negative, so
    // the border there is quiet too.
    return T(x % 40 < 20 ? value / 32 : value);
  });
}

template <class>
class FixedFilter : public testing::Test {};
TYPED_TEST_SUITE(FixedFilter, AllTypes);

TYPED_TEST(FixedFilter, AppliesTheWeights) {
  using T = TypeParam;
  using Src = typename T::Src;
  T::ForEachCell([](const Kernel& kernel, PixelType layout) {
    ExpectFormula<Src, typename T::Dst>(
        {.type = layout, .border = kernel.border(), .fill = FillIntegers<Src>},
        [&](auto& src, auto& dst) { return T::Run(src, dst, kernel, layout); },
        [&](auto& src, auto&, int x, int y, int s) { return T::Weighted(kernel, src, x, y, s); });
  });
}

// Rows end at the edge of a strip, just behind it, and far behind it.
TYPED_TEST(FixedFilter, JoinsItsStrips) {
  TypeParam::ForEachCell([](const Kernel& kernel, PixelType layout) {
    const int samples = SamplesOf(layout), missing = samples - ChannelsOf(layout);
    // Widths are counted in pixels, the strip in samples: 1024 / 3 gives rows of 341 pixels or
    // 1023 samples, and one pixel more crosses the edge.
    for (const int width : {1024 / samples, 1024 / samples + 1, 2222 / samples}) {
      for (const bool guardBefore : {false, true}) {
        // Each pixel size meets both even and odd widths among the three, so the second layout
        // flag takes both values.
        const TestImage<typename TypeParam::Src> src({width, 7}, samples, {3, width % 2 == 0, guardBefore, missing},
                                                     kernel.border());
        FillIntegers(src);
        TypeParam::Expect(kernel, layout, src, TypeParam::Weighted);
      }
    }
  });
}

// Windows side by side: highest where the weights are positive, the opposite, all highest, all lowest.
TYPED_TEST(FixedFilter, HoldsTheLargestSums) {
  using Src = typename TypeParam::Src;
  TypeParam::ForEachCell([](const Kernel& kernel, PixelType layout) {
    const int r = kernel.radius(), side = 2 * r + 1;
    // Eight windows fit side by side, so each of the four patterns occurs twice. The height of
    // side + 1 gives two output rows, 0 and side, whose windows line up with the pattern.
    const TestImage<Src> src({8 * side, side + 1}, SamplesOf(layout), {}, kernel.border());
    src.fill([&](int x, int y, int) {
      // Adding r moves the start of the pattern to the border, so the window centred on x = k *
      // side covers exactly the pattern number k % 4.
      const int weight = kernel.weights[(y + r) % side][(x + r) % side];
      // For SobelX on bytes the first pattern gives 4 * 255 = 1020 and the second -1020, the
      // extremes that intermediate sums have to hold.
      const bool high[] = {weight > 0, weight < 0, true, false};
      return Src(high[(x + r) / side % 4] ? kHighest<Src> : kLowest<Src>);
    });
    TypeParam::Expect(kernel, layout, src, TypeParam::Weighted);
  });
}

TYPED_TEST(FixedFilter, RoundsIntegersToNearestInAnyMode) {
  // Weighted is computed in the default mode, so float results made in another mode need not match
  // it.
  if (std::is_same_v<TypeParam, F32>) GTEST_SKIP() << "floats follow the caller's mode";
  TypeParam::ForEachCell([](const Kernel& kernel, PixelType layout) {
    const TestImage<typename TypeParam::Src> src({40, 3}, SamplesOf(layout), {}, kernel.border());
    FillIntegers(src);
    for (const int mode : {FE_UPWARD, FE_TOWARDZERO}) TypeParam::Expect(kernel, layout, src, TypeParam::Weighted, mode);
  });
}

TYPED_TEST(FixedFilter, ChecksItsArgumentsInOrder) {
  using Src = typename TypeParam::Src;
  using Dst = typename TypeParam::Dst;
  const TestImage<Src> src({2, 2}, 4, {}, {2, 2, 2, 2});
  const TestImage<Dst> dst({2, 2}, 4), untouched(dst);
  const auto& filter = TypeParam::kFilter;
  // The first value behind the last kind, provided that the kinds are numbered from 0 without gaps
  // and each has its entry in kKernels.
  const auto unknown = FixedFilterKind(std::size(kKernels));
  // These calls are wrong in several ways at once, and the status shows the order: pointers, then
  // size, then kind and layout, and the steps last.
  EXPECT_EQ(filter(nullptr, 0, dst.data(), 0, {0, 0}, unknown, C1), Status::NullPointer);
  EXPECT_EQ(filter(src.data(), 0, nullptr, 0, {0, 0}, unknown, C1), Status::NullPointer);
  EXPECT_EQ(filter(src.data(), 0, dst.data(), 0, {0, 2}, unknown, C1), Status::BadSize);
  EXPECT_EQ(filter(src.data(), 0, dst.data(), 0, {2, -1}, unknown, C1), Status::BadSize);
  EXPECT_EQ(filter(src.data(), 0, dst.data(), 0, {2, 2}, unknown, C1), Status::NotSupported);
  for (const Kernel& kernel : kKernels) {
    const auto status = [&](int32_t srcStep, int32_t dstStep, int32_t width, PixelType layout) {
      return filter(src.data(), srcStep, dst.data(), dstStep, {width, 2}, kernel.kind, layout);
    };
    for (const int layout : {-1, 4, 32}) EXPECT_EQ(status(0, 0, 2, PixelType(layout)), Status::NotSupported);
    for (const PixelType layout : {C1, C3, C4, C4x}) {
      // Both steps and layout may be wrong here, and an unserved layout has to be reported first.
      const Status expected = TypeParam::Serves(kernel, layout) ? Status::BadStep : Status::NotSupported;
      // A source row includes the border on both sides: with radius 1, two float pixels of one
      // sample need (2 + 2) * 4 = 16 bytes.
      const int32_t srcRow = (2 + 2 * kernel.radius()) * SamplesOf(layout) * sizeof(Src);
      const int32_t dstRow = 2 * SamplesOf(layout) * sizeof(Dst);
      EXPECT_EQ(status(srcRow - 1, dstRow, 2, layout), expected);
      // A negative step counts by its magnitude, which is one byte too small here.
      EXPECT_EQ(status(srcRow, 1 - dstRow, 2, layout), expected);
      // INT32_MIN cannot be negated in 32 bits. Even with one byte per pixel, the source row of
      // INT32_MAX + 2 * radius bytes is longer than 2^31, so the step is too short.
      EXPECT_EQ(status(INT32_MIN, INT32_MIN, INT32_MAX, layout), expected);
    }
  }
  ExpectSameImage(untouched, dst);
}

// A float filter with every operation in its order; at(x, y) counts from the top left of the window.
float InOrder(FixedFilterKind kind, const std::function<float(int, int)>& at) {
  using Tap = const std::function<float(int)>&;
  // Each of these combines the values t(0), t(1) and so on. The brackets matter: float addition is
  // not associative, and regrouping would change the last bits.
  const auto sum111 = [](Tap t) { return (t(0) + t(1)) + t(2); };
  const auto sum121 = [](Tap t) { return (t(0) + 2 * t(1)) + t(2); };
  const auto scharr = [](Tap t) { return 3 * (t(0) + t(2)) + 10 * t(1); };
  const auto falling = [](Tap t) { return t(0) - t(2); };
  const auto rising = [](Tap t) { return t(2) - t(0); };
  const auto second = [](Tap t) { return (t(0) + t(2)) - 2 * t(1); };
  const auto sum5 = [](Tap t) { return t(0) + t(1) + t(2) + t(3) + t(4); };
  const auto across5 = [](Tap t) { return ((t(0) + t(4)) + (t(1) + t(2))) + t(3); };
  const auto sum14641 = [](Tap t) { return (6 * t(2) + 4 * (t(1) + t(3))) + (t(0) + t(4)); };
  const auto falling5 = [](Tap t) { return 2 * (t(1) - t(3)) + (t(0) - t(4)); };
  const auto rising5 = [](Tap t) { return 2 * (t(3) - t(1)) + (t(4) - t(0)); };
  const auto second5 = [](Tap t) { return (t(0) + t(4)) - 2 * t(2); };
  // The three sums already include the centre once, so k is one more than the centre weight: 9 * c
  // less all nine samples is 8 * c less the eight around it.
  const auto centreLess = [&](float k) { return [&at, k](Tap t) { return k * at(1, 1) - t(0) - t(1) - t(2); }; };
  // Runs down on each column first and combines the results with across. rowsFirst does it the
  // other way round, which is equal in exact arithmetic but rounds differently.
  const auto columnsFirst = [&](auto down, auto across) {
    return across([&](int x) { return down([&](int y) { return at(x, y); }); });
  };
  const auto rowsFirst = [&](auto across, auto down) {
    return down([&](int y) { return across([&](int x) { return at(x, y); }); });
  };
  const auto profile = [&](int y) {
    // Each row is symmetric, so the outer pair o and the inner pair n are added before they are
    // weighted. Writing 0 - o instead of -o gives +0 when o is +0.
    const float o = at(0, y) + at(4, y), n = at(1, y) + at(3, y), c = at(2, y), g = 0 - o, h = 3 * n, t = 3 * c;
    const float gauss[] = {7 * n + 2 * o + 12 * c, 31 * n + 7 * o + 52 * c, 52 * n + 12 * o + 127 * c};
    // With g = -o, h = 3 * n and t = 3 * c, the middle row is -4 * o + 6 * n + 20 * c, as in the
    // table.
    const float laplace[] = {g - h - 4 * c, 3 * g + 2 * t, (4 * g + 2 * h) + (4 * t + 8 * c)};
    // Rows 0 and 4 share their weights, as do rows 1 and 3.
    const int row = std::min(y, 4 - y);
    return kind == Gauss5x5 ? gauss[row] : laplace[row];
  };
  switch (kind) {
      // clang-format off
    case PrewittX:        return columnsFirst(sum111, falling);
    case PrewittY:        return columnsFirst(rising, sum111);
    case SobelX:          return columnsFirst(sum121, falling);
    case SobelY:          return columnsFirst(rising, sum121);
    case SobelSecondX:    return columnsFirst(sum121, second);
    case SobelSecondY:    return columnsFirst(second, sum121);
    case ScharrX:         return columnsFirst(scharr, rising);
    case ScharrY:         return columnsFirst(rising, scharr);
    case HighPass3x3:     return columnsFirst(sum111, centreLess(9));
    case Sharpen3x3:      return columnsFirst(sum111, centreLess(17)) * 0.125f;
    case Gauss3x3:        return columnsFirst(sum121, sum121) * 0.0625f;
    // Giving the factor by its bits pins down the exact float that the filter has to multiply by.
    case Box3x3:          return columnsFirst(sum111, sum111) * std::bit_cast<float>(0x3DE38E39);
    case Box5x5:          return columnsFirst(sum5, across5) * std::bit_cast<float>(0x3D23D70A);
    case HighPass5x5:     return 25 * at(2, 2) - columnsFirst(sum5, across5);
    case SobelX5x5:       return rowsFirst(falling5, sum14641);
    case SobelY5x5:       return rowsFirst(sum14641, rising5);
    case SobelSecondX5x5: return rowsFirst(second5, sum14641);
    case SobelSecondY5x5: return rowsFirst(sum14641, second5);
    case Laplace5x5:      return sum5(profile);
    case Gauss5x5:        return sum5(profile) * std::bit_cast<float>(0x3AE58C54);
      // clang-format on
  }
  return kNaN;
}

// One infinity and one huge sample must not reach beyond their windows. Zeros of both signs fill the right end.
TEST(FixedFloatFilter, HasOneOrderOfOperationsForEveryLayoutAndPlace) {
  F32::ForEachCell([](const Kernel& kernel, PixelType layout) {
    const TestImage<float> src({61, 12}, SamplesOf(layout), {.padding = 2}, kernel.border());
    std::mt19937 random(1);
    // Multiplying by x < 45 leaves zeros at the right, and negative random numbers make some of
    // them -0.
    src.fill([&](int x, int, int) { return std::uniform_real_distribution<float>(-1, 1)(random) / 3 * (x < 45); });
    // Only the window of pixel (0, 0) contains this corner. A sum that is carried along the row by
    // adding and subtracting would spread NaN to its neighbours.
    src.set(-kernel.radius(), -kernel.radius(), 0, kInfinity);
    // Next to 1e8 the small samples lose their digits, so a carried sum would stay wrong after
    // this sample has left the window.
    src.set(9, 1, 0, 1e8f);
    F32::Expect(kernel, layout, src, [](const Kernel& k, const TestImage<float>& image, int x, int y, int s) {
      // InOrder counts from the corner of the window, so the radius is taken off to get back to
      // image coordinates.
      return InOrder(k.kind, [&](int i, int j) { return image.get(x + i - k.radius(), y + j - k.radius(), s); });
    });
  });
}

}  // namespace
}  // namespace vorlinde::test
