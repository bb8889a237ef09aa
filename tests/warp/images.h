// Test images in any format of the warps.
#pragma once

#include <vector>

#include "tests/support/image.h"
#include "warp/types.h"

namespace vorlinde::test {

// Supplies random images to the warp tests in each pairing of sample type and layout, in the form
// the warps take. ForEachFormat hands a test the sample type and layout from which it builds its
// WarpImages. An interleaved image keeps one TestImage and a planar one keeps a TestImage for each
// channel; the accessors hide that difference.
inline constexpr InterpolationKind kKinds[] = {InterpolationKind::Nearest, InterpolationKind::Linear,
                                               InterpolationKind::CubicLagrange};

// The memory of a C4x image ends before its last fourth sample.
template <class T>
class WarpImage {
 public:
  // C4x stores four samples to a pixel but counts three channels, so fill leaves its fourth
  // samples as they are. Plane p is drawn from seed + p, which makes swapped planes visible.
  WarpImage(ImageSize size, WarpLayout layout, unsigned seed, Layout memory = {}) : layout_(layout) {
    memory.missingSamples = layout == WarpLayout::C4x;
    const int samples = planar() || layout == WarpLayout::C1 ? 1 : layout == WarpLayout::C3 ? 3 : 4;
    for (int p = 0; p < (planar() ? channels() : 1); ++p) {
      FillRandom(planes_.emplace_back(size, samples, memory), seed + p);
    }
  }

  bool planar() const { return layout_ == WarpLayout::P3 || layout_ == WarpLayout::P4; }
  int channels() const {
    return layout_ == WarpLayout::C1 ? 1 : layout_ == WarpLayout::C4 || layout_ == WarpLayout::P4 ? 4 : 3;
  }
  WarpPixelFormat format() const {
    using enum WarpSampleType;
    return WarpFormat(sizeof(T) == 1 ? U8 : sizeof(T) == 2 ? U16 : F32, layout_);
  }
  // For planar layouts the result points into this object, which must outlive its use. The array
  // is filled anew on each call, because a copied image brings along the pointers of its original.
  void* data() const {
    for (size_t p = 0; p < planes_.size(); ++p) pointers_[p] = planes_[p].data();
    return planar() ? static_cast<void*>(&pointers_) : pointers_[0];
  }
  ImageSize size() const { return planes_[0].size(); }
  ImageRect rect() const { return {0, 0, size().width, size().height}; }
  int32_t step() const { return planes_[0].step(); }
  T get(int x, int y, int c = 0) const { return planar() ? planes_[c].get(x, y) : planes_[0].get(x, y, c); }
  void set(int x, int y, int c, T value) const { planes_[planar() ? c : 0].set(x, y, planar() ? 0 : c, value); }

  // Sets each channel of each pixel to value(x, y, channel).
  template <class Value>
  void fill(Value value) const {
    for (int y = 0; y < size().height; ++y) {
      for (int x = 0; x < size().width; ++x) {
        for (int c = 0; c < channels(); ++c) set(x, y, c, value(x, y, c));
      }
    }
  }

  void expectSameAs(const WarpImage& expected, double tolerance = 0) const {
    for (size_t p = 0; p < planes_.size(); ++p) ExpectSameImage(expected.planes_[p], planes_[p], tolerance);
  }

 private:
  WarpLayout layout_;
  std::vector<TestImage<T>> planes_;
  mutable PlanePointers<T> pointers_{};
};

// test(T{}, layout) for all 18 formats.
template <class Test>
void ForEachFormat(Test test) {
  using enum WarpLayout;
  for (const WarpLayout layout : {C1, C3, C4x, P3, C4, P4}) {
    SCOPED_TRACE(testing::Message() << "layout " << static_cast<int>(layout));
    test(uint8_t{}, layout);
    test(uint16_t{}, layout);
    test(float{}, layout);
    // Checked once per layout, so a failure for one sample type still lets the others of that
    // layout run.
    if (testing::Test::HasFailure()) return;
  }
}

}  // namespace vorlinde::test
