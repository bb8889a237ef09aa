// A pixel is one vector: each of its three samples, spread over all lanes, is multiplied by its column of the matrix.
// Bytes are faster four pixels at a time, with a vector for each sample.
#include "color/color_matrix.h"

#include <limits>
#include <type_traits>

#include "color/mix.h"
#include "color/pixels.h"
#include "core/fp_control.h"
#include "core/simd.h"

namespace vorlinde::LEVEL {
namespace {

struct ColorMatrixColumns {
  __m128 of[4];
  explicit ColorMatrixColumns(const ColorMatrix3x4& matrix) {
    for (int k = 0; k < 4; ++k) of[k] = _mm_setr_ps(matrix.rows[0][k], matrix.rows[1][k], matrix.rows[2][k], 0);
  }
};

template <class T>
T* Advance(T* address, int64_t bytes) {
  return Rows{address, bytes}[1];
}

// Limits samples to the range of their type and rounds them. What is not a number becomes 0.
template <class Sample>
__m128i ToIntegers(__m128 samples) {
  using Limits = std::numeric_limits<Sample>;
  if constexpr (Limits::min() < 0) samples = _mm_and_ps(samples, _mm_cmpord_ps(samples, samples));
  // In bytes, the float next above one half counts as a half: what it has more is lost when a half is added.
  if constexpr (sizeof(Sample) == 1) samples = samples + 0.5f - 0.5f;
  return _mm_cvtps_epi32(_mm_min_ps(_mm_max_ps(samples, _mm_set1_ps(Limits::min())), _mm_set1_ps(Limits::max())));
}

template <class Sample>
void StoreSamples(Sample* dst, const int64_t planes[2], __m128 samples) {
  if constexpr (std::is_same_v<Sample, float>) {
    Store(dst, _mm_cvtss_f32(samples));
    Store(Advance(dst, planes[0]), _mm_cvtss_f32(_mm_shuffle_ps(samples, samples, 1)));
    Store(Advance(dst, planes[1]), _mm_cvtss_f32(_mm_movehl_ps(samples, samples)));
  } else {
    const __m128i integers = ToIntegers<Sample>(samples);
    Store(dst, static_cast<Sample>(_mm_cvtsi128_si32(integers)));
    Store(Advance(dst, planes[0]), static_cast<Sample>(_mm_extract_epi16(integers, 2)));
    Store(Advance(dst, planes[1]), static_cast<Sample>(_mm_extract_epi16(integers, 4)));
  }
}

// Pixels are kSamples samples apart.
template <int kSamples, class Sample>
inline void MixRow(const Sample* src, Sample* dst, ColorMatrixPlaneOffsets offsets, int64_t pixels,
                   const ColorMatrixColumns& columns) {
  const auto sample = [](const Sample* address) { return _mm_set1_ps(static_cast<float>(Load(address))); };
#pragma GCC unroll 4
  for (int64_t i = 0; i < pixels * kSamples; i += kSamples) {
    const __m128 s0 = sample(src + i);
    const __m128 s1 = sample(Advance(src + i, offsets.src[0]));
    const __m128 s2 = sample(Advance(src + i, offsets.src[1]));
    StoreSamples(dst + i, offsets.dst, Mix(columns.of, s0, s1, s2));
  }
}

struct MixBytes {
  __m128 rows[3][4];

  explicit MixBytes(const ColorMatrix3x4& matrix) {
    for (int c = 0; c < 3; ++c) {
      for (int k = 0; k < 4; ++k) rows[c][k] = _mm_set1_ps(matrix.rows[c][k]);
    }
  }
  __m128i operator()(__m128i pixels) const {
    const __m128 s0 = _mm_cvtepi32_ps(GetSample<0>(pixels)), s1 = _mm_cvtepi32_ps(GetSample<1>(pixels)),
                 s2 = _mm_cvtepi32_ps(GetSample<2>(pixels));
    const auto mix = [=](const __m128(&row)[4]) { return ToIntegers<uint8_t>(Mix(row, s0, s1, s2)); };
    return JoinSamples(mix(rows[0]), mix(rows[1]), mix(rows[2]));
  }
};

}  // namespace

template <int kSamples, class Sample>
void ColorMatrixRow(const Sample* src, Sample* dst, int64_t pixels, const ColorMatrix3x4& matrix) {
  if constexpr (std::is_same_v<Sample, uint8_t>) {
    using Pixels = Pixel<kSamples>;
    MapPixels(reinterpret_cast<const Pixels*>(src), reinterpret_cast<Pixels*>(dst), pixels, MixBytes(matrix));
  } else {
    constexpr int64_t kBytes = sizeof(Sample);
    constexpr ColorMatrixPlaneOffsets kOffsets{{kBytes, 2 * kBytes}, {kBytes, 2 * kBytes}};
    MixRow<kSamples>(src, dst, kOffsets, pixels, ColorMatrixColumns(matrix));
  }
}

template <class Sample>
void ColorMatrixPlanarRow(const Sample* src, Sample* dst, const ColorMatrixPlaneOffsets& offsets, int64_t pixels,
                          const ColorMatrix3x4& matrix) {
  MixRow<1>(src, dst, offsets, pixels, ColorMatrixColumns(matrix));
}

namespace {

template <class Sample>
Status ColorMatrixImage(const Sample* src, int32_t srcStep, Sample* dst, int32_t dstStep, ImageSize size,
                        const ColorMatrix3x4* matrix) {
  if (AnyNull(src, dst, matrix)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (srcStep <= 0 || dstStep <= 0) return Status::BadStep;
  for (int64_t y = 0; y < size.height; ++y) {
    ColorMatrixRow<4>(Rows{src, srcStep}[y], Rows{dst, dstStep}[y], size.width, *matrix);
  }
  return Status::Ok;
}

}  // namespace

Status ColorMatrix_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                          const ColorMatrix3x4* matrix) {
  return ColorMatrixImage(src, srcStep, dst, dstStep, size, matrix);
}
Status ColorMatrix_F32C4xInPlace(float* data, int32_t step, ImageSize size, const ColorMatrix3x4* matrix) {
  return ColorMatrixImage(data, step, data, step, size, matrix);
}
Status ColorMatrix_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                         const ColorMatrix3x4* matrix) {
  const MxcsrScope scope = RoundToNearest();
  return ColorMatrixImage(src, srcStep, dst, dstStep, size, matrix);
}

#define VORLINDE_COLOR_MATRIX_ROWS(Sample)                                                            \
  template void ColorMatrixRow<3>(const Sample*, Sample*, int64_t, const ColorMatrix3x4&);            \
  template void ColorMatrixRow<4>(const Sample*, Sample*, int64_t, const ColorMatrix3x4&);            \
  template void ColorMatrixPlanarRow(const Sample*, Sample*, const ColorMatrixPlaneOffsets&, int64_t, \
                                     const ColorMatrix3x4&);
VORLINDE_COLOR_MATRIX_ROWS(float)
VORLINDE_COLOR_MATRIX_ROWS(uint8_t)
VORLINDE_COLOR_MATRIX_ROWS(uint16_t)
VORLINDE_COLOR_MATRIX_ROWS(int16_t)
#undef VORLINDE_COLOR_MATRIX_ROWS

}  // namespace vorlinde::LEVEL
