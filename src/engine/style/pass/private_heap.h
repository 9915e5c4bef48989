// The memory of the glyph templates. Its fixed size decides which templates a page keeps, and so its style clusters.
#pragma once

#include <cstdint>
#include <cstdio>
#include <map>
#include <optional>
#include <span>
#include <vector>

namespace zelk::style {

// A next-fit heap. A block is known by a handle, which survives compaction and growth; spans into the heap do not.
// Lengths count a header and are whole granules.
class PrivateHeap {
 public:
  enum class Handle {};
  static constexpr int granule = 32;
  static constexpr int header_size = 24;

  // Nothing when `size` leaves no room for the heap's own record.
  static std::optional<PrivateHeap> heap_create(int size);
  void heap_add_chunk(int size);

  std::optional<Handle> heap_alloc(int size);
  // Takes the block from a given address, if a free block holds it all.
  std::optional<Handle> heap_alloc_at(int address, int size);
  // Answers the length of the free block that the block has become a part of.
  int heap_free(Handle block);
  // Grows a block, in place if it can. False, changing nothing, when there is no room or `size` is less than before.
  bool heap_realloc(Handle block, int size);
  // Gives back the end of a block; answers the heap's free bytes.
  int heap_shrink(Handle block, int size);

  void allow_moving(Handle block) { at(block).movable = true; }
  // Moves the movable blocks down into the free space before them.
  void heap_compact();
  void heap_reset_rover() { rover_ = 0; }

  std::span<std::uint8_t> data(Handle block);
  int address_of(Handle block) const { return at(block).address; }
  int length_of(Handle block) const { return at(block).length; }
  int free_bytes() const { return free_bytes_; }
  static int length_for(int size) { return (size + header_size + granule - 1) / granule * granule; }

  // The rest is for debugging.

  // The address at which the blocks fail to tile the heap; nothing when all is well.
  std::optional<int> heap_check() const;
  // The bytes from an address to the end of the block in use that holds it; 0 when none does.
  int heap_room_after(int address) const;
  bool heap_holds_address(int address) const;
  bool heap_is_block(int address) const;
  void heap_dump(std::FILE* file, int min_length = 0) const;

 private:
  struct Block {
    int address = 0;
    int length = 0;  // 0 while its handle is not in use
    bool movable = false;
    bool is_free = false;
    int end() const { return address + length; }
  };

  PrivateHeap() = default;
  Block& at(Handle block) { return blocks_[static_cast<int>(block)]; }
  const Block& at(Handle block) const { return blocks_[static_cast<int>(block)]; }
  Handle new_handle(int address, int length);
  std::optional<int> next_fit(int length) const;
  bool take(int address, int length);
  int release(int address, int length);
  std::vector<Block> all_blocks() const;
  const Block* block_holding(int address) const;

  std::vector<std::uint8_t> memory_;
  std::vector<Block> blocks_;  // by handle
  std::vector<Handle> spare_handles_;
  std::map<int, int> free_blocks_;  // address to length
  int free_bytes_ = 0;
  int rover_ = 0;  // the address at which the next search starts
};

// Scratch memory that is given back in the opposite order of its taking. What does not fit comes from the system.
class WorkArena {
 public:
  explicit WorkArena(std::size_t size) : memory_(size) {}

  std::span<std::uint8_t> arena_alloc(std::size_t size);
  // A block of the arena itself takes all later ones with it.
  void arena_free(std::span<std::uint8_t> block);
  std::size_t used() const { return top_; }

 private:
  std::vector<std::uint8_t> memory_;
  std::size_t top_ = 0;
  std::map<const std::uint8_t*, std::vector<std::uint8_t>> overflow_;
};

}  // namespace zelk::style
