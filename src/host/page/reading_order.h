// The order in which a person reads the blocks of a page.
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "host/base/box.h"
#include "host/page/rule_line.h"

namespace zelk {

enum class BlockKind { text, table, picture, frame };  // a frame stands for all that it holds

struct PageBlock {
  tagRECT box;
  int line_count = 0;
  BlockKind kind = BlockKind::text;
  bool begins_with_headline = false;  // in larger letters than the lines below
  int letter_size = 0;                // the height of its capitals, on average; 0 if unknown

  bool is_text() const { return kind == BlockKind::text; }
};

// The indices of the blocks, the first to be read first. `page` may be empty if unknown. `rules` are the ruling lines.
std::vector<std::size_t> reading_order(std::span<const PageBlock> blocks, const tagRECT& page,
                                       std::span<const RLINE> rules = {});

// Blocks in one column go from top to bottom, others from left to right. This is no strict weak order.
int reading_order_cmp(const tagRECT& a, const tagRECT& b);

}  // namespace zelk
