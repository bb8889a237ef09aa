// The rows that a destination row covers are added up, sample by sample, into one row of sums. There the columns that a
// destination pixel covers are added up. A scale turns the sums of areas into their means.
//
// Sums are floats. Areas of so many pixels that floats would spoil the result have doubles. Small areas of bytes have
// 16-bit integers, which are faster: where areas end inside a source pixel, every column and row counts as several equal
// parts, and an area is a whole number of them. At two thirds of the size, that is 3 x 3 parts of 1/2 x 1/2 pixel.
//
// The loops over a row are functions of their own, never inlined: inside a larger one they would run out of registers.
#include "resize/area.h"

#include <algorithm>
#include <cstring>
#include <limits>
#include <span>
#include <type_traits>

#include "core/memory.h"
#include "core/simd.h"
#include "resize/area_plan.h"
#include "resize/area_sums.h"
#include "resize/plan.h"

namespace vorlinde::LEVEL {
namespace {

// The sum of some columns, for the kSamples samples of a pixel at once.
template <int kSamples, class Sum>
class ColumnSum {
 public:
  void Add(const Sum* column) {
    Samples<Sum> samples;
    std::memcpy(&samples, column, sizeof(samples));
    total_ += samples;
  }
  void AddShare(const Sum* column, double share) {
    Samples<Sum> samples;
    std::memcpy(&samples, column, sizeof(samples));
    total_ += __builtin_convertvector(__builtin_convertvector(samples, Samples<double>) * share, Samples<Sum>);
  }
  void Store(Sum* column) const { std::memcpy(column, &total_, kSamples * sizeof(Sum)); }

 private:
  // Three samples are followed by the first of the next pixel.
  template <class T>
  using Samples[[gnu::vector_size(sizeof(T) * (kSamples == 3 ? 4 : kSamples))]] = T;

  Samples<Sum> total_ = {};
};

// Adds up the columns of every destination pixel, from the left. The result has room in front of what is still needed.
template <int kSamples, class Sum>
[[gnu::noinline]] void AddColumns(const AreaPlan& plan, Sum* sums) {
  for (int64_t x = 0; x < plan.dstSize.width; ++x) {
    const AreaSpan& span = plan.columns[x];
    const Sum* column = sums + int64_t{span.begin} * kSamples;
    ColumnSum<kSamples, Sum> sum;
    if (span.before != 0) sum.AddShare(column - kSamples, span.before);
    for (int64_t i = 0; i < span.whole; ++i, column += kSamples) sum.Add(column);
    if (span.behind != 0) sum.AddShare(column, span.behind);
    sum.Store(sums + x * kSamples);
  }
}

// Halves go up. Integer means need no clamp: see where the type of the sums is chosen.
template <class Sample, class Sum>
[[gnu::noinline]] void ScaleSums(const Sum* sums, double scale, int64_t count, Sample* means) {
  for (int64_t i = 0; i < count; ++i) {
    const double mean = sums[i] * scale;
    if constexpr (std::is_floating_point_v<Sample>)
      Store(means + i, static_cast<Sample>(mean));
    else
      Store(means + i, static_cast<Sample>(static_cast<int32_t>(mean + 0.5)));
  }
}

// Averages areas of any size.
struct AverageColumns {
  const AreaPlan& plan;
  ResizeFormat format;

  template <class Sample, class Sum>
  void operator()(Sum* sums, Sample* dst) const {
    if (SamplesOf(format.pixelType) == 1)
      AddColumns<1>(plan, sums);
    else if (SamplesOf(format.pixelType) == 3)
      AddColumns<3>(plan, sums);
    else
      AddColumns<4>(plan, sums);

    const int64_t count = int64_t{plan.dstSize.width} * SamplesOf(format.pixelType);
    if (ChannelsOf(format.pixelType) == 3) {
      for (int64_t i = 0; i < count; i += SamplesOf(format.pixelType)) ScaleSums(sums + i, plan.scale, 3, dst + i);
    } else {
      ScaleSums(sums, plan.scale, count, dst);
    }
  }
};

template <class Sample>
Rows<const Sample> SourceRows(const AreaPlan& plan, const ResizePlane& plane, int32_t pixelStep) {
  const Rows image{static_cast<const Sample*>(plane.src), plane.srcStep};
  return {image[plan.srcRect.y] + int64_t{plan.srcRect.x} * pixelStep, plane.srcStep};
}

template <class Sample, class Sum>
Status AverageAreas(const AreaPlan& plan, const ResizeFormat& format, std::span<const ResizePlane> planes) {
  const AverageColumns average{plan, format};
  const int64_t count = plan.SrcWidth() * SamplesOf(format.pixelType);
  const auto sums = MakeBuffer<Sum>(count + 1);
  if (!sums) return Status::NoMemory;
  std::memset(sums.get(), 0, (count + 1) * sizeof(Sum));
  // The last fourth sample need not belong to the image.
  const int64_t samples = ChannelsOf(format.pixelType) == 3 ? count - (SamplesOf(format.pixelType) - 3) : count;

  for (const ResizePlane& plane : planes) {
    const Rows src = SourceRows<Sample>(plan, plane, SamplesOf(format.pixelType));
    AreaWalk walk = plan.WalkRows();
    for (int64_t y = 0; y < plan.dstSize.height; ++y) {
      const AreaSpan span = walk.Next();
      const Rows rows{src[span.begin], plane.srcStep};
      if (span.before == 0) {
        AddRowsToAreaSum<AreaSum::Start>(rows, span.whole, samples, sums.get());
      } else {
        AddShareOfRow<AreaSum::Start>(rows[-1], span.before, samples, sums.get());
        AddRowsToAreaSum<AreaSum::Continue>(rows, span.whole, samples, sums.get());
      }
      if (span.behind != 0) AddShareOfRow<AreaSum::Continue>(rows[span.whole], span.behind, samples, sums.get());
      average(sums.get(), Rows{static_cast<Sample*>(plane.dst), plane.dstStep}[y]);
    }
  }
  return Status::Ok;
}

// Source rows by the number of their parts.
struct RowParts {
  Rows<const uint8_t> rows;
  int64_t first;
  int32_t each;

  const uint8_t* operator[](int64_t part) const { return rows[(first + part) / each]; }
};

// Writes every pixel of four sums `times` times, and the last one once more if that is odd.
[[gnu::noinline]] void RepeatPixels(const uint16_t* sums, int64_t samples, int64_t times, uint16_t* repeated) {
  for (int64_t i = 0; i < samples; i += 4, repeated += 4 * times) {
    const __m128i pixel = _mm_loadl_epi64(reinterpret_cast<const __m128i*>(sums + i));
    for (int64_t k = 0; k < times; k += 2) StoreBytes(repeated + 4 * k, _mm_unpacklo_epi64(pixel, pixel));
  }
}

// The means of areas of 2 to 128 parts, `columnsEach` of them side by side: (sum + area / 2) / area. There are at least
// 4 areas.
[[gnu::noinline]] void AverageFewColumns(const uint16_t* sums, int64_t columnsEach, int area, int64_t width,
                                         uint8_t* dst) {
  const int shift = 31 - __builtin_clz(area - 1);
  const __m128i half = _mm_set1_epi16(area / 2), bits = _mm_cvtsi32_si128(shift);
  const __m128i factor = _mm_set1_epi16(((1 << (16 + shift)) + area - 1) / area);
  const int64_t pixel = columnsEach * 4;
  const auto twoPixels = [=](const uint16_t* columns) {
    __m128i sum = half;
    for (int64_t i = 0; i < pixel; i += 4) {
      const __m128 left = _mm_castsi128_ps(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(columns + i)));
      const __m128 both = _mm_loadh_pi(left, reinterpret_cast<const __m64*>(columns + pixel + i));
      sum = _mm_add_epi16(sum, _mm_castps_si128(both));
    }
    return _mm_srl_epi16(_mm_mulhi_epu16(sum, factor), bits);
  };
  for (int64_t i = 0; i < width; i += 4) {
    const int64_t x = std::min(i, width - 4);
    const uint16_t* columns = sums + x * pixel;
    StoreBytes(dst + x * 4, _mm_packus_epi16(twoPixels(columns), twoPixels(columns + 2 * pixel)));
  }
}

Status AverageFewBytes(const AreaPlan& plan, const ResizePlane& image) {
  const AreaParts columns = plan.ColumnParts(), rows = plan.RowParts();
  const int64_t width = plan.dstSize.width;
  const int64_t samples = (width * columns.covered + columns.each - 1) / columns.each * 4;
  const auto sums = MakeBuffer<uint16_t>(samples * (columns.each + 1) + 4);
  if (!sums) return Status::NoMemory;
  uint16_t* const parts = columns.each == 1 ? sums.get() : sums.get() + samples;

  const Rows src = SourceRows<uint8_t>(plan, image, 4);
  const Rows dst{static_cast<uint8_t*>(image.dst), image.dstStep};
  for (int64_t y = 0; y < plan.dstSize.height; ++y) {
    AddRowsToAreaSum<AreaSum::Start>(RowParts{src, y * rows.covered, rows.each}, rows.covered, samples, sums.get());
    if (columns.each > 1) RepeatPixels(sums.get(), samples, columns.each, parts);
    AverageFewColumns(parts, columns.covered, columns.covered * rows.covered, width, dst[y]);
  }
  return Status::Ok;
}

template <class Sample>
Status ResizeAreaAverage(const AreaPlan& plan, const ResizeFormat& format, std::span<const ResizePlane> planes) {
  if constexpr (sizeof(Sample) == 1) {
    if (format.pixelType == PixelType::C4 && plan.dstSize.width >= 4 && plan.SuitsWholeNumbers())
      return AverageFewBytes(plan, planes[0]);
  }
  constexpr bool kIntegers = std::is_integral_v<Sample>;
  const double area = kIntegers ? plan.WholeArea() : 0;
  // Integer sums of whole samples have to be exact. In other sums, each addition errs by up to 2^-24 of what is summed
  // up so far, half of the sum on average; together that has to be less than half a unit of the mean. Of a float, the
  // first 12 bits have to be right.
  constexpr int kUnits = kIntegers ? std::numeric_limits<Sample>::max() : 1 << 12;
  const double summands = area > 0 ? area : plan.xRatio + plan.yRatio + 8;
  if (summands * kUnits > 1 << 24) return AverageAreas<Sample, double>(plan, format, planes);
  return AverageAreas<Sample, float>(plan, format, planes);
}

}  // namespace

Status AreaResizeFront(const ResizeRequest& request) {
  ResizeImages images;
  if (const Status status = CheckRequest(request, &images); status != Status::Ok) return status;
  AreaPlan plan;
  if (const Status status = PlanAreaResize(request, &plan); status != Status::Ok) return status;
  return ForFormat(images.format, [&]<class Sample, PixelType>() {
    if constexpr (std::is_same_v<Sample, int16_t>) {
      return Status::NotSupported;
    } else {
      return ResizeAreaAverage<Sample>(plan, images.format, images.Planes());
    }
  });
}

}  // namespace vorlinde::LEVEL
