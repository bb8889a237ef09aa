// A small host: it loads the library, paints a picture, and lets the object work on it.
//
//   host LIBRARY DIRECTORY
#include <dlfcn.h>

#include <algorithm>
#include <chrono>
#include <cmath>
#include <cstdio>
#include <cstdlib>
#include <string>
#include <vector>

#include "png.h"
#include "scene.h"
#include "vorlinde.h"

using namespace vorlinde;

namespace {

// An image and its memory.
struct Picture {
  std::vector<uint8_t> memory;
  ImageDescriptor image{};

  // Rows are packed, with no padding between them. The width is widened to size_t first, so the
  // size is not multiplied out in int.
  Picture(int width, int height, PixelFormat format, int bytesPerPixel)
      : memory(size_t(width) * height * bytesPerPixel) {
    image.data = memory.data();
    image.width = width;
    image.height = height;
    image.step = width * bytesPerPixel;
    image.bytesPerPixel = bytesPerPixel;
    image.format = format;
  }
  // A memberwise copy would leave image.data pointing into the other picture's memory. Declaring
  // this also suppresses the implicit move, so temporaries are copied here too, unless the copy is
  // elided.
  Picture(const Picture& other) : memory(other.memory), image(other.image) { image.data = memory.data(); }
};

// Paints a picture from color(x, y, channel), in B, G, R, A and with values from 0 to 1.
template <class Color>
Picture Paint(int width, int height, Color color) {
  Picture picture(width, height, PixelFormat::BgraU8, 4);
  for (size_t i = 0; i < picture.memory.size(); ++i) {
    const int pixel = int(i / 4);
    // The cast truncates, so adding 0.5 rounds to nearest: 0.5 gives 127.5 + 0.5 = 128. The clamp
    // keeps the sum at 255.5 or less, which still becomes 255.
    picture.memory[i] = uint8_t(255 * std::clamp(color(pixel % width, pixel / width, int(i % 4)), 0.0, 1.0) + 0.5);
  }
  return picture;
}

// A ring of glass: white at its edge, and thin blue inside.
double Ring(int x, int y, int channel) {
  const double distance = std::hypot(x - 480, y - 270), edge = Rise(9, 7, std::abs(distance - 180));
  if (channel == 3) return std::max(edge * 0.9, Rise(181, 179, distance) * 0.35);
  // Blue is full everywhere; inside radius 175, green and red may sink to 0.4, which gives the
  // tint. Colours are not multiplied by the alpha above.
  return channel == 0 || distance > 175 ? 1 : std::max(edge, 0.4);
}

// Borrows the object, which main releases. A failed step does not stop the later ones, but the
// flag stays set and decides the exit code.
class Host {
 public:
  Host(IVorlinder4* object, std::string directory) : object_(object), directory_(std::move(directory)) {}

  // Calls an operation and reports it with the time that it took.
  template <class Operation>
  void Do(const char* what, Operation operation) {
    const auto start = std::chrono::steady_clock::now();
    const bool done = operation(object_);
    // The clock is read before printing, so the output is not part of the time.
    const std::chrono::duration<double, std::milli> time = std::chrono::steady_clock::now() - start;
    std::printf("  %-44s %6.2f ms%s\n", what, time.count(), done ? "" : "  failed");
    failed_ |= !done;
  }

  void Save(const char* name, const Picture& picture) {
    Picture rgba(picture.image.width, picture.image.height, PixelFormat::RgbaU8, 4);
    const std::string path = directory_ + "/" + name;
    // WritePng gets no row step, which fits the packed rows of rgba. If the conversion fails,
    // nothing is written.
    const bool written = object_->ConvertChannelOrder(&picture.image, &rgba.image) &&
                         WritePng(path, rgba.image.data, rgba.image.width, rgba.image.height);
    std::printf("%s%s\n", path.c_str(), written ? "" : " could not be written");
    failed_ |= !written;
  }

  bool failed() const { return failed_; }

 private:
  IVorlinder4* object_;
  std::string directory_;
  bool failed_ = false;
};

void Work(Host& host) {
  Picture scene = Paint(kWidth, kHeight, Landscape);
  host.Save("1-evening.png", scene);

  // A descriptor may describe a part of an image.
  ImageDescriptor shore = scene.image, water = scene.image;
  // Both descriptors are views into scene's memory, so the flip changes scene itself. The shore is
  // the equally high band that ends where the water begins: with a height of 10 and a shore at 6,
  // rows 2 to 5 are mirrored into rows 6 to 9. This needs a shore no higher than the middle, or
  // the band would start before the image.
  shore.height = water.height = kHeight - kShore;
  shore.data += (2 * kShore - kHeight) * shore.step;
  water.data += kShore * water.step;
  host.Do("mirror the shore in the water", [&](auto* object) { return object->CopyFlipVertical(&shore, &water); });
  host.Save("2-lake.png", scene);

  const Picture ring = Paint(kWidth, kHeight, Ring);
  // A copy with its own memory, so scene stays as it is for the steps below.
  Picture glass = scene;
  host.Do("lay a glass ring over it",
          [&](auto* object) { return object->ComposeOver(&glass.image, &ring.image, &scene.image, false); });
  host.Save("3-ring.png", glass);

  Picture negative = scene;
  for (const int channel : {0, 1, 2}) {
    host.Do("invert a colour", [&](auto* object) { return object->Invert(&negative.image, channel); });
  }
  host.Save("4-negative.png", negative);

  // Four floats make the 16 bytes of a pixel. Copying scene gives gray the size and format that
  // the last conversion needs.
  Picture floats(kWidth, kHeight, PixelFormat::ArgbF32, 16), gray = scene;
  host.Do("convert to float", [&](auto* object) { return object->ConvertFormat(&scene.image, &floats.image); });
  host.Do("separate luma and chroma", [&](auto* object) { return object->RgbToYCbCr(&floats.image, &floats.image); });
  // Alpha comes first in this format, so luma is channel 1 and the chroma are 2 and 3. On a scale
  // to 255, 128 is neutral chroma, which leaves only grays.
  for (const int channel : {2, 3}) {
    host.Do("remove a chroma", [&](auto* object) { return object->FillChannel(&floats.image, channel, 128); });
  }
  host.Do("return to colours", [&](auto* object) { return object->YCbCrToRgb(&floats.image, &floats.image); });
  host.Do("brighten with a square root", [&](auto* object) { return object->SquareRoot(&floats.image); });
  host.Do("convert to 8 bits", [&](auto* object) { return object->ConvertFormat(&floats.image, &gray.image); });
  host.Save("5-gray.png", gray);

  // Two pixels share four bytes here, and no alpha plane is passed either way. As shown starts as
  // a copy of scene, whatever the unpacking leaves alone keeps scene's values.
  Picture video(kWidth, kHeight, PixelFormat::Yuy2, 2), shown = scene;
  host.Do("pack as 4:2:2 video",
          [&](auto* object) { return object->BgraToYuy2Alpha(&scene.image, &video.image, nullptr, true); });
  host.Do("unpack it",
          [&](auto* object) { return object->Yuy2AlphaToBgra(&video.image, nullptr, &shown.image, true); });
  host.Save("6-video.png", shown);

  Picture small(kWidth / 3, kHeight / 3, PixelFormat::BgraU8, 4), large(kWidth, kHeight, PixelFormat::BgraU8, 4);
  host.Do("shrink to a third, cubic", [&](auto* object) { return object->Resize(&glass.image, &small.image, 2); });
  host.Save("7-small.png", small);
  host.Do("enlarge again, cubic", [&](auto* object) { return object->Resize(&small.image, &large.image, 2); });
  host.Save("8-enlarged.png", large);
}

}  // namespace

int main(int argc, char** argv) {
  if (argc != 3) {
    std::fprintf(stderr, "usage: %s LIBRARY DIRECTORY\n", argv[0]);
    return EXIT_FAILURE;
  }
  // RTLD_NOW resolves the library's functions at once, so a missing one fails here and not in a
  // later call.
  void* library = dlopen(argv[1], RTLD_NOW);
  // decltype only takes the function's type from the header, so the host need not link to the
  // library.
  auto* create = library ? reinterpret_cast<decltype(&CreateVorlinder)>(dlsym(library, "CreateVorlinder")) : nullptr;
  IVorlinder4* object = create ? create() : nullptr;
  if (object == nullptr) {
    std::fprintf(stderr, "%s\n", library ? "the library gives no object" : dlerror());
    return EXIT_FAILURE;
  }
  Host host(object, argv[2]);
  Work(host);
  // The object's code lives in the library, so it must be released before dlclose. After that,
  // host holds a dead pointer, but failed() reads only the flag.
  object->Release();
  dlclose(library);
  return host.failed() ? EXIT_FAILURE : EXIT_SUCCESS;
}
