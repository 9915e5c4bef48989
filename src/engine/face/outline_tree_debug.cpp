// The dump of the outline tree, with the text lines, word breaks and clumps of its regions.
#include "engine/face/outline_tree_debug.h"

#include <cstdio>
#include <string>

#include "engine/geometry/region/region.h"
#include "engine/layout/records/line_record.h"
#include "engine/model/clump/clump.h"
#include "engine/model/word/word_break.h"
#include "host/language/utf8.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// One number is both the switch and the limit for each list.
INT_THRESHOLD print_outline_tree_count{"_print_outline_tree_count", 0};  // writes to the log

std::string box_text(const I2BOX& box) {
  return formatted("(%d, %d) %d x %d", box.left, box.top, box.width(), box.height());
}

// The %d needs a list whose size() is an int; a standard container, which returns size_t, would
// not fit the format.
template <class List>
void print_size(const char* indent, const List& list, const char* name) {
  std::printf("%s  %d %s\n", indent, list.size(), name);
}

// The limit starts afresh for each list, so nested lists multiply the output. With a limit of 3, a
// list of five shows three members and then dots, while a list of exactly three ends without dots.
template <class Member>
void dump_list(int depth, const DLIST<Member>& list, void (*dump)(int depth, const char* indent, const Member&)) {
  const std::string indent(2 * depth, ' ');
  int printed = 0;
  for (const Member& member : list) {
    // Tests for equality, so a negative limit would never stop the loop; print_outline_tree lets
    // nothing below 1 get this far.
    if (printed++ == print_outline_tree_count) {
      std::printf("%s...\n", indent.c_str());
      return;
    }
    dump(depth, indent.c_str(), member);
  }
}

// The unnamed depth is there only to fit the function pointer that dump_list takes.
void dump_text_line(int, const char* indent, const TEXT_LINE& line) {
  std::printf("%stextline %s bkline:%s bkregn:%s\n", indent, box_text(line.box).c_str(), line.block_info ? "yes" : "no",
              line.pitch_group_info ? "yes" : "no");
  // A line without a record gets just its first row, with no clump counts.
  if (const BK_LINE* record = bk_line(line)) {
    print_size(indent, record->clumps, "clumps");
    print_size(indent, record->aside_flat, "ul_clumps");
    print_size(indent, record->aside_odd, "odd_clumps");
  }
}

void dump_word_break(int, const char* indent, const WORDBRK& word) {
  std::printf("%swordbrk %s clump_count:%d\n", indent, box_text(word.box).c_str(), word.clump_count);
}

void dump_clump(int, const char* indent, const CLUMP& clump) {
  const std::string character = to_utf8(std::u16string(1, clump.first_char()));
  // Empty for a clump that is no space, which leaves the last field of the row blank.
  const std::string space = clump.is_space() ? formatted("sp%d", static_cast<int>(clump.space())) : "";
  std::printf("%sclump %s %s %s\n", indent, character.c_str(), box_text(clump.box).c_str(), space.c_str());
}

// A node that is not a region gets one row, and its children are not followed. For a region the
// sizes come first, so the full length of a list is known even where dump_list cuts it short.
void dump_outline_tree(int depth, const char* indent, const POLY_BASE& node) {
  std::printf("%spoly %d: %s\n", indent, static_cast<int>(node.kind), box_text(node.box).c_str());
  const POLY_REGN* region = node.as<POLY_REGN>();
  if (!region) return;
  print_size(indent, region->children, "children");
  print_size(indent, region->noise_outlines, "noise_outlines");
  print_size(indent, region->clumps, "clumps");
  print_size(indent, region->clumps_bak, "clumps_bak");
  print_size(indent, region->noise_clumps, "noise_clumps");
  print_size(indent, region->lines, "lines");
  print_size(indent, region->colcuts, "colcuts");
  print_size(indent, region->textlines, "textlines");
  print_size(indent, region->wordbrks, "wordbrks");
  dump_list(depth + 1, region->textlines, dump_text_line);
  dump_list(depth + 1, region->wordbrks, dump_word_break);
  dump_list(depth + 1, region->clumps, dump_clump);
  // Recurses through dump_list, which calls this function for each child it shows, two blanks
  // further in.
  dump_list(depth + 1, region->children, dump_outline_tree);
}

}  // namespace

// At the default of 0 not even the title is printed.
void print_outline_tree(const char* title, const POLY_BASE_LIST& tree) {
  if (print_outline_tree_count < 1) return;
  std::printf("-----------------------------------------\n---- %s:\n", title);
  dump_list(0, tree, dump_outline_tree);
}

}  // namespace zelk
