// Merges lines whose boxes lie within, against or over each other.
#include <array>
#include <cstdlib>

#include "engine/layout/clumplines/line_merge/line_neighbours.h"
#include "engine/layout/clumplines/line_merge/line_passes.h"

namespace zelk {
namespace {

// Four passes over the lines, each for one way in which boxes can meet: one inside another, side
// by side at the same level, close above or below within the same columns, and overlapping at the
// same level. They rely on the order by bottom edge to limit the search. Merged lines stay in the
// array, marked, until the pass ends, and only then is the order restored.
constexpr int touching_top_slack = 5;
constexpr int touching_bottom_slack = 6;
constexpr int min_nesting_margin = 3;
constexpr int max_nesting_margin = 15;
constexpr int min_level_slack = 4;

bool merge_with_touching(const CLUMPLINE_SET& set, CLUMPLINE& line) {
  const I2BOX box = line.box;
  // For a height of 30 the gap must be under 12. The absolute value is tested, so an overlap
  // counts like a gap of the same size.
  const int reach = box.height() / 3 + 2;
  for (CLUMPLINE* other :
       other_lines_ending_in(set, line, box.bottom - touching_bottom_slack, box.bottom + touching_bottom_slack)) {
    const auto touches = [&](RowSide side) { return std::abs(gap_towards(side, box, other->box)) < reach; };
    if (std::abs(other->box.top - box.top) <= touching_top_slack && std::ranges::any_of(both_row_sides, touches)) {
      merge_into_lowest(*other, std::array{&line});
      return true;
    }
  }
  return false;
}

// The line with what lies within its columns and close above or below it; nothing when there is no such thing.
std::optional<I2BOX> nest_around(const CLUMPLINE_SET& set, const CLUMPLINE& line) {
  const I2BOX surround = line.box.grown(0, std::clamp(line.box.height() / 5, min_nesting_margin, max_nesting_margin));
  std::optional<I2BOX> nest;
  for (const CLUMPLINE* other : other_lines_ending_in(set, line, surround.top, surround.bottom)) {
    // The first find starts the nest from the line's own box. The surround stays fixed, so finds
    // do not widen the search.
    if (surround.contains(other->box)) nest = nest.value_or(line.box) | other->box;
  }
  return nest;
}

bool merge_with_nested(const CLUMPLINE_SET& set, CLUMPLINE& line) {
  const std::optional<I2BOX> nest = nest_around(set, line);
  if (!nest) return false;
  std::vector<CLUMPLINE*> nested;
  for (CLUMPLINE* other : ending_below(set.lines, nest->top)) {
    if (other == &line) continue;
    // The lines are ordered by bottom edge, so those after this one are taken to end too low as
    // well.
    if (other->box.bottom > nest->top + set.max_line_height) break;
    if (!nest->overlaps(other->box)) continue;
    // One line that the nest would cut stops the whole merge. So does one merged earlier in this
    // pass, which is still in the array with its old box.
    if (other->merged || !nest->contains(other->box)) return false;
    nested.push_back(other);
  }
  merge_into_lowest(line, nested);
  return !nested.empty();
}

int merge_with_level_overlap(const CLUMPLINE_SET& set, CLUMPLINE& line) {
  const I2BOX box = line.box;
  const int slack = std::max(min_level_slack, box.height() / 10);
  for (const CLUMPLINE* other : other_lines_ending_in(set, line, box.top, box.bottom + slack)) {
    if (std::abs(other->box.top - box.top) >= slack || std::abs(other->box.bottom - box.bottom) >= slack) continue;
    if (box.h_overlap(other->box) <= 0) continue;
    const I2BOX joint = closed_over(box | other->box, set.lines);
    // The first level line that overlaps decides. If closing the joint box makes it too tall, 42
    // or more for a line of 30, no other is tried.
    return joint.height() < box.height() + 3 * slack ? absorb_lines_in(set, line, joint) : 0;
  }
  return 0;
}

}  // namespace

int merge_contained_lines(CLUMPLINE_SET& set) {
  int merges = 0;
  for (auto line = set.lines.begin(); line != set.lines.end(); ++line) {
    // A box that holds another ends no higher, so only later lines are searched. Of two equal
    // boxes the earlier goes into the later, never both ways.
    const auto outer = std::find_if(line + 1, set.lines.end(),
                                    [&](const CLUMPLINE* other) { return other->box.contains((*line)->box); });
    if (outer == set.lines.end()) continue;
    // The outer box does not change, so the order stays valid during the loop. Of three nested
    // lines the first passes to the second, which then takes both to the third.
    absorb_clumpline(**outer, **line);
    ++merges;
  }
  return finish_line_pass(set, merges);
}

int merge_touching_lines(CLUMPLINE_SET& set) {
  return merge_each_line(set, [&](CLUMPLINE& line) { return merge_with_touching(set, line); });
}

int merge_nested_lines(CLUMPLINE_SET& set) {
  return merge_each_line(set, [&](CLUMPLINE& line) { return merge_with_nested(set, line); });
}

int merge_level_overlaps(CLUMPLINE_SET& set) {
  return merge_each_line(set, [&](CLUMPLINE& line) { return merge_with_level_overlap(set, line); });
}

}  // namespace zelk
