/*
 * Compares the bilateral filter with a slow reference and checks the state buffer that the filter
 * depends on. Settings describes a filter, and State asks for the buffer size, builds the state in
 * it and passes it to each filter call. WeightedMean takes its weights from that same state, so
 * comparing images tests only the summing and rounding; the Gaussian values are checked in a test
 * of their own. A state must be built before it can filter, and the last tests pin down which
 * error is reported first when several apply.
 */
#include "filters/bilateral.h"

#include "tests/support/image.h"
#include "tests/support/numbers.h"

namespace vorlinde::test {
namespace {

using enum BilateralKind;
using Image = TestImage<uint8_t>;

// The tests fill this aggregate by position as well as by name, so the order of the fields
// matters.
struct Settings {
  FilterMaskSize mask;
  int32_t step = 1;
  // Both are variances, not deviations: a distance k weighs exp(-k * k / (2 * variance)), so 900
  // stands for a deviation of 30 grey levels.
  float rangeVariance = 900, spaceVariance = 6;
  BilateralKind kind = Weights14Bit;

  // The largest multiple of step within half the mask, so that stepping from -radius hits the
  // centre. Mask 7 with step 2 gives 3 - 1 = 2; mask 5 with step INT32_MAX gives 0. This holds for
  // odd masks: width 4 would give 2 here, while a state has radius 1.
  int radiusX() const { return mask.width / 2 - mask.width / 2 % step; }
  int radiusY() const { return mask.height / 2 - mask.height / 2 % step; }
  Border border() const { return {radiusX(), radiusY(), radiusX(), radiusY()}; }
};

// A state in a buffer of just its size, which starts `shift` bytes behind an aligned address.
class State {
 public:
  explicit State(const Settings& s, int shift = 0) : mask_(s.mask), shift_(shift) {
    int32_t bytes = 0;
    // A constructor cannot use the ASSERT macros, since they return from the function, so failures
    // are only recorded here.
    EXPECT_EQ(BilateralStateSize(s.kind, {1, 1}, s.mask, &bytes), Status::Ok);
    // The memory is filled with 0xFF, so a field that the builder forgot would not pass for zero.
    memory_.assign(shift + bytes, 0xFF);
    EXPECT_EQ(InitBilateralState(s.kind, s.mask, s.rangeVariance, s.spaceVariance, s.step, buffer()), Status::Ok);
  }
  uint8_t* buffer() { return memory_.data() + shift_; }
  uint8_t* end() { return memory_.data() + memory_.size(); }
  // The first byte of the buffer holds the distance to the aligned state behind it, which is why
  // the state is found anew from the buffer at each access.
  BilateralState* operator->() { return reinterpret_cast<BilateralState*>(buffer() + buffer()[0]); }

  void Filter(const Image& src, const Image& dst) { Filter(src, dst, mask_); }
  void Filter(const Image& src, const Image& dst, FilterMaskSize mask) {
    ASSERT_EQ(BilateralFilter_U8C1(src.data(), src.step(), dst.data(), dst.step(), src.size(), mask, buffer()),
              Status::Ok);
  }

 private:
  FilterMaskSize mask_;
  int shift_;
  std::vector<uint8_t> memory_;
};

// With float weights if `one` is 0, or else with integers in which it stands for 1.
uint8_t WeightedMean(const Image& src, int x, int y, const Settings& s, State& state, int one) {
  float weights = 0, sum = 0;
  int64_t integerWeights = 0, integerSum = 0;
  // The centre itself is always visited and has weight 1, so the sum of weights cannot be zero.
  for (int dy = -s.radiusY(); dy <= s.radiusY(); dy += s.step) {
    for (int dx = -s.radiusX(); dx <= s.radiusX(); dx += s.step) {
      const int v = src.get(x + dx, y + dy);
      // The spatial weight depends on the larger of the two distances, not on the Euclidean one:
      // offset (1, 2) uses entry 2. The range table is indexed from its middle by a signed
      // difference from -255 to 255.
      const float weight =
          state->spaceWeights[std::max(std::abs(dx), std::abs(dy))] * state->rangeWeights[v - src.get(x, y)];
      weights += weight, sum += v * weight;
      // Each weight is rounded before summing. With one at 16, a weight of 0.3 becomes 4.8 and
      // then 5, and a weight below 1/32 drops out.
      integerWeights += std::lrint(weight * one), integerSum += v * std::lrint(weight * one);
    }
  }
  // The two forms round halves differently: a mean of 10.5 becomes 10 from integers, as lrint goes
  // to even, and 11 from floats.
  return one ? std::lrint(static_cast<float>(integerSum) / integerWeights) : static_cast<int>(sum / weights + 0.5f);
}

TEST(Bilateral, EveryShapeHasItsFormulaAtEveryWidth) {
  // The flag marks shapes that are computed with integer weights above CPU level 0. The others,
  // and level 0 for all shapes, follow the float formula.
  const std::pair<Settings, bool> shapes[] = {{{{3, 3}}, true},
                                              {{{5, 5}}, true},
                                              {{{7, 7}}, true},
                                              {{{9, 9}}, true},
                                              {{{5, 7}, 2}, true},
                                              {{{9, 9}, 2}, true},
                                              {{{1, 1}}, false},
                                              {{{3, 5}}, false},
                                              {{{9, 1}}, false},
                                              {{{11, 11}}, false},
                                              {{{7, 7}, 3}, false},
                                              {{{9, 9}, 4}, false},
                                              {{{5, 5}, INT32_MAX}, false}};
  for (const auto& shape : shapes) {
    ForEachImageCase([&](const ImageCase& c) {
      // The filter refuses negative steps with BadStep, so images stored upwards are skipped.
      if (c.layout.upwards) return;
      Settings s = shape.first;
      // Kind, variance and buffer alignment follow from the image case, which mixes them without
      // further loops.
      s.kind = c.layout.padding ? Weights4Bit : Weights14Bit;
      s.rangeVariance = c.size.width % 2 ? 900 : 20000;
      SCOPED_TRACE(testing::Message() << "mask " << s.mask.width << " x " << s.mask.height << ", step " << s.step);
      State state(s, c.size.width % 16);
      const Image src(c.size, 1, c.layout, s.border()), floats(c.size, 1), integers(c.size, 1);
      FillRandom(src, c.size.width);
      floats.fill([&](int x, int y, int) { return WeightedMean(src, x, y, s, state, 0); });
      integers.fill(
          [&](int x, int y, int) { return WeightedMean(src, x, y, s, state, s.kind == Weights4Bit ? 16 : 16384); });
      ForEachLevel([&] {
        const Image dst(c.size, 1, c.dstLayout);
        state.Filter(src, dst);
        ExpectSameImage(shape.second && ActiveCpuLevel > 0 ? integers : floats, dst);
        // The integer result with 14-bit weights may differ from the float result by at most 1; no
        // such bound is tested for 4-bit weights.
        if (s.kind == Weights14Bit) ExpectSameImage(floats, dst, 1);
      });
    });
  }
}

TEST(Bilateral, AStateServesSmallerMasks) {
  State state({.mask = {11, 9}});
  for (const FilterMaskSize mask : {FilterMaskSize{5, 5}, {3, 7}}) {
    const Settings s{mask};
    const Image src({29, 4}, 1, {}, s.border()), expected(src.size(), 1);
    FillRandom(src);
    ForEachLevel([&] {
      // The smaller masks read the tables of the 11 x 9 state. Only 5 x 5 is expected to use
      // integers above level 0; 3 x 7 is not square and stays with floats, so the expected image
      // is made anew for each level.
      const int one = mask.width == mask.height && ActiveCpuLevel > 0 ? 16384 : 0;
      expected.fill([&](int x, int y, int) { return WeightedMean(src, x, y, s, state, one); });
      const Image dst(src.size(), 1);
      state.Filter(src, dst, mask);
      ExpectSameImage(expected, dst);
    });
  }
}

TEST(Bilateral, ExtremeVariancesGiveTheBoxMeanOrTheSource) {
  for (const int side : {3, 9, 11}) {
    const Image src({29, 7}, 1, {}, Settings{{side, side}}.border()), box(src.size(), 1), dst(src.size(), 1);
    FillRandom(src);
    src.fill([&](int x, int y, int) { return x > 15 ? 255 : src.get(x, y); });  // the largest sums
    box.fill([&](int x, int y, int) {
      int sum = 0;
      for (int i = 0; i < side * side; ++i) sum += src.get(x + i % side - side / 2, y + i / side - side / 2);
      // The number of pixels is odd, so the mean is never exactly a half, and one expected image
      // fits both ways of rounding.
      return std::lround(1.0 * sum / (side * side));
    });
    const std::tuple<float, float, const Image*> cases[] = {
        {1e30f, 1e30f, &box}, {kInfinity, kInfinity, &box}, {0.01f, 100, &src}, {kTiny, 100, &src}, {100, kTiny, &src}};
    // Huge variances bring all weights to 1 and give the box mean. A tiny one leaves only the
    // source value: with range variance 0.01, a difference of 1 already weighs just exp(-50).
    for (const auto& [rangeVariance, spaceVariance, expected] : cases) {
      State state({{side, side}, 1, rangeVariance, spaceVariance});
      ForEachLevel([&, expected = expected] {
        state.Filter(src, dst);
        ExpectSameImage(*expected, dst);
      });
    }
  }
}

TEST(Bilateral, HalvesGoUpInFloatsAndToEvenInIntegers) {
  const Image src({1, 1}, 1, {}, {1, 1, 1, 1}), dst({1, 1}, 1);
  src.fill([](int x, int y, int) { return x == 0 && y == 0 ? 10 : x == 1 && y == 0 ? 11 : 255; });
  State state({{3, 3}, 1, 1, 1});
  // Only the right neighbour, which is larger by 1, now weighs as much as the centre. The pixels
  // of 255 differ by 245 and weigh nothing, so the mean is (10 + 11) / 2 = 10.5.
  const_cast<float*>(state->rangeWeights)[1] = const_cast<float*>(state->spaceWeights)[1] = 1;
  ForEachLevel([&] {
    state.Filter(src, dst);
    EXPECT_EQ(dst.get(0, 0), ActiveCpuLevel == 0 ? 11 : 10);
  });
}

TEST(BilateralState, HoldsGaussiansThatEndTogether) {
  const struct {
    Settings settings;
    int radiusX, radiusY, length;
  } cases[] = {{{{3, 3}, 1, 0.01f}, 1, 1, 1},    {{{4, 3}, 1, 1}, 1, 1, 4},
               {{{5, 5}, 3, 100}, 0, 0, 37},     {{{21, 21}, 1, 1}, 10, 10, 5},
               {{{3, 11}, 2, 1e30f}, 0, 4, 256}, {{{512, 1}, 1, 5000, 4000}, 255, 0, 256}};
  for (const auto& c : cases) {
    for (int shift = 0; shift < 16; ++shift) {
      const Settings& s = c.settings;
      State state(s, shift);
      // The state starts at the next multiple of 8 strictly behind the buffer's first byte, which
      // needs room for itself: shift 0 gives 8, shift 3 gives 5 and shift 7 gives 1.
      ASSERT_EQ(state.buffer()[0], 8 - shift % 8);
      ASSERT_EQ(state->radiusX, c.radiusX);
      ASSERT_EQ(state->radiusY, c.radiusY);
      const auto expectGaussian = [&](const float* centre, int radius, int step, double variance) {
        for (int k = -radius; k <= radius; ++k) {
          // The same length cuts off both tables, and distances that are no multiple of the step
          // weigh 0.
          const double weight = std::abs(k) < c.length && k % step == 0 ? std::exp(-k * k / (2 * variance)) : 0;
          // The tolerance is relative, so the centre must be exactly 1 and the entries cut off
          // exactly 0.
          ASSERT_NEAR(centre[k], weight, k == 0 ? 0 : weight * 2e-6) << k << " of mask " << s.mask.width;
        }
      };
      expectGaussian(state->rangeWeights, 255, 1, s.rangeVariance);
      expectGaussian(state->spaceWeights, std::max(c.radiusX, c.radiusY), s.step, s.spaceVariance);
      ASSERT_LE(static_cast<const void*>(state->positionWeights + s.mask.width * s.mask.height), state.end());
    }
  }
}

TEST(BilateralState, SizeIsAnsweredOrRefused) {
  const auto answer = [](int kind, ImageSize size, FilterMaskSize mask) {
    int32_t bytes = 0;
    const Status status = BilateralStateSize(BilateralKind{kind}, size, mask, &bytes);
    // The byte count must stay 0 on refusal, so the sum shows either the size or the negative
    // status, and a size written along with an error would alter it.
    return static_cast<int32_t>(status) + bytes;
  };
  EXPECT_EQ(answer(100, {640, 1}, {3, 3}), 2225);
  EXPECT_EQ(answer(101, {1, 1}, {4, 4}), 2241);
  EXPECT_EQ(answer(100, {1, 1}, {5, 5}), 2297);
  EXPECT_EQ(BilateralStateSize(BilateralKind{102}, {}, {}, nullptr), Status::NullPointer);
  // The next three calls correct one argument at a time, which shows the order: image size, mask,
  // kind.
  EXPECT_EQ(answer(102, {1, 0}, {0, 1}), -6);
  EXPECT_EQ(answer(102, {1, 1}, {0, 1}), -33);
  EXPECT_EQ(answer(102, {1, 1}, {1, 1}), -9999);
  // 65536 * 65536 is 0 in 32 bits, so the product must be formed in a wider type or bounded
  // before.
  EXPECT_EQ(answer(100, {1, 1}, {65536, 65536}), -33);
  EXPECT_EQ(answer(100, {1, 1}, {INT32_MAX, INT32_MAX}), -33);
}

TEST(BilateralState, BuilderChecksInOrderAndWritesNothing) {
  std::vector<uint8_t> buffer(8192);
  const BilateralKind unknown{102};
  EXPECT_EQ(InitBilateralState(unknown, {}, 0, 0, 0, nullptr), Status::NullPointer);
  EXPECT_EQ(InitBilateralState(unknown, {3, 0}, 0, 0, 0, buffer.data()), Status::BadMaskSize);
  EXPECT_EQ(InitBilateralState(unknown, {513, 1}, kNaN, 1, 1, buffer.data()), Status::BadArgument);
  EXPECT_EQ(InitBilateralState(unknown, {513, 1}, 1, 0, 1, buffer.data()), Status::BadArgument);
  EXPECT_EQ(InitBilateralState(unknown, {513, 1}, 1, 1, 0, buffer.data()), Status::BadArgument);
  // A side of 513 gets past the first mask check, which refuses only sides below 1; the upper
  // limit is tested after the kind, as the next call shows.
  EXPECT_EQ(InitBilateralState(unknown, {513, 1}, 1, 1, 1, buffer.data()), Status::UnsupportedKind);
  EXPECT_EQ(InitBilateralState(Weights4Bit, {1, 513}, 1, 1, 1, buffer.data()), Status::BadMaskSize);
  EXPECT_EQ(buffer, std::vector<uint8_t>(8192));
}

TEST(Bilateral, ChecksInOrderAndWritesNothing) {
  const uint8_t src[25] = {};
  uint8_t dst = 7;
  State even({.mask = {4, 4}}), odd({.mask = {5, 5}}), noTag({.mask = {3, 3}});
  noTag->tag = 0;
  // The copied state says that it begins 8 bytes on, which was right at its old address. Moved by
  // one byte, that place is no longer aligned.
  std::vector<uint8_t> garbage(2225, 0xFF), misaligned(1);
  misaligned.insert(misaligned.end(), odd.buffer(), odd.end());
  const auto call = [&](ImageSize size, int32_t srcStep, int32_t dstStep, FilterMaskSize mask, uint8_t* state) {
    // The pixel is the centre of a 5 x 5 block of zeros, so with step 5 a radius of up to 2 stays
    // inside src.
    return BilateralFilter_U8C1(src + 12, srcStep, &dst, dstStep, size, mask, state);
  };
  EXPECT_EQ(BilateralFilter_U8C1(nullptr, 0, &dst, 0, {}, {}, odd.buffer()), Status::NullPointer);
  EXPECT_EQ(BilateralFilter_U8C1(src, 0, nullptr, 0, {}, {}, odd.buffer()), Status::NullPointer);
  EXPECT_EQ(call({}, 0, 0, {}, nullptr), Status::NullPointer);
  EXPECT_EQ(call({0, 1}, 0, 0, {}, noTag.buffer()), Status::BadSize);
  EXPECT_EQ(call({1, 1}, -5, 1, {}, noTag.buffer()), Status::BadStep);
  EXPECT_EQ(call({1, 1}, 5, 0, {}, noTag.buffer()), Status::BadStep);
  EXPECT_EQ(call({1, 1}, 5, 1, {3, 0}, noTag.buffer()), Status::BadMaskSize);
  // The 9 x 9 mask is too large for this state as well, but the state is checked before the mask
  // is compared with it.
  EXPECT_EQ(call({1, 1}, 5, 1, {9, 9}, noTag.buffer()), Status::BadState);
  EXPECT_EQ(call({1, 1}, 5, 1, {9, 9}, garbage.data()), Status::BadState);
  EXPECT_EQ(call({1, 1}, 5, 1, {9, 9}, misaligned.data() + 1), Status::BadState);
  // A state for 4 x 4 has radius 1 and serves 3 x 3, but not a side of 4, whose half is 2. The 5 x
  // 5 state has radius 2 and accepts 4 x 4.
  EXPECT_EQ(call({1, 1}, 5, 1, {4, 3}, even.buffer()), Status::BadMaskSize);
  EXPECT_EQ(call({1, 1}, 5, 1, {3, 4}, even.buffer()), Status::BadMaskSize);
  EXPECT_EQ(dst, 7);
  EXPECT_EQ(call({1, 1}, 5, 1, {3, 3}, even.buffer()), Status::Ok);
  EXPECT_EQ(call({1, 1}, 5, 1, {4, 4}, odd.buffer()), Status::Ok);
}

}  // namespace
}  // namespace vorlinde::test
