/*
 * Completes sets of memory callbacks so that none is null, whether the table is filled at once or
 * one set is replaced later, and formats messages for a receiver.
 */
#include "engine/recognition/zpx/runtime/host_table.h"

#include <cstdarg>
#include <cstdio>
#include <cstdlib>

namespace zelk {
namespace {

// Each callback is replaced on its own. A set with its own allocate must therefore bring a
// matching resize and release, or its blocks would be handed to std::realloc and std::free.
ZpxAllocators completed_from_heap(ZpxAllocators set) {
  if (!set.allocate) set.allocate = [](std::size_t bytes) { return std::malloc(bytes); };
  if (!set.allocate_zeroed) {
    set.allocate_zeroed = [](std::size_t count, std::size_t size) { return std::calloc(count, size); };
  }
  if (!set.resize) set.resize = [](void* block, std::size_t bytes) { return std::realloc(block, bytes); };
  if (!set.release) set.release = [](void* block) { std::free(block); };
  return set;
}

}  // namespace

ZPX_HOST_TABLE zpx_host_table_fill(const ZpxAllocators& first, const ZpxAllocators& second) {
  return {{completed_from_heap(first), completed_from_heap(second)}};
}

bool zpx_host_table_set_allocators(ZPX_HOST_TABLE& table, int set, ZpxAllocators allocators) {
  // The table has two sets, so only 0 and 1 pass.
  if (set < 0 || set >= std::ssize(table.allocators)) return false;
  table.allocators[set] = completed_from_heap(allocators);
  return true;
}

void zpx_report_message(const std::function<void(const char*)>& receive, const char* format, ...) {
  std::array<char, 256> text{};
  std::va_list arguments;
  va_start(arguments, format);
  std::vsnprintf(text.data(), text.size(), format, arguments);
  va_end(arguments);
  if (receive) receive(text.data());
}

}  // namespace zelk
