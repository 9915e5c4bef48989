// Takes the text clumps out of their list, has lines and blocks made of them, and gives them back.
#include "engine/layout/clumplines/blocks/clump_line_driver.h"

#include "engine/layout/clumplines/blocks/block_passes.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"

namespace zelk {
namespace {

// Moves each text clump with a known direction into a character of its own, in one set for
// horizontal and one for vertical text. The vertical set holds its boxes transposed, so the same
// passes serve both, and its blocks are turned back to page coordinates at the end. Meanwhile the
// clumps belong to the characters; those of dropped lines return to the list at once, the others
// after the callback has seen the blocks.
constexpr int min_chars_for_lines = 5;
constexpr int max_sliver_thickness = 3;
constexpr int min_thin_char_perimeter = 15;
constexpr int sliver_aspect = 15;
constexpr int speck_area = 32;
constexpr int min_line_size = 2;
constexpr int min_raw_line_size = 6;
constexpr std::uint8_t on_a_line = 0xFF;

bool is_sliver(const CLUMP& clump) {
  const int width = clump.box.width();
  const int height = clump.box.height();
  if (std::min(width, height) > max_sliver_thickness) return false;
  // The test for no outlines comes first, as first_outline needs one. A thin shape with enough
  // outline is a sliver only if it is very long: 3 wide needs a height of 45, while a dash of 20
  // by 3 stays.
  if (clump.outlines.empty() || clump.first_outline()->outer_perimeter() < min_thin_char_perimeter) return true;
  return height > max_sliver_thickness ? height >= sliver_aspect * width : width >= sliver_aspect * height;
}

void move_clumps(CLUMPCHAR& from, CLUMPCHAR& to, bool vertical) {
  for (CLUMP& clump : from.clumps) clump.set_flag(CLUMP_FLAGS::vertical_text, vertical);
  to.clumps.splice_back(from.clumps);
}

// Where characters of both directions overlap, the smaller is a piece of the larger.
void settle_overlap(CLUMPCHAR& horizontal, CLUMPCHAR& vertical) {
  const int shared = (horizontal.box & vertical.box.transposed()).area();
  if (shared == 0 || horizontal.clumps.empty() || vertical.clumps.empty()) return;
  const auto is_piece_of = [&](const CLUMPCHAR& piece, const CLUMPCHAR& whole) {
    const int area = piece.box.area();
    // The piece must be strictly smaller, so two boxes of equal area both stay. One of 5 by 6
    // moves on any overlap, one of 10 by 10 needs more than 50 pixels in common.
    return area < whole.box.area() && (area < speck_area || shared > area / 2);
  };
  if (is_piece_of(horizontal, vertical)) move_clumps(horizontal, vertical, true);
  if (is_piece_of(vertical, horizontal)) move_clumps(vertical, horizontal, false);
}

void split_clumps_into_clumpchars(CLUMP_LIST& clumps, CLUMPLINE_SET& horizontal, CLUMPLINE_SET& vertical) {
  for (CLUMP* clump : clumps.pointers()) {
    const CLUMP_DIR direction = clump->text_direction();
    if (clump->map_type() != MAP_TYPE::text || direction == CLUMP_DIR::undecided) continue;
    // Stays in the list, like the undecided clumps above. Both sets carry the same setting, so
    // asking one is enough.
    if (horizontal.raw_clumps && is_sliver(*clump)) continue;
    CLUMPLINE_SET& set = direction == CLUMP_DIR::vertical ? vertical : horizontal;
    CLUMPCHAR& character = set.new_char();
    character.box = direction == CLUMP_DIR::vertical ? clump->box.transposed() : clump->box;
    character.clumps.push_back(take_from_list(clump));
    set.chars.push_back(&character);
  }
  for (CLUMPCHAR* in_column : vertical.chars) {
    for (CLUMPCHAR* in_row : horizontal.chars) settle_overlap(*in_row, *in_column);
  }
  for (CLUMPLINE_SET* set : {&horizontal, &vertical}) {
    // Drops the characters whose clumps settle_overlap gave to the other set.
    std::erase_if(set->chars, [](const CLUMPCHAR* character) { return character->clumps.empty(); });
    std::ranges::stable_sort(set->chars, {}, [](const CLUMPCHAR* character) { return character->box.left; });
  }
}

void drop_tiny_clumplines(CLUMPLINE_SET& set, CLUMP_LIST& clumps) {
  const int min_size = set.raw_clumps ? min_raw_line_size : min_line_size;
  for (CLUMPLINE* line : set.lines) {
    if (std::max(line->box.width(), line->box.height()) >= min_size) continue;
    // The characters stay in the set without clumps, and return_clumps_to_list passes over them.
    // Their clumps are back in the list before the callback runs, which is where place_strays
    // picks them up.
    for (CLUMPCHAR* character : line->chars) clumps.splice_back(character->clumps);
    line->merged = true;
  }
  drop_merged_clumplines(set);
}

void make_blocks(CLUMPLINE_SET& set, CLUMP_LIST& clumps) {
  build_clumplines(set);
  drop_tiny_clumplines(set, clumps);
  process_lines(set);
  create_blocks(set);
  merge_clumpblocks(set);
}

void return_clumps_to_list(CLUMPLINE_SET& set, CLUMP_LIST& clumps) {
  for (CLUMPCHAR* character : set.chars) {
    if (character->clumps.empty()) continue;
    CLUMP& whole = *clumps.push_back(character->clumps.pop_front());
    for (CLUMP& piece : character->clumps) {
      whole.box |= piece.box;
      // The first clump takes over the box and outlines of the rest; the emptied pieces stay with
      // the character and go when the set does.
      whole.outlines.splice_back(piece.outlines);
    }
  }
}

// A block's first line marks only the cells that it fills at its leading edge.
void mark_clumpline_map(std::span<CLUMPBLOCK* const> blocks, ValueMap& map) {
  map.fill(map.bounds(), blocks.empty() ? on_a_line : 0);
  for (const CLUMPBLOCK* block : blocks) {
    for (const CLUMPLINE* line : block->lines) {
      tagRECT band = to_rect(line->band);
      if (line == block->lines.front()) (block->vertical ? band.left : band.top) += cell_size - 1;
      map.fill(map.cells_up_to(band), on_a_line);
    }
  }
}

}  // namespace

void make_clump_lines(CLUMP_LIST& clumps, const ClumpLineRequest& request) {
  CLUMPLINE_SET horizontal, vertical;
  for (CLUMPLINE_SET* set : {&horizontal, &vertical}) {
    set->box_levels = request.box_levels;
    set->raw_clumps = request.raw_clumps;
    set->resolution = request.resolution;
  }
  split_clumps_into_clumpchars(clumps, horizontal, vertical);

  std::vector<CLUMPBLOCK*> blocks;
  // One direction with enough characters brings the other along: 5 and 1 are both processed, 4 and
  // 4 are not, which leaves blocks empty and a requested map filled throughout.
  if (std::max(std::ssize(horizontal.chars), std::ssize(vertical.chars)) >= min_chars_for_lines) {
    make_blocks(horizontal, clumps);
    make_blocks(vertical, clumps);
    blocks = horizontal.blocks;
    for (CLUMPBLOCK* block : vertical.blocks) {
      block->vertical = true;
      transpose_clumpblock(*block);
      blocks.push_back(block);
    }
    // Has to come before the clumps are returned, as the characters of the lines still hold them
    // now.
    if (request.on_blocks) request.on_blocks(blocks);
  }
  return_clumps_to_list(horizontal, clumps);
  return_clumps_to_list(vertical, clumps);
  if (request.map) mark_clumpline_map(blocks, *request.map);
}

}  // namespace zelk
