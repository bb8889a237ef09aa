// The time of a bilateral filter goes into looking up weights. Both kernels take several adjacent pixels at a time, and
// give each a pointer of its own into the table, moved back by its value: the byte of a neighbour is then the index.
#include "filters/bilateral.h"

#include <algorithm>
#include <cstdlib>

#include "core/samples.h"
#include "vector/arithmetic.h"
#include "vector/convert.h"

// With a sanitizer's checks around each of its hundreds of loads, an unrolled window takes minutes to compile.
#ifdef __SANITIZE_ADDRESS__
#define UNROLLED
#else
#define UNROLLED _Pragma("GCC unroll 12")
#endif

namespace vorlinde::LEVEL {
namespace {

// Hides where a value came from. Compilers would compute the pointers anew for every neighbour, and regroup the sums
// until they run out of registers.
template <class T>
void KeepInRegister(T& value) {
  asm("" : "+r"(value));
}

int Ring(int dx, int dy) { return std::max(std::abs(dx), std::abs(dy)); }

// Any window, in floats. An entry holds the difference beside its weight, which saves converting the neighbour.
class FloatKernel {
 public:
  static constexpr int kBlock = 8;

  FloatKernel(const BilateralState& state, int radiusX, int radiusY)
      : positions_(state.positionWeights), radiusX_(radiusX), radiusY_(radiusY), step_(state.step) {
    float* position = state.positionWeights;
    for (int dy = -radiusY; dy <= radiusY; dy += state.step) {
      for (int dx = -radiusX; dx <= radiusX; dx += state.step) *position++ = state.spaceWeights[Ring(dx, dy)];
    }
    for (int d = -255; d <= 255; ++d) entries_[255 + d] = {state.rangeWeights[d], static_cast<float>(d)};
  }

  template <int kPixels>
  IntLanes<kPixels> Means(Rows<const uint8_t> centre) const {
    const Entry* entries[kPixels];
    for (int j = 0; j < kPixels; ++j) entries[j] = entries_ + 255 - centre[0][j], KeepInRegister(entries[j]);
    const auto centres = LoadAsFloats<kPixels>(centre[0]);
    FloatLanes<kPixels> weights = {}, sums = {};
    const float* position = positions_;
    for (int64_t dy = -radiusY_; dy <= radiusY_; dy += step_) {
      const uint8_t* row = centre[dy];
      for (int64_t dx = -radiusX_; dx <= radiusX_; dx += step_, ++position) {
        for (int k = 0; k < sums.kVectors; ++k) {
          const auto entry = [&](int lane) {
            const int j = (4 * k + lane) % kPixels;
            return entries[j] + row[dx + j];
          };
          const __m128 left = LoadPair(entry(0), entry(1)), right = LoadPair(entry(2), entry(3));
          const __m128 weight = _mm_shuffle_ps(left, right, 0x88) * *position;
          weights[k] += weight;
          sums[k] += (_mm_shuffle_ps(left, right, 0xDD) + centres[k]) * weight;
        }
      }
    }
    for (int k = 0; k < sums.kVectors; ++k) sums[k] = sums[k] / weights[k] + 0.5f;
    return RoundInRange<Rounding::TowardZero, uint8_t>(sums);
  }

 private:
  struct alignas(8) Entry {
    float weight, difference;
  };

  static __m128 LoadPair(const Entry* a, const Entry* b) {
    return _mm_loadh_pi(_mm_castsi128_ps(LoadFirstBytes<8>(a)), reinterpret_cast<const __m64*>(b));
  }

  const float* positions_;
  int64_t radiusX_, radiusY_, step_;
  Entry entries_[511];
};

// Square windows of kRings rings, kStep pixels apart, in integers. For each ring and difference, one 64-bit entry holds
// weight x difference above the weight, so that a neighbour costs a single addition.
template <int kRings, int kStep>
class IntegerKernel {
 public:
  static constexpr int kBlock = 4;

  explicit IntegerKernel(const BilateralState& state) : bits_(state.tag == BilateralState::kTag14Bit ? 14 : 4) {
    for (int ring = 0; ring < kRings; ++ring) {
      float products[256];
      uint16_t weights[256];
      VecMultiplyConstant_F32(state.rangeWeights, state.spaceWeights[(ring + 1) * kStep], products, 256);
      VecConvertToU16_F32(products, weights, 256, RoundingMode::NearestEven, -bits_);
      for (int d = -255; d <= 255; ++d) entries_[ring * kPerRing + 255 + d] = weights[std::abs(d)] * (d * kUpper + 1);
    }
  }

  template <int kPixels>
  IntLanes<kPixels> Means(Rows<const uint8_t> centre) const {
    const int64_t* entries[kPixels];
    int64_t sums[4];
    for (int64_t& sum : sums) sum = 1 << bits_;
    for (int j = 0; j < kPixels; ++j) entries[j] = entries_ + 255 - centre[0][j], KeepInRegister(entries[j]);
    Rows rows{centre[-kRadius], centre.step * kStep};
    UNROLLED
    for (int dy = -kRadius; dy <= kRadius; dy += kStep) {
      KeepInRegister(rows.first);
      UNROLLED
      for (int x = -kRadius; x < kPixels + kRadius; ++x) {
        const size_t neighbour = rows.first[x];  // loaded once for all the pixels
        UNROLLED
        for (int j = 0; j < kPixels; ++j) {
          const int ring = Ring(x - j, dy) / kStep;
          if ((x - j) % kStep != 0 || ring < 1 || ring > kRings) continue;
          sums[j] += entries[j][(ring - 1) * kPerRing + neighbour];
          KeepInRegister(sums[j]);
        }
      }
      if (dy < kRadius) rows.first = rows[1];
    }
    // From the sum of weight x difference to that of weight x neighbour.
    for (int j = 0; j < kPixels; ++j) sums[j] += static_cast<int32_t>(sums[j]) * centre[0][j] * kUpper;
    const __m128 left = _mm_cvtepi32_ps(_mm_set_epi64x(sums[1], sums[0]));
    const __m128 right = _mm_cvtepi32_ps(_mm_set_epi64x(sums[3], sums[2]));
    return {Ints(_mm_cvtps_epi32(_mm_shuffle_ps(left, right, 0xDD) / _mm_shuffle_ps(left, right, 0x88)))};
  }

 private:
  static constexpr int kRadius = kRings * kStep, kPerRing = 511;
  static constexpr int64_t kUpper = int64_t{1} << 32;

  int bits_;
  int64_t entries_[kRings * kPerRing];
};

// Never inlined, so that the tables of only one kernel are on the stack.
template <class Kernel, class... Arguments>
[[gnu::noinline]] void Filter(Rows<const uint8_t> src, Rows<uint8_t> dst, ImageSize size,
                              const Arguments&... arguments) {
  const Kernel kernel(arguments...);
  for (int32_t y = 0; y < size.height; ++y) {
    const uint8_t* in = src[y];
    uint8_t* out = dst[y];
    int64_t x = 0;
    for (; x + Kernel::kBlock <= size.width; x += Kernel::kBlock) {
      StoreSaturated(out + x, kernel.template Means<Kernel::kBlock>({in + x, src.step}));
    }
    for (; x < size.width; ++x) StoreSaturated(out + x, kernel.template Means<1>({in + x, src.step}));
  }
}

void FilterWindow(Rows<const uint8_t> src, Rows<uint8_t> dst, ImageSize size, const BilateralState& state, int radiusX,
                  int radiusY) {
  if constexpr (kFast) {
    const auto is = [&](int radius, int step) { return radiusX == radius && radiusY == radius && state.step == step; };
    if (is(1, 1)) return Filter<IntegerKernel<1, 1>>(src, dst, size, state);
    if (is(2, 1)) return Filter<IntegerKernel<2, 1>>(src, dst, size, state);
    if (is(3, 1)) return Filter<IntegerKernel<3, 1>>(src, dst, size, state);
    if (is(4, 1)) return Filter<IntegerKernel<4, 1>>(src, dst, size, state);
    if (is(2, 2)) return Filter<IntegerKernel<1, 2>>(src, dst, size, state);
    if (is(4, 2)) return Filter<IntegerKernel<2, 2>>(src, dst, size, state);
  }
  Filter<FloatKernel>(src, dst, size, state, radiusX, radiusY);
}

}  // namespace

Status BilateralFilter_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                            FilterMaskSize mask, uint8_t* stateBuffer) {
  if (AnyNull(src, dst, stateBuffer)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (srcStep <= 0 || dstStep <= 0) return Status::BadStep;
  if (mask.IsEmpty()) return Status::BadMaskSize;
  if (stateBuffer[0] != BilateralStateOffset(stateBuffer)) return Status::BadState;
  const auto& state = *reinterpret_cast<const BilateralState*>(stateBuffer + stateBuffer[0]);
  if (state.tag != BilateralState::kTag14Bit && state.tag != BilateralState::kTag4Bit) return Status::BadState;
  const int32_t radiusX = mask.width / 2 / state.step * state.step, radiusY = mask.height / 2 / state.step * state.step;
  if (radiusX > state.radiusX || radiusY > state.radiusY) return Status::BadMaskSize;
  FilterWindow({src, srcStep}, {dst, dstStep}, size, state, radiusX, radiusY);
  return Status::Ok;
}

}  // namespace vorlinde::LEVEL
