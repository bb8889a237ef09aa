// The buffer of a state holds, with gaps for alignment: the offset of the state in one byte, the state, 511 range
// weights and a spare float, the space weights and a spare float, and the room for a window's weights.
#include "filters/bilateral.h"

#include <algorithm>
#include <cmath>
#include <new>

#include "core/memory.h"
#include "vector/exponential.h"

namespace vorlinde {
namespace {

constexpr int32_t kMostDistance = 255;

bool IsKnown(BilateralKind kind) { return kind == BilateralKind::Weights14Bit || kind == BilateralKind::Weights4Bit; }

float* TableFrom(void* address) { return reinterpret_cast<float*>(AlignedUp<16>(static_cast<uint8_t*>(address))); }

// Fills centre[-radius] to centre[radius]: exp(-k^2 / (2 variance)) at the multiples k of `step` up to `reach`, else 0.
void FillGaussian(float* centre, int32_t radius, int32_t reach, int32_t step, float variance) {
  const float factor = -0.5f / variance;
  centre[0] = 0;  // also if the factor is infinite
  for (int32_t k = 1; k <= radius; ++k) centre[k] = static_cast<float>(k * k) * factor;
  L0::VecExp_F32InPlace(centre, radius + 1);
  for (int32_t k = 1; k <= radius; ++k) {
    if (k > reach || k % step != 0) centre[k] = 0;
    centre[-k] = centre[k];
  }
}

}  // namespace

Status BilateralStateSize(BilateralKind kind, ImageSize size, FilterMaskSize mask, int32_t* bytes) {
  if (AnyNull(bytes)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (mask.IsEmpty()) return Status::BadMaskSize;
  if (!IsKnown(kind)) return Status::UnsupportedKind;
  constexpr int32_t kFixedBytes = 2165;  // all that does not depend on the mask
  const int64_t positionWeights = (int64_t{mask.width} * mask.height + 3) & ~3;
  const int64_t spaceWeights = (std::max(mask.width, mask.height) - 1) / 2 * 2 + 1;
  if (positionWeights + spaceWeights > (INT32_MAX - kFixedBytes) / 4) return Status::BadMaskSize;
  *bytes = static_cast<int32_t>(4 * (positionWeights + spaceWeights) + kFixedBytes);
  return Status::Ok;
}

Status InitBilateralState(BilateralKind kind, FilterMaskSize mask, float rangeVariance, float spaceVariance,
                          int32_t step, uint8_t* buffer) {
  if (AnyNull(buffer)) return Status::NullPointer;
  if (mask.IsEmpty()) return Status::BadMaskSize;
  if (!(rangeVariance > 0 && spaceVariance > 0 && step > 0)) return Status::BadArgument;
  if (!IsKnown(kind)) return Status::UnsupportedKind;
  const int32_t radiusX = (mask.width - 1) / 2 / step * step, radiusY = (mask.height - 1) / 2 / step * step;
  const int32_t radius = std::max(radiusX, radiusY);
  if (radius > kMostDistance) return Status::BadMaskSize;

  buffer[0] = BilateralStateOffset(buffer);
  uint8_t* state = buffer + buffer[0];
  float* range = TableFrom(state + sizeof(BilateralState)) + kMostDistance;
  float* space = range + kMostDistance + 2 + radius;
  const double cells = static_cast<double>(mask.width) * mask.height;
  const double root = std::sqrt(rangeVariance * (std::log(cells) + 6.3) * 1.42);
  const auto reach = static_cast<int32_t>(std::min<double>(root, kMostDistance));
  FillGaussian(range, kMostDistance, reach, 1, rangeVariance);
  FillGaussian(space, radius, reach, step, spaceVariance);
  const int32_t tag = kind == BilateralKind::Weights14Bit ? BilateralState::kTag14Bit : BilateralState::kTag4Bit;
  new (state) BilateralState{tag, kind, radiusX, radiusY, range, space, step, TableFrom(space + radius + 2)};
  return Status::Ok;
}

}  // namespace vorlinde
