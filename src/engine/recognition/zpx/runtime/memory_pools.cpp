/*
 * Gives out blocks from numbered pools and counts the memory they take. A pool draws chunks from
 * the arena heap or from malloc and splits them into slots. The pointer before a block leads to
 * its chunk, and the chunk names its pool, so a release needs only the address. All of this hangs
 * on one shared state: zpx_pools_init comes first, as it clears the heap, then zpx_heap_init adds
 * the first segment. Running out of memory throws std::bad_alloc, while null means a pool number
 * that is unknown or of the wrong kind.
 */
#include "engine/recognition/zpx/runtime/memory_pools.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <cstring>
#include <limits>
#include <optional>

#include "engine/recognition/zpx/runtime/arena_heap.h"
#include "engine/recognition/zpx/runtime/results.h"
#include "host/services/log.h"

namespace zelk {
namespace {

constexpr int pool_limit = 60;  // number 0 is never used

struct ZPX_POOL_CHUNK;

// Stands before each block.
union Slot {
  ZPX_POOL_CHUNK* chunk;  // while the block is in use
  Slot* next_free;
};

// Its slots follow it.
struct ZPX_POOL_CHUNK {
  Slot* free_slots;
  std::size_t bytes;
  std::size_t block_size;
  int used;
  int pool;

  // Counted in slots, one of them for the header. With slots of 8 bytes, a block of 40 takes 5 + 1
  // = 6 and one of 41 takes 7.
  static std::size_t stride(std::size_t block_size) { return (block_size + sizeof(Slot) - 1) / sizeof(Slot) + 1; }
  Slot* slot(int index) { return reinterpret_cast<Slot*>(this + 1) + index * stride(block_size); }
};

struct ZPX_POOL {
  ZpxPoolSetup setup;
  std::vector<ZPX_POOL_CHUNK*> chunks{};
  ZpxPoolUse use{};

  bool in_arena() const { return setup.classes.has(ZpxPoolClass::arena); }
};

struct Memory {
  std::array<std::optional<ZPX_POOL>, pool_limit> pools;
  ZpxArenaHeap heap;
  std::int64_t limit = 0;
  std::int64_t low_threshold = 0;
  // Counts the chunks from malloc; the arena is counted by whole segments instead.
  std::int64_t outside_arena = 0;
  std::int64_t peak = 0;

  std::int64_t used() const { return outside_arena + heap.bytes_held(); }
};

// Never destroyed: an engine that is still running at exit releases its data after this file's statics are gone.
Memory& memory() {
  static Memory& state = *new Memory;
  return state;
}

// Made in this order, so their numbers are fixed.
enum StandardPool {
  tiny = 1,
  small,
  large,
  arena_tiny,
  arena_small,
  arena_large,
  arena_quiet,
  quiet,
  language_large,
  language_small,
};
constexpr std::size_t tiny_size = 16;
constexpr std::size_t small_size = 40;
// The row at index 0 becomes pool 1, so each row must stand where the enum has its name.
constexpr ZpxPoolSetup standard_pools[] = {
    {ZpxPoolClass::general_heap, tiny_size, 100},
    {ZpxPoolClass::general_heap, small_size, 30},
    {ZpxPoolClass::general_heap},
    {ZpxPoolClass::arena, tiny_size, 100},
    {ZpxPoolClass::arena, small_size, 30},
    {ZpxPoolClass::arena},
    {.classes = ZpxPoolClass::arena, .is_quiet = true},
    {.classes = ZpxPoolClass::general_heap, .is_quiet = true},
    {{ZpxPoolClass::arena, ZpxPoolClass::language}},
    {{ZpxPoolClass::arena, ZpxPoolClass::language}, tiny_size, 120},
};

ZPX_POOL* find_pool(int number) {
  return number > 0 && number < pool_limit && memory().pools[number] ? &*memory().pools[number] : nullptr;
}

ZPX_POOL_CHUNK& chunk_of(const void* block) { return *(static_cast<const Slot*>(block) - 1)->chunk; }

void for_pools_of(ZpxPoolClasses classes, const std::function<void(int)>& action) {
  for (int number = 1; number < pool_limit; ++number) {
    // The pool is looked up afresh for each number, so the action may destroy the one it is given.
    if (const ZPX_POOL* pool = find_pool(number); pool && pool->setup.classes.has_any(classes)) action(number);
  }
}

ZPX_POOL_CHUNK* add_chunk(int number, ZPX_POOL& pool, std::size_t block_size) {
  const int count = pool.setup.blocks_per_chunk;
  const std::size_t bytes = sizeof(ZPX_POOL_CHUNK) + count * ZPX_POOL_CHUNK::stride(block_size) * sizeof(Slot);
  void* place = pool.in_arena() ? memory().heap.allocate(bytes) : std::malloc(bytes);
  if (!place) {
    if (!pool.setup.is_quiet) log_message(LogLevel::error, "ZPX: no memory for %zu bytes", bytes);
    throw std::bad_alloc();  // reading on without ZPX would change the text, and nobody would know
  }
  // An arena chunk adds nothing here, since its segment is counted already.
  if (!pool.in_arena()) memory().outside_arena += bytes;
  memory().peak = std::max(memory().peak, memory().used());
  pool.use.bytes += bytes;

  auto* chunk = new (place) ZPX_POOL_CHUNK{nullptr, bytes, block_size, 0, number};
  // Built from the last slot down, so that the list begins with slot 0.
  for (int index = count - 1; index >= 0; --index) {
    chunk->free_slots = new (chunk->slot(index)) Slot{.next_free = chunk->free_slots};
  }
  // The newest chunk goes to the front, where zpx_pool_alloc starts to look for a free slot.
  return *pool.chunks.insert(pool.chunks.begin(), chunk);
}

void release_chunk(ZPX_POOL& pool, ZPX_POOL_CHUNK* chunk) {
  std::erase(pool.chunks, chunk);
  // The chunk may still hold blocks, as when a whole pool is freed, so their count goes with it.
  pool.use.in_use -= chunk->used;
  pool.use.bytes -= chunk->bytes;
  if (pool.in_arena()) return memory().heap.release(chunk);
  memory().outside_arena -= chunk->bytes;
  std::free(chunk);
}

void* take_block(ZPX_POOL& pool, ZPX_POOL_CHUNK* chunk) {
  Slot* slot = chunk->free_slots;
  // The link must be read before the next line overwrites it, since both share one word.
  chunk->free_slots = slot->next_free;
  slot->chunk = chunk;
  ++chunk->used;
  pool.use.peak = std::max(pool.use.peak, ++pool.use.in_use);
  return slot + 1;
}

// A family is three pools in a row: tiny, small and large.
void* alloc_by_size(StandardPool family, std::size_t bytes) {
  // Up to 16 bytes go to tiny, 17 to 40 to small and 41 or more to large; the comparison adds 1
  // for small.
  return bytes > small_size ? zpx_pool_alloc_var(family + 2, bytes) : zpx_pool_alloc(family + (bytes > tiny_size));
}

}  // namespace

int zpx_limit_memory(int limit, int low_threshold) {
  if (limit == -1) limit = std::numeric_limits<int>::max();
  // A refused pair changes nothing. The threshold must lie below the limit, so a limit of 0 is
  // refused too.
  if (low_threshold < 0 || low_threshold >= limit) return zpx_error::bad_argument;
  memory().limit = limit;
  memory().low_threshold = low_threshold;
  return 0;
}

int zpx_pools_init(int limit, int low_threshold) {
  // Pools hold their chunks by plain pointers, so these must go back before the state is
  // overwritten. When the limits are then refused, no pools are left.
  zpx_pools_destroy(zpx_all_pools);
  memory() = {};
  if (const int error = zpx_limit_memory(limit, low_threshold)) return error;
  for (const ZpxPoolSetup& setup : standard_pools) zpx_pool_create(setup);
  return 0;
}

int zpx_heap_init() {
  // Counts 262400 * 16 + 24 = 4198424 bytes as used at once, before any pool asks for a chunk.
  memory().heap.add_segment(ZpxArenaHeap::first_segment_granules);
  return 0;
}

void zpx_heap_release() { memory().heap = {}; }

ZpxMemoryStats zpx_memory_stats() {
  const Memory& state = memory();
  // The first segment does not update the stored peak, so it is compared again here. The remaining
  // amount goes below 0 once the limit is passed.
  return {state.used(), state.limit - state.used(), std::max(state.peak, state.used())};
}

bool zpx_memory_low() { return zpx_memory_stats().remaining <= memory().low_threshold; }

bool zpx_reserve(std::size_t bytes) {
  // A request equal to what remains is refused. The trial block has a chunk to itself, which goes
  // back at once, but it can raise the peak.
  void* block = zpx_memory_stats().remaining > static_cast<std::int64_t>(bytes) ? zpx_alloc_quiet(bytes) : nullptr;
  if (!block) return false;
  zpx_free_block(block);
  return true;
}

int zpx_pool_create(const ZpxPoolSetup& setup) {
  for (int number = 1; number < pool_limit; ++number) {
    if (find_pool(number)) continue;
    const bool is_variable = setup.element_size == 0 || setup.blocks_per_chunk < 1;
    // A variable pool keeps only its classes and its quietness. It gets one block per chunk and
    // release at once, whatever the setup said.
    memory().pools[number] = {is_variable ? ZpxPoolSetup{.classes = setup.classes, .is_quiet = setup.is_quiet} : setup};
    return number;
  }
  return 0;
}

void zpx_pool_free_all(int number) {
  ZPX_POOL* pool = find_pool(number);
  while (pool && !pool->chunks.empty()) release_chunk(*pool, pool->chunks.back());
}

void zpx_pool_destroy(int number) {
  zpx_pool_free_all(number);
  if (find_pool(number)) memory().pools[number].reset();
}

void zpx_pool_each_block(int number, const std::function<void(void*)>& visit) {
  const ZPX_POOL* pool = find_pool(number);
  if (!pool) return;
  for (ZPX_POOL_CHUNK* chunk : pool->chunks) {
    for (int index = 0; index < pool->setup.blocks_per_chunk; ++index) {
      // A slot in use points to its chunk, while a free one holds another slot or null and so
      // never matches. The visitor must not release blocks, since that can remove the chunk being
      // walked.
      if (chunk->slot(index)->chunk == chunk) visit(chunk->slot(index) + 1);
    }
  }
}

void zpx_pools_trim(ZpxPoolClasses classes) {
  for_pools_of(classes, [](int number) {
    // This matters for pools that keep empty chunks. A single block in use leaves the whole pool
    // as it is, its empty chunks included.
    if (find_pool(number)->use.in_use == 0) zpx_pool_free_all(number);
  });
}

void zpx_pools_free_all(ZpxPoolClasses classes) { for_pools_of(classes, zpx_pool_free_all); }
void zpx_pools_destroy(ZpxPoolClasses classes) { for_pools_of(classes, zpx_pool_destroy); }

ZpxPoolUse zpx_pools_use(ZpxPoolClasses classes) {
  ZpxPoolUse total;
  for_pools_of(classes, [&](int number) {
    const ZpxPoolUse& use = find_pool(number)->use;
    // Peaks reached at different times are added up, so the sum can exceed what was ever in use
    // together.
    total = {total.in_use + use.in_use, total.peak + use.peak, total.bytes + use.bytes};
  });
  return total;
}

void* zpx_pool_alloc(int number) {
  ZPX_POOL* pool = find_pool(number);
  if (!pool) return nullptr;
  const auto open = std::ranges::find_if(pool->chunks, &ZPX_POOL_CHUNK::free_slots);
  return take_block(*pool, open != pool->chunks.end() ? *open : add_chunk(number, *pool, pool->setup.element_size));
}

void* zpx_pool_alloc_var(int number, std::size_t bytes) {
  ZPX_POOL* pool = find_pool(number);
  return pool && pool->setup.element_size == 0 ? take_block(*pool, add_chunk(number, *pool, bytes)) : nullptr;
}

void* zpx_alloc(std::size_t bytes) { return alloc_by_size(tiny, bytes); }
void* zpx_alloc_arena(std::size_t bytes) { return alloc_by_size(arena_tiny, bytes); }
void* zpx_alloc_quiet(std::size_t bytes) { return zpx_pool_alloc_var(quiet, bytes); }
void* zpx_alloc_arena_quiet(std::size_t bytes) { return zpx_pool_alloc_var(arena_quiet, bytes); }

void* zpx_lang_alloc(std::size_t bytes) {
  // Here 16 bytes already go to the large pool, unlike in zpx_alloc.
  return bytes < tiny_size ? zpx_pool_alloc(language_small) : zpx_pool_alloc_var(language_large, bytes);
}

void* zpx_alloc_zeroed(std::size_t count, std::size_t size) {
  void* block = zpx_alloc(count * size);
  return block ? std::memset(block, 0, count * size) : nullptr;
}

void* zpx_realloc_block(void* block, std::size_t bytes) {
  if (!block) return zpx_alloc(bytes);
  // The block always moves, and stays in the arena or the general heap as before. One from a quiet
  // or language pool lands in the ordinary family.
  void* moved = find_pool(zpx_block_pool(block))->in_arena() ? zpx_alloc_arena(bytes) : zpx_alloc(bytes);
  if (!moved) return nullptr;
  // The old size is that of the slot, not of the request: 5 bytes from a tiny pool count as 16.
  std::memcpy(moved, block, std::min(bytes, zpx_block_size(block)));
  zpx_free_block(block);
  return moved;
}

void zpx_free_block(void* block) {
  if (!block) return;
  ZPX_POOL_CHUNK& chunk = chunk_of(block);
  ZPX_POOL& pool = *find_pool(chunk.pool);
  Slot* slot = static_cast<Slot*>(block) - 1;
  // This overwrites the chunk pointer, so a released block can no longer be asked for its pool or
  // size.
  slot->next_free = chunk.free_slots;
  chunk.free_slots = slot;
  --pool.use.in_use;
  if (--chunk.used > 0) return;
  const ZpxRelease policy = pool.setup.release;
  if (policy == ZpxRelease::at_once || (policy == ZpxRelease::with_last_block && pool.use.in_use == 0)) {
    release_chunk(pool, &chunk);
  }
}

int zpx_block_pool(const void* block) { return chunk_of(block).pool; }
std::size_t zpx_block_size(const void* block) { return chunk_of(block).block_size; }

}  // namespace zelk
