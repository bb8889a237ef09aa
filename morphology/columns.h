// Extrema down the columns of a rectangular mask, over rows that have had their pass along the row.
//
// The windows that touch the top or the bottom are running extrema from there. Between them, those of 3 and 5 rows come
// in twos that share their inner rows; all others join the suffix of one block of rows with the prefix of the next, at
// three comparisons a sample whatever their height. A source row gets its pass only when it is due, so a ring of one
// row more than the window is enough. The operand orders differ from those along a row, and are part of the result.
#pragma once

#ifndef CPU_LEVEL
#error "morphology/columns.h belongs in *.kernels.cpp files"
#endif

#include <algorithm>
#include <cstring>

#include "core/cpu_info.h"
#include "core/extrema.h"
#include "morphology/rows.h"

namespace vorlinde::LEVEL {

// Two destination rows. The pair `upper`, `lower` lies in both windows, `first` and `last` in one each. Windows of five
// rows also share the pair before, which `carried` brings and the new one replaces.
template <Extreme kExtreme, bool kCarries, class T>
[[gnu::noinline]] void TwoWindows(const T* first, const T* upper, const T* lower, const T* last, T* carried, T* dst0,
                                  T* dst1, int64_t count, bool streams) {
  WalkPieces<T, kPassVectors>(
      count, [=](int64_t i, auto piece) __attribute__((always_inline)) {
        const auto pair = Pick<kExtreme>(LoadLanes<piece>(lower + i), LoadLanes<piece>(upper + i));
        auto shared = pair;
        if constexpr (kCarries) {
          shared = Pick<kExtreme>(pair, LoadLanes<piece>(carried + i));
          StoreLanes(carried + i, pair);
        }
        StoreLanes(dst0 + i, Pick<kExtreme>(shared, LoadLanes<piece>(first + i)), streams);
        StoreLanes(dst1 + i, Pick<kExtreme>(shared, LoadLanes<piece>(last + i)), streams);
      });
}

// Each row of a block but the first becomes the extremum of itself and those below; that of the first goes to `dst`.
template <Extreme kExtreme, class T>
[[gnu::noinline]] void MakeSuffixes(Rows<T> block, int64_t rowCount, T* dst, int64_t count, bool streams) {
  WalkPieces<T, kFoldVectors>(
      count, [=](int64_t i, auto piece) __attribute__((always_inline)) {
        auto suffix = LoadLanes<piece>(block[rowCount - 1] + i);
#pragma GCC unroll 1
        for (int64_t row = rowCount - 2; row > 0; --row) {
          suffix = Pick<kExtreme>(suffix, LoadLanes<piece>(block[row] + i));
          StoreLanes(block[row] + i, suffix);
        }
        StoreLanes(dst + i, Pick<kExtreme>(suffix, LoadLanes<piece>(block[0] + i)), streams);
      });
}

// Adds a row to the prefix, and joins that with a suffix.
template <Extreme kExtreme, class T>
[[gnu::noinline]] void ExtendPrefix(const T* row, T* prefix, const T* suffix, T* dst, int64_t count, bool streams) {
  WalkPieces<T, kPassVectors>(
      count, [=](int64_t i, auto piece) __attribute__((always_inline)) {
        const auto longer = Pick<kExtreme>(LoadLanes<piece>(row + i), LoadLanes<piece>(prefix + i));
        StoreLanes(prefix + i, longer);
        StoreLanes(dst + i, Pick<kExtreme>(LoadLanes<piece>(suffix + i), longer), streams);
      });
}

// A destination this large would only push the ring and the source out of the caches.
inline bool OutgrowsCache(int64_t bytes) {
  int32_t cacheBytes = 0;
  QueryLargestCacheSize(&cacheBytes);
  return bytes >= (cacheBytes > 0 ? cacheBytes / 2 : 16 << 20);
}

// rowPass(y, row) writes the `count` samples of source row y. The window reaches less than `height` rows up and down.
// `ring` has a row more than the window, two more if that has five, and is not used if it has one.
template <Extreme kExtreme, class T, class RowPass>
class ColumnExtrema {
 public:
  ColumnExtrema(RowPass rowPass, Rows<T> dst, int64_t count, int64_t height, MaskWindow window, Rows<T> ring)
      : rowPass_(rowPass),
        dst_(dst),
        count_(count),
        height_(height),
        window_(window),
        ring_(ring),
        slots_(std::min(window.length, height) + 1),
        large_(OutgrowsCache(count * height * sizeof(T))) {}

  void Write() {
    if (window_.length == 1) {
      for (int64_t y = 0; y < height_; ++y) rowPass_(y, dst_[y]);
      return;
    }
    WriteTop();
    const bool inTwos = (window_.length == 3 || window_.length == 5) && height_ >= 2 * window_.length;
    const int64_t written = inTwos ? WriteInTwos() : WriteInBlocks();
    if (large_) _mm_sfence();
    if (written < height_) WriteBottom(written);
  }

 private:
  // The place of a source row in the ring; all rows up to it have had their pass afterwards.
  [[gnu::noinline]] T* Row(int64_t y) {
    for (; passed_ <= y; ++passed_) rowPass_(passed_, ring_[passed_ % slots_]);
    return ring_[y % slots_];
  }
  bool Streams(int64_t y) const { return large_ && reinterpret_cast<uintptr_t>(dst_[y]) % 16 == 0; }
  void Copy(const T* row, int64_t y) const { std::memcpy(dst_[y], row, count_ * sizeof(T)); }

  // Rows 0 to `anchor`.
  void WriteTop() {
    const int64_t after = window_.After();
    Copy(Row(0), 0);
    for (int64_t y = 1; y <= after; ++y) PickRow<kExtreme>(Row(y), dst_[0], dst_[0], count_);
    for (int64_t y = 1; y <= window_.anchor; ++y) {
      if (y + after < height_) {
        PickRow<kExtreme>(Row(y + after), dst_[y - 1], dst_[y], count_);
      } else {
        Copy(dst_[y - 1], y);
      }
    }
  }

  // These two go on from there while windows lie inside the image, and return the first row that they leave.
  int64_t WriteInTwos() {
    const int64_t length = window_.length;
    T* const carried = ring_[slots_];
    if (length == 5) PickRow<kExtreme>(Row(3), Row(2), carried, count_);
    const auto twoWindows = length == 5 ? TwoWindows<kExtreme, true, T> : TwoWindows<kExtreme, false, T>;
    int64_t y = window_.anchor + 1;
    for (int64_t first = 1, last = length + 1; last < height_; first += 2, last += 2, y += 2) {
      twoWindows(Row(first), Row(last - 2), Row(last - 1), Row(last), carried, dst_[y], dst_[y + 1], count_,
                 Streams(y) && Streams(y + 1));
    }
    return y;
  }

  int64_t WriteInBlocks() {
    const int64_t length = window_.length;
    int64_t y = window_.anchor + 1;
    // Blocks are as far apart as the ring is long: each fills it from slot 1 on, and its prefix has slot 0.
    for (int64_t start = 1; start + length <= height_; start += slots_) {
      const int64_t next = start + length;
      Row(next - 1);
      MakeSuffixes<kExtreme>(Rows{ring_[1], ring_.step}, length, dst_[y], count_, Streams(y));
      ++y;
      for (int64_t i = 1; i <= std::min(length, height_ - next); ++i, ++y) {
        const T* row = Row(next + i - 1);
        if (i == 1 || i == length) {  // the prefix is this row alone, or no suffix is left
          PickRow<kExtreme>(row, ring_[i == 1 ? 2 : 0], dst_[y], count_, Streams(y));
        } else {
          ExtendPrefix<kExtreme>(row, ring_[0], ring_[1 + i], dst_[y], count_, Streams(y));
        }
      }
    }
    return y;
  }

  // Some rows of the ring hold a suffix or a prefix by now, but only of rows that lie in these windows anyway.
  void WriteBottom(int64_t first) {
    const int64_t last = height_ - 1;
    Copy(Row(last), last);
    for (int64_t y = last - 1; y >= last - window_.anchor; --y) {
      PickRow<kExtreme>(Row(y), dst_[last], dst_[last], count_);
    }
    for (int64_t y = last - 1; y >= first; --y) {
      PickRow<kExtreme>(dst_[y + 1], Row(y - window_.anchor), dst_[y], count_);
    }
  }

  RowPass rowPass_;
  Rows<T> dst_;
  int64_t count_;
  int64_t height_;
  MaskWindow window_;
  Rows<T> ring_;
  int64_t slots_;
  bool large_;
  int64_t passed_ = 0;
};

}  // namespace vorlinde::LEVEL
