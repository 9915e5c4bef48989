// Between two segments of a true edge the outline may go anywhere outside the stroke, but not deep into it.

#include "engine/layout/rules/cutter/line_validation.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/layout/rules/cutter/cutter_tunables.h"
#include "engine/layout/rules/cutter/segment_clustering.h"

namespace zelk {
namespace {

// Decides for each clustered line whether it is the edge of a stroke. Segments that do not advance
// along the line are dropped first, because the later checks walk from one segment to the next in
// order. A line must then be long enough and filled enough, and the border between its segments
// must not dip too far into the stroke. A line with a segment on the outline itself is checked
// along that outline, any other along its holes. One that fails is cut down to a long segment and
// tried again.
DOUBLE_THRESHOLD linechop_max_dent{"linechop_max_dent", 5.0};  // pixels that a line's edge may be eaten away
DOUBLE_THRESHOLD linechop_min_fill{"linechop_min_fill", 0.2};  // of a line's length that has ink between its edges

constexpr double solid_bar_share = 0.98;
constexpr int max_thin_bar = 14;
constexpr int min_salvaged_rest = 150;

// Measures how far points lie behind an edge, on the side of its stroke.
class DentGauge {
 public:
  // The heading is turned round for a hole, whose stroke lies on the other side of the border. A
  // depth is a cross product, so it is the distance times the heading's length, and the limit is
  // scaled to match. With a heading of 100 and a tolerance of 5 the limit is 250000: a point 6
  // behind gives 600 squared, or 360000, and is too deep, while one exactly 5 behind is not.
  DentGauge(const CROSSING_LINE& line, bool in_hole, double squared_tolerance)
      : origin_(line.fit_start),
        heading_(in_hole ? -line.fit_vector() : line.fit_vector()),
        limit_(squared_tolerance * heading_.squared_length()) {}

  bool is_behind(I2COORD point) const { return depth(point) > 0; }
  bool is_too_deep(I2COORD point) const { return is_behind(point) && depth(point) * depth(point) > limit_; }

 private:
  double depth(F4COORD point) const { return (point - origin_).cross(heading_); }

  F4COORD origin_;
  F4COORD heading_;
  double limit_;
};

// Both segments must be on the same outline, because the walk follows the chain of `from` up to
// the first step of `to`. The point where `to` begins is not tested.
template <class Test>
bool any_point_between(const LINE_SEGMENT& from, const LINE_SEGMENT& to, const Test& test) {
  ChainPlace place = from.tail();
  for (int left = steps_between(*from.outline, place.index, to.first_step); left > 0; --left) {
    if (test(place.point)) return true;
    place = place.next(*from.outline);
  }
  return false;
}

void drop_shadowed_segments(CROSSING_LINE& line, int direction) {
  LINE_SEGMENT* segment = line.segments.front();
  while (LINE_SEGMENT* next = segment ? next_in_list(segment) : nullptr) {
    // Both ends must advance. After a segment from 0 to 50, one from 40 to 45 starts later but
    // ends earlier, so the shorter of the two is erased.
    if (progress(direction, next->start - segment->start) > 0 && progress(direction, next->end - segment->end) > 0) {
      segment = next;
    } else {
      line.segments.erase(segment->extent(direction) < next->extent(direction) ? std::exchange(segment, next) : next);
    }
  }
}

double squared_dent_tolerance(const POLY_STEP& outline, int direction) {
  const I2BOX& box = outline.box;
  const int thickness = across(direction, box.size());
  const bool thin_solid_bar =
      std::abs(outline.area) > solid_bar_share * box.area() && thickness <= max_thin_bar && box.width() >= 2;
  // The result is a squared distance. A bar 4 thick gets 3 * 16 / 4 = 12, or about 3.5 pixels, so
  // a dent cannot go right through it as the usual 5 pixels would.
  return thin_solid_bar ? 3 * thickness * thickness / 4 : linechop_max_dent * linechop_max_dent;
}

// The line starts with a long and poorly covered stretch on holes.
bool has_sparse_lead_in(const CROSSING_LINE& line, int direction, const POLY_STEP& outline) {
  int covered = 0;
  for (const LINE_SEGMENT& segment : line.segments) {
    if (segment.outline == &outline) {
      const int stretch = progress(direction, segment.start - line.segments.front()->start);
      // If the first segment is already on the outline, the stretch is 0 and the first test fails,
      // so the division below is never by zero.
      return std::abs(stretch) > std::abs(line.extent(direction)) / 10 &&
             static_cast<double>(covered) / stretch < linechop_solid_fill;
    }
    covered += segment.extent(direction);
  }
  return false;
}

bool check_line_on_outline(int direction, const POLY_STEP& outline, const CROSSING_LINE& line) {
  if (has_sparse_lead_in(line, direction, outline)) return false;
  const DentGauge gauge(line, outline.is_hole(), squared_dent_tolerance(outline, direction));
  // The side of the box that lies across the stroke from the edge. A border point there means that
  // the stroke is cut right through, which counts even if the dent is within the tolerance.
  const I2COORD far_corner =
      direction == EAST || direction == NORTH ? outline.box.min_corner() : outline.box.max_corner();
  const auto breaks_stroke = [&](I2COORD point) {
    return gauge.is_too_deep(point) || (gauge.is_behind(point) && across(direction, point - far_corner) == 0);
  };
  const LINE_SEGMENT* previous = nullptr;
  for (const LINE_SEGMENT& segment : line.segments) {
    // Segments on holes are passed over, as there is no chain to follow between them and the
    // outline.
    if (segment.outline != &outline) continue;
    if (previous && any_point_between(*previous, segment, breaks_stroke)) return false;
    previous = &segment;
  }
  return true;
}

bool check_line_on_holes(int direction, bool in_hole, const CROSSING_LINE& line) {
  const double tolerance = is_vertical(direction) ? linechop_cluster_tolerance : linechop_max_dent;
  const DentGauge gauge(line, in_hole, tolerance * tolerance);
  const auto too_deep = [&](I2COORD point) { return gauge.is_too_deep(point); };
  for (auto first = line.segments.begin(); first; ++first) {
    const POLY_STEP* hole = first->outline;
    auto last = line.segments.last();
    while (last->outline != hole) --last;
    // The search for `last` always stops, at the latest at `first` itself. A hole with a single
    // segment has no stretch to check.
    if (last == first) continue;
    if (any_point_between(*first, *last, too_deep)) return false;
    for (; first != last; ++first) {
      const I2BOX& box = first->outline->box;
      // Other holes that have segments in between must not reach deep into the stroke either,
      // judged by two corners of their boxes.
      if (first->outline != hole && (too_deep(box.min_corner()) || too_deep(box.max_corner()))) return false;
    }
  }
  return true;
}

void add_segment_to_line(CROSSING_LINE& line, std::unique_ptr<LINE_SEGMENT> segment, int direction) {
  auto addition = std::make_unique<CROSSING_LINE>(std::move(segment), direction);
  addition->length = addition->segments.front()->length();
  // The share is worked out before the merge, while both lengths are still separate. Adding 50
  // pixels at offset 13 to a line of 100 at offset 10 gives a share of 1/3 and a new offset of 11.
  const double share = static_cast<double>(addition->length) / (line.length + addition->length);
  line.offset += static_cast<float>((addition->offset - line.offset) * share);
  merge_crossing_lines(line, std::move(addition));
  line.update_fill(direction);
}

// Cuts the line down to its first long segment. What follows becomes the next line of the list.
bool salvage_long_segment(int direction, CROSSING_LINE_IT line, int long_piece) {
  LINE_SEGMENT_LIST& segments = line->segments;
  // Shorter segments ahead of the long one are lost. If none is long enough, the line ends up
  // empty and the caller marks it invalid.
  while (!segments.empty() && std::abs(segments.front()->extent(direction)) <= long_piece) {
    segments.pop_front();
  }
  if (segments.empty()) return false;

  LINE_SEGMENT_LIST following = segments.extract(++segments.begin(), segments.end());
  line->span_segments();
  line->length = std::abs(line->extent(direction));
  line->fill = 1;
  if (following.empty()) return true;

  auto rest = std::make_unique<CROSSING_LINE>(following.pop_front(), direction);
  rest->offset = line->offset;
  while (auto segment = following.pop_front()) add_segment_to_line(*rest, std::move(segment), direction);
  // What follows is discarded if it is shorter than this. Otherwise it is placed right after the
  // line, where the loop in validate_crossing_lines comes to it next and judges it on its own.
  if (rest->length >= min_salvaged_rest) line.append_after(std::move(rest));
  return true;
}

bool is_true_edge(CROSSING_LINE_IT line, int direction, int min_length, int long_piece, const POLY_STEP& outline) {
  line->fill = 0;
  line->on_outline = false;
  const int extent = line->extent(direction);
  // This also stops a line of zero extent, by which the fill is divided below.
  if (std::abs(extent) <= std::max(min_length, 0)) return false;

  line->fill = static_cast<float>(line->covered_length(direction)) / static_cast<float>(extent);
  if (line->fill < linechop_min_fill) return false;

  line->on_outline = line->has_segment_on(outline);
  const auto passes = [&] {
    if (line->on_outline) return check_line_on_outline(direction, outline, *line);
    return line->fill >= linechop_solid_fill && check_line_on_holes(direction, outline.is_hole(), *line);
  };
  // After a salvage one segment is left, so neither check has a stretch between segments to walk
  // along.
  return passes() || (salvage_long_segment(direction, line, long_piece) && passes());
}

}  // namespace

void validate_crossing_lines(int direction, int min_length, int long_piece, const POLY_STEP& outline,
                             CROSSING_LINE_LIST& lines) {
  for (CROSSING_LINE& line : lines) drop_shadowed_segments(line, direction);
  for (auto line = lines.begin(); line; ++line)
    line->valid = is_true_edge(line, direction, min_length, long_piece, outline);
}

}  // namespace zelk
