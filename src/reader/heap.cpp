// Only the GNU C library can be told how to keep its heap; elsewhere there is nothing to do.
#include <cstdint>
#include <cstdlib>

#include "zelk/reader.h"

#if defined(__GLIBC__) && !defined(ZELK_SANITIZE)
#include <malloc.h>
#include <sys/mman.h>

void zelk::reader::prepare_heap() {
  constexpr int reserve = 256 << 20;  // address space only: memory is taken as it is touched
  constexpr std::uintptr_t huge_page = 2 << 20;

  mallopt(M_MMAP_MAX, 0);
  mallopt(M_TRIM_THRESHOLD, 2 * reserve);
  void* block = std::malloc(reserve);
  if (!block) return;
  const auto address = reinterpret_cast<std::uintptr_t>(block);
  const std::uintptr_t start = (address + huge_page - 1) & ~(huge_page - 1);
  madvise(reinterpret_cast<void*>(start), reserve - huge_page, MADV_HUGEPAGE);
  // The part before the first huge page stays allocated and untouched: it would be taken in hundreds of small pages.
  block = std::realloc(block, start - address);
}
#else
void zelk::reader::prepare_heap() {}
#endif
