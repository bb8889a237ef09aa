// Runs the passes of a fixed filter down an image, in strips so narrow that the work rows lie on the stack and stay in
// the first cache. A plan names the passes of a kind; the two loops only call them, so they exist once for each type.
#include "filters/fixed/fixed_filter.h"

#include <algorithm>
#include <cstdlib>

#include "core/fp_control.h"
#include "filters/fixed/passes.h"

namespace vorlinde::LEVEL {
namespace {

using namespace fixed;

// Sets of layouts, a bit for each.
constexpr unsigned Only(PixelType layout) { return 1u << static_cast<int>(layout); }
constexpr unsigned kC1 = Only(PixelType::C1);
constexpr unsigned kNotC4 = kC1 | Only(PixelType::C3) | Only(PixelType::C4x);
constexpr unsigned kNotC4x = kC1 | Only(PixelType::C3) | Only(PixelType::C4);
constexpr unsigned kAll = kNotC4 | kNotC4x;

template <class Src, class Dst>
struct Plan {
  using Work = WorkOf<Src>;

  unsigned layouts = 0;
  int radius = 0;

  // Columns first. Without an update, every row gets fresh column sums.
  void (*column)(const Src* top, Work* dst, int64_t count, int64_t rowStep) = nullptr;
  void (*update)(const Src* top, Work* dst, int64_t count, int64_t rowStep) = nullptr;
  void (*row)(const Work* src, Dst* dst, int64_t count, int64_t pitch, int64_t rowStep) = nullptr;
  void (*fused)(const Src* centre, const Work* sums, Dst* dst, int64_t count, int64_t pitch, int64_t rowStep) = nullptr;

  // Or rows first.
  void (*sourceRow)(const Src* src, Work* dst, int64_t count, int64_t pitch, int64_t rowStep) = nullptr;
  void (*profiles)(const Src* src, Work* outer, Work* inner, Work* middle, int64_t count, int64_t pitch,
                   int64_t rowStep) = nullptr;
  void (*combine)(const Work* const (&rows)[5], Dst* dst, int64_t count, int64_t rowStep) = nullptr;

  // Separable takes the taps across, then those down. A Cell has the layouts of U8 and S16, U16, F32, U8ToS16, S8ToS16.
  static constexpr Plan Of(FixedFilterKind kind) {
    using Kind = FixedFilterKind;
    switch (kind) {
        // clang-format off
      case Kind::PrewittX:        return Separable<Diff, Sum111,          Cell(kAll, 0, kAll, 0, 0)>();
      case Kind::PrewittY:        return Separable<Sum111, DiffNeg,       Cell(kAll, 0, kAll, 0, 0)>();
      case Kind::SobelX:          return Separable<Diff, Sum121,          Cell(kAll, 0, kAll, kC1, kC1)>();
      case Kind::SobelY:          return Separable<Sum121, DiffNeg,       Cell(kAll, 0, kAll, kC1, kC1)>();
      case Kind::SobelSecondX:    return Separable<SecondDiff, Sum121,    Cell(0, 0, kC1, kC1, kC1)>();
      case Kind::SobelSecondY:    return Separable<Sum121, SecondDiff,    Cell(0, 0, kC1, kC1, kC1)>();
      case Kind::ScharrX:         return Separable<DiffNeg, Scharr,       Cell(0, 0, kC1, kC1, kC1)>();
      case Kind::ScharrY:         return Separable<Scharr, DiffNeg,       Cell(0, 0, kC1, kC1, kC1)>();
      case Kind::SobelX5x5:       return Separable<Diff5, Sum14641,       Cell(0, 0, kC1, kC1, kC1)>();
      case Kind::SobelY5x5:       return Separable<Sum14641, Diff5Neg,    Cell(0, 0, kC1, kC1, kC1)>();
      case Kind::SobelSecondX5x5: return Separable<SecondDiff5, Sum14641, Cell(0, 0, kC1, kC1, kC1)>();
      case Kind::SobelSecondY5x5: return Separable<Sum14641, SecondDiff5, Cell(0, 0, kC1, kC1, kC1)>();
      case Kind::HighPass3x3:     return Fused<HighPass3x3,               Cell(kAll, 0, kAll, kC1, kC1)>();
      case Kind::HighPass5x5:     return Fused<HighPass5x5,               Cell(kAll, 0, kAll, 0, 0)>();
      case Kind::Sharpen3x3:      return Fused<Sharpen3x3,                Cell(kAll, 0, kAll, 0, 0)>();
      case Kind::Gauss3x3:        return Fused<Gauss3x3,                  Cell(kAll, kAll, kAll, 0, 0)>();
      case Kind::Box3x3:          return Fused<Box3x3,                    Cell(kNotC4, kNotC4, kNotC4, 0, 0)>();
      case Kind::Box5x5:          return Fused<Box5x5,                    Cell(kNotC4, kNotC4, kNotC4, 0, 0)>();
      case Kind::Gauss5x5:        return Profiled<Gauss5x5,               Cell(kAll, kAll, kAll, 0, 0)>();
      case Kind::Laplace5x5:      return Profiled<Laplace5x5,             Cell(kAll, 0, kAll, kNotC4x, kC1)>();
        // clang-format on
    }
    return {};
  }

  constexpr bool Serves(PixelType layout) const {
    return layout >= PixelType::C1 && layout <= PixelType::C4x && (layouts & Only(layout)) != 0;
  }

  // Of the layouts that a kind has for each type, those for this one. Without any, its passes are not compiled.
  static constexpr unsigned Cell(unsigned u8OrS16, unsigned u16, unsigned f32, unsigned u8ToS16, unsigned s8ToS16) {
    if (!std::is_same_v<Src, Dst>) return std::is_signed_v<Src> ? s8ToS16 : u8ToS16;
    return std::is_same_v<Src, float> ? f32 : std::is_same_v<Src, uint16_t> ? u16 : u8OrS16;
  }

  template <class Across, class Down, unsigned kLayouts>
  static constexpr Plan Separable() {
    Plan plan{kLayouts, Across::kTaps / 2};
    if constexpr (kLayouts != 0 && Across::kTaps == 3) {
      plan.column = FixedColumnPass<Down, Src>;
      plan.row = FixedRowPass<Across, Work, Dst>;
    } else if constexpr (kLayouts != 0) {
      plan.sourceRow = FixedRowPass<Across, Src, Work>;
      plan.combine = FixedCombine<Down, Work, Dst>;
    }
    return plan;
  }

  template <class Filter, unsigned kLayouts>
  static constexpr Plan Fused() {
    Plan plan{kLayouts, Filter::kTaps / 2};
    if constexpr (kLayouts != 0) {
      plan.column = FixedColumnPass<typename Filter::Column, Src>;
      plan.fused = FixedFusedPass<Filter, Src, Dst>;
      // Floats do not slide: an infinity or a huge sample would spoil the sums of all rows below it.
      if constexpr (Filter::kTaps == 5 && std::is_integral_v<Src>) plan.update = FixedColumnPass<Sum11111Update, Src>;
    }
    return plan;
  }

  template <class Filter, unsigned kLayouts>
  static constexpr Plan Profiled() {
    Plan plan{kLayouts, Filter::kTaps / 2};
    if constexpr (kLayouts != 0) {
      plan.profiles = FixedProfilePass<Filter, Src>;
      plan.combine = FixedCombine<Filter, Work, Dst>;
    }
    return plan;
  }
};

// The samples of a strip, and a work row with room for the 16 samples by which their windows may be wider.
template <class Work>
constexpr int64_t kStripSamples = 2048 / sizeof(Work);
template <class Work>
using WorkRow = Work[kStripSamples<Work> + 64 / sizeof(Work)];

// The samples `first` to `first + count - 1` of every row of the destination.
template <class Src, class Dst>
struct Strip {
  Rows<const Src> src;  // from the top left sample of the image's first window
  Rows<Dst> dst;
  ImageSize size;
  PixelType layout;
  int64_t first;
  int64_t count;

  // Fills a row of the strip with what pass(row, rowStep) writes.
  void Write(int64_t y, auto pass) const {
    if (layout != PixelType::C4x) return pass(dst[y] + first, dst.step);
    alignas(64) Dst results[kStripSamples<WorkOf<Src>>];
    pass(results, 0);
    FixedKeepFourth(results, dst[y] + first, count, dst.step);
  }
};

template <class Src, class Dst>
void RunColumnsFirst(const Plan<Src, Dst>& plan, const Strip<Src, Dst>& strip) {
  using Work = WorkOf<Src>;
  const int64_t pitch = SamplesOf(strip.layout), border = plan.radius * pitch;
  // A part of a block costs more than a whole one, so the sums also cover some columns of a neighbouring strip.
  const int64_t wholeBlocks = (strip.count + 2 * border + kBlockOf<Work> - 1) / kBlockOf<Work> * kBlockOf<Work>;
  const int64_t sourceSamples = RowSamples(strip.layout, strip.size.width) + 2 * border;
  const int64_t columns = std::min(wholeBlocks, sourceSamples), left = std::min(strip.first, sourceSamples - columns);

  alignas(64) WorkRow<Work> work;
  const Work* sums = work + (strip.first - left);
  for (int64_t y = 0; y < strip.size.height; ++y) {
    if (plan.update && y > 0) {
      plan.update(strip.src[y - 1] + left, work, columns, strip.src.step);
    } else {
      plan.column(strip.src[y] + left, work, columns, strip.src.step);
    }
    strip.Write(y, [&](Dst* row, int64_t rowStep) {
      if (plan.fused) {
        plan.fused(strip.src[y + plan.radius] + border + strip.first, sums, row, strip.count, pitch, rowStep);
      } else {
        plan.row(sums, row, strip.count, pitch, rowStep);
      }
    });
  }
}

template <class Src, class Dst>
void RunRowsFirst(const Plan<Src, Dst>& plan, const Strip<Src, Dst>& strip) {
  const int64_t pitch = SamplesOf(strip.layout);
  // The three profiles of the last five source rows. A separable filter has one, which plays all three parts.
  alignas(64) WorkRow<WorkOf<Src>> ring[5][3];
  const int outer = 0, inner = plan.profiles ? 1 : 0, middle = plan.profiles ? 2 : 0;
  for (int64_t y = -4; y < strip.size.height; ++y) {
    const auto window = [&](int row) { return ring[(y + row) % 5]; };
    const Src* bottom = strip.src[y + 4] + strip.first;
    if (plan.profiles) {
      plan.profiles(bottom, window(4)[outer], window(4)[inner], window(4)[middle], strip.count, pitch, strip.src.step);
    } else {
      plan.sourceRow(bottom, window(4)[outer], strip.count, pitch, strip.src.step);
    }
    if (y < 0) continue;
    strip.Write(y, [&](Dst* row, int64_t rowStep) {
      plan.combine({window(0)[outer], window(1)[inner], window(2)[middle], window(3)[inner], window(4)[outer]}, row,
                   strip.count, rowStep);
    });
  }
}

template <class Src, class Dst>
Status Filter(Rows<const Src> src, Rows<Dst> dst, ImageSize size, FixedFilterKind kind, PixelType layout) {
  if (AnyNull(src.first, dst.first)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  const auto plan = Plan<Src, Dst>::Of(kind);
  if (!plan.Serves(layout)) return Status::NotSupported;
  const int64_t pitch = SamplesOf(layout);
  if (!StepHoldsRow(std::abs(src.step), int64_t{size.width} + 2 * plan.radius, pitch * sizeof(Src)) ||
      !StepHoldsRow(std::abs(dst.step), size.width, pitch * sizeof(Dst))) {
    return Status::BadStep;
  }

  const Rows windows{src[-plan.radius] - plan.radius * pitch, src.step};
  const int64_t samples = RowSamples(layout, size.width);
  constexpr int64_t kStrip = kStripSamples<WorkOf<Src>>;
  for (int64_t x = 0; x < samples; x += kStrip) {
    const Strip<Src, Dst> strip{windows, dst, size, layout, x, std::min(samples - x, kStrip)};
    if (plan.column) {
      RunColumnsFirst(plan, strip);
    } else {
      RunRowsFirst(plan, strip);
    }
  }
  return Status::Ok;
}

}  // namespace

Status FixedFilter_U8(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                      FixedFilterKind kind, PixelType layout) {
  return Filter(Rows{src, srcStep}, Rows{dst, dstStep}, size, kind, layout);
}

Status FixedFilter_S16(const int16_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, ImageSize size,
                       FixedFilterKind kind, PixelType layout) {
  const MxcsrScope rounding = RoundToNearest();
  return Filter(Rows{src, srcStep}, Rows{dst, dstStep}, size, kind, layout);
}

Status FixedFilter_U16(const uint16_t* src, int32_t srcStep, uint16_t* dst, int32_t dstStep, ImageSize size,
                       FixedFilterKind kind, PixelType layout) {
  const MxcsrScope rounding = RoundToNearest();
  return Filter(Rows{src, srcStep}, Rows{dst, dstStep}, size, kind, layout);
}

Status FixedFilter_F32(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size,
                       FixedFilterKind kind, PixelType layout) {
  return Filter(Rows{src, srcStep}, Rows{dst, dstStep}, size, kind, layout);
}

Status FixedFilter_U8ToS16(const uint8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, ImageSize size,
                           FixedFilterKind kind, PixelType layout) {
  return Filter(Rows{src, srcStep}, Rows{dst, dstStep}, size, kind, layout);
}

Status FixedFilter_S8ToS16(const int8_t* src, int32_t srcStep, int16_t* dst, int32_t dstStep, ImageSize size,
                           FixedFilterKind kind, PixelType layout) {
  return Filter(Rows{src, srcStep}, Rows{dst, dstStep}, size, kind, layout);
}

}  // namespace vorlinde::LEVEL
