// The pools that hold the data of a started ZPX engine, and their account against its memory limit. A block can be
// released by its address alone. Blocks are aligned to 8 bytes.
#pragma once

#include <cstddef>
#include <cstdint>
#include <functional>
#include <new>
#include <vector>

#include "host/base/flags.h"

namespace zelk {

enum class ZpxPoolClass { arena = 0, general_heap = 1, per_recognition = 2, language = 9 };
using ZpxPoolClasses = Flags<ZpxPoolClass, std::uint16_t>;
inline constexpr ZpxPoolClasses zpx_all_pools = ZpxPoolClasses::from_bits(0xFFFF);

// When a pool gives an empty chunk back.
enum class ZpxRelease { at_once, with_last_block, never };

struct ZpxPoolSetup {
  ZpxPoolClasses classes;
  std::size_t element_size = 0;  // 0: every block has its own size, and a chunk to itself
  int blocks_per_chunk = 1;
  ZpxRelease release = ZpxRelease::at_once;
  bool is_quiet = false;  // does not log a failure
};

struct ZpxMemoryStats {
  std::int64_t used = 0;
  std::int64_t remaining = 0;
  std::int64_t peak = 0;
};

struct ZpxPoolUse {
  int in_use = 0;
  int peak = 0;
  std::int64_t bytes = 0;
};

// Drops whatever there was, and makes the standard pools. A limit of -1 is none. Both answer 0 or bad_argument.
int zpx_pools_init(int limit, int low_threshold);
int zpx_limit_memory(int limit, int low_threshold);
int zpx_heap_init();
// The arena's pools must be empty.
void zpx_heap_release();

ZpxMemoryStats zpx_memory_stats();
bool zpx_memory_low();
// Whether that much is within the limit and can be had. Nothing else enforces the limit.
bool zpx_reserve(std::size_t bytes);

// The pool's number, or 0 when there are too many.
int zpx_pool_create(const ZpxPoolSetup& setup);
void zpx_pool_free_all(int pool);
void zpx_pool_destroy(int pool);
void zpx_pool_each_block(int pool, const std::function<void(void*)>& visit);

void zpx_pools_trim(ZpxPoolClasses classes);
void zpx_pools_free_all(ZpxPoolClasses classes);
void zpx_pools_destroy(ZpxPoolClasses classes);
ZpxPoolUse zpx_pools_use(ZpxPoolClasses classes);

// All answer null on failure.
void* zpx_pool_alloc(int pool);
void* zpx_pool_alloc_var(int pool, std::size_t bytes);
void* zpx_alloc(std::size_t bytes);
void* zpx_alloc_arena(std::size_t bytes);
void* zpx_lang_alloc(std::size_t bytes);
void* zpx_alloc_quiet(std::size_t bytes);
void* zpx_alloc_arena_quiet(std::size_t bytes);
void* zpx_alloc_zeroed(std::size_t count, std::size_t size);
// On failure the old block stays.
void* zpx_realloc_block(void* block, std::size_t bytes);

void zpx_free_block(void* block);
int zpx_block_pool(const void* block);
std::size_t zpx_block_size(const void* block);

// For containers of language data, which must be gone before the engine stops.
template <class T>
struct ZpxLanguageAllocator {
  using value_type = T;

  ZpxLanguageAllocator() = default;
  template <class Other>
  explicit ZpxLanguageAllocator(ZpxLanguageAllocator<Other>) {}

  T* allocate(std::size_t count) {
    void* block = zpx_lang_alloc(count * sizeof(T));
    if (!block) throw std::bad_alloc();
    return static_cast<T*>(block);
  }
  void deallocate(T* block, std::size_t) { zpx_free_block(block); }
  bool operator==(const ZpxLanguageAllocator&) const = default;
};

// The arena would hide overruns from the address sanitizer.
#ifdef __SANITIZE_ADDRESS__
template <class T>
using ZpxVector = std::vector<T>;
#else
template <class T>
using ZpxVector = std::vector<T, ZpxLanguageAllocator<T>>;
#endif

}  // namespace zelk
