// The root of an integer x is never closer to a tie than 1 / (8 sqrt(x)), unless it is one. For x of up to 32 bits the
// exact double root keeps that distance, so it can be rounded as it stands; for longer ones integers decide.
#include "vector/integer_square_root.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <limits>

#include "core/fp_control.h"
#include "vector/map_elements.h"
#include "vector/principal_root.h"
#include "vector/to_integer.h"

namespace vorlinde::LEVEL {
namespace {

using uint128 = unsigned __int128;

uint64_t FloorRoot(uint128 x) {
  if (x == 0) return 0;
  auto root = static_cast<uint64_t>(std::sqrt(static_cast<double>(x)));
  const auto square = [](uint64_t v) { return uint128{v} * v; };
  // One Newton step leaves an error of at most one.
  root += static_cast<int64_t>(static_cast<double>(static_cast<__int128>(x - square(root))) / (2.0 * root));
  while (square(root) > x) --root;
  while (x - square(root) > 2 * uint128{root}) ++root;
  return root;
}

// sqrt(x) / 2^scaleFactor to the nearest integer, and at most the largest int64_t.
int64_t ScaledRoot(uint64_t x, int32_t scaleFactor) {
  constexpr int64_t kMost = std::numeric_limits<int64_t>::max();
  if (x == 0 || scaleFactor > 32) return 0;
  if (scaleFactor > 0) {
    const uint64_t root = FloorRoot(x), half = uint64_t{1} << (scaleFactor - 1);
    const bool upFromTie = root * root != x || (root >> scaleFactor & 1) != 0;
    return (root + half - 1 + upFromTie) >> scaleFactor;
  }
  const int64_t shift = -2 * int64_t{scaleFactor};
  if (std::bit_width(x) + shift > 126) return kMost;
  const uint128 scaled = uint128{x} << shift;
  const uint64_t root = FloorRoot(scaled);
  const bool up = scaled - uint128{root} * root > root;
  return static_cast<int64_t>(std::min<uint64_t>(root + up, kMost));
}

// Takes the root of every element, or 0 of a negative one, and returns 1 if there was one.
template <class Src, class Dst, class Root>
int32_t MapRoots(const Src* src, Dst* dst, int64_t count, Root root) {
  const MxcsrScope scope = RoundToNearest();
  Src signs = 0;
  for (int64_t i = 0; i < count; ++i) signs |= Load(src + i);
  MapElements(src, dst, count, [root](Src v) { return static_cast<Dst>(root(std::max<Src>(v, 0))); });
  return signs < 0;
}

template <class Src, class Dst>
int32_t RootKernel(const Src* src, Dst* dst, int64_t count, int32_t scaleFactor) {
  const auto scale = ToNearestScaled<Dst>(scaleFactor);
  return MapRoots(src, dst, count, [scale](Src v) { return scale(std::sqrt(static_cast<double>(v))); });
}
template <class Dst>
int32_t RootKernel(const int64_t* src, Dst* dst, int64_t count, int32_t scaleFactor) {
  return MapRoots(src, dst, count, [scaleFactor](int64_t v) {
    return std::min<int64_t>(ScaledRoot(v, scaleFactor), std::numeric_limits<Dst>::max());
  });
}

// What the sums under the roots of a complex number are multiplied with: a half, over 4^scaleFactor. Beyond these
// limits every part of a root is far below one half, or saturates.
double ComplexRootFactor(int32_t scaleFactor) { return std::ldexp(0.5, -2 * std::clamp(scaleFactor, -32, 32)); }

// Rounds as the thread is set to.
int64_t Rounded(double v) { return std::llrint(v); }

S16c Saturated(int64_t re, int64_t im) {
  const auto saturate = [](int64_t v) { return static_cast<int16_t>(std::clamp<int64_t>(v, INT16_MIN, INT16_MAX)); };
  return {saturate(re), saturate(im)};
}

}  // namespace

int32_t VecSqrtKernel_S16(const int16_t* src, int16_t* dst, int64_t count, int32_t scaleFactor) {
  return RootKernel(src, dst, count, scaleFactor);
}
void VecSqrtKernel_U16(const uint16_t* src, uint16_t* dst, int64_t count, int32_t scaleFactor) {
  RootKernel(src, dst, count, scaleFactor);
}
int32_t VecSqrtKernel_S32S16(const int32_t* src, int16_t* dst, int64_t count, int32_t scaleFactor) {
  return RootKernel(src, dst, count, scaleFactor);
}
int32_t VecSqrtKernel_S64S16(const int64_t* src, int16_t* dst, int64_t count, int32_t scaleFactor) {
  return RootKernel(src, dst, count, scaleFactor);
}
int32_t VecSqrtKernel_S64(const int64_t* src, int64_t* dst, int64_t count, int32_t scaleFactor) {
  return RootKernel(src, dst, count, scaleFactor);
}

void VecSqrtKernel_S16c(const S16c* src, S16c* dst, int64_t count) {
  const MxcsrScope scope = RoundToNearest();
  const auto nearestRoot = [](double x) { return static_cast<int32_t>(std::lrint(std::sqrt(x))); };
  const auto root = [=](S16c z) {
    const double re = z.re, im = z.im;
    const int32_t modulus = nearestRoot(re * re + im * im);
    const int32_t real = nearestRoot((modulus + z.re + 1) >> 1), imaginary = nearestRoot((modulus - z.re + 1) >> 1);
    return S16c{static_cast<int16_t>(real), static_cast<int16_t>(z.im < 0 ? -imaginary : imaginary)};
  };
  MapElements(src, dst, count, root);
}
void VecSqrtScaledKernel_S16c(const S16c* src, S16c* dst, int64_t count, int32_t scaleFactor) {
  const auto root = [factor = ComplexRootFactor(scaleFactor)](S16c z) {
    const double re = z.re, im = z.im, modulus = std::sqrt(re * re + im * im);
    const int64_t imaginary = Rounded(std::sqrt((modulus - re) * factor));
    return Saturated(Rounded(std::sqrt((modulus + re) * factor)), im < 0 ? -imaginary : imaginary);
  };
  MapElements(src, dst, count, root);
}
void VecSqrtScaledStableKernel_S16c(const S16c* src, S16c* dst, int64_t count, int32_t scaleFactor) {
  const auto root = [factor = ComplexRootFactor(scaleFactor)](S16c z) {
    const Complex<double> exact = PrincipalRoot(z, factor);
    return Saturated(Rounded(exact.re), Rounded(exact.im));
  };
  MapElements(src, dst, count, root);
}

void VecLookupKernel_U8(const uint8_t* src, uint8_t* dst, int64_t count, const uint8_t table[256]) {
  MapElements(src, dst, count, [table](uint8_t v) { return table[v]; });
}

}  // namespace vorlinde::LEVEL
