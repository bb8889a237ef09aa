// What the passes of the fixed filters promise, but no whole image shows.
#include <gtest/gtest.h>

#include <random>
#include <vector>

#include "filters/fixed/passes.h"
#include "tests/support/image.h"
#include "tests/support/numbers.h"

namespace vorlinde::LEVEL::fixed {
namespace {

// Steps from lowest to highest one block at a time, so each integer in between is divided at least
// once. The last block is filled up with highest, since LoadBlock takes a full block even where
// fewer sums are left.
template <class Work, int kDivisor>
void ExpectNearestQuotients(int32_t lowest, int32_t highest) {
  constexpr int kBlock = kBlockOf<Work>;
  for (int32_t first = lowest; first <= highest; first += kBlock) {
    Work sums[kBlock], quotients[kBlock];
    for (int i = 0; i < kBlock; ++i) sums[i] = std::min(first + i, highest);
    StoreBlock(quotients, Divided<kDivisor>(LoadBlock<Work>(sums)));
    for (int i = 0; i < kBlock; ++i) {
      const int32_t twiceTheError = std::abs(2 * (quotients[i] * kDivisor - sums[i]));
      // Twice the error may equal the divisor only if the quotient is even, which tests nearest
      // and ties-to-even at once. 12 / 8 as 2 gives 8 + 0 and passes, but as 1 it gives 8 + 1 and
      // fails. An odd divisor has no ties: 13 / 9 as 1 gives 8 + 1, which is still allowed.
      if (twiceTheError + (quotients[i] & 1) > kDivisor) FAIL() << sums[i] << " / " << kDivisor << ": " << quotients[i];
    }
  }
}

TEST(FixedPasses, DivideEverySumToNearestWithTiesToEven) {
  ExpectNearestQuotients<int16_t, 8>(-8 * 255, 16 * 255);
  ExpectNearestQuotients<int16_t, 9>(0, 9 * 255);
  ExpectNearestQuotients<int16_t, 16>(0, 16 * 255);
  ExpectNearestQuotients<int16_t, 25>(0, 25 * 255);
  ExpectNearestQuotients<int32_t, 8>(-8 * 65535, 16 * 65535);
  ExpectNearestQuotients<int32_t, 9>(0, 9 * 65535);
  ExpectNearestQuotients<int32_t, 16>(0, 16 * 65535);
  ExpectNearestQuotients<int32_t, 25>(25 * -32768, 25 * 65535);
  ExpectNearestQuotients<int32_t, 571>(571 * -32768, 571 * 65535);
}

// Each sum that five unsigned rows can have, spread over them at random.
TEST(FixedPasses, CombineUnsignedGaussProfiles) {
  constexpr int kSums = 5 * 65535 + 1;
  std::mt19937 random(1);
  std::vector<int16_t> rows[5];
  for (int sum = 0; sum < kSums; ++sum) {
    for (int row = 0, rest = sum; row < 5; ++row) {
      // The lower bound is what the rows after this one cannot hold. A sum of 300000 needs at
      // least 300000 - 4 * 65535 = 37860 in the first row. For the fifth row both bounds equal
      // rest, so the shares add up to sum.
      const int share =
          std::uniform_int_distribution(std::max(0, rest - (4 - row) * 65535), std::min(rest, 65535))(random);
      // Shares above 32767 turn negative here, so the pass has to read the bits as unsigned.
      rows[row].push_back(static_cast<int16_t>(share));
      rest -= share;
    }
  }
  std::vector<uint8_t> dst(kSums);
  FixedCombine<Gauss5x5, int16_t>({rows[0].data(), rows[1].data(), rows[2].data(), rows[3].data(), rows[4].data()},
                                  dst.data(), kSums, 0);
  // Adding 285 rounds to nearest: 285 gives 0 and 286 gives 1.
  for (int sum = 0; sum < kSums; ++sum) ASSERT_EQ(dst[sum], std::min((sum + 285) / 571, 255)) << sum;
}

// Each element is a row of one sample. There is room for a single sum, whereas the float pass
// tested below also stores zeros behind its sums.
template <class Taps, class Src>
WorkOf<Src> ColumnOf(std::vector<Src> column) {
  WorkOf<Src> sum;
  FixedColumnPass<Taps>(column.data(), &sum, 1, sizeof(Src));
  return sum;
}

TEST(FixedPasses, BiasOnlyTheS16SumsOfThreeRows) {
  // Each sample is raised by 32768 times its weight, so the weights 1, 2, 1 turn 4 * 32767 into 4
  // * 65535. In a difference such a bias would cancel, and five rows are summed without it.
  EXPECT_EQ((ColumnOf<Sum111, int16_t>({-1, 0, 5})), 4 + 3 * 32768);
  EXPECT_EQ((ColumnOf<Sum121, int16_t>({32767, 32767, 32767})), 4 * 65535);
  EXPECT_EQ((ColumnOf<DiffNeg, int16_t>({32767, 0, -32768})), -65535);
  EXPECT_EQ((ColumnOf<Sum11111, int16_t>({-1, -2, -3, -4, -32768})), -32778);
}

// The result of three taps, which has to be the same in a whole block and at the end of a row.
template <class Taps, class Dst>
Dst RowOf(std::vector<int16_t> taps) {
  constexpr int kCount = 19;
  std::vector<int16_t> row;
  // Result i reads samples i, i + 19 and i + 38, one from each run of equal taps.
  for (const int16_t tap : taps) row.insert(row.end(), kCount, tap);
  std::vector<Dst> results(kCount);
  FixedRowPass<Taps>(row.data(), results.data(), kCount, kCount, 0);
  EXPECT_EQ(results.front(), results.back());
  return results.front();
}

TEST(FixedPasses, WrapSumsButSaturateDifferences) {
  // In 16 bits 4 * 16384 = 65536 wraps to 0, and the next sum, 65543, to 7.
  EXPECT_EQ((RowOf<Sum121, int16_t>({16384, 16384, 16384})), 0);
  EXPECT_EQ((RowOf<Sum111, uint8_t>({32767, 32767, 9})), 7);
  EXPECT_EQ((RowOf<Diff, int16_t>({32767, 0, -32768})), 32767);
  EXPECT_EQ((RowOf<DiffNeg, int16_t>({32767, 0, -32768})), -32768);
  EXPECT_EQ((RowOf<Diff, uint8_t>({-32768, 0, 32767})), 1);
  EXPECT_EQ((RowOf<Diff, uint8_t>({5, 0, -1})), 0);
}

TEST(FixedPasses, FillFloatSumsWithZerosButDoNotUpdateThose) {
  const float rows[6][5] = {{1e8f, 1, 2, 3, 4}, {1}, {1}, {1}, {1}, {0, 10, 10, 10, 10}};
  std::vector<float> sums(9, -1);
  FixedColumnPass<Sum11111>(rows[0], sums.data(), 5, sizeof(rows[0]));
  EXPECT_EQ(sums, (std::vector<float>{1e8f, 1, 2, 3, 4, 0, 0, 0, -1}));
  sums[5] = -1;
  // The update takes row 0 off the old sums and adds row 5. Near 1e8 floats lie 8 apart, so the
  // ones of the first column were lost and 1e8 - 1e8 + 0 leaves 0, where adding rows 1 to 5 afresh
  // would give 4.
  FixedColumnPass<Sum11111Update>(rows[0], sums.data(), 5, sizeof(rows[0]));
  EXPECT_EQ(sums, (std::vector<float>{0, 10, 10, 10, 10, -1, 0, 0, -1}));
}

TEST(FixedPasses, TouchNothingThatTheyDoNotNeed) {
  const float one = 1, two = 2, nine = 9;
  float result = test::kNaN;
  // 1 - 2 * 2 + 9 = 6. The second and fourth rows have no weight, so their pointers may be null.
  FixedCombine<SecondDiff5, float>({&one, nullptr, &two, nullptr, &nine}, &result, 1, 0);
  EXPECT_EQ(result, 6);
  for (const int count : {0, -3}) {
    FixedColumnPass<Sum111>(&one, &result, count, 0);
    FixedProfilePass<Gauss5x5>(&one, &result, &result, &result, count, 4, 0);
    EXPECT_EQ(result, 6);
  }
}

// Whole blocks, whose last fourth sample lies on an unreadable page: storing it, even with its own value, crashes.
template <class Sample>
void ExpectFourthUntouched() {
  const std::vector<Sample> results(32, 7);
  const test::TestImage<Sample> dst({8, 1}, 4, {.missingSamples = 1});
  FixedKeepFourth(results.data(), dst.data(), 32, 0);
  EXPECT_EQ(dst.get(7, 0, 2), 7);
}

TEST(FixedPasses, NeverStoreTheFourthSamplesOfU16AndF32) {
  ExpectFourthUntouched<uint16_t>();
  ExpectFourthUntouched<float>();
}

}  // namespace
}  // namespace vorlinde::LEVEL::fixed
