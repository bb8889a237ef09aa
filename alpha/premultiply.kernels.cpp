// Every sample is multiplied by something and divided by 255. An alpha that is to stay is multiplied by 255, so pixels
// need no taking apart.
#include "alpha/premultiply.h"

#include "alpha/blend.h"
#include "core/map_row.h"

namespace vorlinde::LEVEL {

Status PremultiplyAlpha_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  // Widened first, so that four times the width cannot overflow 32 bits.
  const int64_t rowBytes = int64_t{size.width} * 4;
  const RowRuns runs = JoinRows(size, RowStep{srcStep, rowBytes}, RowStep{dstStep, rowBytes});
  for (int64_t y = 0; y < runs.count; ++y) {
    // Source and destination advance by their own steps, and the length is that of a run from
    // `JoinRows`, in pixels.
    PremultiplyAlphaRow_U8C4(Rows{src, srcStep}[y], Rows{dst, dstStep}[y], runs.length);
  }
  return Status::Ok;
}

void PremultiplyAlphaRow_U8C4(const uint8_t* src, uint8_t* dst, int64_t pixels) {
  const auto premultiply = [](uint8_t* out, const uint8_t* in) {
    const Layer layer = PixelLayer(LoadBytes(in));
    // The premultiplier is 255 at the fourth sample: {200, 100, 50, 128} becomes {100, 50, 25,
    // 128}.
    StoreBytes(out, MulDiv255(layer.samples, layer.premultiplier));
  };
  MapRow<16>(pixels * 4, premultiply, dst, src);
}

void PremultiplyConstantAlphaRow_U8C4(const uint8_t* src, uint8_t* dst, uint8_t alpha, int64_t pixels) {
  const auto premultiply = [multiplier = AllBytes(alpha)](uint8_t* out, const uint8_t* in) {
    // With the fourth sample set to 255, the product below is floor(255 * alpha / 255), exactly
    // the new alpha. One multiplication thus scales the colours and writes the alpha, with no
    // blend afterwards.
    const __m128i opaquePixels = _mm_or_si128(LoadBytes(in), AlphaMask());
    StoreBytes(out, MulDiv255(opaquePixels, multiplier));
  };
  MapRow<16>(pixels * 4, premultiply, dst, src);
}

void PremultiplyConstantAlphaRow_U8C1(const uint8_t* src, uint8_t* dst, uint8_t alpha, int64_t samples) {
  const auto premultiply = [multiplier = AllBytes(alpha)](uint8_t* out, const uint8_t* in) {
    // No sample is forced to 255 here, so each one is scaled, wherever it stands.
    StoreBytes(out, MulDiv255(LoadBytes(in), multiplier));
  };
  MapRow<16>(samples, premultiply, dst, src);
}

void MultiplyPlaneRows_U8(const uint8_t* a, const uint8_t* b, uint8_t* dst, int64_t samples) {
  const auto multiply = [](uint8_t* out, const uint8_t* x, const uint8_t* y) {
    // The product is symmetric, so either plane may be the alpha. Both blocks are loaded before
    // the store, which lets `dst` be `a` or `b`.
    StoreBytes(out, MulDiv255(LoadBytes(x), LoadBytes(y)));
  };
  MapRow<16>(samples, multiply, dst, a, b);
}

}  // namespace vorlinde::LEVEL
