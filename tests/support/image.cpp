/*
 * Supplies the guarded memory behind test images and the loops that repeat a test over image
 * shapes and CPU levels. Small mappings are kept and reused, with their page protection intact.
 * Both loops stop after a fatal failure, since an ASSERT only leaves the function it stands in.
 */
#include "tests/support/image.h"

#include <sys/mman.h>
#include <unistd.h>

#include <map>
#include <ostream>

#include "core/cpu_info.h"
#include "core/cpu_level.h"

namespace vorlinde::test {

std::ostream& operator<<(std::ostream& out, const Layout& layout) {
  return out << "padding " << layout.padding << (layout.upwards ? ", upwards" : "")
             << (layout.guardBefore ? ", guard before" : "");
}

namespace {

// Mapping pages costs more than most tests do with them, so small mappings wait here, by size, for their next owner.
constexpr size_t kLargestSpare = 256 << 10;
auto& Spares() {
  static auto* spares = new std::multimap<size_t, char*>;  // outlives static images
  return *spares;
}

}  // namespace

GuardedMemory::GuardedMemory(size_t bytes, bool guardBefore) {
  const size_t page = sysconf(_SC_PAGESIZE);
  // With pages of 4096 bytes, 100 bytes take one inner page and a mapping of 12288.
  const size_t inner = (bytes + page - 1) / page * page;
  pageBytes_ = inner + 2 * page;
  // Extracting removes the entry, so a mapping never has two owners. An equal total size means an
  // equal inner part.
  if (const auto spare = Spares().extract(pageBytes_)) {
    pages_ = spare.mapped();
    std::memset(pages_ + page, 0, inner);  // as in a new mapping
  } else {
    void* pages = mmap(nullptr, pageBytes_, PROT_NONE, MAP_PRIVATE | MAP_ANONYMOUS, -1, 0);
    if (pages == MAP_FAILED) throw std::bad_alloc();
    pages_ = static_cast<char*>(pages);
    if (mprotect(pages_ + page, inner, PROT_READ | PROT_WRITE) != 0) throw std::bad_alloc();
  }
  // Without guardBefore the data is pushed to the end of the inner pages: 100 bytes start at
  // offset 3996 there, and byte 100 is already unreadable.
  data_ = pages_ + page + (guardBefore ? 0 : inner - bytes);
}

GuardedMemory::~GuardedMemory() {
  if (pageBytes_ <= kLargestSpare) {
    Spares().emplace(pageBytes_, pages_);
  } else {
    munmap(pages_, pageBytes_);
  }
}

void ForEachImageCase(const std::function<void(const ImageCase&)>& test) {
  const Layout layouts[][2] = {
      {{}, {}},
      {{.padding = 7}, {}},
      {{.padding = 16, .upwards = true}, {.padding = 3}},
      {{.guardBefore = true}, {.padding = 5, .guardBefore = true}},
      {{.upwards = true, .guardBefore = true}, {.padding = 4, .upwards = true}},
  };
  std::vector<int32_t> widths(40);
  for (int i = 0; i < 40; ++i) widths[i] = i + 1;
  widths.insert(widths.end(), {64, 101, 257});
  for (const int32_t width : widths) {
    // Ties the height to the width instead of trying all pairs: width 4 gets 5 rows, width 5 gets
    // 1.
    const int32_t height = 1 + width % 5;
    for (const auto& [layout, dstLayout] : layouts) {
      SCOPED_TRACE(testing::Message() << width << " x " << height << ", " << layout << "; to " << dstLayout);
      test({{width, height}, layout, dstLayout});
      if (testing::Test::HasFatalFailure()) return;
    }
  }
}

void ForEachLevel(const std::function<void()>& test) {
  constexpr int32_t kTypeCodes[kCpuLevels] = {-1, 0x20, 0x21, 0x23, 0x46};
  const bool available[kCpuLevels] = {true, HasSse3() != 0, HasSsse3() != 0, HasSse41() != 0, HasAvx() != 0};
  for (int level = 0; level < kCpuLevels; ++level) {
    if (!available[level]) continue;
    SCOPED_TRACE(testing::Message() << "CPU level " << level);
    SetCpuLevel(kTypeCodes[level]);
    test();
    // Set back before the failure check, so that a failed test does not leave its level to the
    // next one.
    SetCpuLevel(kTypeCodes[0]);
    if (testing::Test::HasFatalFailure()) return;
  }
}

}  // namespace vorlinde::test
