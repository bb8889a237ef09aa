// How images are passed: a pointer to the first row, the signed distance between rows in bytes, and a size in pixels.
#pragma once

#include <cstdint>
#include <type_traits>

namespace vorlinde {

struct ImageSize {
  int32_t width;
  int32_t height;

  constexpr bool IsEmpty() const { return width <= 0 || height <= 0; }
};

struct ImageRect {
  int32_t x;
  int32_t y;
  int32_t width;
  int32_t height;
};

// The rows of an image, `step` bytes apart. Rows may start at any address, so read and write their samples with Load
// and Store or with unaligned vectors.
template <class T>
struct Rows {
  T* first;
  int64_t step;

  T* operator[](int64_t y) const {
    using Byte = std::conditional_t<std::is_const_v<T>, const char, char>;
    return reinterpret_cast<T*>(reinterpret_cast<Byte*>(first) + y * step);
  }
};
template <class T>
Rows(T*, int64_t) -> Rows<T>;

template <class T>
struct __attribute__((packed, may_alias)) Unaligned {
  T value;
};

template <class T>
inline T Load(const T* address) {
  return reinterpret_cast<const Unaligned<T>*>(address)->value;
}

template <class T>
inline void Store(T* address, T value) {
  reinterpret_cast<Unaligned<T>*>(address)->value = value;
}

// The rows that a loop has to walk: an image without gaps between its rows is one long row.
struct RowRuns {
  int64_t length;  // in pixels
  int64_t count;
};

struct RowStep {
  int64_t step;
  int64_t rowBytes;  // without the gap
};

// `steps` are those of all images involved.
template <class... Steps>
constexpr RowRuns JoinRows(ImageSize size, Steps... steps) {
  const bool gapFree = ((steps.step == steps.rowBytes) && ...);
  return gapFree ? RowRuns{int64_t{size.width} * size.height, 1} : RowRuns{size.width, size.height};
}

}  // namespace vorlinde
