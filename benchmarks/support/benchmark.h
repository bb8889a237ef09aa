// Benchmarks that compare an operation with memcpy of an image, measured in the same run: machines differ and are
// noisy, ratios hold.
#pragma once

#include <cstdint>
#include <functional>
#include <string>
#include <vector>

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde::bench {

inline constexpr ImageSize kFullHd{1920, 1080};

// An image without gaps, filled with a pattern that is never constant. Float samples lie between 0 and 1.
template <class T>
class BenchImage {
 public:
  BenchImage(ImageSize size, int samples) : size_(size), samples_(samples) {
    buffer_.resize(int64_t{size.width} * size.height * samples);
    uint32_t state = 1;
    for (T& sample : buffer_) {
      state = state * 1664525 + 1013904223;
      sample = std::is_floating_point_v<T> ? static_cast<T>(state >> 8) / (1 << 24) : static_cast<T>(state >> 24);
    }
  }
  T* data() { return buffer_.data(); }
  int32_t step() const { return static_cast<int32_t>(size_.width * samples_ * sizeof(T)); }
  ImageSize size() const { return size_; }

 private:
  ImageSize size_;
  int samples_;
  std::vector<T> buffer_;
};

// Makes the images when the benchmark is due and returns what is to be timed.
using Prepare = std::function<std::function<void()>()>;

// Registers a benchmark; the ratio is the operation's time over that of a memcpy of `referenceBytes`.
struct Benchmark {
  Benchmark(std::string name, int64_t referenceBytes, Prepare prepare);
};

}  // namespace vorlinde::bench
