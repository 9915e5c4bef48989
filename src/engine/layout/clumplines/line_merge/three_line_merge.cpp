// Joins the lines of a row across wide gaps, but only where the rows above and below bridge the gap, so never across a
// gutter.
#include <cstdlib>

#include "engine/layout/clumplines/line_merge/clump_line_debug.h"
#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/clumplines/line_merge/line_neighbours.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"

namespace zelk {
namespace {

// calc_3lines links each line to a level neighbour on either side and then sets how far it may
// reach; merge_3lines follows the right-hand links within that reach. The reach ends at the nearer
// of two limits: the end of the chain of links, and the column that the three rows around the line
// cover together. Links and reaches are stored in the lines, and are worked out once, before the
// first merge.
constexpr int min_text_size = 5;
constexpr int max_text_size = 100;
constexpr int tallest_loose_mark = 30;
constexpr int widest_gap_in_sizes = 3;

bool has_text_size(const CLUMPLINE& line) { return line.mean_size >= min_text_size && line.mean_size <= max_text_size; }

CLUMPLINE* level_neighbour(const CLUMPLINE_SET& set, const CLUMPLINE& line, RowSide side) {
  CLUMPLINE* other = find_neighbour_line(set, line, side);
  if (!other) return nullptr;
  const auto top_level = [](const CLUMPLINE& of) { return of.top_level.value_or(of.box.top); };
  const auto bottom_level = [](const CLUMPLINE& of) { return of.bottom_level.value_or(of.box.bottom); };
  // With a mean size of 20 the gap may be up to 30, and the levels must be less than 6 apart. The
  // limits come from this line's size, so a link one way need not be matched by one back.
  const int reach = 3 * line.mean_size / 2;
  const int slack = line.mean_size / 3;
  const bool near = gap_towards(side, line.box, other->box) <= reach &&
                    std::abs(other->box.top - line.box.top) < reach &&
                    std::abs(other->box.bottom - line.box.bottom) < reach;
  const bool level = std::abs(top_level(line) - top_level(*other)) < slack &&
                     std::abs(bottom_level(line) - bottom_level(*other)) < slack;
  return near && level ? other : nullptr;
}

void link_clumpline_neighbours(CLUMPLINE_SET& set) {
  for (CLUMPLINE* line : set.lines) {
    line->left_reach = line->box.left;
    line->right_reach = line->box.right;
    line->left_line = level_neighbour(set, *line, RowSide::left);
    line->right_line = level_neighbour(set, *line, RowSide::right);
  }
}

const I2BOX& row_end(const CLUMPLINE* line, CLUMPLINE* CLUMPLINE::*link) {
  while (line->*link) line = line->*link;
  return line->box;
}

// The three rows around the line, as far to either side as lines of like size overlap one another.
I2BOX column_around(const CLUMPLINE_SET& set, const CLUMPLINE& line) {
  const CLUMPLINE* above = find_line_above(set, line);
  const CLUMPLINE* below = find_line_below(set, line);
  I2BOX column(line.box.left, above ? above->box.top : line.box.top - line.mean_size, line.box.right,
               below ? below->box.bottom : line.box.bottom + line.mean_size);
  std::vector<CLUMPLINE*> band = other_lines_ending_in(set, line, column.top, column.bottom);
  std::erase_if(band, [&](const CLUMPLINE* other) {
    return other->box.height() > tallest_loose_mark &&
           std::abs(other->mean_size - line.mean_size) >= size_tolerance(line.mean_size);
  });
  // The band is ordered by bottom edge, not from left to right, so one round may miss a line. For
  // a column from 100 to 200, a line at 290 to 400 fails until a later one at 190 to 300 has
  // widened it.
  for (I2BOX before; before != column;) {
    before = column;
    for (const CLUMPLINE* other : band) {
      if (column.overlaps(other->box)) column |= I2BOX(other->box.left, column.top, other->box.right, column.bottom);
    }
  }
  return column;
}

void calc_3lines(CLUMPLINE_SET& set) {
  link_clumpline_neighbours(set);
  std::vector<CLUMPLINE*> text = set.lines;
  std::erase_if(text, [](const CLUMPLINE* line) { return !has_text_size(*line); });
  for (CLUMPLINE* line : text) {
    const I2BOX column = column_around(set, *line);
    line->left_reach = std::max(column.left, row_end(line, &CLUMPLINE::left_line).left);
    // With a row that ends at 620 and a column that ends at 500, the line reaches 500. Lines left
    // out of `text` keep the reach of their own box, set while linking.
    line->right_reach = std::min(column.right, row_end(line, &CLUMPLINE::right_line).right);
  }
  // A line reaches its neighbour only if that reaches back.
  for (CLUMPLINE* line : text) {
    // A reach cut back to the line's own edge lets it start a run in merge_3lines. The next loop
    // reads the left reaches as cut here, so the order of the two loops matters.
    if (line->left_line && line->left_line->right_reach < line->box.left) line->left_reach = line->box.left;
  }
  for (CLUMPLINE* line : text) {
    if (line->right_line && line->right_line->left_reach > line->box.right) line->right_reach = line->box.right;
  }
  if (clumpline_display_3lines) show_clumpline_reaches(set.lines, text);
}

int absorb_within_reach(CLUMPLINE& line) {
  int merges = 0;
  // After a merge the loop reads `right_line` from the absorbed line, so absorbing must leave that
  // link in place.
  for (CLUMPLINE* next = line.right_line; next && !next->merged; next = next->right_line) {
    if (next->box.right > line.right_reach) break;
    // For a mean size of 20 the gap may be up to 60. Stopping here, rather than skipping the line,
    // keeps the run unbroken.
    if (next->box.left > line.box.right + widest_gap_in_sizes * line.mean_size) break;
    absorb_clumpline(line, *next);
    ++merges;
  }
  return merges;
}

}  // namespace

int merge_3lines(CLUMPLINE_SET& set) {
  calc_3lines(set);
  MergePicture picture(clumpline_display_merge3lines, "merge_3lines", set.lines);
  return merge_each_line(set, [&](CLUMPLINE& line) {
    // A line that still reaches to the left is not a start; its left neighbour may yet absorb it.
    const int merges = line.left_reach == line.box.left ? absorb_within_reach(line) : 0;
    if (merges > 0) picture.mark(line.box);
    return merges;
  });
}

}  // namespace zelk
