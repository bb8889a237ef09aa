// Thresholds and replacement values are repeated until they fill whole vectors, so that every block of a row meets the
// same ones: one vector for pixels of 1 and 4 samples, three for pixels of 3. What is left of a kernel is its rule, a
// choice between vectors.
#include "pixel/threshold.h"

#include <type_traits>

#include "core/map_image.h"

namespace vorlinde::LEVEL {
namespace {

// No level has integer operations on wider vectors, and the order of floats needs them.
template <class T>
using Vector [[gnu::vector_size(16)]] = T;
// A vector holds 16 bytes, 8 int16_t or 4 floats. Apply advances through a block by this count.
template <class T>
inline constexpr int kVector = 16 / sizeof(T);

// One constant per sample of the pixel, laid out like the samples of a block. The constructor
// copies the caller's values, so their array is read before the first row and need not outlive the
// kernel call.
template <class T, PixelType kType>
struct PerSample {
  // Pixels of three samples meet a vector boundary again only after three vectors: 48 bytes are 16
  // pixels, 12 floats are 4. Pixels of 1 or 4 samples do so after every vector.
  static constexpr int kVectors = kType == PixelType::C3 ? 3 : 1;
  static constexpr int kBlock = kVectors * kVector<T>;
  Vector<T> vectors[kVectors];

  explicit PerSample(const T* values) {
    T block[kBlock];
    // For C4x this reads only three values and puts zeros in the fourth places. Whatever a rule
    // makes of those does not matter, as the destination keeps its fourth samples.
    RepeatConstants<kType>(values, block);
    std::memcpy(vectors, block, sizeof vectors);
  }
};

// Every sample becomes rule(sample, constants...), with the constants of its place in the pixel.
template <PixelType kType, class T, class Rule, class... Constants>
void Apply(Rule rule, const T* src, int32_t srcStep, T* dst, int32_t dstStep, ImageSize size, Constants... constants) {
  using Pattern = PerSample<T, kType>;
  // Vector v of the block meets vector v of each constant. That is right only because kBlock is a
  // whole number of pixels, so that each block begins with a first sample. A vector is loaded
  // before its place is written, so `in` may equal `out`.
  const auto operation = [=](T* out, const T* in) {
    for (int v = 0; v < Pattern::kVectors; ++v) {
      const Vector<T> samples = Load(reinterpret_cast<const Vector<T>*>(in + v * kVector<T>));
      Store(reinterpret_cast<Vector<T>*>(out + v * kVector<T>), rule(samples, constants.vectors[v]...));
    }
  };
  // This choice concerns the fourth samples of C4x and keeps the promise of pixel/threshold.h:
  // those of a float destination must not be written, not even with their old value.
  constexpr Fourth kKept = std::is_integral_v<T> ? Fourth::Rewritten : Fourth::Untouched;
  MapImage<kType, Pattern::kBlock, kKept>(size, operation, Rows<T>{dst, dstStep}, Rows<const T>{src, srcStep});
}

// Integers in the order of the samples. A float's bits are in order already if it is positive; if it is negative, its
// magnitude counts downwards.
template <class T>
inline auto Order(Vector<T> samples) {
  // Integer vectors compare correctly as they are, uint8_t as unsigned and int16_t as signed.
  if constexpr (std::is_same_v<T, float>) {
    using Bits = decltype(samples < samples);
    const Bits bits = reinterpret_cast<Bits>(samples);
    // The shift copies the sign into all bits, so only negative samples have their lower 31 bits
    // inverted. +0 stays 0 and -0 becomes -1; -1.0f (0xBF800000) becomes 0xC07FFFFF, which is
    // above -2.0f (0xC0000000) at 0xBFFFFFFF.
    return bits ^ ((bits >> 31) & 0x7FFFFFFF);
  } else {
    return samples;
  }
}

// The first failing check decides the status, and the destination is untouched unless all of them
// pass.
template <class T>
Status ThresholdOutsideValues(const T* src, int32_t srcStep, T* dst, int32_t dstStep, ImageSize size, T lo, T valueLo,
                              T hi, T valueHi) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (srcStep <= 0 || dstStep <= 0) return Status::BadStep;
  // Equal bounds are allowed: then every other value is replaced. A float NaN passes, since
  // comparing it gives false, and the kernel places it by Order: a positive NaN as `hi` lies above
  // infinity, so no number becomes valueHi.
  if (lo > hi) return Status::BadThresholds;
  // The kernel takes the upper bound first, the reverse of this parameter list. Type C1 reads one
  // entry from each pointer, so the addresses of the parameters suffice.
  ThresholdOutsideValuesKernel<T, PixelType::C1>(src, srcStep, dst, dstStep, size, &hi, &valueHi, &lo, &valueLo);
  return Status::Ok;
}

// Null thresholds or values are reported only after a bad size or step.
Status ThresholdValueInPlace(float* data, int32_t step, ImageSize size, const float* thresholds, const float* values,
                             ThresholdSide side) {
  if (AnyNull(data)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  if (step <= 0) return Status::BadStep;
  if (AnyNull(thresholds, values)) return Status::NullPointer;
  ThresholdValueKernel<float, PixelType::C4>(data, step, data, step, size, thresholds, values, side);
  return Status::Ok;
}

}  // namespace

template <class T, PixelType kType>
void ThresholdClampKernel(const T* src, int32_t srcStep, T* dst, int32_t dstStep, ImageSize size, const T* thresholds,
                          ThresholdSide side) {
  // The side is chosen once, outside the loop over the image. Each rule gets its own instance of
  // Apply.
  const auto apply = [&](auto rule) {
    Apply<kType>(rule, src, srcStep, dst, dstStep, size, PerSample<T, kType>(thresholds));
  };
  if (side == ThresholdSide::Above) {
    // The order of the operands decides about NaN: the comparison is false, so the threshold is
    // taken. Written as v > threshold ? threshold : v, it would let NaN through.
    apply([](auto v, auto threshold) { return v < threshold ? v : threshold; });
  } else {
    apply([](auto v, auto threshold) { return v > threshold ? v : threshold; });
  }
}

template <class T, PixelType kType>
void ThresholdValueKernel(const T* src, int32_t srcStep, T* dst, int32_t dstStep, ImageSize size, const T* thresholds,
                          const T* values, ThresholdSide side) {
  const auto apply = [&](auto rule) {
    Apply<kType>(rule, src, srcStep, dst, dstStep, size, PerSample<T, kType>(thresholds), PerSample<T, kType>(values));
  };
  if (side == ThresholdSide::Above) {
    // Here a false comparison keeps the sample, so NaN stays, unlike in ThresholdClampKernel. An
    // equal sample stays too.
    apply([](auto v, auto threshold, auto value) { return v > threshold ? value : v; });
  } else {
    apply([](auto v, auto threshold, auto value) { return v < threshold ? value : v; });
  }
}

template <class T, PixelType kType>
void ThresholdOutsideValuesKernel(const T* src, int32_t srcStep, T* dst, int32_t dstStep, ImageSize size, const T* hi,
                                  const T* valueHi, const T* lo, const T* valueLo) {
  const auto rule = [](auto v, auto hi, auto valueHi, auto lo, auto valueLo) {
    // Both tests look at the original sample, so a valueHi below `lo` is not replaced again. With
    // lo = 10, valueLo = 0, hi = 200 and valueHi = 255, 9 becomes 0, 10 and 200 stay, and 201
    // becomes 255.
    return Order<T>(v) > Order<T>(hi) ? valueHi : Order<T>(v) < Order<T>(lo) ? valueLo : v;
  };
  using Constants = PerSample<T, kType>;
  // The constants must come in the order of the rule's parameters. They all have the same type, so
  // the compiler would not notice a swap.
  Apply<kType>(rule, src, srcStep, dst, dstStep, size, Constants(hi), Constants(valueHi), Constants(lo),
               Constants(valueLo));
}

// The kernel templates are defined only in this file, so other files can link only to the
// combinations instantiated here.
#define VORLINDE_REPLACE(T, type)                                                                             \
  template void ThresholdValueKernel<T, PixelType::type>(const T*, int32_t, T*, int32_t, ImageSize, const T*, \
                                                         const T*, ThresholdSide);
#define VORLINDE_THRESHOLDS(T, type)                                                                                  \
  VORLINDE_REPLACE(T, type)                                                                                           \
  template void ThresholdClampKernel<T, PixelType::type>(const T*, int32_t, T*, int32_t, ImageSize, const T*,         \
                                                         ThresholdSide);                                              \
  template void ThresholdOutsideValuesKernel<T, PixelType::type>(const T*, int32_t, T*, int32_t, ImageSize, const T*, \
                                                                 const T*, const T*, const T*);
// C4 gets ThresholdValueKernel alone. Another kernel in C4 needs a line of its own here.
#define VORLINDE_THRESHOLDS_OF(T) \
  VORLINDE_THRESHOLDS(T, C1)      \
  VORLINDE_THRESHOLDS(T, C3)      \
  VORLINDE_THRESHOLDS(T, C4x)     \
  VORLINDE_REPLACE(T, C4)
VORLINDE_THRESHOLDS_OF(uint8_t)
VORLINDE_THRESHOLDS_OF(int16_t)
VORLINDE_THRESHOLDS_OF(float)
#undef VORLINDE_THRESHOLDS_OF
#undef VORLINDE_THRESHOLDS
#undef VORLINDE_REPLACE

Status ThresholdOutsideValues_U8C1(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                   uint8_t lo, uint8_t valueLo, uint8_t hi, uint8_t valueHi) {
  return ThresholdOutsideValues(src, srcStep, dst, dstStep, size, lo, valueLo, hi, valueHi);
}
Status ThresholdOutsideValues_F32C1(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                                    float lo, float valueLo, float hi, float valueHi) {
  return ThresholdOutsideValues(src, srcStep, dst, dstStep, size, lo, valueLo, hi, valueHi);
}
Status ThresholdOutsideValues_U8C1InPlace(uint8_t* data, int32_t step, ImageSize size, uint8_t lo, uint8_t valueLo,
                                          uint8_t hi, uint8_t valueHi) {
  return ThresholdOutsideValues(data, step, data, step, size, lo, valueLo, hi, valueHi);
}
Status ThresholdOutsideValues_F32C1InPlace(float* data, int32_t step, ImageSize size, float lo, float valueLo, float hi,
                                           float valueHi) {
  return ThresholdOutsideValues(data, step, data, step, size, lo, valueLo, hi, valueHi);
}

// The fourth sample is compared like the others. A threshold of positive infinity leaves a channel
// as it is, because nothing lies above it.
Status ThresholdAboveValue_F32C4InPlace(float* data, int32_t step, ImageSize size, const float thresholds[4],
                                        const float values[4]) {
  return ThresholdValueInPlace(data, step, size, thresholds, values, ThresholdSide::Above);
}
// Here negative infinity is the threshold that leaves a channel unchanged.
Status ThresholdBelowValue_F32C4InPlace(float* data, int32_t step, ImageSize size, const float thresholds[4],
                                        const float values[4]) {
  return ThresholdValueInPlace(data, step, size, thresholds, values, ThresholdSide::Below);
}

}  // namespace vorlinde::LEVEL
