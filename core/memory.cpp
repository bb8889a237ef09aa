/*
 * Hands out 32-byte aligned blocks cut from larger ones that the hooks in AllocHooks supply. The
 * other allocation functions reach AlignedAlloc through MakeBuffer and give up ownership with
 * release(), so the caller must free the result. AlignedFree uses the release hook set at that
 * moment, so the hooks must still match when a block is freed.
 */
#include "core/memory.h"

#include <cstdlib>
#include <cstring>

namespace vorlinde {
namespace {

constexpr int64_t kAlignment = 32;

constexpr int64_t RoundUp(int64_t value) { return (value + kAlignment - 1) & -kAlignment; }

}  // namespace

AllocHookTable AllocHooks = {std::malloc, std::calloc, std::realloc, std::free};

// The heap's own block starts up to 39 bytes before the aligned one, and its address stands in the 8 bytes before it.
void* AlignedAlloc(int32_t bytes) {
  if (bytes <= 0) return nullptr;
  void* block = AllocHooks.allocate(static_cast<size_t>(bytes) + kAlignment + sizeof(void*));
  if (block == nullptr) return nullptr;
  // A heap block at 0x1010 gives 0x1020, with the heap's address stored at 0x1018. Adding the
  // pointer's size before rounding guarantees the room for it.
  auto* aligned = reinterpret_cast<char*>(RoundUp(reinterpret_cast<int64_t>(block) + sizeof(void*)));
  std::memcpy(aligned - sizeof block, &block, sizeof block);
  return aligned;
}

void AlignedFree(void* block) {
  if (block == nullptr) return;
  void* heapBlock;
  std::memcpy(&heapBlock, static_cast<char*>(block) - sizeof heapBlock, sizeof heapBlock);
  AllocHooks.release(heapBlock);
}

void* AllocInts(int32_t count) { return MakeBuffer<int32_t>(count).release(); }
void* AllocShorts(int32_t count) { return MakeBuffer<int16_t>(count).release(); }

template <int kPixelBytes>
void* AllocImage(int32_t width, int32_t height, int32_t* step) {
  if (step == nullptr) return nullptr;
  *step = 0;
  if (width <= 0 || height <= 0) return nullptr;
  // Five pixels of 3 bytes take 15 bytes, so the step becomes 32.
  const int64_t rowBytes = RoundUp(int64_t{width} * kPixelBytes);
  if (rowBytes > INT32_MAX) return nullptr;
  *step = static_cast<int32_t>(rowBytes);
  return MakeBuffer<char>(rowBytes * height).release();
}

template void* AllocImage<16>(int32_t, int32_t, int32_t*);
template void* AllocImage<4>(int32_t, int32_t, int32_t*);
template void* AllocImage<3>(int32_t, int32_t, int32_t*);
template void* AllocImage<2>(int32_t, int32_t, int32_t*);
template void* AllocImage<1>(int32_t, int32_t, int32_t*);

}  // namespace vorlinde
