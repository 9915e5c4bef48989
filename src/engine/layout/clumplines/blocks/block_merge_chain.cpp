// Drives the passes over blocks, and joins the blocks that stand one above the other in a column.
#include <cstdlib>

#include "engine/layout/clumplines/blocks/block_passes.h"
#include "engine/layout/clumplines/line_merge/clump_line_debug.h"
#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/clumplines/line_merge/line_neighbours.h"

namespace zelk {
namespace {

// Repeats two groups of passes until neither counts another merge, and then fits the bands to the
// final lines. merge_paragraphs works down the columns until a round joins nothing;
// merge_rows_and_specks then works along the rows, and a merge that it counts starts the columns
// again. The passes share the set: they fold blocks into a survivor, mark the others as merged and
// drop those from set.blocks, which also restores the order by bottom edge that the searches count
// on.
constexpr int min_column_lines = 4;
constexpr int max_heading_lines = 2;
constexpr int line_gap_slack = 5;

bool is_large_in_other_type(const CLUMPBLOCK& block, const CLUMPBLOCK& column) {
  const int tolerance = size_tolerance(column.mean_size);
  const int excess = block.mean_size - column.mean_size;
  return (excess >= tolerance || excess < -tolerance) && block.box.height() >= column.line_height / 2 &&
         std::max(block.box.height(), block.box.width()) >= column.line_height;
}

// The small blocks of the row just above a column.
std::vector<CLUMPBLOCK*> blocks_on_top_of(const CLUMPLINE_SET& set, const CLUMPBLOCK& column) {
  const int half = column.line_height / 2;
  const I2BOX window(column.box.left - half, -max_coordinate, column.box.right + half, column.box.top + half);
  std::optional<int> row_top;
  // Finds the lowest top edge among the blocks that end near the column's head. With a line height
  // of 20, a line gap of 5 and a column top of 300, the search starts at 265 and the window closes
  // at 310.
  for (const CLUMPBLOCK* block :
       ending_below(set.blocks, column.box.top - column.line_gap - 3 * column.line_height / 2)) {
    if (window.contains(block->box)) row_top = std::max<int>(row_top.value_or(block->box.top), block->box.top);
  }
  if (!row_top) return {};
  std::vector<CLUMPBLOCK*> row;
  // Searches again from the row's own top, so that blocks ending above the first limit still join
  // if they reach down into the row.
  for (CLUMPBLOCK* block : ending_below(set.blocks, *row_top - 1)) {
    if (block->line_count() <= max_heading_lines && window.contains(block->box) &&
        !is_large_in_other_type(*block, column)) {
      row.push_back(block);
    }
  }
  return row;
}

bool can_take_in(const CLUMPLINE_SET& set, const CLUMPBLOCK& column, const std::vector<CLUMPBLOCK*>& row) {
  I2BOX area(column.box.left, column.box.top, column.box.right, column.box.top);
  for (auto block = row.begin(); block != row.end(); ++block) {
    const I2BOX& box = (*block)->box;
    const auto spans_it = [&](const CLUMPBLOCK* later) {
      return later->box.left < box.left && box.right < later->box.right;
    };
    // A block later in the row, which ends no higher, may not stick out on both sides of an
    // earlier one: 90 to 210 after 100 to 200 refuses the whole row.
    if (std::any_of(block + 1, row.end(), spans_it)) return false;
    area |= box;
  }
  return std::ranges::none_of(set.blocks, [&](const CLUMPBLOCK* other) {
    return other != &column && other->box.overlaps(area) && std::ranges::count(row, other) == 0;
  });
}

int merge_blocks_into_column(CLUMPLINE_SET& set) {
  MergePicture picture(clumpline_display_merge_blocks, set.blocks);
  const auto takes_in_row = [&](CLUMPBLOCK* column) {
    if (column->line_count() < min_column_lines) return false;
    const std::vector<CLUMPBLOCK*> row = blocks_on_top_of(set, *column);
    if (row.empty() || !can_take_in(set, *column, row)) return false;
    merge_clumpblocks_into(set, *column, row);
    picture.mark(column->box, MergePicture::grown_block);
    return true;
  };
  int merges = 0;
  // Each merge is followed by a cleanup and a search from the start, because can_take_in does not
  // look at the merged flag and would take an absorbed block for an obstacle.
  for (; std::ranges::any_of(set.blocks, takes_in_row); ++merges) drop_merged_clumpblocks(set);
  return merges;
}

bool continues_block(const CLUMPLINE_SET& set, const CLUMPBLOCK& block, const CLUMPBLOCK& above) {
  const auto is_line_gap = [&](int gap) { return std::abs(gap - block.line_gap) <= line_gap_slack; };
  if (std::abs(above.mean_size - block.mean_size) >= size_tolerance(block.mean_size)) return false;
  // With a line gap of 12, the distance between the blocks and the upper block's own gap must both
  // lie from 7 to 17; an own gap of 0 is not compared.
  if ((above.line_gap != 0 && !is_line_gap(above.line_gap)) || !is_line_gap(block.box.top - above.box.bottom)) {
    return false;
  }
  return std::ranges::none_of(set.blocks, [&](const CLUMPBLOCK* other) {
    return other != &block && other != &above && !other->merged && other->box.overlaps(block.box | above.box);
  });
}

int merge_stacked_blocks(CLUMPLINE_SET& set) {
  MergePicture picture(clumpline_display_merge_2blocks, set.blocks);
  int merges = 0;
  for (int i = 1; i < std::ssize(set.blocks); ++i) {
    CLUMPBLOCK& block = *set.blocks[i];
    if (block.line_count() < 2) continue;
    Closest<CLUMPBLOCK> above;
    for (int earlier = i - 1; earlier >= 0; --earlier) {
      CLUMPBLOCK* other = set.blocks[earlier];
      if (other->box.h_overlap(block.box) > 0) above.offer(other, block.box.top - other->box.bottom);
    }
    // A closest block that is already merged is passed over. The merge that took it makes
    // merge_paragraphs run another round, which can then meet its survivor.
    if (!above.record || above.record->merged || !continues_block(set, block, *above.record)) continue;
    merge_clumpblocks_into(set, block, *above.record);
    picture.mark(block.box, MergePicture::grown_block);
    ++merges;
  }
  drop_merged_clumpblocks(set);
  return merges;
}

// Bands meet halfway between the lines, and an inner one is as wide as the lines above and below it.
void set_clumpline_bands(CLUMPBLOCK& block) {
  for (int i = 0; i < block.line_count(); ++i) {
    CLUMPLINE& line = *block.lines[i];
    line.band = line.box;
    if (i == 0) continue;
    I2BOX& previous = block.lines[i - 1]->band;
    previous.bottom = line.band.top = static_cast<std::int16_t>((line.box.top + previous.bottom) / 2);
    if (i == 1) continue;
    const I2BOX& before_previous = block.lines[i - 2]->band;
    // The band before has been widened already, so width carries downwards: left edges of 10, 30,
    // 30 and 30 give bands that start at 10, 10, 10 and 30.
    previous.left = std::min({previous.left, line.box.left, before_previous.left});
    previous.right = std::max({previous.right, line.box.right, before_previous.right});
  }
}

void merge_paragraphs(CLUMPLINE_SET& set) {
  for (;;) {
    int merges = 0;
    for (const auto pass : {merge_blocks_into_column, merge_stacked_blocks, merge_justified_last_lines}) {
      merges += pass(set);
    }
    if (merges == 0) return;
    if (set.raw_clumps) trim_protruding_line_ends(set);
  }
}

int merge_rows_and_specks(CLUMPLINE_SET& set) {
  merge_headline_row(set);
  int merges = merge_small_block_chains(set);
  merges += absorb_tiny_blocks(set);
  // Comes last, so that flat blocks such as dashes can first join a chain or a larger block.
  if (set.raw_clumps) delete_flat_blocks(set);
  return merges;
}

}  // namespace

void merge_clumpblocks(CLUMPLINE_SET& set) {
  do {
    merge_paragraphs(set);
  } while (merge_rows_and_specks(set) > 0);
  for (CLUMPBLOCK* block : set.blocks) set_clumpline_bands(*block);
}

}  // namespace zelk
