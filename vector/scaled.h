// Integer results with a scale factor.
#pragma once

#ifndef CPU_LEVEL
#error "vector/scaled.h belongs in *.kernels.cpp files"
#endif

#include <algorithm>
#include <cstdint>
#include <limits>

namespace vorlinde::LEVEL {

// Divides integers of up to 33 bits by 2^scaleFactor, rounded to nearest with ties to even, and saturates the result to
// 16 or fewer bits. Factors beyond those that give only zeros, or saturate all but zeros, change nothing more.
class Scaling {
 public:
  explicit Scaling(int32_t scaleFactor)
      : multiplier_(int64_t{1} << -std::clamp(scaleFactor, -16, 0)),
        shift_(std::clamp(scaleFactor, 0, 40)),
        keptBit_(shift_ > 0),
        justBelowHalf_((int64_t{1} << shift_ >> 1) - keptBit_) {}

  template <class T>
  T To(int64_t value) const {
    const int64_t scaled = value * multiplier_;
    const int64_t rounded = (scaled + justBelowHalf_ + (scaled >> shift_ & keptBit_)) >> shift_;
    return static_cast<T>(std::clamp<int64_t>(rounded, std::numeric_limits<T>::min(), std::numeric_limits<T>::max()));
  }

 private:
  int64_t multiplier_;
  int32_t shift_;
  int64_t keptBit_;
  int64_t justBelowHalf_;
};

}  // namespace vorlinde::LEVEL
