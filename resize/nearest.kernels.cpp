#include <cstring>

#include "core/map_row.h"
#include "core/simd.h"
#include "resize/kernels.h"

namespace vorlinde::LEVEL {
namespace {

// Copies kBytes of every pixel; pixels are `pixelBytes` apart. As a function of its own it has registers to spare.
template <int kBytes>
[[gnu::noinline]] void CopyRow(const char* src, const int32_t* columns, char* dst, int64_t pixels, int64_t pixelBytes) {
  if constexpr (kBytes == 4) {
    const auto gather = [src](uint32_t* out, const int32_t* from) {
      const auto pixel = [&](int i) {
        return _mm_cvtsi32_si128(Load(reinterpret_cast<const int32_t*>(src + from[i] * int64_t{4})));
      };
      StoreBytes(out,
                 _mm_unpacklo_epi64(_mm_unpacklo_epi32(pixel(0), pixel(1)), _mm_unpacklo_epi32(pixel(2), pixel(3))));
    };
    MapRow<4>(pixels, gather, reinterpret_cast<uint32_t*>(dst), columns);
    return;
  }
#pragma GCC unroll 4
  for (int64_t x = 0; x < pixels; ++x) {
    std::memcpy(dst + x * pixelBytes, src + columns[x] * pixelBytes, kBytes);
  }
}

template <int kBytes>
void CopyPixels(const ResizePlan& plan, const ResizePlane& plane, int64_t pixelBytes) {
  const Rows<const char> src{static_cast<const char*>(plane.src), plane.srcStep};
  const Rows<char> dst{static_cast<char*>(plane.dst), plane.dstStep};
  for (int64_t y = 0; y < plan.rows.count; ++y) {
    CopyRow<kBytes>(src[plan.rows.firstTap[y]], plan.columns.firstTap.get(), dst[y], plan.columns.count, pixelBytes);
  }
}

void CopyPixels(const ResizePlan& plan, const ResizePlane& plane) {
  const auto [type, layout, pixelStep] = plan.format;
  const int sampleBytes = type == ResizeSampleType::U8 ? 1 : type == ResizeSampleType::F32 ? 4 : 2;
  switch (sampleBytes * static_cast<int>(layout)) {
    case 1:
      return CopyPixels<1>(plan, plane, 1);
    case 2:
      return CopyPixels<2>(plan, plane, 2);
    case 3:
      return CopyPixels<3>(plan, plane, pixelStep);
    case 4:
      return CopyPixels<4>(plan, plane, 4);
    case 6:
      return CopyPixels<6>(plan, plane, pixelStep * 2);
    case 8:
      return CopyPixels<8>(plan, plane, 8);
    case 12:
      return CopyPixels<12>(plan, plane, pixelStep * 4);
    case 16:
      return CopyPixels<16>(plan, plane, 16);
  }
}

}  // namespace

Status ResizeNearest(const ResizePlan& plan, std::span<const ResizePlane> planes) {
  for (const ResizePlane& plane : planes) CopyPixels(plan, plane);
  return Status::Ok;
}

}  // namespace vorlinde::LEVEL
