// Images for tests: their memory ends (or starts) at an unreadable page, so a single byte too many is a crash, and the
// padding between their rows holds canaries.
#pragma once

#include <gtest/gtest.h>

#include <cstring>
#include <functional>
#include <iosfwd>
#include <memory>
#include <random>
#include <type_traits>
#include <vector>

#include "core/image.h"

namespace vorlinde::test {

struct Layout {
  int padding = 0;           // bytes between two rows
  bool upwards = false;      // a negative step: the first row has the highest address
  bool guardBefore = false;  // the unreadable page lies before the first byte instead of behind the last
  int missingSamples = 0;    // samples that the memory lacks at the end of the last pixel: 1 for images of type C4x
};
std::ostream& operator<<(std::ostream& out, const Layout& layout);

// Pixels around an image that belong to its memory: what a filter's window may read.
struct Border {
  int left = 0, top = 0, right = 0, bottom = 0;
};

// Bytes between two unreadable pages.
class GuardedMemory {
 public:
  GuardedMemory(size_t bytes, bool guardBefore);
  ~GuardedMemory();
  GuardedMemory(const GuardedMemory&) = delete;
  GuardedMemory& operator=(const GuardedMemory&) = delete;
  char* data() const { return data_; }

 private:
  char* pages_;
  size_t pageBytes_;
  char* data_;
};

// Coordinates count from the first pixel inside the border; those of the border are negative, or beyond the size.
template <class T>
class TestImage {
 public:
  TestImage(ImageSize size, int samples, Layout layout = {}, Border border = {})
      : size_(size),
        samples_(samples),
        layout_(layout),
        border_(border),
        rows_(border.top + size.height + border.bottom),
        rowBytes_((int64_t{border.left} + size.width + border.right) * samples * sizeof(T)),
        distance_(rowBytes_ + layout.padding),
        bytes_(distance_ * (rows_ - 1) + rowBytes_ - layout.missingSamples * sizeof(T)),
        memory_(std::make_unique<GuardedMemory>(bytes_, layout.guardBefore)) {
    std::memset(memory_->data(), kCanary, bytes_);
  }
  TestImage(const TestImage& other) : TestImage(other.size_, other.samples_, other.layout_, other.border_) {
    std::memcpy(memory_->data(), other.memory_->data(), bytes_);
  }

  T* data() const { return row(0); }
  int32_t step() const { return static_cast<int32_t>(layout_.upwards ? -distance_ : distance_); }
  ImageSize size() const { return size_; }
  int samples() const { return samples_; }
  Layout layout() const { return layout_; }
  T* row(int y) const {
    const int fromTop = layout_.upwards ? rows_ - 1 - (border_.top + y) : border_.top + y;
    return reinterpret_cast<T*>(memory_->data() + fromTop * distance_) + border_.left * samples_;
  }
  T get(int x, int y, int sample = 0) const { return Load(row(y) + x * samples_ + sample); }
  void set(int x, int y, int sample, T value) const { Store(row(y) + x * samples_ + sample, value); }
  bool has(int x, int y, int sample) const {
    const char* address = reinterpret_cast<const char*>(row(y) + x * samples_ + sample);
    return address < memory_->data() + bytes_;
  }

  // Sets every sample, those of the border too, to value(x, y, sample).
  template <class Value>
  void fill(Value value) const {
    for (int y = -border_.top; y < size_.height + border_.bottom; ++y) {
      for (int x = -border_.left; x < size_.width + border_.right; ++x) {
        for (int s = 0; s < samples_; ++s) {
          if (has(x, y, s)) set(x, y, s, value(x, y, s));
        }
      }
    }
  }

  void expectPaddingUntouched() const {
    for (int y = 0; y + 1 < rows_; ++y) {
      for (int64_t i = rowBytes_; i < distance_; ++i) {
        ASSERT_EQ(memory_->data()[y * distance_ + i], kCanary) << "padding byte " << i - rowBytes_ << " of row " << y;
      }
    }
  }

 private:
  static constexpr char kCanary = 0x5A;

  ImageSize size_;
  int samples_;
  Layout layout_;
  Border border_;
  int rows_;  // with the border
  int64_t rowBytes_;
  int64_t distance_;  // between the starts of neighbouring rows
  int64_t bytes_;
  std::unique_ptr<GuardedMemory> memory_;
};

// Random samples: all values of an integer type, or 0 to 1 of a float.
template <class T>
void FillRandom(const TestImage<T>& image, unsigned seed = 1) {
  std::mt19937 random(seed);
  image.fill([&](int, int, int) {
    if constexpr (std::is_floating_point_v<T>) {
      return std::uniform_real_distribution<T>(0, 1)(random);
    } else {
      return static_cast<T>(random());
    }
  });
}

// Compares all samples bit by bit, or within `tolerance`, names the first that differs, and checks the row padding.
template <class T>
void ExpectSameImage(const TestImage<T>& expected, const TestImage<T>& actual, double tolerance = 0) {
  for (int y = 0; y < expected.size().height; ++y) {
    for (int x = 0; x < expected.size().width; ++x) {
      for (int s = 0; s < expected.samples(); ++s) {
        if (!expected.has(x, y, s) || !actual.has(x, y, s)) continue;
        const T a = expected.get(x, y, s), b = actual.get(x, y, s);
        const bool same = std::memcmp(&a, &b, sizeof(T)) == 0 ||
                          (tolerance > 0 && std::abs(static_cast<double>(a) - static_cast<double>(b)) <= tolerance);
        ASSERT_TRUE(same) << "pixel (" << x << ", " << y << ") sample " << s << ": expected " << +a << ", got " << +b;
      }
    }
  }
  actual.expectPaddingUntouched();
}

struct ImageCase {
  ImageSize size;
  Layout layout;
  Layout dstLayout;  // for a second image; upwards only where the first one is
};
// Widths 1 to 40 and a few longer ones, heights 1 to 5, all layouts. Each case is traced in failures.
void ForEachImageCase(const std::function<void(const ImageCase&)>& test);

// Runs the test at every CPU level that this machine has.
void ForEachLevel(const std::function<void()>& test);

}  // namespace vorlinde::test
