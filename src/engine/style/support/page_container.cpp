// Sets up and clears the container of a pass.

#include "engine/style/support/page_container.h"

#include <span>

namespace zelk::style {
namespace {

// Gives a page container its zeroed tables, whose entry sizes are fixed here, and takes memory
// away from it in two ways. Release drops the tables and leaves the rest, while reset drops the
// later attachments, zeroes the work block and leaves the tables with their counts.
constexpr std::array parallel_entry_bytes{16, 2, 2, 8};
constexpr int plain_entry_bytes = 8;
constexpr int wide_entry_bytes = 136;

PageContainer::Table zeroed_table(int capacity, int entry_bytes) {
  return {.capacity = capacity, .entries = OwnedBlock(blk_calloc(capacity, entry_bytes, BlockFlag::zeroed, nullptr))};
}

}  // namespace

void page_stats_init(PageContainer& container, PageContainer::Capacities capacities) {
  // This frees what the container held and puts width, height and resolution back to their
  // defaults, so set those after this call, not before it.
  container = {};
  for (std::size_t i = 0; i < container.parallel.size(); ++i)
    container.parallel[i] = zeroed_table(capacities.parallel, parallel_entry_bytes[i]);
  container.first = zeroed_table(capacities.first, plain_entry_bytes);
  container.second = zeroed_table(capacities.second, plain_entry_bytes);
  container.wide = zeroed_table(capacities.wide, wide_entry_bytes);
}

PageContainer page_stats_create(PageContainer::Capacities capacities) {
  PageContainer container;
  page_stats_init(container, capacities);
  return container;
}

void page_stats_release(PageContainer& container) {
  // Assigning an empty table also zeroes its count and capacity.
  container.parallel = {};
  container.first = {};
  container.second = {};
  container.wide = {};
}

void page_stats_reset(PageContainer& container) {
  for (OwnedBlock& attachment : std::span(container.attachments).subspan(1)) attachment.reset();
  container.work_block = {};
}

}  // namespace zelk::style
