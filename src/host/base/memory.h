// The small-block allocator. A page makes and drops millions of small records; each thread keeps free lists by size,
// so that most of them cost a few instructions. A block may be freed by any thread.

#pragma once

#include <cstddef>

namespace zelk {

// Never null: throws std::bad_alloc. Blocks are aligned to 16 bytes and must be freed with the size they were given.
void* D_alloc_small(std::size_t size);
void D_free_small(void* block, std::size_t size) noexcept;

// Hands the calling thread's free blocks to the pool that all threads share. Called after a page.
void tidyup_fastmem();

// Derive from this to have `new` and std::make_unique use the allocator. DLIST_PTR already does.
struct SmallBlock {
  static void* operator new(std::size_t size) { return D_alloc_small(size); }
  static void operator delete(void* block, std::size_t size) noexcept { D_free_small(block, size); }

  bool operator==(const SmallBlock&) const = default;
};

}  // namespace zelk
