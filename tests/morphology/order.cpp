// Which NaN and which zero comes out. The reference spells out the order of all comparisons, one float at a time, for
// dilation; erosion has to be the same with all signs changed.
#include <gtest/gtest.h>

#include <algorithm>
#include <bit>

#include "tests/morphology/masks.h"
#include "tests/support/numbers.h"

namespace vorlinde::test {
namespace {

using Line = std::vector<float>;
using Plane = std::vector<Line>;

// On a tie, and when either argument is NaN, a > b is false and b comes back. So Max(NaN, 1) is 1,
// Max(1, NaN) is NaN and Max(0.0f, -0.0f) is -0.0f. Swapping the arguments of a call changes the
// expected results.
float Max(float a, float b) { return a > b ? a : b; }

// p[from] to p[to], in either direction; the running value stays on a tie.
float Running(const Line& p, int from, int to) {
  // A NaN at p[from] stays to the end, while one met later is dropped.
  float running = p[from];
  while (from != to) running = Max(p[from += to > from ? 1 : -1], running);
  return running;
}

// The window of m pixels that starts at t.
float Tree(const Line& p, int t, int m) {
  const auto pair = [&](int i) { return Max(p[i + 1], p[i]); };
  const auto quad = [&](int i) { return Max(pair(i + 2), pair(i)); };
  const auto eight = [&](int i) { return Max(quad(i + 4), quad(i)); };
  const bool first = t % 2 == 1;
  // Windows u and u + 1 share m - 1 samples, and the four from s share m - 3, the core. For m = 7
  // and t = 4, u is 3 and s is 1: the core is p[4] to p[7], the pair adds p[8] and p[9], and outer
  // is p[10].
  const int u = first ? t : t - 1, s = (t - 1) / 4 * 4 + 1;  // where its two and its four windows start
  const float outer = first ? p[t] : p[t + m - 1];
  if (m == 2) return pair(t);
  if (m == 3) return Max(pair(u + 1), outer);
  if (m == 4) return first ? Max(Max(pair(t + 1), p[t]), p[t + 3]) : quad(t);
  if (m == 5) return Max(quad(u + 1), outer);
  if (m == 6) return first ? Max(Max(quad(t + 1), p[t]), p[t + 5]) : Max(pair(t + 4), quad(t));
  // AlongRow passes no even m above 6 with trees, so m is 7, 9, 11, 13 or 15 here. For 15 the
  // eight starts at a multiple of 8: at s + 7 when s is 1, at s + 3 when s is 5.
  const float core = m == 7       ? quad(s + 3)
                     : m == 9     ? Max(pair(s + 7), quad(s + 3))
                     : m == 11    ? eight(s + 3)
                     : m == 13    ? Max(pair(s + 11), eight(s + 3))
                     : s % 8 == 1 ? Max(eight(s + 7), quad(s + 3))
                                  : Max(quad(s + 11), eight(s + 3));
  return Max(u == s ? Max(core, pair(s + 1)) : Max(pair(s + m), core), outer);
}

// Starts come in blocks of m + 1, whose windows are cut at one place, before p[next]: one scan
// runs left from there, one runs right, and the left one is kept on a tie. With m = 3 and t = 3, i
// is 2 and next is 4, so p[3] meets the scan of p[4] and p[5].
float Blocks(const Line& p, int t, int m) {
  const int i = (t - 1) % (m + 1), next = t - i + m;
  if (i == 0) return Running(p, next - 1, t);
  return i == m ? Running(p, next, t + m - 1) : Max(Running(p, next, t + m - 1), Running(p, next - 1, t));
}

Line Pass(const Line& p, int m, int anchor, bool trees) {
  // Trees serve an odd start together with the even one after it, so lastInner is rounded down to
  // even: with width 20 and m = 7, start 13 would fit but is scanned from the right edge. The
  // anchor has to be below m, or the first scan would end before p[0].
  const int width = p.size(), lastInner = trees && m > 2 ? (width - m) / 2 * 2 : width - m;
  Line out(width);
  for (int x = 0, t = -anchor; x < width; ++x, ++t) {
    out[x] = t <= 0          ? Running(p, 0, std::min(t + m, width) - 1)
             : t > lastInner ? Running(p, width - 1, t)
             : trees         ? Tree(p, t, m)
                             : Blocks(p, t, m);
  }
  return out;
}

Line JoinedWithShifted(const Line& p, int shift) {
  Line out(p);
  for (int x = 0; x < std::ssize(p); ++x) out[x] = Max(p[x], p[std::clamp<int>(x + shift, 0, p.size() - 1)]);
  return out;
}

Line AlongRow(const Line& p, int n, int anchor, bool small) {
  if (n == 1) return p;
  const bool evenGap = n >= 8 && n <= 14 && n % 2 == 0;
  const bool trees = std::ssize(p) >= 2 * n && (small || (n <= 15 && !evenGap));
  int m = !trees ? std::min(n, 63) : evenGap ? n - 1 : std::min(n, 15);
  // The general joins below would compare these two windows the other way round. The -infinity
  // moves the results one place right, so the window ending at x, the second argument, is kept on
  // a tie. No window in out reaches the last sample, so p.back() is added separately.
  if (trees && evenGap && anchor == m) {
    Line out = Pass(Line(p.begin(), p.end() - 1), m, m - 1, true);
    out.insert(out.begin(), -kInfinity);
    out = JoinedWithShifted(out, 1);
    out.back() = Max(out.back(), p.back());
    return out;
  }
  Line out = Pass(p, m, std::min(anchor, m - 1), trees);
  // First the window grows left until m is anchor + 1, then right until it is n. A shift of at
  // most m leaves no gap. With n = 200, anchor 100 and no trees, m goes 63, 101, 200.
  for (int d; anchor >= m; m += d) out = JoinedWithShifted(out, -(d = std::min(anchor - m + 1, m)));
  for (int d; n > m; m += d) out = JoinedWithShifted(out, d = std::min(n - m, m));
  return out;
}

// p is a copy because the loop folds partial results into it. The first loop writes out[a], so a
// has to be below the height.
Line DownColumn(Line p, int n, int a) {
  if (n == 1) return p;
  const int height = p.size();
  Line out(height);
  int y = 0;
  for (; y <= a; ++y) out[y] = Running(p, 0, std::min(y + n - 1 - a, height - 1));
  if ((n == 3 || n == 5) && height >= 2 * n) {
    for (int m = n - 1; m + 2 < height; m += 2) {
      const float pair = Max(p[m + 1], p[m]), shared = n == 3 ? pair : Max(pair, Max(p[m - 1], p[m - 2]));
      out[y++] = Max(shared, p[m + 2 - n]);
      out[y++] = Max(shared, p[m + 2]);
    }
  } else {
    // Each round yields up to n + 1 windows. p[l + k] becomes the maximum up to p[l + n - 1], and
    // p[l + n] gathers the samples after it. The next round starts at l + n + 1, past everything
    // changed here.
    for (int l = 1; l + n <= height; l += n + 1) {
      for (int k = n - 2; k >= 1; --k) p[l + k] = Max(p[l + k + 1], p[l + k]);
      out[y++] = Max(p[l + 1], p[l]);
      if (l + n < height) out[y++] = Max(p[l + n], p[l + 1]);
      for (int j = 2; j < n && l + n + j <= height; ++j) {
        p[l + n] = Max(p[l + n + j - 1], p[l + n]);
        out[y++] = Max(p[l + j], p[l + n]);
      }
      if (l + 2 * n <= height) out[y++] = Max(p[l + 2 * n - 1], p[l + n]);
    }
  }
  // These rows read p with its folded values. Those reach no further than the last row, which the
  // windows include anyway, so they affect just the order of comparisons.
  if (y < height) out.back() = Running(p, height - 1, height - 1 - a);
  for (int z = height - 2; z >= y; --z) out[z] = Max(out[z + 1], p[z - a]);
  return out;
}

Plane WithRectangle(const Plane& src, const Mask& mask, int channels) {
  Plane p = src;
  const int width = p[0].size(), height = p.size();
  const int left = std::min(mask.anchor.x, width - 1), right = std::min(mask.size.width - mask.anchor.x, width);
  const int up = std::min(mask.anchor.y, height - 1), down = std::min(mask.size.height - mask.anchor.y, height);
  for (Line& row : p) row = AlongRow(row, left + right, left, channels == 1 && width * height <= 4096);
  for (int x = 0; x < width; ++x) {
    Line column;
    for (const Line& row : p) column.push_back(row[x]);
    column = DownColumn(column, up + down, up);
    for (int y = 0; y < height; ++y) p[y][x] = column[y];
  }
  return p;
}

Plane WithRowRuns(const Plane& p, const Mask& mask, int) {
  Plane out(p.size());
  for (int y = 0; y < std::ssize(p); ++y) {
    for (int j = 0; j < mask.size.height; ++j) {
      const auto cells = mask.cells.begin() + j * mask.size.width;
      const int length = mask.size.width - std::count(cells, cells + mask.size.width, 0);
      // This is the anchor within the run, provided the run is unbroken and covers the anchor
      // column: in ..###... with anchor 3, one set cell comes before it.
      const int anchor = mask.anchor.x - std::count(cells, cells + mask.anchor.x, 0);
      const Line row = AlongRow(p[std::clamp<int>(y + j - mask.anchor.y, 0, p.size() - 1)], length, anchor, false);
      if (j == 0) out[y] = row;
      std::ranges::transform(row, out[y], out[y].begin(), Max);
    }
  }
  return out;
}

Plane WithGenericMask(const Plane& p, const Mask& mask, int) {
  const int width = p[0].size(), height = p.size(), w = mask.size.width, h = mask.size.height;
  Plane out(height, Line(width, -kInfinity));
  for (int y = 0, top = -mask.anchor.y; y < height; ++y, ++top) {
    for (int x = 0, left = -mask.anchor.x; x < width; ++x, ++left) {
      const bool backwards = width >= w && top >= 0 && top + h <= height && left + w > width;
      for (int cell = 0; cell < w * h; ++cell) {
        const int j = cell / w, i = backwards ? w - 1 - cell % w : cell % w;
        const float v = p[std::clamp(top + j, 0, height - 1)][std::clamp(left + i, 0, width - 1)];
        // The newest value is kept on a tie, so a NaN survives if the last set cell holds it and
        // is replaced otherwise.
        if (mask.isSet(i, j)) out[y][x] = Max(out[y][x], v);
      }
    }
  }
  return out;
}

void ExpectDilation(const Mask& mask, const std::vector<Plane>& src, const std::vector<Plane>& expected) {
  const ImageSize size{static_cast<int32_t>(src[0][0].size()), static_cast<int32_t>(src[0].size())};
  for (const Extreme extreme : {Extreme::Max, Extreme::Min}) {
    const auto image = [&](const std::vector<Plane>& planes) {
      const TestImage<float> made(size, planes.size());
      made.fill([&](int x, int y, int s) { return extreme == Extreme::Max ? planes[s][y][x] : -planes[s][y][x]; });
      return made;
    };
    ExpectMorphology(extreme, mask, image(src), image(expected));
  }
}

// Images of NaNs that can be told apart, zeros and a few numbers, in several mixtures.
void ExpectOrder(const Mask& mask, ImageSize size, Plane (*reference)(const Plane&, const Mask&, int)) {
  // The generator runs on from call to call, so the images of one test depend on those made before
  // it.
  static std::mt19937 random;
  for (const int channels : {1, 4}) {
    if (testing::Test::HasFailure()) return;
    std::vector<Plane> src(channels, Plane(size.height, Line(size.width))), expected;
    for (Plane& plane : src) {
      const unsigned nans = random() % 3 * 8, numbers = random() % 2 * 32;
      for (Line& row : plane) {
        for (float& v : row) {
          const unsigned kind = random() % 64;
          v = kind < nans             ? std::bit_cast<float, uint32_t>(0x7FC00000 | random())
              : kind < nans + numbers ? random() % 100 - 20.0f
                                      : (kind % 2 ? 0.0f : -0.0f);
        }
      }
      expected.push_back(reference(plane, mask, channels));
    }
    ExpectDilation(mask, src, expected);
  }
}

TEST(MorphologyOrder, AlongRows) {
  for (const int n : {2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 40, 63, 64, 65, 200}) {
    for (const int anchor : {0, n / 2, n - 2, n - 1}) {
      // With three rows a single channel stays below 4096 pixels and takes the trees from width 2
      // * n on, while four channels do without them for n = 8, for example.
      for (const int width : {n / 2, n + 1, 2 * n - 1, 2 * n, 2 * n + 1, 2 * n + 11, 3 * n + 22}) {
        ExpectOrder({{n, 1}, {anchor, 0}}, {width, 3}, WithRectangle);
      }
    }
  }
}

TEST(MorphologyOrder, SmallImagesEndAt16384Bytes) {
  for (const int n : {8, 14, 20}) {
    // 64 columns give 4096 pixels, the largest size that counts as small; 65 give 4160.
    for (const int width : {64, 65}) {
      for (const int anchor : {1, n - 1}) ExpectOrder({{n, 3}, {anchor, 1}}, {width, 64}, WithRectangle);
    }
  }
}

// An anchor left of the rectangle leaves 64 columns to compute, and the last one to repeat.
TEST(MorphologyOrder, OnlyComputedPixelsCountAsSize) {
  ExpectOrder({".########/", {0, 0}}, {65, 64}, [](const Plane& src, const Mask&, int channels) {
    Plane p;
    for (const Line& row : src) p.emplace_back(row.begin() + 1, row.end());
    p = WithRectangle(p, {{8, 1}, {0, 0}}, channels);
    for (Line& row : p) row.push_back(row.back());
    return p;
  });
}

TEST(MorphologyOrder, OneNaNOrNegativeZeroAnywhereInARow) {
  constexpr int kWidth = 39;
  const Mask mask({5, 1}, {2, 0});
  for (const float odd : {kQuietNaN, -0.0f, 0.0f}) {
    // Erosion sees all signs changed, so the last case is its single -0.
    Plane plane(kWidth, Line(kWidth, odd == 0 ? -odd : 1));
    for (int i = 0; i < kWidth; ++i) plane[i][i] = odd;
    ExpectDilation(mask, {plane}, {WithRectangle(plane, mask, 1)});
  }
}

TEST(MorphologyOrder, DownColumns) {
  for (int n = 2; n <= 7; ++n) {
    for (int anchor = 0; anchor < n; ++anchor) {
      // Up to 3 * n + 4 rows let a third round of DownColumn begin, which needs 3 * n + 3.
      for (int height = 1; height <= 3 * n + 4; ++height)
        ExpectOrder({{1, n}, {0, anchor}}, {37, height}, WithRectangle);
    }
  }
}

TEST(MorphologyOrder, OtherMasks) {
  for (const ImageSize size : {ImageSize{3, 9}, {4, 3}, {9, 2}, {15, 7}, {16, 7}, {43, 9}}) {
    for (int y = 0; y < 3; ++y) {
      ExpectOrder({"..###.../########/...#..../", {3, y}}, size, WithRowRuns);
      for (int x = 0; x < 4; ++x) ExpectOrder({"#.##/.#../##.#/", {x, y}}, size, WithGenericMask);
    }
  }
}

TEST(MorphologyOrder, Examples) {
  constexpr float kN = kNaN;
  const auto column = [](const Line& line) {
    Plane plane;
    for (const float v : line) plane.push_back({v});
    return std::vector(1, plane);
  };
  ExpectDilation({{1, 3}, {0, 1}}, column({0, 1, 2, kN, 4, 5, 6, 7}), column({1, 2, 2, 4, kN, 6, 7, 7}));
  ExpectDilation({{1, 4}, {0, 1}}, column({0, 1, 2, 3, 4, kN, 6, 7, 8, 9, 10, 11}),
                 column({2, 3, 4, 4, kN, kN, kN, 9, 10, 11, 11, 11}));
  const auto row = [](const Line& line) { return std::vector(1, Plane(1, line)); };
  // Start 2 compares the shared pair first and then p[4], so the NaN comes out. Start 3 has the
  // NaN inside its pair and p[3] last, so 3 does.
  ExpectDilation({{3, 1}, {0, 0}}, row({0, 1, 2, 3, kN, 5, 6, 7}), row({2, 3, kN, 3, 6, 7, 7, 7}));
  ExpectDilation({{3, 1}, {1, 0}}, row({kN, -1, -2}), row({kN, kN, -1}));
  ExpectDilation({{3, 1}, {1, 0}}, row({-0.0f, 0, -0.0f}), row({-0.0f, -0.0f, -0.0f}));
}

}  // namespace
}  // namespace vorlinde::test
