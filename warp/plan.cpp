/*
 * Turns a warp request into a polygon in the destination and a matrix that leads back to the
 * source, then draws it. The three warps check their arguments, cut the source rectangle to the
 * image, fill a WarpPlan and pass it to Run, which makes the spans, calls the row kernel and may
 * smooth the edges. The kernel checks nothing, so what it relies on must be settled here first.
 * The order of the checks decides which status a caller sees when several things are wrong. The
 * last two functions only compute a quadrangle or a matrix and draw nothing.
 */
#include "warp/plan.h"

#include <algorithm>
#include <cmath>

#include "warp/edges.h"
#include "warp/geometry.h"
#include "warp/planes.h"
#include "warp/spans.h"
#include "warp/warp.h"

namespace vorlinde {
namespace {

// What each of the three warps comes down to.
template <class Coeffs>
struct WarpPlan {
  WarpPolygon area;  // in the destination
  QuadTurn turn;
  Coeffs back;
  // Off when the area was cut at the source rectangle, since its sides need not be those of the
  // quadrangle then.
  bool maySmoothEdges = true;
};

InterpolationKind KindOf(const WarpRequest& request) {
  // Drops the sign bit alone. What remains must equal one of the kinds exactly, or CheckRequest
  // refuses it.
  return static_cast<InterpolationKind>(request.interpolation & INT32_MAX);
}

enum class Steps { Any, Positive };

Status CheckRequest(const WarpRequest& r, Steps steps) {
  using enum InterpolationKind;
  // Comes first because the next line reads through the rectangles.
  if (AnyNull(r.src, r.dst, r.srcRect, r.dstRect)) return Status::NullPointer;
  if (r.srcSize.IsEmpty() || !r.srcRect->IsValid() || !r.dstRect->IsValid()) return Status::BadSize;
  if (steps == Steps::Positive && (r.srcStep <= 0 || r.dstStep <= 0)) return Status::BadStep;
  if (KindOf(r) != Nearest && KindOf(r) != Linear && KindOf(r) != CubicLagrange) return Status::BadInterpolation;
  const WarpSampleType type = SampleTypeOf(r.format);
  if (type < WarpSampleType::U8 || type > WarpSampleType::U16 || LayoutOf(r.format) > WarpLayout::P4) {
    return Status::BadArgument;
  }
  // The format must have passed by now: for a planar one, PlaneOf reads the plane pointers out of
  // the image argument.
  for (int plane = 0; plane < PlaneCountOf(r.format); ++plane) {
    if (AnyNull(PlaneOf(r.src, r.format, plane), PlaneOf(r.dst, r.format, plane))) return Status::NullPointer;
  }
  return Status::Ok;
}

WarpClipRect CutOff(const ImageRect& rect, int64_t lastColumn, int64_t lastRow) {
  const WarpClipRect whole = CornersOf(rect);
  // The left and top stay as given, so a rectangle that starts past the limits ends up with a
  // maximum below its minimum.
  return {whole.xMin, whole.yMin, std::min(whole.xMax, lastColumn), std::min(whole.yMax, lastRow)};
}

// The source rectangle inside the image must have `leastPixels` each way.
Status CutSourceRect(const WarpRequest& request, int leastPixels, WarpClipRect* cut) {
  *cut = CutOff(*request.srcRect, request.srcSize.width - 1, request.srcSize.height - 1);
  // Counts the shorter side. Columns 90 to 109 of an image 100 wide are cut to 90 to 99, which
  // leaves 10; a rectangle wholly to the right gives 0 or less.
  const int64_t pixels = std::min(cut->xMax - cut->xMin, cut->yMax - cut->yMin) + 1;
  return pixels <= 0 ? Status::RectOutsideSource : pixels < leastPixels ? Status::RectTooSmall : Status::Ok;
}

// The interpolation asked for, or the best one that the source has enough pixels for.
InterpolationKind FittingKind(const WarpRequest& request) {
  using enum InterpolationKind;
  const int32_t pixels = std::min(request.srcSize.width, request.srcSize.height);
  // Relies on the kinds being numbered from the simplest to the best. Cubic on a source 3 pixels
  // wide becomes Linear.
  return std::min(KindOf(request), pixels < 2 ? Nearest : pixels < 4 ? Linear : CubicLagrange);
}

template <class Coeffs>
Status Run(const WarpRequest& r, const WarpPlan<Coeffs>& plan, WarpRowKernel<Coeffs> rows) {
  const WarpClipRect clip = CutOff(*r.dstRect, INT32_MAX, INT32_MAX);  // rows and spans have 32 bits
  WarpCoverage coverage;
  const Status status = ClipQuadToSpans(plan.area, clip, plan.turn == QuadTurn::Clockwise, &coverage);
  // Nothing has been drawn if this fails.
  if (status != Status::Ok) return status;
  rows({r.src, r.srcSize, r.srcStep, r.dst, r.dstStep, r.format, FittingKind(r), coverage.firstRow, coverage.lastRow,
        coverage.spans.get()},
       plan.back);
  // Smoothing blends pixels that the rows have just written, so it must come after them.
  if (plan.maySmoothEdges && (r.interpolation & static_cast<int32_t>(WarpEdgeMode::SmoothEdges))) {
    SmoothWarpEdges(r.dst, r.dstStep, r.format, coverage, clip);
  }
  return Status::Ok;
}

bool Agree(double computed, double given) {
  // The first test also covers a computed 0, for which the second would divide by 0. At 1000, a
  // difference of 5e-8 fails the first and passes the second.
  return std::abs(computed - given) <= 1e-10 || std::abs((computed - given) / computed) <= 1e-10;
}

}  // namespace

Status RunAffineWarp(const WarpRequest& request, const WarpAffineCoeffs* coeffs, WarpRowKernel<WarpAffineCoeffs> rows) {
  if (coeffs == nullptr) return Status::NullPointer;
  if (const Status status = CheckRequest(request, Steps::Any); status != Status::Ok) return status;
  if (IsSingular(*coeffs)) return Status::SingularTransform;
  WarpClipRect source;
  // With a single pixel one way, corners would coincide and the quadrangle would have no area to
  // solve from.
  if (const Status status = CutSourceRect(request, 2, &source); status != Status::Ok) return status;
  const WarpQuad quad = AffineRectCorners(*coeffs, source);
  // The way back is solved from the carried corners, not by inverting the coefficients. It may
  // hold infinities or NaN until the next line has tested it.
  const WarpPlan<WarpAffineCoeffs> plan{WarpPolygon(quad), QuadOrientation(quad), QuadToRectAffineCoeffs(quad, source)};
  if (!IsConvex(plan.turn) || !IsFinite(plan.back)) return Status::SingularTransform;
  return Run(request, plan, rows);
}

Status RunQuadToQuadWarp(const WarpRequest& request, const WarpQuad* srcQuad, const WarpQuad* dstQuad,
                         WarpRowKernel<WarpAffineCoeffs> rows) {
  if (AnyNull(srcQuad, dstQuad)) return Status::NullPointer;
  if (const Status status = CheckRequest(request, Steps::Any); status != Status::Ok) return status;
  const WarpQuad &from = *srcQuad, &to = *dstQuad;
  const WarpAffineCoeffs forward = QuadToQuadAffineCoeffs(from, to);
  // Three corners fix an affine map, so the fourth lands where the map takes it, which need not be
  // the corner given. The area uses this point.
  const WarpPoint fourth{forward.c02 + forward.c00 * from[3].x + forward.c01 * from[3].y,
                         forward.c12 + forward.c10 * from[3].x + forward.c11 * from[3].y};
  WarpPlan<WarpAffineCoeffs> plan{WarpPolygon({to[0], to[1], to[2], fourth}), QuadOrientation(to),
                                  QuadToQuadAffineCoeffs(to, from)};
  if (!IsConvex(QuadOrientation(from)) || !IsConvex(plan.turn) || !IsFinite(forward)) return Status::QuadNotConvex;
  WarpClipRect source;
  if (const Status status = CutSourceRect(request, 1, &source); status != Status::Ok) return status;
  if (!IsFinite(plan.back)) return Status::QuadNotConvex;
  if (!std::ranges::all_of(from, [&](WarpPoint corner) { return source.Contains(corner); })) {
    // Only the part of the quadrangle inside the source has pixels to show, so it is cut there
    // first and then carried to the destination.
    plan.area = ClipPolygonToRect(WarpPolygon(from), source);
    for (WarpPoint& vertex : plan.area) vertex = Carry(forward, vertex);
    plan.maySmoothEdges = false;
  }
  if (const Status status = Run(request, plan, rows); status != Status::Ok) return status;
  // A fourth corner that does not fit is reported only now, with the warp already drawn.
  return Agree(fourth.x, to[3].x) && Agree(fourth.y, to[3].y) ? Status::Ok : Status::QuadCornerMismatch;
}

Status RunPerspectiveWarp(const WarpRequest& request, const WarpPerspectiveCoeffs* coeffs,
                          WarpRowKernel<WarpPerspectiveCoeffs> rows) {
  if (coeffs == nullptr) return Status::NullPointer;
  if (const Status status = CheckRequest(request, Steps::Positive); status != Status::Ok) return status;
  const WarpPerspectiveCoeffs& c = *coeffs;
  // The upper left 2 x 2 part must be invertible by itself, besides the whole matrix below. The
  // offsets passed as 0 play no part in that test.
  if (IsSingular(WarpAffineCoeffs{c.c00, c.c01, 0, c.c10, c.c11, 0}) || std::abs(c.c22) <= 1e-200) {
    return Status::SingularTransform;
  }
  WarpClipRect source;
  if (const Status status = CutSourceRect(request, 2, &source); status != Status::Ok) return status;
  const WarpQuad quad = PerspectiveRectCorners(c, source);
  const WarpPlan<WarpPerspectiveCoeffs> plan{WarpPolygon(quad), QuadOrientation(quad), Adjugate(c)};
  if (!IsConvex(plan.turn) || IsSingular(c) || !IsFinite(plan.back)) return Status::SingularTransform;
  return Run(request, plan, rows);
}

Status AffineQuadFromCoefficients(const ImageRect* rect, WarpQuad* quad, const WarpAffineCoeffs* coeffs) {
  if (AnyNull(rect, quad, coeffs)) return Status::NullPointer;
  if (!rect->IsValid()) return Status::BadSize;
  *quad = AffineRectCorners(*coeffs, CornersOf(*rect));
  // The quadrangle has been stored even if this reports SingularTransform.
  return IsConvex(QuadOrientation(*quad)) ? Status::Ok : Status::SingularTransform;
}

Status PerspectiveCoefficientsFromQuad(const ImageRect* srcRect, const WarpQuad* quad, WarpPerspectiveCoeffs* coeffs) {
  if (AnyNull(srcRect, quad, coeffs)) return Status::NullPointer;
  if (!srcRect->IsValid()) return Status::BadSize;
  if (!IsConvex(QuadOrientation(*quad))) return Status::QuadNotConvex;
  // The solver divides by the width and the height less 1.
  if (srcRect->width < 2 || srcRect->height < 2) return Status::RectTooSmall;
  const WarpPerspectiveCoeffs solved = RectToQuadPerspectiveCoeffs(CornersOf(*srcRect), *quad, WarpDirection::Forward);
  // The caller's coefficients stay untouched on every failure.
  if (!IsFinite(solved)) return Status::QuadNotConvex;
  *coeffs = solved;
  return Status::Ok;
}

}  // namespace vorlinde
