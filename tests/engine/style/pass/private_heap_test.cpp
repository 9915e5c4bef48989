/*
 * Exercises a heap that manages one block of memory through handles, and an arena that is released
 * in stack order. Exact sizes are checked on a small heap first, then a long seeded run mixes all
 * the operations and verifies both the heap's structure and the contents of its blocks after each
 * round. Data is fetched through the handle each time, because blocks may move.
 */
#include "engine/style/pass/private_heap.h"

#include <gmock/gmock.h>

#include <algorithm>

#include "training/corpus/random.h"

namespace zelk::style {
namespace {

TEST(PrivateHeap, HandsOutGranulesAndJoinsFreedNeighbours) {
  EXPECT_FALSE(PrivateHeap::heap_create(63));
  // The three blocks below take 32 + 64 + 64 = 160 bytes, which fills the heap and makes the next
  // request fail.
  PrivateHeap heap = *PrivateHeap::heap_create(96 + 160);
  const auto small = *heap.heap_alloc(8);
  const auto middle = *heap.heap_alloc(9);
  const auto last = *heap.heap_alloc(40);
  EXPECT_EQ(heap.length_of(small), 32);
  // Each block has 24 bytes ahead of its data and is rounded up to a multiple of 32: 8 + 24 gives
  // 32, but 9 + 24 = 33 gives 64.
  EXPECT_EQ(heap.length_of(middle), 64);
  EXPECT_FALSE(heap.heap_alloc(1));

  const int address = heap.address_of(middle);
  EXPECT_TRUE(heap.heap_is_block(address));
  EXPECT_FALSE(heap.heap_holds_address(address + 23));
  EXPECT_EQ(heap.heap_room_after(address + 24), 40);

  EXPECT_EQ(heap.heap_free(small), 32);
  EXPECT_EQ(heap.heap_free(last), 64);
  // Freeing returns the length of the joined free block. The middle one closes the gap between its
  // free neighbours: 32 + 64 + 64.
  EXPECT_EQ(heap.heap_free(middle), 160);
}

TEST(PrivateHeap, KeepsTheDataOfItsBlocksThroughEveryChange) {
  struct Held {
    PrivateHeap::Handle block;
    std::size_t size;
    std::uint8_t fill;
  };
  PrivateHeap heap = *PrivateHeap::heap_create(4096);
  std::vector<Held> held;
  training::Random random(1);
  for (int round = 0; round < 2000; ++round) {
    const int size = random.between(1, 300);
    if (const auto block = heap.heap_alloc(size)) {
      held.push_back({*block, std::size_t(size), std::uint8_t(round)});
      std::ranges::fill(heap.data(*block), held.back().fill);
      // Every fifth round leaves its block fixed, so compacting has to work around blocks that
      // must stay.
      if (round % 5 != 0) heap.allow_moving(*block);
    }
    // Taken only after the push, which may move the vector's storage. The list cannot be empty, as
    // the first request fits and blocks are removed only above 20.
    Held& some = held[random.below(held.size())];
    // The recorded size stays the same, because only the old bytes have a known value, whether or
    // not the block could grow.
    if (round % 7 == 0) heap.heap_realloc(some.block, static_cast<int>(some.size) + 100);
    if (round % 11 == 0) heap.heap_shrink(some.block, static_cast<int>(some.size /= 2));
    if (round % 13 == 0) heap.heap_compact();
    if (round == 1000) heap.heap_add_chunk(1000);
    if (held.size() > 20) {
      heap.heap_free(some.block);
      held.erase(held.begin() + (&some - held.data()));
    }
    ASSERT_EQ(heap.heap_check(), std::nullopt) << round;
    for (const Held& each : held) {
      ASSERT_EQ(std::ranges::count(heap.data(each.block).first(each.size), each.fill), std::ptrdiff_t(each.size));
    }
  }
}

TEST(WorkArena, FallsBackOnTheSystemAndUnwinds) {
  WorkArena arena(64);
  const auto first = arena.arena_alloc(1);
  arena.arena_alloc(20);
  const auto large = arena.arena_alloc(100);
  EXPECT_EQ(large.size(), 100u);
  arena.arena_free(large);
  EXPECT_EQ(arena.used(), 32u);
  arena.arena_free(first);
  // Freeing the first allocation also releases the 20 bytes taken after it.
  EXPECT_EQ(arena.used(), 0u);
}

}  // namespace
}  // namespace zelk::style
