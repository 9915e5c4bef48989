/*
 * Tells which straight line ends near a point. Each question first files the segment ends of lines
 * added since the last one, then measures the distance only to ends from nearby rows. A line and
 * its partner are filed apart, so the answer may be either.
 */
#include "engine/layout/rules/shapes/line_ends.h"

#include <algorithm>
#include <cstdlib>

#include "host/base/threshold.h"

namespace zelk {
namespace {

// Length over thickness of a line that others may end on.
INT_THRESHOLD touchline_crossing_line_min_ratio{"touchline_crossing_line_min_ratio", 50};

int manhattan_distance(I2COORD a, I2COORD b) { return std::abs(a.x - b.x) + std::abs(a.y - b.y); }

bool is_straight(const I2BOX& span) {
  const auto [shorter, longer] = std::minmax({span.width(), span.height()});
  // Whole division cuts the ratio down: at a threshold of 50, 509 by 10 fails and 510 by 10
  // passes.
  return shorter == 0 || longer / shorter > touchline_crossing_line_min_ratio;
}

}  // namespace

const CROSSING_LINE* LineEnds::line_ending_near(I2COORD point, int tolerance, bool upright) {
  take_in_added_lines();
  for (const int place : rows_.near(point.y - tolerance, point.y + tolerance)) {
    const End& end = ends_[place];
    if (end.upright == upright && manhattan_distance(point, end.point) < tolerance) return end.line;
  }
  return nullptr;
}

void LineEnds::take_in_added_lines() {
  if (lines_.empty()) return;
  for (const CROSSING_LINE* line = last_ ? next_in_list(last_) : lines_.front(); line; line = next_in_list(line)) {
    // Set before the tests, so a line that fails them is not looked at again.
    last_ = line;
    const I2BOX span(line->start, line->end);
    if (!line->valid || !is_straight(span)) continue;
    const bool upright = span.width() < span.height();
    take_in_ends(*line, upright);
    if (line->partner) take_in_ends(*line->partner, upright);
  }
}

void LineEnds::take_in_ends(const CROSSING_LINE& line, bool upright) {
  for (const LINE_SEGMENT& segment : line.segments) {
    for (const I2COORD point : {segment.start, segment.end}) {
      ends_.push_back({point, &line, upright});
      // One entry for each end, since the places in rows_ are indexes into ends_.
      rows_.add(point.y, point.y);
    }
  }
}

}  // namespace zelk
