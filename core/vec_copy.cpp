/*
 * Typed entry points pass their runs to two templates, which answer with a Status before any byte
 * is touched if the arguments are bad, and otherwise leave the work to memmove or memset.
 */
#include "core/vec_copy.h"

#include <cstring>

namespace vorlinde {
namespace {

template <class T>
Status Move(const T* src, T* dst, int32_t count) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  // count is positive here, so its conversion to size_t in the product keeps its value.
  std::memmove(dst, src, count * sizeof(T));
  return Status::Ok;
}

template <class T>
Status Zero(T* dst, int32_t count) {
  if (AnyNull(dst)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  // Zero bytes are also 0.0f, so floats need no fill of their own.
  std::memset(dst, 0, count * sizeof(T));
  return Status::Ok;
}

}  // namespace

Status VecCopy_U8(const uint8_t* src, uint8_t* dst, int32_t count) { return Move(src, dst, count); }
Status VecCopy_F32(const float* src, float* dst, int32_t count) { return Move(src, dst, count); }
Status VecMove_S16(const int16_t* src, int16_t* dst, int32_t count) { return Move(src, dst, count); }
Status VecMove_S32(const int32_t* src, int32_t* dst, int32_t count) { return Move(src, dst, count); }
Status VecZero_U8(uint8_t* dst, int32_t count) { return Zero(dst, count); }
Status VecZero_F32(float* dst, int32_t count) { return Zero(dst, count); }

}  // namespace vorlinde
