// Matrices and quadrangles. The order of operations is part of the result: last bits decide between pixels.
#pragma once

#include "warp/types.h"

namespace vorlinde {

// As seen on a screen, where y grows downwards. Degenerate has three corners on a line.
enum class QuadTurn : int32_t { Clockwise = 1, Anticlockwise = 0, NotConvex = -4, Degenerate = -5 };

// A quadrangle whose corners' cross products are not finite is not convex.
QuadTurn QuadOrientation(const WarpQuad& quad);
constexpr bool IsConvex(QuadTurn turn) { return turn == QuadTurn::Clockwise || turn == QuadTurn::Anticlockwise; }

constexpr WarpClipRect CornersOf(const ImageRect& rect) {
  return {rect.x, rect.y, int64_t{rect.x} + rect.width - 1, int64_t{rect.y} + rect.height - 1};
}

WarpPoint Carry(const WarpAffineCoeffs& c, WarpPoint p);
WarpPoint Carry(const WarpPerspectiveCoeffs& c, WarpPoint p);
WarpQuad AffineRectCorners(const WarpAffineCoeffs& c, const WarpClipRect& rect);
WarpQuad PerspectiveRectCorners(const WarpPerspectiveCoeffs& c, const WarpClipRect& rect);

bool IsFinite(const WarpAffineCoeffs& c);
bool IsFinite(const WarpPerspectiveCoeffs& c);

// True if the determinant is lost in the rounding of its terms.
bool IsSingular(const WarpAffineCoeffs& c);
bool IsSingular(const WarpPerspectiveCoeffs& c);

// The inverse times the determinant, which cancels in the division.
WarpPerspectiveCoeffs Adjugate(const WarpPerspectiveCoeffs& c);

// Affine maps are solved from the first three corners.
WarpAffineCoeffs QuadToRectAffineCoeffs(const WarpQuad& quad, const WarpClipRect& rect);
WarpAffineCoeffs QuadToQuadAffineCoeffs(const WarpQuad& from, const WarpQuad& to);

// Backward gives the adjugate, which carries the quadrangle to the rectangle.
enum class WarpDirection : int32_t { Backward = 0, Forward = 1 };
WarpPerspectiveCoeffs RectToQuadPerspectiveCoeffs(const WarpClipRect& rect, const WarpQuad& quad,
                                                  WarpDirection direction);

}  // namespace vorlinde
