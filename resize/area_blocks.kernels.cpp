// Areas that all have one shape need no table of spans, and several of them are made at once.
//
// One channel, 2, 4, 8 or 16 columns wide: the rows of neighbouring areas are added in registers, and then their
// columns are sorted so that each lane has one area.
//
// Four bytes: sums are 16-bit integers. Where areas end inside a source pixel, every column and row counts as several
// equal parts, and an area is a whole number of them. At two thirds of the size, that is 3 x 3 quarters of a pixel.
//
// The last areas of a row are made together with some that are done already. The loops over a row are never inlined:
// inside a larger function they would run out of registers.
#include "resize/area_blocks.h"

#include <algorithm>

#include "core/samples.h"
#include "resize/area_sums.h"

namespace vorlinde::LEVEL {
namespace {

// (sum + area / 2) / area, for sums of 2 to 128 bytes in 16-bit lanes that have started from half().
class ByteMeans {
 public:
  explicit ByteMeans(int area) : half_(_mm_set1_epi16(area / 2)) {
    const int shift = 31 - __builtin_clz(area - 1);
    factor_ = _mm_set1_epi16(((1 << (16 + shift)) + area - 1) / area);
    shift_ = _mm_cvtsi32_si128(shift);
  }
  Shorts half() const { return Shorts(half_); }
  Shorts operator()(Shorts sums) const {
    return Shorts(_mm_srl_epi16(_mm_mulhi_epu16(__m128i(sums), factor_), shift_));
  }

 private:
  __m128i half_, factor_, shift_;
};

constexpr int kMostRows = 16;  // of an area of one channel

// Areas of one channel that are made at once: a vector of results.
template <class Sample>
constexpr int kTogether = 16 / sizeof(Sample);

template <int kColumns, size_t kRows>
[[gnu::noinline]] void AverageBlockRow(const AreaPlan& plan, std::span<const float*, kRows> rows, float* dst) {
  using Sums = AreaSums<float, 4>;
  const bool partialSums = kColumns >= 8 && plan.HasPartialSums();
  const double scale = plan.scale;
  const int64_t width = plan.columns.count;
  for (int64_t i = 0; i < width; i += 4) {
    const int64_t x = std::min(i, width - 4);
    __m128 sums[kColumns] = {};
    for (const float* row : rows) {
      for (int k = 0; k < kColumns; ++k) sums[k] += _mm_loadu_ps(row + x * kColumns + 4 * k);
    }
    __m128 columns[kColumns];
    if constexpr (kColumns == 2) {
      columns[0] = _mm_shuffle_ps(sums[0], sums[1], 0x88);
      columns[1] = _mm_shuffle_ps(sums[0], sums[1], 0xDD);
    } else {
      for (int k = 0; k < kColumns; k += 4) {
        for (int area = 0; area < 4; ++area) columns[k + area] = sums[(area * kColumns + k) / 4];
        _MM_TRANSPOSE4_PS(columns[k], columns[k + 1], columns[k + 2], columns[k + 3]);
      }
    }
    const auto column = [&](int64_t k) { return reinterpret_cast<const float*>(columns + k); };
    AddColumns<Sums>({0, kColumns, 0, 0, 0}, partialSums, column).template StoreMeans<4>(dst + x, scale);
  }
}

template <int kColumns, size_t kRows>
[[gnu::noinline]] void AverageBlockRow(const AreaPlan& plan, std::span<const uint8_t*, kRows> rows, uint8_t* dst) {
  const ByteMeans mean(kColumns * static_cast<int>(rows.size()));
  const int64_t width = plan.columns.count;
  for (int64_t i = 0; i < width; i += 16) {
    const int64_t x = std::min(i, width - 16);
    Shorts sums[kColumns] = {};  // of two columns each at first, then of four, and so on
    for (const uint8_t* row : rows) {
      for (int k = 0; k < kColumns; ++k) {
        const __m128i bytes = LoadBytes(row + x * kColumns + 16 * k);
        sums[k] += (Shorts(bytes) & 255) + Shorts(_mm_srli_epi16(bytes, 8));
      }
    }
    const auto pairs = [&](int k) { return _mm_madd_epi16(__m128i(sums[k]), _mm_set1_epi16(1)); };
    for (int count = kColumns / 2; count >= 2; count /= 2) {
      for (int k = 0; k < count; ++k) sums[k] = Shorts(_mm_packs_epi32(pairs(2 * k), pairs(2 * k + 1)));
    }
    StoreSaturated(dst + x, ShortLanes<16>{mean(sums[0] + mean.half()), mean(sums[1] + mean.half())});
  }
}

template <class Sample>
Status AverageOneChannel(const AreaPlan& plan, std::span<const ResizePlane> planes) {
  if (!plan.columns.IsPowerOfTwo() || !plan.rows.IsWhole() || plan.rows.ratio > kMostRows ||
      plan.columns.count < kTogether<Sample>) {
    return Status::NotSupported;
  }
  const auto columns = static_cast<int64_t>(plan.columns.ratio), height = static_cast<int64_t>(plan.rows.ratio);
  const Sample* room[kMostRows];
  const std::span<const Sample*> rows(room, height);
  for (const ResizePlane& plane : planes) {
    const AreaSourceRows<Sample> src(plan, plane, plan.columns.first + plan.columns.skipped * columns);
    const Rows dst{static_cast<Sample*>(plane.dst), plane.dstStep};
    for (int64_t y = 0; y < plan.rows.count; ++y) {
      for (int64_t k = 0; k < height; ++k) room[k] = src[plan.rows.first + y * height + k];
      // Halving is common enough for a loop that knows its rows.
      if (columns == 2 && height == 2) AverageBlockRow<2>(plan, rows.template first<2>(), dst[y]);
      if (columns == 2 && height != 2) AverageBlockRow<2>(plan, rows, dst[y]);
      if (columns == 4) AverageBlockRow<4>(plan, rows, dst[y]);
      if (columns == 8) AverageBlockRow<8>(plan, rows, dst[y]);
      if (columns == 16) AverageBlockRow<16>(plan, rows, dst[y]);
    }
  }
  return Status::Ok;
}

// Adds the samples of one or two rows to the sums, or starts the sums with them.
template <bool kStarts, int kRows>
[[gnu::noinline]] void AddByteRows(const uint8_t* first, const uint8_t* second, int64_t samples, uint16_t* sums) {
  for (int64_t i = 0; i < samples; ++i) sums[i] = (kStarts ? 0 : sums[i]) + first[i] + (kRows == 2 ? second[i] : 0);
}

// Adds up `count` rows; row(y) is the first sample of one.
template <class Row>
void SumByteRows(Row row, int64_t count, int64_t samples, uint16_t* sums) {
  if (count == 1) return AddByteRows<true, 1>(row(0), nullptr, samples, sums);
  AddByteRows<true, 2>(row(0), row(1), samples, sums);
  int64_t y = 2;
  for (; y + 1 < count; y += 2) AddByteRows<false, 2>(row(y), row(y + 1), samples, sums);
  if (y < count) AddByteRows<false, 1>(row(y), nullptr, samples, sums);
}

// Writes every pixel of four sums `times` times, and the last one once more if that is odd.
[[gnu::noinline]] void RepeatPixels(const uint16_t* sums, int64_t samples, int64_t times, uint16_t* repeated) {
  for (int64_t i = 0; i < samples; i += 4, repeated += 4 * times) {
    const __m128i pixel = LoadFirstBytes<8>(sums + i);
    for (int64_t k = 0; k < times; k += 2) StoreBytes(repeated + 4 * k, _mm_unpacklo_epi64(pixel, pixel));
  }
}

// The means of at least 4 areas, each of `columnsEach` pixels of the sums.
[[gnu::noinline]] void AverageFewColumns(const uint16_t* sums, int64_t columnsEach, int area, int64_t width,
                                         uint8_t* dst) {
  const ByteMeans mean(area);
  const int64_t pixel = columnsEach * 4;
  const auto twoPixels = [=](const uint16_t* columns) {
    Shorts sum = mean.half();
    for (int64_t i = 0; i < pixel; i += 4) {
      const __m128 left = _mm_castsi128_ps(LoadFirstBytes<8>(columns + i));
      sum += Shorts(_mm_loadh_pi(left, reinterpret_cast<const __m64*>(columns + pixel + i)));
    }
    return mean(sum);
  };
  for (int64_t i = 0; i < width; i += 4) {
    const int64_t x = std::min(i, width - 4);
    const uint16_t* columns = sums + x * pixel;
    StoreSaturated(dst + x * 4, ShortLanes<16>{twoPixels(columns), twoPixels(columns + 2 * pixel)});
  }
}

Status AverageFourBytes(const AreaPlan& plan, const ResizePlane& image, Scratch& scratch) {
  const int64_t width = plan.columns.count;
  if (width < 4) return Status::NotSupported;
  const AreaParts columns = plan.columns.Parts(), rows = plan.rows.Parts();
  const int64_t skippedParts = int64_t{plan.columns.skipped} * columns.covered, firstPart = skippedParts % columns.each;
  const int64_t samples = (firstPart + width * columns.covered + columns.each - 1) / columns.each * 4;
  uint16_t* const sums = scratch.Take<uint16_t>(samples);
  uint16_t* const parts = columns.each == 1 ? sums : scratch.Take<uint16_t>(samples * columns.each + 4);
  if (scratch.RanOut()) return Status::NoMemory;

  const AreaSourceRows<uint8_t> src(plan, image, plan.columns.first + skippedParts / columns.each);
  const Rows dst{static_cast<uint8_t*>(image.dst), image.dstStep};
  for (int64_t y = 0; y < plan.rows.count; ++y) {
    const auto row = [&](int64_t part) { return src[plan.rows.first + (y * rows.covered + part) / rows.each]; };
    SumByteRows(row, rows.covered, samples, sums);
    if (columns.each > 1) RepeatPixels(sums, samples, columns.each, parts);
    AverageFewColumns(parts + firstPart * 4, columns.covered, columns.covered * rows.covered, width, dst[y]);
  }
  return Status::Ok;
}

}  // namespace

Status AverageBlocks(const AreaPlan& plan, std::span<const ResizePlane> planes, Scratch& scratch) {
  const PixelType type = plan.format.pixelType;
  if (type == PixelType::C1 && plan.format.sampleType == ResizeSampleType::F32)
    return AverageOneChannel<float>(plan, planes);
  if (type == PixelType::C1 && plan.SuitsWholeNumbers()) return AverageOneChannel<uint8_t>(plan, planes);
  if (type == PixelType::C4 && plan.SuitsWholeNumbers()) return AverageFourBytes(plan, planes[0], scratch);
  return Status::NotSupported;
}

}  // namespace vorlinde::LEVEL
