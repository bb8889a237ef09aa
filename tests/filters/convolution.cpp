/*
 * Checks convolution filters, and the row routines beneath them, against the plain definition of a
 * convolution. A Kernel holds size, anchor, taps and divisor and works out the expected sum of a
 * pixel, which Filtered turns into a sample. Operation hides the differing signatures of the
 * public filters, so that one generic test body runs through three tables by way of
 * ForEachOperation. The later tests call Convolve, WeightedSumRow, IntegerSumRow and ScaleSums
 * directly and feed them windows built by Kernel::WindowIn. The order of float additions is part
 * of what is checked, so SumAt must keep its loop order.
 */
#include "filters/convolution/convolution.h"

#include <gtest/gtest.h>

#include <bit>

#include "core/fp_control.h"
#include "filters/convolution/integer_sum.h"
#include "filters/convolution/weighted_sum.h"
#include "tests/support/formula.h"
#include "tests/support/interference.h"
#include "tests/support/numbers.h"

namespace vorlinde::test {
namespace {

using enum PixelType;
using enum Status;

// Taps lie row by row with size.width to a row, and they are applied mirrored: the last tap meets
// the top left sample of the window. Only integer taps use the divisor.
template <class Tap>
struct Kernel {
  FilterMaskSize size;
  FilterAnchor anchor;
  std::vector<Tap> taps;
  int32_t divisor = 1;

  // Pixels needed to the left, above, to the right and below. A row of 7 taps with anchor 2 reads
  // from x - 4 to x + 2. An anchor outside the kernel makes one side negative: width 4 with anchor
  // 4 gives -1 on the left and 4 on the right.
  Border border() const { return {size.width - 1 - anchor.x, size.height - 1 - anchor.y, anchor.x, anchor.y}; }
  FilterKernel<Tap> view() const { return {taps.data(), size}; }

  template <class Sample>
  Rows<const Sample> WindowIn(const TestImage<Sample>& src) const {
    // Points at the top left sample of the window of pixel (0, 0), which is where the last tap
    // applies. The step stays that of the image.
    return {src.row(-border().top) - border().left * src.samples(), src.step()};
  }

  // The definition of a convolution, in the arithmetic of Sum.
  template <class Sum, class Sample>
  Sum SumAt(const TestImage<Sample>& src, int x, int y, int s, Sum sum = 0) const {
    // Runs from the last tap to the first, which is the order of the samples in memory. Float sums
    // round differently in another order, so these loops must not be turned round.
    for (int j = size.height - 1; j >= 0; --j) {
      for (int i = size.width - 1; i >= 0; --i) {
        // Both factors are converted before they are multiplied. With uint32_t as Sum, negative
        // taps and overflowing products then wrap modulo 2^32 instead of being undefined.
        sum += Sum(taps[j * size.width + i]) * Sum(src.get(x + anchor.x - i, y + anchor.y - j, s));
      }
    }
    return sum;
  }
};

// Taps of both signs that add up to about 1.
Kernel<float> RandomKernel(FilterMaskSize size, FilterAnchor anchor) {
  // The seed depends on the width alone, so a repeated call with the same size gives the same
  // taps.
  std::mt19937 random(size.width);
  std::vector<float> taps(size.width * size.height);
  // The range from -2 to 4 has the mean 1, and dividing by the number of taps carries that mean
  // over to their sum.
  for (float& tap : taps) tap = std::uniform_real_distribution<float>(-2, 4)(random) / taps.size();
  return {size, anchor, taps};
}

// Accepts only a kernel of one row, since height and anchor.y are dropped. The taps keep their
// order because a single row and a single column are stored alike.
template <class Tap>
Kernel<Tap> Transposed(Kernel<Tap> row) {
  return {{1, row.size.width}, {0, row.anchor.x}, row.taps, row.divisor};
}

template <class Sample>
Sample Rounded(float sum) {
  // A float sum is already the result, while integer samples still have to be rounded and brought
  // into range.
  if constexpr (std::is_same_v<Sample, float>) {
    return sum;
  } else {
    return Scaled<Sample>(sum, 0);
  }
}

template <class Sample>
Sample Divided(int32_t sum, int32_t divisor) {
  // Positive powers of two divide exactly in double; other divisors multiply by a float
  // reciprocal, whose rounding can show: 91 / 14 is 6.5, but the product lies above it and gives 7
  // instead of 6. The test for a positive divisor also keeps out INT32_MIN, which has a single bit
  // as uint32_t.
  const bool exact = divisor > 0 && std::has_single_bit<uint32_t>(divisor);
  return Scaled<Sample>(exact ? double(sum) / divisor : float(sum) * (1.0f / float(divisor)), 0);
}

template <class Sample, class Tap>
Sample Filtered(const Kernel<Tap>& kernel, const TestImage<Sample>& src, int x, int y, int s) {
  if constexpr (std::is_same_v<Tap, float>) {
    return Rounded<Sample>(kernel.template SumAt<float>(src, x, y, s));
  } else {
    // The wrapped uint32_t sum turns into int32_t on the way into Divided, so sums beyond 2^31
    // come back as negative numbers.
    return Divided<Sample>(kernel.template SumAt<uint32_t>(src, x, y, s), kernel.divisor);
  }
}

// One of the operations, behind a signature that fits them all.
template <class Sample, class Tap>
struct Operation {
  // Row and Column filters take a tap count and one anchor coordinate, Rectangle filters take a
  // whole size and anchor.
  enum Shape { Row, Column, Rectangle };

  const char* name;
  Shape shape;
  PixelType type;
  // The taps are passed apart from the kernel, so that a test can hand over a null pointer and
  // leave the kernel intact.
  std::function<Status(const Sample*, int32_t, Sample*, int32_t, ImageSize, const Tap*, const Kernel<Tap>&)> call;

  template <class Filter>
  Operation(const char* name, Shape shape, PixelType type, Filter filter) : name(name), shape(shape), type(type) {
    // The name shape means the constructor's parameter here, not the member. The lambda therefore
    // copies what it needs and holds no pointer to the Operation.
    call = [=](auto src, auto srcStep, auto dst, auto dstStep, auto size, auto taps, const Kernel<Tap>& k) {
      const auto run = std::bind_front(filter, src, srcStep, dst, dstStep, size, taps);
      // A row filter never sees the kernel's height, nor a column filter its width, so a wrong
      // value there has no effect. The Rectangle branch uses neither variable.
      [[maybe_unused]] const int32_t count = shape == Row ? k.size.width : k.size.height,
                                     anchor = shape == Row ? k.anchor.x : k.anchor.y;
      if constexpr (std::is_same_v<Tap, int32_t>) {
        return run(count, anchor, k.divisor);
      } else if constexpr (std::is_invocable_v<decltype(run), int32_t, int32_t>) {
        return run(count, anchor);
      } else {
        return run(k.size, k.anchor);
      }
    };
  }

  // The size comes from dst; src has to bring the border that the kernel needs.
  Status operator()(const TestImage<Sample>& src, const TestImage<Sample>& dst, const Kernel<Tap>& kernel) const {
    return call(src.data(), src.step(), dst.data(), dst.step(), dst.size(), kernel.taps.data(), kernel);
  }
  // Tests write one-dimensional kernels as rows, and column filters get them turned. Rectangular
  // filters take the row as it is.
  Kernel<Tap> Oriented(const Kernel<Tap>& row) const { return shape == Column ? Transposed(row) : row; }
};

using FloatFilter = Operation<float, float>;
using ByteFilter = Operation<uint8_t, float>;
using IntFilter = Operation<uint8_t, int32_t>;

const FloatFilter kFloatFilters[] = {
    {"FilterRow_F32C1", FloatFilter::Row, C1, FilterRow_F32C1},
    {"FilterRow_F32C4", FloatFilter::Row, C4, FilterRow_F32C4},
    {"FilterRow_F32C4x", FloatFilter::Row, C4x, FilterRow_F32C4x},
    {"FilterColumn_F32C1", FloatFilter::Column, C1, FilterColumn_F32C1},
    {"FilterColumn_F32C4", FloatFilter::Column, C4, FilterColumn_F32C4},
    {"FilterColumn_F32C4x", FloatFilter::Column, C4x, FilterColumn_F32C4x},
    {"Filter2D_F32C4", FloatFilter::Rectangle, C4, Filter2D_F32C4},
};
// The entry at index 0 has to remain a C1 filter, because two tests pick it by index and give it
// images with one sample per pixel.
const ByteFilter kByteFilters[] = {
    {"Filter2D_U8C1", ByteFilter::Rectangle, C1, Filter2D_U8C1},
    {"Filter2D_U8C4", ByteFilter::Rectangle, C4, Filter2D_U8C4},
};
// Here too the rounding test relies on index 0 being a C1 filter.
const IntFilter kIntFilters[] = {
    {"FilterRowIntKernel_U8C1", IntFilter::Row, C1, FilterRowIntKernel_U8C1},
    {"FilterRowIntKernel_U8C4", IntFilter::Row, C4, FilterRowIntKernel_U8C4},
    {"FilterRowIntKernel_U8C4x", IntFilter::Row, C4x, FilterRowIntKernel_U8C4x},
    {"FilterColumnIntKernel_U8C1", IntFilter::Column, C1, FilterColumnIntKernel_U8C1},
    {"FilterColumnIntKernel_U8C4", IntFilter::Column, C4, FilterColumnIntKernel_U8C4},
    {"FilterColumnIntKernel_U8C4x", IntFilter::Column, C4x, FilterColumnIntKernel_U8C4x},
};

// The tables differ in element type, so the test must be a generic callable. A failed ASSERT
// inside it leaves only the current operation, and the remaining ones still run.
template <class Test>
void ForEachOperation(Test test) {
  const auto forEach = [&](const auto& operations) {
    for (const auto& operation : operations) {
      SCOPED_TRACE(operation.name);
      test(operation);
    }
  };
  forEach(kFloatFilters);
  forEach(kByteFilters);
  forEach(kIntFilters);
}

template <class Tap>
testing::Message Describe(const Kernel<Tap>& kernel) {
  return testing::Message() << kernel.size.width << " x " << kernel.size.height << " taps";
}

// Anchors lie at the ends of their kernels, inside and outside.
template <class Sample, class Tap>
std::vector<Kernel<Tap>> KernelsFor(const Operation<Sample, Tap>& operation) {
  if constexpr (std::is_same_v<Tap, int32_t>) {
    // Each entry is size, anchor, taps and divisor. The divisors cover 1, powers of two, a
    // negative one and one that is no power of two, so both branches of Divided are taken. The
    // first four kernels have taps that fit into 16 bits.
    return {
        {{1, 1}, {0, 0}, {2}, 1},
        {{2, 1}, {-1, 0}, {3, 1}, 4},
        {{4, 1}, {4, 0}, {-32768, 32767, -9000, -700}, -20000},
        {{7, 1}, {2, 0}, {-30, 170, 410, 620, 400, 190, -20}, 1740},
        {{3, 1}, {0, 0}, {1, 32768, 5}, 1 << 15},                                     // just beyond 16 bits
        {{5, 1}, {4, 0}, {INT32_MAX, -32769, 123456789, INT32_MIN, 98304}, 1 << 23},  // sums wrap
    };
  } else if (operation.shape == operation.Rectangle) {
    // In the second kernel both anchor coordinates lie outside: -1 is left of the three columns
    // and 2 is below the two rows.
    return {RandomKernel({1, 1}, {0, 0}), RandomKernel({3, 2}, {-1, 2}), RandomKernel({5, 4}, {1, 2})};
  } else {
    return {RandomKernel({1, 1}, {0, 0}), RandomKernel({2, 1}, {-1, 0}), RandomKernel({7, 1}, {2, 0})};
  }
}

TEST(Convolution, OperationsFollowTheDefinition) {
  ForEachOperation([]<class Sample, class Tap>(const Operation<Sample, Tap>& operation) {
    for (const Kernel<Tap>& row : KernelsFor(operation)) {
      const Kernel<Tap> kernel = operation.Oriented(row);
      SCOPED_TRACE(Describe(kernel));
      // Upwards is switched off because these operations answer negative steps with BadStep, as
      // ChecksComeInOrderAndWriteNothing demands.
      ExpectFormula<Sample>(
          {.type = operation.type, .border = kernel.border(), .upwards = false},
          [&](auto& src, auto& dst) { return operation(src, dst, kernel); },
          [&](auto& src, auto&, int x, int y, int s) { return Filtered(kernel, src, x, y, s); });
    }
  });
}

TEST(Convolution, LeavesFourthSamplesToOtherThreads) {
  ForEachOperation([]<class Sample, class Tap>(const Operation<Sample, Tap>& operation) {
    if (operation.type != C4x) return;
    const Kernel<Tap> kernel = operation.Oriented({{2, 1}, {0, 0}, {1, 2}});
    const TestImage<Sample> src({19, 1}, 4, {}, kernel.border()), dst(src.size(), 4);
    // Comparing images afterwards would not do, since a sample that is read and written back
    // unchanged looks the same as one left alone.
    ExpectSampleUntouched(dst, 3, [&] { operation(src, dst, kernel); });
  });
}

TEST(Convolution, ASingleOneGivesTheKernelWithItsAnchorThere) {
  const Kernel<float> kernel{{3, 2}, {2, 0}, {1, 2, 3, 4, 5, 6}};
  const TestImage<uint8_t> src({3, 2}, 1, {}, kernel.border()), dst({3, 2}, 1);
  // With the anchor at (2, 0), pixel (x, y) reads the one at (2, 0) exactly when i = x and j = y,
  // so it receives taps[y * 3 + x]. The taps come out unmirrored, as 1 to 6.
  src.fill([](int x, int y, int) { return x == 2 && y == 0; });
  ASSERT_EQ(kByteFilters[0](src, dst, kernel), Ok);
  // Reads both rows as one run of six samples, which needs a dst without padding between its rows.
  EXPECT_EQ(std::vector<float>(dst.data(), dst.data() + 6), kernel.taps);
}

TEST(Convolution, ChecksComeInOrderAndWriteNothing) {
  ForEachOperation([]<class Sample, class Tap>(const Operation<Sample, Tap>& operation) {
    const Kernel<Tap> good = operation.Oriented({{3, 1}, {1, 0}, {1, 2, 1}});
    const TestImage<Sample> src({5, 2}, SamplesOf(operation.type), {}, good.border()), dst(src.size(), src.samples()),
        before(dst);
    FillRandom(src);
    struct Call {
      const Sample* src;
      int32_t srcStep;
      Sample* dst;
      int32_t dstStep;
      ImageSize size;
      const Tap* taps;
      Kernel<Tap> kernel;
    };
    // Starts from valid arguments each time, so that only the change decides the status. Where a
    // change breaks two arguments, the status tells which check comes first.
    const auto statusWith = [&](const std::function<void(Call&)>& change) {
      Call c{src.data(), src.step(), dst.data(), dst.step(), dst.size(), good.taps.data(), good};
      change(c);
      return operation.call(c.src, c.srcStep, c.dst, c.dstStep, c.size, c.taps, c.kernel);
    };
    // Column filters for C4 look at the width before they look at the taps pointer, so a call with
    // both wrong gives BadSize there and NullPointer elsewhere.
    const bool column = operation.shape == operation.Column, widthFirst = column && operation.type == C4;
    ForEachLevel([&] {
      EXPECT_EQ(statusWith([](Call& c) { c.src = nullptr, c.size.height = 0; }), NullPointer);
      EXPECT_EQ(statusWith([](Call& c) { c.dst = nullptr, c.kernel.size = {0, 0}; }), NullPointer);
      EXPECT_EQ(statusWith([](Call& c) { c.taps = nullptr, c.size.width = 0; }), widthFirst ? BadSize : NullPointer);
      EXPECT_EQ(statusWith([](Call& c) { c.size.width = -1, c.kernel.divisor = 0; }), BadSize);
      EXPECT_EQ(statusWith([](Call& c) { c.size.height = 0, c.srcStep = 0; }), BadSize);
      // Column filters are not given a width. For the others, INT32_MAX taps would need a source
      // row far longer than the step, hence BadStep.
      if (!column) {
        EXPECT_EQ(statusWith([](Call& c) { c.kernel.size.width = 0; }), BadSize);
        EXPECT_EQ(statusWith([](Call& c) { c.kernel.size.width = INT32_MAX; }), BadStep);
      }
      if (operation.shape != operation.Row) {
        EXPECT_EQ(statusWith([](Call& c) { c.kernel.size.height = -1; }), BadSize);
      }
      // Integer filters check the divisor before the steps. Float filters take no divisor, so only
      // the step of 0 is left to complain about.
      EXPECT_EQ(statusWith([](Call& c) { c.kernel.divisor = 0, c.dstStep = 0; }),
                std::is_integral_v<Tap> ? ZeroDivisor : BadStep);
      EXPECT_EQ(statusWith([](Call& c) { --c.srcStep; }), BadStep);
      EXPECT_EQ(statusWith([](Call& c) { --c.dstStep; }), BadStep);
      EXPECT_EQ(statusWith([](Call& c) { c.srcStep = -c.srcStep; }), BadStep);
      EXPECT_EQ(statusWith([](Call& c) { c.dstStep = -c.dstStep; }), BadStep);
      // Rows whose bytes are few modulo 2^32.
      EXPECT_EQ(statusWith([](Call& c) { c.size.width = 1 << 28; }), BadStep);
      // With pixels of 4 bytes this width needs 2^32 + 16 bytes. Cut to 32 bits that is 16, less
      // than the 20 bytes of five pixels, so a check in 32 bits would let the call through.
      EXPECT_EQ(statusWith([](Call& c) { c.size.width = (1 << 30) + 4; }), BadStep);
      // One comparison after the whole series is enough, as a write by one of the refused calls
      // would still be visible.
      ExpectSameImage(before, dst);
    });
  });
}

TEST(Convolution, TheWindowMayLieFarFromTheSourcePointer) {
  ForEachOperation([]<class Sample, class Tap>(const Operation<Sample, Tap>& operation) {
    // The window of pixel 0 starts at -2^31 - 1, one beyond the range of int32_t, so offsets have
    // to be computed in 64 bits.
    const Kernel<Tap> kernel = operation.Oriented({{2, 1}, {INT32_MIN, 0}, {1, 2}});
    const TestImage<Sample> window({2, 2}, SamplesOf(operation.type)), dst({1, 1}, window.samples());
    window.fill([](int x, int y, int) { return 5 + x + y; });
    // Bytes from one tap to the next: a whole row for columns, otherwise one pixel, which is half
    // of a row two pixels wide.
    const int64_t distance = operation.shape == operation.Column ? window.step() : window.step() / 2;
    // Moves the source 2^31 + 1 places past the window, so that the filter's offset leads back to
    // its first pixel. The address is computed as an integer because pointer arithmetic outside an
    // array is undefined.
    const auto* src = reinterpret_cast<const Sample*>(uintptr_t(window.data()) + ((int64_t{1} << 31) + 1) * distance);
    ASSERT_EQ(operation.call(src, window.step(), dst.data(), dst.step(), {1, 1}, kernel.taps.data(), kernel), Ok);
    // The last tap, 2, meets the first pixel of the window with value 5, and the tap 1 meets its
    // neighbour with value 6.
    EXPECT_EQ(dst.get(0, 0), 2 * 5 + 1 * 6);
  });
}

TEST(Convolution, BytesDoNotDependOnTheRoundingMode) {
  const auto test = [](const auto& operation, const auto& kernel) {
    const TestImage<uint8_t> src({256, 1}, 1), expected(src);
    src.fill([](int x, int, int) { return x; });
    // Has to happen before the rounding mode changes, since the expected values are themselves
    // computed in floating point.
    expected.fill([&](int x, int y, int s) { return Filtered(kernel, src, x, y, s); });
    ForEachLevel([&] {
      for (const uint32_t mode : {kRoundDown, kRoundUp, kRoundTowardZero}) {
        const TestImage<uint8_t> dst(src.size(), 1);
        const MxcsrScope scope(mode, kRoundingMask);
        ASSERT_EQ(operation(src, dst, kernel), Ok);
        // The filter may switch the mode for itself but has to hand it back as it was.
        EXPECT_EQ(GetMxcsr() & kRoundingMask, mode);
        ExpectSameImage(expected, dst);
      }
    });
  };
  test(kByteFilters[0], Kernel<float>{{1, 1}, {}, {0.1f}});
  // For example, 10 / 14 is about 0.71 and must become 1, although rounding down or toward zero
  // would give 0.
  test(kIntFilters[0], Kernel<int32_t>{{1, 1}, {}, {1}, 14});
}

template <class Sample>
void RunConvolve(const TestImage<Sample>& src, const TestImage<Sample>& dst, PixelType type,
                 const Kernel<float>& kernel) {
  // Convolve gets the corner of the first window instead of pixel (0, 0), so it needs no anchor.
  VORLINDE_DISPATCHED(Convolve<Sample>)
  (kernel.WindowIn(src), {dst.data(), dst.step()}, dst.size(), type, kernel.view());
}

template <class Sample>
class FloatTaps : public testing::Test {};
using Samples = testing::Types<uint8_t, int16_t, uint16_t, float>;
TYPED_TEST_SUITE(FloatTaps, Samples);

TYPED_TEST(FloatTaps, EveryPixelTypeFollowsTheDefinition) {
  const Kernel<float> kernel = RandomKernel({4, 3}, {1, 2});
  for (const PixelType type : {C1, C3, C4, C4x}) {
    SCOPED_TRACE(static_cast<int>(type));
    ExpectFormula<TypeParam>(
        {.type = type, .border = kernel.border()}, [&](auto& src, auto& dst) { RunConvolve(src, dst, type, kernel); },
        [&](auto& src, auto&, int x, int y, int s) { return Filtered(kernel, src, x, y, s); });
  }
}

TYPED_TEST(FloatTaps, ImagesOfManyTilesAndKernelsTooLargeForOne) {
  struct Case {
    ImageSize size;
    FilterMaskSize mask;
  };
  const Case cases[] = {
      {{131, 70}, {5, 3}}, {{70, 3}, {1, 32}}, {{70, 3}, {2, 30}}, {{70, 3}, {2, 31}}, {{9, 2}, {2000, 1}}};
  for (const Case& c : cases) {
    for (const PixelType type : {C4, C4x}) {
      // Anchor 0 puts the whole border to the left and above. The mask of 2000 taps needs 1999
      // pixels to the left of an image only 9 wide.
      const Kernel<float> kernel = RandomKernel(c.mask, {0, 0});
      SCOPED_TRACE(Describe(kernel));
      const Layout layout{.padding = 3, .missingSamples = 4 - ChannelsOf(type)};
      // Each level starts from a fresh copy of old, and expected is built on the same copy, so
      // samples that must not change compare equal.
      const TestImage<TypeParam> src(c.size, 4, layout, kernel.border()), old(c.size, 4, layout), expected(old);
      FillRandom(src);
      expected.fill([&](int x, int y, int s) {
        return s < ChannelsOf(type) ? Filtered(kernel, src, x, y, s) : old.get(x, y, s);
      });
      ForEachLevel([&] {
        const TestImage<TypeParam> dst(old);
        RunConvolve(src, dst, type, kernel);
        ExpectSameImage(expected, dst);
      });
    }
  }
}

// A kernel of two rows on a constant image gives `result` in whole blocks and behind them.
template <class Sample>
void ExpectConstant(Sample sample, std::vector<float> taps, Sample result) {
  SCOPED_TRACE(testing::PrintToString(taps));
  // Half of the taps go to each row: six make a kernel of 3 x 2, two make 1 x 2. The count must be
  // even, or the last tap is lost.
  const Kernel<float> kernel{{static_cast<int32_t>(taps.size() / 2), 2}, {}, taps};
  const TestImage<Sample> src({70, 1}, 1, {}, kernel.border()), expected(src.size(), 1);
  src.fill([&](int, int, int) { return sample; });
  expected.fill([&](int, int, int) { return result; });
  ForEachLevel([&] {
    const TestImage<Sample> dst(src.size(), 1);
    RunConvolve(src, dst, C1, kernel);
    ExpectSameImage(expected, dst);
  });
}

// From the last tap the sum goes 2^24, then 2^24 + 1, which rounds back to 2^24, then 0 and
// finally 5. From the first tap it is 5 - 2^24 + 1 + 2^24 = 6, and adding up each row by itself
// also gives 6.
TYPED_TEST(FloatTaps, OneRunningSumFromTheLastTap) {
  // The 1 is lost in 2^24. Any other direction, or a sum for each row, keeps it or loses the 5.
  ExpectConstant<TypeParam>(1, {5, -0x1p24f, 1, 0, 0, 0x1p24f}, 5);
  // With float samples each product is 0 * -1 = -0. A sum that starts at +0 stays +0, whereas one
  // that starts with the first product would end as -0.
  ExpectConstant<TypeParam>(0, {-1, -1}, 0);  // not -0
}

TYPED_TEST(FloatTaps, IntegersRoundToEvenAndSaturate) {
  using Limits = std::numeric_limits<TypeParam>;
  if constexpr (Limits::is_integer) {
    // 2.5 and 3.5 are ties and go to the even neighbours 2 and 4. The third case, -2.5, becomes
    // -2, or 0 where the type has no negative values.
    ExpectConstant<TypeParam>(5, {0.5f, 0}, 2);
    ExpectConstant<TypeParam>(7, {0.5f, 0}, 4);
    ExpectConstant<TypeParam>(5, {-0.5f, 0}, Limits::is_signed ? -2 : 0);
    // 3e10 is beyond int32_t as well, so the result must not depend on what an out-of-range
    // conversion to 32 bits yields.
    ExpectConstant<TypeParam>(3, {1e10f, 0}, Limits::max());
    ExpectConstant<TypeParam>(3, {-1e10f, 0}, Limits::min());
    ExpectConstant<TypeParam>(3, {kInfinity, 0}, Limits::max());
    // Infinity times 0 is NaN, which has to end at the lowest value of the type.
    ExpectConstant<TypeParam>(0, {kInfinity, 1}, Limits::min());  // NaN
  } else {
    ExpectConstant<float>(5, {0.5f, 1e-3f}, 5 * 1e-3f + 2.5f);
    ExpectConstant<float>(3, {kInfinity, 0}, kInfinity);
  }
}

TEST(Convolution, ATapOfZeroIsNotSkipped) {
  // With anchor 1 the tap 0 meets infinity, and 0 times infinity is NaN. Leaving out taps of zero
  // would give 1.
  const float src[] = {1, kInfinity}, taps[] = {0, 1};
  ForEachLevel([&] {
    float dst = 0;
    ASSERT_EQ(FilterRow_F32C1(src, 8, &dst, 4, {1, 1}, taps, 2, 1), Ok);
    EXPECT_TRUE(std::isnan(dst));
  });
}

template <class Sample>
void ExpectRowByRowEqualsAtOnce(PixelType type, const Kernel<float>& kernel, int rowsPerCall) {
  // Sums of int16_t samples are expected 65536 times as large. A power of two does not alter the
  // rounding, so scaling the finished sum gives the same as scaling each term.
  constexpr float kScale = std::is_signed_v<Sample> ? 65536 : 1;
  const int32_t width = kernel.size.width, height = kernel.size.height;
  ExpectFormula<Sample, float>(
      {.type = type, .border = kernel.border()},
      [&](auto& src, auto& sums) {
        const Rows<const Sample> window = kernel.WindowIn(src);
        for (int y = 0; y < sums.size().height; ++y) {
          for (int r = 0; r < height; r += rowsPerCall) {
            // Window rows go down while the taps are taken from the end. With 4 rows and 2 per
            // call, window rows 0 and 1 get tap rows 2 and 3, then rows 2 and 3 get tap rows 0 and
            // 1. The height must be a multiple of rowsPerCall, or the last index turns negative.
            const FilterKernel<float> piece{&kernel.taps[(height - r - rowsPerCall) * width], {width, rowsPerCall}};
            VORLINDE_DISPATCHED(WeightedSumRow<Sample>)
            ({window[y + r], window.step}, SamplesOf(type), piece, sums.row(y), RowSamples(type, sums.size().width),
             r == 0 ? SumStart::Zero : SumStart::Accumulator);
          }
        }
      },
      [&](auto& src, auto&, int x, int y, int s) { return kernel.template SumAt<float>(src, x, y, s) * kScale; });
}

TEST(WeightedSumRow, AddingAWindowInPiecesEqualsAddingItAtOnce) {
  for (const PixelType type : {C1, C3, C4}) {
    const Kernel<float> kernel = RandomKernel({5, 3}, {1, 1});
    ExpectRowByRowEqualsAtOnce<uint8_t>(type, kernel, 1);
    ExpectRowByRowEqualsAtOnce<int16_t>(type, kernel, 1);
    ExpectRowByRowEqualsAtOnce<uint16_t>(type, kernel, 1);
  }
  ExpectRowByRowEqualsAtOnce<uint8_t>(C1, RandomKernel({1, 4}, {0, 1}), 2);
}

TEST(WeightedSumRow, SumsStartAtPositiveZero) {
  const uint8_t sample = 0;
  const float tap = -1;
  ForEachLevel([&] {
    float sum = -1;
    VORLINDE_DISPATCHED(WeightedSumRow<uint8_t>)({&sample, 1}, 1, {&tap, {1, 1}}, &sum, 1, SumStart::Zero);
    // The product 0 * -1 is -0, and comparing floats would accept it as 0, so the bits are
    // compared. The initial -1 shows whether SumStart::Zero ignores the old content.
    EXPECT_EQ(std::bit_cast<uint32_t>(sum), 0u);
  });
}

template <class Sample>
void ExpectIntegerSums(FormulaCases<Sample> cases, const Kernel<int32_t>& kernel) {
  SCOPED_TRACE(Describe(kernel));
  cases.border = kernel.border();
  for (const SumStart start : {SumStart::Zero, SumStart::Accumulator}) {
    ExpectFormula<Sample, int32_t>(
        cases,
        [&](auto& src, auto& sums) {
          const Rows<const Sample> window = kernel.WindowIn(src);
          // Distance in bytes between the samples of neighbouring taps: a row of the image for a
          // column kernel, one pixel for a row kernel. One routine thus serves both directions.
          const int64_t distance = kernel.size.height > 1 ? window.step : src.samples() * int{sizeof(Sample)};
          for (int y = 0; y < sums.size().height; ++y) {
            VORLINDE_DISPATCHED(IntegerSumRow<Sample>)
            ({window[y], distance}, kernel.taps.data(), kernel.taps.size(), sums.row(y),
             RowSamples(cases.type, sums.size().width), start);
          }
        },
        [&](auto& src, auto& old, int x, int y, int s) {
          // The accumulator is the old content of the destination, and it wraps along with the
          // products.
          return kernel.template SumAt<uint32_t>(src, x, y, s, start == SumStart::Zero ? 0 : old.get(x, y, s));
        });
  }
}

// Every tap of narrow fits into 16 bits and none of wide does. In the last case each product is
// 2^30, so two reach 2^31 and all three wrap to -2^30.
TEST(IntegerSumRow, SumsAreExactModulo32Bits) {
  const Kernel<int32_t> narrow{{5, 1}, {1, 0}, {32767, -32768, 3, -1, 700}};
  const Kernel<int32_t> wide{{5, 1}, {1, 0}, {-32769, INT32_MIN, INT32_MAX, 32768, 0x12348765}};
  for (const Kernel<int32_t>& row : {narrow, wide}) {
    for (const PixelType type : {C1, C3, C4}) ExpectIntegerSums<uint8_t>({.type = type}, row);
    ExpectIntegerSums<uint8_t>({}, Transposed(row));
    ExpectIntegerSums<int16_t>({}, row);
  }
  // The one pair of products that does not fit into 32 bits.
  ExpectIntegerSums<int16_t>({.fill = [](auto& src) { src.fill([](int, int, int) { return -32768; }); }},
                             {{3, 1}, {}, {-32768, -32768, -32768}});
}

TEST(IntegerSumRow, ALoneTapBeyond16BitsCountsInEveryPlace) {
  const uint8_t samples[] = {3, 5, 7};
  ForEachLevel([&] {
    for (const int32_t tap : {32768, -32769}) {
      for (int place = 0; place < 3; ++place) {
        int32_t taps[3] = {}, sum = 0;
        // The other taps are zero, so a wide tap that is cut to 16 bits shows at once: 32768 would
        // turn into -32768. Place 0 meets the last sample, which gives 32768 * 7.
        taps[place] = tap;
        VORLINDE_DISPATCHED(IntegerSumRow<uint8_t>)({samples, 1}, taps, 3, &sum, 1, SumStart::Zero);
        EXPECT_EQ(sum, tap * samples[2 - place]) << "tap " << place;
      }
    }
  });
}

template <class Dst, PixelType kType>
void RunScaleSums(const TestImage<int32_t>& sums, const TestImage<Dst>& dst, int32_t divisor) {
  for (int y = 0; y < dst.size().height; ++y) {
    VORLINDE_DISPATCHED(ScaleSums<Dst, kType>)(sums.row(y), dst.row(y), dst.size().width, divisor);
  }
}

TEST(ScaleSums, WorkedValues) {
  struct Case {
    int32_t divisor, sum, quotient;
  };
  // Ties go to even: 1 / 2 gives 0, 3 / 2 gives 2 and -6 / 4 gives -2. The quotient column is
  // already limited to int16_t, as in 40000 below zero becoming -32768. INT32_MIN / -1 would
  // overflow in int32_t but must give 32767 here.
  const Case cases[] = {
      {1, -5, -5},
      {1, 300, 300},
      {1, INT32_MAX, 32767},
      {1, -40000, -32768},
      {2, 1, 0},
      {2, 3, 2},
      {2, 509, 254},
      {2, INT32_MAX, 32767},
      {4, -2, 0},
      {4, -6, -2},
      {4, 7, 2},
      {1 << 30, INT32_MAX, 2},
      {1 << 30, INT32_MIN, -2},
      {1 << 17, (401 << 16) + 1, 201},  // as a float, this sum is a tie
      {3, 2, 1},
      {3, 764, 255},
      {6, 3, 0},
      {6, 1275, 212},
      {10, 35, 4},
      {10, 765, 76},
      {14, 91, 7},  // the product lies above the tie
      {-1, 5, -5},
      {-1, INT32_MIN, 32767},
      {-2, -510, 255},
      {INT32_MIN, INT32_MIN, 1},
      {INT32_MIN, INT32_MAX, -1},
  };
  const TestImage<int32_t> sums({1, 1}, 1);
  const TestImage<uint8_t> byte({1, 1}, 1);
  const TestImage<int16_t> word({1, 1}, 1);
  ForEachLevel([&] {
    for (const Case& c : cases) {
      SCOPED_TRACE(testing::Message() << c.sum << " / " << c.divisor);
      sums.set(0, 0, 0, c.sum);
      RunScaleSums<uint8_t, C1>(sums, byte, c.divisor);
      RunScaleSums<int16_t, C1>(sums, word, c.divisor);
      // The byte range lies within that of int16_t, so clamping the listed quotient gives the
      // expected byte.
      EXPECT_EQ(byte.get(0, 0), std::clamp(c.quotient, 0, 255));
      EXPECT_EQ(word.get(0, 0), c.quotient);
    }
  });
}

template <class Dst, PixelType kType>
void ExpectScaledRows(int32_t divisor) {
  const auto everyMagnitude = [](const TestImage<int32_t>& sums) {
    std::mt19937 random(1);
    // Shifts random numbers by 0 to 31 bits depending on the place, so that neighbours range from
    // full 32-bit values down to 0 and -1.
    sums.fill([&](int x, int y, int s) { return static_cast<int32_t>(random()) >> (x + 7 * y + s) % 32; });
  };
  ExpectFormula<int32_t, Dst>(
      {.type = kType, .fill = everyMagnitude},
      [&](auto& sums, auto& dst) { RunScaleSums<Dst, kType>(sums, dst, divisor); },
      [&](auto& sums, auto&, int x, int y, int s) { return Divided<Dst>(sums.get(x, y, s), divisor); });
}

TEST(ScaleSums, RowsFollowTheDivisorRule) {
  // The first two divisors are divided exactly, while -14 takes the way through the float
  // reciprocal.
  for (const int32_t divisor : {4, 1 << 24, -14}) {
    SCOPED_TRACE(divisor);
    ExpectScaledRows<uint8_t, C1>(divisor);
    ExpectScaledRows<uint8_t, C4x>(divisor);
    ExpectScaledRows<int16_t, C1>(divisor);
  }
}

}  // namespace
}  // namespace vorlinde::test
