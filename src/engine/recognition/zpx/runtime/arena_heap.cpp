/*
 * Hands out blocks from the free stretches of its segments, kept in a map by address with their
 * sizes in granules. A search begins at the rover and wraps round, and a new segment is added when
 * nothing fits. Released blocks merge with free neighbours, but the segments stay until the heap
 * itself goes.
 */
#include "engine/recognition/zpx/runtime/arena_heap.h"

#include <algorithm>
#include <iterator>

namespace zelk {
namespace {

constexpr std::size_t further_segment_granules = 11008;
constexpr std::size_t fence_granules = 2;  // one at each end of a segment, so that free blocks never merge across
constexpr std::size_t segment_record_size = 24;

}  // namespace

void ZpxArenaHeap::add_segment(std::size_t granules) {
  std::unique_ptr<Granule[]> segment(new Granule[granules]);
  free_.emplace(segment.get() + 1, granules - fence_granules);
  segments_.push_back(std::move(segment));
  bytes_held_ += granules * granule_size + segment_record_size;
}

ZpxArenaHeap::FreeBlocks::iterator ZpxArenaHeap::first_fit(std::size_t granules) {
  const auto fits = [&](const auto& block) { return block.second >= granules; };
  // The rover is only compared, never read through, so it may name a block that has left the map.
  const auto later = std::find_if(free_.lower_bound(rover_), free_.end(), fits);
  return later != free_.end() ? later : std::ranges::find_if(free_, fits);
}

void* ZpxArenaHeap::allocate(std::size_t bytes) {
  // One granule is added for the size: 40 bytes take 3 + 1 = 4 granules, and 0 bytes still take 2.
  std::size_t needed = std::max<std::size_t>((bytes + granule_size - 1) / granule_size + 1, 2);
  auto found = first_fit(needed);
  if (found == free_.end()) {
    add_segment(std::max(needed + fence_granules, further_segment_granules));
    found = first_fit(needed);
  }
  auto& [start, size] = *found;
  if (size == needed + 1) ++needed;  // a lone granule could hold nothing
  // The block is cut from the end, so what is left keeps its key in the map.
  size -= needed;
  rover_ = start;
  Granule* block = start + size;
  if (size == 0) free_.erase(found);
  block->count = needed;
  return block + 1;
}

void ZpxArenaHeap::release(void* block) {
  Granule* start = static_cast<Granule*>(block) - 1;
  std::size_t size = start->count;
  if (const auto after = free_.extract(start + size)) size += after.mapped();
  const auto added = free_.emplace(start, size).first;
  if (added == free_.begin()) return;
  auto& [before, before_size] = *std::prev(added);
  if (before + before_size != start) return;
  before_size += size;
  free_.erase(added);
}

}  // namespace zelk
