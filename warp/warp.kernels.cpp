// All that a level adds to a warp is its row kernel: checks, geometry and the walk over the rows are compiled once.
#include "warp/warp.h"

#include "warp/plan.h"

namespace vorlinde::LEVEL {
namespace {

// These four tags carry the pixel type once it has left the signature: the typed entry points take
// uint8_t or float pointers, which decay to void pointers in the Core functions, so the tag passed
// beside them is all that still tells U8 from F32 and C1 from C4.
constexpr WarpPixelFormat kU8C1 = WarpFormat(WarpSampleType::U8, WarpLayout::C1);
constexpr WarpPixelFormat kU8C4 = WarpFormat(WarpSampleType::U8, WarpLayout::C4);
constexpr WarpPixelFormat kF32C1 = WarpFormat(WarpSampleType::F32, WarpLayout::C1);
constexpr WarpPixelFormat kF32C4 = WarpFormat(WarpSampleType::F32, WarpLayout::C4);

}  // namespace

// Packs the image arguments into one request and hands it to RunAffineWarp together with
// WarpAffineRows, the row kernel that the unqualified name finds from inside this level's
// namespace. The braced list is positional, and srcRect and dstRect share a type, so swapping them
// would still compile. The destination comes with a step and a rectangle but no size, so the
// caller must make sure the rectangle fits the buffer. The Status goes back unchanged.
Status WarpAffineCore(const void* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, void* dst,
                      int32_t dstStep, const ImageRect* dstRect, WarpPixelFormat format, const WarpAffineCoeffs* coeffs,
                      int32_t interpolation) {
  return RunAffineWarp({src, srcSize, srcStep, srcRect, dst, dstStep, dstRect, format, interpolation}, coeffs,
                       WarpAffineRows);
}
// The tag must agree with the pointer type in the signature; since the Core takes void pointers,
// the compiler would accept a mismatched one such as kF32C1 here.
Status WarpAffine_U8C1(const uint8_t* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, uint8_t* dst,
                       int32_t dstStep, const ImageRect* dstRect, const WarpAffineCoeffs* coeffs,
                       int32_t interpolation) {
  return WarpAffineCore(src, srcSize, srcStep, srcRect, dst, dstStep, dstRect, kU8C1, coeffs, interpolation);
}
Status WarpAffine_U8C4(const uint8_t* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, uint8_t* dst,
                       int32_t dstStep, const ImageRect* dstRect, const WarpAffineCoeffs* coeffs,
                       int32_t interpolation) {
  return WarpAffineCore(src, srcSize, srcStep, srcRect, dst, dstStep, dstRect, kU8C4, coeffs, interpolation);
}
// The steps are forwarded exactly as given, with no scaling by sizeof(float), so they mean the
// same here as in the U8 variants.
Status WarpAffine_F32C1(const float* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, float* dst,
                        int32_t dstStep, const ImageRect* dstRect, const WarpAffineCoeffs* coeffs,
                        int32_t interpolation) {
  return WarpAffineCore(src, srcSize, srcStep, srcRect, dst, dstStep, dstRect, kF32C1, coeffs, interpolation);
}
Status WarpAffine_F32C4(const float* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, float* dst,
                        int32_t dstStep, const ImageRect* dstRect, const WarpAffineCoeffs* coeffs,
                        int32_t interpolation) {
  return WarpAffineCore(src, srcSize, srcStep, srcRect, dst, dstStep, dstRect, kF32C4, coeffs, interpolation);
}

// Uses the same WarpAffineRows kernel as the coefficient-based warp; only the driver differs,
// taking two quads in place of coefficients. The quads travel outside the braced request, source
// first. Both have the same type, so reversing them would compile and ask for the mapping in the
// opposite direction.
Status WarpAffineQuadToQuadCore(const void* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect,
                                const WarpQuad* srcQuad, void* dst, int32_t dstStep, const ImageRect* dstRect,
                                const WarpQuad* dstQuad, WarpPixelFormat format, int32_t interpolation) {
  return RunQuadToQuadWarp({src, srcSize, srcStep, srcRect, dst, dstStep, dstRect, format, interpolation}, srcQuad,
                           dstQuad, WarpAffineRows);
}
// Each quad follows its own image's rectangle in this argument list, unlike in the
// RunQuadToQuadWarp call, where the two sit side by side after the request.
Status WarpAffineQuadToQuad_U8C4(const uint8_t* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect,
                                 const WarpQuad* srcQuad, uint8_t* dst, int32_t dstStep, const ImageRect* dstRect,
                                 const WarpQuad* dstQuad, int32_t interpolation) {
  return WarpAffineQuadToQuadCore(src, srcSize, srcStep, srcRect, srcQuad, dst, dstStep, dstRect, dstQuad, kU8C4,
                                  interpolation);
}
Status WarpAffineQuadToQuad_F32C4(const float* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect,
                                  const WarpQuad* srcQuad, float* dst, int32_t dstStep, const ImageRect* dstRect,
                                  const WarpQuad* dstQuad, int32_t interpolation) {
  return WarpAffineQuadToQuadCore(src, srcSize, srcStep, srcRect, srcQuad, dst, dstStep, dstRect, dstQuad, kF32C4,
                                  interpolation);
}

// Follows the affine path but pairs WarpPerspectiveCoeffs with WarpPerspectiveRows; driver,
// coefficient type and row kernel have to change together.
Status WarpPerspectiveCore(const void* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, void* dst,
                           int32_t dstStep, const ImageRect* dstRect, WarpPixelFormat format,
                           const WarpPerspectiveCoeffs* coeffs, int32_t interpolation) {
  return RunPerspectiveWarp({src, srcSize, srcStep, srcRect, dst, dstStep, dstRect, format, interpolation}, coeffs,
                            WarpPerspectiveRows);
}
Status WarpPerspective_U8C4(const uint8_t* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect,
                            uint8_t* dst, int32_t dstStep, const ImageRect* dstRect,
                            const WarpPerspectiveCoeffs* coeffs, int32_t interpolation) {
  return WarpPerspectiveCore(src, srcSize, srcStep, srcRect, dst, dstStep, dstRect, kU8C4, coeffs, interpolation);
}
// As an example of the full path, a call here adds kF32C4, WarpPerspectiveCore packs it into the
// request, and RunPerspectiveWarp receives that request with the coefficients and this level's
// kernel.
Status WarpPerspective_F32C4(const float* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, float* dst,
                             int32_t dstStep, const ImageRect* dstRect, const WarpPerspectiveCoeffs* coeffs,
                             int32_t interpolation) {
  return WarpPerspectiveCore(src, srcSize, srcStep, srcRect, dst, dstStep, dstRect, kF32C4, coeffs, interpolation);
}

}  // namespace vorlinde::LEVEL
