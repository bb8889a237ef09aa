// A region has an interior, whose taps all lie inside the source, and around it a rim, whose taps do not. The interior
// goes to the kernels of all resizes, in as many strips as the work buffer makes necessary.
#include "region_resize/core.h"

#include "region_resize/area.h"
#include "region_resize/rim.h"
#include "region_resize/ring.h"
#include "resize/kernels.h"

namespace vorlinde::LEVEL {
namespace {

// Plans the taps of both axes, runs the kernel over the interior in strips of columns, then fills
// the rim plane by plane. Positions count from the region's first pixel, to which RegionResizeCore
// has already moved `images`. The strips have to do with what PlanTaps leaves of the scratch.
Status Interpolate(const RegionResizePlan& region, ImageSize srcSize, const ResizeImages& images, Scratch& scratch) {
  ResizePlan plan;
  if (const Status status = PlanTaps(region, srcSize, images.format, scratch, &plan); status != Status::Ok) {
    return status;
  }
  const int taps = TapsOf(region.kind);
  // Any count other than 1, 2 or 4 selects Lanczos, while its border below is drawn only for
  // exactly 6. A new kind of interpolation needs an entry in both places.
  ResizeKernel* const kernel = taps == 1   ? ResizeNearest
                               : taps == 2 ? ResizeLinear
                               : taps == 4 ? CubicInterior
                                           : LanczosInterior;
  // The interior comes first: it alone can fail.
  if (const AxisRun rows = plan.rows.Interior(taps); rows.Count() > 0) {
    // Only columns are split; each strip covers all interior rows. If 100 columns need too much
    // memory, 50, 25 and 13 are tried, and the width that fits is kept for the next strips. If
    // there are no interior columns, the kernel is never called and the result is Ok.
    const Status status = ResizeInStrips(plan.columns.Interior(taps), scratch, [&](AxisRun strip, Scratch& rest) {
      // The parts of the plan and the destination must start at the same pixel, so both use
      // strip.begin and rows.begin.
      return kernel({plan.format, plan.columns.Part(strip), plan.rows.Part(rows)},
                    images.From(strip.begin, rows.begin).Planes(), rest);
    });
    if (status != Status::Ok) return status;
  }
  // At most one of these applies, and nearest neighbour has none. They get the whole plan, not a
  // strip of it, and report no status.
  for (const ResizePlane& plane : images.Planes()) {
    if (taps == 2) LinearBorder(plan, plane);
    if (taps == 4) CubicBorder(plan, plane);
    if (taps == 6) LanczosBorder(plan, plane);
  }
  return Status::Ok;
}

// Plans, resizes and then smooths the outline, stopping at the first error. There is no parameter
// for the size of the work buffer: it is taken to hold as many bytes as RegionResizeBufferSize
// reports for the same rectangles, channels and interpolation.
template <ResizeLayout kLayout, class Sample>
Status RegionResize(const Sample* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, Sample* dst,
                    int32_t dstStep, const ImageRect* dstRect, double xFactor, double yFactor, double xShift,
                    double yShift, int32_t interpolation, void* workBuffer) {
  // The number behind the layout's enumerator serves as channel count and as pixel step, so the
  // two must stay equal.
  constexpr int kChannels = static_cast<int>(kLayout);
  // Any sample type longer than one byte counts as F32 here.
  constexpr ResizeSampleType kType = sizeof(Sample) == 1 ? ResizeSampleType::U8 : ResizeSampleType::F32;
  RegionResizePlan plan;
  int32_t workBytes;
  Status status = PrepareRegionResize(src, srcSize, srcRect, dst, dstRect, xFactor, yFactor, xShift, yShift,
                                      interpolation, workBuffer, &plan);
  // workBytes has a value only if this succeeds, so the status is tested before it is used.
  if (status == Status::Ok) status = CountWorkBytes(srcRect, dstRect, kChannels, interpolation, &workBytes);
  if (status != Status::Ok) return status;
  status = RegionResizeCore(src, srcSize, srcStep, dst, dstStep, plan, workBuffer, workBytes, kChannels, kLayout, kType,
                            false);
  // This has to follow the resize, which writes the rectangle without its ring. It gets the rows
  // of the whole destination, not those of the region. Callers of RegionResizeCore do not get this
  // step.
  if (status == Status::Ok) SmoothOutline(plan, Rows{dst, dstStep}, kChannels);
  return status;
}

}  // namespace

Status RegionResizeCore(const void* src, ImageSize srcSize, int32_t srcStep, void* dst, int32_t dstStep,
                        const RegionResizePlan& plan, void* workBuffer, int64_t workBytes, int32_t pixelStep,
                        ResizeLayout layout, ResizeSampleType sampleType, bool planar) {
  if (AnyNull(src, dst, workBuffer)) return Status::NullPointer;
  ResizeImages images;
  const Status status = DescribeImages({src, srcStep, dst, dstStep}, pixelStep, layout, sampleType, planar, &images);
  if (status != Status::Ok) return status;
  Scratch scratch(workBuffer, workBytes);
  // Both functions divide the work to fit the scratch. If even one column does not fit,
  // AverageRegion adds it up in pieces, whereas Interpolate returns NoMemory.
  const auto resize = plan.kind == InterpolationKind::AreaAverage ? AverageRegion : Interpolate;
  return resize(plan, srcSize, images.From(plan.x0, plan.y0), scratch);
}

// `channels` must be that of the function called later: 1 for the C1 functions, 4 for the C4 ones.
Status RegionResizeBufferSize(const ImageRect* srcRect, const ImageRect* dstRect, int32_t channels,
                              int32_t interpolation, int32_t* bufferSize) {
  return CountWorkBytes(srcRect, dstRect, channels, interpolation, bufferSize);
}

Status RegionResize_U8C1(const uint8_t* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, uint8_t* dst,
                         int32_t dstStep, const ImageRect* dstRect, double xFactor, double yFactor, double xShift,
                         double yShift, int32_t interpolation, void* workBuffer) {
  return RegionResize<ResizeLayout::C1>(src, srcSize, srcStep, srcRect, dst, dstStep, dstRect, xFactor, yFactor, xShift,
                                        yShift, interpolation, workBuffer);
}
Status RegionResize_U8C4(const uint8_t* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, uint8_t* dst,
                         int32_t dstStep, const ImageRect* dstRect, double xFactor, double yFactor, double xShift,
                         double yShift, int32_t interpolation, void* workBuffer) {
  return RegionResize<ResizeLayout::C4>(src, srcSize, srcStep, srcRect, dst, dstStep, dstRect, xFactor, yFactor, xShift,
                                        yShift, interpolation, workBuffer);
}
// Floats need no larger work buffer than bytes: the count depends on the channels, not on the
// sample type.
Status RegionResize_F32C1(const float* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, float* dst,
                          int32_t dstStep, const ImageRect* dstRect, double xFactor, double yFactor, double xShift,
                          double yShift, int32_t interpolation, void* workBuffer) {
  return RegionResize<ResizeLayout::C1>(src, srcSize, srcStep, srcRect, dst, dstStep, dstRect, xFactor, yFactor, xShift,
                                        yShift, interpolation, workBuffer);
}
Status RegionResize_F32C4(const float* src, ImageSize srcSize, int32_t srcStep, const ImageRect* srcRect, float* dst,
                          int32_t dstStep, const ImageRect* dstRect, double xFactor, double yFactor, double xShift,
                          double yShift, int32_t interpolation, void* workBuffer) {
  return RegionResize<ResizeLayout::C4>(src, srcSize, srcStep, srcRect, dst, dstStep, dstRect, xFactor, yFactor, xShift,
                                        yShift, interpolation, workBuffer);
}

}  // namespace vorlinde::LEVEL
