// The source points of a span's pixels. They are running sums of doubles, from pixel to pixel and from row to row, the
// same at every level: a product in their place would differ in the last bits, and those decide between two pixels.
#pragma once

#ifndef CPU_LEVEL
#error "warp/walks.h belongs in *.kernels.cpp files"
#endif

#include "core/samples.h"
#include "warp/types.h"

namespace vorlinde::LEVEL {

// x and y in one vector.
using Point = Lanes<double, 2>::Vector;

inline Point RoundToFloats(Point p) { return _mm_cvtps_pd(_mm_cvtpd_ps(p)); }

// perColumn * x + perRow * y + constant, on its way through an image.
template <class Value>
struct RunningSum {
  Value perColumn, perRow, atRowStart;

  RunningSum(Value columnStep, Value rowStep, Value constant, double firstRow)
      : perColumn(columnStep), perRow(rowStep), atRowStart(rowStep * firstRow + constant) {}
  Value At(double x) const { return perColumn * x + atRowStart; }
  void NextRow() { atRowStart += perRow; }
};

class AffineWalk {
 public:
  AffineWalk(const WarpAffineCoeffs& c, int32_t firstRow)
      : sum_(Point{c.c00, c.c10}, Point{c.c01, c.c11}, Point{c.c02, c.c12}, firstRow) {}

  void NextRow() { sum_.NextRow(); }
  void StartSpan(int32_t x) { next_ = sum_.At(x); }
  Point Next() {
    const Point point = next_;
    next_ += sum_.perColumn;
    return point;
  }

 private:
  RunningSum<Point> sum_;
  Point next_{};
};

// Goes in pairs of pixels, each of which adds twice the step, and multiplies by the denominator's reciprocal. An odd
// span takes its first pixel alone. Levels 1 to 4 round each point to floats.
class PerspectiveWalk {
 public:
  PerspectiveWalk(const WarpPerspectiveCoeffs& c, int32_t firstRow)
      : numerator_(Point{c.c00, c.c10}, Point{c.c01, c.c11}, Point{c.c02, c.c12}, firstRow),
        denominator_(c.c20, c.c21, c.c22, firstRow) {}

  void NextRow() {
    numerator_.NextRow();
    denominator_.NextRow();
  }
  void StartSpan(int32_t x) { StartPair(numerator_.At(x), denominator_.At(x)); }

  // Only the first count of a span may be odd.
  void Fill(Point* __restrict points, int count) {
    if (count % 2 != 0) {
      points[0] = Finish(left_ * (1 / denominators_[0]));
      StartPair(right_, denominators_[1]);
    }
    for (int i = count % 2; i < count; i += 2) {
      const __m128d reciprocals = 1 / denominators_;
      points[i] = Finish(left_ * reciprocals[0]);
      points[i + 1] = Finish(right_ * reciprocals[1]);
      left_ += 2 * numerator_.perColumn;
      right_ += 2 * numerator_.perColumn;
      denominators_ += 2 * denominator_.perColumn;
    }
  }

 private:
  static Point Finish(Point p) { return kFast ? RoundToFloats(p) : p; }
  void StartPair(Point numerator, double denominator) {
    left_ = numerator;
    right_ = numerator + numerator_.perColumn;
    denominators_ = __m128d{denominator, denominator + denominator_.perColumn};
  }

  RunningSum<Point> numerator_;
  RunningSum<double> denominator_;
  Point left_{}, right_{};  // the numerators of the next pair
  __m128d denominators_{};
};

// Points that were listed before.
struct ListedWalk {
  const Point* points;

  Point Next() { return *points++; }
};

}  // namespace vorlinde::LEVEL
