// Rings of nodes, and heap blocks that hang in a ring so that they can be released together with their parent.
#pragma once

#include <cstddef>
#include <memory>

#include "host/base/flags.h"

namespace zelk::style {

// A node of a circular, doubly linked list. Alone, it points at itself.
struct RingNode {
  RingNode* next = nullptr;
  RingNode* previous = nullptr;
};

// Each returns its first argument.
RingNode* ring_init(RingNode* node);
// Splices the whole ring of `node` in behind `after`, `node` first.
RingNode* ring_insert(RingNode* node, RingNode* after);
RingNode* ring_unlink(RingNode* node);
// The nodes other than `head`.
int ring_count(const RingNode* head);

enum class BlockFlag {
  pooled = 0,  // the block goes when its pool goes, and not before
  zeroed = 1,
  all_ones = 2,
  fixed_size = 6,  // `blk_realloc` leaves the block as it is
};
using BlockFlags = Flags<BlockFlag>;

// These return null for a size below 1 and when memory runs out. A parent or pool is another block, or null.
void* blk_alloc(void* parent, std::ptrdiff_t bytes);
void* blk_calloc(std::ptrdiff_t count, std::ptrdiff_t size, BlockFlags flags, void* pool);
// After a failure the old block is still whole, and in its ring.
void* blk_realloc(void* block, void* parent, std::ptrdiff_t bytes, BlockFlags flags);

// Without a base, frees the block alone. With one, also the blocks between the base and the block, which are the
// block's children; the whole ring when the block is its own base.
void blk_free(void* block, void* base, BlockFlags flags);

inline void* blk_alloc_one() { return blk_alloc(nullptr, 1); }
inline void* blk_realloc_n(void* block, std::ptrdiff_t count, std::ptrdiff_t size, void* pool, BlockFlags flags) {
  return blk_realloc(block, pool, count * size, flags);
}
inline void blk_release(void* block, void* pool, BlockFlags flags) { blk_free(block, pool, flags); }
inline void blk_free_tree(void* block) { blk_free(block, block, {}); }

// The pass, its work areas and the page engine each have an entry of their own. None keeps a pool, so all hand out
// blocks that stand alone, and uncleared.
inline void* fc_alloc_bytes(std::ptrdiff_t bytes) { return blk_calloc(bytes, 1, BlockFlag::pooled, nullptr); }
inline void fc_free_bytes(void* block) { blk_release(block, nullptr, BlockFlag::pooled); }
inline void* fc_alloc_work(std::ptrdiff_t bytes) { return fc_alloc_bytes(bytes); }
inline void fc_free_work(void* block) { fc_free_bytes(block); }
inline void* fc_pool_alloc(std::ptrdiff_t bytes) { return fc_alloc_bytes(bytes); }
inline void fc_pool_free(void* block) { fc_free_bytes(block); }

struct FreeBlock {
  void operator()(void* block) const { fc_free_bytes(block); }
};
using OwnedBlock = std::unique_ptr<void, FreeBlock>;

}  // namespace zelk::style
