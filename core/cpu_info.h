// What the CPU says of itself: its features, its time-stamp counter and its caches.
#pragma once

#include <cstdint>

#include "core/status.h"

namespace vorlinde {

// What CPUID answers; a leaf that does not need a sub-leaf ignores it.
struct CpuidRegisters {
  uint32_t eax, ebx, ecx, edx;
};
void QueryCpuid(int32_t out[4], int32_t leaf, int32_t subLeaf);

int32_t HasCpuid();
int32_t GetMaxCpuidLeaf();
// 1 if the CPU describes its caches in leaves 2 and 4; many leave zeros there.
int32_t HasCacheLeaves();

int32_t HasTsc();
int32_t HasMmx();
int32_t HasSse();
int32_t HasSse2();
int32_t HasMultipleLogicalCpus();
int32_t HasSse3();
int32_t HasSsse3();
int32_t HasSse41();
int32_t HasSse42();
int32_t HasMovbe();
// 1 if both the CPU and the operating system support AVX.
int32_t HasAvx();
int32_t HasLongMode();
int32_t GetCoresPerPackage();

// Flags are 0 or 1.
struct CpuInfo {
  int32_t family;
  int32_t stepping;
  int32_t model;
  int32_t type;
  int32_t featureFlags;  // leaf 1, EDX
  int32_t cacheFlagsA;   // leaf 2, EAX
  int32_t cacheFlagsD;   // leaf 2, EDX
  int32_t hasMmx;
  int32_t reserved;  // GetCpuInfo leaves it alone
  int32_t hasSse;
  int32_t hasSse2;
  int32_t hasMultipleLogicalCpus;
  int32_t hasSse3;
  int32_t hasLongMode;
  int32_t hasSsse3;
  int32_t coresPerPackage;
  int32_t hasSse41;
  int32_t hasSse42;
  int32_t extendedFamily;
  int32_t extendedModel;
  int32_t hasMovbe;
  int32_t hasAvx;            // the CPU's bit alone, whatever the operating system supports
  int32_t hasExtendedState;  // the operating system saves extended state
};
void GetCpuInfo(CpuInfo* info);

uint64_t ReadTimeStampCounter();

// A cache that the CPU can name with one descriptor byte.
struct CacheDescriptor {
  int32_t descriptor;
  int32_t size;  // in bytes
};
// All data and unified caches that have a descriptor, largest first, closed by an entry of zeros.
extern const CacheDescriptor CacheDescriptorTable[];

// The first cache of `table` that the descriptor bytes of a leaf-2 answer name, in bytes; -1 if there is none.
int32_t FindDescribedCache(const CpuidRegisters& leaf2, const CacheDescriptor* table);
// The same for the answer of this CPU.
int32_t LookupLeaf2CacheSize(const CacheDescriptor* table);

// The size of the largest data or unified cache in bytes; 0, with a warning, where the CPU does not tell. The first
// call finds it, later ones repeat the answer.
Status QueryLargestCacheSize(int32_t* size);

}  // namespace vorlinde
