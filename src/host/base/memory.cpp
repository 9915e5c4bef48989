#include "host/base/memory.h"

#include <array>
#include <mutex>
#include <new>
#include <utility>
#include <vector>

namespace zelk {
namespace {

#ifdef ZELK_SANITIZE
constexpr bool pooling = false;  // the sanitizers must see every block
#else
constexpr bool pooling = true;
#endif

constexpr std::size_t granule = 16;
constexpr std::size_t largest_block = 512;
constexpr std::size_t size_classes = largest_block / granule + 1;
constexpr std::size_t slab_bytes = 16 * 1024;

struct FreeBlock {
  FreeBlock* next;
};

// Chains of free blocks that threads have given up. Slabs are reused, never returned to the system.
struct SharedPool {
  std::mutex mutex;
  std::array<std::vector<FreeBlock*>, size_classes> chains;
};

SharedPool& shared_pool() {
  static auto* pool = new SharedPool;  // outlives the static objects that own records
  return *pool;
}

[[gnu::tls_model("initial-exec")]] constinit thread_local FreeBlock* free_blocks[size_classes] = {};

struct TidyAtThreadExit {
  ~TidyAtThreadExit() { tidyup_fastmem(); }
};

bool is_pooled(std::size_t size) { return pooling && size - 1 < largest_block; }
std::size_t size_class_of(std::size_t size) { return (size + granule - 1) / granule; }

FreeBlock* carve_slab(std::size_t block_size) {
  auto* slab = static_cast<std::byte*>(::operator new(slab_bytes));
  FreeBlock* chain = nullptr;
  for (std::size_t i = slab_bytes / block_size; i-- > 0;) chain = new (slab + i * block_size) FreeBlock{chain};
  return chain;
}

[[gnu::noinline]] FreeBlock* fresh_chain(std::size_t size_class) {
  thread_local TidyAtThreadExit tidy_at_exit;
  const std::lock_guard lock(shared_pool().mutex);
  auto& chains = shared_pool().chains[size_class];
  if (chains.empty()) return carve_slab(size_class * granule);
  FreeBlock* chain = chains.back();
  chains.pop_back();
  return chain;
}

}  // namespace

void* D_alloc_small(std::size_t size) {
  if (!is_pooled(size)) return ::operator new(size);
  const std::size_t size_class = size_class_of(size);
  FreeBlock* block = free_blocks[size_class] ? free_blocks[size_class] : fresh_chain(size_class);
  free_blocks[size_class] = block->next;
  return block;
}

void D_free_small(void* block, std::size_t size) noexcept {
  if (!block) return;
  if (!is_pooled(size)) return ::operator delete(block);
  FreeBlock*& chain = free_blocks[size_class_of(size)];
  chain = new (block) FreeBlock{chain};
}

void tidyup_fastmem() {
  const std::lock_guard lock(shared_pool().mutex);
  for (std::size_t size_class = 0; size_class < size_classes; ++size_class) {
    if (FreeBlock* chain = std::exchange(free_blocks[size_class], nullptr)) {
      shared_pool().chains[size_class].push_back(chain);
    }
  }
}

}  // namespace zelk
