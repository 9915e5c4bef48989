// Every segment starts as a line of its own; lines are then merged in the order of their offsets.

#include "engine/layout/rules/cutter/segment_clustering.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "engine/layout/rules/cutter/cutter_debug.h"

namespace zelk {
namespace {

INT_THRESHOLD linechop_split_at_gaps{"linechop_split_at_gaps", 1};  // two lines in one row stay two

constexpr int min_segment = 3;
constexpr int min_slanted_segment = 10;
constexpr double max_short_segment_slope = 0.25;

constexpr int search_tolerances = 4;  // How far away a line may be that is close only locally.
constexpr int max_chain_gap = 4;
constexpr int min_piece_when_reclustering = 10;
constexpr int min_dpi = 100;
constexpr int max_hook_length = 19;

bool is_worth_a_line(const LINE_SEGMENT& segment) {
  const I2BOX span(segment.start, segment.end);
  const int length = segment.length();
  if (length < min_segment) return false;
  return length >= min_slanted_segment || std::min(span.width(), span.height()) <= max_short_segment_slope * length;
}

bool compare_line_offsets(const CROSSING_LINE& a, const CROSSING_LINE& b) { return a.offset < b.offset; }

float nearest_segment_offset_gap(const CROSSING_LINE& line, const CROSSING_LINE& other) {
  const F4COORD middle = other.fit_middle();
  const auto distance = [&](const LINE_SEGMENT& segment) { return (segment.fit_middle() - middle).squared_length(); };
  return other.offset - std::ranges::min_element(line.segments, {}, distance)->offset;
}

bool follows_in_chain(const CROSSING_LINE& earlier, const CROSSING_LINE& later) {
  const LINE_SEGMENT& last = *earlier.segments.back();
  const LINE_SEGMENT& first = *later.segments.front();
  return last.outline == first.outline && std::abs(last.end_step - first.first_step) <= max_chain_gap;
}

// Walks the sorted lines in the direction that leads out of a black stroke.
class LineMerger {
 public:
  LineMerger(int direction, double tolerance)
      : forwards_(direction == EAST || direction == NORTH), tolerance_(tolerance) {}

  void merge(CROSSING_LINE_LIST& lines) const {
    for (CROSSING_LINE* line = forwards_ ? lines.front() : lines.back(); line; line = after(line)) {
      while (after(line) && neighbour_merges(*line, *after(line))) {
        merge_crossing_lines(*line, take_from_list(after(line)));
      }
      if (!after(line)) return;
      for (CROSSING_LINE* other = after(after(line)); other && is_in_reach(*line, *other);) {
        CROSSING_LINE* candidate = std::exchange(other, after(other));
        if (is_locally_close(*line, *candidate)) merge_crossing_lines(*line, take_from_list(candidate));
      }
    }
  }

 private:
  CROSSING_LINE* after(CROSSING_LINE* line) const { return forwards_ ? next_in_list(line) : previous_in_list(line); }
  float onwards(float difference) const { return forwards_ ? difference : -difference; }

  bool is_in_reach(const CROSSING_LINE& line, const CROSSING_LINE& other) const {
    return onwards(other.offset - line.offset) < search_tolerances * tolerance_;
  }

  bool is_locally_close(const CROSSING_LINE& line, const CROSSING_LINE& other) const {
    return onwards(nearest_segment_offset_gap(line, other)) < tolerance_;
  }

  bool neighbour_merges(const CROSSING_LINE& line, const CROSSING_LINE& neighbour) const {
    const float distance = onwards(neighbour.offset - line.offset);
    if (distance < tolerance_ || (is_in_reach(line, neighbour) && is_locally_close(line, neighbour))) return true;
    return distance < 1 + tolerance_ &&
           (forwards_ ? follows_in_chain(line, neighbour) : follows_in_chain(neighbour, line));
  }

  bool forwards_;
  double tolerance_;
};

const LINE_SEGMENT* first_after_gap(const CROSSING_LINE& line, int direction, int max_gap) {
  int reach = progress(direction, line.segments.front()->end);
  for (auto segment = ++line.segments.begin(); segment; ++segment) {
    if (progress(direction, segment->start) - reach > max_gap) return segment.get();
    reach = std::max(reach, progress(direction, segment->end));
  }
  return nullptr;
}

std::unique_ptr<CROSSING_LINE> line_of(LINE_SEGMENT_LIST segments, int direction) {
  auto line = std::make_unique<CROSSING_LINE>(segments.pop_front(), direction);
  while (auto segment = segments.pop_front()) {
    merge_crossing_lines(*line, std::make_unique<CROSSING_LINE>(std::move(segment), direction));
  }
  return line;
}

// The parts before `first_of_rear` and from it on. Both are measured anew; the line is left empty.
auto split_crossing_line(CROSSING_LINE& line, int direction, const LINE_SEGMENT* first_of_rear) {
  auto rear = line_of(line.segments.extract(line.segments.at(first_of_rear), line.segments.end()), direction);
  return std::pair(line_of(std::move(line.segments), direction), std::move(rear));
}

void split_at_gaps(CROSSING_LINE_LIST& lines, int direction, int max_gap, int min_piece) {
  for (auto line = lines.begin(); line;) {
    const LINE_SEGMENT* after_gap = first_after_gap(*line, direction, max_gap);
    if (!after_gap) {
      ++line;
      continue;
    }
    auto [front, rear] = split_crossing_line(*line, direction, after_gap);
    show_split(*front, *rear);
    line.erase();
    if (rear->length > min_piece) line.insert_before(std::move(rear));
    if (front->length > min_piece) line.insert(std::move(front));
  }
}

// `gap` leads from the earlier of the two segments to the later.
bool is_hook(const LINE_SEGMENT& outer, const LINE_SEGMENT& inner, F4COORD gap, int direction) {
  if (outer.extent(direction) > max_hook_length || inner.extent(direction) <= outer.extent(direction)) return false;
  const float run = std::max(gap.dot(POLY_STEP::step_from_chain(direction)), 1.0f);
  return std::abs(across(direction, gap)) > run;
}

void drop_end_segment(CROSSING_LINE& line, LINE_SEGMENT* segment, int direction) {
  const bool was_first = segment == line.segments.front();
  line.segments.erase(segment);
  if (was_first) {
    line.take_start(*line.segments.front());
  } else {
    line.take_end(*line.segments.back());
  }
  line.weigh_segments(direction);
}

}  // namespace

void merge_crossing_lines(CROSSING_LINE& line, std::unique_ptr<CROSSING_LINE> other) {
  const F4COORD heading = line.fit_vector();
  if ((other->fit_start - line.fit_start).dot(heading) < 0) line.take_start(*other);
  if ((other->fit_end - line.fit_end).dot(heading) > 0) line.take_end(*other);
  line.length += other->length;
  line.box |= other->box;

  auto place = line.segments.begin();
  while (auto segment = other->segments.pop_front()) {
    while (place && (segment->fit_start - place->fit_start).dot(place->fit_vector()) > 0) ++place;
    place.insert_before(std::move(segment))->line = &line;
  }
}

void cluster_segments(int direction, LINE_SEGMENT_LIST& segments, CROSSING_LINE_LIST& lines, int dpi,
                      double tolerance) {
  const bool from_scratch = lines.empty();
  while (from_scratch && !segments.empty()) {
    auto segment = segments.pop_front();
    if (is_worth_a_line(*segment)) lines.emplace_back(std::move(segment), direction);
  }
  lines.sort(compare_line_offsets);
  dump_crossing_lines(lines);
  LineMerger(direction, tolerance).merge(lines);
  for (CROSSING_LINE& line : lines) line.weigh_segments(direction);
  if (linechop_split_at_gaps) {
    split_at_gaps(lines, direction, std::max(dpi, min_dpi) / 2, from_scratch ? 0 : min_piece_when_reclustering);
  }
}

void trim_end_hooks(int direction, CROSSING_LINE_LIST& lines) {
  for (CROSSING_LINE& line : lines) {
    if (line.segments.size() < 3) continue;
    LINE_SEGMENT* first = line.segments.front();
    const LINE_SEGMENT& second = *next_in_list(first);
    if (is_hook(*first, second, second.fit_start - first->fit_end, direction)) drop_end_segment(line, first, direction);
    LINE_SEGMENT* last = line.segments.back();
    const LINE_SEGMENT& before = *previous_in_list(last);
    if (is_hook(*last, before, last->fit_start - before.fit_end, direction)) drop_end_segment(line, last, direction);
  }
}

}  // namespace zelk
