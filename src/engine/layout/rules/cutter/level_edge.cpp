// Joining and cutting the segments of a horizontal edge.

#include "engine/layout/rules/cutter/level_edge.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <utility>

#include "engine/layout/rules/cutter/band_skew.h"
#include "engine/layout/rules/cutter/cutter_tunables.h"

namespace zelk {
namespace {

// The shares of an edge's width, and of its steps, that must lie in runs on one row.
constexpr double long_runs_per_width = 0.6;
constexpr double runs_per_width = 0.8;
constexpr double long_runs_per_step = 0.65;

// A wide edge would drift off its row by the least skew, so it is held to more.
double runs_per_step(int width) { return std::lerp(0.85, 0.94, std::clamp((width - 900) / 600.0, 0.0, 1.0)); }

}  // namespace

// Only y is averaged, over the places from the new end inwards; x is that of the end itself. The
// fit at the other end stays as it was.
void move_segment_end(LINE_SEGMENT& segment, SegmentEnd which, ChainPlace to) {
  const bool head = which == SegmentEnd::head;
  const POLY_STEP& outline = *segment.outline;
  if (head) {
    // The start point may arrive as 0 or as the step count. A head is stored as 0, so that it
    // names a step that exists, and a tail as the count.
    segment.set_head({to.index % outline.count, to.point});
  } else {
    segment.set_tail({to.index != 0 ? to.index : outline.count, to.point});
  }
  // Counted after the end has moved, so that the walk stops at the segment's other end: 4 steps
  // give 5 places, not 10. At least one, as the tunable may be 0 and the sum is divided by this.
  const int count = std::max(std::min<int>(linechop_end_points, segment.step_count() + 1), 1);
  int sum = 0;
  ChainPlace place = to;
  for (int i = 0; i < count; ++i, place = head ? place.next(outline) : place.previous(outline)) sum += place.point.y;
  (head ? segment.fit_start : segment.fit_end) = {to.point.x, static_cast<double>(sum) / count};
}

LevelEdge::LevelEdge(CROSSING_LINE& line, int direction) : line_(line), direction_(direction) {
  // On a WEST edge `start` is the right end, which gives the same order as long as segments do not
  // overlap.
  segments().sort_by([](const LINE_SEGMENT& segment) { return segment.start.x; });
}

std::vector<ChainPlace> LevelEdge::places_from_left(const LINE_SEGMENT& segment) const {
  std::vector<ChainPlace> places = segment.places();
  if (!runs_east()) std::ranges::reverse(places);
  return places;
}

std::optional<int> LevelEdge::chain_gap(const LINE_SEGMENT& left, const LINE_SEGMENT& right) const {
  if (left.outline != right.outline) return std::nullopt;
  // On a WEST edge the chain code reaches the right neighbour first. A gap from step 190 to step
  // 10 on an outline of 200 steps is 10 - 190 + 200 = 20.
  return runs_east() ? steps_between(*left.outline, left.end_step, right.first_step)
                     : steps_between(*left.outline, right.end_step, left.first_step);
}

double LevelEdge::mean_y() const {
  double sum = 0;
  for (const LINE_SEGMENT& segment : segments()) sum += segment.start.y + segment.end.y;
  return sum / (2 * segments().size());
}

void LevelEdge::join(LINE_SEGMENT& left, LINE_SEGMENT& right) const {
  // Needs both on one outline, since the place taken from `left` is used as an index into that of
  // `right`. It must precede the deletion of `left`.
  move_segment_end(right, runs_east() ? SegmentEnd::head : SegmentEnd::tail, runs_east() ? left.head() : left.tail());
  segments().erase(&left);
}

LINE_SEGMENT* LevelEdge::cut_segment(LINE_SEGMENT& segment, ChainPlace left, ChainPlace right) const {
  auto part = segments().at(&segment);
  LINE_SEGMENT* leftmost = nullptr;
  // A cut from 40 to 60 in a segment from 0 to 100 leaves a copy for 0 to 40, put in front to keep
  // the order, and the segment itself for 60 to 100.
  if (left.point != left_end(segment)) {
    leftmost = part.insert_before(std::make_unique<LINE_SEGMENT>(segment));
    move_segment_end(*leftmost, runs_east() ? SegmentEnd::tail : SegmentEnd::head, left);
  }
  if (right.point == right_end(segment)) {
    // Nothing remains on the right, so the segment itself goes, and the caller's reference to it
    // is dead.
    part.erase();
    return leftmost;
  }
  move_segment_end(segment, runs_east() ? SegmentEnd::head : SegmentEnd::tail, right);
  return leftmost ? leftmost : &segment;
}

std::optional<int> LevelEdge::commonest_row() const {
  std::array<int, 3> steps_on{};
  // Ends fitted at 40.4 and 41.6 round to rows 40 and 42, so the steps on 40, 41 and 42 are
  // counted.
  const I2BOX ends(line_.fit_start.rounded(), line_.fit_end.rounded());
  if (ends.height() == 0) return ends.top;
  if (ends.height() >= std::ssize(steps_on)) return std::nullopt;

  int steps = 0;
  for (const LINE_SEGMENT& segment : segments()) {
    ChainPlace place = segment.head();
    for (int left = segment.step_count(); left > 0; --left, ++steps, place = place.next(*segment.outline)) {
      const int row = place.point.y - ends.top;
      if (row >= 0 && row < std::ssize(steps_on)) ++steps_on[row];
    }
  }
  const auto fullest = std::ranges::max_element(steps_on);
  if (2 * *fullest <= steps) return std::nullopt;
  return ends.top + static_cast<int>(fullest - steps_on.begin());
}

std::optional<int> LevelEdge::single_row() const {
  const std::optional<int> row = commonest_row();
  if (!row) return std::nullopt;
  FlatSteps flat;
  int steps = 0;
  for (const LINE_SEGMENT& segment : segments()) {
    steps += segment.step_count();
    flat += count_flat_steps(segment, direction_, *row);
  }
  const int width = std::abs(line_.extent(EAST));
  // Measured by width, gaps between segments count against the edge; measured by steps, jagged
  // stretches do. At a width of 1200 with 1200 steps, long runs need more than 780 steps and all
  // runs more than 1074.
  const bool level = flat.in_long_runs > long_runs_per_width * width && flat.in_runs > runs_per_width * width &&
                     flat.in_long_runs > long_runs_per_step * steps && flat.in_runs > runs_per_step(width) * steps;
  return level ? row : std::nullopt;
}

void LevelEdge::keep_row_parts(int row) const {
  const auto on_row = [&](const ChainPlace& place) { return place.point.y == row; };
  // Goes by pointers because the body inserts parts and erases the segment it is working on.
  for (LINE_SEGMENT* whole : segments().pointers()) {
    const std::vector<ChainPlace> places = whole->places();
    const auto tail = std::prev(places.end());
    for (auto first = std::find_if(places.begin(), tail, on_row); first != tail;) {
      const auto last = std::prev(std::find_if_not(first, places.end(), on_row));
      // A single place holds no step and makes no part. For row 40, places at y = 40, 40, 41, 40,
      // 40, 40 give two parts, of one step and of two.
      if (last != first) {
        LINE_SEGMENT& part = *segments().at(whole).insert_before(std::make_unique<LINE_SEGMENT>(*whole));
        move_segment_end(part, SegmentEnd::head, *first);
        if (last != tail) move_segment_end(part, SegmentEnd::tail, *last);
      }
      first = last == tail ? tail : std::find_if(std::next(last), tail, on_row);
    }
    // Goes even if no part was made, so the line may end up without segments.
    segments().erase(whole);
  }
}

}  // namespace zelk
