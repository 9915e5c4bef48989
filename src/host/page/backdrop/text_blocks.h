// Groups the marks of a page into blocks of text, by cutting along the white between them.
#pragma once

#include <span>
#include <vector>

#include "host/base/box.h"
#include "host/page/rule_line.h"

namespace zelk {

struct PageMark {
  enum class Kind {
    letter,
    small_mark,  // goes with the letters near it, and never stands in the way of a cut
    obstacle,    // a table or a picture
  };

  tagRECT box;
  Kind kind;
};

// Rectangles from top to bottom, each resting on the next.
using TextBlock = std::vector<tagRECT>;

struct BlockSearch {
  tagRECT area;
  int text_height = 1;
  std::span<const RLINE> lines;  // a line in the white is a reason to cut there, and four may be a frame
  bool columns = true;
};

// In reading order. The blocks do not overlap, and the centre of every letter lies in one of them.
std::vector<TextBlock> find_text_blocks(std::vector<PageMark> marks, const BlockSearch& search);

}  // namespace zelk
