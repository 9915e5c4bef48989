// A first-fit heap over a few large segments, from which some of the ZPX engine's pools take their chunks.
#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <memory>
#include <vector>

namespace zelk {

class ZpxArenaHeap {
 public:
  static constexpr std::size_t granule_size = 16;
  static constexpr std::size_t first_segment_granules = 262400;

  void add_segment(std::size_t granules);
  // Throws std::bad_alloc when there is no memory for another segment.
  void* allocate(std::size_t bytes);
  void release(void* block);
  // What the segments count against the memory limit.
  std::int64_t bytes_held() const { return bytes_held_; }

 private:
  // A block begins with one of these, which holds its size.
  struct alignas(granule_size) Granule {
    std::size_t count;
  };
  using FreeBlocks = std::map<Granule*, std::size_t>;

  FreeBlocks::iterator first_fit(std::size_t granules);

  std::vector<std::unique_ptr<Granule[]>> segments_;
  FreeBlocks free_;
  Granule* rover_ = nullptr;  // where the last search ended
  std::int64_t bytes_held_ = 0;
};

}  // namespace zelk
