// The codes and records that all warps share.
//
// Pixel (x, y) is the point (x, y): there is no offset of half a pixel. Coordinates count from an image's first pixel;
// a rectangle selects pixels and never moves the origin.
#pragma once

#include <array>
#include <cstdint>

#include "core/image.h"
#include "core/interpolation.h"

namespace vorlinde {

enum class WarpSampleType : int32_t { U8 = 0, F32 = 1, U16 = 2 };

// P3 and P4 have a plane for each sample. Of C4x, the fourth sample is neither read nor written.
enum class WarpLayout : int32_t { C1 = 0, C3 = 1, C4x = 2, P3 = 3, C4 = 4, P4 = 5 };

// Sample type * 8 + layout.
enum class WarpPixelFormat : int32_t {};

constexpr WarpPixelFormat WarpFormat(WarpSampleType type, WarpLayout layout) {
  return static_cast<WarpPixelFormat>(static_cast<int32_t>(type) * 8 + static_cast<int32_t>(layout));
}
constexpr WarpSampleType SampleTypeOf(WarpPixelFormat format) {
  return static_cast<WarpSampleType>(static_cast<int32_t>(format) >> 3);
}
constexpr WarpLayout LayoutOf(WarpPixelFormat format) {
  return static_cast<WarpLayout>(static_cast<int32_t>(format) & 7);
}

// What stands for an image of layout P3 or P4: the first samples of its planes, which have one row step. It is only
// read, and of P3 only the first three.
template <class Sample>
using PlanePointers = std::array<Sample*, 4>;

// The `interpolation` of a warp is the InterpolationCode of Nearest, Linear or CubicLagrange, and of an edge mode.
// SmoothEdges blends each pixel just outside a slanted edge of the warped area with its neighbour inside.
enum class WarpEdgeMode : int32_t { HardEdges = 0, SmoothEdges = INT32_MIN };

// Carries (x, y) to (c00 x + c01 y + c02, c10 x + c11 y + c12).
struct WarpAffineCoeffs {
  double c00, c01, c02, c10, c11, c12;
};

// Carries (x, y) to (c00 x + c01 y + c02, c10 x + c11 y + c12) / (c20 x + c21 y + c22).
struct WarpPerspectiveCoeffs {
  double c00, c01, c02, c10, c11, c12, c20, c21, c22;
};

struct WarpPoint {
  double x, y;

  bool operator==(const WarpPoint&) const = default;
};

// Corners in the order in which they are connected. Those of a rectangle are its corner pixels: top left, top right,
// bottom right, bottom left.
using WarpQuad = std::array<WarpPoint, 4>;

// The first and last columns and rows of a rectangle.
struct WarpClipRect {
  int64_t xMin, yMin, xMax, yMax;

  constexpr bool Contains(WarpPoint p) const { return p.x >= xMin && p.x <= xMax && p.y >= yMin && p.y <= yMax; }
};

// The first and last column of a row's pixels; there are none if x1 < x0.
struct WarpRowSpan {
  int32_t x0, x1;
};

}  // namespace vorlinde
