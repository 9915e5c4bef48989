// Builds the lines of a set, and joins those that are pieces of one line of text. Each merge pass answers the number of
// its merges, and leaves the lines in order and without merged ones.
#pragma once

#include "engine/layout/clumplines/line_merge/clump_line.h"

namespace zelk {

// Gives each character, from the left, to the line that it continues, or to a new one.
void build_clumplines(CLUMPLINE_SET& set);
// Runs the passes below until nothing is left to merge.
void process_lines(CLUMPLINE_SET& set);

// By their boxes alone.
int merge_contained_lines(CLUMPLINE_SET& set);
int merge_touching_lines(CLUMPLINE_SET& set);
int merge_nested_lines(CLUMPLINE_SET& set);
int merge_level_overlaps(CLUMPLINE_SET& set);

// The pieces in a gap between two like lines: with each other, and with those two as well.
int merge_short_line_fragments(CLUMPLINE_SET& set);
int merge_gap_fragments(CLUMPLINE_SET& set);

// A punctuation mark with the text before it, and that with the text after it.
int merge_misc_chars(CLUMPLINE_SET& set);
int merge_after_misc_chars(CLUMPLINE_SET& set);

// Lines that are no higher, or no wider, than `limit`.
int merge_small_lines(CLUMPLINE_SET& set, int limit);
// Joins the pieces of broken characters within a line of even widths.
void merge_split_chars(CLUMPLINE& line);

int merge_near_lines_left(CLUMPLINE_SET& set);
int merge_near_lines_right(CLUMPLINE_SET& set);

// From the line's own characters; and for all lines, with the help of their neighbours.
void set_clumpline_levels(const CLUMPLINE_SET& set, CLUMPLINE& line);
void find_clumpline_levels(CLUMPLINE_SET& set);
int merge_by_baselines(CLUMPLINE_SET& set);

int merge_accents(CLUMPLINE_SET& set);
// The words of three rows that share both margins.
int merge_justified_lines(CLUMPLINE_SET& set);
// The lines of a row, as far as the rows above and below show that the column goes on.
int merge_3lines(CLUMPLINE_SET& set);
// The like marks of a list, each with its item.
int merge_bullets(CLUMPLINE_SET& set);

}  // namespace zelk
