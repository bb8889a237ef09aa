/*
 * Times the basic image operations: copying, filling, moving single channels, reordering channels,
 * mirroring and adding borders. `OnBytes` allocates a source and a destination of four bytes per
 * pixel and hands them to the operation by reference. In-place operations and fills ignore the
 * source. Single-channel images are laid into the same four-channel buffers with the width as
 * their step, so they take up a quarter of the memory.
 */
#include <memory>

#include "benchmarks/support/benchmark.h"
#include "core/border.h"
#include "core/channels.h"
#include "core/copy.h"
#include "core/fill.h"
#include "core/mirror.h"

namespace vorlinde::bench {
namespace {

constexpr int64_t kBytes = int64_t{kFullHd.width} * kFullHd.height * 4;

// An operation on a B,G,R,A image: run(source, destination).
template <class Run>
Benchmark OnBytes(const char* name, Run run) {
  // The reference size is that of a full four-channel image, also for operations that read or
  // write a single channel.
  return Benchmark(name, kBytes, [run] {
    auto src = std::make_shared<BenchImage<uint8_t>>(kFullHd, 4),
         dst = std::make_shared<BenchImage<uint8_t>>(kFullHd, 4);
    return [=] { run(*src, *dst); };
  });
}

using Image = BenchImage<uint8_t>;
// The fill colour, and also the colour of the constant border.
constexpr uint8_t kPixel[4] = {1, 2, 3, 4};
// Entry i names the channel that moves to place i: {1, 2, 3, 4} becomes {3, 2, 1, 4}. The order is
// its own inverse, so a second run in place restores the image.
constexpr int32_t kSwapRedAndBlue[4] = {2, 1, 0, 3};
constexpr int32_t kReverse[4] = {3, 2, 1, 0};
// Each channel moves up one place and the last comes to the front: {1, 2, 3, 4} becomes {4, 1, 2,
// 3}. Unlike the other two orders, this one needs four runs to come back to the start.
constexpr int32_t kAlphaFirst[4] = {3, 0, 1, 2};

const Benchmark kBenchmarks[] = {
    OnBytes("core/copy",
            [](Image& src, Image& dst) { CopyImage_U8C4(src.data(), src.step(), dst.data(), dst.step(), kFullHd); }),
    OnBytes("core/copy, rows with gaps",
            [](Image& src, Image& dst) {
              // One pixel less per row leaves at least four bytes between the end of a row and the
              // start of the next, so the rows cannot be copied as one block.
              CopyImage_U8C4(src.data(), src.step(), dst.data(), dst.step(), {kFullHd.width - 1, kFullHd.height});
            }),
    OnBytes("core/fill", [](Image&, Image& dst) { FillImage_U8C4(kPixel, dst.data(), dst.step(), kFullHd); }),
    OnBytes("core/fill channel", [](Image&, Image& dst) { FillChannel_U8C4(7, dst.data(), dst.step(), kFullHd); }),
    OnBytes("core/extract channel",
            [](Image& src, Image& dst) {
              // The destination step is the width in bytes, since the extracted channel is packed
              // with one byte per pixel.
              ExtractChannel_U8C4(src.data(), src.step(), dst.data(), kFullHd.width, kFullHd);
            }),
    OnBytes(
        "core/insert channel",
        [](Image& src, Image& dst) { InsertChannel_U8C4(src.data(), kFullHd.width, dst.data(), dst.step(), kFullHd); }),
    OnBytes("core/copy channel",
            [](Image& src, Image& dst) { CopyChannel_U8C4(src.data(), src.step(), dst.data(), dst.step(), kFullHd); }),
    OnBytes("core/reorder channels in place, swap two",
            [](Image&, Image& dst) { ReorderChannels_U8C4InPlace(dst.data(), dst.step(), kFullHd, kSwapRedAndBlue); }),
    OnBytes("core/reorder channels in place, reverse",
            [](Image&, Image& dst) { ReorderChannels_U8C4InPlace(dst.data(), dst.step(), kFullHd, kReverse); }),
    OnBytes("core/reorder channels in place, alpha first",
            [](Image&, Image& dst) { ReorderChannels_U8C4InPlace(dst.data(), dst.step(), kFullHd, kAlphaFirst); }),
    OnBytes("core/mirror top to bottom",
            [](Image& src, Image& dst) {
              // This axis changes the order of the rows; the pixels within each row keep theirs.
              Mirror_U8C4(src.data(), src.step(), dst.data(), dst.step(), kFullHd, MirrorAxis::TopBottom);
            }),
    OnBytes("core/mirror left to right",
            [](Image& src, Image& dst) {
              // This one reverses each row by whole pixels, so the four channels of a pixel stay
              // in order.
              Mirror_U8C4(src.data(), src.step(), dst.data(), dst.step(), kFullHd, MirrorAxis::LeftRight);
            }),
    OnBytes("core/mirror top to bottom in place",
            [](Image&, Image& dst) { Mirror_U8C4InPlace(dst.data(), dst.step(), kFullHd, MirrorAxis::TopBottom); }),
    OnBytes("core/mirror left to right in place",
            [](Image&, Image& dst) { Mirror_U8C4InPlace(dst.data(), dst.step(), kFullHd, MirrorAxis::LeftRight); }),
    OnBytes("core/copy with replicated border",
            [](Image& src, Image& dst) {
              // The source is 20 pixels smaller than Full HD in both directions. Placed at offset
              // 10, it leaves a border of 10 on each side: 10 + 1900 + 10 = 1920 and 10 + 1060 +
              // 10 = 1080.
              CopyReplicateBorder_U8C4(src.data(), src.step(), {1900, 1060}, dst.data(), dst.step(), kFullHd, 10, 10);
            }),
    OnBytes("core/copy with constant border",
            [](Image& src, Image& dst) {
              // The same geometry as with the replicated border, so the two cases differ just in
              // where the border pixels come from.
              CopyConstantBorder_U8C4(src.data(), src.step(), {1900, 1060}, dst.data(), dst.step(), kFullHd, 10, 10,
                                      kPixel);
            }),
};

}  // namespace
}  // namespace vorlinde::bench
