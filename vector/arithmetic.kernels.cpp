// Floats meet one vector operation. Sums of bytes stay in bytes wherever the saturating sum or the average says enough;
// only a shift to the right by more than one needs their ninth bit.
#include "vector/arithmetic.h"

#include "core/map_row.h"
#include "core/simd.h"
#include "core/wide_bytes.h"

namespace vorlinde::LEVEL {

// Scales floats by a constant and adds runs, the byte sums scaled by a power of two. The two
// functions that return a Status check pointers and count, settle the constants 1 and 0, and leave
// the rest to the kernel. The kernels check nothing and give MapRow a function for one vector;
// in-place forms pass one pointer as source and destination.
Status VecMultiplyConstant_F32(const float* src, float constant, float* dst, int64_t count) {
  if (AnyNull(src, dst)) return Status::NullPointer;
  if (count <= 0) return Status::BadSize;
  if (constant == 1) {
    // The in-place form passes the same pointer twice, which memcpy would not allow.
    std::memmove(dst, src, count * sizeof(float));
  } else if (constant == 0) {
    // A constant of -0 compares equal to 0, so it gives +0 as well.
    std::memset(dst, 0, count * sizeof(float));
  } else {
    VecMultiplyConstantKernel_F32(src, constant, dst, count);
  }
  return Status::Ok;
}
Status VecMultiplyConstant_F32InPlace(float constant, float* data, int64_t count) {
  return VecMultiplyConstant_F32(data, constant, data, count);
}

void VecMultiplyConstantKernel_F32(const float* src, float constant, float* dst, int64_t count) {
  const auto multiply = [all = AllFloats(constant)](float* out, const float* in) {
    StoreFloats(out, LoadFloats(in) * all);
  };
  MapRow<kFloats>(count, multiply, dst, src);
}
void VecMultiplyConstantKernel_F32InPlace(float constant, float* data, int64_t count) {
  VecMultiplyConstantKernel_F32(data, constant, data, count);
}

void VecAddKernel_F32InPlace(const float* src, float* srcDst, int64_t count) {
  const auto add = [](float* out, const float* a, const float* b) { StoreFloats(out, LoadFloats(a) + LoadFloats(b)); };
  MapRow<kFloats>(count, add, srcDst, srcDst, src);
}

void VecAddSat_U8InPlace(const uint8_t* src, uint8_t* srcDst, int64_t count) {
  const auto add = [](uint8_t* out, const uint8_t* a, const uint8_t* b) {
    StoreBytes(out, _mm_adds_epu8(LoadBytes(a), LoadBytes(b)));
  };
  MapRow<16>(count, add, srcDst, srcDst, src);
}

void VecAddShiftRight1_U8InPlace(const uint8_t* src, uint8_t* srcDst, int64_t count) {
  const auto add = [one = _mm_set1_epi8(1)](uint8_t* out, const uint8_t* a, const uint8_t* b) {
    const __m128i x = LoadBytes(a), y = LoadBytes(b);
    // The average rounds a half up; where that made it odd, it goes down instead.
    const __m128i average = _mm_avg_epu8(x, y), half = _mm_xor_si128(x, y);
    // The lowest bit of half is set when the sum is odd. 2 + 3 averages to 3 and drops to 2; 3 + 4
    // averages to 4 and stays.
    StoreBytes(out, _mm_sub_epi8(average, _mm_and_si128(_mm_and_si128(average, half), one)));
  };
  MapRow<16>(count, add, srcDst, srcDst, src);
}

void VecAddShiftRight_U8InPlace(const uint8_t* src, uint8_t* srcDst, int64_t count, int32_t shift) {
  const __m128i bits = _mm_cvtsi32_si128(shift), one = _mm_set1_epi16(1);
  // With shift 2 this is 1: sum 6 has an odd quotient and gives (6 + 1 + 1) >> 2 = 2, sum 10 an
  // even one and gives (10 + 1) >> 2 = 2.
  const __m128i justBelowHalf = _mm_set1_epi16(static_cast<int16_t>((1 << shift >> 1) - 1));
  const auto scale = [=](__m128i sum) {
    const __m128i odd = _mm_and_si128(_mm_srl_epi16(sum, bits), one);
    return _mm_srl_epi16(_mm_add_epi16(_mm_add_epi16(sum, justBelowHalf), odd), bits);
  };
  const auto add = [=](uint8_t* out, const uint8_t* a, const uint8_t* b) {
    const WideBytes x = LoadBytes(a), y = LoadBytes(b);
    StoreBytes(out, WideBytes(scale(_mm_add_epi16(x.even, y.even)), scale(_mm_add_epi16(x.odd, y.odd))));
  };
  MapRow<16>(count, add, srcDst, srcDst, src);
}

void VecAddShiftLeft_U8InPlace(const uint8_t* src, uint8_t* srcDst, int64_t count, int32_t shift) {
  const __m128i bits = _mm_cvtsi32_si128(shift);
  // The shift is a positive bit count here, 1 to 8. With 2, sums from 64 up are too large.
  const __m128i tooLarge = _mm_set1_epi8(static_cast<int8_t>(256 >> shift));
  const __m128i kept = _mm_set1_epi8(static_cast<int8_t>(255 >> shift));
  const auto add = [=](uint8_t* out, const uint8_t* a, const uint8_t* b) {
    const __m128i sum = _mm_adds_epu8(LoadBytes(a), LoadBytes(b));
    const __m128i saturated = _mm_cmpeq_epi8(_mm_max_epu8(sum, tooLarge), sum);
    // The shift moves 16-bit lanes, so bits that would spill into the neighbouring byte are masked
    // off first. With shift 2, 63 gives 252.
    StoreBytes(out, _mm_or_si128(saturated, _mm_sll_epi16(_mm_and_si128(sum, kept), bits)));
  };
  MapRow<16>(count, add, srcDst, srcDst, src);
}

}  // namespace vorlinde::LEVEL
