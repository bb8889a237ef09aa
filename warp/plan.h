// All of a warp that does not depend on the CPU level: its checks, the matrix that leads back to the source, the spans,
// and the edges. The rows come from the caller's level.
#pragma once

#include "warp/rows.h"

namespace vorlinde {

// The arguments that all warps have.
struct WarpRequest {
  const void* src;
  ImageSize srcSize;
  int32_t srcStep;
  const ImageRect* srcRect;
  void* dst;
  int32_t dstStep;
  const ImageRect* dstRect;
  WarpPixelFormat format;
  int32_t interpolation;
};

template <class Coeffs>
using WarpRowKernel = void (*)(const WarpBand& band, const Coeffs& back);

Status RunAffineWarp(const WarpRequest& request, const WarpAffineCoeffs* coeffs, WarpRowKernel<WarpAffineCoeffs> rows);
Status RunQuadToQuadWarp(const WarpRequest& request, const WarpQuad* srcQuad, const WarpQuad* dstQuad,
                         WarpRowKernel<WarpAffineCoeffs> rows);
Status RunPerspectiveWarp(const WarpRequest& request, const WarpPerspectiveCoeffs* coeffs,
                          WarpRowKernel<WarpPerspectiveCoeffs> rows);

}  // namespace vorlinde
