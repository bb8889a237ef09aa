// Complex elements: the real part first.
#pragma once

#include <cstdint>

namespace vorlinde {

template <class T>
struct Complex {
  T re, im;
};
using S16c = Complex<int16_t>;
using F32c = Complex<float>;
using F64c = Complex<double>;

}  // namespace vorlinde
