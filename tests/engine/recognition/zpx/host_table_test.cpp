/*
 * Checks the allocator sets that a started engine hands out through a shared table, and the
 * cutting of a formatted message. The table exists between engine start and stop, so the first
 * test stays within that span.
 */
#include "engine/recognition/zpx/runtime/host_table.h"

#include <gtest/gtest.h>

#include <string>

#include "engine/recognition/zpx/engine.h"
#include "engine/recognition/zpx/runtime/memory_pools.h"

namespace zelk::test {
namespace {

TEST(ZpxHostTable, HandsOutThePoolsOfAStartedEngineUntilASetIsReplaced) {
  ASSERT_EQ(zpx_engine_start({}), 0);
  ASSERT_TRUE(zpx_host_table);
  const auto blocks_taken_by = [](const ZpxAllocators& set) {
    const int before = zpx_pools_use(zpx_all_pools).in_use;
    // Allocating and then resizing must count as one block: a set drawing on the pools raises
    // in_use by 1, the replaced one by 0.
    void* block = set.resize(set.allocate_zeroed(4, 4), 100);
    const int taken = zpx_pools_use(zpx_all_pools).in_use - before;
    set.release(block);
    return taken;
  };
  EXPECT_TRUE(zpx_host_table_set_allocators(*zpx_host_table, 1, {}));
  EXPECT_FALSE(zpx_host_table_set_allocators(*zpx_host_table, 2, {}));
  EXPECT_EQ(blocks_taken_by(zpx_host_table->allocators[0]), 1);
  EXPECT_EQ(blocks_taken_by(zpx_host_table->allocators[1]), 0);
  zpx_engine_stop();
  EXPECT_FALSE(zpx_host_table);
}

TEST(ZpxHostTable, CutsALongMessage) {
  std::string received;
  zpx_report_message([&](const char* text) { received = text; }, "%d %s", 7, std::string(300, 'x').c_str());
  // The text stops at 255 characters: "7 " takes 2 and leaves room for 253 of the 300.
  EXPECT_EQ(received, "7 " + std::string(253, 'x'));
  zpx_report_message({}, "unheard");
}

}  // namespace
}  // namespace zelk::test
