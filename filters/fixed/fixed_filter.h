// Filters with fixed weights over a window of 3 x 3 or 5 x 5 pixels: derivatives, smoothing and sharpening.
#pragma once

#include "core/cpu_level.h"
#include "core/image.h"

namespace vorlinde {

// Weights lie on the window as they are written, not mirrored. Those of the derivatives are products of two factors:
//
//                      left to right    top to bottom
//   PrewittX           1 0 -1           1 1 1
//   PrewittY           1 1 1            -1 0 1
//   SobelX             1 0 -1           1 2 1
//   SobelY             1 2 1            -1 0 1
//   SobelSecondX       1 -2 1           1 2 1
//   SobelSecondY       1 2 1            1 -2 1
//   ScharrX            -1 0 1           3 10 3
//   ScharrY            3 10 3           -1 0 1
//   SobelX5x5          1 2 0 -2 -1      1 4 6 4 1
//   SobelY5x5          1 4 6 4 1        -1 -2 0 2 1
//   SobelSecondX5x5    1 0 -2 0 1       1 4 6 4 1
//   SobelSecondY5x5    1 4 6 4 1        1 0 -2 0 1
//
// A box filter takes the mean of its window. The others weigh it like this:
//
//   HighPass3x3    8 in the centre, -1 around it
//   HighPass5x5    24 in the centre, -1 around it
//   Sharpen3x3     16 in the centre, -1 around it, divided by 8
//
//   Gauss3x3, / 16    Gauss5x5, / 571       Laplace5x5
//   1 2 1              2  7  12  7  2       -1 -3 -4 -3 -1
//   2 4 2              7 31  52 31  7       -3  0  6  0 -3
//   1 2 1             12 52 127 52 12       -4  6 20  6 -4
//                      7 31  52 31  7       -3  0  6  0 -3
//                      2  7  12  7  2       -1 -3 -4 -3 -1
enum class FixedFilterKind : int32_t {
  PrewittX,
  PrewittY,
  SobelX,
  SobelY,
  SobelSecondX,
  SobelSecondY,
  ScharrX,
  ScharrY,
  HighPass3x3,
  Gauss3x3,
  Sharpen3x3,
  Box3x3,
  SobelX5x5,
  SobelY5x5,
  SobelSecondX5x5,
  SobelSecondY5x5,
  Laplace5x5,
  Gauss5x5,
  HighPass5x5,
  Box5x5,
};

// `src` is the pixel under the first one of the destination. The caller supplies a border around the source: one pixel
// for 3 x 3 windows, two for 5 x 5. The images must not overlap. Steps are any number of bytes, of either sign. Nothing
// is allocated.
//
// These layouts are served ("all": C1, C3, C4 and C4x):
//
//                                                 U8, S16   U16       F32       U8ToS16     S8ToS16
//   PrewittX, PrewittY, Sharpen3x3, HighPass5x5   all       -         all       -           -
//   SobelX, SobelY, HighPass3x3                   all       -         all       C1          C1
//   the other Sobel kinds, ScharrX, ScharrY       -         -         C1        C1          C1
//   Laplace5x5                                    all       -         all       C1, C3, C4  C1
//   Gauss3x3, Gauss5x5                            all       all       all       -           -
//   Box3x3, Box5x5                                not C4    not C4    not C4    -           -
//
// An integer result is the exact quotient, rounded to nearest with ties to even whatever the caller's rounding mode,
// and limited to the range of its type: an 8-bit derivative keeps only its positive part. Floats are added in the order
// that filters/fixed/taps.h states and multiplied by the float nearest to 1 / divisor; each window has its own sum.
//
// The fourth samples of a C4x destination are kept: those of U8 and S16 may be written back with their own value, those
// of U16 and F32 stay untouched. Those of the source are read, to no effect. In both images the last one of a row is
// never touched.
//
// Checks: null pointers; size; kind and layout (NotSupported); steps, whose magnitude has to hold the whole pixels of a
// row, in the source with its border.
VORLINDE_EACH_LEVEL(Status FixedFilter_U8(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep,
                                          ImageSize size, FixedFilterKind kind, PixelType layout);
                    Status FixedFilter_S16(const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep,
                                           ImageSize size, FixedFilterKind kind, PixelType layout);
                    Status FixedFilter_U16(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep,
                                           ImageSize size, FixedFilterKind kind, PixelType layout);
                    Status FixedFilter_F32(const float* src, int32_t srcStep, float* dst, int32_t dstStep,
                                           ImageSize size, FixedFilterKind kind, PixelType layout);
                    Status FixedFilter_U8ToS16(const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep,
                                               ImageSize size, FixedFilterKind kind, PixelType layout);
                    Status FixedFilter_S8ToS16(const int8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep,
                                               ImageSize size, FixedFilterKind kind, PixelType layout);)
VORLINDE_DISPATCH(FixedFilter_U8);
VORLINDE_DISPATCH(FixedFilter_S16);
VORLINDE_DISPATCH(FixedFilter_U16);
VORLINDE_DISPATCH(FixedFilter_F32);
VORLINDE_DISPATCH(FixedFilter_U8ToS16);
VORLINDE_DISPATCH(FixedFilter_S8ToS16);

}  // namespace vorlinde
