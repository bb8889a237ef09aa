// Extrema along a row: pixel x gets that of the pixels from x - anchor on that a window covers inside the row.
//
// The windows that touch an end of the row are running extrema from that end. Those between them come from doubling
// wherever the order of the comparisons cannot show. In floats it can (see Pick), and there it is fixed: short windows
// are trees over pairs of pixels, others join the suffix of one block with the prefix of the next, and what is too long
// for either is widened afterwards.
#pragma once

#ifndef CPU_LEVEL
#error "morphology/rows.h belongs in *.kernels.cpp files"
#endif

#include <algorithm>
#include <bit>
#include <cstring>
#include <utility>

#include "core/extrema.h"

namespace vorlinde::LEVEL {

// A window along one axis.
struct MaskWindow {
  int64_t length;
  int64_t anchor;  // cells before the one that lies on the pixel

  int64_t After() const { return length - 1 - anchor; }
  // At most `most` cells long, with the pixel still inside.
  MaskWindow Shortened(int64_t most) const { return {std::min(length, most), std::min(anchor, most - 1)}; }
};

// Source and destination rows are `width` pixels long and do not overlap.
template <Extreme kExtreme, class T, int kChannels>
class RowExtrema {
 public:
  // A row that is on its way through windows of growing length.
  RowExtrema(const T* src, int64_t width, T* scratch)
      : src_(src), width_(width), scratch_(scratch), doubles_(MayDouble(src, width)), known_(src) {}

  // Each call takes a longer window than the one before, and may read the row that that one wrote. With `prefersTrees`,
  // floats are widened from a tree where they would otherwise go by blocks.
  void Write(MaskWindow window, T* dst, bool prefersTrees = false) {
    if constexpr (std::is_floating_point_v<T>) {
      if (!doubles_) return InFixedOrder(src_, dst, width_, window, prefersTrees);
    }
    const int64_t lastStart = width_ - window.length;
    if (lastStart >= 0) {
      T* inner = dst + window.anchor * kChannels;
      LengthenWindows<kExtreme>(known_, knownLength_, inner, window.length, (lastStart + 1) * kChannels, kChannels,
                                scratch_);
      known_ = inner;
      knownLength_ = window.length;
    }
    Ends(src_, dst, width_, window, std::max<int64_t>(lastStart, 0));
  }

 private:
  using Pixel = typename Lanes<T, kChannels>::Vector;
  static constexpr int kPixelBytes = kChannels * sizeof(T);
  static constexpr int kLongestTree = 15, kLongestBlock = 63;
  static constexpr int kGroup = 8;  // windows after which the shapes of the trees repeat

  [[gnu::always_inline]] static Pixel At(const T* row, int64_t x) {
    return Pixel(LoadFirstBytes<kPixelBytes>(row + x * kChannels));
  }
  [[gnu::always_inline]] static void Set(T* row, int64_t x, Pixel pixel) {
    StoreFirstBytes<kPixelBytes>(row + x * kChannels, __m128i(pixel));
  }
  [[gnu::always_inline]] static Pixel Of(Pixel a, Pixel b) { return Pick<kExtreme>(a, b); }

  // Without NaN and -0, floats give the same bits in any order. Pixels that fill a vector gain nothing by it.
  static bool MayDouble(const T* src, int64_t width) {
    if constexpr (std::is_floating_point_v<T> && kChannels == 1) {
      Ints found{};
      WalkPieces<T, kPassVectors>(
          width, [&](int64_t i, auto piece) __attribute__((always_inline)) {
            const auto lanes = LoadLanes<piece>(src + i);
            for (int v = 0; v < lanes.kVectors; v += 2) {
              const __m128 a = lanes[v], b = lanes[(v + 1) % lanes.kVectors];
              found |= Ints(_mm_cmpunord_ps(a, b)) | (Ints(a) == INT32_MIN) | (Ints(b) == INT32_MIN);
            }
          });
      return _mm_movemask_epi8(__m128i(found)) == 0;
    }
    return std::is_integral_v<T>;
  }

  // Writes all windows but those that start at pixels 1 to `lastInner`.
  [[gnu::noinline]] static void Ends(const T* src, T* dst, int64_t width, MaskWindow window, int64_t lastInner) {
    const int64_t anchor = window.anchor, after = window.After(), last = width - 1;
    Pixel running = At(src, 0);
    for (int64_t x = 1; x <= std::min(after, last); ++x) running = Of(At(src, x), running);
    Set(dst, 0, running);
    for (int64_t x = 1; x <= std::min(anchor, last); ++x) {
      if (x + after <= last) running = Of(At(src, x + after), running);
      Set(dst, x, running);
    }
    if (anchor + lastInner >= last) return;
    running = At(src, last);
    for (int64_t x = last - 1; x >= last - anchor; --x) running = Of(At(src, x), running);
    Set(dst, last, running);
    for (int64_t x = last - 1; x > anchor + lastInner; --x) {
      running = Of(At(src, x - anchor), running);
      Set(dst, x, running);
    }
  }

  // The trees. They count pixels as the first group does, whose windows start at 1 to 8, and `p` starts at pixel 1.
  // Neighbouring windows have most branches in common, which the compiler computes once.

  // Pairs, fours and eights, the right branch first. The longer branch lies on the left, except that twelve pixels keep
  // 8 to 15 together, which all windows of 15 share.
  template <int kFirst, int kLength>
  [[gnu::always_inline]] static Pixel Branch(const Pixel* p) {
    if constexpr (kLength == 1) {
      return p[kFirst - 1];
    } else {
      constexpr int kLeft = kLength == 12 && kFirst % 8 == 4 ? 4 : std::bit_floor(kLength - 1u);
      return Of(Branch<kFirst + kLeft, kLength - kLeft>(p), Branch<kFirst, kLeft>(p));
    }
  }
  // What two windows of an odd length share: what four of them share, and a pair.
  template <int kFirst, int kLength>
  [[gnu::always_inline]] static Pixel Shared(const Pixel* p) {
    if constexpr (kLength <= 4) {
      return Branch<kFirst, kLength>(p);
    } else {
      constexpr int kLeft = kFirst % 4 == 2 ? 2 : kLength - 2;
      return Of(Branch<kFirst + kLeft, kLength - kLeft>(p), Branch<kFirst, kLeft>(p));
    }
  }
  // Pairs start at even pixels. A pixel that is left over comes last, on whichever side it lies.
  template <int kFirst, int kLength>
  [[gnu::always_inline]] static Pixel Tree(const Pixel* p) {
    constexpr int kLast = kFirst + kLength - 1;
    if constexpr (kLength <= 2 || (kFirst % 2 == 0 && kLast % 2 == 1)) {
      return Branch<kFirst, kLength>(p);
    } else if constexpr (kLength % 2 == 0) {
      return Of(Tree<kFirst, kLength - 1>(p), Branch<kLast, 1>(p));
    } else if constexpr (kFirst % 2 == 1) {
      return Of(Shared<kFirst + 1, kLength - 1>(p), Branch<kFirst, 1>(p));
    } else {
      return Of(Shared<kFirst, kLength - 1>(p), Branch<kLast, 1>(p));
    }
  }

  template <int kLength, int... kPixel, int... kWindow>
  [[gnu::always_inline]] static void TreeGroup(const T* src, T* dst, std::integer_sequence<int, kPixel...>,
                                               std::integer_sequence<int, kWindow...>) {
    const Pixel p[] = {At(src, kPixel)...};
    (Set(dst, kWindow, Tree<kWindow + 1, kLength>(p)), ...);
  }
  template <int kLength>
  static void TreeGroups(const T* __restrict src, T* __restrict dst, int64_t groups) {
    for (; groups > 0; --groups, src += kGroup * kChannels, dst += kGroup * kChannels) {
      TreeGroup<kLength>(src, dst, std::make_integer_sequence<int, kGroup + kLength - 1>{},
                         std::make_integer_sequence<int, kGroup>{});
    }
  }
  static constexpr bool HasTree(int64_t length) { return length <= 7 || (length <= kLongestTree && length % 2 == 1); }

  static void ByTrees(const T* src, T* dst, int64_t width, MaskWindow window) {
    static constexpr void (*kTreeGroups[kLongestTree])(const T*, T*, int64_t) = {
        TreeGroups<1>,  TreeGroups<2>, TreeGroups<3>,  TreeGroups<4>, TreeGroups<5>,
        TreeGroups<6>,  TreeGroups<7>, nullptr,        TreeGroups<9>, nullptr,
        TreeGroups<11>, nullptr,       TreeGroups<13>, nullptr,       TreeGroups<15>};
    const auto treeGroups = kTreeGroups[window.length - 1];
    // From three pixels on, windows come in twos; a last one without a partner counts as part of the end.
    const int64_t inner = (width - window.length) & (window.length <= 2 ? -1 : -2);
    const int64_t rest = inner % kGroup, restStart = 1 + inner - rest;
    treeGroups(src + kChannels, dst + (window.anchor + 1) * kChannels, inner / kGroup);
    if (rest > 0) {
      T padded[(kGroup + kLongestTree) * kChannels] = {}, results[kGroup * kChannels];
      std::memcpy(padded, src + restStart * kChannels, (rest + window.length - 1) * kPixelBytes);
      treeGroups(padded, results, 1);
      std::memcpy(dst + (window.anchor + restStart) * kChannels, results, rest * kPixelBytes);
    }
    Ends(src, dst, width, window, inner);
  }

  // After van Herk, Gil and Werman: a block as long as the window and the block behind it give length + 1 windows.
  static void ByBlocks(const T* src, T* dst, int64_t width, MaskWindow window) {
    const int64_t length = window.length;
    Pixel suffixes[kLongestBlock];
    for (int64_t start = 1; start + length <= width; start += length + 1) {
      const T *block = src + start * kChannels, *next = block + length * kChannels;
      T* results = dst + (start + window.anchor) * kChannels;
      Pixel suffix = suffixes[length - 1] = At(block, length - 1);
      for (int64_t i = length - 2; i >= 0; --i) suffixes[i] = suffix = Of(At(block, i), suffix);
      Set(results, 0, suffix);
      const int64_t following = width - start - length;
      if (following == 0) break;
      Pixel prefix = At(next, 0);
      for (int64_t i = 1; i <= std::min(following, length - 1); ++i) {
        prefix = Of(At(next, i - 1), prefix);
        Set(results, i, Of(prefix, suffixes[i]));
      }
      if (following >= length) Set(results, length, Of(At(next, length - 1), prefix));
    }
    Ends(src, dst, width, window, std::max<int64_t>(width - length, 0));
  }

  // Doubles the windows of a finished row in place, first to the left as far as `window` needs, then to the right.
  static void Widen(T* row, int64_t width, int64_t length, MaskWindow window) {
    while (length <= window.anchor) {
      const int64_t shift = std::min(window.anchor + 1 - length, length);
      for (int64_t x = width - 1; x > 0; --x) Set(row, x, Of(At(row, x), At(row, std::max<int64_t>(x - shift, 0))));
      length += shift;
    }
    while (length < window.length) {
      const int64_t shift = std::min(window.length - length, length), inner = std::max<int64_t>(width - shift, 0);
      PickRow<kExtreme>(row, row + (width - inner) * kChannels, row, inner * kChannels);
      for (int64_t x = inner; x < width - 1; ++x) Set(row, x, Of(At(row, x), At(row, width - 1)));
      length += shift;
    }
  }

  [[gnu::noinline]] static void InFixedOrder(const T* src, T* dst, int64_t width, MaskWindow window,
                                             bool prefersTrees) {
    if (width < 2 * window.length || !(HasTree(window.length) || prefersTrees)) {
      const MaskWindow block = window.Shortened(kLongestBlock);
      ByBlocks(src, dst, width, block);
      return Widen(dst, width, block.length, window);
    }
    MaskWindow tree = window.Shortened(kLongestTree);
    if (!HasTree(tree.length)) tree = tree.Shortened(tree.length - 1);
    if (tree.length < kLongestTree && tree.anchor < window.anchor) {
      // Even these windows are widened to the right: they start as those of the pixel before.
      T* rest = dst + kChannels;
      Set(dst, 0, At(src, 0));
      ByTrees(src, rest, width - 1, tree);
      Widen(rest, width - 1, tree.length, {window.length, tree.anchor});
      Set(dst, width - 1, Of(At(dst, width - 1), At(src, width - 1)));
    } else {
      ByTrees(src, dst, width, tree);
      Widen(dst, width, tree.length, window);
    }
  }

  const T* src_;
  int64_t width_;
  T* scratch_;  // one row
  bool doubles_;
  const T* known_;  // the extrema of the windows that lie inside the row, for the last length
  int64_t knownLength_ = 1;
};

}  // namespace vorlinde::LEVEL
