/*
 * Reads and changes the SSE and x87 floating-point registers through intrinsics and inline
 * assembly. Partial changes read the register, replace the bits under a mask and load the result,
 * so the other settings survive. The portable functions translate the x87 word into FpControlBits,
 * merge there and translate back. IsNaN and IsFinite look only at the bits of a number and depend
 * on none of these settings.
 */
#include "core/fp_control.h"

#include <immintrin.h>

#include <bit>
#include <cstring>

namespace vorlinde {
namespace {

// The waiting instructions first let a pending unmasked exception reach its handler; the fn forms
// read the word without that.
enum class Pending { Ignore, WaitFor };  // what to do about x87 exceptions that have not been delivered yet

uint32_t ReadControlWord(Pending pending) {
  uint16_t word;
  if (pending == Pending::WaitFor) {
    __asm__ volatile("fstcw %0" : "=m"(word));
  } else {
    __asm__ volatile("fnstcw %0" : "=m"(word));
  }
  return word;
}

uint32_t ReadStatusWord(Pending pending) {
  uint16_t word;
  if (pending == Pending::WaitFor) {
    __asm__ volatile("fstsw %0" : "=m"(word));
  } else {
    __asm__ volatile("fnstsw %0" : "=m"(word));
  }
  return word;
}

// The six exceptions stand in the low bits of both x87 words.
constexpr struct {
  FpControlBits portable;
  uint32_t x87;
} kExceptions[] = {
    {kFpInvalid, 0x01},  {kFpDenormal, 0x02},  {kFpZeroDivide, 0x04},
    {kFpOverflow, 0x08}, {kFpUnderflow, 0x10}, {kFpInexact, 0x20},
};

FpControlBits PortableExceptions(uint32_t word) {
  FpControlBits bits = 0;
  for (const auto& exception : kExceptions) {
    if (word & exception.x87) bits |= exception.portable;
  }
  return bits;
}

// The rounding fields have the same order in both forms and need only a shift; precision needs a
// table. For example, 0x037F becomes 0x8001F: all six exceptions masked, nearest, 64 bits.
FpControlBits PortableControl(uint32_t word) {
  constexpr FpControlBits kPrecision[] = {0x20000, 0, 0x10000, 0};
  return PortableExceptions(word) | ((word >> 2) & kFpRounding) | kPrecision[(word >> 8) & 3] |
         (word & 0x1000 ? kFpInfinity : 0);
}

// Bits that have no portable counterpart are not carried over: 0x8001F gives 0x033F, without the
// 0x40 of 0x037F.
uint32_t X87Control(FpControlBits bits) {
  constexpr uint32_t kPrecision[] = {0x300, 0x200, 0, 0};
  uint32_t word = ((bits & kFpRounding) << 2) | kPrecision[(bits & kFpPrecision) >> 16];
  for (const auto& exception : kExceptions) {
    if (bits & exception.portable) word |= exception.x87;
  }
  return bits & kFpInfinity ? word | 0x1000 : word;
}

}  // namespace

uint32_t GetMxcsr() { return _mm_getcsr(); }

uint32_t ResetMxcsr() { return SetMxcsrBits(0x1F80, ~0u); }

uint32_t SetMxcsrBits(uint32_t value, uint32_t mask) {
  const uint32_t previous = _mm_getcsr();
  _mm_setcsr((previous & ~mask) | (value & mask));
  return previous;
}

uint32_t SetMxcsrRounding(uint32_t rounding) {
  const uint32_t previous = _mm_getcsr();
  // `rounding` is compared and merged unmasked, so it must have no bits outside kRoundingMask.
  if ((previous & kRoundingMask) != rounding) _mm_setcsr((previous & ~kRoundingMask) | rounding);
  return previous;
}

void RestoreMxcsr(uint32_t value) { _mm_setcsr(value); }

int32_t HasDenormalsAreZero() {
  constexpr int kMxcsrMaskOffset = 28;
  // fxsave needs 512 bytes aligned to 16. A CPU that reports no mask leaves zero in its field,
  // which gives the answer 0.
  alignas(16) unsigned char state[512] = {};
  __asm__ volatile("fxsave %0" : "=m"(state));
  uint32_t supportedBits;
  std::memcpy(&supportedBits, state + kMxcsrMaskOffset, sizeof supportedBits);
  return (supportedBits >> 6) & 1;
}

uint32_t GetX87ControlWord() { return ReadControlWord(Pending::Ignore); }

uint32_t SetX87ControlBits(uint32_t value, uint32_t mask) {
  const uint32_t previous = ReadControlWord(Pending::Ignore);
  RestoreX87ControlWord((previous & ~mask) | (value & mask));
  return previous;
}

uint32_t SetX87ControlBitsIfChanged(uint32_t value, uint32_t mask) {
  const uint32_t previous = ReadControlWord(Pending::WaitFor);
  // Unlike in SetX87ControlBits, `value` must lie within `mask`: bits outside it would make the
  // comparison fail and would be loaded too.
  if ((previous & mask) != value) RestoreX87ControlWord((previous & ~mask) | value);
  return previous;
}

void RestoreX87ControlWord(uint32_t value) {
  const auto word = static_cast<uint16_t>(value);
  __asm__ volatile("fldcw %0" : : "m"(word));
}

uint32_t GetX87StatusWord() { return ReadStatusWord(Pending::Ignore); }

uint32_t GetAndClearX87StatusWord() {
  // The word has to be read first, since fnclex wipes the exception flags.
  const uint32_t word = ReadStatusWord(Pending::Ignore);
  __asm__ volatile("fnclex");
  return word;
}

FpControlBits SetX87ControlPortable(FpControlBits value, FpControlBits mask) {
  const FpControlBits current = PortableControl(ReadControlWord(Pending::WaitFor));
  // With 0x037F in force, value 0x10000 and mask 0x30000 give 0x9001F, which is loaded as 0x023F.
  const FpControlBits merged = (value & mask) | (current & ~mask);
  RestoreX87ControlWord(X87Control(merged));
  return merged;
}

FpControlBits GetX87StatusPortable() { return PortableExceptions(ReadStatusWord(Pending::WaitFor)); }
FpControlBits GetAndClearX87StatusPortable() { return PortableExceptions(GetAndClearX87StatusWord()); }

// Without its sign an infinity is exactly 0x7FF0000000000000; a larger pattern has fraction bits
// and is a NaN.
int32_t IsNaN(double x) { return (std::bit_cast<uint64_t>(x) & ~(1ull << 63)) > 0x7FF0000000000000; }
int32_t IsFinite(double x) { return (std::bit_cast<uint64_t>(x) & 0x7FF0000000000000) != 0x7FF0000000000000; }

}  // namespace vorlinde
