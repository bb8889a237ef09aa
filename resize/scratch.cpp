/*
 * Serves working memory from a lent buffer by moving a pointer forward, or from the heap as blocks
 * chained through their first bytes, which the destructor follows to free them.
 */
#include "resize/scratch.h"

#include "core/memory.h"

namespace vorlinde {

Scratch::~Scratch() {
  while (void* block = lastBlock_) {
    // The link lies inside the block, so it is read before the block is freed.
    lastBlock_ = *static_cast<void**>(block);
    AlignedFree(block);
  }
}

void* Scratch::TakeBytes(int64_t bytes, int alignment) {
  void* room = next_ != nullptr ? TakeFromBuffer(bytes, alignment) : TakeFromHeap(bytes);
  if (room == nullptr) ranOut_ = true;
  return room;
}

void* Scratch::TakeFromBuffer(int64_t bytes, int alignment) {
  // Bytes up to the next multiple: 8 for an address ending in 0x18 and alignment 16.
  const int64_t gap = -reinterpret_cast<uintptr_t>(next_) % alignment;
  if (gap + bytes > bytesLeft_) return nullptr;
  char* room = next_ + gap;
  next_ = room + bytes;
  bytesLeft_ -= gap + bytes;
  return room;
}

void* Scratch::TakeFromHeap(int64_t bytes) {
  constexpr int kLinkBytes = 32;  // what follows the link is aligned like the block
  char* block = MakeBuffer<char>(kLinkBytes + bytes).release();
  if (block == nullptr) return nullptr;
  *reinterpret_cast<void**>(block) = lastBlock_;
  lastBlock_ = block;
  return block + kLinkBytes;
}

}  // namespace vorlinde
