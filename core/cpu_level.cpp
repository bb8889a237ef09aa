/*
 * Maps a CPU type code to one of the five levels and publishes it in the atomic that every
 * dispatched call reads to choose its body.
 */
#include "core/cpu_level.h"

namespace vorlinde {

std::atomic<int32_t> ActiveCpuLevel{0};

Status SetCpuLevel(int32_t cpuTypeCode) {
  CpuLevel level;
  switch (cpuTypeCode) {
    case -1:
    case 0x00:
    case 0x60:
      level = CpuLevel::Base;
      break;
    case 0x20:
    case 0x42:
      level = CpuLevel::Sse3;
      break;
    case 0x21:
    case 0x22:
    case 0x24:
    case 0x43:
      level = CpuLevel::Ssse3;
      break;
    case 0x23:
    case 0x25:
    case 0x26:
    case 0x44:
    case 0x45:
    case 0x47:
      level = CpuLevel::Sse41;
      break;
    case 0x46:
      level = CpuLevel::Avx;
      break;
    default:
      return Status::UnknownCpuType;
  }
  // Relaxed order is enough, because the level is a lone index and no other data is published with
  // it.
  ActiveCpuLevel.store(static_cast<int32_t>(level), std::memory_order_relaxed);
  return Status::Ok;
}

}  // namespace vorlinde
