// Joins a very short line to its neighbour when their characters stand at the same levels.
#include <cstdlib>

#include "engine/layout/clumplines/line_merge/clump_line_debug.h"
#include "engine/layout/clumplines/line_merge/clump_line_tunables.h"
#include "engine/layout/clumplines/line_merge/line_neighbours.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"

namespace zelk {
namespace {

// Each pass takes the nearest line on one side, requires its box to lie close and at much the same
// height, and then compares the characters by their top and bottom edges. The visited line absorbs
// the neighbour. If the nearest line fails, no farther one is tried on that visit.
constexpr int level_tolerance = 4;

bool is_level(int a, int b) { return std::abs(a - b) < level_tolerance; }

// The higher character may carry a dot or an accent, and match with its body.
bool tops_match(const CLUMPCHAR& a, const CLUMPCHAR& b) {
  if (is_level(a.box.top, b.box.top)) return true;
  // The tops differ here. For an i with its dot at 10 and its body at 20, beside an x at 21, the
  // body matches.
  const CLUMPCHAR& higher = a.box.top < b.box.top ? a : b;
  const int lower_top = std::max(a.box.top, b.box.top);
  return !higher.clumps.has_one_member() &&
         std::ranges::any_of(higher.clumps, [&](const CLUMP& clump) { return is_level(clump.box.top, lower_top); });
}

bool lines_match_levels(const CLUMPLINE& line, const CLUMPLINE& other) {
  int matches = 0;
  for (const CLUMPCHAR* own : line.chars) {
    matches += std::ranges::any_of(other.chars, [&](const CLUMPCHAR* its) { return tops_match(*own, *its); });
    matches += std::ranges::any_of(other.chars,
                                   [&](const CLUMPCHAR* its) { return is_level(own->box.bottom, its->box.bottom); });
  }
  const auto max_of = [](const CLUMPLINE& counted) { return counted.char_count() - counted.char_count() / 5; };
  // An own character scores at most 2. For 5 characters against 2 the bound is 4 * 2 = 8, so 9 of
  // 10 possible matches are needed. Against 3 it is 12, which cannot be reached.
  return matches > max_of(line) * max_of(other);
}

int merge_near_lines(CLUMPLINE_SET& set, RowSide side, std::string_view title) {
  MergePicture picture(clumpline_display_merge_lines_leftright, title, set.lines);
  return merge_partners(set, picture, [&](const CLUMPLINE& line) {
    CLUMPLINE* other = find_neighbour_line(set, line, side);
    const int half = line.box.height() / 2;
    // The null test has to come first. A height of 30 allows edges up to 14 apart and a gap of up
    // to 15.
    const bool near = other && std::abs(other->box.bottom - line.box.bottom) < half &&
                      std::abs(other->box.top - line.box.top) < half && gap_towards(side, line.box, other->box) <= half;
    return near && lines_match_levels(line, *other) ? other : nullptr;
  });
}

}  // namespace

int merge_near_lines_left(CLUMPLINE_SET& set) { return merge_near_lines(set, RowSide::left, "merge_near_lines_left"); }

int merge_near_lines_right(CLUMPLINE_SET& set) {
  return merge_near_lines(set, RowSide::right, "merge_near_lines_right");
}

}  // namespace zelk
