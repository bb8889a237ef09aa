// R, G, B to Y, Cb, Cr and back in A,R,G,B floats. Each step is rounded as if it were a pass of its own over the image.
#include "color/mix.h"
#include "core/samples.h"
#include "object/operations.h"
#include "object/pixel_loop.h"

namespace vorlinde {
namespace {

// One value for each colour of a pixel. The spare lane repeats the third, so it raises no floating-point exception of
// its own.
__m128 Colors(float first, float second, float third) { return _mm_setr_ps(first, second, third, third); }

// A 3 x 4 matrix by its columns: the weights of the three colours of the source, and what is added.
struct ColorMatrix {
  __m128 columns[4];

  __m128 operator*(__m128 pixel) const {
    pixel = LEVEL::AsWritten(pixel);
    return LEVEL::Mix(columns, _mm_shuffle_ps(pixel, pixel, 0x00), _mm_shuffle_ps(pixel, pixel, 0x55),
                      _mm_shuffle_ps(pixel, pixel, 0xAA));
  }
};

// The alpha of the destination is never written.
template <class Transform>
bool TransformColors(const ImageView& src, const ImageView& dst, Transform transform) {
  if (src.format != PixelFormat::ArgbF32 || dst.format != PixelFormat::ArgbF32) return false;
  const auto operation = [transform](float* out, const float* in) {
    const __m128 pixel = LoadFloats(in),
                 colors = LEVEL::AsWritten(_mm_shuffle_ps(pixel, pixel, _MM_SHUFFLE(3, 3, 2, 1)));
    LEVEL::StoreFirstBytes<3 * sizeof(float)>(out + 1, _mm_castps_si128(LEVEL::AsWritten(transform(colors))));
  };
  return MapPixels<4, float, float>(4, operation, dst, src);
}

}  // namespace

bool YCbCrToRgb(const ImageView& src, const ImageView& dst) {
  const ColorMatrix matrix{Colors(1, 1, 1), Colors(0, -0.344f, 1.772f), Colors(1.402f, -0.714f, 0), Colors(0, 0, 0)};
  return TransformColors(src, dst, [matrix](__m128 pixel) {
    const __m128 fullRange =
        (pixel + Colors(0, -16 / 255.0f, -16 / 255.0f)) * Colors(255 / 219.0f, 255 / 224.0f, 255 / 224.0f);
    return matrix * (fullRange + Colors(0, -0.5f, -0.5f));
  });
}

bool RgbToYCbCr(const ImageView& src, const ImageView& dst) {
  const ColorMatrix matrix{Colors(0.299f, -0.168736f, 0.5f), Colors(0.587f, -0.331264f, -0.418688f),
                           Colors(0.114f, 0.5f, -0.081312f), Colors(0, 0.5f, 0.5f)};
  return TransformColors(src, dst, [matrix](__m128 pixel) {
    return matrix * pixel * Colors(219 / 255.0f, 224 / 255.0f, 224 / 255.0f) + Colors(0, 16 / 255.0f, 16 / 255.0f);
  });
}

}  // namespace vorlinde
