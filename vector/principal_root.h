// The square root of one complex number.
#pragma once

#ifndef CPU_LEVEL
#error "vector/principal_root.h belongs in *.kernels.cpp files"
#endif

#include <algorithm>
#include <cmath>
#include <limits>

#include "vector/complex.h"

namespace vorlinde::LEVEL {

// The principal root of z times sqrt(2 * factor). With z = re + i im, the larger part is sqrt((|z| + |re|) * factor)
// and the smaller one |im| * factor over the larger: no difference of nearly equal numbers. Wide holds squares of
// parts.
template <class Wide, class T>
inline Complex<Wide> PrincipalRoot(Complex<T> z, Wide factor) {
  const Wide re = z.re, im = z.im;
  const Wide larger = std::sqrt((std::sqrt(re * re + im * im) + std::abs(re)) * factor);
  // The least divisor serves z = 0 alone. A choice would not do: vectors work out both of its sides, 0 / 0 too.
  const Wide smaller = std::abs(im) * factor / std::max(larger, std::numeric_limits<Wide>::min());
  const Wide imaginary = re < 0 ? larger : smaller;
  return {re < 0 ? smaller : larger, im < 0 ? -imaginary : imaginary};
}

}  // namespace vorlinde::LEVEL
