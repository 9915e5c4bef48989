// The callbacks that a started ZPX engine offers to code that runs inside it, so that such code's memory counts
// against the engine's limit too. The engine itself calls its pools directly.
#pragma once

#include <array>
#include <cstddef>
#include <functional>
#include <optional>

namespace zelk {

struct ZpxAllocators {
  void* (*allocate)(std::size_t bytes) = nullptr;
  void* (*allocate_zeroed)(std::size_t count, std::size_t size) = nullptr;
  void* (*resize)(void* block, std::size_t bytes) = nullptr;
  void (*release)(void* block) = nullptr;
};

struct ZPX_HOST_TABLE {
  std::array<ZpxAllocators, 2> allocators;
};
// Empty unless the engine is started.
inline std::optional<ZPX_HOST_TABLE> zpx_host_table;

// In both, the general heap stands in for each callback that is null.
ZPX_HOST_TABLE zpx_host_table_fill(const ZpxAllocators& first, const ZpxAllocators& second);
// False, changing nothing, when the table has no such set.
bool zpx_host_table_set_allocators(ZPX_HOST_TABLE& table, int set, ZpxAllocators allocators);

// Formats as printf does, and hands the first 255 characters to `receive`, if there is one.
[[gnu::format(printf, 2, 3)]] void zpx_report_message(const std::function<void(const char*)>& receive,
                                                      const char* format, ...);

}  // namespace zelk
