// Doubles hold the square of a 16-bit integer exactly, also over 2^scaleFactor, so it is rounded only once.
#include "vector/square.h"

#include "core/fp_control.h"
#include "core/map_row.h"
#include "core/simd.h"
#include "vector/map_elements.h"
#include "vector/to_integer.h"

namespace vorlinde::LEVEL {
namespace {

// Squares runs element by element through MapElements, except real single-precision ones, which go
// through MapRow in vectors. Integer squares are worked out in doubles, with rounding set to
// nearest for as long as the loop runs, then scaled and cast back to the type of the run.
// Floating-point squares round as the calling thread is set to.
template <class Wide, class T>
Complex<Wide> Square(Complex<T> v) {
  const Wide re = v.re, im = v.im, product = re * im;
  return {re * re - im * im, product + product};
}

template <class T>
void SquareScaled(const T* src, T* dst, int64_t count, int32_t scaleFactor) {
  const MxcsrScope scope = RoundToNearest();
  const auto scale = ToNearestScaled<T>(scaleFactor);
  // The factor 1.0 makes both products double: in int, 65535 * 65535 = 4294836225 would overflow.
  // The cast makes the result as wide as the destination, so MapElements stores it directly.
  MapElements(src, dst, count, [scale](T v) { return static_cast<T>(scale(1.0 * v * v)); });
}

}  // namespace

void VecSquareKernel_F32(const float* src, float* dst, int64_t count) {
  // Both loads come before the store, so out may be the same address as in.
  const auto square = [](float* out, const float* in) { StoreFloats(out, LoadFloats(in) * LoadFloats(in)); };
  MapRow<kFloats>(count, square, dst, src);
}
void VecSquareKernel_F64(const double* src, double* dst, int64_t count) {
  MapElements(src, dst, count, [](double v) { return v * v; });
}
void VecSquareKernel_F32c(const F32c* src, F32c* dst, int64_t count) {
  MapElements(src, dst, count, Square<float, float>);
}
void VecSquareKernel_F64c(const F64c* src, F64c* dst, int64_t count) {
  MapElements(src, dst, count, Square<double, double>);
}

void VecSquareKernel_U8(const uint8_t* src, uint8_t* dst, int64_t count, int32_t scaleFactor) {
  SquareScaled(src, dst, count, scaleFactor);
}
void VecSquareKernel_U16(const uint16_t* src, uint16_t* dst, int64_t count, int32_t scaleFactor) {
  SquareScaled(src, dst, count, scaleFactor);
}
void VecSquareKernel_S16(const int16_t* src, int16_t* dst, int64_t count, int32_t scaleFactor) {
  SquareScaled(src, dst, count, scaleFactor);
}
void VecSquareKernel_S16c(const S16c* src, S16c* dst, int64_t count, int32_t scaleFactor) {
  const MxcsrScope scope = RoundToNearest();
  const auto square = [scale = ToNearestScaled<int16_t>(scaleFactor)](S16c v) {
    // Both parts are exact in double: -32768 - 32768i gives 0 + 2147483648i, one more than an
    // int32_t holds. Over 2^16 that is 32768, which saturates to 32767.
    const Complex<double> exact = Square<double>(v);
    return S16c{static_cast<int16_t>(scale(exact.re)), static_cast<int16_t>(scale(exact.im))};
  };
  MapElements(src, dst, count, square);
}

Status VecSquare_F32InPlace(float* data, int64_t count) {
  // A null pointer is reported even if the count is bad too.
  if (AnyNull(data)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  VecSquareKernel_F32(data, data, count);
  return Status::Ok;
}
Status VecSquare_U16InPlace(uint16_t* data, int64_t count, int32_t scaleFactor) {
  if (AnyNull(data)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  VecSquareKernel_U16(data, data, count, scaleFactor);
  return Status::Ok;
}

}  // namespace vorlinde::LEVEL
