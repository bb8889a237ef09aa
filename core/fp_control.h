// The calling thread's floating-point settings: the SSE control and status register and the x87 control and status
// words.
#pragma once

#include <cstdint>

namespace vorlinde {

// The rounding field of the SSE control register.
inline constexpr uint32_t kRoundNearest = 0x0000;
inline constexpr uint32_t kRoundDown = 0x2000;
inline constexpr uint32_t kRoundUp = 0x4000;
inline constexpr uint32_t kRoundTowardZero = 0x6000;
inline constexpr uint32_t kRoundingMask = 0x6000;

uint32_t GetMxcsr();
// The functions that change the register return what it held before.
// Masks all exceptions, rounds to nearest, keeps denormals and clears the flags.
uint32_t ResetMxcsr();
uint32_t SetMxcsrBits(uint32_t value, uint32_t mask);
// Loads nothing if the register rounds this way already.
uint32_t SetMxcsrRounding(uint32_t rounding);
void RestoreMxcsr(uint32_t value);
// 1 if the CPU can treat denormal inputs as zero.
int32_t HasDenormalsAreZero();

// Settings that last as long as the scope. Then the caller's register comes back as it was, flags included.
//
// Compilers move float work across writes of the register. What has to stay between them reads its numbers from memory
// and writes its results there: loads and stores are not moved.
class MxcsrScope {
 public:
  MxcsrScope(uint32_t value, uint32_t mask) : previous_(SetMxcsrBits(value, mask)) {}
  ~MxcsrScope() { RestoreMxcsr(previous_); }
  MxcsrScope(const MxcsrScope&) = delete;
  MxcsrScope& operator=(const MxcsrScope&) = delete;

 private:
  uint32_t previous_;
};

// Conversions round to nearest, halves to even.
inline MxcsrScope RoundToNearest() { return {kRoundNearest, kRoundingMask}; }

// Special values pass quietly: exceptions are masked, and denormals count as numbers. Rounding and flush-to-zero stay
// the caller's.
inline MxcsrScope AcceptSpecialValues() {
  constexpr uint32_t kFlags = 0x003F, kDenormalsAreZero = 0x0040, kAllMasked = 0x1F80;
  return {kAllMasked, kAllMasked | kFlags | kDenormalsAreZero};
}

// The 16-bit x87 words come and go as the low half of a 32-bit value.
uint32_t GetX87ControlWord();
uint32_t SetX87ControlBits(uint32_t value, uint32_t mask);           // returns the previous control word
uint32_t SetX87ControlBitsIfChanged(uint32_t value, uint32_t mask);  // likewise
void RestoreX87ControlWord(uint32_t value);
uint32_t GetX87StatusWord();
uint32_t GetAndClearX87StatusWord();  // returns the word as it was before the exception flags were cleared

// The x87 settings in a form that does not depend on the CPU. A set exception bit means masked in a control value and
// raised in a status value.
using FpControlBits = uint32_t;
inline constexpr FpControlBits kFpInexact = 0x1;
inline constexpr FpControlBits kFpUnderflow = 0x2;
inline constexpr FpControlBits kFpOverflow = 0x4;
inline constexpr FpControlBits kFpZeroDivide = 0x8;
inline constexpr FpControlBits kFpInvalid = 0x10;
inline constexpr FpControlBits kFpDenormal = 0x80000;
inline constexpr FpControlBits kFpRounding = 0x300;     // 0 nearest, 0x100 down, 0x200 up, 0x300 toward zero
inline constexpr FpControlBits kFpPrecision = 0x30000;  // 0 64 bits, 0x10000 53 bits, 0x20000 24 bits
inline constexpr FpControlBits kFpInfinity = 0x40000;

// Returns the settings that are now in force.
FpControlBits SetX87ControlPortable(FpControlBits value, FpControlBits mask);
FpControlBits GetX87StatusPortable();
FpControlBits GetAndClearX87StatusPortable();

// 1 or 0.
int32_t IsNaN(double x);
int32_t IsFinite(double x);

}  // namespace vorlinde
