/*
 * Asks the CPU about itself with the CPUID instruction and cuts single fields out of the registers
 * that come back. The feature tests execute the instruction again at each call; the size of the
 * largest cache is kept in two atomics once it has been looked for. That search reads the cache
 * list of leaf 4 where the CPU has it, and otherwise matches the descriptor bytes of leaf 2
 * against a table.
 */
#include "core/cpu_info.h"

#include <cpuid.h>

#include <atomic>

namespace vorlinde {
namespace {

constexpr uint32_t kExtendedLeaves = 0x80000000;

// Leaf 4 depends on the sub-leaf, which chooses the cache it describes.
CpuidRegisters Cpuid(uint32_t leaf, uint32_t subLeaf = 0) {
  CpuidRegisters r;
  __cpuid_count(leaf, subLeaf, r.eax, r.ebx, r.ecx, r.edx);
  return r;
}

// `count` must stay below 32, because 1u << 32 is undefined. Bits(0x306A9, 4, 4) shifts to 0x306A
// and masks that to 0xA.
constexpr int32_t Bits(uint32_t value, int first, int count) { return (value >> first) & ((1u << count) - 1); }

int32_t FeatureC(int bit) { return Bits(Cpuid(1).ecx, bit, 1); }
int32_t FeatureD(int bit) { return Bits(Cpuid(1).edx, bit, 1); }

// The size of the largest cache that leaf 4 lists and that holds data, or 0.
int32_t FindListedCache() {
  int32_t best = 0;
  for (uint32_t i = 0; i < 32; ++i) {
    const CpuidRegisters cache = Cpuid(4, i);
    const int32_t type = Bits(cache.eax, 0, 5);
    // Type 0 marks the end of the list.
    if (type == 0) break;
    if (type == 2) continue;  // instructions
    // These three fields and ECX each hold one less than the real value. Fields of 7, 0 and 63
    // with 63 in ECX mean 8 ways, 1 partition, 64-byte lines and 64 sets: 64 * 64 * 1 * 8 = 32768
    // bytes.
    const uint32_t ways = Bits(cache.ebx, 22, 10) + 1;
    const uint32_t partitions = Bits(cache.ebx, 12, 10) + 1;
    const uint32_t lineBytes = Bits(cache.ebx, 0, 12) + 1;
    const auto size = static_cast<int32_t>((cache.ecx + 1) * lineBytes * partitions * ways);
    if (size >= best) best = size;
  }
  return best;
}

}  // namespace

void QueryCpuid(int32_t out[4], int32_t leaf, int32_t subLeaf) {
  const CpuidRegisters r = Cpuid(leaf, subLeaf);
  out[0] = r.eax;
  out[1] = r.ebx;
  out[2] = r.ecx;
  out[3] = r.edx;
}

int32_t HasCpuid() { return 1; }
int32_t GetMaxCpuidLeaf() { return Cpuid(0).eax; }
// The highest leaf is compared first, so that leaf 2 is read only where it exists.
int32_t HasCacheLeaves() { return GetMaxCpuidLeaf() >= 2 && (Cpuid(2).eax & 0xFF) != 0; }

int32_t HasTsc() { return FeatureD(4); }
int32_t HasMmx() { return FeatureD(23); }
int32_t HasSse() { return FeatureD(25); }
int32_t HasSse2() { return FeatureD(26); }
// The count of logical CPUs in EBX has a meaning only when bit 28 is set, so both are tested.
int32_t HasMultipleLogicalCpus() { return FeatureD(28) && Bits(Cpuid(1).ebx, 16, 8) > 1; }
int32_t HasSse3() { return FeatureC(0); }
int32_t HasSsse3() { return FeatureC(9); }
int32_t HasSse41() { return FeatureC(19); }
int32_t HasSse42() { return FeatureC(20); }
int32_t HasMovbe() { return FeatureC(22); }

int32_t HasAvx() {
  // XGETBV raises an invalid-opcode fault unless the operating system has enabled it, which bit 27
  // tells, so this test must come before it.
  if (!FeatureC(27) || !FeatureC(28)) return 0;
  uint32_t low, high;
  __asm__ volatile("xgetbv" : "=a"(low), "=d"(high) : "c"(0));
  return Bits(low, 1, 2) == 3;  // the operating system saves the SSE and the AVX registers
}

int32_t HasLongMode() {
  // Leaf 0x80000001 may be read only if the highest extended leaf lies above 0x80000000.
  return Cpuid(kExtendedLeaves).eax > kExtendedLeaves && Bits(Cpuid(kExtendedLeaves + 1).edx, 29, 1);
}

// The field holds one less than the count, so 3 gives 4; without leaf 4 the answer is 1.
int32_t GetCoresPerPackage() { return GetMaxCpuidLeaf() >= 4 ? Bits(Cpuid(4).eax, 26, 6) + 1 : 1; }

// `info` must not be null. Family and model are stored as the raw fields, with their extensions
// apart: 0x306A9 gives family 6, model 10, stepping 9 and extended model 3, and the caller has to
// combine them.
void GetCpuInfo(CpuInfo* info) {
  const CpuidRegisters features = Cpuid(1);
  info->family = Bits(features.eax, 8, 4);
  info->stepping = Bits(features.eax, 0, 4);
  info->model = Bits(features.eax, 4, 4);
  info->type = Bits(features.eax, 12, 2);
  info->featureFlags = features.edx;
  info->cacheFlagsA = Cpuid(2).eax;
  info->cacheFlagsD = Cpuid(2).edx;
  info->hasMmx = HasMmx();
  info->hasSse = HasSse();
  info->hasSse2 = HasSse2();
  info->hasMultipleLogicalCpus = HasMultipleLogicalCpus();
  info->hasSse3 = HasSse3();
  info->hasLongMode = HasLongMode();
  info->hasSsse3 = HasSsse3();
  info->coresPerPackage = GetCoresPerPackage();
  info->hasSse41 = HasSse41();
  info->hasSse42 = HasSse42();
  info->extendedFamily = Bits(features.eax, 20, 8);
  info->extendedModel = Bits(features.eax, 16, 4);
  info->hasMovbe = HasMovbe();
  info->hasAvx = FeatureC(28);
  info->hasExtendedState = FeatureC(27);
}

// The CPU may execute this read out of order with the instructions around it.
uint64_t ReadTimeStampCounter() { return __builtin_ia32_rdtsc(); }

// FindDescribedCache returns the first entry that matches, so a new entry must be placed by its
// size, and before the zeros that end the search.
const CacheDescriptor CacheDescriptorTable[] = {
    {0xEC, 24 << 20},  {0xEB, 18 << 20},  {0x4D, 16 << 20},  {0xEA, 12 << 20},
    {0x4C, 12 << 20},  {0xE4, 8 << 20},   {0xDE, 8 << 20},   {0x4B, 8 << 20},
    {0x47, 8 << 20},   {0x4E, 6 << 20},   {0x4A, 6 << 20},   {0xE3, 4 << 20},
    {0xDD, 4 << 20},   {0xD8, 4 << 20},   {0x49, 4 << 20},   {0x29, 4 << 20},
    {0x46, 4 << 20},   {0x48, 3 << 20},   {0xE2, 2 << 20},   {0xDC, 2 << 20},
    {0xD7, 2 << 20},   {0xD2, 2 << 20},   {0x25, 2 << 20},   {0x7D, 2 << 20},
    {0x85, 2 << 20},   {0x45, 2 << 20},   {0xD6, 1 << 20},   {0xD1, 1 << 20},
    {0x23, 1 << 20},   {0x87, 1 << 20},   {0x7C, 1 << 20},   {0x78, 1 << 20},
    {0x84, 1 << 20},   {0x44, 1 << 20},   {0xD0, 512 << 10}, {0x22, 512 << 10},
    {0x7B, 512 << 10}, {0x80, 512 << 10}, {0x86, 512 << 10}, {0x3E, 512 << 10},
    {0x7F, 512 << 10}, {0x83, 512 << 10}, {0x43, 512 << 10}, {0x3D, 384 << 10},
    {0x21, 256 << 10}, {0x7A, 256 << 10}, {0x82, 256 << 10}, {0x3C, 256 << 10},
    {0x3F, 256 << 10}, {0x42, 256 << 10}, {0x3A, 192 << 10}, {0x79, 128 << 10},
    {0x39, 128 << 10}, {0x3B, 128 << 10}, {0x41, 128 << 10}, {0, 0},
};

int32_t FindDescribedCache(const CpuidRegisters& leaf2, const CacheDescriptor* table) {
  const uint32_t timesToAsk = leaf2.eax & 0xFF;
  // The low byte of EAX is a count and no descriptor, which is why it is masked out below.
  if (timesToAsk != 1) return -1;
  // A register with its top bit set holds no descriptors, and a descriptor of 0 says nothing.
  uint32_t registers[] = {leaf2.eax & ~0xFFu, leaf2.ebx, leaf2.ecx, leaf2.edx};
  // The table is the outer loop, so its order decides and not that of the registers: with 0x7A in
  // EAX and 0x43 in EDX, the result is the 512 KiB of 0x43, not the 256 KiB of 0x7A.
  for (const CacheDescriptor* cache = table; cache->descriptor != 0; ++cache) {
    for (const uint32_t value : registers) {
      if (value & 0x80000000) continue;
      for (int shift = 0; shift < 32; shift += 8) {
        if (((value >> shift) & 0xFF) == static_cast<uint32_t>(cache->descriptor)) return cache->size;
      }
    }
  }
  return -1;
}

int32_t LookupLeaf2CacheSize(const CacheDescriptor* table) { return FindDescribedCache(Cpuid(2), table); }

Status QueryLargestCacheSize(int32_t* size) {
  // Must differ from the value of each Status stored below, or that answer would be looked for
  // again at every call.
  constexpr int32_t kNotAsked = 1;
  static std::atomic<int32_t> knownStatus{kNotAsked};
  static std::atomic<int32_t> knownSize{0};

  if (size == nullptr) return Status::NullPointer;
  if (knownStatus.load(std::memory_order_acquire) == kNotAsked) {
    Status status = Status::CacheInfoUnavailable;
    if (HasCacheLeaves()) {
      // Descriptors are used only where the highest leaf is 2 or 3. Their -1 for no match and the
      // 0 of the list both become CacheSizeNotFound, and the known size stays 0.
      const int32_t found = GetMaxCpuidLeaf() >= 4 ? FindListedCache() : LookupLeaf2CacheSize(CacheDescriptorTable);
      status = found > 0 ? Status::Ok : Status::CacheSizeNotFound;
      if (found > 0) knownSize.store(found, std::memory_order_relaxed);
    }
    // Two threads may get here at once: both store the same answer, the size before the status that vouches for it.
    knownStatus.store(static_cast<int32_t>(status), std::memory_order_release);
  }
  *size = knownSize.load(std::memory_order_relaxed);
  // Relaxed loads are enough here: this thread has either seen the status with acquire order or
  // stored both values itself.
  return static_cast<Status>(knownStatus.load(std::memory_order_relaxed));
}

}  // namespace vorlinde
