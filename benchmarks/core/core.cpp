/*
 * Times whole-image operations on four-channel 8-bit images: copies, fills, channel moves, mirrors
 * and borders. Each table entry pairs a name with a lambda that makes a single library call on a
 * source and a destination image. Operations that work in place, and the fills, leave the source
 * parameter unnamed and touch the destination alone. The calls use full HD size, except where an
 * entry narrows the image to force a harder path or to leave room for a border.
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

using Image = BenchImage<uint8_t>;
constexpr uint8_t kPixel[4] = {1, 2, 3, 4};
// Samples 0 and 2 change places while 1 and 3 stay. Like the reversal below, this order is its own
// inverse.
constexpr int32_t kSwapRedAndBlue[4] = {2, 1, 0, 3};
constexpr int32_t kReverse[4] = {3, 2, 1, 0};
// A cycle through all four positions and not its own inverse, so reading the entries as "comes
// from" or as "goes to" gives different results.
constexpr int32_t kAlphaFirst[4] = {3, 0, 1, 2};

const Benchmark kBenchmarks[] = {
    OnImages<uint8_t>(
        "core/copy", 4,
        [](Image& src, Image& dst) { CopyImage_U8C4(src.data(), src.step(), dst.data(), dst.step(), kFullHd); }),
    OnImages<uint8_t>(
        "core/copy, rows with gaps", 4,
        [](Image& src, Image& dst) {
          // One pixel less than the full width leaves at least 4 bytes untouched at the end of
          // every row: 1919 * 4 = 7676 bytes are copied out of 7680. The rows can then not be
          // joined into one long copy.
          CopyImage_U8C4(src.data(), src.step(), dst.data(), dst.step(), {kFullHd.width - 1, kFullHd.height});
        }),
    OnImages<uint8_t>("core/fill", 4,
                      [](Image&, Image& dst) { FillImage_U8C4(kPixel, dst.data(), dst.step(), kFullHd); }),
    OnImages<uint8_t>("core/fill channel", 4,
                      [](Image&, Image& dst) { FillChannel_U8C4(7, dst.data(), dst.step(), kFullHd); }),
    OnImages<uint8_t>("core/extract channel", 4,
                      [](Image& src, Image& dst) {
                        // The destination is used as a plane of one byte per pixel, so its step is
                        // the width, 1920, and not dst.step(). The plane fills a quarter of the
                        // space that the four-channel image needs.
                        ExtractChannel_U8C4(src.data(), src.step(), dst.data(), kFullHd.width, kFullHd);
                      }),
    OnImages<uint8_t>(
        "core/insert channel", 4,
        [](Image& src, Image& dst) { InsertChannel_U8C4(src.data(), kFullHd.width, dst.data(), dst.step(), kFullHd); }),
    OnImages<uint8_t>(
        "core/copy channel", 4,
        [](Image& src, Image& dst) { CopyChannel_U8C4(src.data(), src.step(), dst.data(), dst.step(), kFullHd); }),
    OnImages<uint8_t>(
        "core/reorder channels in place, swap two", 4,
        [](Image&, Image& dst) { ReorderChannels_U8C4InPlace(dst.data(), dst.step(), kFullHd, kSwapRedAndBlue); }),
    OnImages<uint8_t>(
        "core/reorder channels in place, reverse", 4,
        [](Image&, Image& dst) { ReorderChannels_U8C4InPlace(dst.data(), dst.step(), kFullHd, kReverse); }),
    OnImages<uint8_t>(
        "core/reorder channels in place, alpha first", 4,
        [](Image&, Image& dst) { ReorderChannels_U8C4InPlace(dst.data(), dst.step(), kFullHd, kAlphaFirst); }),
    OnImages<uint8_t>("core/mirror top to bottom", 4,
                      [](Image& src, Image& dst) {
                        Mirror_U8C4(src.data(), src.step(), dst.data(), dst.step(), kFullHd, MirrorAxis::TopBottom);
                      }),
    OnImages<uint8_t>("core/mirror left to right", 4,
                      [](Image& src, Image& dst) {
                        Mirror_U8C4(src.data(), src.step(), dst.data(), dst.step(), kFullHd, MirrorAxis::LeftRight);
                      }),
    OnImages<uint8_t>(
        "core/mirror top to bottom in place", 4,
        [](Image&, Image& dst) { Mirror_U8C4InPlace(dst.data(), dst.step(), kFullHd, MirrorAxis::TopBottom); }),
    OnImages<uint8_t>(
        "core/mirror left to right in place", 4,
        [](Image&, Image& dst) { Mirror_U8C4InPlace(dst.data(), dst.step(), kFullHd, MirrorAxis::LeftRight); }),
    OnImages<uint8_t>(
        "core/copy with replicated border", 4,
        [](Image& src, Image& dst) {
          // The source is a 1900 x 1060 part of the image, still with the step of the whole. With
          // 10 pixels at the left and top, 1920 - 1900 - 10 = 10 remain at the right and 1080 -
          // 1060 - 10 = 10 at the bottom.
          CopyReplicateBorder_U8C4(src.data(), src.step(), {1900, 1060}, dst.data(), dst.step(), kFullHd, 10, 10);
        }),
    OnImages<uint8_t>("core/copy with constant border", 4,
                      [](Image& src, Image& dst) {
                        CopyConstantBorder_U8C4(src.data(), src.step(), {1900, 1060}, dst.data(), dst.step(), kFullHd,
                                                10, 10, kPixel);
                      }),
};

}  // namespace
}  // namespace vorlinde::bench
