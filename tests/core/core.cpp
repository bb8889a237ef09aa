/*
 * Checks the base layer: CPU queries, floating-point control, aligned memory, and the copies,
 * fills, channel moves, mirrors and borders of images. The image tests build one expected image by
 * a per-pixel rule, then run the function at each CPU level on a fresh destination and compare.
 * Here the result doesn't depend on the level, so the expected image is made outside the level
 * loop. The CPU level, the floating-point registers and the allocation hooks are shared state, so
 * tests that change them put them back. The last test fixes the order in which wrong arguments are
 * reported.
 */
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

#include "core/border.h"
#include "core/channels.h"
#include "core/copy.h"
#include "core/cpu_info.h"
#include "core/fill.h"
#include "core/fp_control.h"
#include "core/memory.h"
#include "core/mirror.h"
#include "core/vec_copy.h"
#include "tests/support/heap.h"
#include "tests/support/image.h"
#include "tests/support/interference.h"

namespace vorlinde::test {
namespace {

// --- CPU level, CPU and floating-point control, memory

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
  // Holds as long as the tests that ran before left the level at 0.
  EXPECT_EQ(ActiveCpuLevel, 0);
  for (const auto& row : table) {
    for (const int32_t code : row.codes) {
      EXPECT_EQ(SetCpuLevel(code), Status::Ok);
      EXPECT_EQ(ActiveCpuLevel, row.level) << "code " << code;
    }
  }
  for (const int32_t unknown : {0x41, 0x61, -2}) EXPECT_EQ(SetCpuLevel(unknown), Status::UnknownCpuType);
  // Unknown codes leave the level as it was: 4, from the last code in the table.
  EXPECT_EQ(ActiveCpuLevel, 4);
  // Back to level 0, so that later tests don't inherit level 4.
  SetCpuLevel(-1);
}

// What the operating system says of its first CPU.
std::map<std::string, std::string> SystemsView() {
  std::map<std::string, std::string> fields;
  std::ifstream file("/proc/cpuinfo");
  // An empty line ends the block of the first processor.
  for (std::string line; std::getline(file, line) && !line.empty();) {
    // Names such as "cpu family" contain a space, so just a tab or colon ends them. The value
    // keeps the space after the colon and gets one more at its end, so that each flag has a space
    // on both sides.
    fields[line.substr(0, line.find_first_of("\t:"))] = line.substr(line.find(':') + 1) + ' ';
  }
  return fields;
}

TEST(CpuInfo, AgreesWithTheOperatingSystem) {
  const std::map<std::string, std::string> system = SystemsView();
  const auto has = [&](const std::string& flag) {
    // Without the spaces, a search for "sse" would also find "sse2".
    return system.at("flags").find(' ' + flag + ' ') != std::string::npos;
  };
  CpuInfo info{};
  // A mark in a field that GetCpuInfo has to leave alone; it is checked further down.
  info.reserved = 77;
  GetCpuInfo(&info);
  const struct {
    const char* flag;
    // Each feature is asked twice, through its own function and through the filled structure, and
    // both must match the system's flag, which is 0 or 1.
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
  // The system shows the family as one number, the sum of both fields.
  EXPECT_EQ(info.family + info.extendedFamily, std::stoi(system.at("cpu family")));
  // The extended model supplies the upper four bits: 9 and 14 make 9 * 16 + 14 = 158.
  EXPECT_EQ(info.extendedModel * 16 + info.model, std::stoi(system.at("model")));
  EXPECT_EQ(info.stepping, std::stoi(system.at("stepping")));
  EXPECT_EQ(info.reserved, 77);
  // Less or equal, because the system may list the flag although the function answers 0.
  EXPECT_LE(HasMultipleLogicalCpus(), has("ht"));
  EXPECT_GE(GetCoresPerPackage(), 1);
  EXPECT_EQ(HasCpuid(), 1);

  int32_t leaf[4];
  QueryCpuid(leaf, 0, 0);
  EXPECT_EQ(leaf[0], std::stoi(system.at("cpuid level")));
  EXPECT_EQ(leaf[0], GetMaxCpuidLeaf());
  // The vendor text lies in EBX, EDX, ECX in that order, while the array holds EAX, EBX, ECX, EDX;
  // hence 1, 3, 2.
  const int32_t vendor[] = {leaf[1], leaf[3], leaf[2]};
  // The 12 letters have no terminator, so the length is given. The system's text starts with the
  // space that SystemsView keeps.
  EXPECT_EQ(std::string(reinterpret_cast<const char*>(vendor), 12), system.at("vendor_id").substr(1, 12));
}

TEST(CpuInfo, TimeStampCounterAdvances) {
  const uint64_t before = ReadTimeStampCounter();
  std::this_thread::sleep_for(std::chrono::milliseconds(2));
  EXPECT_GT(ReadTimeStampCounter(), before);
}

TEST(CpuInfo, FindsTheLargestDescribedCache) {
  // The low byte of the first register is the number of times to ask, not a descriptor; other
  // bytes may each describe a cache, and the largest one wins. In the third case the first
  // register alone would give 512 << 10, but a byte in the third register raises it to 4 << 20.
  // With no known descriptor the answer is -1.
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
  // The function that asks the CPU itself must agree with the pure search when that is fed the
  // registers read here.
  EXPECT_EQ(LookupLeaf2CacheSize(CacheDescriptorTable),
            FindDescribedCache(std::bit_cast<CpuidRegisters>(leaf2), CacheDescriptorTable));
}

TEST(CpuInfo, AnswersTheSameCacheSizeTwice) {
  int32_t first = -1, second = -1;
  EXPECT_EQ(QueryLargestCacheSize(nullptr), Status::NullPointer);
  const Status status = QueryLargestCacheSize(&first);
  // A CPU may not tell its cache size, so either outcome passes, but success and a positive size
  // must go together.
  EXPECT_EQ(status == Status::Ok, first > 0);
  // The second call must repeat both the status and the size.
  EXPECT_EQ(QueryLargestCacheSize(&second), status);
  EXPECT_EQ(first, second);
}

TEST(FpControl, ScopeRestoresTheRegister) {
  const uint32_t initial = ResetMxcsr();
  // Starts from a state that differs from the default, so restoring the default instead of the
  // previous value would be noticed.
  SetMxcsrBits(kRoundUp | 0x40, kRoundingMask | 0x40);  // with denormals as zero
  const uint32_t before = GetMxcsr();
  {
    const MxcsrScope scope = RoundToNearest();
    // Rounding to nearest is the mode with both rounding bits clear. The scope changes those bits
    // and keeps the rest, including denormals as zero.
    EXPECT_EQ(GetMxcsr(), before & ~kRoundingMask);
  }
  EXPECT_EQ(GetMxcsr(), before);
  RestoreMxcsr(initial);
}

TEST(FpControl, DenormalsCanCountAsZero) {
  ASSERT_EQ(HasDenormalsAreZero(), 1);  // every CPU with 64-bit mode has it
  // Volatile keeps the compiler from working out the product itself, which would ignore the
  // control register.
  volatile float tiny = std::numeric_limits<float>::denorm_min(), product;
  {
    const MxcsrScope scope(0x40, 0x40);
    // Without the scope this would be about 1.4e-15, which is not zero.
    product = tiny * 1e30f;
  }
  EXPECT_EQ(product, 0);
}

TEST(FpControl, TranslatesTheX87ControlWord) {
  // In the portable form a set exception bit means that the exception is masked.
  constexpr FpControlBits kAllMasked = 0x8001F;
  const uint32_t initial = GetX87ControlWord();
  GetAndClearX87StatusWord();  // a raised flag would trap once its exception is unmasked
  RestoreX87ControlWord(0x037F);
  // The second argument selects the bits to change. With 0 nothing changes and the call just
  // reports the state.
  EXPECT_EQ(SetX87ControlPortable(0, 0), kAllMasked);
  // Bit 0x40 of the control word is reserved, so it is left out of the comparisons.
  EXPECT_EQ(GetX87ControlWord() & ~0x40u, 0x033Fu);
  // Both rounding bits go on: 0x300 in the portable form is 0x0C00 in the register, which turns
  // 0x033F into 0x0F3F.
  EXPECT_EQ(SetX87ControlPortable(0x300, 0x300), kAllMasked | 0x300);
  EXPECT_EQ(GetX87ControlWord() & ~0x40u, 0x0F3Fu);
  // Just the precision field is selected, so the rounding bits of the call before stay: 0x0F3F
  // becomes 0x0E3F and 0x300 is still reported.
  EXPECT_EQ(SetX87ControlPortable(0x10000, kFpPrecision), kAllMasked | 0x10300);
  EXPECT_EQ(GetX87ControlWord() & ~0x40u, 0x0E3Fu);
  // Overflow is selected but not set, so its mask bit is cleared while the infinity bit is set:
  // 0x0E3F becomes 0x1E3F and then 0x1E37.
  EXPECT_EQ(SetX87ControlPortable(kFpInfinity, kFpInfinity | kFpOverflow), (kAllMasked ^ kFpOverflow) | 0x50300);
  EXPECT_EQ(GetX87ControlWord() & ~0x40u, 0x1E37u);
  RestoreX87ControlWord(initial);

  // Flags stay raised until they are cleared, so older ones would mix with the one raised below.
  GetAndClearX87StatusWord();
  // Long double arithmetic runs on the x87 unit, whose flags are read here; volatile makes the
  // division happen at run time.
  volatile long double zero = 0, quotient = 1 / zero;
  (void)quotient;
  EXPECT_EQ(GetX87StatusWord() & 0x3F, 0x04u);
  EXPECT_EQ(GetX87StatusPortable(), kFpZeroDivide);
  // Returns the flags and clears them; the next line sees the effect.
  EXPECT_EQ(GetAndClearX87StatusPortable(), kFpZeroDivide);
  EXPECT_EQ(GetX87StatusPortable(), 0u);
}

TEST(FpControl, TellsNaNAndInfinity) {
  using Limits = std::numeric_limits<double>;
  // The sign and the kind of a NaN must make no difference.
  const double nans[] = {Limits::quiet_NaN(), Limits::signaling_NaN(), -Limits::quiet_NaN()};
  for (const double nan : nans) EXPECT_TRUE(IsNaN(nan) && !IsFinite(nan));
  EXPECT_TRUE(!IsNaN(-Limits::infinity()) && !IsFinite(-Limits::infinity()));
  EXPECT_TRUE(!IsNaN(-Limits::max()) && IsFinite(-Limits::max()));
}

// The hooks below capture nothing, so they share the address of the block through this variable.
void* lastHeapBlock = nullptr;

TEST(Memory, BlocksAreAlignedAndReturnToTheHeap) {
  // The hooks are global, so the old table is kept and put back at the end.
  const AllocHookTable heap = AllocHooks;
  AllocHooks.allocate = [](size_t size) { return lastHeapBlock = std::malloc(size); };
  AllocHooks.release = [](void* block) {
    // The heap must get back the address it handed out, not the aligned one that the caller used.
    EXPECT_EQ(block, lastHeapBlock);
    lastHeapBlock = nullptr;
    std::free(block);
  };
  for (const int32_t bytes : {1, 31, 32, 33, 1000}) {
    void* block = AlignedAlloc(bytes);
    ASSERT_NE(block, nullptr);
    EXPECT_EQ(reinterpret_cast<uintptr_t>(block) % 32, 0u);
    // Writes the whole length, so a block too short for its alignment shows up in a memory
    // checker.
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
  // The count comes from the replaced heap, so it rises just when AllocBuffer goes through the
  // same hooks.
  EXPECT_EQ(heap.heldBlocks(), 1);
  FreeBuffer(buffer);
  EXPECT_EQ(heap.heldBlocks(), 0);
}

TEST(Memory, RefusesWhatDoesNotFit) {
  EXPECT_EQ(AlignedAlloc(0), nullptr);
  EXPECT_EQ(AlignedAlloc(-1), nullptr);
  // 536870912 * 4 is 2^31, one more than a signed 32-bit number holds.
  EXPECT_EQ(AllocInts(536870912), nullptr);
  EXPECT_EQ(AllocInts(1073741825), nullptr);   // 4 bytes in 32 bits
  EXPECT_EQ(AllocInts(-1073741823), nullptr);  // likewise
  // 1073741824 * 2 is 2^31 as well.
  EXPECT_EQ(AllocShorts(1073741824), nullptr);
  EXPECT_EQ(MakeBuffer<double>(int64_t{1} << 40), nullptr);
  int32_t step = -1;
  // 2^28 pixels of 16 bytes are 2^32 bytes, which would be 0 in 32 bits.
  EXPECT_EQ(AllocImage_16BytePixels(1 << 28, 1, &step), nullptr);
  // The row fits with 2^22 bytes; it is the 2^20 rows that make the image too large.
  EXPECT_EQ(AllocImage_4BytePixels(1 << 20, 1 << 20, &step), nullptr);
  EXPECT_EQ(AllocImage_1BytePixels(1, 1, nullptr), nullptr);
  EXPECT_EQ(AllocImage_1BytePixels(1, 0, &step), nullptr);
  EXPECT_EQ(AllocImage_1BytePixels(0, 1, &step), nullptr);
  // The step started as -1, so the refusals have set it to 0.
  EXPECT_EQ(step, 0);
}

TEST(Memory, ImageRowsAreAligned) {
  // The step is the row's length in bytes rounded up to a multiple of 32: 10 pixels of 3 bytes are
  // 30 and give 32, 11 are 33 and give 64, and 17 pixels of 4 bytes are 68 and give 96.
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
    std::memset(image, 1, 2 * c.step);
    FreeImage(image);
  }
}

// --- copies

TEST(VecCopy, CopiesMovesAndZeroes) {
  const int32_t start[] = {1, 2, 3, 4, 5};
  int32_t run[5];
  EXPECT_EQ(VecCopy_F32(reinterpret_cast<const float*>(start), reinterpret_cast<float*>(run), 5), Status::Ok);
  // Source and destination overlap by three elements. A move reads each element before it is
  // overwritten; a plain forward loop would leave 1 in all five places.
  EXPECT_EQ(VecMove_S32(run, run + 1, 4), Status::Ok);
  EXPECT_EQ(std::vector(run, run + 5), (std::vector{1, 1, 2, 3, 4}));
  // The same in the other direction.
  EXPECT_EQ(VecMove_S32(run + 2, run, 3), Status::Ok);
  EXPECT_EQ(std::vector(run, run + 5), (std::vector{2, 3, 4, 3, 4}));
  EXPECT_EQ(VecZero_F32(reinterpret_cast<float*>(run) + 1, 3), Status::Ok);
  EXPECT_EQ(std::vector(run, run + 5), (std::vector{2, 0, 0, 0, 4}));
  EXPECT_EQ(VecCopy_U8(nullptr, nullptr, 0), Status::NullPointer);
  // A length of 0 counts as an error and not as an empty job.
  EXPECT_EQ(VecMove_S32(start, run, 0), Status::BadSize);
  EXPECT_EQ(run[4], 4);

  int16_t shorts[] = {-1, -2, -3, -4};
  EXPECT_EQ(VecMove_S16(shorts, shorts + 1, 2), Status::Ok);
  EXPECT_EQ(VecZero_U8(reinterpret_cast<uint8_t*>(shorts), 3), Status::Ok);
  // The move gives -1, -1, -2, -4. Clearing three bytes then takes all of the first element and
  // the low byte of the second, and 0xFF00 is -256.
  EXPECT_EQ(std::vector(shorts, shorts + 4), (std::vector<int16_t>{0, -256, -2, -4}));
}

template <class T, class Copy>
void TestCopy(Copy copy, int samples) {
  ForEachImageCase([&](const ImageCase& c) {
    const TestImage<T> src(c.size, samples, c.layout), expected(c.size, samples);
    FillRandom(src);
    expected.fill([&](int x, int y, int s) { return src.get(x, y, s); });
    ForEachLevel([&] {
      const TestImage<T> dst(c.size, samples, c.dstLayout);
      ASSERT_EQ(copy(src.data(), src.step(), dst.data(), dst.step(), c.size), Status::Ok);
      ExpectSameImage(expected, dst);
    });
  });
}

TEST(Copy, CopiesEveryPixelAndNothingElse) {
  TestCopy<uint8_t>(CopyImage_U8C1, 1);
  TestCopy<uint8_t>(CopyImage_U8C4, 4);
  TestCopy<float>(CopyImage_F32C1, 1);
  TestCopy<float>(CopyImage_F32C4, 4);
}

// Rows that overlap come out as if a loop had copied element after element.
template <class T, class Copy>
void TestOverlappingCopy(Copy copy, int samples) {
  constexpr ImageSize kSize{23, 3};
  // Distances count samples, not pixels. They cover both directions, a copy onto itself, steps
  // within a small block, and a shift just below, at and above the 23 samples of a one-sample row.
  for (const int distance : {-40, -1, 0, 1, 3, 4, 17, 22, 23, 24, 60}) {
    SCOPED_TRACE(distance);
    const int count = kSize.width * samples;
    std::vector<T> expected(400 + 3 * count);
    // The values repeat after 251 samples, which is no multiple of a block size, so a block copied
    // from the wrong place doesn't look right by chance.
    for (size_t i = 0; i < expected.size(); ++i) expected[i] = static_cast<T>(i % 251);
    const std::vector<T> start = expected;
    const int src = 100, dst = src + distance;
    // Forward order is part of the contract: with distance 1 each element is read after it was
    // written, so the first one spreads over the whole run. This is the opposite of VecMove.
    for (int i = 0; i < 3 * count; ++i) expected[dst + i] = expected[src + i];
    ForEachLevel([&] {
      std::vector<T> actual = start;
      // The step equals the length of a row, so the three rows form one run and a single loop
      // describes the result.
      const int32_t step = count * sizeof(T);
      ASSERT_EQ(copy(&actual[src], step, &actual[dst], step, kSize), Status::Ok);
      ASSERT_EQ(actual, expected);
    });
  }
}

TEST(Copy, OverlappingRowsAreCopiedForwards) {
  TestOverlappingCopy<uint8_t>(CopyImage_U8C1, 1);
  TestOverlappingCopy<uint8_t>(CopyImage_U8C4, 4);
  TestOverlappingCopy<float>(CopyImage_F32C1, 1);
  TestOverlappingCopy<float>(CopyImage_F32C4, 4);
}

template <class T, class Copy>
void TestCopyKeepingFourth(Copy copy) {
  for (int width = 1; width < 40; ++width) {
    // The memory of both rows ends with the third sample of the last pixel.
    const TestImage<T> src({width, 1}, 4, {.missingSamples = 1}), old({width, 1}, 4, {.missingSamples = 1});
    // Different seeds make the fourth samples of the two images differ, so a kernel that copies
    // them is caught.
    FillRandom(src, 1);
    FillRandom(old, 2);
    const TestImage<T> expected(old);
    expected.fill([&](int x, int y, int s) { return s == 3 ? old.get(x, y, s) : src.get(x, y, s); });
    ForEachLevel([&] {
      const TestImage<T> dst(old);
      // The length counts samples, including the fourth one of the last pixel, which isn't in
      // memory; the kernel must not touch it.
      copy(src.data(), dst.data(), 4 * width);
      ExpectSameImage(expected, dst);
    });
  }
}

TEST(Copy, KeepsTheFourthSample) {
  TestCopyKeepingFourth<uint8_t>(CopyRow_U8C4x);
  TestCopyKeepingFourth<uint16_t>(CopyRow_U16C4x);
  TestCopyKeepingFourth<float>(CopyRow_F32C4x);
}

// --- fills

template <class T, class Value, class Fill>
void TestFill(Fill fill, int samples, Value value, const T* pixel) {
  ForEachImageCase([&](const ImageCase& c) {
    const TestImage<T> expected(c.size, samples, c.layout);
    expected.fill([&](int, int, int s) { return pixel[s]; });
    ForEachLevel([&] {
      const TestImage<T> dst(c.size, samples, c.layout);
      ASSERT_EQ(fill(value, dst.data(), dst.step(), c.size), Status::Ok);
      ExpectSameImage(expected, dst);
    });
  });
}

TEST(Fill, FillsEveryPixelAndNothingElse) {
  const uint8_t bytes[] = {1, 2, 3, 4};
  const float floats[] = {std::bit_cast<float>(0x7FA12345), -0.0f, 3, 4};  // a signalling NaN keeps its bits
  TestFill(FillImage_U8C1, 1, bytes[0], bytes);
  TestFill(FillImage_U8C4, 4, bytes, bytes);
  TestFill(FillImage_F32C4, 4, floats, floats);
  TestFill(FillImage_F32C1, 1, floats[1], floats + 1);
}

TEST(Fill, LongRunsKeepTheirPhase) {
  const uint8_t pixel[] = {1, 2, 3, 4};
  // 400,004 bytes, so blocks of 16 or 32 bytes leave one pixel over, which must still start with
  // the first sample.
  const TestImage<uint8_t> expected({100'001, 1}, 4);
  expected.fill([&](int, int, int s) { return pixel[s]; });
  ForEachLevel([&] {
    const TestImage<uint8_t> dst(expected.size(), 4);
    FillImage_U8C4(pixel, dst.data(), dst.step(), dst.size());
    ExpectSameImage(expected, dst);
  });
}

template <class T, class Fill>
void TestFillChannel(Fill fill) {
  ForEachImageCase([&](const ImageCase& c) {
    const TestImage<T> old(c.size, 4, c.layout);
    FillRandom(old);
    for (int channel = 0; channel < 4; ++channel) {
      const TestImage<T> expected(old);
      expected.fill([&](int x, int y, int s) { return s == channel ? T{77} : old.get(x, y, s); });
      ForEachLevel([&] {
        const TestImage<T> dst(old);
        // The function takes no channel number; moving the pointer by whole samples selects the
        // channel.
        ASSERT_EQ(fill(T{77}, dst.data() + channel, dst.step(), c.size), Status::Ok);
        ExpectSameImage(expected, dst);
      });
    }
  });
}

TEST(Fill, FillsOneChannel) {
  TestFillChannel<uint8_t>(FillChannel_U8C4);
  TestFillChannel<float>(FillChannel_F32C4);
  const TestImage<uint8_t> image({19, 1}, 4);
  // Writes channel 0 and watches its neighbour, sample 1.
  ExpectSampleUntouched(image, 1, [&] { FillChannel_U8C4(7, image.data(), image.step(), image.size()); });
}

template <int kPixelBytes>
void TestRowFills() {
  constexpr auto fill = VORLINDE_DISPATCHED(FillRow<kPixelBytes>);
  constexpr auto setMasked = VORLINDE_DISPATCHED(SetRowMasked<kPixelBytes>);
  constexpr auto copyMasked = VORLINDE_DISPATCHED(CopyRowMasked<kPixelBytes>);
  for (const int width : {1, 7, 8, 33, 70, 40'001}) {
    SCOPED_TRACE(testing::Message() << width << " pixels of " << kPixelBytes << " bytes");
    const ImageSize size{width, 1};
    // A pixel is modelled as kPixelBytes samples of one byte, so one template serves all sizes.
    const TestImage<uint8_t> src(size, kPixelBytes), old(size, kPixelBytes), mask(size, 1);
    FillRandom(src, 1);
    FillRandom(old, 2);
    // Groups of eight that are taken whole, left out whole, and mixed.
    mask.fill([](int x, int, int) { return x / 8 % 3 == 0 ? 1 : x / 8 % 3 == 1 ? 0 : x % 2 * 0x80; });
    const TestImage<uint8_t> filled(old), set(old), copied(old);
    // The fill repeats the first pixel of the source; the masked copy further down uses the pixel
    // at the same x.
    filled.fill([&](int, int, int s) { return src.get(0, 0, s); });
    // Any mask byte other than 0 counts as set: the mask holds both 1 and 0x80, so a kernel that
    // tests a single bit fails.
    set.fill([&](int x, int, int s) { return mask.get(x, 0) ? src.get(0, 0, s) : old.get(x, 0, s); });
    copied.fill([&](int x, int, int s) { return mask.get(x, 0) ? src.get(x, 0, s) : old.get(x, 0, s); });
    ForEachLevel([&] {
      const TestImage<uint8_t> a(old), b(old), c(old);
      fill(src.data(), a.data(), width);
      ExpectSameImage(filled, a);
      setMasked(src.data(), b.data(), width, mask.data());
      ExpectSameImage(set, b);
      copyMasked(src.data(), c.data(), width, mask.data());
      ExpectSameImage(copied, c);
    });
  }
}

TEST(Fill, RowKernelsOfEveryPixelSize) {
  TestRowFills<1>();
  TestRowFills<2>();
  TestRowFills<3>();
  TestRowFills<4>();
  TestRowFills<6>();
  TestRowFills<8>();
  TestRowFills<12>();
  TestRowFills<16>();
}

// --- channels

template <class T, class Copy>
void TestChannelCopy(Copy copy, int srcSamples, int dstSamples) {
  ForEachImageCase([&](const ImageCase& c) {
    // The channels follow the width, which covers different pairs without another loop: width 7
    // copies from channel 3 to channel 1. An image with one sample per pixel has just channel 0.
    const int from = srcSamples == 4 ? c.size.width % 4 : 0, to = dstSamples == 4 ? (c.size.width / 4) % 4 : 0;
    const TestImage<T> src(c.size, srcSamples, c.layout), old(c.size, dstSamples, c.dstLayout);
    FillRandom(src, 1);
    FillRandom(old, 2);
    const TestImage<T> expected(old);
    expected.fill([&](int x, int y, int s) { return s == to ? src.get(x, y, from) : old.get(x, y, s); });
    ForEachLevel([&] {
      const TestImage<T> dst(old);
      ASSERT_EQ(copy(src.data() + from, src.step(), dst.data() + to, dst.step(), c.size), Status::Ok);
      ExpectSameImage(expected, dst);
    });
  });
}

TEST(Channels, CopyOneSampleOfEachPixel) {
  TestChannelCopy<uint8_t>(ExtractChannel_U8C4, 4, 1);
  TestChannelCopy<uint8_t>(InsertChannel_U8C4, 1, 4);
  TestChannelCopy<uint8_t>(CopyChannel_U8C4, 4, 4);
  TestChannelCopy<float>(ExtractChannel_F32C4, 4, 1);
  TestChannelCopy<float>(InsertChannel_F32C4, 1, 4);
  TestChannelCopy<float>(CopyChannel_F32C4, 4, 4);
  const TestImage<uint8_t> src({19, 1}, 4), dst(src);
  // The two calls write samples 0 and 2, the neighbours on both sides of the one that is watched.
  ExpectSampleUntouched(dst, 1, [&] {
    InsertChannel_U8C4(src.data(), src.step(), dst.data(), dst.step(), dst.size());
    CopyChannel_U8C4(src.data(), src.step(), dst.data() + 2, dst.step(), dst.size());
  });
}

TEST(Channels, ReorderByEveryOrder) {
  const TestImage<uint8_t> old({37, 2}, 4, {.padding = 3});
  FillRandom(old);
  for (int code = 0; code < 256; ++code) {
    // Takes the four indices from pairs of bits: code 27 gives 3, 2, 1, 0, a reversal. Indices may
    // repeat, as code 0 spreads the first sample over the pixel, so all four samples must be read
    // before one is written.
    const int32_t order[] = {code & 3, code >> 2 & 3, code >> 4 & 3, code >> 6};
    SCOPED_TRACE(testing::PrintToString(order));
    const TestImage<uint8_t> expected(old);
    expected.fill([&](int x, int y, int s) { return old.get(x, y, order[s]); });
    ForEachLevel([&] {
      const TestImage<uint8_t> image(old);
      ASSERT_EQ(ReorderChannels_U8C4InPlace(image.data(), image.step(), image.size(), order), Status::Ok);
      ExpectSameImage(expected, image);
    });
  }
}

// --- mirror

template <class T, class Copy, class InPlace>
void TestMirror(Copy mirror, InPlace mirrorInPlace) {
  ForEachImageCase([&](const ImageCase& c) {
    // In place, a mirrored direction with fewer than two pixels is refused, so these cases are
    // left to the Checks test.
    if (c.size.width < 2 || c.size.height < 2) return;
    const TestImage<T> src(c.size, 4, c.layout), expected(c.size, 4);
    FillRandom(src);
    for (const MirrorAxis axis : {MirrorAxis::TopBottom, MirrorAxis::LeftRight, MirrorAxis::Both}) {
      // Both axes together set both flags, which turns the image by 180 degrees.
      const bool rows = axis != MirrorAxis::LeftRight, columns = axis != MirrorAxis::TopBottom;
      expected.fill([&](int x, int y, int s) {
        return src.get(columns ? c.size.width - 1 - x : x, rows ? c.size.height - 1 - y : y, s);
      });
      ForEachLevel([&] {
        const TestImage<T> dst(c.size, 4, c.dstLayout), image(src);
        ASSERT_EQ(mirror(src.data(), src.step(), dst.data(), dst.step(), c.size, axis), Status::Ok);
        ExpectSameImage(expected, dst);
        ASSERT_EQ(mirrorInPlace(image.data(), image.step(), c.size, axis), Status::Ok);
        ExpectSameImage(expected, image);
      });
    }
  });
}

TEST(Mirror, ExchangesWholePixels) {
  TestMirror<uint8_t>(Mirror_U8C4, Mirror_U8C4InPlace);
  TestMirror<float>(Mirror_F32C4, Mirror_F32C4InPlace);
}

TEST(Mirror, RowKernelsOfEightBytePixels) {
  constexpr auto reverse = VORLINDE_DISPATCHED(ReverseCopy<8>);
  constexpr auto swap = VORLINDE_DISPATCHED(SwapReverse<8>);
  for (const int width : {1, 2, 3, 8, 9}) {
    const TestImage<uint64_t> src({width, 1}, 1), expected({width, 1}, 1);
    FillRandom(src);
    expected.fill([&](int x, int, int) { return src.get(width - 1 - x, 0); });
    ForEachLevel([&] {
      const TestImage<uint64_t> dst({width, 1}, 1), image(src);
      // The destination is given by its end, one past the last pixel.
      reverse(src.data(), dst.data() + width, width);
      ExpectSameImage(expected, dst);
      // Works from both ends towards the middle, so it takes half the width. With 3 pixels that is
      // one exchange and the middle one stays; with 1 pixel it is none.
      swap(image.data(), image.data() + width, width / 2);
      ExpectSameImage(expected, image);
    });
  }
}

// --- borders

struct Border {
  int32_t top, left, bottom, right;
};
// The last entry is wider on both sides than an image of 15 pixels, so a border can't be built by
// copying the image once.
constexpr Border kBorders[] = {{0, 0, 0, 0}, {2, 0, 0, 3}, {0, 9, 1, 0}, {1, 1, 1, 1}, {3, 20, 2, 17}};

// place(src, dst, placement...) against the definition; a null `constant` stands for the nearest pixel of the image.
template <class T, class Place>
void TestBorder(Place place, int samples, const T* constant) {
  for (const Border& border : kBorders) {
    for (const int width : {1, 2, 15, 40}) {
      SCOPED_TRACE(testing::Message() << "width " << width << ", left " << border.left);
      const ImageSize size{width, 3}, outer{width + border.left + border.right, 3 + border.top + border.bottom};
      const TestImage<T> src(size, samples, {.padding = 2}), expected(outer, samples);
      FillRandom(src);
      expected.fill([&](int x, int y, int s) {
        // Coordinates within the image, negative above it and to its left.
        const int u = x - border.left, v = y - border.top;
        // With left = 9 and width 2, x = 12 gives u = 3, and the nearest column is 1.
        const int nearestX = std::clamp(u, 0, size.width - 1), nearestY = std::clamp(v, 0, size.height - 1);
        // A pixel belongs to the border exactly when the clamp moved one of its coordinates.
        return constant && (u != nearestX || v != nearestY) ? constant[s] : src.get(nearestX, nearestY, s);
      });
      ForEachLevel([&] {
        const TestImage<T> dst(outer, samples, {.padding = 7});
        ASSERT_EQ(place(src, dst, border), Status::Ok);
        ExpectSameImage(expected, dst);
      });
    }
  }
}

template <class T, class Copy, class InPlace>
void TestReplicateBorder(Copy copy, InPlace inPlace, int samples) {
  TestBorder<T>(
      [&](const TestImage<T>& src, const TestImage<T>& dst, const Border& border) {
        return copy(src.data(), src.step(), src.size(), dst.data(), dst.step(), dst.size(), border.top, border.left);
      },
      samples, nullptr);
  TestBorder<T>(
      [&](const TestImage<T>& src, const TestImage<T>& dst, const Border& border) {
        // In place, the image has to lie inside the larger one first, so it is copied row by row
        // to its position. The function then gets a pointer to the image, not to the corner of the
        // border, and one step for both.
        T* image = dst.row(border.top) + border.left * samples;
        for (int y = 0; y < src.size().height; ++y) {
          std::memcpy(dst.row(border.top + y) + border.left * samples, src.row(y),
                      src.size().width * samples * sizeof(T));
        }
        return inPlace(image, dst.step(), src.size(), dst.size(), border.top, border.left);
      },
      samples, nullptr);
}

TEST(Border, RepeatsTheNearestPixel) {
  TestReplicateBorder<uint8_t>(CopyReplicateBorder_U8C1, ReplicateBorder_U8C1InPlace, 1);
  TestReplicateBorder<uint8_t>(CopyReplicateBorder_U8C4, ReplicateBorder_U8C4InPlace, 4);
  TestReplicateBorder<float>(CopyReplicateBorder_F32C1, ReplicateBorder_F32C1InPlace, 1);
  TestReplicateBorder<float>(CopyReplicateBorder_F32C4, ReplicateBorder_F32C4InPlace, 4);
}

TEST(Border, InPlaceLeavesTheImageItselfAlone) {
  static const uint8_t readOnly[] = {1, 2, 3, 4};
  ForEachLevel([] {
    // The border is empty, so there is nothing to write. The array is constant, and storing even
    // the same values in it would be an error, typically a fault in read-only memory.
    EXPECT_EQ(ReplicateBorder_U8C1InPlace(const_cast<uint8_t*>(readOnly), 2, {2, 2}, {2, 2}, 0, 0), Status::Ok);
  });
}

TEST(Border, SurroundsWithAConstant) {
  const uint8_t value[] = {9, 8, 7, 6};
  // Binds the constant to the copy function, so that TestBorder can call it like the others.
  const auto with = [](auto copy, auto constant) {
    return [=](const TestImage<uint8_t>& src, const TestImage<uint8_t>& dst, const Border& border) {
      return copy(src.data(), src.step(), src.size(), dst.data(), dst.step(), dst.size(), border.top, border.left,
                  constant);
    };
  };
  TestBorder(with(CopyConstantBorder_U8C1, value[0]), 1, value);
  TestBorder(with(CopyConstantBorder_U8C3, value), 3, value);
  TestBorder(with(CopyConstantBorder_U8C4, value), 4, value);
}

// --- checks: every error is found in its order, and writes nothing

TEST(Checks, ComeInTheirOrder) {
  uint8_t a[64] = {}, b[64] = {};
  const ImageSize good{2, 2}, empty{0, 2}, negative{2, INT32_MIN}, outer{4, 4};
  // Index 4 in `order` is out of range; `reverse` is valid.
  const int32_t order[] = {0, 1, 2, 4}, reverse[] = {3, 2, 1, 0};
  ForEachLevel([&] {
    EXPECT_EQ(CopyImage_U8C4(a, 8, nullptr, 8, empty), Status::NullPointer);
    EXPECT_EQ(CopyImage_U8C4(a, 8, b, 8, negative), Status::BadSize);
    EXPECT_EQ(FillImage_U8C4(nullptr, b, 8, empty), Status::NullPointer);
    EXPECT_EQ(FillImage_U8C1(1, b, 8, empty), Status::BadSize);
    EXPECT_EQ(FillChannel_U8C4(1, nullptr, 8, empty), Status::NullPointer);
    EXPECT_EQ(FillChannel_U8C4(1, b, 8, empty), Status::BadSize);
    EXPECT_EQ(ExtractChannel_U8C4(nullptr, 8, b, 8, empty), Status::NullPointer);
    EXPECT_EQ(InsertChannel_U8C4(a, 8, b, 8, empty), Status::BadSize);
    EXPECT_EQ(VecZero_U8(nullptr, 0), Status::NullPointer);
    EXPECT_EQ(VecZero_U8(b, -1), Status::BadSize);

    // The step and the size are wrong as well. The next lines mend one argument at a time, which
    // gives the order null, step, size, index.
    EXPECT_EQ(ReorderChannels_U8C4InPlace(b, 0, empty, nullptr), Status::NullPointer);
    EXPECT_EQ(ReorderChannels_U8C4InPlace(b, 0, empty, order), Status::BadStep);
    EXPECT_EQ(ReorderChannels_U8C4InPlace(b, 8, empty, order), Status::BadSize);
    EXPECT_EQ(ReorderChannels_U8C4InPlace(b, 8, good, order), Status::BadChannelIndex);
    // A valid call, but the bytes are all 0, so the reversal leaves them 0 and the last loop still
    // holds.
    EXPECT_EQ(ReorderChannels_U8C4InPlace(b, 8, {1, 1}, reverse), Status::Ok);

    // Not one of the three axes; it is reported after null pointers and the size.
    constexpr auto kBadAxis = static_cast<MirrorAxis>(3);
    EXPECT_EQ(Mirror_U8C4(a, 8, nullptr, 8, good, kBadAxis), Status::NullPointer);
    EXPECT_EQ(Mirror_U8C4(a, 8, b, 8, empty, kBadAxis), Status::BadSize);
    EXPECT_EQ(Mirror_U8C4(a, 8, b, 8, good, kBadAxis), Status::BadAxis);
    EXPECT_EQ(Mirror_U8C4InPlace(nullptr, 8, empty, kBadAxis), Status::NullPointer);
    // Just the mirrored direction needs two pixels: one row is too few for TopBottom, one column
    // for LeftRight, and Both needs two of each.
    EXPECT_EQ(Mirror_U8C4InPlace(b, 8, {2, 1}, MirrorAxis::TopBottom), Status::BadSize);
    EXPECT_EQ(Mirror_U8C4InPlace(b, 8, {1, 2}, MirrorAxis::LeftRight), Status::BadSize);
    EXPECT_EQ(Mirror_U8C4InPlace(b, 8, {2, 1}, MirrorAxis::Both), Status::BadSize);

    EXPECT_EQ(CopyReplicateBorder_U8C1(nullptr, 0, good, b, 8, outer, 1, 1), Status::NullPointer);
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 0, good, b, 8, empty, 1, 1), Status::BadStep);
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 8, good, b, 0, empty, 1, 1), Status::BadStep);
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 8, empty, b, 8, outer, 1, 1), Status::BadSize);
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 8, good, b, 8, outer, 1, -1), Status::BadSize);
    // 3 columns on the left and 2 of the image make 5, more than the 4 of the outer image.
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 8, good, b, 8, outer, 1, 3), Status::BadSize);
    // INT32_MAX plus the 2 rows of the image would wrap to a negative number in 32 bits and then
    // seem to fit.
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 8, good, b, 8, outer, INT32_MAX, 0), Status::BadSize);
    EXPECT_EQ(CopyReplicateBorder_U8C1(a, 8, good, b, 8, outer, 0, INT32_MAX), Status::BadSize);
    EXPECT_EQ(CopyReplicateBorder_U8C4(a, 8, good, b, 8, outer, 0, 1 << 30), Status::BadSize);  // 0 bytes in 32 bits
    EXPECT_EQ(ReplicateBorder_U8C1InPlace(nullptr, 0, empty, outer, 1, 1), Status::NullPointer);
    EXPECT_EQ(ReplicateBorder_U8C1InPlace(b, 0, empty, outer, 1, 1), Status::BadStep);
    EXPECT_EQ(ReplicateBorder_U8C1InPlace(b, 8, good, outer, -1, 1), Status::BadSize);
    EXPECT_EQ(CopyConstantBorder_U8C1(a, 0, empty, nullptr, 8, outer, 1, 1, 7), Status::NullPointer);
    EXPECT_EQ(CopyConstantBorder_U8C1(a, 0, empty, b, 8, outer, 1, 1, 7), Status::BadStep);
    EXPECT_EQ(CopyConstantBorder_U8C1(a, 8, empty, b, -8, outer, 1, 1, 7), Status::BadStep);
    // The constant is null too, but the image doesn't fit with 3 rows above it, and the size is
    // reported first. With a fitting position the null constant is found in the next line.
    EXPECT_EQ(CopyConstantBorder_U8C4(a, 8, good, b, 8, outer, 3, 1, nullptr), Status::BadSize);
    EXPECT_EQ(CopyConstantBorder_U8C4(a, 8, good, b, 8, outer, 1, 1, nullptr), Status::NullPointer);
  });
  // This is the destination of the refused calls, so a write before the last check would show
  // here.
  for (const uint8_t byte : b) EXPECT_EQ(byte, 0);
}

}  // namespace
}  // namespace vorlinde::test
