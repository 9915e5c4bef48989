// Joins blocks that lie side by side in a row, and disposes of specks.
#include <cstdlib>

#include "engine/layout/clumplines/blocks/block_passes.h"
#include "engine/layout/clumplines/line_merge/clump_line_debug.h"
#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/clumplines/line_merge/line_neighbours.h"

namespace zelk {
namespace {

// Gathers what lies beside or inside a block: large type along its row, small single lines by
// stepping from neighbour to neighbour, and specks into the block around them; what is too flat
// for text is deleted. Blocks that are used up are marked as merged and then dropped from the set.
// The first two passes change the list between searches, so the headline pass starts over after a
// merge and the chain pass finds its place again.
constexpr int min_headline_height = 60;
constexpr int headline_size_slack = 4;
constexpr float simple_shapes_density = 5;
constexpr int max_chain_height = 40;
constexpr int min_block_height = 4;

// About the number of simple characters that the block is worth.
float block_perimeter_density(const CLUMPBLOCK& block) {
  float density = 0;
  for (const CLUMPLINE* line : block.lines) {
    for (const CLUMPCHAR* character : line->chars) {
      float perimeter = 0;
      for (const CLUMP& clump : character->clumps) {
        for (const POLY_BASE& outline : clump.outlines) perimeter += outline.two_level_perimeter();
        density += perimeter / static_cast<float>(2 * (clump.box.width() + clump.box.height()));
      }
    }
  }
  return density;
}

// Large type, or so little that it may be punctuation.
bool suits_headline(const CLUMPBLOCK& block, const CLUMPBLOCK& headline) {
  // For a headline with a line height of 90 and a mean size of 80, a line height above 60 or a
  // mean size above 76 will do. Without the test for a positive mean size, a headline of size 0
  // would let practically any block pass. The density comes last, as it walks through the
  // outlines.
  return block.line_height > 2 * headline.line_height / 3 ||
         (headline.mean_size > 0 && block.mean_size > headline.mean_size - headline_size_slack) ||
         block_perimeter_density(block) <= simple_shapes_density;
}

std::vector<I2BOX> headline_pieces(const CLUMPLINE_SET& set, const CLUMPBLOCK& headline) {
  const I2BOX& row = headline.box;
  std::vector<I2BOX> pieces;
  for (const CLUMPBLOCK* block : ending_below(set.blocks, row.top)) {
    if (row.v_overlap(block->box) > block->box.height() / 2 && block->line_count() <= 2 &&
        suits_headline(*block, headline)) {
      pieces.push_back(block->box);
    }
    if (block->box.bottom > row.bottom + row.height() / 5) break;
  }
  return pieces;
}

// The better a piece lines up with the row, the wider the gap that is crossed to reach it.
I2BOX stretch_over_pieces(I2BOX row, std::span<const I2BOX> pieces) {
  const int height = row.height();
  for (I2BOX before; before != row;) {
    before = row;
    for (const I2BOX& piece : pieces) {
      const int offset = std::min(std::abs(piece.top - row.top), std::abs(piece.bottom - row.bottom));
      // For a height of 100, an edge less than 5 off bridges gaps under 100, one less than 16 off
      // gaps under 25, and anything worse none. The height is that of the first row and does not
      // change while the row widens.
      const int reach = offset < height / 20 ? height : offset < height / 6 ? height / 4 : 0;
      const int gap = -row.h_overlap(piece);
      if (gap > 0 && gap < reach) row |= I2BOX(piece.left, row.top, piece.right, row.bottom);
    }
  }
  return row;
}

bool has_line_in(const CLUMPBLOCK& block, const I2BOX& area) {
  // Asks for a line rather than the block's box, so that the empty space beside a short line does
  // not draw the whole block in.
  return std::ranges::any_of(block.lines, [&](const CLUMPLINE* line) { return line->box.overlaps(area); });
}

bool complete_headline(const CLUMPLINE_SET& set, CLUMPBLOCK& headline) {
  if (headline.line_count() > 1 || headline.line_height < min_headline_height) return false;
  I2BOX row = stretch_over_pieces(headline.box, headline_pieces(set, headline));
  if (row == headline.box) return false;
  row = closed_over(row, set.blocks, has_line_in);
  if (row.height() > 2 * headline.box.height()) return false;

  std::vector<CLUMPBLOCK*> pieces;
  for (CLUMPBLOCK* block : set.blocks) {
    if (block == &headline || !row.contains(block->box)) continue;
    // One misfit calls off the whole headline, so nothing is merged until the blocks in the row
    // have all been looked at.
    if (!suits_headline(*block, headline)) return false;
    pieces.push_back(block);
  }
  for (CLUMPBLOCK* piece : pieces) merge_clumpblocks_into(set, headline, *piece);
  return !pieces.empty();
}

CLUMPBLOCK* next_in_chain(const CLUMPLINE_SET& set, const CLUMPBLOCK& block, RowSide side, int height) {
  const int lowest_top = side == RowSide::left ? block.box.bottom - 1 : block.box.bottom;
  Closest<CLUMPBLOCK> next;
  for (CLUMPBLOCK* other : ending_below(set.blocks, block.box.top)) {
    const int gap = gap_towards(side, block.box, other->box);
    if (other != &block && !other->merged && other->box.top <= lowest_top && gap >= 0) next.offer(other, gap);
  }
  // The distance comes first, as without a candidate there is no record to ask. For a height of
  // 20, the gap may be up to 20 and the neighbour up to 40 high.
  const bool joins =
      next.distance <= height && next.record->line_count() <= 1 && next.record->box.height() <= 2 * height;
  return joins ? next.record : nullptr;
}

bool absorb_chain(const CLUMPLINE_SET& set, CLUMPBLOCK& block) {
  if (block.line_count() != 1 || block.line_height > max_chain_height) return false;
  CLUMPLINE& line = *block.lines.front();
  bool grown = false;
  for (const RowSide side : both_row_sides) {
    // Each search starts from the block just taken in, whose box still stands, while the reach
    // stays that of the first block. Emptied blocks are marked as merged, so none is found twice.
    for (CLUMPBLOCK* link = &block; (link = next_in_chain(set, *link, side, block.box.height())); grown = true) {
      empty_block_into(line, *link);
    }
  }
  if (!grown) return false;
  block.box = line.box;
  finish_clumpblock(set, block);
  return true;
}

bool is_speck_in(const CLUMPBLOCK& speck, const CLUMPBLOCK& block) {
  return &speck != &block && speck.line_count() == 1 && speck.box.overlaps(block.box) &&
         speck.box.height() <= block.box.height() / 2 && speck.box.width() <= block.box.width() / 2;
}

}  // namespace

void merge_headline_row(CLUMPLINE_SET& set) {
  while (std::ranges::any_of(set.blocks, [&](CLUMPBLOCK* block) { return complete_headline(set, *block); })) {
    drop_merged_clumpblocks(set);
  }
}

int merge_small_block_chains(CLUMPLINE_SET& set) {
  MergePicture picture(clumpline_display_merge_smallblocks, set.blocks);
  int merges = 0;
  for (int i = 0; i < std::ssize(set.blocks); ++i) {
    CLUMPBLOCK& block = *set.blocks[i];
    const int former_bottom = block.box.bottom;
    if (!absorb_chain(set, block)) continue;
    drop_merged_clumpblocks(set);
    picture.mark(block.box, MW_COLOR::red);
    ++merges;
    // Dropping blocks shifts the indexes, so the place is found again by the bottom edge noted
    // before the merge.
    i = first_bottom_after(set.blocks, former_bottom - 1);
  }
  return merges;
}

int absorb_tiny_blocks(CLUMPLINE_SET& set) {
  int merges = 0;
  for (const CLUMPBLOCK* block : set.blocks) {
    if (block->merged) continue;
    for (CLUMPBLOCK* speck : ending_below(set.blocks, block->box.top)) {
      if (!is_speck_in(*speck, *block)) continue;
      CLUMPLINE& first_line = *block->lines.front();
      empty_block_into(first_line, *speck);
      // The block is not measured again, so its line is widened here; set_clumpline_bands starts
      // from that box.
      first_line.box |= speck->box;
      ++merges;
    }
  }
  drop_merged_clumpblocks(set);
  return merges;
}

void delete_flat_blocks(CLUMPLINE_SET& set) {
  for (CLUMPBLOCK* block : set.blocks) {
    // Looks at height alone, so a long rule 3 high goes too. Its characters stay in the set
    // without clumps.
    if (block->box.height() >= min_block_height) continue;
    for (const CLUMPLINE* line : block->lines) {
      for (CLUMPCHAR* character : line->chars) delete_clumpchar_clumps(*character);
    }
    block->merged = true;
  }
  drop_merged_clumpblocks(set);
}

}  // namespace zelk
