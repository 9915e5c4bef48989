// Searches among the lines of a set. They answer null when there is no such line, and the first of equals.
#pragma once

#include <limits>

#include "engine/layout/clumplines/line_merge/clump_line.h"
#include "engine/layout/clumplines/line_merge/clump_line_debug.h"

namespace zelk {

enum class RowSide { left, right };
inline constexpr RowSide both_row_sides[] = {RowSide::left, RowSide::right};

constexpr RowSide opposite(RowSide side) { return side == RowSide::left ? RowSide::right : RowSide::left; }

// From `box` to `other`, which lies on that side of it. Negative when they overlap.
constexpr int gap_towards(RowSide side, const I2BOX& box, const I2BOX& other) {
  return side == RowSide::left ? box.left - other.right : other.left - box.right;
}

// The record with the least distance of those offered.
template <class Record>
struct Closest {
  Record* record = nullptr;
  int distance = std::numeric_limits<int>::max();

  void offer(Record* candidate, int its_distance) {
    if (its_distance < distance) *this = {candidate, its_distance};
  }
};

// The unmerged lines but `line` with `above` < bottom <= `down_to`.
std::vector<CLUMPLINE*> other_lines_ending_in(const CLUMPLINE_SET& set, const CLUMPLINE& line, int above, int down_to);

// Of `others`, the nearest on that side that touches the rows of `line` and keeps at least `min_gap` away.
Closest<CLUMPLINE> closest_beside(std::span<CLUMPLINE* const> others, const CLUMPLINE& line, RowSide side, int min_gap);

// The nearest unmerged line in the row. It may reach a quarter of the way into `line`.
CLUMPLINE* find_neighbour_line(const CLUMPLINE_SET& set, const CLUMPLINE& line, RowSide side);

// The nearest that shares some of its columns.
CLUMPLINE* find_line_above(const CLUMPLINE_SET& set, const CLUMPLINE& line);
CLUMPLINE* find_line_below(const CLUMPLINE_SET& set, const CLUMPLINE& line);

// Going back from `line` in the array: the first, merged or not, that ends above `limit`, or else covers the columns of
// `span` and has about `height`.
const CLUMPLINE* find_earlier_text_line(const CLUMPLINE_SET& set, const CLUMPLINE& line, int limit, const I2BOX& span,
                                        int height);
bool spans_at_height(const CLUMPLINE& line, const I2BOX& span, int height);

// Merges `line` and `others` into the lowest of them, whose place in the array is therefore still right.
void merge_into_lowest(CLUMPLINE& line, std::span<CLUMPLINE* const> others);
// Gives `line` every unmerged line that overlaps `area`, and answers their number.
int absorb_lines_in(const CLUMPLINE_SET& set, CLUMPLINE& line, const I2BOX& area);

// A pass in which each line absorbs the one, if any, that `find_partner` answers for it.
template <class Find>
int merge_partners(CLUMPLINE_SET& set, MergePicture& picture, Find find_partner) {
  return merge_each_line(set, [&](CLUMPLINE& line) {
    CLUMPLINE* partner = find_partner(line);
    if (!partner) return false;
    absorb_clumpline(line, *partner);
    picture.mark(line.box);
    return true;
  });
}

}  // namespace zelk
