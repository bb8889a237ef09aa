// One channel moves sample by sample, so that the other three are never written. A new order of all four is a shuffle
// of bytes, which the levels without that instruction build from shifts.
#include "core/channels.h"

#include <array>
#include <bit>
#include <utility>

#include "core/map_row.h"
#include "core/simd.h"

namespace vorlinde::LEVEL {
namespace {

// Copies one sample of every pixel; kSrcSamples and kDstSamples are the samples per pixel on each side.
template <int kSrcSamples, int kDstSamples, class Sample>
Status CopyChannel(const Sample* src, int32_t srcStep, Sample* dst, int32_t dstStep, ImageSize size) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (size.IsEmpty()) return Status::BadSize;
  for (int64_t y = 0; y < size.height; ++y) {
    const Sample* in = Rows{src, srcStep}[y];
    Sample* out = Rows{dst, dstStep}[y];
    for (int64_t x = 0; x < size.width; ++x) Store(out + x * kDstSamples, Load(in + x * kSrcSamples));
  }
  return Status::Ok;
}

// Gives the bytes of every pixel their new order.
#if CPU_LEVEL >= 2
void ReorderRows(Rows<const uint8_t> src, Rows<uint8_t> dst, ImageSize size, const int32_t order[4]) {
  int8_t control[16];
  for (int i = 0; i < 16; ++i) control[i] = static_cast<int8_t>(order[i % 4] + i / 4 * 4);
  const auto reorder = [from = LoadBytes(control)](uint8_t* out, const uint8_t* in) {
    StoreBytes(out, _mm_shuffle_epi8(LoadBytes(in), from));
  };
  for (int64_t y = 0; y < size.height; ++y) MapRow<16>(int64_t{size.width} * 4, reorder, dst[y], src[y]);
}
#else
// Without a byte shuffle, sample c comes from sample c ^ move (swaps) or from sample (c + move) % 4 (turns), for one of
// four moves. Most orders need one or two moves of one kind, and a loop that knows which takes a third of the time.
struct Moves {
  int needed = 0;  // a bit for each move
  uint32_t samplesOf[4] = {};

  Moves(bool turns, const int32_t order[4]) {
    for (int c = 0; c < 4; ++c) {
      const int move = turns ? (order[c] - c) & 3 : order[c] ^ c;
      needed |= 1 << move;
      samplesOf[move] |= 0xFFu << (8 * c);
    }
  }
};

template <bool kTurns, int kNeeded>
void ReorderRows(Rows<const uint8_t> src, Rows<uint8_t> dst, ImageSize size, const Moves& moves) {
  const auto moveByOne = [](__m128i v) {
    return kTurns ? _mm_or_si128(_mm_srli_epi32(v, 8), _mm_slli_epi32(v, 24))
                  : _mm_or_si128(_mm_srli_epi16(v, 8), _mm_slli_epi16(v, 8));
  };
  __m128i masks[4];
  for (int move = 0; move < 4; ++move) masks[move] = _mm_set1_epi32(static_cast<int32_t>(moves.samplesOf[move]));
  const auto reorder = [=](uint8_t* out, const uint8_t* in) {
    const __m128i pixels = LoadBytes(in);
    const __m128i movedByTwo = _mm_shufflehi_epi16(_mm_shufflelo_epi16(pixels, 0xB1), 0xB1);
    const __m128i moved[4] = {pixels, moveByOne(pixels), movedByTwo, moveByOne(movedByTwo)};
    __m128i result = _mm_setzero_si128();
    for (int move = 0; move < 4; ++move) {
      if (kNeeded == 1 << move)
        result = moved[move];
      else if (kNeeded >> move & 1)
        result = _mm_or_si128(result, _mm_and_si128(moved[move], masks[move]));
    }
    StoreBytes(out, result);
  };
  for (int64_t y = 0; y < size.height; ++y) MapRow<16>(int64_t{size.width} * 4, reorder, dst[y], src[y]);
}

template <bool kTurns, int... kNeeded>
constexpr auto ReorderRowsTable(std::integer_sequence<int, kNeeded...>) {
  return std::array{&ReorderRows<kTurns, kNeeded>...};
}

void ReorderRows(Rows<const uint8_t> src, Rows<uint8_t> dst, ImageSize size, const int32_t order[4]) {
  constexpr std::make_integer_sequence<int, 16> kAll{};
  static constexpr std::array kTables{ReorderRowsTable<false>(kAll), ReorderRowsTable<true>(kAll)};
  const Moves swaps(false, order), turns(true, order);
  const bool turn = std::popcount(uint32_t(turns.needed)) < std::popcount(uint32_t(swaps.needed));
  const Moves& moves = turn ? turns : swaps;
  kTables[turn][moves.needed](src, dst, size, moves);
}
#endif

}  // namespace

Status ExtractChannel_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return CopyChannel<4, 1>(src, srcStep, dst, dstStep, size);
}
Status ExtractChannel_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size) {
  return CopyChannel<4, 1>(src, srcStep, dst, dstStep, size);
}
Status InsertChannel_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return CopyChannel<1, 4>(src, srcStep, dst, dstStep, size);
}
Status InsertChannel_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size) {
  return CopyChannel<1, 4>(src, srcStep, dst, dstStep, size);
}
Status CopyChannel_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size) {
  return CopyChannel<4, 4>(src, srcStep, dst, dstStep, size);
}
Status CopyChannel_F32C4(const float* src, int32_t srcStep, float* dst, int32_t dstStep, ImageSize size) {
  return CopyChannel<4, 4>(src, srcStep, dst, dstStep, size);
}

void ReorderChannelsKernel_U8C4(const uint8_t* src, int32_t srcStep, uint8_t* dst, int32_t dstStep, ImageSize size,
                                const int32_t order[4]) {
  ReorderRows({src, srcStep}, {dst, dstStep}, size, order);
}

Status ReorderChannels_U8C4InPlace(uint8_t* data, int32_t step, ImageSize size, const int32_t order[4]) {
  if (AnyNull(data, order)) return Status::NullPointer;
  if (step <= 0) return Status::BadStep;
  if (size.IsEmpty()) return Status::BadSize;
  for (int c = 0; c < 4; ++c) {
    if (order[c] < 0 || order[c] > 3) return Status::BadChannelIndex;
  }
  ReorderRows({data, step}, {data, step}, size, order);
  return Status::Ok;
}

}  // namespace vorlinde::LEVEL
