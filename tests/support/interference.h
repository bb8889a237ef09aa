// What a host may do around a call: write samples that it owns from another thread, or trap on invalid arithmetic.
#pragma once

#include <functional>
#include <vector>

#include "tests/support/image.h"

namespace vorlinde::test {

// Runs `call` one CPU instruction at a time, and `between` after each, from a signal handler.
void Interleave(const std::function<void()>& call, const std::function<void()>& between);

// Plays the worst other thread, at every level: after each instruction of `call` it gives one sample of every pixel a
// new value. A call that stores that sample, even with what it has just read there, loses one of them. Instructions
// take microseconds here, so keep the image small.
template <class T>
void ExpectSampleUntouched(const TestImage<T>& image, int sample, const std::function<void()>& call) {
  std::vector<T*> owned;
  for (int y = 0; y < image.size().height; ++y) {
    for (int x = 0; x < image.size().width; ++x) {
      if (image.has(x, y, sample)) owned.push_back(image.row(y) + x * image.samples() + sample);
    }
  }
  ForEachLevel([&] {
    int turns = 0, lost = 0;
    for (T* address : owned) Store(address, T{0});
    Interleave(call, [&] {
      const auto last = static_cast<T>(turns % 127), next = static_cast<T>(++turns % 127);
      for (T* address : owned) {
        lost += Load(address) != last;
        Store(address, next);
      }
    });
    ASSERT_GT(turns, image.size().width) << "the call was not interrupted";
    EXPECT_EQ(lost, 0) << "writes to sample " << sample << " were lost";
  });
}

// Makes every aligned float in these bytes a signalling NaN, so that any calculation with it traps.
void FillWithSignallingNaNs(void* memory, size_t bytes);

// Runs `call` so that an invalid operation or a division by zero ends the test with SIGFPE. The blocks that the
// primitives allocate meanwhile are full of signalling NaNs.
void WithTraps(const std::function<void()>& call);

}  // namespace vorlinde::test
