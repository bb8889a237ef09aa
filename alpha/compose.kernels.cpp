// Every row kernel makes a layer of each image's samples and their alphas, and composes the two. What differs is where
// the alphas come from.
#include "alpha/compose.h"

#include "alpha/blend.h"
#include "core/map_row.h"

namespace vorlinde::LEVEL {
namespace {

// With None and All, `Keep` ignores its cover argument, so the other image's alpha may then be any
// bytes.
constexpr bool DependsOnCover(Share share) { return share == Share::Covered || share == Share::Free; }

// What a kind reads. A row that it does not need may be missing; then a row of A stands in for it.
constexpr bool NeedsB(AlphaCompositionOp op) { return SharesOf(op).ofB != Share::None; }
// A's alpha has two uses: it premultiplies A for the straight kinds, and it is the cover that
// decides how much of B stays. OverPremultiplied keeps 1 - a of B and so needs it; InPremultiplied
// takes nothing from B and does not.
constexpr bool NeedsAlphaA(AlphaCompositionOp op) { return IsStraight(op) || DependsOnCover(SharesOf(op).ofB); }
// The mirror image: B's alpha premultiplies B and is the cover for A. InPremultiplied needs it
// although it takes no colour from B; PlusPremultiplied needs neither alpha.
constexpr bool NeedsAlphaB(AlphaCompositionOp op) { return IsStraight(op) || DependsOnCover(SharesOf(op).ofA); }

// composeRow(a, b, dst, pixels) for the rows of three images of four-byte pixels.
template <class ComposeRow>
Status ComposeRows(const uint8_t* a, int32_t aStep, const uint8_t* b, int32_t bStep, uint8_t* dst, int32_t dstStep,
                   ImageSize size, AlphaCompositionOp op, ComposeRow composeRow) {
  // B must not be null here even for In and Out, though some row kernels accept that.
  if (AnyNull(a, b, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  // The cast turns negative kinds into large numbers, so one comparison refuses both ends. Without
  // it `WithKind` would match nothing, and the call would return Ok with the destination
  // untouched.
  if (static_cast<uint32_t>(op) >= kAlphaCompositionOps) return Status::BadCompositionKind;
  // Widened before the multiplication, so a large width cannot overflow 32 bits.
  const int64_t rowBytes = int64_t{size.width} * 4;
  const RowRuns runs = JoinRows(size, RowStep{aStep, rowBytes}, RowStep{bStep, rowBytes}, RowStep{dstStep, rowBytes});
  for (int64_t y = 0; y < runs.count; ++y) {
    // The pixel count comes from `runs.length` and the number of calls from `runs.count`;
    // `composeRow` must not assume the width and height of `size`.
    composeRow(Rows{a, aStep}[y], Rows{b, bStep}[y], Rows{dst, dstStep}[y], runs.length);
  }
  return Status::Ok;
}

// The shared body of both constant-alpha kernels; `kFourth` goes straight to `MapRow` and does not
// change the arithmetic.
template <Fourth kFourth>
void ComposeConstantRow(const uint8_t* a, uint8_t alphaA, const uint8_t* b, uint8_t alphaB, uint8_t* dst,
                        int64_t samples, AlphaCompositionOp op) {
  WithKind(op, [=]<AlphaCompositionOp kOp>() {
    // Both alphas are widened once, before the row starts, and captured by value.
    const auto compose = [wideA = AllBytes(alphaA), wideB = AllBytes(alphaB)](uint8_t* out, const uint8_t* samplesOfA,
                                                                              const uint8_t* samplesOfB) {
      // The premultiplier defaults to the alpha, so the fourth sample is scaled like the others.
      // Over with A = 200 at alpha 128 and B = 100 at alpha 255: A gives floor(200 * 128 / 255) =
      // 100, B gives floor(100 * 127 / 255) = 49, and the result is 149.
      StoreBytes(out, Compose<kOp>({LoadBytes(samplesOfA), wideA}, {LoadBytes(samplesOfB), wideB}));
    };
    // In and Out may come with a null B. The block loaded from A in its place has no effect,
    // because `Keep` returns zero for the share None.
    MapRow<16, kFourth>(samples, compose, dst, a, NeedsB(kOp) ? b : a);
  });
}

}  // namespace

Status AlphaCompose_U8C4(const uint8_t* a, int32_t aStep, const uint8_t* b, int32_t bStep, uint8_t* dst,
                         int32_t dstStep, ImageSize size, AlphaCompositionOp op) {
  const auto composeRow = [op](const uint8_t* aRow, const uint8_t* bRow, uint8_t* dstRow, int64_t pixels) {
    ComposeRow_U8C4(aRow, bRow, dstRow, pixels, op);
  };
  return ComposeRows(a, aStep, b, bStep, dst, dstStep, size, op, composeRow);
}

Status AlphaComposeConstant_U8C4(const uint8_t* a, int32_t aStep, int32_t alphaA, const uint8_t* b, int32_t bStep,
                                 int32_t alphaB, uint8_t* dst, int32_t dstStep, ImageSize size, AlphaCompositionOp op) {
  const auto composeRow = [=](const uint8_t* aRow, const uint8_t* bRow, uint8_t* dstRow, int64_t pixels) {
    // The casts keep the low byte: 256 becomes 0 and -1 becomes 255. The count is in samples, four
    // for each pixel.
    ComposeConstantRow_U8(aRow, static_cast<uint8_t>(alphaA), bRow, static_cast<uint8_t>(alphaB), dstRow, pixels * 4,
                          op);
  };
  return ComposeRows(a, aStep, b, bStep, dst, dstStep, size, op, composeRow);
}

void ComposeRow_U8C4(const uint8_t* a, const uint8_t* b, uint8_t* dst, int64_t pixels, AlphaCompositionOp op) {
  WithKind(op, [=]<AlphaCompositionOp kOp>() {
    const auto compose = [](uint8_t* out, const uint8_t* pixelsOfA, const uint8_t* pixelsOfB) {
      // The premultiplier is 255 at the fourth sample, and floor(alpha * 255 / 255) is alpha, so
      // straight kinds scale the colours and leave the alpha whole for the composition.
      const Layer top = PixelLayer(LoadBytes(pixelsOfA)), bottom = PixelLayer(LoadBytes(pixelsOfB));
      __m128i result = Compose<kOp>(top, bottom);
      // With alphas 100 and 200, Atop would add floor(200 * 100 / 255) = 78 and floor(200 * 155 /
      // 255) = 121 and get 199, so B's own 200 is put back. This holds for both Atop kinds.
      if (KeepsAlphaOfB(kOp)) result = Select(AlphaMask(), bottom.samples, result);
      StoreBytes(out, result);
    };
    // B is passed for every kind: In and Out take no colour from it, but its fourth samples are
    // their cover.
    MapRow<16>(pixels * 4, compose, dst, a, b);
  });
}

void ComposeConstantRow_U8(const uint8_t* a, uint8_t alphaA, const uint8_t* b, uint8_t alphaB, uint8_t* dst,
                           int64_t samples, AlphaCompositionOp op) {
  ComposeConstantRow<Fourth::Computed>(a, alphaA, b, alphaB, dst, samples, op);
}

void ComposeConstantRow_U8C4x(const uint8_t* a, uint8_t alphaA, const uint8_t* b, uint8_t alphaB, uint8_t* dst,
                              int64_t pixels, AlphaCompositionOp op) {
  // This kernel counts pixels and `ComposeConstantRow` counts samples; `RowSamples` converts.
  ComposeConstantRow<Fourth::Rewritten>(a, alphaA, b, alphaB, dst, RowSamples(PixelType::C4x, pixels), op);
}

void ComposeColorPlaneRow_U8(const uint8_t* a, const uint8_t* alphaA, const uint8_t* b, const uint8_t* alphaB,
                             uint8_t* dst, int64_t samples, AlphaCompositionOp op) {
  WithKind(op, [=]<AlphaCompositionOp kOp>() {
    const auto compose = [](uint8_t* out, const uint8_t* samplesOfA, const uint8_t* alphasOfA,
                            const uint8_t* samplesOfB, const uint8_t* alphasOfB) {
      // Each colour sample has an alpha byte of its own at the same position. All four blocks are
      // loaded before the store, so the output may overwrite the block of any source.
      StoreBytes(out, Compose<kOp>({LoadBytes(samplesOfA), LoadBytes(alphasOfA)},
                                   {LoadBytes(samplesOfB), LoadBytes(alphasOfB)}));
    };
    // A's colours can stand in for any missing row because no kind has the share None for A.
    // InPremultiplied, for example, reads just `a` and `alphaB`, and PlusPremultiplied just `a`
    // and `b`.
    MapRow<16>(samples, compose, dst, a, NeedsAlphaA(kOp) ? alphaA : a, NeedsB(kOp) ? b : a,
               NeedsAlphaB(kOp) ? alphaB : a);
  });
}

// The kind is first mapped to its premultiplied twin, since a straight one would multiply each
// alpha by itself. Over with alphas 128 and 128 gives 128 + floor(128 * 127 / 255) = 191;
// straight, A's 128 would already have shrunk to 64.
void ComposeAlphaPlaneRow_U8(const uint8_t* alphaA, const uint8_t* alphaB, uint8_t* dst, int64_t samples,
                             AlphaCompositionOp op) {
  // Alphas are composed like premultiplied colours.
  WithKind(OnPremultiplied(op), [=]<AlphaCompositionOp kOp>() {
    const auto compose = [](uint8_t* out, const uint8_t* alphasOfA, const uint8_t* alphasOfB) {
      const __m128i top = LoadBytes(alphasOfA), bottom = LoadBytes(alphasOfB);
      // The same bytes serve as samples and as cover.
      StoreBytes(out, KeepsAlphaOfB(kOp) ? bottom : Compose<kOp>({top, top}, {bottom, bottom}));
    };
    // Atop copies B's alpha and may lack A's, so B's row is passed twice. B's alpha is needed by
    // every kind, as a sample or as the cover of A.
    MapRow<16>(samples, compose, dst, KeepsAlphaOfB(kOp) ? alphaB : alphaA, alphaB);
  });
}

}  // namespace vorlinde::LEVEL
