// Completes one edge of a stroke: drops the segments that are not on it, and adds and joins those that are.

#include <algorithm>
#include <cmath>
#include <optional>
#include <vector>

#include "engine/layout/rules/cutter/cutter_debug.h"
#include "engine/layout/rules/cutter/cutter_tunables.h"
#include "engine/layout/rules/cutter/line_chop.h"

namespace zelk {
namespace {

constexpr int max_unsearched_gap = 5;
constexpr int max_untested_bridge = 4;  // In steps.
constexpr float point_segment_extent = 0.45f;

int manhattan_length(const LINE_SEGMENT& segment) {
  return std::abs(segment.extent(EAST)) + std::abs(segment.extent(SOUTH));
}

void drop_stray_segments(CROSSING_LINE& line, double tolerance) {
  if (line.segments.empty()) return;
  for (auto segment = ++line.segments.begin(); segment && !segment.at_last();) {
    const auto is_off = [&](const LINE_SEGMENT* other) {
      return std::abs(other->offset - segment->offset) > tolerance;
    };
    if (is_off(segment[-1]) || (is_off(segment[1]) && manhattan_length(*segment) < manhattan_length(*segment[1]))) {
      segment.erase();
    } else {
      ++segment;
    }
  }
}

// Moves both ends inwards to steps along the line, unless they would meet.
void snap_segment_ends(LINE_SEGMENT& segment, int direction) {
  const POLY_STEP& outline = *segment.outline;
  const auto code = [&](int index) { return outline.chain_code((index + 2 * outline.count) % outline.count); };
  int steps = segment.step_count();
  ChainPlace head = segment.head();
  for (; steps > 0 && (code(head.index) != direction || code(head.index + 1) == left_of(direction)); --steps) {
    head = head.next(outline);
  }
  ChainPlace tail = segment.tail();
  for (; steps > 0 && (code(tail.index - 1) != direction || code(tail.index - 2) == right_of(direction)); --steps) {
    tail = tail.previous(outline);
  }
  if (steps == 0) return;
  segment.set_head(head);
  segment.set_tail(tail);
}

// Looks for runs in the gaps between the segments of a line, which is in outline order.
class GapFiller {
 public:
  GapFiller(int direction, CROSSING_LINE& line, const BandSkew& skew)
      : direction_(direction), line_(line), skew_(skew) {}

  void find_new_line_segments(POLY_STEP& outline) {
    const std::vector<I2BOX> gaps = gap_boxes();
    const auto search = [&](POLY_STEP& searched) {
      for (const I2BOX& gap : gaps) {
        if (searched.box.overlaps(gap)) find_new_line_segments_in_box(gap, searched);
      }
    };
    search(outline);
    for (POLY_STEP& hole : only<POLY_STEP>(outline.children)) {
      if (strictly_overlap(hole.box, line_.box)) search(hole);
    }
  }

 private:
  // Unlike I2BOX::overlaps this lets the box of a level line, which has no height, overlap.
  static bool strictly_overlap(const I2BOX& a, const I2BOX& b) {
    return a.left < b.right && b.left < a.right && a.top < b.bottom && b.top < a.bottom;
  }

  // Each reaches further into a black stroke than out of it.
  std::vector<I2BOX> gap_boxes() const {
    const bool ink_is_lower = direction_ == EAST || direction_ == NORTH;
    std::vector<I2BOX> gaps;
    for_each_ring_pair(line_.segments, [&](const LINE_SEGMENT& before, const LINE_SEGMENT& after) {
      if (&before == &after || progress(direction_, after.start - before.end) <= max_unsearched_gap) return;
      const I2BOX gap(before.end, after.start);
      gaps.emplace_back(gap.min_corner() - point_at<I2COORD>(direction_, 0, ink_is_lower ? 2 : 1),
                        gap.max_corner() + point_at<I2COORD>(direction_, 0, ink_is_lower ? 1 : 2));
    });
    return gaps;
  }

  void find_new_line_segments_in_box(const I2BOX& gap, POLY_STEP& outline) {
    const I2BOX interior = gap.grown(-1, -1);
    std::optional<ChainPlace> head;
    for (const OutlineStep step : outline.steps()) {
      const bool inside = interior.contains(step.from());
      if (!head) {
        if (inside && step.code == direction_) head = ChainPlace{step.index, step.from()};
      } else if (!inside || step.code == reversed(direction_)) {
        add_new_segment(create_extension_segment(outline, *head, {step.index, step.from()}));
        head.reset();
      }
    }
    if (head) add_new_segment(create_extension_segment(outline, *head, {outline.count, outline.start}));
  }

  std::unique_ptr<LINE_SEGMENT> create_extension_segment(POLY_STEP& outline, ChainPlace head, ChainPlace tail) const {
    auto segment = std::make_unique<LINE_SEGMENT>(outline, head, tail);
    snap_segment_ends(*segment, direction_);
    segment->line = &line_;

    const std::vector<ChainPlace> places = segment->places();
    F4COORD sum;
    for (const ChainPlace& place : places) sum += place.point;
    segment->offset = skew_.offset_of(direction_, sum / static_cast<float>(places.size()));

    F4COORD end = segment->end;
    if (segment->extent(direction_) == 0) end += F4COORD(POLY_STEP::step_from_chain(direction_)) * point_segment_extent;
    segment->fit_start = line_.fit_at(direction_, along(direction_, F4COORD(segment->start)));
    segment->fit_end = line_.fit_at(direction_, along(direction_, end));
    return segment;
  }

  static bool belongs_before(const LINE_SEGMENT& added, const LINE_SEGMENT& member) {
    if (member.outline == added.outline) return member.end_step >= added.first_step;
    const I2BOX& own = added.outline->box;
    const I2BOX& other = member.outline->box;
    return other.top > own.top || other.left > own.left || other.bottom > own.bottom || other.right > own.right;
  }

  void add_new_segment(std::unique_ptr<LINE_SEGMENT> added) {
    const F4COORD heading = line_.fit_vector();
    if (added->extent(direction_) < 0 || heading.dot(F4COORD(added->start) - line_.fit_end) > 0 ||
        heading.dot(F4COORD(added->end) - line_.fit_start) < 0) {
      return;
    }
    log_new_segment(*added);
    const auto overlaps_added = [&](const LINE_SEGMENT* member) {
      return member && member->outline == added->outline && member->first_step <= added->end_step;
    };
    auto place = line_.segments.begin();
    while (place && !belongs_before(*added, *place)) ++place;
    if (!overlaps_added(place.get())) {
      place.insert(std::move(added));
      return;
    }
    while (overlaps_added(place[1])) place->merge_segment(*take_from_list(place[1]));
    if (place->first_step > added->first_step || place->end_step < added->end_step) place->merge_segment(*added);
  }

  int direction_;
  CROSSING_LINE& line_;
  const BandSkew& skew_;
};

// The outline from one segment to the other, `steps` long, is short or keeps to the line.
bool can_bridge(const LINE_SEGMENT& from, const LINE_SEGMENT& to, int steps, int direction) {
  if (progress(direction, to.start - from.end) < 0) return false;
  if (steps <= max_untested_bridge) return true;
  const I2BOX corridor = I2BOX(from.end, to.start).grown(1, 1);
  for (ChainPlace place = from.tail(); steps > 0; --steps) {
    const ChainPlace next = place.next(*from.outline);
    if (progress(direction, next.point - place.point) < 0 || !corridor.contains(next.point)) return false;
    place = next;
  }
  return true;
}

void join_segments(CROSSING_LINE& line, int direction) {
  show_line_segments("before jon_segments", line, line.segments);
  for (auto segment = line.segments.begin(); segment && !segment.at_last();) {
    const POLY_STEP* outline = segment->outline;
    const bool round_origin = segment[1]->outline != outline;
    auto successor = round_origin ? segment : std::next(segment);
    while (round_origin && successor[-1] && successor[-1]->outline == outline) --successor;

    const int steps = successor->first_step - segment->end_step + (round_origin ? outline->count : 0);
    if (successor == segment || !can_bridge(*segment, *successor, steps, direction)) {
      ++segment;
      continue;
    }
    segment->continue_with(*successor.remove());
    if (segment->start == segment->end) {
      segment.erase();
    } else if (round_origin) {
      ++segment;
    }
  }
}

}  // namespace

void LINE_CHOP::cleanup_line_membership(int direction, CROSSING_LINE& line, POLY_STEP& outline) const {
  drop_stray_segments(line, is_vertical(direction) ? linechop_cluster_tolerance.value() : cluster_tolerance_);
  for (LINE_SEGMENT& segment : line.segments) snap_segment_ends(segment, direction);
  line.segments.sort(compare_segments_by_outline);
  GapFiller(direction, line, skew_).find_new_line_segments(outline);
  join_segments(line, direction);
  line.length = line.covered_length(direction);
  line.on_outline = line.has_segment_on(outline);
}

}  // namespace zelk
