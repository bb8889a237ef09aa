// The loads, stores and row loops that kernels are made of. Like a kernel, this file is compiled for every CPU level.
#include "core/samples.h"

#include "core/map_row.h"
#include "tests/support/image.h"
#include "tests/support/numbers.h"

namespace vorlinde::LEVEL {
namespace {

using namespace test;

// Calls test.operator()<Sample, kCount>() for single pixels and for runs of every integer type.
template <class Test>
void ForEachTypeAndCount(Test test) {
  // The empty first argument only carries the sample type, and the sequence carries the counts;
  // the fold then makes one call per count in order. Four types and six counts give 24 calls.
  const auto forEachCount = [&]<class Sample, int... kCount>(Sample, std::integer_sequence<int, kCount...>) {
    (test.template operator()<Sample, kCount>(), ...);
  };
  constexpr std::integer_sequence<int, 1, 3, 4, 8, 16, 24> kCounts;
  forEachCount(uint8_t{}, kCounts);
  forEachCount(int8_t{}, kCounts);
  forEachCount(uint16_t{}, kCounts);
  forEachCount(int16_t{}, kCounts);
}

// Every value, in every place of a run of `count` that ends at an unreadable page, must become expected(value).
template <class Src, class Dst>
void ExpectConversion(int count, const std::vector<Src>& values, void (*convert)(const Src*, Dst*),
                      Dst (*expected)(Src)) {
  const TestImage<Src> src({count, 1}, 1);
  const TestImage<Dst> dst({count, 1}, 1), converted(dst);
  for (size_t first = 0; first < values.size(); ++first) {
    // The list is rotated by one place per round, so each value visits each place. With 30 values
    // and a count of 3, the last round holds values 29, 0 and 1.
    src.fill([&](int x, int, int) { return values[(first + x) % values.size()]; });
    converted.fill([&](int x, int, int) { return expected(src.get(x, 0)); });
    convert(src.data(), dst.data());
    // The unary plus turns 8-bit values into int, which would otherwise be printed as characters.
    SCOPED_TRACE(testing::Message() << count << " values from " << +values[first]);
    ExpectSameImage(converted, dst);
  }
}

template <class T>
std::vector<T> Edges() {
  std::vector<T> edges;
  // The edges are held in 64 bits, so 1 << 31 stays positive and its neighbours do not overflow.
  // The cast then wraps into T: 257 becomes 1 in uint8_t. Six edges with five values each make 30,
  // duplicates included.
  for (const int64_t edge : {0u, 1u << 7, 1u << 8, 1u << 15, 1u << 16, 1u << 31}) {
    for (const int64_t v : {edge - 1, edge, edge + 1, -edge, -edge - 1}) edges.push_back(static_cast<T>(v));
  }
  return edges;
}

template <class Dst, class Src>
Dst Cast(Src v) {
  return static_cast<Dst>(v);
}

template <class Dst, class Src>
Dst Limited(Src v) {
  using Limits = std::numeric_limits<Dst>;
  // Both comparisons are false for NaN, so it becomes the lowest value: 0 for uint8_t and -32768
  // for int16_t.
  return v > Limits::max() ? Limits::max() : v > Limits::min() ? static_cast<Dst>(v) : Limits::min();
}

template <Rounding kRounding, class Dst>
Dst Rounded(float v) {
  // nearbyint follows the current rounding mode, by default nearest with halves to even, so 2.5
  // gives 2 and 1.5 gives 2.
  if (kRounding == Rounding::NearestEven) return Limited<Dst>(std::nearbyint(v));
  // HalvesUp moves halves away from zero, so -2.5 gives -3. The addend is slightly over a half and
  // added in double, which also lifts floats just below a half: 0.49999994 becomes 1.00000004 and
  // then 1.
  return Limited<Dst>(std::trunc(kRounding == Rounding::HalvesUp ? v + std::copysign(0.5000001, v) : v));
}

TEST(Samples, AreWidenedExactly) {
  ForEachTypeAndCount([]<class Sample, int kCount>() {
    const auto expect = []<class Dst>(void (*convert)(const Sample*, Dst*)) {
      // The reference is a plain cast, so a uint16_t read as shorts keeps its bits: 65535 is
      // expected as -1.
      ExpectConversion(kCount, Edges<Sample>(), convert, Cast<Dst, Sample>);
    };
    // Integers of 8 and 16 bits are whole numbers in float, so the rounding mode cannot change the
    // result.
    constexpr Rounding kAny = Rounding::TowardZero;
    expect(+[](const Sample* src, int16_t* dst) { StoreSaturated(dst, LoadAsShorts<kCount>(src)); });
    expect(+[](const Sample* src, int32_t* dst) { StoreSaturated(dst, LoadAsInts<kCount>(src)); });
    expect(+[](const Sample* src, float* dst) { StoreRounded<kAny>(dst, LoadAsFloats<kCount>(src)); });
    expect(+[](const Sample* src, double* dst) {
      const auto doubles = LoadAsDoubles<kCount>(src);
      std::memcpy(dst, &doubles, kCount * sizeof(double));
    });
    if constexpr (kCount % 8 == 0) {
      expect(+[](const Sample* src, float* dst) { StoreRounded<kAny>(dst, LoadAsWideFloats<kCount>(src)); });
    }
  });
}

TEST(Samples, IntegersSaturate) {
  ForEachTypeAndCount([]<class Sample, int kCount>() {
    const auto ofInts = [](const int32_t* src, Sample* dst) { StoreSaturated(dst, LoadAsInts<kCount>(src)); };
    ExpectConversion(kCount, Edges<int32_t>(), +ofInts, Limited<Sample, int32_t>);
    // Narrowing from shorts is tested only for one-byte samples; an int32_t such as 32769 becomes
    // 255 in uint8_t and 127 in int8_t.
    if constexpr (sizeof(Sample) == 1) {
      const auto ofShorts = [](const int16_t* src, Sample* dst) { StoreSaturated(dst, LoadAsShorts<kCount>(src)); };
      ExpectConversion(kCount, Edges<int16_t>(), +ofShorts, Limited<Sample, int16_t>);
    }
  });
}

template <Rounding kRounding>
void TestRounding() {
  std::vector<float> values;
  for (const float v :
       {0.0f,   0.4999999f, 0.49999994f, 0.5f,     1.5f,     2.5f,     126.5f,  127.5f, 128.5f,    254.5f,
        255.5f, 32766.5f,   32767.5f,    32768.5f, 65534.5f, 65535.5f, 0x1p31f, 3e9f,   kInfinity, kNaN}) {
    // Each value is joined by its neighbouring floats and all their negatives, 120 inputs in
    // total. Those from 0x1p31 upwards do not fit int32_t, so they must be limited before any
    // conversion to it.
    for (const float near : {std::nextafter(v, 0.0f), v, std::nextafter(v, kInfinity)}) {
      values.insert(values.end(), {near, -near});
    }
  }
  ForEachTypeAndCount([&]<class Sample, int kCount>() {
    const auto narrow = [](const float* src, Sample* dst) { StoreRounded<kRounding>(dst, LoadAsFloats<kCount>(src)); };
    ExpectConversion(kCount, values, +narrow, Rounded<kRounding, Sample>);
    if constexpr (kCount % 8 == 0) {
      const auto wide = [](const float* src, Sample* dst) {
        StoreRounded<kRounding>(dst, LoadAsWideFloats<kCount>(src));
      };
      ExpectConversion(kCount, values, +wide, Rounded<kRounding, Sample>);
    }
  });
}

TEST(Samples, FloatsAreLimitedAndRounded) {
  TestRounding<Rounding::NearestEven>();
  TestRounding<Rounding::HalvesUp>();
  TestRounding<Rounding::TowardZero>();
}

// Two destinations, of which each keeps its fourth samples, from a pixel and its right neighbour.
template <Fourth kFourth, class Sample>
void TestWalk() {
  for (int width = 1; width <= 13; ++width) {
    const TestImage<Sample> src({width, 1}, 4, {.missingSamples = 1}, {.right = 1});
    const TestImage<Sample> left({width, 1}, 4, {.missingSamples = 1}), right(left), expected(left);
    FillRandom(src);
    // A block has 16 samples, or four pixels, so widths 1 to 13 reach from a single partial block
    // to three whole blocks and one pixel.
    WalkRow<16, kFourth>(RowSamples(PixelType::C4x, width), [&](int64_t i, auto block) {
      // The body copies 16 samples even for width 1, where the row has three. In and Out must
      // therefore supply pointers with room for a whole block, and keep the two destinations of
      // one step apart.
      std::memcpy(block.Out(left.data() + i), block.In(src.data() + i), 16 * sizeof(Sample));
      std::memcpy(block.Out(right.data() + i), block.In(src.data() + i + 4), 16 * sizeof(Sample));
    });
    for (const int shift : {0, 1}) {
      // The fourth sample is read back from expected itself, so it keeps its value from before the
      // walk through both rounds.
      expected.fill([&](int x, int, int s) { return s == 3 ? expected.get(x, 0, s) : src.get(x + shift, 0, s); });
      ExpectSameImage(expected, shift == 0 ? left : right);
    }
  }
}

TEST(WalkRow, KeepsFourthSamplesAndStaysInsideItsRows) {
  TestWalk<Fourth::Untouched, uint8_t>();
  TestWalk<Fourth::Untouched, float>();
  TestWalk<Fourth::Rewritten, uint8_t>();
  TestWalk<Fourth::Rewritten, uint16_t>();
  TestWalk<Fourth::Rewritten, float>();
}

}  // namespace
}  // namespace vorlinde::LEVEL
