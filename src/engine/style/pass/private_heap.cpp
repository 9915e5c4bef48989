// The heap keeps its books beside its memory: a table of the blocks in use, and the free blocks in address order.

#include "engine/style/pass/private_heap.h"

#include <algorithm>
#include <cstring>
#include <iterator>

namespace zelk::style {
namespace {

constexpr int control_record_size = 64;
// The heap's record and the header of its first chunk. Later chunks follow on, and need no header.
constexpr int first_address = control_record_size + PrivateHeap::granule;

}  // namespace

std::optional<PrivateHeap> PrivateHeap::heap_create(int size) {
  if (size < control_record_size) return std::nullopt;
  PrivateHeap heap;
  heap.memory_.resize(first_address);
  heap.heap_add_chunk(size - first_address);
  return heap;
}

void PrivateHeap::heap_add_chunk(int size) {
  const int length = size / granule * granule;
  if (length <= 0) return;
  const int address = static_cast<int>(memory_.size());
  memory_.resize(address + length);
  release(address, length);
}

std::optional<PrivateHeap::Handle> PrivateHeap::heap_alloc(int size) {
  const std::optional<int> address = next_fit(length_for(size));
  return address ? heap_alloc_at(*address, size) : std::nullopt;
}

std::optional<PrivateHeap::Handle> PrivateHeap::heap_alloc_at(int address, int size) {
  if (address % granule != 0 || !take(address, length_for(size))) return std::nullopt;
  return new_handle(address, length_for(size));
}

int PrivateHeap::heap_free(Handle handle) {
  const Block block = at(handle);
  at(handle) = {};
  spare_handles_.push_back(handle);
  return release(block.address, block.length);
}

bool PrivateHeap::heap_realloc(Handle handle, int size) {
  Block& block = at(handle);
  const int length = length_for(size);
  if (length <= block.length) return length == block.length;
  if (!take(block.end(), length - block.length)) {
    const std::optional<int> address = next_fit(length);
    if (!address) return false;
    take(*address, length);
    std::memcpy(&memory_[*address], &memory_[block.address], block.length);
    release(block.address, block.length);
    block.address = *address;
  }
  block.length = length;
  return true;
}

int PrivateHeap::heap_shrink(Handle handle, int size) {
  Block& block = at(handle);
  if (const int length = length_for(size); length < block.length) {
    release(block.address + length, block.length - length);
    block.length = length;
  }
  return free_bytes_;
}

void PrivateHeap::heap_compact() {
  std::vector<Block*> in_use;
  for (Block& block : blocks_) {
    if (block.length > 0) in_use.push_back(&block);
  }
  std::ranges::sort(in_use, {}, &Block::address);

  free_blocks_.clear();
  int next = first_address;
  for (Block* block : in_use) {
    if (block->movable) {
      std::memmove(&memory_[next], &memory_[block->address], block->length);
      block->address = next;
    } else if (next < block->address) {
      free_blocks_[next] = block->address - next;
    }
    next = block->end();
  }
  if (const int end = static_cast<int>(memory_.size()); next < end) free_blocks_[next] = end - next;
  heap_reset_rover();
}

std::span<std::uint8_t> PrivateHeap::data(Handle block) {
  return std::span(memory_).subspan(address_of(block), length_of(block)).subspan(header_size);
}

PrivateHeap::Handle PrivateHeap::new_handle(int address, int length) {
  if (spare_handles_.empty()) {
    spare_handles_.push_back(static_cast<Handle>(blocks_.size()));
    blocks_.emplace_back();
  }
  const Handle handle = spare_handles_.back();
  spare_handles_.pop_back();
  at(handle) = {address, length};
  return handle;
}

std::optional<int> PrivateHeap::next_fit(int length) const {
  const auto fits = [&](const auto& free_block) { return free_block.second >= length; };
  const auto rover = free_blocks_.lower_bound(rover_);
  if (const auto found = std::find_if(rover, free_blocks_.end(), fits); found != free_blocks_.end())
    return found->first;
  if (const auto found = std::find_if(free_blocks_.begin(), rover, fits); found != rover) return found->first;
  return std::nullopt;
}

bool PrivateHeap::take(int address, int length) {
  auto holder = free_blocks_.upper_bound(address);
  if (holder == free_blocks_.begin()) return false;
  --holder;
  const int rest = holder->first + holder->second - (address + length);
  if (rest < 0) return false;

  holder->second = address - holder->first;
  if (holder->second == 0) free_blocks_.erase(holder);
  if (rest > 0) free_blocks_[address + length] = rest;
  free_bytes_ -= length;
  rover_ = address + length;
  return true;
}

int PrivateHeap::release(int address, int length) {
  free_bytes_ += length;
  if (const auto after = free_blocks_.extract(address + length)) length += after.mapped();
  auto block = free_blocks_.emplace(address, length).first;
  if (block != free_blocks_.begin()) {
    if (const auto before = std::prev(block); before->first + before->second == address) {
      before->second += length;
      free_blocks_.erase(block);
      block = before;
    }
  }
  rover_ = block->first;
  return block->second;
}

std::vector<PrivateHeap::Block> PrivateHeap::all_blocks() const {
  std::vector<Block> all = blocks_;
  std::erase_if(all, [](const Block& block) { return block.length == 0; });
  for (const auto& [address, length] : free_blocks_) all.push_back({address, length, false, true});
  std::ranges::sort(all, {}, &Block::address);
  return all;
}

std::optional<int> PrivateHeap::heap_check() const {
  int next = first_address;
  for (const Block& block : all_blocks()) {
    if (block.address != next || block.length % granule != 0) return block.address;
    next = block.end();
  }
  return next == std::ssize(memory_) ? std::nullopt : std::optional(next);
}

const PrivateHeap::Block* PrivateHeap::block_holding(int address) const {
  const auto found = std::ranges::find_if(
      blocks_, [&](const Block& block) { return address >= block.address && address < block.end(); });
  return found == blocks_.end() ? nullptr : &*found;
}

int PrivateHeap::heap_room_after(int address) const {
  const Block* block = block_holding(address);
  return block ? block->end() - address : 0;
}

bool PrivateHeap::heap_holds_address(int address) const {
  const Block* block = block_holding(address);
  return block && address >= block->address + header_size;
}

bool PrivateHeap::heap_is_block(int address) const {
  const Block* block = block_holding(address);
  return block && address == block->address;
}

void PrivateHeap::heap_dump(std::FILE* file, int min_length) const {
  std::fprintf(file, "\n%td used, %d avail, next = %d\n\n", std::ssize(memory_) - free_bytes_, free_bytes_, rover_);
  for (const Block& block : all_blocks()) {
    if (block.length < min_length) continue;
    std::fprintf(file, "%8d: %7d%s\n", block.address, block.length, block.is_free ? "" : block.movable ? "-" : "+");
  }
}

std::span<std::uint8_t> WorkArena::arena_alloc(std::size_t size) {
  constexpr std::size_t alignment = 8;
  const std::size_t length = std::max(alignment, (size + alignment - 1) / alignment * alignment);
  if (length <= memory_.size() - top_) {
    top_ += length;
    return std::span(memory_).subspan(top_ - length, size);
  }
  std::vector<std::uint8_t> block(length);
  const std::span<std::uint8_t> given(block.data(), size);
  overflow_[given.data()] = std::move(block);
  return given;
}

void WorkArena::arena_free(std::span<std::uint8_t> block) {
  if (overflow_.erase(block.data()) == 0) top_ = std::min<std::size_t>(top_, block.data() - memory_.data());
}

}  // namespace zelk::style
