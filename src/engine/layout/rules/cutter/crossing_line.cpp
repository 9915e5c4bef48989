// Bookkeeping of segments and crossing lines.

#include "engine/layout/rules/cutter/crossing_line.h"

#include <algorithm>
#include <cstdlib>
#include <tuple>
#include <utility>

namespace zelk {

// Also extends the fit beyond its ends: from (10, 5) to (110, 9), position 60 gives 7 and position
// 210 gives 13. A fit without run answers the level of its start.
F4COORD EdgeSpan::fit_at(int direction, float position) const {
  const float run = along(direction, fit_vector());
  const float rise = run == 0 ? 0 : (position - along(direction, fit_start)) * across(direction, fit_vector()) / run;
  return point_at<F4COORD>(direction, position, across(direction, fit_start) + rise);
}

void EdgeSpan::rotate_right(I2COORD frame) {
  // Must come before the ends are turned, since they tell whether the offset is a row. A row is
  // mirrored into a column; a column becomes a row with the same number.
  if (std::abs(end.x - start.x) > std::abs(end.y - start.y)) offset = frame.y - offset;
  start.rotate_right(frame);
  end.rotate_right(frame);
  fit_start.rotate_right(frame);
  fit_end.rotate_right(frame);
}

int LINE_SEGMENT::length() const { return std::max(std::abs(end.x - start.x), std::abs(end.y - start.y)); }

// Needs `line` to be set, as its heading decides which fitted end lies further out. Step numbers
// compare only within one outline; steps 10 to 20 joined with 30 to 40 become 10 to 40, gap
// included.
void LINE_SEGMENT::merge_segment(const LINE_SEGMENT& other) {
  const F4COORD heading = line->fit_vector();
  if (heading.dot(other.fit_start - fit_start) < 0) fit_start = other.fit_start;
  if (heading.dot(other.fit_end - fit_end) > 0) fit_end = other.fit_end;
  if (other.first_step < first_step) set_head(other.head());
  if (other.end_step > end_step) set_tail(other.tail());
}

std::vector<ChainPlace> LINE_SEGMENT::places() const {
  std::vector<ChainPlace> result(step_count() + 1, head());
  for (std::size_t i = 1; i < result.size(); ++i) result[i] = result[i - 1].next(*outline);
  return result;
}

bool LINE_SEGMENT::segmentConsistencyCheck() const {
  // A segment without steps or outline passes, and the test order keeps places() from walking it.
  return first_step >= end_step || !outline || places().back().point == end;
}

CROSSING_LINE::CROSSING_LINE(std::unique_ptr<LINE_SEGMENT> only_segment, int direction)
    : EdgeSpan(*only_segment), box(start, end), length(std::abs(extent(direction))) {
  segments.push_back(std::move(only_segment))->line = this;
}

// Span, length, offset and fill stay as they were until the methods below renew them.
void CROSSING_LINE::adopt(LINE_SEGMENT_LIST segments_to_add) {
  for (LINE_SEGMENT& segment : segments_to_add) segment.line = this;
  segments.splice_back(segments_to_add);
}

// Needs at least one segment, and the list in order along the line, since only the first and last
// are read.
void CROSSING_LINE::span_segments() {
  take_start(*segments.front());
  take_end(*segments.back());
  box = I2BOX(start, end);
}

void CROSSING_LINE::weigh_segments(int direction) {
  double weighted_offsets = 0;
  length = 0;
  for (const LINE_SEGMENT& segment : segments) {
    const int weight = std::abs(segment.extent(direction));
    // Lengths 30 and 10 with offsets 10 and 14 give 440 / 40 = 11. If all lengths are 0, the old
    // offset stays.
    weighted_offsets += double{segment.offset} * weight;
    length += weight;
  }
  if (length > 0) offset = static_cast<float>(weighted_offsets / length);
}

void CROSSING_LINE::update_fill(int direction) {
  // Uses the length from weigh_segments and the ends from span_segments, so both come first.
  // Overlapping segments can bring it above 1.
  fill = static_cast<float>(length) / static_cast<float>(std::max(std::abs(extent(direction)), 1));
}

int CROSSING_LINE::covered_length(int direction) const {
  int sum = 0;
  // Extents keep their sign here, unlike in weigh_segments: 30 and -10 give 20, not 40.
  for (const LINE_SEGMENT& segment : segments) sum += segment.extent(direction);
  return sum;
}

bool CROSSING_LINE::has_segment_on(const POLY_STEP& outline) const {
  return std::ranges::any_of(segments, [&](const LINE_SEGMENT& segment) { return segment.outline == &outline; });
}

void CROSSING_LINE::rotate_right(I2COORD frame) {
  box.rotate_right(frame);
  EdgeSpan::rotate_right(frame);
  for (LINE_SEGMENT& segment : segments) segment.rotate_right(frame);
}

bool compare_segments_by_outline(const LINE_SEGMENT& a, const LINE_SEGMENT& b) {
  // Keeps the segments of one outline together, in the order of their steps.
  if (a.outline == b.outline) return std::pair(a.first_step, a.end_step) < std::pair(b.first_step, b.end_step);
  // No two outlines of a tree agree in all of this, so the order never depends on addresses.
  const auto key = [](const POLY_STEP& outline) {
    const I2BOX& box = outline.box;
    return std::tuple(box.top, box.left, box.bottom, box.right, std::abs(outline.area), outline.levels, outline.start.y,
                      outline.start.x, outline.area);
  };
  return key(*a.outline) < key(*b.outline);
}

}  // namespace zelk
