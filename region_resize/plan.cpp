// The position of every destination column is computed from its own number, never from that of its neighbour: so it
// does not depend on where the destination rectangle begins. Coordinates stay doubles until they are known to fit.
#include "region_resize/plan.h"

#include <algorithm>
#include <cmath>

#include "resize/weights.h"

namespace vorlinde {
namespace {

// The slack in CoveredPixels lets an edge that rounding put just past a pixel boundary keep that
// pixel: a low edge of 3.00000000005 still begins at 3, not 4.
constexpr double kTolerance = 1e-10;  // in pixels
constexpr auto kOverZero = static_cast<uint32_t>(RegionResizeEdgeMode::BlendOverZero);
constexpr auto kIntoDestination = static_cast<uint32_t>(RegionResizeEdgeMode::BlendIntoDestination);
constexpr uint32_t kEdgeModes = kOverZero | kIntoDestination;

// NaN fails the first comparison, so it needs no test of its own. A shift may have either sign.
bool IsValidMapping(double factor, double shift) { return factor > 0 && std::isfinite(factor) && std::isfinite(shift); }

// The columns and rows of an area are counted in 32 bits.
bool IsAreaFactor(double factor) { return factor >= 0x1p-30 && factor < 1; }

// The mask clears only the two edge bits, so unknown bits stay in the kind and
// IsKnownInterpolation refuses them.
InterpolationKind KindOf(int32_t interpolation) { return static_cast<InterpolationKind>(interpolation & ~kEdgeModes); }

bool IsCubic(InterpolationKind kind) {
  return kind >= InterpolationKind::CubicLagrange && kind <= InterpolationKind::CubicB05C03;
}

bool IsKnownInterpolation(int32_t interpolation) {
  using enum InterpolationKind;
  const InterpolationKind kind = KindOf(interpolation);
  // One edge bit or none passes; both together are refused.
  return (interpolation & kEdgeModes) != kEdgeModes &&
         (kind == Nearest || kind == Linear || IsCubic(kind) || kind == AreaAverage || kind == Lanczos3);
}

// No column may have taps beyond both edges of the image.
InterpolationKind SuitKind(InterpolationKind kind, ImageSize size) {
  const int32_t side = std::min(size.width, size.height);
  // The order of these two steps matters: on a side of 3, Lanczos3 first turns into a cubic, which
  // the next line then turns into Linear. On a side of 5 it stays CubicLagrange.
  if (side < 6 && kind == InterpolationKind::Lanczos3) kind = InterpolationKind::CubicLagrange;
  return side < 4 && IsCubic(kind) ? InterpolationKind::Linear : kind;
}

// A stretch of one axis in pixel coordinates, where pixel p reaches from p to p + 1. After
// MapInto, `low` may exceed `high`, which means that nothing is left.
struct Edges {
  double low, high;
};

// The columns from `start` on, as far as they lie in an image of `length`.
Edges EdgesOf(int32_t start, int32_t count, int32_t length) {
  // The sum is made in 64 bits because start + count can pass INT32_MAX before it is cut to
  // `length`.
  return {static_cast<double>(start), static_cast<double>(std::min<int64_t>(int64_t{start} + count, length))};
}

Edges MapInto(Edges src, double factor, double shift, Edges dst) {
  // A positive factor keeps the two edges in order. A product that overflows to infinity is
  // harmless, as the cut leaves either a finite edge or an empty stretch.
  return {std::max(src.low * factor + shift, dst.low), std::min(src.high * factor + shift, dst.high)};
}

// The pixels that lie between two edges: whole, or with their centres.
AxisRun CoveredPixels(Edges edges, bool whole) {
  // Edges 2.3 and 7.8 give pixels 3 to 6 if whole, and 2 to 7 by their centres. With a low edge of
  // 2.5, the sum 2.9999999999 is truncated to 2, so a centre right on the edge counts.
  const double begin = whole ? std::ceil(edges.low - kTolerance) : std::trunc(edges.low + 0.4999999999);
  const double end = whole ? std::floor(edges.high + kTolerance) : std::trunc(edges.high + 0.5000000001);
  // The comparison comes before the casts because an edge may still be infinite here, and such a
  // double must not be converted to an integer.
  return begin < end ? AxisRun{static_cast<int32_t>(begin), static_cast<int32_t>(end)} : AxisRun{};
}

constexpr int64_t RoundUp(int64_t value, int64_t multiple) { return (value + multiple - 1) / multiple * multiple; }

// Callers rely on these counts. They leave room for the tables of both axes and for the work rows of float samples.
int64_t WorkWords(InterpolationKind kind, int64_t srcWidth, int64_t w, int64_t h, int64_t channels) {
  if (kind == InterpolationKind::AreaAverage) return channels * 2 * RoundUp(srcWidth, 16);
  const auto bothAxes = [=](int64_t each, int64_t multiple) {
    // Each axis is rounded up by itself: 17 columns and 17 rows at a multiple of 16 take 64 words,
    // while their sum would take 48.
    return RoundUp(each * w, multiple) + RoundUp(each * h, multiple);
  };
  const int64_t taps = bothAxes(1, 16);
  switch (kind) {
    case InterpolationKind::Nearest:
      return taps;
    case InterpolationKind::Linear:
      return taps + bothAxes(1, 64) + channels * (RoundUp(2 * w, 64) + 64);
    case InterpolationKind::Lanczos3:
      return taps + bothAxes(1, 32) + channels * (RoundUp(6 * w, 32) + 160) + bothAxes(6, 32) + 2 * 160;
    // All cubic kinds share this count, since each has four taps.
    default:
      return taps + bothAxes(1, 32) + channels * (RoundUp(4 * w, 64) + 192) + bothAxes(4, 32) + 2 * 96;
  }
}

void BuildWeights(InterpolationKind kind, bool integers, double fraction, float* weights) {
  const auto t = static_cast<float>(fraction);
  switch (kind) {
    case InterpolationKind::CubicLagrange:
      return BuildCubicLagrangeWeights(&t, 1, weights);
    case InterpolationKind::CubicBSpline:
      return BuildCubicBSplineWeights(&t, 1, weights);
    case InterpolationKind::CubicCatmullRom:
      return BuildCubicCatmullRomWeights(&t, 1, weights);
    case InterpolationKind::CubicB05C03:
      return BuildCubicB05C03Weights(&t, 1, weights);
    case InterpolationKind::Lanczos3:
      return BuildLanczosWeights(&t, 1, weights);
    default:
      // Linear stores one number per position, the weight of the second tap. For float samples a
      // fraction of 0.25 means 0.75 of the first and 0.25 of the second.
      weights[0] = integers ? WholeLinearWeight(fraction) : t;
  }
}

// Tiny factors make positions far outside the image, and NaN. Those go to `lowest` or to the last pixel.
double Limit(double position, double lowest, int32_t srcLength) {
  // The negated comparison is what catches NaN, for which every ordinary comparison is false. With
  // a length of 10, 9.5 stays and blends two taps that both end up on the last pixel, while 10.2
  // becomes 9.
  return !(position >= lowest) ? lowest : position >= srcLength ? srcLength - 1 : position;
}

// Fills the tables of an axis, unless the scratch runs out.
ResizeAxis PlanAxis(AxisRun dst, double invFactor, double shift, int32_t srcLength, InterpolationKind kind,
                    bool integers, Scratch& scratch) {
  // Nearest has no weights, Linear one, and the others one for each tap.
  const int taps = TapsOf(kind), weightsEach = taps <= 2 ? taps - 1 : taps;
  int32_t* const firstTap = scratch.Take<int32_t>(dst.Count());
  float* const weights = weightsEach > 0 ? scratch.Take<float>(int64_t{dst.Count()} * weightsEach) : nullptr;
  // Nothing is written to either table before this test. PlanTaps asks the scratch again to report
  // the failure.
  if (scratch.RanOut()) return {};
  for (int64_t i = 0; i < dst.Count(); ++i) {
    const double centre = (static_cast<double>(dst.begin + i) + 0.5) * invFactor;
    if (kind == InterpolationKind::Nearest) {
      // Between two pixels, the first is taken.
      firstTap[i] = static_cast<int32_t>(Limit((centre + shift) - kTolerance, 0, srcLength));
    } else {
      // With factor 2 and shift 1, destination pixel 4 has its centre at 2.25 - 0.5 = 1.75 in the
      // source, which is position 1.25 between pixel centres. The fraction is 0.25, and the first
      // tap is 1 for Linear, 0 for a cubic and -1 for Lanczos3.
      const double position = Limit((centre - 0.5) + shift, -1, srcLength), whole = std::floor(position);
      // The result may be negative, and later taps may pass the end. Whoever reads the source has
      // to clamp them, as SourceOf does in the rim.
      firstTap[i] = static_cast<int32_t>(whole) - (taps / 2 - 1);
      BuildWeights(kind, integers, position - whole, weights + i * weightsEach);
    }
  }
  return {srcLength, dst.Count(), weightsEach, firstTap, weights};
}

}  // namespace

// The order of the checks decides which status a call with several faults gets. `plan` is written
// only after all of them have passed.
Status PrepareRegionResize(const void* src, ImageSize srcSize, const ImageRect* srcRect, const void* dst,
                           const ImageRect* dstRect, double xFactor, double yFactor, double xShift, double yShift,
                           int32_t interpolation, const void* workBuffer, RegionResizePlan* plan) {
  if (AnyNull(src, srcRect, dst, dstRect, workBuffer)) return Status::NullPointer;
  if (srcSize.IsEmpty() || !srcRect->IsValid() || !dstRect->IsValid()) return Status::BadSize;
  if (!IsValidMapping(xFactor, xShift) || !IsValidMapping(yFactor, yShift)) return Status::BadScaleFactor;
  if (!IsKnownInterpolation(interpolation)) return Status::BadInterpolation;
  // The size of the whole source counts, not that of `srcRect`, because taps may read beyond the
  // rectangle.
  const InterpolationKind kind = SuitKind(KindOf(interpolation), srcSize);
  const bool averages = kind == InterpolationKind::AreaAverage;
  if (averages && !(IsAreaFactor(xFactor) && IsAreaFactor(yFactor))) return Status::BadScaleFactor;
  // A rectangle that begins behind the source would otherwise reach EdgesOf with its start beyond
  // the cut end.
  if (srcRect->x >= srcSize.width || srcRect->y >= srcSize.height) return Status::RectOutsideSource;

  // The size of the destination is not known, only that it fits into 32 bits.
  const Edges x = MapInto(EdgesOf(srcRect->x, srcRect->width, srcSize.width), xFactor, xShift,
                          EdgesOf(dstRect->x, dstRect->width, INT32_MAX));
  const Edges y = MapInto(EdgesOf(srcRect->y, srcRect->height, srcSize.height), yFactor, yShift,
                          EdgesOf(dstRect->y, dstRect->height, INT32_MAX));
  const bool smooth = (interpolation & kEdgeModes) != 0;
  // With an edge mode, only whole pixels are resized; SmoothOutline later blends the partly
  // covered ones from the exact edges kept in the plan.
  const AxisRun columns = CoveredPixels(x, smooth), rows = CoveredPixels(y, smooth);
  if (columns.Count() == 0 || rows.Count() == 0) return Status::EmptyDestination;

  *plan = {.x0 = columns.begin,
           .y0 = rows.begin,
           .width = columns.Count(),
           .height = rows.Count(),
           .invXFactor = 1 / xFactor,
           .invYFactor = 1 / yFactor,
           .xSourceShift = 0 - xShift / xFactor,
           .ySourceShift = 0 - yShift / yFactor,
           .areaScale = averages ? xFactor * yFactor : 0,
           .exactLeft = x.low,
           .exactRight = x.high,
           .exactTop = y.low,
           .exactBottom = y.high,
           .kind = kind,
           .blendIntoDestination = interpolation & kIntoDestination,
           .blendOverZero = interpolation & kOverZero};
  return Status::Ok;
}

Status CountWorkBytes(const ImageRect* srcRect, const ImageRect* dstRect, int32_t channels, int32_t interpolation,
                      int32_t* bytes) {
  if (AnyNull(srcRect, dstRect, bytes)) return Status::NullPointer;
  if (!srcRect->IsValid() || !dstRect->IsValid()) return Status::BadSize;
  if (channels != 1 && channels != 3 && channels != 4) return Status::BadChannelCount;
  if (!IsKnownInterpolation(interpolation)) return Status::BadInterpolation;
  constexpr int kToAlign = 16;
  const int64_t count =
      4 * WorkWords(KindOf(interpolation), srcRect->width, dstRect->width, dstRect->height, channels) + kToAlign;
  // The count is kept in 64 bits up to here, so it can be compared before it is narrowed. `bytes`
  // stays untouched on failure.
  if (count > INT32_MAX) return Status::BadSize;
  *bytes = static_cast<int32_t>(count);
  return Status::Ok;
}

// `srcSize` must be the one given to PrepareRegionResize, since region.kind was chosen to suit it.
Status PlanTaps(const RegionResizePlan& region, ImageSize srcSize, ResizeFormat format, Scratch& scratch,
                ResizePlan* plan) {
  // This matters only to Linear, whose weights for integer samples are whole numbers out of 16384.
  const bool integers = format.sampleType != ResizeSampleType::F32;
  plan->format = format;
  plan->columns = PlanAxis({region.x0, region.x0 + region.width}, region.invXFactor, region.xSourceShift, srcSize.width,
                           region.kind, integers, scratch);
  plan->rows = PlanAxis({region.y0, region.y0 + region.height}, region.invYFactor, region.ySourceShift, srcSize.height,
                        region.kind, integers, scratch);
  // Both axes draw on the same scratch, so one test at the end stands for both.
  return scratch.RanOut() ? Status::NoMemory : Status::Ok;
}

}  // namespace vorlinde
