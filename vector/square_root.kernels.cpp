// Real roots are the CPU's own, which are correctly rounded; a mask collects the negative elements on the way. Complex
// roots are worked out in the next wider type, where the squares of their parts neither overflow nor vanish.
#include "vector/square_root.h"

#include "core/fp_control.h"
#include "core/map_row.h"
#include "core/simd.h"
#include "vector/map_elements.h"
#include "vector/principal_root.h"

namespace vorlinde::LEVEL {
namespace {

template <class Vector, class T, class Root>
int32_t RootKernel(const T* src, T* dst, int64_t count, Root root) {
  const MxcsrScope scope = AcceptSpecialValues();
  constexpr int kLanes = sizeof(Vector) / sizeof(T);
  const Vector zero{};
  auto negative = zero < zero;
  const auto mapBlock = [zero, root, &negative](T* out, const T* in) {
    const Vector v = Load(reinterpret_cast<const Vector*>(in));
    negative |= v < zero;
    Store(reinterpret_cast<Vector*>(out), v != v ? v : root(v));
  };
  MapRow<kLanes>(count, mapBlock, dst, src);
  int32_t anyNegative = 0;
  for (int i = 0; i < kLanes; ++i) anyNegative |= negative[i] != 0;
  return anyNegative;
}

template <class Wide, class T>
void ComplexRootKernel(const Complex<T>* src, Complex<T>* dst, int64_t count) {
  const auto root = [](Complex<T> z) {
    const Complex<Wide> exact = PrincipalRoot<Wide>(z, 0.5);
    return Complex<T>{static_cast<T>(exact.re), static_cast<T>(exact.im)};
  };
  MapElements(src, dst, count, root);
}

}  // namespace

int32_t VecSqrtKernel_F32(const float* src, float* dst, int64_t count) {
  return RootKernel<Floats>(src, dst, count, [](Floats v) { return Sqrt(v); });
}
int32_t VecSqrtKernel_F64(const double* src, double* dst, int64_t count) {
  return RootKernel<__m128d>(src, dst, count, [](__m128d v) { return _mm_sqrt_pd(v); });
}
void VecSqrtKernel_F32c(const F32c* src, F32c* dst, int64_t count) { ComplexRootKernel<double>(src, dst, count); }
void VecSqrtKernel_F64c(const F64c* src, F64c* dst, int64_t count) {
  // Long doubles have 64 bits only while the thread does not ask for fewer.
  constexpr uint32_t kPrecision = 0x300;
  const uint32_t control = SetX87ControlBitsIfChanged(kPrecision, kPrecision);
  ComplexRootKernel<long double>(src, dst, count);
  RestoreX87ControlWord(control);
}

Status VecSqrt_F32InPlace(float* data, int64_t count) {
  if (AnyNull(data)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  return VecSqrtKernel_F32(data, data, count) == 0 ? Status::Ok : Status::SqrtOfNegative;
}

}  // namespace vorlinde::LEVEL
