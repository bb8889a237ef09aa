// All memory that the library takes for itself: 32-byte aligned blocks of the standard heap.
#pragma once

#include <cstddef>
#include <cstdint>
#include <memory>

namespace vorlinde {

// The heap behind the allocator. A program that has a heap of its own may put its functions here before the first call.
struct AllocHookTable {
  void* (*allocate)(size_t size);
  void* (*allocateZeroed)(size_t count, size_t size);
  void* (*reallocate)(void* block, size_t size);
  void (*release)(void* block);
};
extern AllocHookTable AllocHooks;

// Null if the size is not positive, does not fit, or the heap refuses. The memory is not initialised.
void* AlignedAlloc(int32_t bytes);
void AlignedFree(void* block);
void* AllocInts(int32_t count);    // 32-bit elements
void* AllocShorts(int32_t count);  // 16-bit elements
inline void* AllocBuffer(int32_t bytes) { return AlignedAlloc(bytes); }
inline void FreeBuffer(void* block) { AlignedFree(block); }

struct AlignedDeleter {
  void operator()(void* block) const { AlignedFree(block); }
};
// A block that frees itself.
template <class T>
using AlignedBuffer = std::unique_ptr<T[], AlignedDeleter>;

// Room for `count` elements, or null.
template <class T>
AlignedBuffer<T> MakeBuffer(int64_t count) {
  constexpr int64_t kMost = INT32_MAX / sizeof(T);
  return AlignedBuffer<T>(count > 0 && count <= kMost ? static_cast<T*>(AlignedAlloc(count * sizeof(T))) : nullptr);
}

// The first address from `address` on that is a multiple of kAlignment, a power of two.
template <int kAlignment>
inline uint8_t* AlignedUp(uint8_t* address) {
  return address + (-reinterpret_cast<uintptr_t>(address) & (kAlignment - 1));
}

// An image whose rows all start 32-byte aligned; the distance between them goes to `step`. Null if there is no memory
// for it; `step` is 0 if the size is empty. FreeImage releases it.
template <int kPixelBytes>
void* AllocImage(int32_t width, int32_t height, int32_t* step);

inline constexpr auto AllocImage_16BytePixels = AllocImage<16>;
inline constexpr auto AllocImage_16BytePixelsAlt = AllocImage<16>;
inline constexpr auto AllocImage_4BytePixels = AllocImage<4>;
inline constexpr auto AllocImage_4BytePixelsAlt = AllocImage<4>;
inline constexpr auto AllocImage_3BytePixels = AllocImage<3>;
inline constexpr auto AllocImage_2BytePixels = AllocImage<2>;
inline constexpr auto AllocImage_1BytePixels = AllocImage<1>;
inline void FreeImage(void* image) { AlignedFree(image); }

}  // namespace vorlinde
