// What every primitive answers.
#pragma once

#include <cstdint>

namespace vorlinde {

// 0 means done; a positive value is a warning; a negative one is an error, found before the first byte was written.
enum class Status : int32_t {
  Ok = 0,

  EmptyDestination = 1,         // the destination rectangle meets nothing of the mapped source; nothing is written
  SqrtOfNegative = 3,           // negative samples became NaN, all others their root
  UnknownCpuType = 21,          // the CPU level stays as it is
  QuadCornerMismatch = 28,      // the fourth corner is not where the other three put it; the warp is done
  RectOutsideSource = 29,       // the source rectangle starts outside the image; nothing is done
  DestinationQuadOutside = 30,  // the mapped source does not meet the destination rectangle; nothing is written
  CacheInfoUnavailable = 36,    // the CPU does not describe its caches
  CacheSizeNotFound = 37,       // the CPU describes no data cache that is known

  NotSupported = -2,  // there is no primitive for this format
  BadArgument = -5,
  BadSize = -6,
  NullPointer = -8,
  NoMemory = -9,
  BadRange = -13,  // the upper end of a value range is not above the lower one
  BadStep = -14,
  BadState = -17,       // a prepared state block does not carry its tag
  BadThresholds = -18,  // the upper threshold is below the lower one
  BadAxis = -21,
  BadInterpolation = -22,
  BadScaleFactor = -23,
  BadMaskSize = -33,
  BadAnchor = -34,  // the anchor lies outside the mask
  BadGammaRange = -49,
  BadCompositionKind = -50,
  ZeroDivisor = -51,
  BadChannelCount = -53,
  SingularTransform = -56,
  RectTooSmall = -57,  // narrower or lower than two pixels
  QuadNotConvex = -58,
  BadChannelIndex = -60,
  MisalignedStep = -108,  // a row step of a float image is not a multiple of 4
  BadNoiseLevel = -125,
  DestinationSizeZero = -201,
  UnsupportedKind = -9999,
};

// True if any of the pointers is null.
template <class... Pointers>
constexpr bool AnyNull(const Pointers*... pointers) {
  return ((pointers == nullptr) || ...);
}

}  // namespace vorlinde
