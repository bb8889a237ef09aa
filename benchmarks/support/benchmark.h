// Benchmarks that compare an operation with memcpy of an image, measured in the same run: machines differ and are
// noisy, ratios hold.
#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde::bench {

inline constexpr ImageSize kFullHd{1920, 1080};

// An image without gaps, filled with a pattern that is never constant. Float samples lie between 0 and 1. A border of
// `border` pixels lies around it.
template <class T>
class BenchImage {
 public:
  BenchImage(ImageSize size, int samples, int border = 0) : size_(size), samples_(samples), border_(border) {
    buffer_.resize(RowLength() * (size.height + 2 * border));
    uint32_t state = 1;
    for (T& sample : buffer_) {
      state = state * 1664525 + 1013904223;
      sample = std::is_floating_point_v<T> ? static_cast<T>(state >> 8) / (1 << 24) : static_cast<T>(state >> 24);
    }
  }
  T* data() { return buffer_.data() + border_ * (RowLength() + samples_); }
  int32_t step() const { return static_cast<int32_t>(RowLength() * sizeof(T)); }
  ImageSize size() const { return size_; }

 private:
  int64_t RowLength() const { return int64_t{size_.width + 2 * border_} * samples_; }

  ImageSize size_;
  int samples_;
  int border_;
  std::vector<T> buffer_;
};

// Makes the images when the benchmark is due and returns what is to be timed.
using Prepare = std::function<std::function<void()>()>;

// Registers a benchmark; the ratio is the operation's time over that of a memcpy of `referenceBytes`.
struct Benchmark {
  Benchmark(std::string name, int64_t referenceBytes, Prepare prepare);
};

// run(source, destination) on full HD images, compared with a copy of the source, which may have a border.
template <class Src, class Dst = Src, class Run>
Benchmark OnImages(std::string name, int samples, Run run, int border = 0) {
  return Benchmark(std::move(name), int64_t{kFullHd.width} * kFullHd.height * samples * sizeof(Src), [=] {
    auto src = std::make_shared<BenchImage<Src>>(kFullHd, samples, border);
    auto dst = std::make_shared<BenchImage<Dst>>(kFullHd, samples);
    return [=] { run(*src, *dst); };
  });
}

}  // namespace vorlinde::bench
