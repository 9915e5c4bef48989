// Makes the two edges of a stroke end level, and frees their segments of overlaps along the line and along the chain.

#include <cstdlib>

#include "engine/layout/rules/cutter/line_chop.h"

namespace zelk {
namespace {

constexpr int max_swallowed_overhang = 2;  // In steps.
constexpr int origin_reach = 3;

void sort_in_travel_order(LINE_SEGMENT_LIST& segments, int direction) {
  segments.sort_by([&](const LINE_SEGMENT& segment) { return progress(direction, segment.start); });
}

// Tells whether one point lies before another within 45 degrees of a line's heading.
struct Precedes {
  bool operator()(I2COORD first, I2COORD second) const {
    return (second - first).dot(heading) > std::abs((second - first).cross(heading));
  }

  I2COORD heading;
};

// Deletes the segments that lie wholly before `limit`, but not the last of them if the next starts beyond it. Answers
// the first that remains; null if all lie before it. `near` and `far` are a segment's ends in the order of travel.
LINE_SEGMENT* drop_segments_before(I2COORD limit, LINE_SEGMENT_LIST& segments, Precedes precedes,
                                   I2COORD EdgeSpan::*near, I2COORD EdgeSpan::*far) {
  auto segment = segments.begin();
  for (; precedes((*segment).*far, limit); segment.erase()) {
    if (segment.at_last()) return nullptr;
    if (precedes(limit, segment[1]->*near)) break;
  }
  return segment.get();
}

F4COORD projected_on(const CROSSING_LINE& line, F4COORD point) {
  const F4COORD heading = line.fit_vector();
  if (heading == F4COORD()) return line.fit_start;
  return line.fit_start + heading * ((point - line.fit_start).dot(heading) / heading.squared_length());
}

void delay_start(CROSSING_LINE& line, I2COORD limit, Precedes precedes) {
  LINE_SEGMENT* first = drop_segments_before(limit, line.segments, precedes, &EdgeSpan::start, &EdgeSpan::end);
  if (!first) return;
  if (!precedes(first->end, limit)) {
    while (precedes(first->start, limit)) first->set_head(first->head().next(*first->outline));
    first->first_step %= first->outline->count;
  }
  first->fit_start = projected_on(line, first->start);
  line.take_start(*first);
}

void advance_end(CROSSING_LINE& line, I2COORD limit, Precedes precedes) {
  LINE_SEGMENT* last = drop_segments_before(limit, line.segments, precedes, &EdgeSpan::end, &EdgeSpan::start);
  if (!last) return;
  if (!precedes(last->start, limit)) {
    while (precedes(last->end, limit)) last->set_tail(last->tail().previous(*last->outline));
  }
  last->fit_end = projected_on(line, last->end);
  line.take_end(*last);
}

// Of two neighbours in outline order. True when the second has been used up.
bool settle_shared_steps(LINE_SEGMENT& first, LINE_SEGMENT& second) {
  if (first.outline != second.outline || second.first_step > first.end_step) return false;
  if (first.line == second.line) {
    first.merge_segment(second);
    return true;
  }
  if (second.first_step == first.end_step) return false;
  if (second.end_step <= first.end_step + max_swallowed_overhang) return true;
  if (second.end_step - second.first_step > first.end_step - first.first_step) {
    first.set_tail(second.head());
  } else {
    second.set_head(first.tail());
  }
  return false;
}

void join_across_origins(LINE_SEGMENT_LIST& segments) {
  for (auto first = segments.begin(); first;) {
    auto last = first;
    while (last[1] && last[1]->outline == first->outline) ++last;
    if (last != first && last->line == first->line && first->first_step <= origin_reach &&
        last->end_step >= last->outline->count - origin_reach) {
      last->continue_with(*first.remove());
    }
    first = ++last;
  }
}

}  // namespace

void LINE_CHOP::match_ends(int direction, CROSSING_LINE& line) {
  CROSSING_LINE& partner = *line.partner;
  if (line.segments.empty() || partner.segments.empty()) return;
  const Precedes precedes{line.end - line.start};
  if (precedes(line.start, partner.end)) {
    sort_in_travel_order(line.segments, direction);
    delay_start(line, partner.end, precedes);
  } else if (precedes(partner.end, line.start)) {
    sort_in_travel_order(partner.segments, direction);
    advance_end(partner, line.start, precedes);
  }
}

void LINE_CHOP::remove_overlapping_segments(CROSSING_LINE& line, int direction) const {
  sort_in_travel_order(line.segments, direction);
  if (line.segments.empty()) return;
  for (auto segment = ++line.segments.begin(); segment;) {
    const auto is_covered = [&](I2COORD point) { return progress(direction, point - segment[-1]->end) < 0; };
    if (is_covered(segment->start)) {
      ChainPlace head = segment->head();
      int steps = segment->step_count();
      for (; steps > 0 && is_covered(head.point); --steps) head = head.next(*segment->outline);
      if (steps == 0) {
        segment.erase();
        continue;
      }
      segment->set_head({head.index % segment->outline->count, head.point});
      segment->offset = skew_.offset_of(direction, head.point);
      segment->fit_start = line.fit_at(direction, along(direction, F4COORD(head.point)));
    }
    ++segment;
  }
}

void LINE_CHOP::remove_out_of_order_segments(CROSSING_LINE& line) {
  if (line.segments.empty()) return;
  line.segments.splice_back(line.partner->segments);
  line.segments.sort(compare_segments_by_outline);
  for (auto segment = line.segments.begin(); segment; ++segment) {
    while (segment[1] && settle_shared_steps(*segment, *segment[1])) line.segments.erase(segment[1]);
  }
  join_across_origins(line.segments);
}

}  // namespace zelk
