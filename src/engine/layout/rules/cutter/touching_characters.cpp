// Adjusts the segments of a stroke so that cutting it out leaves the characters on it whole. The work is written for
// characters that stand on a horizontal stroke; the other three sides are reached by turning the page.

#include <algorithm>
#include <cmath>
#include <set>

#include "engine/layout/rules/cutter/cutter_debug.h"
#include "engine/layout/rules/cutter/hump_cutting.h"
#include "engine/layout/rules/cutter/level_edge.h"
#include "engine/layout/rules/cutter/line_chop.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// Pixels; a wider gap in a line is no letter's doing.
INT_THRESHOLD touchline_touchchar_MaxConnectLength{"touchline_touchchar_MaxConnectLength", 10};
// Steps by which a letter's cut end is grown back.
INT_THRESHOLD touchline_touchchar_MaxStretchSize{"touchline_touchchar_MaxStretchSize", 15};
// Steps of line that are cut off a letter.
INT_THRESHOLD touchline_touchchar_MaxTruncSize{"touchline_touchchar_MaxTruncSize", 15};

constexpr int min_height_with_characters = 9;
constexpr int middle_reach = 10;
constexpr int max_bend = 10;

// One end of a segment of a level edge.
struct Tip {
  bool is_head() const { return which == SegmentEnd::head; }
  ChainPlace place() const { return is_head() ? segment.head() : segment.tail(); }
  ChainPlace step(ChainPlace from, bool outwards) const {
    return is_head() == outwards ? from.previous(*segment.outline) : from.next(*segment.outline);
  }
  bool faces_right() const { return is_head() != edge.runs_east(); }
  // Null at an outer end of the edge.
  LINE_SEGMENT* neighbour() const { return faces_right() ? next_in_list(&segment) : previous_in_list(&segment); }
  int rows_below_fit() const {
    return place().point.y - static_cast<int>(std::floor(edge.y_at(place().point.x) + 0.5f));
  }

  const LevelEdge& edge;
  LINE_SEGMENT& segment;
  SegmentEnd which;
};

// True when the segment has been joined to the next, and is gone.
bool connect_to_next(const LevelEdge& edge, LINE_SEGMENT& segment) {
  LINE_SEGMENT* next = next_in_list(&segment);
  const std::optional<int> gap = next ? edge.chain_gap(segment, *next) : std::nullopt;
  if (!gap || *gap >= touchline_touchchar_MaxConnectLength) return false;
  edge.join(segment, *next);
  return true;
}

// Extends an end over a shelf up to where the outline drops. True when it met the next segment, and is gone.
bool stretch(const Tip& tip) {
  LINE_SEGMENT* neighbour = tip.neighbour();
  if (!neighbour || tip.rows_below_fit() > 0) return false;
  const I2COORD meeting_point = tip.is_head() ? neighbour->end : neighbour->start;
  ChainPlace place = tip.place();
  for (int steps = 0; steps < touchline_touchchar_MaxStretchSize; ++steps) {
    const ChainPlace next = tip.step(place, true);
    if (next.point.y > tip.place().point.y) {
      if (steps > 0) move_segment_end(tip.segment, tip.which, place);
      break;
    }
    place = next;
    if (place.point != meeting_point || neighbour->outline != tip.segment.outline) continue;
    if (tip.faces_right()) {
      tip.edge.join(tip.segment, *neighbour);
      return true;
    }
    tip.edge.join(*neighbour, tip.segment);
    break;
  }
  return false;
}

// Draws back an end that dips below the edge. True when the whole segment lies below it, and is gone.
bool draw_back(const Tip& tip) {
  if (!tip.neighbour() || tip.rows_below_fit() <= 1) return false;
  const auto depth = [&](I2COORD point) { return static_cast<float>(point.y) - tip.edge.y_at(point.x); };
  const int length = tip.segment.step_count();
  ChainPlace place = tip.place();
  ChainPlace highest = place;
  int steps = 0;
  while (steps < std::min<int>(length, touchline_touchchar_MaxTruncSize)) {
    place = tip.step(place, false);
    ++steps;
    if (place.point.y >= highest.point.y) continue;
    highest = place;
    if (depth(place.point) <= 0) break;
  }
  if (steps < length) {
    if (highest.point != tip.place().point) move_segment_end(tip.segment, tip.which, highest);
    return false;
  }
  if (depth(tip.segment.start) <= 1 || depth(tip.segment.end) <= 1) return false;
  tip.edge.segments().erase(&tip.segment);
  return true;
}

void connect_upper_segments(const LevelEdge& upper) {
  for (LINE_SEGMENT* segment : upper.segments().pointers()) connect_to_next(upper, *segment);
}

// No step deletes a segment further right than the one in hand.
void correct_lower_segments(const LevelEdge& lower) {
  for (LINE_SEGMENT* segment : lower.segments().pointers()) {
    if (connect_to_next(lower, *segment) || stretch({lower, *segment, SegmentEnd::head})) continue;
    stretch({lower, *segment, SegmentEnd::tail});
  }
  for (LINE_SEGMENT* segment : lower.segments().pointers()) {
    if (!draw_back({lower, *segment, SegmentEnd::head})) draw_back({lower, *segment, SegmentEnd::tail});
  }
}

// How far the middle of an edge lies from its fitted line; nothing if no segment is found there.
std::optional<double> bend_of(const CROSSING_LINE& line) {
  const F4COORD middle = line.fit_middle();
  const int left = static_cast<int>(middle.x - middle_reach);
  const int right = left + 2 * middle_reach;
  double sum = 0;
  int count = 0;
  for (const LINE_SEGMENT& segment : line.segments) {
    if (segment.start.x > right) break;
    if (segment.end.x < left) continue;
    const std::vector<ChainPlace> places = segment.places();
    auto place = std::ranges::find_if(places, [&](const ChainPlace& candidate) { return candidate.point.x >= left; });
    for (; place != places.end() && place->point.x <= right; ++place, ++count) sum += place->point.y;
  }
  return count > 0 ? std::optional(std::abs(sum / count - middle.y)) : std::nullopt;
}

bool pair_bends(const CROSSING_LINE& first, const CROSSING_LINE& second) {
  const std::optional<double> bends[] = {bend_of(first), bend_of(second)};
  const auto is_straight = [](std::optional<double> bend) { return bend && *bend <= max_bend; };
  return (bends[0] || bends[1]) && std::ranges::none_of(bends, is_straight);
}

bool edges_cross(const LevelEdge& lower, const LevelEdge& upper) {
  return upper.left_end(*upper.segments().front()).y > lower.left_end(*lower.segments().front()).y ||
         upper.right_end(*upper.segments().back()).y > lower.right_end(*lower.segments().back()).y;
}

void improve_touching_char_hor(CROSSING_LINE& east_line, CROSSING_LINE& west_line) {
  if (east_line.segments.empty() || west_line.segments.empty()) return;
  const LevelEdge east(east_line, EAST);
  const LevelEdge west(west_line, WEST);
  const bool inverse = west.mean_y() > east.mean_y();
  const LevelEdge& lower = inverse ? west : east;
  const LevelEdge& upper = inverse ? east : west;
  if (edges_cross(lower, upper)) return;
  const std::optional<int> east_row = east.single_row();
  const std::optional<int> west_row = east_row ? west.single_row() : std::nullopt;

  connect_upper_segments(upper);
  correct_lower_segments(lower);
  if (pair_bends(east_line, west_line)) {
    east_line.segments.clear();
    west_line.segments.clear();
    return;
  }
  cut_humps(lower, upper);
  if (!west_row) return;
  east.keep_row_parts(*east_row);
  west.keep_row_parts(*west_row);
}

}  // namespace

void LINE_CHOP::improve_touching_characters(int direction, const POLY_STEP& outline, CROSSING_LINE& line,
                                            CROSSING_LINE& partner) const {
  if (across(direction, outline.box.size()) < min_height_with_characters) return;
  // Only the outlines that carry segments are read, which spares most holes of a large table the turning.
  std::set<POLY_STEP*> carriers;
  for (const CROSSING_LINE* edge : {&line, &partner}) {
    for (const LINE_SEGMENT& segment : edge->segments) carriers.insert(segment.outline);
  }
  I2COORD frame(image_->x_size(), image_->y_size());
  for (int turns = 0; turns < 4; ++turns, frame = frame.transposed()) {
    const int heading = (direction + 4 - turns) % 4;
    if (!is_vertical(heading)) {
      improve_touching_char_hor(heading == EAST ? line : partner, heading == EAST ? partner : line);
      show_touching_characters(turns, line, partner);
    }
    for (POLY_STEP* carrier : carriers) carrier->rotate_right(frame, false);
    line.rotate_right(frame);
    partner.rotate_right(frame);
  }
}

}  // namespace zelk
