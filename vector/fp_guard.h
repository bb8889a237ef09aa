// The floating-point settings of a kernel whose arithmetic may meet special values.
#pragma once

#include "core/fp_control.h"

namespace vorlinde {

// For as long as it lives, exceptions are masked and denormals count as numbers; rounding and flush-to-zero stay the
// caller's. Then the caller's register comes back unchanged, so no flag that the kernel raised is seen outside.
class KernelFpGuard {
 public:
  KernelFpGuard() : previous_(SetMxcsrBits(kAllMasked, kAllMasked | kFlags | kDenormalsAreZero)) {}
  ~KernelFpGuard() { RestoreMxcsr(previous_); }
  KernelFpGuard(const KernelFpGuard&) = delete;
  KernelFpGuard& operator=(const KernelFpGuard&) = delete;

 private:
  static constexpr uint32_t kFlags = 0x003F, kDenormalsAreZero = 0x0040, kAllMasked = 0x1F80;

  uint32_t previous_;
};

}  // namespace vorlinde
