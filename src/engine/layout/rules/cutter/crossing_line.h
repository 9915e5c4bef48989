// What the line cutter finds on an outline. A crossing line is one straight edge of a stroke, made of segments, each a
// straight run of one chain code. The two edges of a stroke are partners and run in opposite directions: on a black
// outline EAST is the lower edge and NORTH the right one, on a hole it is the other way round.
//
// An offset is a position across the page's skew: the y at which a horizontal line meets x = 0, or the x at which a
// vertical one meets y = 0.
#pragma once

#include <array>
#include <memory>
#include <vector>

#include "engine/geometry/cutting/step_segment.h"
#include "engine/geometry/outline/chain_outline.h"

namespace zelk {

class CROSSING_LINE;

inline constexpr int all_directions[] = {EAST, NORTH, WEST, SOUTH};

constexpr int left_of(int direction) { return (direction + 1) % 4; }
constexpr int right_of(int direction) { return (direction + 3) % 4; }

// A point's coordinate on the axis of a direction, and on the other axis.
constexpr int along(int direction, I2COORD point) { return is_vertical(direction) ? point.y : point.x; }
constexpr int across(int direction, I2COORD point) { return is_vertical(direction) ? point.x : point.y; }
constexpr float along(int direction, F4COORD point) { return is_vertical(direction) ? point.y : point.x; }
constexpr float across(int direction, F4COORD point) { return is_vertical(direction) ? point.x : point.y; }
template <class Point>
constexpr Point point_at(int direction, auto on_axis, auto off_axis) {
  return is_vertical(direction) ? Point(off_axis, on_axis) : Point(on_axis, off_axis);
}
// How far a point or vector lies in the direction itself: unlike `along`, it grows towards WEST and NORTH too.
constexpr int progress(int direction, I2COORD point) { return point.dot(POLY_STEP::step_coords[direction]); }

// A point of an outline and the index of the step that leaves it. The start point has the index 0 or the step count.
struct ChainPlace {
  ChainPlace next(const POLY_STEP& outline) const {
    const int step = index < outline.count ? index : 0;
    return {step + 1, point + outline.step(step)};
  }
  ChainPlace previous(const POLY_STEP& outline) const {
    const int step = (index > 0 ? index : outline.count) - 1;
    return {step, point - outline.step(step)};
  }

  int index = 0;
  I2COORD point;
};

// The steps from one index forwards to another, through the start point if need be.
inline int steps_between(const POLY_STEP& outline, int from, int to) {
  return to < from ? to - from + outline.count : to - from;
}

// What segments and lines have in common: two points of an outline, and the straight line fitted between them.
struct EdgeSpan {
  int extent(int direction) const { return progress(direction, end - start); }
  F4COORD fit_vector() const { return fit_end - fit_start; }
  F4COORD fit_middle() const { return (fit_start + fit_end) / 2; }
  // The point of the fitted line at a coordinate on the direction's axis.
  F4COORD fit_at(int direction, float position) const;
  void take_start(const EdgeSpan& other) {
    start = other.start;
    fit_start = other.fit_start;
  }
  void take_end(const EdgeSpan& other) {
    end = other.end;
    fit_end = other.fit_end;
  }
  void rotate_right(I2COORD frame);

  I2COORD start;
  I2COORD end;
  F4COORD fit_start;
  F4COORD fit_end;
  float offset = 0;
};

class LINE_SEGMENT : public DLIST_PTR, public EdgeSpan {
 public:
  LINE_SEGMENT(POLY_STEP& owner, ChainPlace from, ChainPlace to) : outline(&owner) {
    set_head(from);
    set_tail(to);
  }

  // The larger of its width and its height.
  int length() const;
  ChainPlace head() const { return {first_step, start}; }
  ChainPlace tail() const { return {end_step != 0 ? end_step : outline->count, end}; }
  // These two leave the fits alone.
  void set_head(ChainPlace place) {
    first_step = place.index;
    start = place.point;
  }
  void set_tail(ChainPlace place) {
    end_step = place.index;
    end = place.point;
  }
  int step_count() const { return start == end ? 0 : steps_between(*outline, first_step, tail().index); }
  // Ends where a later segment of the same outline ends.
  void continue_with(const LINE_SEGMENT& later) {
    take_end(later);
    end_step = later.end_step;
  }
  // Grows to cover a segment of the same outline and line.
  void merge_segment(const LINE_SEGMENT& other);
  // From head to tail, both included.
  std::vector<ChainPlace> places() const;
  // A debugging aid: the steps lead from `start` to `end`.
  bool segmentConsistencyCheck() const;

  POLY_STEP* outline;
  CROSSING_LINE* line = nullptr;
  int first_step = 0;  // Greater than `end_step` when the run passes the outline's start point.
  int end_step = 0;    // One past the last step; 0 stands for the step count.
};

using LINE_SEGMENT_LIST = DLIST<LINE_SEGMENT>;

class CROSSING_LINE : public DLIST_PTR, public EdgeSpan {
 public:
  CROSSING_LINE() = default;
  CROSSING_LINE(std::unique_ptr<LINE_SEGMENT> only_segment, int direction);

  // Moves the segments to the end of this line's, and measures nothing.
  void adopt(LINE_SEGMENT_LIST segments_to_add);
  // Ends and box from the first and the last segment, of which there must be one.
  void span_segments();
  // `length`, and `offset` as the mean over it.
  void weigh_segments(int direction);
  // `fill` from `length` and the ends.
  void update_fill(int direction);
  // The summed extents of the segments; one that runs backwards counts against it.
  int covered_length(int direction) const;
  bool has_segment_on(const POLY_STEP& outline) const;
  // With the segments, but not their outlines.
  void rotate_right(I2COORD frame);

  I2BOX box;
  CROSSING_LINE* partner = nullptr;  // Of a line that is not valid it may be stale.
  int length = 0;                    // Covered by segments.
  float fill = 0;                    // The share of its extent that is covered.
  LINE_SEGMENT_LIST segments;
  POLY_STEP_SEGMENT_LIST pieces;  // Parts of the outline that end on this line, while it is being cut.
  bool valid = false;
  bool on_outline = false;  // Some segment lies on the outline that was searched, and not on one of its holes.
  bool was_valid = false;   // Before partners were sought.
};

using CROSSING_LINE_LIST = DLIST<CROSSING_LINE>;
using CROSSING_LINE_IT = DLIST_ITERATOR<CROSSING_LINE>;

// Indexed by direction.
using SegmentLists = std::array<LINE_SEGMENT_LIST, 4>;
using CrossingLines = std::array<CROSSING_LINE_LIST, 4>;

// List order: the segments of one outline stand together, in the order of its chain code.
bool compare_segments_by_outline(const LINE_SEGMENT& a, const LINE_SEGMENT& b);

// Calls visit(segment, following) for each segment of a list in that order. The last of an outline is followed by its
// first, which may be the same.
template <class Visit>
void for_each_ring_pair(LINE_SEGMENT_LIST& segments, const Visit& visit) {
  LINE_SEGMENT* first = segments.front();
  for (LINE_SEGMENT& segment : segments) {
    LINE_SEGMENT* next = next_in_list(&segment);
    const bool closes_ring = !next || next->outline != segment.outline;
    visit(segment, closes_ring ? *first : *next);
    if (closes_ring) first = next;
  }
}

}  // namespace zelk
