// Every destination pixel is a copy of one source pixel, so only its size in bytes matters. A row that repeats the one
// before is a copy of that.
#include <cstring>

#include "core/map_row.h"
#include "core/samples.h"
#include "resize/kernels.h"

namespace vorlinde::LEVEL {
namespace {

// Copies kBytes of every pixel; pixels are kPixelBytes apart. As a function of its own it has registers to spare.
template <int64_t kBytes, int64_t kPixelBytes>
[[gnu::noinline]] void CopyRow(const char* src, const int32_t* columns, char* dst, int64_t pixels) {
  if constexpr (kBytes == 4) {
    const auto gather = [src](uint32_t* out, const int32_t* from) {
      const auto pixel = [&](int i) { return LoadFirstBytes<4>(src + from[i] * kPixelBytes); };
      StoreBytes(out,
                 _mm_unpacklo_epi64(_mm_unpacklo_epi32(pixel(0), pixel(1)), _mm_unpacklo_epi32(pixel(2), pixel(3))));
    };
    MapRow<4>(pixels, gather, reinterpret_cast<uint32_t*>(dst), columns);
  } else {
#pragma GCC unroll 4
    for (int64_t x = 0; x < pixels; ++x) std::memcpy(dst + x * kPixelBytes, src + columns[x] * kPixelBytes, kBytes);
  }
}

}  // namespace

Status ResizeNearest(const ResizePlan& plan, std::span<const ResizePlane> planes, Scratch&) {
  const auto copyRow = ForFormat(plan.format, []<class Sample, PixelType kType>() {
    return &CopyRow<sizeof(Sample) * ChannelsOf(kType), sizeof(Sample) * SamplesOf(kType)>;
  });
  const int64_t rowBytes = plan.columns.count * plan.format.PixelBytes();
  const bool keepsFourth = plan.format.pixelType == PixelType::C4x;
  for (const ResizePlane& plane : planes) {
    const Rows src{static_cast<const char*>(plane.src), plane.srcStep};
    const Rows dst{static_cast<char*>(plane.dst), plane.dstStep};
    for (int64_t y = 0; y < plan.rows.count; ++y) {
      const int32_t row = plan.rows.firstTap[y];
      if (y > 0 && row == plan.rows.firstTap[y - 1] && !keepsFourth) {
        std::memmove(dst[y], dst[y - 1], rowBytes);  // steps are not checked, so rows may overlap
      } else {
        copyRow(src[row], plan.columns.firstTap, dst[y], plan.columns.count);
      }
    }
  }
  return Status::Ok;
}

}  // namespace vorlinde::LEVEL
