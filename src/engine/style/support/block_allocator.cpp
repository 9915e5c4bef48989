// Heap blocks that carry a ring node in front of the caller's bytes.

#include "engine/style/support/block_allocator.h"

#include <cstdlib>

#include "engine/style/support/buffers.h"

namespace zelk::style {
namespace {

RingNode* node_of(void* block) { return static_cast<RingNode*>(block) - 1; }
void* block_of(RingNode* node) { return node + 1; }

}  // namespace

RingNode* ring_init(RingNode* node) { return node->next = node->previous = node; }

RingNode* ring_insert(RingNode* node, RingNode* after) {
  RingNode* tail = node->previous;
  tail->next = after->next;
  after->next->previous = tail;
  after->next = node;
  node->previous = after;
  return node;
}

RingNode* ring_unlink(RingNode* node) {
  node->previous->next = node->next;
  node->next->previous = node->previous;
  return ring_init(node);
}

int ring_count(const RingNode* head) {
  int count = 0;
  for (const RingNode* node = head->next; node != head; node = node->next) ++count;
  return count;
}

void* blk_alloc(void* parent, std::ptrdiff_t bytes) {
  if (bytes < 1) return nullptr;
  auto* node = static_cast<RingNode*>(std::malloc(sizeof(RingNode) + bytes));
  if (!node) return nullptr;
  ring_init(node);
  if (parent) ring_insert(node, node_of(parent));
  return block_of(node);
}

void* blk_calloc(std::ptrdiff_t count, std::ptrdiff_t size, BlockFlags flags, void* pool) {
  void* block = blk_alloc(pool, count * size);
  if (block && flags.has(BlockFlag::zeroed)) zero_fill(block, count * size);
  if (block && flags.has(BlockFlag::all_ones)) ones_fill(block, count * size);
  return block;
}

void* blk_realloc(void* block, void* parent, std::ptrdiff_t bytes, BlockFlags flags) {
  if (bytes < 1) return nullptr;
  if (!block) return blk_alloc(parent, bytes);
  if (flags.has(BlockFlag::fixed_size)) return block;

  RingNode* node = node_of(block);
  RingNode* neighbour = node->previous != node ? node->previous : nullptr;
  ring_unlink(node);
  auto* moved = static_cast<RingNode*>(std::realloc(node, sizeof(RingNode) + bytes));
  if (moved) node = ring_init(moved);
  if (neighbour) ring_insert(node, neighbour);
  return moved ? block_of(moved) : nullptr;
}

void blk_free(void* block, void* base, BlockFlags flags) {
  if (!block || (base && flags.has(BlockFlag::pooled))) return;
  RingNode* node = node_of(block);
  if (base) {
    for (RingNode* companion = node->previous; companion != node && companion != node_of(base);) {
      RingNode* before = companion->previous;
      std::free(ring_unlink(companion));
      companion = before;
    }
  }
  std::free(ring_unlink(node));
}

}  // namespace zelk::style
