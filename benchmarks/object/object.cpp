// The object as a host calls it: from the library, loaded at run time. It always runs at the base CPU level, so all
// columns show the same. References are a memcpy of the destination, and of the image where it is changed in place.
#include <dlfcn.h>

#include <memory>

#include "benchmarks/support/benchmark.h"
#include "include/vorlinde.h"

namespace vorlinde::bench {
namespace {

using enum PixelFormat;
using Image = ImageDescriptor;

// Loads the library and creates the object on the first call; later calls return the same one.
// RTLD_NOW resolves the symbols while loading, so that no lookup is left to fall into a measured
// call. The cast takes the function's type from the header, which must therefore match the library
// that is loaded.
IVorlinder4& Object() {
  static IVorlinder4& object =
      *reinterpret_cast<decltype(&CreateVorlinder)>(dlsym(dlopen(VORLINDE_LIBRARY, RTLD_NOW), "CreateVorlinder"))();
  return object;
}

// Describes an image without copying it: the descriptor points at the image's samples, so the
// image must outlive it.
template <class T>
Image Describe(BenchImage<T>& image, PixelFormat format, int samples) {
  // Four bytes make 4, four floats 16, and a Yuy2 pixel with its 2 samples makes 2.
  const int32_t pixelBytes = samples * sizeof(T);
  return {reinterpret_cast<uint8_t*>(image.data()),
          kFullHd.width,
          kFullHd.height,
          image.step(),
          pixelBytes,
          {},
          format,
          0,
          0};
}

// An operation from an image of one format to another of the same size.
template <class Src, class Dst, class Run>
Benchmark Convert(const char* name, PixelFormat from, int srcSamples, PixelFormat to, int dstSamples, Run run) {
  // Counts the destination, in line with the reference: from 8-bit to float that is 1920 * 1080 *
  // 4 * 4 = 33,177,600 bytes, four times the source.
  const int64_t bytes = int64_t{kFullHd.width} * kFullHd.height * dstSamples * sizeof(Dst);
  // The outer closure is the setup; the inner one, which it returns, holds the images through
  // shared pointers and makes the call.
  return Benchmark(name, bytes, [=] {
    auto src = std::make_shared<BenchImage<Src>>(kFullHd, srcSamples);
    auto dst = std::make_shared<BenchImage<Dst>>(kFullHd, dstSamples);
    Image opaque = Describe(*dst, to, dstSamples);
    Object().FillChannel(&opaque, 3, 255);  // so that images that are multiplied again and again do not fade to nothing
    return [=] {
      // Described anew in each run, because some operations below change the format or the
      // premultiplied field of their descriptor. Such a change must not carry over to the next
      // run.
      Image source = Describe(*src, from, srcSamples), destination = Describe(*dst, to, dstSamples);
      run(Object(), &source, &destination);
    };
  });
}

// For operations with four 8-bit samples per pixel on both sides. One that needs another
// destination format sets it in its own lambda before the call.
template <class Run>
Benchmark Bytes(const char* name, PixelFormat format, Run run) {
  return Convert<uint8_t, uint8_t>(name, format, 4, format, 4, run);
}
template <class Run>
Benchmark Floats(const char* name, PixelFormat format, Run run) {
  return Convert<float, float>(name, format, 4, format, 4, run);
}

// In these lambdas a is the source and b the destination; where a is unnamed, b is changed in
// place. ComposeOver gets b both as an input and as the output, so its result feeds the next run.
// Yuy2 counts as 2 samples per pixel because two neighbours share their colour samples: 4 bytes
// hold 2 pixels.
const Benchmark kBenchmarks[] = {
    Bytes("object/copy", BgraU8, [](auto& o, Image* a, Image* b) { o.Copy(a, b); }),
    Bytes("object/flip in place", BgraU8, [](auto& o, Image*, Image* b) { o.FlipVertical(b); }),
    Bytes("object/flip with copy", BgraU8, [](auto& o, Image* a, Image* b) { o.CopyFlipVertical(a, b); }),
    Bytes("object/invert, one channel", BgraU8, [](auto& o, Image*, Image* b) { o.Invert(b, 1); }),
    Floats("object/invert, one float channel", BgraF32, [](auto& o, Image*, Image* b) { o.Invert(b, 1); }),
    Bytes("object/change order", BgraU8,
          [](auto& o, Image* a, Image* b) {
            // Only the order differs, not the size of a pixel, so the buffer and step remain
            // right.
            b->format = RgbaU8;
            o.ConvertChannelOrder(a, b);
          }),
    Floats("object/change order of floats", BgraF32,
           [](auto& o, Image* a, Image* b) {
             b->format = RgbaF32;
             o.ConvertChannelOrder(a, b);
           }),
    Convert<uint8_t, float>("object/8-bit to float", BgraU8, 4, BgraF32, 4,
                            [](auto& o, Image* a, Image* b) { o.ConvertFormat(a, b); }),
    Convert<uint16_t, float>("object/16-bit to float", BgraU16, 4, BgraF32, 4,
                             [](auto& o, Image* a, Image* b) { o.ConvertU16F32(a, b); }),
    // The destinations of these two are smaller than their sources: compare them with a memcpy of the source.
    Floats("object/float to 8-bit", BgraF32,
           [](auto& o, Image* a, Image* b) {
             // The buffer was made for floats, 16 bytes per pixel. Bytes fill just the first 7680
             // of the 30,720 bytes that a row of pixels has.
             b->format = BgraU8;
             o.ConvertFormat(a, b);
           }),
    Floats("object/float to 16-bit", BgraF32,
           [](auto& o, Image* a, Image* b) {
             // Two bytes per sample take half of each float row, 15,360 bytes.
             b->format = BgraU16;
             o.ConvertU16F32(a, b);
           }),
    Bytes("object/premultiply A,R,G,B", ArgbU8, [](auto& o, Image*, Image* b) { o.Premultiply(b); }),
    Floats("object/premultiply floats", BgraF32, [](auto& o, Image*, Image* b) { o.Premultiply(b); }),
    Bytes("object/unpremultiply", BgraU8,
          [](auto& o, Image* a, Image* b) {
            // Describe leaves this field 0, so it has to be set in every run.
            a->premultiplied = 1;
            o.UnpremultiplyTo(a, b);
          }),
    Floats("object/unpremultiply floats", BgraF32,
           [](auto& o, Image* a, Image* b) {
             a->premultiplied = 1;
             o.UnpremultiplyTo(a, b);
           }),
    Bytes("object/compose", BgraU8, [](auto& o, Image* a, Image* b) { o.ComposeOver(b, a, b, 0); }),
    Bytes("object/compose A,R,G,B", ArgbU8, [](auto& o, Image* a, Image* b) { o.ComposeOver(b, a, b, 0); }),
    Floats("object/compose floats", BgraF32, [](auto& o, Image* a, Image* b) { o.ComposeOver(b, a, b, 0); }),
    Floats("object/compose premultiplied floats", BgraF32,
           [](auto& o, Image* a, Image* b) { o.ComposeOver(b, a, b, 1); }),
    Floats("object/RGB to YCbCr", ArgbF32, [](auto& o, Image* a, Image* b) { o.RgbToYCbCr(a, b); }),
    Floats("object/YCbCr to RGB", ArgbF32, [](auto& o, Image* a, Image* b) { o.YCbCrToRgb(a, b); }),
    Convert<uint8_t, uint8_t>("object/pack 4:2:2 by tables", BgraU8, 4, Yuy2, 2,
                              [](auto& o, Image* a, Image* b) { o.BgraToYuy2Alpha(a, b, nullptr, 0); }),
    Convert<uint8_t, uint8_t>("object/unpack 4:2:2 by tables", Yuy2, 2, BgraU8, 4,
                              [](auto& o, Image* a, Image* b) { o.Yuy2AlphaToBgra(a, nullptr, b, 0); }),
};

}  // namespace
}  // namespace vorlinde::bench
