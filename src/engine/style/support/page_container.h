// What one pass knows of its page as a whole: size and resolution, and room for statistics.
#pragma once

#include <array>
#include <cstddef>

#include "engine/style/support/block_allocator.h"

namespace zelk::style {

struct PageContainer {
  // Zeroed room for `capacity` entries, of which `count` are in use.
  struct Table {
    int count = 0;
    int capacity = 0;
    OwnedBlock entries;
  };

  // How many entries the tables take.
  struct Capacities {
    int parallel = 0;
    int first = 0;
    int second = 0;
    int wide = 0;
  };

  std::array<Table, 4> parallel;  // four arrays under one index
  Table first;
  Table second;
  Table wide;
  std::array<OwnedBlock, 5> attachments;  // all but the first last only until the next reset
  std::array<std::byte, 200> work_block{};

  int width = 0;  // in pixels
  int height = 0;
  int resolution = 300;  // in dots per inch
};

void page_stats_init(PageContainer& container, PageContainer::Capacities capacities);
PageContainer page_stats_create(PageContainer::Capacities capacities);
// Frees the tables ahead of the container's own end.
void page_stats_release(PageContainer& container);
inline void page_stats_destroy(PageContainer& container) { page_stats_release(container); }
// Drops the passing attachments and clears the work block.
void page_stats_reset(PageContainer& container);

}  // namespace zelk::style
