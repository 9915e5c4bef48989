#include "host/base/memory.h"

#include <pthread.h>

#include <array>
#include <mutex>
#include <new>
#include <utility>

namespace zelk {
namespace {

#ifdef ZELK_SANITIZE
constexpr bool pooling = false;  // the sanitizers must see every block
#else
constexpr bool pooling = true;
#endif

constexpr std::size_t granule = 16;
constexpr std::size_t max_block = 512;
constexpr std::size_t size_classes = max_block / granule + 1;
constexpr std::size_t slab_bytes = 16 * 1024;

struct FreeBlock {
  FreeBlock* next;
};

// The first block of a chain that a thread has given up. It holds the place in the pool itself, since a thread that
// ends must not fail for want of memory.
struct ParkedChain {
  FreeBlock* next;
  ParkedChain* next_chain;
};
static_assert(sizeof(ParkedChain) <= granule);

// Slabs are reused, never returned to the system.
struct SharedPool {
  std::mutex mutex;
  std::array<ParkedChain*, size_classes> chains{};
};

SharedPool& shared_pool() {
  static auto* pool = new SharedPool;  // outlives the static objects that own records
  return *pool;
}

// fork() waits for the mutex, which is only held for moments, so that the child finds it free.
void release_pool() { shared_pool().mutex.unlock(); }
[[maybe_unused]] const int pool_fork_watch =
    pthread_atfork([] { shared_pool().mutex.lock(); }, release_pool, release_pool);

[[gnu::tls_model("initial-exec")]] constinit thread_local FreeBlock* free_blocks[size_classes] = {};

struct TidyAtThreadExit {
  ~TidyAtThreadExit() { tidyup_fastmem(); }
};

bool is_pooled(std::size_t size) { return pooling && size - 1 < max_block; }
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
  ParkedChain*& chains = shared_pool().chains[size_class];
  if (!chains) return carve_slab(size_class * granule);
  ParkedChain* chain = std::exchange(chains, chains->next_chain);
  return new (chain) FreeBlock{chain->next};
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
      ParkedChain*& chains = shared_pool().chains[size_class];
      chains = new (chain) ParkedChain{chain->next, chains};
    }
  }
}

}  // namespace zelk
