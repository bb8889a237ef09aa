// A warp is a walk times a sampler. A span goes in blocks through short loops: one places a window at each source
// point, the next blends each window into a pixel, plane by plane. Only that one knows the format. An affine walk is
// one addition and feeds the first loop; a perspective walk lists its points beforehand.
#include "warp/rows.h"

#include <algorithm>
#include <cstring>

#include "warp/geometry.h"
#include "warp/planes.h"
#include "warp/samplers.h"
#include "warp/walks.h"

namespace vorlinde::LEVEL {
namespace {

constexpr int kBlock = 64;

// A destination row and its source.
struct Row {
  const WarpBand& band;
  int64_t y;
  Point last;   // the last source pixel that may be read
  Point ahead;  // from a source point to that of a pixel some rows further down
};

// One plane of a row, from its column x on.
template <class Sample, PixelType kType>
class Plane {
 public:
  Plane(const Row& row, int plane, int64_t x)
      : src_{static_cast<const Sample*>(PlaneOf(row.band.src, row.band.format, plane)), row.band.srcStep},
        dst_(Rows{static_cast<Sample*>(PlaneOf(row.band.dst, row.band.format, plane)), row.band.dstStep}[row.y] +
             x * SamplesOf(kType)),
        bytesAhead_(static_cast<int64_t>(row.ahead[1]) * src_.step +
                    static_cast<int64_t>(row.ahead[0]) * SamplesOf(kType) * int64_t{sizeof(Sample)}) {}

  // A slanted walk meets a new cache line with nearly every pixel, and the CPU does not foresee which. So each read
  // asks for what a later row will need.
  Rows<const Sample> Window(Cell cell) const {
    const Sample* first = src_[cell.y] + int64_t{cell.x} * SamplesOf(kType);
    Prefetch(first, bytesAhead_);
    return {first, src_.step};
  }
  Sample* Pixel(int64_t i) const { return dst_ + i * SamplesOf(kType); }

 private:
  Rows<const Sample> src_;
  Sample* dst_;
  int64_t bytesAhead_;
};

template <class Sample, PixelType kType, class Walk>
void CopyNearest(const Row& row, int64_t x, const Walk& start, int64_t count) {
  // Only perspective walks are listed.
  constexpr bool kTiesToEven = kFast && std::is_same_v<Walk, ListedWalk>;
  const Point last = row.last;
  for (int p = 0; p < PlaneCountOf(row.band.format); ++p) {
    const Plane<Sample, kType> plane(row, p, x);
    Walk walk = start;
#pragma GCC unroll 4
    for (int64_t i = 0; i < count; ++i) {
      const uint64_t nearest = _mm_cvtsi128_si64(kTiesToEven ? _mm_cvtpd_epi32(LimitPoint(walk.Next(), last))
                                                             : _mm_cvttpd_epi32(LimitPoint(walk.Next() + 0.5, last)));
      const Cell cell{static_cast<uint32_t>(nearest), static_cast<uint32_t>(nearest >> 32)};
      std::memcpy(plane.Pixel(i), plane.Window(cell).first, ChannelsOf(kType) * sizeof(Sample));
    }
  }
}

template <class Sampler>
struct Windows {
  Cell cells[kBlock];
  typename Sampler::Weights weights[kBlock];
};

// Neither loop is inlined: all formats share this one, and all walks the next.
template <class Sampler, class Walk>
[[gnu::noinline]] void PlaceWindows(Walk& __restrict walk, Point last, int count,
                                    Windows<Sampler>& __restrict windows) {
  for (int i = 0; i < count; ++i) windows.weights[i] = Sampler::Place(walk.Next(), last, &windows.cells[i]);
}

template <class Sample, PixelType kType, class Sampler>
[[gnu::noinline, gnu::flatten]] void BlendWindows(const Row& row, int64_t x, const Windows<Sampler>& windows,
                                                  int count) {
  for (int p = 0; p < PlaneCountOf(row.band.format); ++p) {
    const Plane<Sample, kType> plane(row, p, x);
    for (int i = 0; i < count; ++i) {
      Sampler::template Blend<kType>(plane.Window(windows.cells[i]), windows.weights[i], plane.Pixel(i));
    }
  }
}

template <class Sample, PixelType kType, class Sampler, class Walk>
void Interpolate(const Row& row, int64_t x, const Walk& start, int64_t count) {
  Walk walk = start;
  for (int64_t done = 0; done < count; done += kBlock) {
    const int length = std::min<int64_t>(count - done, kBlock);
    Windows<Sampler> windows;
    PlaceWindows(walk, row.last, length, windows);
    BlendWindows<Sample, kType>(row, x + done, windows, length);
  }
}

// Writes `count` pixels of a row from column x on.
template <class Walk>
using Draw = void (*)(const Row& row, int64_t x, const Walk& walk, int64_t count);

template <class Walk, class Sample, PixelType kType>
Draw<Walk> ChooseSampler(const WarpBand& band) {
  if (band.interpolation == InterpolationKind::Nearest) return CopyNearest<Sample, kType, Walk>;
  const bool linear = band.interpolation == InterpolationKind::Linear;
  if constexpr (kFast && sizeof(Sample) == 1) {
    return linear ? Interpolate<Sample, kType, FixedLinear, Walk> : Interpolate<Sample, kType, FixedCubic, Walk>;
  } else if constexpr (kFast) {
    return linear ? Interpolate<Sample, kType, FloatLinear, Walk> : Interpolate<Sample, kType, FloatCubic, Walk>;
  } else {
    if (linear) return Interpolate<Sample, kType, DoubleLinear, Walk>;
    // Planar images add the rows of a window from the first on, interleaved ones from the last.
    return PlaneCountOf(band.format) > 1 ? Interpolate<Sample, PixelType::C1, DoubleCubic<0>, Walk>
                                         : Interpolate<Sample, kType, DoubleCubic<3>, Walk>;
  }
}

template <class Walk>
Draw<Walk> ChooseDraw(const WarpBand& band) {
  return WithSampleOf(band.format, [&]<class Sample>(Sample) {
    switch (PixelTypeOf(band.format)) {
      case PixelType::C1:
        return ChooseSampler<Walk, Sample, PixelType::C1>(band);
      case PixelType::C3:
        return ChooseSampler<Walk, Sample, PixelType::C3>(band);
      case PixelType::C4:
        return ChooseSampler<Walk, Sample, PixelType::C4>(band);
      default:
        return ChooseSampler<Walk, Sample, PixelType::C4x>(band);
    }
  });
}

Point PointAt(int64_t x, int64_t y) { return Point{static_cast<double>(x), static_cast<double>(y)}; }
Point LastPixel(const WarpBand& band) { return PointAt(band.srcSize.width - 1, band.srcSize.height - 1); }

// In whole pixels, and no more than the source has.
template <class Coeffs>
Point WayAhead(const Coeffs& back, double x, double y, Point last) {
  constexpr int kRowsAhead = 8;
  const WarpPoint here = Carry(back, {x, y}), there = Carry(back, {x, y + kRowsAhead});
  const Point way = _mm_min_pd(_mm_max_pd(Point{there.x - here.x, there.y - here.y}, -last), last);
  return _mm_cvtepi32_pd(_mm_cvtpd_epi32(way));
}

// drawSpan(row, x, walk, count) for each span that has pixels.
template <class Walk, class Coeffs, class DrawSpan>
void WalkSpans(const WarpBand& band, const Coeffs& back, Point last, DrawSpan drawSpan) {
  Walk walk(back, band.firstRow);
  for (int64_t y = band.firstRow; y <= band.lastRow; ++y, walk.NextRow()) {
    const WarpRowSpan span = band.spans[y - band.firstRow];
    const int64_t count = int64_t{span.x1} - span.x0 + 1;
    if (count <= 0) continue;
    walk.StartSpan(span.x0);
    drawSpan(Row{band, y, last, WayAhead(back, span.x0 + count / 2, y, last)}, span.x0, walk, count);
  }
}

// drawBlock(row, x, listed points, count) for each block. The short block of a span is its first.
template <class DrawBlock>
void WalkBlocks(const WarpBand& band, const WarpPerspectiveCoeffs& back, Point last, DrawBlock drawBlock) {
  WalkSpans<PerspectiveWalk>(band, back, last, [&](const Row& row, int64_t x, PerspectiveWalk walk, int64_t count) {
    const int64_t end = x + count;
    for (int length = (count - 1) % kBlock + 1; x < end; x += length, length = kBlock) {
      Point points[kBlock];
      walk.Fill(points, length);
      drawBlock(row, x, ListedWalk{points}, length);
    }
  });
}

}  // namespace

void WarpAffineRows(const WarpBand& band, const WarpAffineCoeffs& back) {
  WalkSpans<AffineWalk>(band, back, LastPixel(band), ChooseDraw<AffineWalk>(band));
}

void WarpPerspectiveRows(const WarpBand& band, const WarpPerspectiveCoeffs& back) {
  WalkBlocks(band, back, LastPixel(band), ChooseDraw<ListedWalk>(band));
}

void WarpPerspectiveRowsBounded(const WarpBand& band, const WarpPerspectiveCoeffs& back, const WarpClipRect& bounds) {
  Point low = PointAt(bounds.xMin, bounds.yMin), high = PointAt(bounds.xMax, bounds.yMax), last = LastPixel(band);
  if constexpr (kFast) {
    if (band.interpolation == InterpolationKind::Linear) last = _mm_min_pd(_mm_max_pd(high, Point{1, 1}), last);
    low = RoundToFloats(low);
    high = RoundToFloats(high);
  }
  const auto inside = [&](Point p) {
    return _mm_movemask_pd(_mm_and_pd(_mm_cmple_pd(low, p), _mm_cmple_pd(p, high))) == 3;
  };
  const Draw<ListedWalk> draw = ChooseDraw<ListedWalk>(band);
  WalkBlocks(band, back, last, [&](const Row& row, int64_t x, ListedWalk block, int count) {
    for (int first = 0, end = 0; first < count; first = ++end) {
      while (end < count && inside(block.points[end])) ++end;
      if (end > first) draw(row, x + first, {block.points + first}, end - first);
    }
  });
}

}  // namespace vorlinde::LEVEL
