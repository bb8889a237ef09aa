#include <cstring>

#include "resize/kernels.h"

namespace vorlinde::LEVEL {
namespace {

// Copies kBytes of every pixel; pixels are `pixelBytes` apart.
template <int kBytes>
void CopyPixels(const ResizePlan& plan, const ResizePlane& plane, int64_t pixelBytes) {
  const int32_t* columns = plan.columns.firstTap.get();
  const int64_t width = plan.columns.count;
  for (int64_t y = 0; y < plan.rows.count; ++y) {
    const char* src = Rows{static_cast<const char*>(plane.src), plane.srcStep}[plan.rows.firstTap[y]];
    char* dst = Rows{static_cast<char*>(plane.dst), plane.dstStep}[y];
#pragma GCC unroll 4
    for (int64_t x = 0; x < width; ++x) {
      std::memcpy(dst + x * pixelBytes, src + columns[x] * pixelBytes, kBytes);
    }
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
