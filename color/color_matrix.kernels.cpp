// A pixel is one vector: each of its three samples, spread over all lanes, is multiplied by its column of the matrix.
// Bytes are faster four pixels at a time, with a vector for each sample.
#include "color/color_matrix.h"

#include <type_traits>

#include "color/mix.h"
#include "color/pixels.h"
#include "core/fp_control.h"
#include "core/samples.h"

namespace vorlinde::LEVEL {
namespace {

// The spare lane repeats the last row: a weight of 0 there would make an invalid operation of an infinite sample.
struct ColorMatrixColumns {
  // of[0] to of[2] hold the weights of the samples 0 to 2, of[3] the constants.
  __m128 of[4];
  explicit ColorMatrixColumns(const ColorMatrix3x4& matrix) {
    const auto& rows = matrix.rows;
    // Lane c belongs to row c, so the result has its samples in the order in which they are
    // stored.
    for (int k = 0; k < 4; ++k) of[k] = _mm_setr_ps(rows[0][k], rows[1][k], rows[2][k], rows[2][k]);
  }

  template <class Sample>
  __m128 Times(const Sample* s0, const Sample* s1, const Sample* s2) const {
    // Three separate loads serve interleaved and planar images alike, and a fourth sample is not
    // touched.
    return AsWritten(Mix(of, _mm_set1_ps(Load(s0)), _mm_set1_ps(Load(s1)), _mm_set1_ps(Load(s2))));
  }
};

// Row 1 of an image with a step of `bytes` begins that many bytes further on, so the offset counts
// bytes and not elements of T.
template <class T>
T* Advance(T* address, int64_t bytes) {
  return Rows{address, bytes}[1];
}

// In bytes, the float next above one half counts as a half: what it has more is lost when a half is added.
__m128 WithHalfAddedAndTaken(__m128 samples) { return samples + 0.5f - 0.5f; }

// Stores three samples. As an integer, what is not a number becomes 0.
template <class Sample>
void StoreMixed(Sample* dst, __m128 samples) {
  // A comparison of a value with itself is unordered just for NaN; its mask is then 0 and clears
  // the lane.
  if constexpr (std::is_same_v<Sample, int16_t>) samples = _mm_and_ps(samples, _mm_cmpord_ps(samples, samples));
  // With rounding to nearest, 0.50000006 + 0.5 becomes 1, so 0.5 comes back, which goes to the
  // even 0 instead of 1. MixBytes does the same, so planar bytes follow the same rule.
  if constexpr (std::is_same_v<Sample, uint8_t>) samples = WithHalfAddedAndTaken(samples);
  StoreRounded<Rounding::NearestEven>(dst, FloatLanes<3>{samples});
}

// Here a lane is a pixel, not a sample as in ColorMatrixColumns, so each number of the matrix
// fills a vector of its own.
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
    // Makes one result sample for four pixels. The source samples are all unpacked before, as each
    // row needs all three.
    const auto mix = [=](const __m128(&row)[4]) {
      const __m128 mixed = WithHalfAddedAndTaken(Mix(row, s0, s1, s2));
      // The limits come before the conversion: a float beyond the range of int32_t would turn into
      // the most negative integer and end as 0 instead of 255. The conversion itself follows the
      // rounding mode of the thread.
      return _mm_cvtps_epi32(Min(Max(mixed, _mm_setzero_ps()), _mm_set1_ps(255)));
    };
    return JoinSamples(mix(rows[0]), mix(rows[1]), mix(rows[2]));
  }
};

}  // namespace

// Bytes go through MapPixels with several pixels per step; other samples take one vector per
// pixel.
template <PixelType kType, class Sample>
void ColorMatrixRow(const Sample* src, Sample* dst, int64_t pixels, const ColorMatrix3x4& matrix) {
  if constexpr (std::is_same_v<Sample, uint8_t>) {
    MapPixels<kType>(src, dst, pixels, MixBytes(matrix));
  } else {
    const ColorMatrixColumns columns(matrix);
    // `i` counts samples, so pixels of type C4x step over their fourth one.
    constexpr int kSamples = SamplesOf(kType);
#pragma GCC unroll 4
    for (int64_t i = 0; i < pixels * kSamples; i += kSamples) {
      StoreMixed(dst + i, columns.Times(src + i, src + i + 1, src + i + 2));
    }
  }
}

// Works like the interleaved row, but fetches the three samples of a pixel from three planes, one
// pixel at a time for bytes too.
template <class Sample>
void ColorMatrixPlanarRow(const Sample* src, Sample* dst, const ColorMatrixPlaneOffsets& offsets, int64_t pixels,
                          const ColorMatrix3x4& matrix) {
  const ColorMatrixColumns columns(matrix);
  const Sample *src1 = Advance(src, offsets.src[0]), *src2 = Advance(src, offsets.src[1]);
  Sample* const planes[3] = {dst, Advance(dst, offsets.dst[0]), Advance(dst, offsets.dst[1])};
  for (int64_t x = 0; x < pixels; ++x) {
    // The results wait here until all three are done, then go to their planes. The source samples
    // have been read by then, so source and destination may be the same planes.
    Sample mixed[3];
    StoreMixed(mixed, columns.Times(src + x, src1 + x, src2 + x));
    for (int c = 0; c < 3; ++c) Store(planes[c] + x, mixed[c]);
  }
}

namespace {

// Holds the checks for the public functions, since the row kernels have none, and then goes row by
// row.
template <class Sample>
Status ColorMatrixImage(const Sample* src, int32_t srcStep, Sample* dst, int32_t dstStep, ImageSize size,
                        const ColorMatrix3x4* matrix) {
  if (AnyNull(src, dst, matrix)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (srcStep <= 0 || dstStep <= 0) return Status::BadStep;
  for (int64_t y = 0; y < size.height; ++y) {
    ColorMatrixRow<PixelType::C4x>(Rows{src, srcStep}[y], Rows{dst, dstStep}[y], size.width, *matrix);
  }
  return Status::Ok;
}

}  // namespace

Status ColorMatrix_F32C4x(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                          const ColorMatrix3x4* matrix) {
  return ColorMatrixImage(src, srcStep, dst, dstStep, size, matrix);
}
// Source and destination coincide; that works because a pixel is read in full before its result is
// stored.
Status ColorMatrix_F32C4xInPlace(float* data, int32_t step, ImageSize size, const ColorMatrix3x4* matrix) {
  return ColorMatrixImage(data, step, data, step, size, matrix);
}
Status ColorMatrix_U8C4x(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                         const ColorMatrix3x4* matrix) {
  // MixBytes rounds the way the thread does, so the mode is set for the whole image. The object
  // needs its name: a temporary would be gone before the first row.
  const MxcsrScope scope = RoundToNearest();
  return ColorMatrixImage(src, srcStep, dst, dstStep, size, matrix);
}

// The bodies of the templates are in this file, so each combination that other files use has to be
// instantiated here. A further sample type needs a line of its own below.
#define VORLINDE_COLOR_MATRIX_ROWS(Sample)                                                              \
  template void ColorMatrixRow<PixelType::C3>(const Sample*, Sample*, int64_t, const ColorMatrix3x4&);  \
  template void ColorMatrixRow<PixelType::C4x>(const Sample*, Sample*, int64_t, const ColorMatrix3x4&); \
  template void ColorMatrixPlanarRow(const Sample*, Sample*, const ColorMatrixPlaneOffsets&, int64_t,   \
                                     const ColorMatrix3x4&);
VORLINDE_COLOR_MATRIX_ROWS(float)
VORLINDE_COLOR_MATRIX_ROWS(uint8_t)
VORLINDE_COLOR_MATRIX_ROWS(uint16_t)
VORLINDE_COLOR_MATRIX_ROWS(int16_t)
#undef VORLINDE_COLOR_MATRIX_ROWS

}  // namespace vorlinde::LEVEL
