/*
 * Puts counting hooks in place of the library's allocator, so that a test can make any one
 * allocation fail and see whether blocks are left over.
 */
#include "tests/support/heap.h"

#include <gtest/gtest.h>

namespace vorlinde::test {

RefusingHeap::RefusingHeap(int refused) : previous_(AllocHooks), refused_(refused) {
  // Lambdas without captures cannot hold `this`, so the hooks reach the object through the static
  // pointer, one heap at a time.
  active_ = this;
  AllocHooks.allocate = [](size_t size) -> void* {
    // Refused requests count too.
    if (active_->requests_++ == active_->refused_ || active_->refused_ == kAll) return nullptr;
    ++active_->heldBlocks_;
    return active_->previous_.allocate(size);
  };
  AllocHooks.release = [](void* block) {
    --active_->heldBlocks_;
    active_->previous_.release(block);
  };
}

RefusingHeap::~RefusingHeap() { AllocHooks = previous_; }

void ExpectEveryAllocationChecked(const std::function<Status()>& call,
                                  const std::function<void()>& expectNothingWritten) {
  for (int refused = 0;; ++refused) {
    SCOPED_TRACE(testing::Message() << "allocation " << refused << " is refused");
    const RefusingHeap heap(refused);
    const Status status = call();
    ASSERT_EQ(heap.heldBlocks(), 0);
    // The refused number was never reached. A call with two allocations fails in rounds 0 and 1
    // and ends here in round 2.
    if (heap.requests() <= refused) {
      EXPECT_GT(refused, 0) << "nothing was allocated";
      EXPECT_EQ(status, Status::Ok);
      return;
    }
    ASSERT_EQ(status, Status::NoMemory);
    expectNothingWritten();
  }
}

}  // namespace vorlinde::test
