// A destination column lies at a source position s, a sum of steps from the first column on. Its index is floor(s),
// with 1e-7 against rounding errors, and its fraction is what s lies behind the index.
#include "resize/plan.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "resize/weights.h"

namespace vorlinde {
namespace {

constexpr double kTolerance = 1e-7;

struct AxisRequest {
  int32_t srcStart;   // first column of the rectangle
  int32_t srcCount;   // its columns
  int32_t srcLength;  // the image's columns
  int32_t dstLength;
  double factor;
  double shift;
};

struct Positions {
  int32_t count;
  double start;
  double step;
};

// How far the scaled rectangle reaches into the destination, and where the destination's columns lie in the rectangle:
// pixel centres for nearest, otherwise first column on first column and last on last.
Status PlacePositions(const AxisRequest& axis, bool nearest, ResizeCoordinateMode mode, Positions* positions) {
  double step;
  if (mode == ResizeCoordinateMode::ScaleFactors) {
    const double scaled = axis.srcCount * axis.factor;
    positions->count = ReachedPixels(scaled, axis.dstLength);
    if (positions->count == 0) return Status::DestinationSizeZero;
    step = nearest ? 1 / axis.factor : scaled > 1 ? (axis.srcCount - 1) / (scaled - 1) : 0;
  } else {
    step = axis.factor;
    const double scaled = nearest ? axis.srcCount / step : (axis.srcCount - 1) / step + 1;
    positions->count = std::max(ReachedPixels(scaled, axis.dstLength), 1);
  }
  positions->start = (nearest ? 0.5 * step : 0) + axis.shift;
  positions->step = step;
  return Status::Ok;
}

// The cubic through four samples at -1, 0, 1 and 2 has the value A + k1 D1 + k2 D2 + k3 D3 at t, with A the first
// sample and D1 to D3 the forward differences there.
void CubicNewtonWeights(float t, float weights[4]) {
  weights[0] = 1 + t;
  weights[1] = t * weights[0] * 0.5f;
  weights[2] = (t - 1) * weights[1] / 3;
  weights[3] = 0;  // fills up a vector
}

// Fills the tables of an axis.
Status PlanAxis(const AxisRequest& request, const Positions& positions, InterpolationKind interpolation,
                bool integerWeights, Scratch& scratch, ResizeAxis* axis) {
  const int weightsEach = interpolation == InterpolationKind::Lanczos3        ? 6
                          : interpolation == InterpolationKind::CubicLagrange ? 4
                                                                              : 1;
  int32_t* const firstTap = scratch.Take<int32_t>(positions.count);
  float* const records = scratch.Take<float>(int64_t{positions.count} * weightsEach);
  if (scratch.RanOut()) return Status::NoMemory;
  *axis = {request.srcLength, positions.count, weightsEach, firstTap, records};

  const int32_t last = request.srcLength - 1;
  double position = positions.start;
  for (int64_t i = 0; i < positions.count; ++i, position += positions.step) {
    // A position outside the image, or none at all, becomes that of the nearest pixel.
    const double inside = !(position >= -request.srcStart)                   ? -request.srcStart
                          : position >= request.srcLength - request.srcStart ? last - request.srcStart
                                                                             : position;
    const auto index = static_cast<int32_t>(std::floor(inside + kTolerance));
    const int32_t column = std::min(request.srcStart + index, last);
    float* weights = records + i * weightsEach;
    switch (interpolation) {
      case InterpolationKind::Linear: {
        const double fraction = column == last ? 1 : inside - index;
        firstTap[i] = std::min(column, last - 1);
        weights[0] = integerWeights ? WholeLinearWeight(fraction) : static_cast<float>(fraction);
        break;
      }
      case InterpolationKind::CubicLagrange: {
        // The second of four taps, as near to the position as the edges allow.
        const int32_t second = std::clamp(column, 1, last - 2);
        CubicNewtonWeights(column == last ? 2 : static_cast<float>(inside - (index + (second - column))), weights);
        firstTap[i] = second - 1;
        break;
      }
      case InterpolationKind::Lanczos3: {
        const auto fraction = static_cast<float>(inside - index);
        BuildLanczosWeights(&fraction, 1, weights);
        firstTap[i] = column - 2;
        break;
      }
      default:
        firstTap[i] = column;
    }
  }
  return Status::Ok;
}

bool IsPositive(double factor) { return factor > 0; }  // and not NaN

// Every filter returns the source where it lands on source pixels. Floats are different: theirs may turn -0 into 0, or
// an infinite neighbour into NaN.
bool KeepsPixels(const ResizeRequest& r) {
  return r.sampleType != ResizeSampleType::F32 && r.xFactor == 1 && r.yFactor == 1 && r.xShift == 0 && r.yShift == 0;
}

// A filter needs an image with room for its taps.
InterpolationKind SuitInterpolation(InterpolationKind wanted, ImageSize size) {
  const int32_t side = std::min(size.width, size.height);
  if (side < 2) return InterpolationKind::Nearest;
  if (side < 4) return std::min(wanted, InterpolationKind::Linear);
  if (side < 8) return std::min(wanted, InterpolationKind::CubicLagrange);
  return wanted;
}

}  // namespace

AxisRun ResizeAxis::Interior(int taps) const {
  AxisRun run{0, count};
  while (run.begin < count && firstTap[run.begin] < 0) ++run.begin;
  while (run.end > run.begin && firstTap[run.end - 1] > srcLength - taps) --run.end;
  return run;
}

AxisRun ResizeAxis::Reach(int taps) const {
  if (count == 0) return {};
  return {std::max(firstTap[0], 0), std::min(firstTap[count - 1], srcLength - taps) + taps};
}

bool MayOverwriteSource(const ResizePlan& plan, std::span<const ResizePlane> planes) {
  const auto addresses = [&](const void* first, int64_t step, int64_t width, int64_t height) {
    const auto top = reinterpret_cast<uintptr_t>(first), bottom = top + (height - 1) * step;
    return std::pair(std::min(top, bottom), std::max(top, bottom) + width * plan.format.PixelBytes());
  };
  return std::ranges::any_of(planes, [&](const ResizePlane& plane) {
    const auto [srcBegin, srcEnd] = addresses(plane.src, plane.srcStep, plan.columns.srcLength, plan.rows.srcLength);
    const auto [dstBegin, dstEnd] = addresses(plane.dst, plane.dstStep, plan.columns.count, plan.rows.count);
    return dstBegin < srcEnd && srcBegin < dstEnd;
  });
}

float WholeLinearWeight(double fraction) {
  return static_cast<float>(static_cast<int32_t>(fraction * 16384 + kTolerance));
}

Status CheckRequest(const ResizeRequest& r, ResizeImages* images) {
  if (AnyNull(r.src, r.dst, r.srcRect)) return Status::NullPointer;
  const ImageRect& rect = *r.srcRect;
  if (r.srcSize.IsEmpty() || rect.x < 0 || rect.y < 0 || rect.width <= 0 || rect.height <= 0) return Status::BadSize;
  if (rect.x >= r.srcSize.width || rect.y >= r.srcSize.height) return Status::RectOutsideSource;
  if (r.dstSize.IsEmpty()) return Status::BadSize;
  if (!IsPositive(r.xFactor) || !IsPositive(r.yFactor)) return Status::BadScaleFactor;
  switch (r.interpolation) {
    case InterpolationKind::AreaAverage:
      if (r.xFactor > 1 || r.yFactor > 1) return Status::BadInterpolation;
      [[fallthrough]];
    case InterpolationKind::Nearest:
    case InterpolationKind::Linear:
    case InterpolationKind::CubicLagrange:
    case InterpolationKind::Lanczos3:
      return DescribeImages({r.src, r.srcStep, r.dst, r.dstStep}, r.pixelStep, r.layout, r.sampleType, r.planar,
                            images);
    default:
      return Status::BadInterpolation;
  }
}

ImageRect ClippedSource(const ResizeRequest& request) {
  const ImageRect& rect = *request.srcRect;
  return {rect.x, rect.y, std::min(rect.width, request.srcSize.width - rect.x),
          std::min(rect.height, request.srcSize.height - rect.y)};
}

int32_t ReachedPixels(double scaledLength, int32_t most) {
  const double reached = scaledLength + kTolerance;
  if (reached < 0.5) return 0;
  return reached < most ? std::max(static_cast<int32_t>(reached), 1) : most;
}

Status PlanResize(const ResizeRequest& request, ResizeFormat format, Scratch& scratch, InterpolationKind* interpolation,
                  ResizePlan* plan) {
  *interpolation =
      KeepsPixels(request) ? InterpolationKind::Nearest : SuitInterpolation(request.interpolation, request.srcSize);

  const ImageRect rect = ClippedSource(request);
  const ImageSize size = request.srcSize;
  const AxisRequest x{rect.x, rect.width, size.width, request.dstSize.width, request.xFactor, request.xShift};
  const AxisRequest y{rect.y, rect.height, size.height, request.dstSize.height, request.yFactor, request.yShift};
  const bool nearest = *interpolation == InterpolationKind::Nearest;
  Positions columns, rows;
  Status status = PlacePositions(x, nearest, request.coordinateMode, &columns);
  if (status == Status::Ok) status = PlacePositions(y, nearest, request.coordinateMode, &rows);
  if (status != Status::Ok) return status;

  plan->format = format;
  const bool integerWeights = request.sampleType != ResizeSampleType::F32;
  status = PlanAxis(x, columns, *interpolation, integerWeights, scratch, &plan->columns);
  if (status == Status::Ok) status = PlanAxis(y, rows, *interpolation, integerWeights, scratch, &plan->rows);
  return status;
}

}  // namespace vorlinde
