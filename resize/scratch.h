// The working memory of a resize: tables and rows that are taken one by one and given back together.
#pragma once

#include <cstdint>

namespace vorlinde {

class Scratch {
 public:
  // Takes from the heap, and frees everything when it ends.
  Scratch() = default;
  // Takes from a buffer at any address, and never from the heap.
  Scratch(void* buffer, int64_t bytes) : next_(static_cast<char*>(buffer)), bytesLeft_(bytes) {}
  ~Scratch();
  Scratch(const Scratch&) = delete;
  Scratch& operator=(const Scratch&) = delete;

  // Room for `count` elements, not initialised, at a multiple of `alignment` (16 or 32). Null if there is none.
  template <class T>
  T* Take(int64_t count, int alignment = 16) {
    return static_cast<T*>(TakeBytes(count * int64_t{sizeof(T)}, alignment));
  }

  // True once a Take has returned null, so one question serves them all.
  bool RanOut() const { return ranOut_; }

  // What is not taken yet, on loan: it is free again when the returned Scratch ends.
  Scratch Rest() const { return {next_, bytesLeft_}; }

 private:
  void* TakeBytes(int64_t bytes, int alignment);
  void* TakeFromBuffer(int64_t bytes, int alignment);
  void* TakeFromHeap(int64_t bytes);

  char* next_ = nullptr;  // null for the heap
  int64_t bytesLeft_ = 0;
  void* lastBlock_ = nullptr;  // of the heap; each starts with the address of the one before it
  bool ranOut_ = false;
};

}  // namespace vorlinde
