// The one loop behind the operations that the object runs itself: a vector operation on every block of samples, with
// the instructions of the base CPU level.
#pragma once

#include "core/map_row.h"
#include "core/simd.h"
#include "object/image_view.h"

namespace vorlinde {

using LEVEL::AllFloats;
using LEVEL::LoadBytes;
using LEVEL::LoadFloats;
using LEVEL::Max;
using LEVEL::Min;
using LEVEL::Select;
using LEVEL::StoreBytes;
using LEVEL::StoreFloats;

// An 8-bit step in float samples.
inline constexpr float kByteUnit = 1 / 255.0f;

// All bits of one 32-bit lane.
inline __m128i LaneMask(int lane) { return _mm_cmpeq_epi32(_mm_setr_epi32(0, 1, 2, 3), _mm_set1_epi32(lane)); }

// Calls operation(dst, src...) for every kBlock samples of the common size of all images; their pixels have `samples`
// samples. The destination may be one of the sources. False if an image has no data or the destination lacks room.
template <int kBlock, class Dst, class Src, class Operation, class... Views>
bool MapPixels(int samples, Operation operation, const ImageView& dst, const Views&... src) {
  const ImageSize size = CommonSize(dst, src...);
  if (AnyNull(dst.data, src.data...) || !dst.CanHold(size, samples * sizeof(Dst))) return false;
  if (size.IsEmpty()) return true;
  const int64_t count = int64_t{size.width} * samples;
  const RowRuns runs = JoinRows(size, RowStep{dst.step, count * int64_t{sizeof(Dst)}},
                                RowStep{src.step, count * int64_t{sizeof(Src)}}...);
  for (int64_t y = 0; y < runs.count; ++y) {
    LEVEL::MapRow<kBlock>(runs.length * samples, operation, Rows{reinterpret_cast<Dst*>(dst.data), dst.step}[y],
                          Rows{reinterpret_cast<const Src*>(src.data), src.step}[y]...);
  }
  return true;
}

}  // namespace vorlinde
