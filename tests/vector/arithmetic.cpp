/*
 * Checks the vector kernels for squares, roots, exponentials, products, sums and byte lookup
 * against results that are worked out separately, from double, long double or 128-bit integer
 * arithmetic. A typical test prepares its inputs and expectations once, then runs the kernel in
 * ForEachLevel on a fresh buffer, because many calls write over their own source. WithTraps around
 * a call turns an invalid operation or a division by zero into a crash, so it is left out where
 * such an operation is expected. Some tests change the floating-point control bits around the
 * call, to see whether results depend on them and whether they survive.
 */
#include "vector/arithmetic.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <bit>
#include <cmath>
#include <complex>
#include <limits>

#include "core/fp_control.h"
#include "tests/support/image.h"
#include "tests/support/interference.h"
#include "tests/support/numbers.h"
#include "vector/exponential.h"
#include "vector/integer_square_root.h"
#include "vector/square.h"
#include "vector/square_root.h"

namespace vorlinde::test {
namespace {

// All values of a 16-bit or shorter type.
template <class T>
std::vector<T> AllValues() {
  std::vector<T> values;
  // The counter is an int so that it can pass the largest T and end the loop; a counter of type T
  // would wrap for ever. This is what limits T to 16 bits.
  for (int v = std::numeric_limits<T>::min(); v <= std::numeric_limits<T>::max(); ++v) values.push_back(v);
  return values;
}

template <class T, class Kernel>
void TestScaledSquare(Kernel kernel) {
  const std::vector<T> values = AllValues<T>();
  std::vector<T> expected(values.size());
  for (const int32_t scaleFactor : kScaleFactors) {
    SCOPED_TRACE(scaleFactor);
    // The product is formed in double, where even 65535 * 65535 = 4294836225 is exact, as Scaled
    // requires. In int it would overflow.
    for (size_t i = 0; i < values.size(); ++i)
      expected[i] = Scaled<T>(double{1.0 * values[i]} * values[i], scaleFactor);
    ForEachLevel([&] {
      // Source and destination are the same buffer, so this also checks that no element is
      // overwritten before it is read.
      std::vector<T> squares(values);
      WithTraps([&] { kernel(squares.data(), squares.data(), squares.size(), scaleFactor); });
      ASSERT_EQ(squares, expected);
    });
  }
}

TEST(VecSquare, IntegersAreScaledRoundedAndSaturated) {
  TestScaledSquare<uint8_t>(VecSquareKernel_U8);
  TestScaledSquare<uint16_t>(VecSquareKernel_U16);
  TestScaledSquare<int16_t>(VecSquareKernel_S16);
  // This function has no separate source. The adapter can ignore the first pointer because
  // TestScaledSquare passes the same buffer twice.
  TestScaledSquare<uint16_t>([](const uint16_t*, uint16_t* data, int64_t count, int32_t scaleFactor) {
    EXPECT_EQ(VecSquare_U16InPlace(data, count, scaleFactor), Status::Ok);
  });
}

// Complex numbers with parts of every size and sign.
std::vector<S16c> SomeS16c() {
  const int16_t parts[] = {0, 1, 2, 3, 4, 5, 12, 90, 127, 181, 182, 1000, 20000, 32766, 32767, INT16_MIN};
  std::vector<S16c> values;
  for (const int16_t re : parts) {
    for (const int16_t im : parts) {
      // Bit 0 negates the real part and bit 1 the imaginary one. INT16_MIN negated is 32768 as an
      // int and wraps back to INT16_MIN in the cast, so it stays in the list with its own sign.
      for (const int signs : {0, 1, 2, 3}) {
        values.push_back({static_cast<int16_t>(signs & 1 ? -re : re), static_cast<int16_t>(signs & 2 ? -im : im)});
      }
    }
  }
  return values;
}

TEST(VecSquare, ComplexNumbers) {
  const std::vector<S16c> values = SomeS16c();
  for (const int32_t scaleFactor : kScaleFactors) {
    ForEachLevel([&] {
      std::vector<S16c> squares(values);
      WithTraps([&] { VecSquareKernel_S16c(squares.data(), squares.data(), squares.size(), scaleFactor); });
      for (size_t i = 0; i < values.size(); ++i) {
        // As doubles the parts give exact results. The largest, 2 * 32768 * 32768 = 2^31, would
        // not fit an int.
        const double re = values[i].re, im = values[i].im;
        ASSERT_EQ(squares[i].re, Scaled<int16_t>(re * re - im * im, scaleFactor)) << re << ' ' << im;
        ASSERT_EQ(squares[i].im, Scaled<int16_t>(2 * re * im, scaleFactor)) << re << ' ' << im;
      }
    });
  }
  // WithTraps would end this test: the square of infinity + infinity i subtracts infinity from
  // infinity, which is an invalid operation. The expected real part there is NaN, and the
  // imaginary part is infinity. The second number overflows in its real part alone, since 2 * re *
  // 0 is 0.
  ForEachLevel([] {
    F32c single[] = {{3, 4}, {1e20f, 0}, {kInfinity, kInfinity}};
    F64c twice[] = {{3, 4}, {1e200, 0}, {kInfinity, kInfinity}};
    double real[] = {-3, 1e-200, 1e200};
    VecSquareKernel_F32c(single, single, 3);
    VecSquareKernel_F64c(twice, twice, 3);
    VecSquareKernel_F64(real, real, 3);
    const auto check = [](const auto* z) {
      EXPECT_TRUE(z[0].re == -7 && z[0].im == 24);
      EXPECT_TRUE(z[1].re == kInfinity && z[1].im == 0);
      EXPECT_TRUE(std::isnan(z[2].re) && z[2].im == kInfinity);
    };
    check(single);
    check(twice);
    EXPECT_TRUE(real[0] == 9 && real[1] == 0 && real[2] == kInfinity);
  });
}

// Whether `root` is sqrt(x) / 2^scaleFactor, rounded to nearest with ties to even and limited to `most`, by exact
// comparison of (2 root - 1)^2, 4 x and (2 root + 1)^2.
bool IsScaledRoot(uint64_t root, uint64_t x, int32_t scaleFactor, uint64_t most) {
  using Wide = unsigned __int128;
  if (x == 0) return root == 0;
  // The clamps do not change the verdict. From -70 down, even the root of 1 is too large for 64
  // bits; from 60 up, a root below 2^32 is divided to less than a half and rounds to 0.
  const int up = -2 * std::clamp(scaleFactor, -70, 0), down = 2 * std::clamp(scaleFactor, 0, 60);
  // The shifted square would not fit 128 bits. The scaled root is then at least 2^63, which is
  // beyond INT64_MAX, so the saturated result is the right one.
  if (std::bit_width(x) + 2 + up > 128) return root == most;
  // A negative scale factor multiplies x by 2^up and a positive one multiplies the bounds by
  // 2^down. Nothing is shifted right, so no bit is lost.
  const Wide square = Wide{x} << (2 + up);
  const Wide below = root == 0 ? 0 : (Wide{root} * 2 - 1) * (Wide{root} * 2 - 1) << down;
  const Wide above = (Wide{root} * 2 + 1) * (Wide{root} * 2 + 1) << down;
  const bool even = root % 2 == 0;
  // An even root may lie on either bound, which is a tie, and an odd one may not. For x = 9 and
  // scale factor 1 the exact value is 1.5: root 2 passes since below = 9 << 2 = 36 equals square =
  // 36, and root 1 fails since its above is 36 as well. A root equal to `most` needs no upper
  // bound, as it may be saturated.
  return (even ? below <= square : below < square) && (root == most || (even ? square <= above : square < above));
}

template <class Src, class Dst, class Kernel>
void TestScaledRoot(Kernel kernel, const std::vector<Src>& values) {
  // The kernels for signed sources must return 1 if a value is negative and 0 otherwise. For
  // unsigned types this is false and stays unused.
  const bool anyNegative = std::any_of(values.begin(), values.end(), [](Src v) { return v < 0; });
  std::vector<Dst> roots(values.size());
  for (const int32_t scaleFactor : kScaleFactors) {
    ForEachLevel([&] {
      WithTraps([&] {
        if constexpr (std::is_signed_v<Src>) {
          ASSERT_EQ(kernel(values.data(), roots.data(), values.size(), scaleFactor), anyNegative);
        } else {
          kernel(values.data(), roots.data(), values.size(), scaleFactor);
        }
      });
      for (size_t i = 0; i < values.size(); ++i) {
        // A negative value counts as 0, so its root must be 0 whatever the scale factor.
        ASSERT_TRUE(IsScaledRoot(roots[i], std::max<Src>(values[i], 0), scaleFactor, std::numeric_limits<Dst>::max()))
            << "scale factor " << scaleFactor << ": " << values[i] << " gives " << roots[i];
      }
    });
  }
}

// Numbers of every length, next to squares and to ties.
template <class T>
std::vector<T> RootCandidates() {
  std::vector<T> values{0, 1, 2, std::numeric_limits<T>::max()};
  // The fixed seed gives the same numbers in each run and in each test that asks for them.
  std::mt19937_64 random(1);
  // Half the digits keep the largest candidate in range: for int32_t a root has up to 15 bits, and
  // root * root + root + 1 stays below 2^30.
  constexpr int kRootBits = std::numeric_limits<T>::digits / 2;
  for (int bits = 1; bits <= kRootBits; ++bits) {
    for (int i = 0; i < 8; ++i) {
      const uint64_t root = i == 0 ? (uint64_t{1} << bits) - 1 : random() >> (64 - bits);
      // The square of root + 1/2 is root * root + root + 1/4, so the last two candidates lie on
      // either side of the rounding limit. For root 3 they are 12 and 13, whose roots 3.46 and
      // 3.61 round to 3 and 4.
      for (const uint64_t v :
           {root * root - 1, root * root, root * root + 1, root * root + root, root * root + root + 1}) {
        // With root 0 the first candidate would wrap to -1, and the lists must start without
        // negative numbers.
        if (root > 0) values.push_back(static_cast<T>(v));
      }
    }
  }
  return values;
}

TEST(VecSqrt, IntegerRootsAreCorrectlyRounded) {
  std::vector<int32_t> ints = RootCandidates<int32_t>();
  std::vector<int64_t> longs = RootCandidates<int64_t>();
  TestScaledRoot<int16_t, int16_t>(VecSqrtKernel_S16, AllValues<int16_t>());
  TestScaledRoot<uint16_t, uint16_t>(VecSqrtKernel_U16, AllValues<uint16_t>());
  // The first round has no negative value, so the kernels must return 0. The second has one at the
  // very end of each list and expects 1.
  for (int negative = 0; negative < 2; ++negative) {
    TestScaledRoot<int32_t, int16_t>(VecSqrtKernel_S32S16, ints);
    TestScaledRoot<int64_t, int16_t>(VecSqrtKernel_S64S16, longs);
    TestScaledRoot<int64_t, int64_t>(VecSqrtKernel_S64, longs);
    ints.push_back(INT32_MIN);
    longs.push_back(-1);
  }
}

TEST(VecSqrt, IntegerResultsDoNotDependOnTheCallersRounding) {
  const std::vector<int32_t> ints = RootCandidates<int32_t>();
  const std::vector<int64_t> longs = RootCandidates<int64_t>();
  const std::vector<int16_t> shorts = AllValues<int16_t>();
  ForEachLevel([&] {
    std::vector<int16_t> squares[4], roots[4];
    std::vector<int64_t> longRoots[4];
    for (int i = 0; i < 4; ++i) {
      squares[i].resize(shorts.size());
      roots[i].resize(ints.size());
      longRoots[i].resize(longs.size());
      // Multiples of kRoundDown step through the four values of the rounding field, beginning with
      // round to nearest, whose results are the reference for the others. The scale factors 17, 1
      // and -9 leave fractions, so that the direction could matter.
      const uint32_t settings = SetMxcsrRounding(i * kRoundDown), before = GetMxcsr();
      VecSquareKernel_S16(shorts.data(), squares[i].data(), shorts.size(), 17);
      VecSqrtKernel_S32S16(ints.data(), roots[i].data(), ints.size(), 1);
      VecSqrtKernel_S64(longs.data(), longRoots[i].data(), longs.size(), -9);
      const uint32_t after = GetMxcsr();
      // The old settings return before the checks, so that a failed comparison does not run with a
      // foreign rounding direction.
      RestoreMxcsr(settings);
      // The status flags may change during the calls, so just the rounding field is compared.
      EXPECT_EQ(after & kRoundingMask, before & kRoundingMask);
      EXPECT_EQ(squares[i], squares[0]);
      EXPECT_EQ(roots[i], roots[0]);
      EXPECT_EQ(longRoots[i], longRoots[0]);
    }
  });
}

TEST(VecSqrt, ComplexIntegers) {
  const S16c values[] = {{3, 4}, {0, 2}, {-4, 0}, {5, -12}, {INT16_MIN, INT16_MIN}, {32767, 32767}, {0, 0}};
  // The root with a real part of 0 or more is expected, and its imaginary part takes the sign of
  // the source's. The extremes give 82.4 - 198.9i and 198.9 + 82.4i before rounding.
  const S16c expected[] = {{2, 1}, {1, 1}, {0, 2}, {3, -2}, {82, -199}, {199, 82}, {0, 0}};
  const std::vector<S16c> many = SomeS16c();
  ForEachLevel([&] {
    S16c roots[7];
    VecSqrtKernel_S16c(values, roots, 7);
    EXPECT_EQ(std::memcmp(roots, expected, sizeof roots), 0);
    // Both orders must agree with the long double root on this list; the next test has inputs on
    // which they differ.
    for (const auto& kernel : {VecSqrtScaledKernel_S16c, VecSqrtScaledStableKernel_S16c}) {
      for (const int32_t scaleFactor : kScaleFactors) {
        std::vector<S16c> actual(many);
        WithTraps([&] { kernel(actual.data(), actual.data(), actual.size(), scaleFactor); });
        for (size_t i = 0; i < many.size(); ++i) {
          const auto root = std::sqrt(std::complex<long double>(many[i].re, many[i].im));
          ASSERT_EQ(actual[i].re, Scaled<int16_t>(root.real(), scaleFactor)) << many[i].re << ' ' << many[i].im;
          ASSERT_EQ(actual[i].im, Scaled<int16_t>(root.imag(), scaleFactor)) << many[i].re << ' ' << many[i].im;
        }
      }
    }
  });
}

TEST(VecSqrt, ScaledComplexRootsHaveAnOrderEach) {
  ForEachLevel([] {
    const S16c nearTie{-9781, -2};  // the real part of its root is 10602.500010 / 2^20
    S16c plain, stable;
    // Scale factor -20 multiplies by 2^20, so the value to round lies just above a tie, and the
    // slightest error in an intermediate step can move it to the other side.
    VecSqrtScaledKernel_S16c(&nearTie, &plain, 1, -20);
    VecSqrtScaledStableKernel_S16c(&nearTie, &stable, 1, -20);
    EXPECT_EQ(plain.re, 10602);
    EXPECT_EQ(stable.re, 10603);

    // Half the root is 2.54 - 0.98i. The plain order rounds 0.98, the stable one -0.98.
    const S16c z{22, -20};
    // Rounding to nearest would give -1 in both orders. Rounding down tells them apart, and shows
    // that these kernels follow the caller's direction.
    const MxcsrScope down(kRoundDown, kRoundingMask);
    VecSqrtScaledKernel_S16c(&z, &plain, 1, 1);
    VecSqrtScaledStableKernel_S16c(&z, &stable, 1, 1);
    EXPECT_EQ((std::vector<int>{plain.re, plain.im, stable.re, stable.im}), (std::vector{2, 0, 2, -1}));
  });
}

template <class T, class Kernel>
void TestComplexRoots(Kernel kernel, T large) {
  // The square of `large` overflows T and that of 1 / large underflows to 0, so a kernel that
  // simply added the squares of the parts in T would fail.
  const T parts[] = {0, 1, 2, 3, 4, T(0.1), 1 / large, large};
  std::vector<Complex<T>> values;
  for (const T re : parts) {
    for (const T im : parts) values.insert(values.end(), {{re, im}, {-re, im}, {re, -im}, {-re, -im}});
  }
  ForEachLevel([&] {
    std::vector<Complex<T>> roots(values);
    WithTraps([&] { kernel(roots.data(), roots.data(), roots.size()); });
    for (size_t i = 0; i < values.size(); ++i) {
      // The library takes the sign of a zero into account: for -4 - 0i it gives -2i. The kernels
      // are expected to give 2i there, so the sum turns -0 into +0.
      const T im = values[i].im + 0;  // -0 counts as 0
      const auto exact = std::sqrt(std::complex<long double>(values[i].re, im));
      // The bound is relative, plus the least denormal, so that parts close to 0 still have some
      // room. A part that is exactly 0 may be off by one denormal.
      constexpr long double kError = std::numeric_limits<T>::epsilon(), kLeast = std::numeric_limits<T>::denorm_min();
      ASSERT_LE(std::abs(roots[i].re - exact.real()), exact.real() * kError + kLeast) << values[i].re << ' ' << im;
      ASSERT_LE(std::abs(roots[i].im - exact.imag()), std::abs(exact.imag()) * kError + kLeast)
          << values[i].re << ' ' << im;
    }
  });
}

TEST(VecSqrt, ComplexFloats) {
  TestComplexRoots(VecSqrtKernel_F32c, 1e30f);
  TestComplexRoots(VecSqrtKernel_F64c, 1e250);
  ForEachLevel([] {
    F64c two{2, 0};
    const uint32_t control = SetX87ControlBits(0, 0x300);  // 24 bits of precision
    VecSqrtKernel_F64c(&two, &two, 1);
    // This puts the caller's control word back and returns the one that the kernel left, whose
    // precision field must still be 0. The root itself must have all 53 bits in spite of that
    // setting.
    const uint32_t after = SetX87ControlBits(control, 0xFFFF);
    EXPECT_EQ(two.re, std::sqrt(2.0));
    EXPECT_EQ(after & 0x300, 0u);
  });
}

TEST(VecSqrt, Doubles) {
  const double values[] = {4, 2, 1e300, 5e-324, -0.0, kInfinity, 0.1};
  double negative[] = {9, -1, 16};
  ForEachLevel([&] {
    double roots[7];
    EXPECT_EQ(VecSqrtKernel_F64(values, roots, 7), 0);
    // Comparing bits tells -0.0 from 0, and the root of -0.0 must be -0.0.
    for (int i = 0; i < 7; ++i)
      EXPECT_EQ(std::bit_cast<uint64_t>(roots[i]), std::bit_cast<uint64_t>(std::sqrt(values[i])));
    // A negative number makes the result nonzero and its own root NaN, but does not stop the roots
    // after it.
    EXPECT_NE(VecSqrtKernel_F64(negative, roots, 3), 0);
    EXPECT_TRUE(roots[0] == 3 && std::isnan(roots[1]) && roots[2] == 4);
  });
}

TEST(VecExp, IsWithinOneUnitOfTheExactValue) {
  std::vector<float> values;
  // Stepping through bit patterns instead of values samples each power of two equally densely.
  // Both loops start at the smallest normal number of their sign and stop short of the patterns
  // for which SpecialValues expects infinity and 0.
  for (uint32_t bits = 0x00800000; bits < 0x42B17218; bits += 9973) values.push_back(std::bit_cast<float>(bits));
  for (uint32_t bits = 0x80800000; bits < 0xC2AEAC50; bits += 9973) values.push_back(std::bit_cast<float>(bits));
  ForEachLevel([&] {
    std::vector<float> results(values);
    ASSERT_EQ(VecExp_F32InPlace(results.data(), results.size()), Status::Ok);
    for (size_t i = 0; i < values.size(); ++i) {
      const double exact = std::exp(double{values[i]});
      // This is the distance between neighbouring floats at the exact value: for 1.5 it is 2^-23.
      const double unit = std::ldexp(1.0, std::ilogb(exact) - 23);
      ASSERT_LE(std::abs(results[i] - exact), unit) << values[i];
    }
  });
}

TEST(VecExp, SpecialValues) {
  // These are bit patterns. Denormals give 1. Quiet NaNs of either sign become one negative NaN,
  // while the signalling ones at the end give what the infinity of their sign gives.
  const struct {
    uint32_t value, result;
  } cases[] = {
      {0x00000000, 0x3F800000}, {0x80000000, 0x3F800000}, {0x00000001, 0x3F800000}, {0x807FFFFF, 0x3F800000},
      {0x42B17218, 0x7F800000}, {0x7F800000, 0x7F800000}, {0xC2AEAC50, 0x00000000}, {0xFF800000, 0x00000000},
      {0x7FC00000, 0xFFC00000}, {0xFFC12345, 0xFFC00000}, {0x7F800001, 0x7F800000}, {0xFF800001, 0x00000000},
  };
  for (const auto& c : cases) {
    // The value visits each place in a run of 11, which is no multiple of 4 or 8, so it meets full
    // blocks as well as a remainder. The zeros around it must still give 1.
    for (int place = 0; place < 11; ++place) {
      ForEachLevel([&] {
        float run[11] = {};
        run[place] = std::bit_cast<float>(c.value);
        SetMxcsrBits(0x4041, 0x607F);  // rounds up, denormals as zero, and a flag raised before
        const uint32_t before = GetMxcsr();
        VecExp_F32InPlace(run, 11);
        const uint32_t after = GetMxcsr();
        SetMxcsrBits(0, 0x607F);
        // The whole register must match: the old flag is kept and no new one appears, even for a
        // signalling NaN.
        EXPECT_EQ(after, before);
        for (int i = 0; i < 11; ++i) {
          EXPECT_EQ(std::bit_cast<uint32_t>(run[i]), i == place ? c.result : 0x3F800000) << std::hex << c.value;
        }
      });
    }
  }
}

TEST(VecFloatKernels, WriteToAnotherRun) {
  // The formula works in double, where the square of a float is exact. The cast to float is then
  // its one rounding, and squares and roots can be held to a tolerance of 0.
  const auto test = [](auto kernel, double tolerance, auto formula) {
    const TestImage<float> src({37, 1}, 1), expected(src);
    FillRandom(src);
    expected.fill([&](int x, int, int) { return static_cast<float>(formula(src.get(x, 0))); });
    ForEachLevel([&] {
      const TestImage<float> dst(src.size(), 1);
      kernel(src.data(), dst.data(), 37);
      ExpectSameImage(expected, dst, tolerance);
    });
  };
  test(VecSquareKernel_F32, 0, [](double v) { return v * v; });
  test(VecSqrtKernel_F32, 0, [](double v) { return std::sqrt(v); });
  test(VecExpKernel_F32, 0x1p-22, [](double v) { return std::exp(v); });
}

TEST(VecMultiplyConstant, OneCopiesAndZeroClears) {
  const float values[] = {kSignallingNaN, -0.0f, -3, kInfinity, kQuietNaN};
  constexpr float kZeros[5] = {};
  ForEachLevel([&] {
    float result[5];
    EXPECT_EQ(VecMultiplyConstant_F32(values, 1, result, 5), Status::Ok);
    EXPECT_EQ(std::memcmp(result, values, sizeof values), 0);
    // The buffer still holds the NaNs and the infinity copied above. Zero of either sign must
    // clear them to +0 instead of multiplying.
    EXPECT_EQ(VecMultiplyConstant_F32InPlace(-0.0f, result, 5), Status::Ok);
    EXPECT_EQ(std::memcmp(result, kZeros, sizeof kZeros), 0);
    // The kernel has no such shortcut: NaN and infinity times 0 give NaN, and -3 times 0 gives -0.
    VecMultiplyConstantKernel_F32(values, 0, result, 5);
    EXPECT_TRUE(std::isnan(result[0]) && std::signbit(result[2]) && result[2] == 0 && std::isnan(result[3]));
    EXPECT_EQ(VecMultiplyConstant_F32(values + 2, 2, result, 2), Status::Ok);
    EXPECT_TRUE(result[0] == -6 && result[1] == kInfinity);
  });
}

TEST(VecArithmetic, MultipliesAndAccumulatesInPlace) {
  for (int count = 1; count < 40; ++count) {
    const TestImage<float> src({count, 1}, 1), old(src), expected(src);
    FillRandom(src, 1);
    FillRandom(old, 2);
    expected.fill([&](int x, int, int) { return old.get(x, 0) * 0.3f + src.get(x, 0); });
    ForEachLevel([&] {
      const TestImage<float> sum(old);
      VecMultiplyConstantKernel_F32InPlace(0.3f, sum.data(), count);
      VecAddKernel_F32InPlace(src.data(), sum.data(), count);
      ExpectSameImage(expected, sum);
    });
  }
}

TEST(VecLookup, TakesEachByteFromTheTable) {
  // The run is longer than the table, so each byte value occurs and the first 44 occur twice.
  uint8_t table[256], run[300];
  for (int i = 0; i < 256; ++i) table[i] = static_cast<uint8_t>(std::lround(std::sqrt(i)));
  ForEachLevel([&] {
    for (int i = 0; i < 300; ++i) run[i] = static_cast<uint8_t>(i);
    VecLookupKernel_U8(run, run, 300, table);
    for (int i = 0; i < 300; ++i) EXPECT_EQ(run[i], table[i % 256]);
  });
}

TEST(VecChecks, ComeInTheirOrder) {
  uint16_t words[1] = {};
  float image[16] = {}, other[16] = {};
  ForEachLevel([&] {
    for (const auto& operation : {VecSquare_F32InPlace, VecSqrt_F32InPlace, VecExp_F32InPlace}) {
      // With both arguments wrong, the pointer is reported. The same holds for the calls below.
      EXPECT_EQ(operation(nullptr, 0), Status::NullPointer);
      EXPECT_EQ(operation(image, -1), Status::BadSize);
    }
    EXPECT_EQ(VecSquare_U16InPlace(nullptr, 0, 0), Status::NullPointer);
    EXPECT_EQ(VecSquare_U16InPlace(words, 0, 0), Status::BadSize);
    EXPECT_EQ(VecMultiplyConstant_F32(nullptr, 1, image, 0), Status::NullPointer);
    // A constant of 0 does not skip the size check.
    EXPECT_EQ(VecMultiplyConstant_F32(other, 0, image, 0), Status::BadSize);
  });
}

}  // namespace
}  // namespace vorlinde::test
