// A heap that runs out when a test wants it to.
#pragma once

#include <functional>

#include "core/memory.h"
#include "core/status.h"

namespace vorlinde::test {

// While it lives, the library's allocation number `refused` fails, counted from 0; kAll fails every one.
class RefusingHeap {
 public:
  static constexpr int kAll = -1;

  explicit RefusingHeap(int refused = kAll);
  ~RefusingHeap();
  RefusingHeap(const RefusingHeap&) = delete;
  RefusingHeap& operator=(const RefusingHeap&) = delete;

  int requests() const { return requests_; }
  int heldBlocks() const { return heldBlocks_; }

 private:
  static inline RefusingHeap* active_;
  AllocHookTable previous_;
  int refused_, requests_ = 0, heldBlocks_ = 0;
};

// Refuses the first allocation of `call`, then the second, and so on. Each time it must answer NoMemory and hold no
// block, and `expectNothingWritten` runs. At last it gets all that it asks for, and must succeed.
void ExpectEveryAllocationChecked(const std::function<Status()>& call,
                                  const std::function<void()>& expectNothingWritten);

}  // namespace vorlinde::test
