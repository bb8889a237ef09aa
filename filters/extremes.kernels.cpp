// One scan finds every extreme. It keeps a block of candidates that all start as the first pixel: a NaN that comes
// first is then in all of them, and a later one gets into none, so the order in which they are merged does not matter.
#include "filters/extremes.h"

#include <cfloat>

#include "core/extrema.h"

namespace vorlinde::LEVEL {
namespace {

// Whole pixels, and whole vectors.
template <PixelType kType>
constexpr int kBlock = kType == PixelType::C3 ? 12 : 16;

// One extreme of each channel while it is searched for.
template <PixelType kType, Extreme kExtreme>
class Candidates {
 public:
  // For C4x only three channels are loaded. The fourth lane of each pixel then starts at the 0 of
  // best_ and takes in fourth samples, but Finish never merges it.
  Candidates(const float* firstPixel, float* result) : result_(result) {
    for (int c = 0; c < kChannels; ++c) best_[c] = Load(firstPixel + c);
    float block[kBlock<kType>];
    for (int i = 0; i < kBlock<kType>; ++i) block[i] = best_[i % kSamples];
    for (int i = 0; i < lanes_.kVectors; ++i) lanes_[i] = _mm_loadu_ps(block + 4 * i);
  }

  void AddBlock(const float* src) {
    // The new sample goes first and the kept one second. The places are not alike: a NaN in the
    // first must lose, and one in the second must stay.
    for (int i = 0; i < lanes_.kVectors; ++i) lanes_[i] = Pick<kExtreme>(_mm_loadu_ps(src + 4 * i), lanes_[i]);
  }

  void AddPixel(const float* src) {
    for (int c = 0; c < kChannels; ++c) best_[c] = Pick<kExtreme>(Load(src + c), best_[c]);
  }

  // Merges the block into best_, which already holds the pixels left over at row ends. If no row
  // filled a block, the lanes are still the first pixel and change nothing.
  void Finish() {
    float block[kBlock<kType>];
    for (int i = 0; i < lanes_.kVectors; ++i) _mm_storeu_ps(block + 4 * i, lanes_[i]);
    for (int i = 0; i < kBlock<kType>; i += kSamples) AddPixel(block + i);
    for (int c = 0; c < kChannels; ++c) Store(result_ + c, best_[c]);
  }

 private:
  static constexpr int kSamples = SamplesOf(kType), kChannels = ChannelsOf(kType);

  FloatLanes<kBlock<kType>> lanes_;
  float best_[kSamples] = {};
  float* result_;
};

// Writes each of kExtremes to the result in the same place.
template <PixelType kType, Extreme... kExtremes, class... Float>
void Scan(Rows<const float> src, int64_t width, int64_t height, Float*... results) {
  const int64_t count = RowSamples(kType, width);
  // The candidates are the lambda's own parameters, one for each extreme, so a search for both
  // walks the image once. Constructing them reads the first pixel, hence the need for at least
  // one.
  [&](auto... candidates) {
    for (int64_t y = 0; y < height; ++y) {
      const float* row = src[y];
      int64_t i = 0;
      // Whole blocks come first and single pixels after, so no load passes the end of the row: 21
      // samples of C1 make one block of 16 and 5 pixels.
      for (; i + kBlock<kType> <= count; i += kBlock<kType>) {
        PrefetchAhead<kBlock<kType>>(row + i);
        (candidates.AddBlock(row + i), ...);
      }
      for (; i < count; i += SamplesOf(kType)) (candidates.AddPixel(row + i), ...);
    }
    (candidates.Finish(), ...);
  }(Candidates<kType, kExtremes>(src[0], results)...);
}

// Scan would read a first pixel that an empty row does not have, so that case is answered here.
// The step can be 0 because only row 0 is used.
template <PixelType kType, Extreme kExtreme>
void ScanRow(const float* src, int64_t width, float* result) {
  if (width > 0) return Scan<kType, kExtreme>({src, 0}, width, 1, result);
  for (int c = 0; c < ChannelsOf(kType); ++c) Store(result + c, kExtreme == Extreme::Min ? FLT_MAX : -FLT_MAX);
}

// Finds the value in one pass and its place in a second, which stops at the first row with a
// match. For rows {5, 2, 7, 2} and {2, 9, 9, 9} the minimum 2 is at column 1, row 0. A NaN result
// matches nothing, so the zeros stay, and they are right: only the very first sample can make the
// result NaN.
template <Extreme kExtreme>
void Locate(Rows<const float> src, int32_t width, int32_t height, float* value, int32_t* column, int32_t* row) {
  Scan<PixelType::C1, kExtreme>(src, width, height, value);
  *column = *row = 0;  // where a NaN is
  for (int32_t y = 0; y < height; ++y) {
    const int32_t x = FindFirstEqual_F32<PixelType::C1>(src[y], width, *value);
    if (x < width) {
      *column = x, *row = y;
      return;
    }
  }
}

// Null pointers are reported before a bad size, and either failure leaves min and max unwritten.
template <PixelType kType>
Status ImageMinMax(const float* src, int32_t srcStep, ImageSize size, float* min, float* max) {
  if (AnyNull(src, min, max)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  ImageMinMaxKernel_F32<kType>(src, srcStep, size.width, size.height, min, max);
  return Status::Ok;
}

template <Extreme kExtreme>
Status VecExtreme(const float* src, int32_t count, float* result) {
  if (AnyNull(src, result)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  // The count is at least 1 here, so ScanRow's branch for empty rows is not taken.
  ScanRow<PixelType::C1, kExtreme>(src, count, result);
  return Status::Ok;
}

}  // namespace

template <PixelType kType>
void ImageMinKernel_F32(const float* src, int32_t srcStep, int64_t width, int64_t height, float* min) {
  Scan<kType, Extreme::Min>({src, srcStep}, width, height, min);
}

template <PixelType kType>
void ImageMaxKernel_F32(const float* src, int32_t srcStep, int64_t width, int64_t height, float* max) {
  Scan<kType, Extreme::Max>({src, srcStep}, width, height, max);
}

template <PixelType kType>
void ImageMinMaxKernel_F32(const float* src, int32_t srcStep, int64_t width, int64_t height, float* min, float* max) {
  Scan<kType, Extreme::Min, Extreme::Max>({src, srcStep}, width, height, min, max);
}

template <PixelType kType>
void RowMin_F32(const float* src, int64_t width, float* min) {
  ScanRow<kType, Extreme::Min>(src, width, min);
}

template <PixelType kType>
void RowMax_F32(const float* src, int64_t width, float* max) {
  ScanRow<kType, Extreme::Max>(src, width, max);
}

// The bound is tested before the load, so a width of 0 reads nothing and gives 0. The index is
// widened before the multiplication, which could exceed 32 bits. With C4, x = 2 reads src[8], the
// same channel two pixels on.
template <PixelType kType>
int32_t FindFirstEqual_F32(const float* src, int32_t width, float value) {
  int32_t x = 0;
  while (x < width && Load(src + int64_t{x} * SamplesOf(kType)) != value) ++x;
  return x;
}

// The header only declares these templates, so a pixel type needs a line below before other files
// can link against it.
#define INSTANTIATE(type)                                                                             \
  template void ImageMinKernel_F32<type>(const float*, int32_t, int64_t, int64_t, float*);            \
  template void ImageMaxKernel_F32<type>(const float*, int32_t, int64_t, int64_t, float*);            \
  template void ImageMinMaxKernel_F32<type>(const float*, int32_t, int64_t, int64_t, float*, float*); \
  template void RowMin_F32<type>(const float*, int64_t, float*);                                      \
  template void RowMax_F32<type>(const float*, int64_t, float*);                                      \
  template int32_t FindFirstEqual_F32<type>(const float*, int32_t, float)
INSTANTIATE(PixelType::C1);
INSTANTIATE(PixelType::C3);
INSTANTIATE(PixelType::C4);
INSTANTIATE(PixelType::C4x);
#undef INSTANTIATE

void ImageMinIndexKernel_F32C1(const float* src, int32_t srcStep, int32_t width, int32_t height, float* min,
                               int32_t* column, int32_t* row) {
  Locate<Extreme::Min>({src, srcStep}, width, height, min, column, row);
}
void ImageMaxIndexKernel_F32C1(const float* src, int32_t srcStep, int32_t width, int32_t height, float* max,
                               int32_t* column, int32_t* row) {
  Locate<Extreme::Max>({src, srcStep}, width, height, max, column, row);
}

Status ImageMinMax_F32C1(const float* src, int32_t srcStep, ImageSize size, float* min, float* max) {
  return ImageMinMax<PixelType::C1>(src, srcStep, size, min, max);
}
// Three floats go to each result, as the fourth sample is no channel of C4x.
Status ImageMinMax_F32C4x(const float* src, int32_t srcStep, ImageSize size, float min[3], float max[3]) {
  return ImageMinMax<PixelType::C4x>(src, srcStep, size, min, max);
}
Status VecMin_F32(const float* src, int32_t count, float* min) { return VecExtreme<Extreme::Min>(src, count, min); }
Status VecMax_F32(const float* src, int32_t count, float* max) { return VecExtreme<Extreme::Max>(src, count, max); }

}  // namespace vorlinde::LEVEL
