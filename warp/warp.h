// Affine and perspective warps.
//
// A warp carries an area of the source to a quadrangle in the destination. Each pixel that lies in that quadrangle, or
// on its edge, and in `dstRect` gets the source's value at the point that is carried there. All others keep theirs,
// except those that WarpEdgeMode::SmoothEdges blends. Source and destination must not overlap, and `dstRect` must lie
// inside the destination. `srcRect` is cut off where the source ends; interpolation also reads the pixels around it,
// but none outside the image. A source narrower or lower than 4 pixels is interpolated linearly in place of cubically.
//
// Level 0 interpolates in doubles and rounds halves up, but truncates linear 16-bit results. Levels 1 to 4 interpolate
// in floats, or 8-bit samples in fixed point; in perspective and cubic warps they also round the source point to
// floats, and their nearest pixel in a perspective warp is the even one of two. On images a few hundred pixels wide,
// their interpolated 8-bit results lie within 1 of level 0 (linear), or within 2 (cubic).
//
// A corner or an edge that misses a pixel by no more than 1e-10 reaches it. An edge is measured along the row.
//
// The first checks of every warp: null pointers; the source's size and both rectangles, whose origins must not be
// negative (BadSize); steps, in perspective warps only, which must be positive; interpolation; format (BadArgument);
// null pointers to planes. The last ones: that the quadrangle meets a row and a column of `dstRect`
// (DestinationQuadOutside); memory.
#pragma once

#include "core/cpu_level.h"
#include "warp/types.h"

namespace vorlinde {

// `coeffs` carries the source to the destination. The Core of each warp takes any format.
// Checks between the first and the last: the matrix (SingularTransform), the place of `srcRect` (RectOutsideSource),
// its size inside the image (RectTooSmall), that its quadrangle is convex and can be carried back (SingularTransform).
VORLINDE_EACH_LEVEL(  //
    Status WarpAffine_U8C1(const uint8_t* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect,
                           uint8_t* dst, int32_t dstStep, const ImageRect* dstRect, const WarpAffineCoeffs* coeffs,
                           int32_t interpolation);
    Status WarpAffine_U8C4(const uint8_t* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect,
                           uint8_t* dst, int32_t dstStep, const ImageRect* dstRect, const WarpAffineCoeffs* coeffs,
                           int32_t interpolation);
    Status WarpAffine_F32C1(const float* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, float* dst,
                            int32_t dstStep, const ImageRect* dstRect, const WarpAffineCoeffs* coeffs,
                            int32_t interpolation);
    Status WarpAffine_F32C4(const float* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, float* dst,
                            int32_t dstStep, const ImageRect* dstRect, const WarpAffineCoeffs* coeffs,
                            int32_t interpolation);
    Status WarpAffineCore(const void* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, void* dst,
                          int32_t dstStep, const ImageRect* dstRect, WarpPixelFormat format,
                          const WarpAffineCoeffs* coeffs, int32_t interpolation);)
VORLINDE_DISPATCH(WarpAffine_U8C1);
VORLINDE_DISPATCH(WarpAffine_U8C4);
VORLINDE_DISPATCH(WarpAffine_F32C1);
VORLINDE_DISPATCH(WarpAffine_F32C4);
VORLINDE_DISPATCH(WarpAffineCore);

// Warps what `srcQuad` covers of `srcRect` by the affine map that carries its first three corners to those of
// `dstQuad`. If that map misses the fourth by more than 1e-10, both absolutely and relatively, the warp is done and
// answers QuadCornerMismatch. Edges are only smoothed if `srcQuad` lies inside `srcRect` as it is cut off. A source one
// pixel wide or high is not interpolated.
// Checks between the first and the last: both quadrangles and the map (QuadNotConvex), the place of `srcRect`
// (RectOutsideSource), the map back (QuadNotConvex).
VORLINDE_EACH_LEVEL(  //
    Status WarpAffineQuadToQuad_U8C4(const uint8_t* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect,
                                     const WarpQuad* srcQuad, uint8_t* dst, int32_t dstStep, const ImageRect* dstRect,
                                     const WarpQuad* dstQuad, int32_t interpolation);
    Status WarpAffineQuadToQuad_F32C4(const float* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect,
                                      const WarpQuad* srcQuad, float* dst, int32_t dstStep, const ImageRect* dstRect,
                                      const WarpQuad* dstQuad, int32_t interpolation);
    Status WarpAffineQuadToQuadCore(const void* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect,
                                    const WarpQuad* srcQuad, void* dst, int32_t dstStep, const ImageRect* dstRect,
                                    const WarpQuad* dstQuad, WarpPixelFormat format, int32_t interpolation);)
VORLINDE_DISPATCH(WarpAffineQuadToQuad_U8C4);
VORLINDE_DISPATCH(WarpAffineQuadToQuad_F32C4);
VORLINDE_DISPATCH(WarpAffineQuadToQuadCore);

// As the affine warp, with its checks. The first test of the matrix refuses a singular upper left 2 x 2 block and
// c22 = 0, even if the whole has an inverse.
VORLINDE_EACH_LEVEL(  //
    Status WarpPerspective_U8C4(const uint8_t* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect,
                                uint8_t* dst, int32_t dstStep, const ImageRect* dstRect,
                                const WarpPerspectiveCoeffs* coeffs, int32_t interpolation);
    Status WarpPerspective_F32C4(const float* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect,
                                 float* dst, int32_t dstStep, const ImageRect* dstRect,
                                 const WarpPerspectiveCoeffs* coeffs, int32_t interpolation);
    Status WarpPerspectiveCore(const void* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, void* dst,
                               int32_t dstStep, const ImageRect* dstRect, WarpPixelFormat format,
                               const WarpPerspectiveCoeffs* coeffs, int32_t interpolation);)
VORLINDE_DISPATCH(WarpPerspective_U8C4);
VORLINDE_DISPATCH(WarpPerspective_F32C4);
VORLINDE_DISPATCH(WarpPerspectiveCore);

// The quadrangle that `coeffs` makes of a rectangle.
// Checks: null pointers, the rectangle (BadSize). A quadrangle that is flat or not finite is stored all the same, and
// gives SingularTransform.
Status AffineQuadFromCoefficients(const ImageRect* rect, WarpQuad* quad, const WarpAffineCoeffs* coeffs);

// The matrix that carries a rectangle to a quadrangle.
// Checks: null pointers, the rectangle (BadSize), the quadrangle (QuadNotConvex), two columns and rows (RectTooSmall),
// that the matrix is finite (QuadNotConvex).
Status PerspectiveCoefficientsFromQuad(const ImageRect* srcRect, const WarpQuad* quad, WarpPerspectiveCoeffs* coeffs);

}  // namespace vorlinde
