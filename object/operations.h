// What the operations of the object do once their images are there. The public header describes them.
#pragma once

#include <optional>

#include "object/image_view.h"

namespace vorlinde {

// pixels.cpp
bool CopyPixels(const ImageView& src, const ImageView& dst);
// Takes the descriptors rather than views, so data and step reach the primitive just as the host
// gave them.
bool ResizePixels(const ImageDescriptor& src, const ImageDescriptor& dst, int32_t interpolation);
// Having nothing to flip counts as success, and so it does for CopyFlipVertical.
bool FlipVertical(const ImageView& image);
bool CopyFlipVertical(const ImageView& src, const ImageView& dst);
// `value` is on the byte scale for float images too, where 255 stands for 1.
bool FillChannel(const ImageView& image, int32_t channel, uint8_t value);
bool CopyChannel(const ImageView& src, const ImageView& dst, int32_t srcChannel, int32_t dstChannel);
bool InvertChannel(const ImageView& image, int32_t channel);
bool Square(const ImageView& image);
bool SquareRoot(const ImageView& image);
bool ClampBelow(const ImageView& image, const float low[4]);

// formats.cpp
bool ConvertChannelOrder(const ImageView& src, const ImageView& dst);
// Works in place; Rgba formats are refused.
bool ReorderChannels(const ImageView& image, const int32_t order[4]);
bool ConvertU8F32(const ImageView& src, const ImageView& dst);
bool ConvertU16F32(const ImageView& src, const ImageView& dst);
// Copies if the formats are equal, whereas ConvertChannelOrder reverses the samples of equal Bgra
// or Argb formats.
bool ConvertFormat(const ImageView& src, const ImageView& dst);

// alpha.cpp
bool Premultiply(const ImageView& image);
bool Unpremultiply(const ImageView& src, const ImageView& dst);
// The destination comes last here, but first in the host's interface.
bool ComposeOver(const ImageView& foreground, const ImageView& background, const ImageView& dst, bool premultiplied);

// yuy2.cpp
bool Yuy2AlphaToBgra(ImageView src, const std::optional<ImageView>& alpha, const ImageView& dst, bool bt709);
// An empty `alpha` stands for a null descriptor from the host.
bool BgraToYuy2Alpha(ImageView src, const ImageView& dst, const std::optional<ImageView>& alpha, bool bt709);

// ycbcr.cpp
bool YCbCrToRgb(const ImageView& src, const ImageView& dst);
bool RgbToYCbCr(const ImageView& src, const ImageView& dst);

}  // namespace vorlinde
