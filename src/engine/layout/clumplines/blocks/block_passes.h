// Groups the finished lines of a set into blocks, and joins the blocks that belong together. A pass that answers a
// number counts its merges.
#pragma once

#include "engine/layout/clumplines/line_merge/clump_line.h"

namespace zelk {

// Cuts generously: a line joins only the one block above it whose column, size and spacing it keeps.
void create_blocks(CLUMPLINE_SET& set);
// Runs the passes until nothing is left to merge, and gives each line its band.
void merge_clumpblocks(CLUMPLINE_SET& set);

// A short last line with its paragraph.
int merge_justified_last_lines(CLUMPLINE_SET& set);
// Cuts off the odd characters that stick out of a block with straight sides.
void trim_protruding_line_ends(CLUMPLINE_SET& set);

// The words or letters of a row of large type.
void merge_headline_row(CLUMPLINE_SET& set);
int merge_small_block_chains(CLUMPLINE_SET& set);
int absorb_tiny_blocks(CLUMPLINE_SET& set);
void delete_flat_blocks(CLUMPLINE_SET& set);

// Makes one line of each row of the block, and measures it.
void finish_clumpblock(const CLUMPLINE_SET& set, CLUMPBLOCK& block);
// Moves the lines of the victims over, marks those merged and finishes the survivor.
void merge_clumpblocks_into(const CLUMPLINE_SET& set, CLUMPBLOCK& survivor, std::span<CLUMPBLOCK* const> victims);
void merge_clumpblocks_into(const CLUMPLINE_SET& set, CLUMPBLOCK& survivor, CLUMPBLOCK& victim);
// Moves all characters of the block into a line of another, and marks it merged.
void empty_block_into(CLUMPLINE& line, CLUMPBLOCK& block);
// Also restores the order.
void drop_merged_clumpblocks(CLUMPLINE_SET& set);
// The outlines stay in their tree, free for other use.
void delete_clumpchar_clumps(CLUMPCHAR& character);

}  // namespace zelk
