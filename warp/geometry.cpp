/*
 * Carries points through affine and perspective matrices, solves such matrices from quadrangles,
 * and judges whether either can be used. The solvers divide without a check: a cross product of 0
 * gives infinities or NaN, which callers find with QuadOrientation and IsFinite. Rectangles list
 * their corners clockwise from the top left, and corner i of a quadrangle belongs to corner i of
 * the rectangle.
 */
#include "warp/geometry.h"

#include <cmath>

namespace vorlinde {
namespace {

WarpPoint operator-(WarpPoint a, WarpPoint b) { return {a.x - b.x, a.y - b.y}; }
// Positive if b turns clockwise from a on a screen: right (1, 0), then down (0, 1), gives 1.
double Cross(WarpPoint a, WarpPoint b) { return a.x * b.y - b.x * a.y; }

template <class... Doubles>
bool AllFinite(Doubles... values) {
  return (std::isfinite(values) && ...);
}

template <class Coeffs>
WarpQuad CarryCorners(const Coeffs& c, const WarpClipRect& rect) {
  const double left = rect.xMin, top = rect.yMin, right = rect.xMax, bottom = rect.yMax;
  return {Carry(c, {left, top}), Carry(c, {right, top}), Carry(c, {right, bottom}), Carry(c, {left, bottom})};
}

}  // namespace

QuadTurn QuadOrientation(const WarpQuad& quad) {
  int clockwiseCorners = 0;
  bool finite = true;
  for (int i = 0; i < 4; ++i) {
    // The turn at corner i, from the side that arrives to the side that leaves. The unit square
    // gives 1 four times, hence Clockwise.
    const double turn = Cross(quad[i] - quad[(i + 3) % 4], quad[(i + 1) % 4] - quad[i]);
    if (turn == 0) return QuadTurn::Degenerate;
    finite &= std::isfinite(turn);
    clockwiseCorners += turn > 0;
  }
  // Mixed turns leave a count of 1 to 3, as in a dented or self-crossing quadrangle.
  if (!finite || clockwiseCorners % 4 != 0) return QuadTurn::NotConvex;
  return clockwiseCorners == 4 ? QuadTurn::Clockwise : QuadTurn::Anticlockwise;
}

WarpPoint Carry(const WarpAffineCoeffs& c, WarpPoint p) {
  return {c.c00 * p.x + c.c01 * p.y + c.c02, c.c10 * p.x + c.c11 * p.y + c.c12};
}

WarpPoint Carry(const WarpPerspectiveCoeffs& c, WarpPoint p) {
  const WarpPoint numerators = Carry(WarpAffineCoeffs{c.c00, c.c01, c.c02, c.c10, c.c11, c.c12}, p);
  // A denominator of 0 is let through: the corner becomes infinite or NaN, so its turn is not
  // finite and QuadOrientation does not call the quadrangle convex.
  const double denominator = c.c20 * p.x + c.c21 * p.y + c.c22;
  return {numerators.x / denominator, numerators.y / denominator};
}

WarpQuad AffineRectCorners(const WarpAffineCoeffs& c, const WarpClipRect& rect) { return CarryCorners(c, rect); }

WarpQuad PerspectiveRectCorners(const WarpPerspectiveCoeffs& c, const WarpClipRect& rect) {
  return CarryCorners(c, rect);
}

bool IsFinite(const WarpAffineCoeffs& c) { return AllFinite(c.c00, c.c01, c.c02, c.c10, c.c11, c.c12); }

bool IsFinite(const WarpPerspectiveCoeffs& c) {
  return AllFinite(c.c00, c.c01, c.c02, c.c10, c.c11, c.c12, c.c20, c.c21, c.c22);
}

bool IsSingular(const WarpAffineCoeffs& c) {
  const double p = c.c00 * c.c11, q = c.c01 * c.c10;
  // The determinant relative to p, or q alone where p is too small to divide by. A quarter turn
  // has p = 0 and q = -1 and is not singular. NaN compares false, so it takes IsFinite to find it.
  return std::abs(std::abs(p) <= 1e-200 ? q : (p - q) / p) <= 1e-10;
}

bool IsSingular(const WarpPerspectiveCoeffs& c) {
  double determinant = 0, magnitudes = 0;
  for (const double term : {c.c00 * c.c11 * c.c22, c.c01 * c.c12 * c.c20, c.c02 * c.c10 * c.c21,  //
                            -c.c02 * c.c11 * c.c20, -c.c01 * c.c10 * c.c22, -c.c00 * c.c12 * c.c21}) {
    determinant += term;
    magnitudes += std::abs(term);
  }
  // Both sides grow alike when the matrix is scaled, so its scale does not matter.
  return std::abs(determinant) < 1e-14 * magnitudes;
}

WarpPerspectiveCoeffs Adjugate(const WarpPerspectiveCoeffs& c) {
  // For the scaling diag(2, 2, 1) this is diag(2, 2, 4), which carries (4, 4) to (8 / 4, 8 / 4) =
  // (2, 2).
  return {c.c11 * c.c22 - c.c21 * c.c12, c.c21 * c.c02 - c.c01 * c.c22, c.c01 * c.c12 - c.c11 * c.c02,
          c.c20 * c.c12 - c.c10 * c.c22, c.c00 * c.c22 - c.c20 * c.c02, c.c10 * c.c02 - c.c00 * c.c12,
          c.c10 * c.c21 - c.c20 * c.c11, c.c20 * c.c01 - c.c00 * c.c21, c.c00 * c.c11 - c.c10 * c.c01};
}

WarpAffineCoeffs QuadToRectAffineCoeffs(const WarpQuad& quad, const WarpClipRect& rect) {
  const WarpPoint top = quad[1] - quad[0], right = quad[2] - quad[1];
  const double perArea = 1 / Cross(top, right);
  const double xScale = (rect.xMax - rect.xMin) * perArea, yScale = (rect.yMax - rect.yMin) * perArea;
  // Solved so that the top side becomes horizontal and the right side vertical. Subtracting from 0
  // gives +0 where a negation would give -0.
  const double c00 = right.y * xScale, c01 = (0 - right.x) * xScale, c10 = (0 - top.y) * yScale, c11 = top.x * yScale;
  return {c00, c01, rect.xMin - c00 * quad[0].x - c01 * quad[0].y,
          c10, c11, rect.yMin - c10 * quad[0].x - c11 * quad[0].y};
}

WarpAffineCoeffs QuadToQuadAffineCoeffs(const WarpQuad& from, const WarpQuad& to) {
  const WarpPoint a = from[1] - from[0], b = from[2] - from[1], toA = to[1] - to[0], toB = to[2] - to[1];
  const double perArea = 1 / Cross(a, b);
  const double c00 = (toA.x * b.y - toB.x * a.y) * perArea, c01 = (toB.x * a.x - toA.x * b.x) * perArea;
  const double c10 = (toA.y * b.y - toB.y * a.y) * perArea, c11 = (toB.y * a.x - toA.y * b.x) * perArea;
  // The offsets are anchored at corner 2, not at corner 0 as above. Moving the anchor would change
  // last bits.
  return {c00, c01, to[2].x - c00 * from[2].x - c01 * from[2].y, c10, c11, to[2].y - c10 * from[2].x - c11 * from[2].y};
}

// The map of the unit square onto the quadrangle, whose denominator is g u + h v + 1, after that of the rectangle onto
// the unit square.
WarpPerspectiveCoeffs RectToQuadPerspectiveCoeffs(const WarpClipRect& rect, const WarpQuad& quad,
                                                  WarpDirection direction) {
  const WarpPoint top = quad[1] - quad[0], right = quad[2] - quad[1];
  const WarpPoint bottom = quad[3] - quad[2], left = quad[0] - quad[3];
  const WarpPoint taper{left.x + right.x, left.y + right.y};  // 0 for a parallelogram
  const double perArea = 1 / Cross(bottom, right);
  const double g = Cross(taper, bottom) * perArea, h = Cross(taper, right) * perArea;
  // The rectangle must have two pixels or more each way, or this divides by 0.
  const double perWidth = 1.0 / (rect.xMax - rect.xMin), perHeight = 1.0 / (rect.yMax - rect.yMin);
  // At corner 1 the numerator comes to quad[1].x * (1 + g) and the denominator to 1 + g, so the
  // quotient is that corner.
  const double c00 = (top.x + quad[1].x * g) * perWidth, c01 = (quad[3].x * h - left.x) * perHeight;
  const double c10 = (top.y + quad[1].y * g) * perWidth, c11 = (quad[3].y * h - left.y) * perHeight;
  const double c20 = g * perWidth, c21 = h * perHeight;
  const WarpPerspectiveCoeffs forward{c00, c01, quad[0].x - c00 * rect.xMin - c01 * rect.yMin,
                                      c10, c11, quad[0].y - c10 * rect.xMin - c11 * rect.yMin,
                                      c20, c21, 1 - c20 * rect.xMin - c21 * rect.yMin};
  return direction == WarpDirection::Forward ? forward : Adjugate(forward);
}

}  // namespace vorlinde
