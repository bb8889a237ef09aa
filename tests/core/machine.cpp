// The CPU and its levels, floating-point control, and memory.
#include <gtest/gtest.h>

#include <bit>
#include <chrono>
#include <cmath>
#include <cstdlib>
#include <fstream>
#include <limits>
#include <map>
#include <string>
#include <thread>

#include "core/cpu_info.h"
#include "core/cpu_level.h"
#include "core/fp_control.h"
#include "core/memory.h"
#include "tests/support/heap.h"
#include "tests/support/image.h"

namespace vorlinde::test {
namespace {

TEST(CpuLevel, FollowsTheTypeCode) {
  const struct {
    int32_t level;
    std::vector<int32_t> codes;
  } table[] = {
      {0, {-1, 0x00, 0x60}},
      {1, {0x20, 0x42}},
      {2, {0x21, 0x22, 0x24, 0x43}},
      {3, {0x23, 0x25, 0x26, 0x44, 0x45, 0x47}},
      {4, {0x46}},
  };
  // This relies on no earlier test having left a different level behind, which is why the last
  // line of the test sets code -1 again, the first entry of the level 0 row.
  EXPECT_EQ(ActiveCpuLevel, 0);
  for (const auto& row : table) {
    for (const int32_t code : row.codes) {
      EXPECT_EQ(SetCpuLevel(code), Status::Ok);
      EXPECT_EQ(ActiveCpuLevel, row.level) << "code " << code;
    }
  }
  // A refused code must leave the level alone, so it is still 4 from 0x46, the last code in the
  // table.
  for (const int32_t unknown : {0x41, 0x61, -2}) EXPECT_EQ(SetCpuLevel(unknown), Status::UnknownCpuType);
  EXPECT_EQ(ActiveCpuLevel, 4);
  SetCpuLevel(-1);
}

// What the operating system says of its first CPU.
std::map<std::string, std::string> SystemsView() {
  std::map<std::string, std::string> fields;
  std::ifstream file("/proc/cpuinfo");
  // An empty line ends the entry of a processor, so reading stops after the first one.
  for (std::string line; std::getline(file, line) && !line.empty();) {
    // The key ends at the first tab or colon, so "cpu family\t: 6" is stored under "cpu family".
    // The value keeps the space after the colon and gains one at the end, which puts a space on
    // both sides of each flag, the first and last included.
    fields[line.substr(0, line.find_first_of("\t:"))] = line.substr(line.find(':') + 1) + ' ';
  }
  return fields;
}

TEST(CpuInfo, AgreesWithTheOperatingSystem) {
  const std::map<std::string, std::string> system = SystemsView();
  const auto has = [&](const std::string& flag) {
    // The surrounding spaces make this a whole-word match: a search for "sse" must not succeed on
    // "sse2" or "ssse3". A field that is absent makes at() throw, which fails the test.
    return system.at("flags").find(' ' + flag + ' ') != std::string::npos;
  };
  CpuInfo info{};
  // A marker value, compared further down, to show that GetCpuInfo leaves this field as the caller
  // set it.
  info.reserved = 77;
  GetCpuInfo(&info);
  // Each row checks two routes to one fact, the single query and the field in CpuInfo, against the
  // system's flag. Linux lists SSE3 as "pni". The AVX field is combined with the extended state
  // field because the system lists "avx" only when it can also save the wider registers.
  const struct {
    const char* flag;
    int32_t answer, field;
  } features[] = {
      {"tsc", HasTsc(), info.featureFlags >> 4 & 1},
      {"mmx", HasMmx(), info.hasMmx},
      {"sse", HasSse(), info.hasSse},
      {"sse2", HasSse2(), info.hasSse2},
      {"pni", HasSse3(), info.hasSse3},
      {"ssse3", HasSsse3(), info.hasSsse3},
      {"sse4_1", HasSse41(), info.hasSse41},
      {"sse4_2", HasSse42(), info.hasSse42},
      {"movbe", HasMovbe(), info.hasMovbe},
      {"lm", HasLongMode(), info.hasLongMode},
      {"avx", HasAvx(), info.hasAvx & info.hasExtendedState},
  };
  for (const auto& feature : features) {
    EXPECT_EQ(feature.answer, has(feature.flag)) << feature.flag;
    EXPECT_EQ(feature.field, has(feature.flag)) << feature.flag;
  }
  EXPECT_EQ(info.family + info.extendedFamily, std::stoi(system.at("cpu family")));
  // The extended part supplies the high four bits: 9 and 14 give 9 * 16 + 14 = 158.
  EXPECT_EQ(info.extendedModel * 16 + info.model, std::stoi(system.at("model")));
  EXPECT_EQ(info.stepping, std::stoi(system.at("stepping")));
  EXPECT_EQ(info.reserved, 77);
  // One direction only: the answer may be 0 on a CPU that has the flag, but must not be 1 without
  // it.
  EXPECT_LE(HasMultipleLogicalCpus(), has("ht"));
  EXPECT_GE(GetCoresPerPackage(), 1);
  EXPECT_EQ(HasCpuid(), 1);

  int32_t leaf[4];
  QueryCpuid(leaf, 0, 0);
  EXPECT_EQ(leaf[0], std::stoi(system.at("cpuid level")));
  EXPECT_EQ(leaf[0], GetMaxCpuidLeaf());
  // CPUID spells the vendor name in EBX, EDX, ECX, while the array is in EAX, EBX, ECX, EDX order,
  // hence 1, 3, 2. The substr below drops the space that SystemsView keeps in front.
  const int32_t vendor[] = {leaf[1], leaf[3], leaf[2]};
  EXPECT_EQ(std::string(reinterpret_cast<const char*>(vendor), 12), system.at("vendor_id").substr(1, 12));
}

TEST(CpuInfo, TimeStampCounterAdvances) {
  const uint64_t before = ReadTimeStampCounter();
  std::this_thread::sleep_for(std::chrono::milliseconds(2));
  EXPECT_GT(ReadTimeStampCounter(), before);
}

TEST(CpuInfo, FindsTheLargestDescribedCache) {
  // Sizes are in bytes, and -1 means that nothing was found. In the second row 0x43 and 0x49 stand
  // together and the larger size wins, 4 MiB over the 512 KiB that 0x43 gives alone in the fourth.
  const struct {
    CpuidRegisters leaf2;
    int32_t size;
  } cases[] = {
      {{0x2C307D01, 0, 0, 0}, 2 << 20},
      {{0x00000001, 0x4349, 0, 0}, 4 << 20},
      {{0x00004301, 0, 0x49000000, 0x80000049}, 4 << 20},
      {{0x00004301, 0, 0, 0x80000049}, 512 << 10},  // a register with its top bit set says nothing
      {{0x0000FF01, 0, 0, 0}, -1},
      {{0x00000001, 0, 0, 0}, -1},
      {{0x00004902, 0, 0, 0}, -1},  // would have to be asked twice
  };
  for (const auto& c : cases) EXPECT_EQ(FindDescribedCache(c.leaf2, CacheDescriptorTable), c.size) << c.leaf2.eax;

  int32_t leaf2[4];
  QueryCpuid(leaf2, 2, 0);
  EXPECT_EQ(LookupLeaf2CacheSize(CacheDescriptorTable),
            FindDescribedCache(std::bit_cast<CpuidRegisters>(leaf2), CacheDescriptorTable));
}

TEST(CpuInfo, AnswersTheSameCacheSizeTwice) {
  int32_t first = -1, second = -1;
  EXPECT_EQ(QueryLargestCacheSize(nullptr), Status::NullPointer);
  const Status status = QueryLargestCacheSize(&first);
  // Success and a positive size must go together. Where the CPU describes no cache, the repeated
  // call must fail with the same status.
  EXPECT_EQ(status == Status::Ok, first > 0);
  EXPECT_EQ(QueryLargestCacheSize(&second), status);
  EXPECT_EQ(first, second);
}

TEST(FpControl, ScopeRestoresTheRegister) {
  const uint32_t initial = ResetMxcsr();
  // Starting from a non-default rounding mode and an extra bit shows that the scope puts back what
  // it found, not a default.
  SetMxcsrBits(kRoundUp | 0x40, kRoundingMask | 0x40);  // with denormals as zero
  const uint32_t before = GetMxcsr();
  {
    const MxcsrScope scope = RoundToNearest();
    EXPECT_EQ(GetMxcsr(), before & ~kRoundingMask);
  }
  EXPECT_EQ(GetMxcsr(), before);
  RestoreMxcsr(initial);
}

TEST(FpControl, DenormalsCanCountAsZero) {
  ASSERT_EQ(HasDenormalsAreZero(), 1);  // every CPU with 64-bit mode has it
  // Volatile keeps the compiler from working out the product itself, where the control register
  // would have no say.
  volatile float tiny = std::numeric_limits<float>::denorm_min(), product;
  {
    const MxcsrScope scope(0x40, 0x40);
    // About 1.4e-45 * 1e30 is 1.4e-15, an ordinary float, so a zero can only come from the operand
    // being read as zero, not from a tiny result being flushed.
    product = tiny * 1e30f;
  }
  EXPECT_EQ(product, 0);
}

TEST(FpControl, TranslatesTheX87ControlWord) {
  constexpr FpControlBits kAllMasked = 0x8001F;
  const uint32_t initial = GetX87ControlWord();
  GetAndClearX87StatusWord();  // a raised flag would trap once its exception is unmasked
  RestoreX87ControlWord(0x037F);
  // An empty mask changes nothing and just reports the settings in the portable layout. Bit 6 of
  // the hardware word is reserved, so the comparisons below leave it out.
  EXPECT_EQ(SetX87ControlPortable(0, 0), kAllMasked);
  EXPECT_EQ(GetX87ControlWord() & ~0x40u, 0x033Fu);
  EXPECT_EQ(SetX87ControlPortable(0x300, 0x300), kAllMasked | 0x300);
  EXPECT_EQ(GetX87ControlWord() & ~0x40u, 0x0F3Fu);
  // The masks limit each call to its own field, so settings pile up: the rounding bits 0x0C00 stay
  // while precision goes from 0x0300 to 0x0200, turning 0x0F3F into 0x0E3F.
  EXPECT_EQ(SetX87ControlPortable(0x10000, kFpPrecision), kAllMasked | 0x10300);
  EXPECT_EQ(GetX87ControlWord() & ~0x40u, 0x0E3Fu);
  // Overflow is in the mask but not in the value, so its exception is unmasked: 0x3F loses bit 3
  // and becomes 0x37, while infinity control adds 0x1000.
  EXPECT_EQ(SetX87ControlPortable(kFpInfinity, kFpInfinity | kFpOverflow), (kAllMasked ^ kFpOverflow) | 0x50300);
  EXPECT_EQ(GetX87ControlWord() & ~0x40u, 0x1E37u);
  RestoreX87ControlWord(initial);

  GetAndClearX87StatusWord();
  // On this platform long double arithmetic runs on the x87 unit, so the division raises the flag
  // there and not in MXCSR.
  volatile long double zero = 0, quotient = 1 / zero;
  (void)quotient;
  EXPECT_EQ(GetX87StatusWord() & 0x3F, 0x04u);
  EXPECT_EQ(GetX87StatusPortable(), kFpZeroDivide);
  // Returns the flags as they were before clearing, so only the next read sees 0.
  EXPECT_EQ(GetAndClearX87StatusPortable(), kFpZeroDivide);
  EXPECT_EQ(GetX87StatusPortable(), 0u);
}

TEST(FpControl, TellsNaNAndInfinity) {
  using Limits = std::numeric_limits<double>;
  // Neither the sign nor the quiet bit may change the verdict.
  const double nans[] = {Limits::quiet_NaN(), Limits::signaling_NaN(), -Limits::quiet_NaN()};
  for (const double nan : nans) EXPECT_TRUE(IsNaN(nan) && !IsFinite(nan));
  EXPECT_TRUE(!IsNaN(-Limits::infinity()) && !IsFinite(-Limits::infinity()));
  EXPECT_TRUE(!IsNaN(-Limits::max()) && IsFinite(-Limits::max()));
}

// Shared by the hooks below, which capture nothing and so need a variable they can reach by name.
void* lastHeapBlock = nullptr;

TEST(Memory, BlocksAreAlignedAndReturnToTheHeap) {
  const AllocHookTable heap = AllocHooks;
  AllocHooks.allocate = [](size_t size) { return lastHeapBlock = std::malloc(size); };
  AllocHooks.release = [](void* block) {
    // The heap must get back the address malloc returned, even where the caller was given a
    // higher, aligned one.
    EXPECT_EQ(block, lastHeapBlock);
    lastHeapBlock = nullptr;
    std::free(block);
  };
  for (const int32_t bytes : {1, 31, 32, 33, 1000}) {
    void* block = AlignedAlloc(bytes);
    ASSERT_NE(block, nullptr);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 32, 0u);
    std::memset(block, 1, bytes);
    AlignedFree(block);
    EXPECT_EQ(lastHeapBlock, nullptr);
  }
  AlignedFree(nullptr);
  AllocHooks = heap;
}

TEST(Memory, BuffersComeFromTheSameHeap) {
  const RefusingHeap heap(/*refused=*/100);
  void* buffer = AllocBuffer(5);
  EXPECT_EQ(heap.heldBlocks(), 1);
  FreeBuffer(buffer);
  EXPECT_EQ(heap.heldBlocks(), 0);
}

TEST(Memory, TypedBlocksHoldTheirElements) {
  static size_t requested;
  const AllocHookTable heap = AllocHooks;
  AllocHooks.allocate = [](size_t size) { return lastHeapBlock = std::malloc(requested = size); };
  for (const auto& [allocate, bytes] : {std::pair{&AllocInts, 400}, {&AllocShorts, 200}}) {
    char* block = static_cast<char*>(allocate(100));
    // Alignment may move the block up inside the raw allocation, so its end is checked against the
    // end of what was requested: 100 ints need 400 bytes beyond the aligned start.
    EXPECT_TRUE(block != nullptr && block + bytes <= static_cast<char*>(lastHeapBlock) + requested) << bytes;
    AlignedFree(block);
  }
  AllocHooks = heap;
}

TEST(Memory, RefusesWhatDoesNotFit) {
  EXPECT_EQ(AlignedAlloc(0), nullptr);
  EXPECT_EQ(AlignedAlloc(-1), nullptr);
  // 536870912 * 4 is 2^31, one more than a signed 32-bit size can hold.
  EXPECT_EQ(AllocInts(536870912), nullptr);
  // 1073741825 * 4 is 2^32 + 4, which would wrap to a harmless-looking 4.
  EXPECT_EQ(AllocInts(1073741825), nullptr);   // 4 bytes in 32 bits
  EXPECT_EQ(AllocInts(-1073741823), nullptr);  // likewise
  EXPECT_EQ(AllocShorts(1073741824), nullptr);
  EXPECT_EQ(MakeBuffer<double>(int64_t{1} << 40), nullptr);
  int32_t step = -1;
  EXPECT_EQ(AllocImage_16BytePixels(1 << 28, 1, &step), nullptr);
  // A row of 2^22 bytes fits, but 2^20 such rows do not, so the total has to be checked as well as
  // the step.
  EXPECT_EQ(AllocImage_4BytePixels(1 << 20, 1 << 20, &step), nullptr);
  EXPECT_EQ(AllocImage_1BytePixels(1, 1, nullptr), nullptr);
  EXPECT_EQ(AllocImage_1BytePixels(1, 0, &step), nullptr);
  EXPECT_EQ(AllocImage_1BytePixels(0, 1, &step), nullptr);
  EXPECT_EQ(step, 0);
}

TEST(Memory, ImageRowsAreAligned) {
  // The step is the row's byte count rounded up to a multiple of 32: 11 pixels of 3 bytes make 33
  // and give 64, while 10 make 30 and give 32.
  const struct {
    void* (*allocate)(int32_t, int32_t, int32_t*);
    int32_t width, step;
  } cases[] = {
      {AllocImage_1BytePixels, 32, 32}, {AllocImage_1BytePixels, 33, 64},    {AllocImage_2BytePixels, 17, 64},
      {AllocImage_3BytePixels, 10, 32}, {AllocImage_3BytePixels, 11, 64},    {AllocImage_4BytePixels, 9, 64},
      {AllocImage_16BytePixels, 3, 64}, {AllocImage_16BytePixelsAlt, 2, 32}, {AllocImage_4BytePixelsAlt, 17, 96},
  };
  for (const auto& c : cases) {
    int32_t step;
    void* image = c.allocate(c.width, 2, &step);
    ASSERT_NE(image, nullptr);
    EXPECT_EQ(step, c.step);
    // Fills both rows, padding included, since the whole step belongs to the caller.
    std::memset(image, 1, 2 * c.step);
    FreeImage(image);
  }
}

}  // namespace
}  // namespace vorlinde::test
