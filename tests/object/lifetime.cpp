// What the library holds and gives back: its place in the process, and the pixels of a view.
#include <dlfcn.h>
#include <gtest/gtest.h>

#include "object/image_view.h"
#include "tests/support/heap.h"

namespace vorlinde::test {
namespace {

// Two turns are needed because only the second proves that the library loads and works again after
// it was unloaded.
TEST(Library, CanBeUnloadedAndLoadedAgain) {
  for (int turn = 0; turn < 2; ++turn) {
    void* library = dlopen(VORLINDE_LIBRARY, RTLD_NOW);
    ASSERT_NE(library, nullptr) << dlerror();
    const auto create = reinterpret_cast<decltype(&CreateVorlinder)>(dlsym(library, "CreateVorlinder"));
    EXPECT_EQ(create()->Release(), 0u);
    EXPECT_EQ(dlclose(library), 0);
    // RTLD_NOLOAD loads nothing and gives null only for a library that is no longer in the
    // process, so a closed handle that left the library resident fails here.
    EXPECT_EQ(dlopen(VORLINDE_LIBRARY, RTLD_NOW | RTLD_NOLOAD), nullptr);
  }
}

TEST(ImageView, StartsAtTheLowestRow) {
  const struct {
    int32_t step, bytesPerPixel;
    Flag orientation;
    int32_t offset, stepPixels;
    // With 3 rows and a step of -400 the lowest row is 2 * -400 = -800 bytes away, and 400 / 4
    // makes 100 pixels. A step of 30 gives 7 whole pixels of 4 bytes, and a pixel size of 0 gives
    // 0.
    Flag viewOrientation;
  } cases[] = {{-400, 4, 0, -800, 100, 1}, {-400, 16, 5, -800, 25, 0}, {30, 4, 5, 0, 7, 5}, {30, 0, 0, 0, 0, 0}};
  uint8_t pixels[1200];
  for (const auto& c : cases) {
    const ImageView view =
        ImageDescriptor{pixels + 800, 2, 3, c.step, c.bytesPerPixel, {}, PixelFormat::BgraU8, c.orientation, 0};
    EXPECT_EQ(view.data, pixels + 800 + c.offset);
    EXPECT_EQ(view.step, std::abs(c.step));
    EXPECT_EQ(view.stepPixels, c.stepPixels);
    EXPECT_EQ(view.orientation, c.viewOrientation);
  }
}

TEST(ImageView, ReleasesOnlyWhatItOwns) {
  const RefusingHeap heap(/*refused=*/100);
  MemoryAllocator own;
  for (MemoryAllocator* allocator : {&own, static_cast<MemoryAllocator*>(nullptr)}) {
    ImageDescriptor image{nullptr, 5, 3, 0, 4, {}, PixelFormat::ArgbU8, 1, 1};
    image.data = static_cast<uint8_t*>(AllocImage_4BytePixels(5, 3, &image.step));
    // Both views point at one block and differ only in ownership, so the borrower goes first,
    // while the block must survive.
    ImageView borrower = image, owner = image;
    owner.ownsBuffer = true;
    owner.allocator = allocator;
    ResetImageView(borrower);
    EXPECT_EQ(heap.heldBlocks(), 1);
    ResetImageView(owner);
    EXPECT_EQ(heap.heldBlocks(), 0);
    EXPECT_TRUE(owner.data == nullptr && owner.size().IsEmpty() && !owner.ownsBuffer && owner.allocator == nullptr);
    ReleaseImageBuffer(allocator, nullptr);
  }
}

}  // namespace
}  // namespace vorlinde::test
