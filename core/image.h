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

  constexpr bool IsValid() const { return x >= 0 && y >= 0 && width > 0 && height > 0; }
};

// The window of a filter, and the cell of it that lies over the destination pixel.
struct FilterMaskSize {
  int32_t width;
  int32_t height;

  constexpr bool IsEmpty() const { return width <= 0 || height <= 0; }
};

struct FilterAnchor {
  int32_t x;
  int32_t y;

  constexpr bool IsInside(FilterMaskSize mask) const { return x >= 0 && x < mask.width && y >= 0 && y < mask.height; }
};

// Which of several samples an operation keeps: the smallest or the largest.
enum class Extreme { Min, Max };

// The samples of a pixel. C4x has four, of which the destination keeps the fourth; a row of it ends with its last third
// sample, in sources and destinations.
//
// For callers who unmask floating-point exceptions: the fourth samples of a float source may be calculated with,
// although they reach no result, and any sample, tap or constant that is not finite may raise an exception.
enum class PixelType : int32_t { C1, C3, C4, C4x };

// Samples from one pixel to the next.
constexpr int SamplesOf(PixelType type) { return type == PixelType::C1 ? 1 : type == PixelType::C3 ? 3 : 4; }

// Samples of a pixel that an operation computes.
constexpr int ChannelsOf(PixelType type) { return type == PixelType::C4x ? 3 : SamplesOf(type); }

// Samples from the first to the last of a row; 0 or less for an empty one.
constexpr int64_t RowSamples(PixelType type, int64_t width) { return (width - 1) * SamplesOf(type) + ChannelsOf(type); }

// True if a row of `width` pixels fits between two rows that are `step` bytes apart. A negative step holds none.
constexpr bool StepHoldsRow(int64_t step, int64_t width, int64_t pixelBytes) { return step >= width * pixelBytes; }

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
