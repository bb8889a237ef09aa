// The object as a host holds it: from the library that was built, loaded at run time.
#pragma once

#include <dlfcn.h>

#include <stdexcept>

#include "include/vorlinde.h"
#include "tests/support/image.h"

namespace vorlinde::test {

inline IVorlinder4* LoadObject() {
  static const auto create = [] {
    void* library = dlopen(VORLINDE_LIBRARY, RTLD_NOW);
    void* symbol = library == nullptr ? nullptr : dlsym(library, "CreateVorlinder");
    if (symbol == nullptr) throw std::runtime_error(dlerror());
    return reinterpret_cast<decltype(&CreateVorlinder)>(symbol);
  }();
  return create();
}

// One object serves all tests that do not look at its lifetime.
inline IVorlinder4& Object() {
  static IVorlinder4& object = *LoadObject();
  return object;
}

// The layout of a second image. It runs the same way as the first, or the object would turn the picture over.
inline Layout DstLayout(const ImageCase& c) {
  Layout layout = c.dstLayout;
  layout.upwards = c.layout.upwards;
  return layout;
}

template <class T>
ImageDescriptor Describe(const TestImage<T>& image, PixelFormat format) {
  ImageDescriptor descriptor{};
  descriptor.data = reinterpret_cast<uint8_t*>(image.data());
  descriptor.width = image.size().width;
  descriptor.height = image.size().height;
  descriptor.step = image.step();
  descriptor.bytesPerPixel = image.samples() * sizeof(T);
  descriptor.format = format;
  return descriptor;
}

}  // namespace vorlinde::test
