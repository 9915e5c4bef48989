// The searches start by bisection, since the lines are ordered by their bottom edges.
#include "engine/layout/clumplines/line_merge/line_neighbours.h"

#include <cstdlib>

namespace zelk {
namespace {

// Finds lines by position for the merge passes, and does two kinds of merge itself. Most searches
// filter a stretch of the ordered array by overlap and gap, while Closest keeps the best candidate
// so far. They need the array in order of bottom edges. Merged lines may still stand in it, which
// is why several loops test the flag.
constexpr int like_height_slack = 6;

}  // namespace

std::vector<CLUMPLINE*> other_lines_ending_in(const CLUMPLINE_SET& set, const CLUMPLINE& line, int above, int down_to) {
  std::vector<CLUMPLINE*> others;
  for (CLUMPLINE* other : ending_below(set.lines, above)) {
    if (other == &line || other->merged) continue;
    // What follows ends lower still, so the scan can stop.
    if (other->box.bottom > down_to) break;
    others.push_back(other);
  }
  return others;
}

Closest<CLUMPLINE> closest_beside(std::span<CLUMPLINE* const> others, const CLUMPLINE& line, RowSide side,
                                  int min_gap) {
  Closest<CLUMPLINE> closest;
  for (CLUMPLINE* other : others) {
    const int gap = gap_towards(side, line.box, other->box);
    // A negative `min_gap` admits some overlap: with -4, a line that reaches 4 pixels into `line`
    // still counts. Rows that only touch, with an overlap of 0, are enough.
    if (gap >= min_gap && line.box.v_overlap(other->box) >= 0) closest.offer(other, gap);
  }
  return closest;
}

CLUMPLINE* find_neighbour_line(const CLUMPLINE_SET& set, const CLUMPLINE& line, RowSide side) {
  const int lowest_top = side == RowSide::left ? line.box.bottom : line.box.bottom - 1;
  Closest<CLUMPLINE> closest;
  // There is no early stop, because a line that ends far below may be tall enough to reach up into
  // this row.
  for (CLUMPLINE* other : ending_below(set.lines, line.box.top)) {
    if (other == &line || other->merged || other->box.top > lowest_top) continue;
    const int gap = gap_towards(side, line.box, other->box);
    // This also keeps out lines on the wrong side, whose gap is below minus the whole width. With
    // a width of 40, an overlap of 9 passes and one of 10 does not.
    if (gap > -(line.box.width() / 4)) closest.offer(other, gap);
  }
  return closest.record;
}

CLUMPLINE* find_line_above(const CLUMPLINE_SET& set, const CLUMPLINE& line) {
  Closest<CLUMPLINE> closest;
  for (CLUMPLINE* other : std::span(set.lines).first(first_bottom_after(set.lines, line.box.top))) {
    if (line.box.h_overlap(other->box) > 0) closest.offer(other, line.box.top - other->box.bottom);
  }
  return closest.record;
}

CLUMPLINE* find_line_below(const CLUMPLINE_SET& set, const CLUMPLINE& line) {
  Closest<CLUMPLINE> closest;
  for (CLUMPLINE* other : ending_below(set.lines, line.box.bottom)) {
    const int gap = other->box.top - line.box.bottom;
    if (gap > 0 && line.box.h_overlap(other->box) > 0) closest.offer(other, gap);
  }
  return closest.record;
}

bool spans_at_height(const CLUMPLINE& line, const I2BOX& span, int height) {
  return line.box.left <= span.left && line.box.right >= span.right &&
         std::abs(line.box.height() - height) <= like_height_slack;
}

const CLUMPLINE* find_earlier_text_line(const CLUMPLINE_SET& set, const CLUMPLINE& line, int limit, const I2BOX& span,
                                        int height) {
  // The reverse iterator first yields the line just before `line`, so `line` itself is not tested.
  const auto found = std::find_if(
      std::make_reverse_iterator(std::ranges::find(set.lines, &line)), set.lines.rend(),
      [&](const CLUMPLINE* other) { return other->box.bottom < limit || spans_at_height(*other, span, height); });
  return found == set.lines.rend() ? nullptr : *found;
}

void merge_into_lowest(CLUMPLINE& line, std::span<CLUMPLINE* const> others) {
  CLUMPLINE* survivor = &line;
  for (CLUMPLINE* other : others) {
    // With bottoms of 100 for `line` and 120 and 110 for the others, the second line takes over,
    // absorbs `line` and then the third. Callers must not assume that `line` survives. The swap
    // changes the loop's own pointer, not the span.
    if (other->box.bottom > survivor->box.bottom) std::swap(survivor, other);
    absorb_clumpline(*survivor, *other);
  }
}

int absorb_lines_in(const CLUMPLINE_SET& set, CLUMPLINE& line, const I2BOX& area) {
  int count = 0;
  for (CLUMPLINE* other : set.lines) {
    if (other == &line || other->merged || !other->box.overlaps(area)) continue;
    absorb_clumpline(line, *other);
    ++count;
  }
  return count;
}

}  // namespace zelk
