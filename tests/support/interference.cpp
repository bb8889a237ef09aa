// While its trap flag is set, the CPU raises SIGTRAP after every instruction. The handler runs without the flag, and
// decides whether the interrupted code goes on with it.
#include "tests/support/interference.h"

#include <signal.h>
#include <ucontext.h>

#include <atomic>
#include <span>
#include <utility>

#include "core/fp_control.h"
#include "core/memory.h"
#include "tests/support/numbers.h"

namespace vorlinde::test {
namespace {

// Null means that no call is being stepped: the handler then clears the trap flag. It is global
// because a signal handler gets no argument of its own.
std::atomic<const std::function<void()>*> betweenInstructions;

void OnTrap(int, siginfo_t*, void* context) {
  constexpr greg_t kTrapFlag = 0x100;
  // This is the interrupted code's saved copy of the flags, which the CPU loads again when the
  // handler returns.
  greg_t& flags = static_cast<ucontext_t*>(context)->uc_mcontext.gregs[REG_EFL];
  const std::function<void()>* between = betweenInstructions;
  flags = between ? flags | kTrapFlag : flags & ~kTrapFlag;
  if (between) (*between)();
}

}  // namespace

void Interleave(const std::function<void()>& call, const std::function<void()>& between) {
  struct sigaction stepping = {}, previous;
  stepping.sa_sigaction = OnTrap;
  stepping.sa_flags = SA_SIGINFO;
  sigaction(SIGTRAP, &stepping, &previous);
  betweenInstructions = &between;
  // The handler finds the pointer set and starts the stepping, so the end of `raise` is stepped
  // too.
  raise(SIGTRAP);
  call();
  // The next trap finds null and ends the stepping. That must happen before the previous action is
  // back, or it would receive the trap.
  betweenInstructions = nullptr;
  sigaction(SIGTRAP, &previous, nullptr);
}

void FillWithSignallingNaNs(void* memory, size_t bytes) {
  const auto* pattern = reinterpret_cast<const char*>(&kSignallingNaN);
  for (char& byte : std::span(static_cast<char*>(memory), bytes))
    byte = pattern[reinterpret_cast<uintptr_t>(&byte) % 4];
}

void WithTraps(const std::function<void()>& call) {
  // Static, because the lambda captures nothing. Calls must not nest: the inner one would store
  // the lambda here, and it would call itself.
  static decltype(AllocHooks.allocate) allocate;
  allocate = std::exchange(AllocHooks.allocate, [](size_t size) {
    void* block = allocate(size);
    if (block != nullptr) FillWithSignallingNaNs(block, size);
    return block;
  });
  constexpr uint32_t kInvalidMasked = 0x0080, kZeroDivideMasked = 0x0200;
  const MxcsrScope traps(0, kInvalidMasked | kZeroDivideMasked);
  call();
  AllocHooks.allocate = allocate;
}

}  // namespace vorlinde::test
