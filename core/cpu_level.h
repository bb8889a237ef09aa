// Every primitive exists once for each CPU level; one process-wide level chooses which of them runs.
//
// A family declares a primitive with VORLINDE_EACH_LEVEL, defines it in a *.kernels.cpp file inside
// `namespace vorlinde::LEVEL`, and makes it callable with VORLINDE_DISPATCH. That file is compiled five times, with the
// instructions of its level. Calls inside it find the functions of the same level, so a call runs at one level from
// start to end.
#pragma once

#include <atomic>
#include <cstdint>

#include "core/status.h"

namespace vorlinde {

enum class CpuLevel : int32_t { Base = 0, Sse3 = 1, Ssse3 = 2, Sse41 = 3, Avx = 4 };

inline constexpr int kCpuLevels = 5;

// The level that dispatched calls run at: a CpuLevel, 0 until SetCpuLevel changes it.
extern std::atomic<int32_t> ActiveCpuLevel;

// Chooses the level for a type of CPU. The caller vouches that the CPU has the instructions of that level.
//
//   type code                             level
//   -1, 0x00, 0x60                        0
//   0x20, 0x42                            1
//   0x21, 0x22, 0x24, 0x43                2
//   0x23, 0x25, 0x26, 0x44, 0x45, 0x47    3
//   0x46                                  4
//
// Any other code gives UnknownCpuType and changes nothing.
Status SetCpuLevel(int32_t cpuTypeCode);

// A primitive's five bodies; calling it calls the body of the active level.
template <class Result, class... Args>
struct Dispatched {
  Result (*bodies[kCpuLevels])(Args...);
  Result operator()(Args... args) const { return bodies[ActiveCpuLevel.load(std::memory_order_relaxed)](args...); }
};
template <class Result, class... Args, class... Rest>
Dispatched(Result (*)(Args...), Rest...) -> Dispatched<Result, Args...>;

}  // namespace vorlinde

#define VORLINDE_EACH_LEVEL(...) \
  namespace L0 {                 \
  __VA_ARGS__                    \
  }                              \
  namespace L1 {                 \
  __VA_ARGS__                    \
  }                              \
  namespace L2 {                 \
  __VA_ARGS__                    \
  }                              \
  namespace L3 {                 \
  __VA_ARGS__                    \
  }                              \
  namespace L4 {                 \
  __VA_ARGS__                    \
  }

// The five bodies of a function, or of an instance of a template: VORLINDE_DISPATCHED(FillRow<3>)(...).
#define VORLINDE_DISPATCHED(...) \
  (::vorlinde::Dispatched{L0::__VA_ARGS__, L1::__VA_ARGS__, L2::__VA_ARGS__, L3::__VA_ARGS__, L4::__VA_ARGS__})

#define VORLINDE_DISPATCH(name) inline constexpr auto name = VORLINDE_DISPATCHED(name)
