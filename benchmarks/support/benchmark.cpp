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
double Ratio(const std::function<void()>& operation, const std::function<void()>& copy) {
  constexpr int kTurns = 12, kRunsPerTurn = 4;
  double bestOperation = 1e9, bestCopy = 1e9;
  for (int turn = 0; turn < kTurns; ++turn) {
    for (int i = 0; i < kRunsPerTurn; ++i) bestCopy = std::min(bestCopy, Seconds(copy));
    for (int i = 0; i < kRunsPerTurn; ++i) bestOperation = std::min(bestOperation, Seconds(operation));
  }
  return bestOperation / bestCopy;
}

void Run(const Entry& entry) {
  constexpr int32_t kTypeCodes[kCpuLevels] = {-1, 0x20, 0x21, 0x23, 0x46};
  const std::function<void()> operation = entry.prepare();
  std::vector<char> from(entry.referenceBytes, 1), to(entry.referenceBytes);
  const auto copy = [&] { std::memcpy(to.data(), from.data(), from.size()); };
  std::printf("%-52s", entry.name.c_str());
  for (int level = 0; level < kCpuLevels; ++level) {
    if (level == 4 && !HasAvx()) break;
    SetCpuLevel(kTypeCodes[level]);
    std::printf("%7.2f", Ratio(operation, copy));
    std::fflush(stdout);
  }
  SetCpuLevel(kTypeCodes[0]);
  std::printf("\n");
}

}  // namespace

Benchmark::Benchmark(std::string name, int64_t referenceBytes, Prepare prepare) {
  Entries().push_back({std::move(name), referenceBytes, std::move(prepare)});
}

}  // namespace vorlinde::bench

int main(int argc, char** argv) {
  using namespace vorlinde::bench;
  const std::string filter = argc > 1 ? argv[1] : "";
  std::printf("%-52s%7s%7s%7s%7s%7s\n", "time as a multiple of memcpy, at CPU level", "0", "1", "2", "3", "4");
  for (const Entry& entry : Entries()) {
    if (entry.name.find(filter) != std::string::npos) Run(entry);
  }
}
