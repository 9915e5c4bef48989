// Partners choose each other. A pair is then cut where only one edge goes on, and where the stroke is interrupted.

#include "engine/layout/rules/cutter/line_partners.h"

#include <algorithm>
#include <cmath>
#include <optional>
#include <set>
#include <utility>

#include "engine/layout/rules/cutter/cutter_tunables.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Edges face each other if they are no longer together than this many times their common part.
DOUBLE_THRESHOLD linechop_partner_overlap{"linechop_partner_overlap", 2.1};
INT_THRESHOLD linechop_reject_dashed{"linechop_reject_dashed", 0};  // a row of dashes is no line

constexpr int always_test_aspect = 10000;
constexpr int full_length_margin = 20;
constexpr int unmatched_end_lengths = 4;  // In minimum line lengths.
constexpr int gap_probe_margin = 2;

struct StrokeShape {
  double aspect_ratio;
  double longest_tested;  // Longer strokes may have any aspect.
};

bool covers_enough_of(const CROSSING_LINE& line, const CROSSING_LINE& other) {
  const F4COORD heading = line.fit_vector();
  const float whole = heading.squared_length();
  const auto projected = [&](F4COORD point) { return std::clamp(heading.dot(point - line.fit_start), 0.0f, whole); };
  const float covered = std::abs(projected(other.fit_end) - projected(other.fit_start));
  return covered > 0 && whole <= covered * linechop_partner_overlap;
}

// The overlap is tested both ways, so a short edge cannot pair with one that is far longer. With
// an aspect ratio of 10, edges 5 apart need a `high` at least 50 long, unless it reaches
// `longest_tested`.
bool are_partners(const CROSSING_LINE& low, const CROSSING_LINE& high, const StrokeShape& shape) {
  const double thickness = std::abs(low.offset - high.offset);
  if (thickness > linechop_max_thickness || !covers_enough_of(low, high) || !covers_enough_of(high, low)) return false;
  const double length = high.fit_vector().length();
  return length >= shape.longest_tested || length >= thickness * shape.aspect_ratio;
}

bool has_mutual_partner(const CROSSING_LINE& line) { return line.partner && line.partner->partner == &line; }

// Saves `valid` before the search overwrites it. split_unmatched_ends restores it when the search
// has to be repeated.
void forget_partner(CROSSING_LINE& line) {
  line.was_valid = line.valid;
  line.partner = nullptr;
}

// The lines of `lows` are the edges with the smaller offsets. Each line chooses the nearest that suits it.
void choose_high_partners(CROSSING_LINE_LIST& lows, CROSSING_LINE_LIST& highs, const StrokeShape& shape) {
  // This cursor only moves forward, which is right only while both lists ascend by offset. The
  // search for a partner uses a cursor of its own, because a line that does not suit this edge may
  // suit the next.
  auto nearest = highs.begin();
  for (CROSSING_LINE& low : lows) {
    forget_partner(low);
    if (!low.valid) continue;
    while (nearest && low.offset > nearest->offset) ++nearest;
    auto high = nearest;
    while (high && !(high->valid && are_partners(low, *high, shape))) ++high;
    low.partner = high.get();
  }
}

void choose_low_partners(CROSSING_LINE_LIST& lows, CROSSING_LINE_LIST& highs, const StrokeShape& shape) {
  // The mirror image of the other search: it goes from the largest offset down, so `nearest` only
  // moves back.
  auto nearest = lows.last();
  for (auto high = highs.last(); high; --high) {
    forget_partner(*high);
    if (!high->valid) continue;
    while (nearest && nearest->offset > high->offset) --nearest;
    auto low = nearest;
    while (low && !(low->valid && are_partners(*low, *high, shape))) --low;
    high->partner = low.get();
  }
}

// A pair stays valid if the choice is mutual and one of its edges is solid.
void find_partners(CROSSING_LINE_LIST& lows, CROSSING_LINE_LIST& highs, const StrokeShape& shape) {
  choose_high_partners(lows, highs, shape);
  choose_low_partners(lows, highs, shape);
  for (CROSSING_LINE& low : lows) {
    if (has_mutual_partner(low) && std::max(low.fill, low.partner->fill) < linechop_solid_fill) {
      // Clears the link on both sides, so that the checks below find neither edge mutual and both
      // lose `valid`.
      std::exchange(low.partner, nullptr)->partner = nullptr;
    }
    low.valid = has_mutual_partner(low);
  }
  for (CROSSING_LINE& high : highs) high.valid = has_mutual_partner(high);
}

// The edges of a pair run in opposite directions, so the ends are sorted into low and high before
// they are compared.
Extent fitted_range(const CROSSING_LINE& line, int axis) {
  Extent range;
  for (const F4COORD end : {line.fit_start, line.fit_end}) range.include(static_cast<int>(along(axis, end)));
  return range;
}

// Gives the stretch at one end that only one edge covers, or nothing if both ends agree to within
// `threshold`. With ranges 100 to 500 and 160 to 500 and a threshold of 40, the window is 99 to
// 161. The extra pixel makes up for the fractions cut off in fitted_range. The low end is reported
// first; an excess at the high end has to wait for a later round.
std::optional<Extent> unmatched_end(const CROSSING_LINE& line, int axis, int threshold) {
  const Extent own = fitted_range(line, axis);
  const Extent other = fitted_range(*line.partner, axis);
  if (own.high <= other.low || other.high <= own.low) return std::nullopt;
  for (const auto& [a, b] : {std::pair(own.low, other.low), std::pair(own.high, other.high)}) {
    if (std::abs(a - b) > threshold) return Extent{std::min(a, b) - 1, std::max(a, b) + 1};
  }
  return std::nullopt;
}

LINE_SEGMENT_LIST take_segments_within(CROSSING_LINE& line, int axis, Extent window) {
  const auto inside = [&](F4COORD point) {
    const double position = along(axis, point);
    return window.low <= position && position <= window.high;
  };
  // A segment that sticks out of the window stays with its line, since both of its fitted ends
  // must be inside.
  LINE_SEGMENT_LIST taken = line.segments.extract_if(
      [&](const LINE_SEGMENT& segment) { return inside(segment.fit_start) && inside(segment.fit_end); });
  if (line.segments.empty()) return taken;

  // The line's ends move along the axis to the segments that are left, but keep their position
  // across it, so the line does not shift sideways.
  const auto level_with = [&]<class Point>(Point& point, Point model) {
    point = point_at<Point>(axis, along(axis, model), across(axis, point));
  };
  level_with(line.start, line.segments.front()->start);
  level_with(line.fit_start, line.segments.front()->fit_start);
  level_with(line.end, line.segments.back()->end);
  level_with(line.fit_end, line.segments.back()->fit_end);
  return taken;
}

// Makes a line of the segments at an end where one edge outruns the other. If it does, the search must be repeated.
bool split_unmatched_ends(CROSSING_LINE_LIST& lows, CROSSING_LINE_LIST& highs, int axis, int threshold) {
  bool split = false;
  for (CROSSING_LINE& low : lows) {
    const std::optional<Extent> window = low.valid ? unmatched_end(low, axis, threshold) : std::nullopt;
    if (!window) continue;
    auto overhang = std::make_unique<CROSSING_LINE>();
    overhang->adopt(take_segments_within(low, axis, *window));
    LINE_SEGMENT_LIST from_partner = take_segments_within(*low.partner, axis, *window);
    // The new line joins the list of the partner if that gave up any segment, otherwise the list
    // of `low`.
    CROSSING_LINE_IT source = from_partner.empty() ? lows.at(&low) : highs.at(low.partner);
    overhang->adopt(std::move(from_partner));
    if (overhang->segments.empty()) continue;

    overhang->span_segments();
    overhang->fill = 1;
    overhang->was_valid = true;
    overhang->length = source->length;
    overhang->offset = source->offset;
    overhang->on_outline = source->on_outline;
    // The copied offset and the place right before the source keep the list in the order that the
    // next search relies on.
    source.insert_before(std::move(overhang));
    split = true;
  }
  if (!split) return false;
  for (CROSSING_LINE_LIST* list : {&lows, &highs}) {
    // Lines that found no partner in this round become candidates again, as one of them may match
    // an edge that has now been shortened or split off.
    for (CROSSING_LINE& line : *list) line.valid = line.was_valid;
  }
  return true;
}

// Tells whether the stretch between two positions holds at least one unit of ink for each pixel of
// its length. It is shortened by the stroke's thickness at both ends: with a thickness of 4, a gap
// from 100 to 130 is probed from 104 to 126 and needs 22. A gap of up to twice the thickness
// leaves nothing to probe and counts as inked.
bool is_inked(const POLY_STEP& outline, int axis, I2COORD from, I2COORD to, int thickness) {
  const int first = along(axis, from) + thickness;
  const int last = along(axis, to) - thickness;
  if (last <= first) return true;
  const I2BOX probe(point_at<I2COORD>(axis, first, std::min(across(axis, from), across(axis, to)) - gap_probe_margin),
                    point_at<I2COORD>(axis, last, std::max(across(axis, from), across(axis, to)) + gap_probe_margin));
  int ink = outline.intersect(probe);
  for (const POLY_STEP& hole : only<POLY_STEP>(outline.children)) ink += hole.intersect(probe);
  return std::abs(ink) >= last - first;
}

// Where the first interruption of a stroke begins: a gap in both edges that no character fills.
std::optional<int> first_real_gap(const CROSSING_LINE& line, int axis, const POLY_STEP& outline, int max_gap) {
  const auto position = [&](I2COORD point) { return along(axis, point); };
  const int thickness = round_to_int(std::abs(line.offset - line.partner->offset));
  // The partner runs the other way, so its list is read from the back, and the `start` of its
  // segments is their far end.
  auto own = line.segments.begin();
  auto other = line.partner->segments.last();
  while (own || other) {
    I2COORD reach = own ? own->end : other->start;
    const auto take_in = [&](I2COORD far_end) { reach = std::ranges::max(reach, far_end, {}, position); };
    if (own) ++own;
    if (other) take_in((other--)->start);
    // Takes in segments of either edge for as long as they begin within reach, so a gap in one
    // edge is bridged by the other.
    while (true) {
      if (own && position(own->start) <= position(reach)) {
        take_in((own++)->end);
      } else if (other && position(other->end) <= position(reach)) {
        take_in((other--)->start);
      } else {
        break;
      }
    }
    if (!own && !other) break;
    const I2COORD next = !other || (own && position(own->start) <= position(other->end)) ? own->start : other->end;
    // If one edge has ink up to 100 and goes on at 150, while the other stops at 90 and resumes at
    // 140, then `reach` is 100 and `next` is 140. With a `max_gap` of 30 the result is 100, unless
    // the 40 pixels between are inked.
    if (position(next - reach) > max_gap && !is_inked(outline, axis, reach, next, thickness)) return position(reach);
  }
  return std::nullopt;
}

void remeasure(CROSSING_LINE& line, int axis) {
  line.weigh_segments(axis);
  line.update_fill(axis);
}

std::unique_ptr<CROSSING_LINE> part_of(const CROSSING_LINE& whole, LINE_SEGMENT_LIST segments, int axis) {
  auto part = std::make_unique<CROSSING_LINE>();
  part->adopt(std::move(segments));
  part->span_segments();
  remeasure(*part, axis);
  part->valid = true;
  part->on_outline = whole.on_outline;
  return part;
}

// What lies before the gap is dropped from a horizontal pair, and becomes a pair of its own from a vertical one.
void cut_before(int gap, int axis, CROSSING_LINE_IT line, CROSSING_LINE_LIST& partners) {
  CROSSING_LINE& partner = *line->partner;
  LINE_SEGMENT_LIST own_part;
  LINE_SEGMENT_LIST partner_part;
  // At least one segment leaves each edge that has any, even if it does not start before the gap.
  // Every call therefore shortens the pair, and the loop in cut_at_gaps comes to an end.
  while (!line->segments.empty() && (own_part.empty() || along(axis, line->segments.front()->start) < gap)) {
    own_part.push_back(line->segments.pop_front());
  }
  while (!partner.segments.empty() && (partner_part.empty() || along(axis, partner.segments.back()->end) < gap)) {
    // Taking from the back and adding to the front keeps the partner's own order.
    partner_part.push_front(partner.segments.pop_back());
  }
  // A pair needs both edges, so if one has nothing beyond the gap, the other is given up with it.
  if (line->segments.empty() || partner.segments.empty()) {
    line->valid = partner.valid = false;
    return;
  }
  line->take_start(*line->segments.front());
  (is_vertical(axis) ? line->box.top : line->box.left) = static_cast<std::int16_t>(along(axis, line->start));
  partner.take_end(*partner.segments.back());
  partner.box = I2BOX(partner.start, partner.end);
  remeasure(*line, axis);
  remeasure(partner, axis);
  if (!is_vertical(axis)) return;

  // The caller moves on from `line` and does not visit the new part, nor does it need to, because
  // the cut was made at the first gap. The partner's part goes to the front of its list whatever
  // its offset, so pairing must be over by now.
  CROSSING_LINE* upper = line.insert_before(part_of(*line, std::move(own_part), axis));
  upper->partner = partners.push_front(part_of(partner, std::move(partner_part), axis));
  upper->partner->partner = upper;
}

void cut_at_gaps(int axis, const POLY_STEP& outline, CrossingLines& lines, int max_gap) {
  for (auto line = lines[axis].begin(); line; ++line) {
    // Looks again after each cut, since the rest of the pair may be interrupted further on.
    while (const std::optional<int> gap = line->valid ? first_real_gap(*line, axis, outline, max_gap) : std::nullopt) {
      cut_before(*gap, axis, line, lines[reversed(axis)]);
    }
  }
}

// The segments of a horizontal edge that has many more of them than its partner.
struct BrokenEdge {
  static constexpr int min_segment_ratio = 4;

  // An edge is broken if it has more than four times its partner's segments, so at least 9 against
  // 2. The lower bound of 1 keeps `count - 1` above zero. Ten segments that cover 200 of 290
  // pixels have a mean length of 20 and a mean gap of 10.
  static std::optional<BrokenEdge> of(const CROSSING_LINE& edge) {
    const int count = edge.segments.size();
    if (count <= std::max(min_segment_ratio * edge.partner->segments.size(), 1)) return std::nullopt;
    const double gaps = double{std::abs(edge.fit_vector().x)} - edge.length;
    return BrokenEdge{count, static_cast<double>(edge.length) / count, gaps / (count - 1)};
  }

  int count;
  double mean_length;
  double mean_gap;
};

// Negative when the line is the upper edge.
float signed_thickness(const CROSSING_LINE& line) { return line.fit_middle().y - line.partner->fit_middle().y; }

bool is_dashed_pair(const CROSSING_LINE& line) {
  constexpr double gap_per_dash_area = 0.12;
  constexpr double gap_tolerance = 1.1;
  constexpr int max_dash = 50;

  const float thickness = signed_thickness(line);
  const CROSSING_LINE& upper = thickness < 0 ? line : *line.partner;
  const std::optional<BrokenEdge> dashes = BrokenEdge::of(upper);
  // Dashes 20 long with gaps of 30, a fill of 0.4 and a thickness of 5 give 30 * 0.4 = 12 and 20 *
  // 5 * 0.12 = 12, which match. A single dash longer than 50 is enough to keep the pair.
  return dashes &&
         approximately_equal(dashes->mean_gap * upper.fill,
                             dashes->mean_length * std::abs(thickness) * gap_per_dash_area, gap_tolerance) &&
         std::ranges::none_of(upper.segments,
                              [](const LINE_SEGMENT& dash) { return std::abs(dash.extent(EAST)) > max_dash; });
}

// A thick stroke, one edge of which is made up by the bottoms or tops of letter-shaped holes.
bool is_hole_row_pair(const CROSSING_LINE& line, const POLY_STEP& outline) {
  constexpr int max_plain_thickness = 8;
  constexpr int max_mean_length = 20;
  constexpr int max_mean_gap = 30;
  constexpr int min_holes = 6;
  constexpr double min_holes_per_segment = 0.8;
  constexpr double min_smooth_share = 0.9;

  if (std::abs(signed_thickness(line)) <= max_plain_thickness) return false;
  const CROSSING_LINE& edge = line.segments.size() > line.partner->segments.size() ? line : *line.partner;
  const std::optional<BrokenEdge> broken = BrokenEdge::of(edge);
  if (!broken || broken->mean_length >= max_mean_length || broken->mean_gap >= max_mean_gap) return false;

  // The outline is entered beforehand so that its own segments do not count, and a hole counts
  // once however many segments it has.
  std::set<const POLY_STEP*> seen{&outline};
  int holes = 0;
  int smooth = 0;
  for (const LINE_SEGMENT& segment : edge.segments) {
    if (!seen.insert(segment.outline).second) continue;
    ++holes;
    smooth += segment.outline->shape_metric() == POLY_SHAPE::smooth;
  }
  // For 10 segments on 9 holes, 9 is more than 8, and all 9 holes must be smooth, since 8 is not
  // more than 8.1.
  return holes >= min_holes && holes > min_holes_per_segment * broken->count && smooth > min_smooth_share * holes;
}

}  // namespace

// Partners are chosen first, then unmatched ends are split off, and the choice is repeated until
// no end yields a segment. Only then are the pairs cut at gaps, which needs the final partners.
// Around a hole the ink is on the other side, so the directions of the low and high edges swap.
void pair_stroke_edges(int axis, const POLY_STEP& outline, CrossingLines& lines, int min_length, double aspect_ratio,
                       int dpi) {
  const POLY_STEP_DIR low_on_black = is_vertical(axis) ? SOUTH : WEST;
  const POLY_STEP_DIR low_direction = outline.is_hole() ? reversed(low_on_black) : low_on_black;
  CROSSING_LINE_LIST& lows = lines[low_direction];
  CROSSING_LINE_LIST& highs = lines[reversed(low_direction)];
  // In a straight outline 600 wide, a horizontal stroke of 580 or more may have any aspect ratio,
  // provided `min_length` is no larger than that.
  const int longest_tested = outline.shape_metric() == POLY_SHAPE::straight
                                 ? std::max(along(axis, outline.box.size()) - full_length_margin, min_length)
                                 : always_test_aspect;
  do {
    find_partners(lows, highs, {aspect_ratio, static_cast<double>(longest_tested)});
  } while (split_unmatched_ends(lows, highs, axis, unmatched_end_lengths * min_length));
  cut_at_gaps(axis, outline, lines, dpi / 10);
}

void reject_false_pairs(const POLY_STEP& outline, CROSSING_LINE_LIST& east_lines) {
  // Going through the eastward edges reaches each horizontal pair once, as the other edge runs
  // west. `valid` is tested first because it guarantees a partner.
  for (CROSSING_LINE& line : east_lines) {
    if (line.valid && ((linechop_reject_dashed && is_dashed_pair(line)) || is_hole_row_pair(line, outline))) {
      line.valid = line.partner->valid = false;
    }
  }
}

}  // namespace zelk
