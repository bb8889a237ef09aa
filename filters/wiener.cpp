#include "filters/wiener.h"

namespace vorlinde {

Status WienerBufferSize(ImageSize size, FilterMaskSize mask, int32_t channels, int32_t* bytes) {
  if (AnyNull(bytes)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (channels != 1 && channels != 3 && channels != 4) return Status::BadChannelCount;
  if (mask.width < 2 || mask.height < 2) return Status::BadMaskSize;
  // Four rows of floats, and room to align them. The filter needs three, so that pixels of four samples fit into the
  // size for three channels.
  const int64_t samples = channels == 1 ? int64_t{size.width} + mask.width : int64_t{size.width} * channels;
  const int64_t total = ((samples + 6) & ~3) * 16 + 15;
  if (total > INT32_MAX) return Status::BadSize;
  *bytes = static_cast<int32_t>(total);
  return Status::Ok;
}

}  // namespace vorlinde
