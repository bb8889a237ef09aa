/*
 * Collects benchmarks while static objects are constructed, then runs those whose name contains
 * the first argument and prints a row for each. A run prepares its data once, times the operation
 * at one CPU level after another, in turns with a memcpy of the reference size, and prints the
 * best time of each level divided by that of the copy.
 */
#include "benchmarks/support/benchmark.h"

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <cstring>

#include "core/cpu_info.h"

namespace vorlinde::bench {
namespace {

struct Entry {
  std::string name;
  int64_t referenceBytes;
  Prepare prepare;
};

// A static inside the function exists from the first call on, so benchmarks in other files can
// register in whatever order their static objects are constructed.
std::vector<Entry>& Entries() {
  static std::vector<Entry> entries;
  return entries;
}

double Seconds(const std::function<void()>& work) {
  const auto start = std::chrono::steady_clock::now();
  work();
  return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count();
}

// The operation and the copy take turns, a few runs each, and the best run of each counts.
void Measure(const std::function<void()>& operation, const std::function<void()>& copy, double* bestOperation,
             double* bestCopy) {
  constexpr int kTurns = 12, kRunsPerTurn = 4;
  for (int turn = 0; turn < kTurns; ++turn) {
    for (int i = 0; i < kRunsPerTurn; ++i) *bestCopy = std::min(*bestCopy, Seconds(copy));
    for (int i = 0; i < kRunsPerTurn; ++i) *bestOperation = std::min(*bestOperation, Seconds(operation));
  }
}

void Run(const Entry& entry) {
  constexpr int32_t kTypeCodes[kCpuLevels] = {-1, 0x20, 0x21, 0x23, 0x46};
  const std::function<void()> operation = entry.prepare();
  // Both buffers are written here, so the first timed copy does not pay for fresh pages.
  std::vector<char> from(entry.referenceBytes, 1), to(entry.referenceBytes);
  const auto copy = [&] { std::memcpy(to.data(), from.data(), from.size()); };
  // All levels are compared with the same copy.
  double bestCopy = 1e9;
  std::vector<double> bestOperations;
  // Levels 0 to 3 run in any case, level 4 only if HasAvx() holds.
  for (int level = 0; level < kCpuLevels && (level < 4 || HasAvx()); ++level) {
    SetCpuLevel(kTypeCodes[level]);
    Measure(operation, copy, &bestOperations.emplace_back(1e9), &bestCopy);
  }
  SetCpuLevel(kTypeCodes[0]);
  std::printf("%-52s", entry.name.c_str());
  // The division waits until here because a copy timed at the last level may still lower
  // `bestCopy`.
  for (const double time : bestOperations) std::printf("%7.2f", time / bestCopy);
  std::printf("%12.3f\n", 1000 * bestCopy);  // it varies from run to run, and all ratios with it
  std::fflush(stdout);
}

}  // namespace

Benchmark::Benchmark(std::string name, int64_t referenceBytes, Prepare prepare) {
  Entries().push_back({std::move(name), referenceBytes, std::move(prepare)});
}

}  // namespace vorlinde::bench

int main(int argc, char** argv) {
  using namespace vorlinde::bench;
  const std::string filter = argc > 1 ? argv[1] : "";
  std::printf("%-52s%7s%7s%7s%7s%7s%12s\n", "time as a multiple of memcpy, at CPU level", "0", "1", "2", "3", "4",
              "memcpy, ms");
  for (const Entry& entry : Entries()) {
    if (entry.name.find(filter) != std::string::npos) Run(entry);
  }
}
