/*
 * Fills images with test patterns: ramps along x, y or their product, and rings that get finer
 * away from the centre. The entry points choose the sample type and its conversion or amplitude;
 * shared templates check the arguments and work out one value per pixel, which all four samples
 * get. A ramp along x is computed for one row and copied to those below.
 */
#include "pixel/generators.h"

#include <cmath>
#include <cstring>
#include <numbers>

namespace vorlinde {
namespace {

Status CheckArguments(const void* dst, int32_t dstStep, ImageSize size) {
  if (AnyNull(dst)) return Status::NullPointer;
  if (dstStep <= 0) return Status::BadStep;
  return size.IsEmpty() ? Status::BadSize : Status::Ok;
}

// Sets all four samples of each pixel to valueAt(x, y).
template <class Sample, class ValueAt>
void SetPixels(Sample* dst, int32_t dstStep, ImageSize size, ValueAt valueAt) {
  for (int64_t y = 0; y < size.height; ++y) {
    Sample* row = Rows{dst, dstStep}[y];
    for (int64_t x = 0; x < size.width; ++x) {
      const Sample value = valueAt(x, y);
      for (int s = 0; s < 4; ++s) Store(row + 4 * x + s, value);
    }
  }
}

template <class Sample, class ToSample>
Status GenerateRamp(Sample* dst, int32_t dstStep, ImageSize size, float offset, float slope, RampKind kind,
                    ToSample toSample) {
  const Status status = CheckArguments(dst, dstStep, size);
  if (status != Status::Ok) return status;
  // The index is exact as a float up to 2^24; a larger product of x and y may be rounded.
  const auto ramp = [=](int64_t u) { return toSample(static_cast<float>(u) * slope + offset); };
  switch (kind) {
    case RampKind::AlongX: {
      SetPixels(dst, dstStep, {size.width, 1}, [=](int64_t x, int64_t) { return ramp(x); });
      const Rows rows{dst, dstStep};
      // Rows overlap where the step is shorter than one.
      for (int64_t y = 1; y < size.height; ++y) {
        // The row above was written last, so it is whole even where it overlaps older rows.
        std::memmove(rows[y], rows[y - 1], int64_t{size.width} * 4 * sizeof(Sample));
      }
      break;
    }
    case RampKind::AlongY:
      SetPixels(dst, dstStep, size, [=](int64_t, int64_t y) { return ramp(y); });
      break;
    case RampKind::AlongProduct:
      SetPixels(dst, dstStep, size, [=](int64_t x, int64_t y) { return ramp(x * y); });
      break;
  }
  return Status::Ok;
}

// The sine lies between -1 and 1, the sample between 0 and 2 * amplitude.
template <class Sample>
Status GenerateZonePlate(Sample* dst, int32_t dstStep, ImageSize size, double amplitude) {
  const Status status = CheckArguments(dst, dstStep, size);
  if (status != Status::Ok) return status;
  const double centreX = (size.width - 1) * 0.5, centreY = (size.height - 1) * 0.5;
  SetPixels(dst, dstStep, size, [=](int64_t x, int64_t y) {
    const double dx = static_cast<double>(x) - centreX, dy = static_cast<double>(y) - centreY;
    // At distance r the phase grows by about pi * r / height per pixel. At half the height that is
    // pi / 2, so a wave there is four pixels long.
    const double phase = (dx * dx + dy * dy) * (2 * std::numbers::pi) / (size.height * 4.0);
    return static_cast<Sample>((std::sin(phase) + 1) * amplitude);
  });
  return Status::Ok;
}

}  // namespace

Status GenerateRamp_U8C4(uint8_t* dst, int32_t dstStep, ImageSize size, float offset, float slope, RampKind kind) {
  return GenerateRamp(dst, dstStep, size, offset, slope, kind, [](float v) {
    // Large values are caught before the cast, which is undefined when the result does not fit a
    // byte. A NaN fails both comparisons and gives 0; 2.5 gives 3.
    if (v >= 254.5f) return uint8_t{255};
    return v >= 0 ? static_cast<uint8_t>(v + 0.5f) : uint8_t{0};
  });
}
Status GenerateRamp_F32C4(float* dst, int32_t dstStep, ImageSize size, float offset, float slope, RampKind kind) {
  return GenerateRamp(dst, dstStep, size, offset, slope, kind, [](float v) { return v; });
}

Status GenerateZonePlate_U8C4(uint8_t* dst, int32_t dstStep, ImageSize size) {
  // At the peak of the sine this gives 255.99998, cut to 255; an amplitude of 128 would give 256,
  // which no byte holds.
  return GenerateZonePlate(dst, dstStep, size, 127.99999);
}
Status GenerateZonePlate_F32C4(float* dst, int32_t dstStep, ImageSize size) {
  return GenerateZonePlate(dst, dstStep, size, 0.49999);
}

}  // namespace vorlinde
