// Takes an outline apart at its segments. The segments close into the bare stroke, and what lies between them into the
// characters that touched it.

#include <algorithm>
#include <array>
#include <cmath>
#include <optional>
#include <utility>

#include "engine/geometry/cutting/segment_joiner.h"
#include "engine/layout/rules/cutter/cutter_debug.h"
#include "engine/layout/rules/cutter/cutter_tunables.h"
#include "engine/layout/rules/cutter/line_chop.h"
#include "engine/layout/rules/shapes/rule_shapes.h"
#include "engine/run/global_logger.h"
#include "host/image/pixels.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// A check for links to what has been cut away.
INT_THRESHOLD zero_out_ptrs_to_outlines_to_be_deleted{"zero_out_ptrs_to_outlines_to_be_deleted", 0};

// These keep the ends of neighbouring segments, and the two ends of one without extent, in order.
constexpr float end_inset = 0.4f;
constexpr float point_segment_inset = -0.2f;

constexpr F4COORD min_piece_size{2, 2};

CutPoint cut_at(const POLY_STEP& outline, ChainPlace place, float position) {
  return {place.index % outline.count, place.point, position};
}

// `sense` is 1 for the edge that runs with `step`, and -1 for the other.
void copy_edge_segment(const LINE_SEGMENT& segment, I2COORD step, float sense) {
  const F4COORD axis = step;
  const float from = axis.dot(segment.start);
  const float to = axis.dot(segment.end);
  if ((to - from) * sense < 0) return;
  const float inset = sense * (from == to ? point_segment_inset : end_inset);
  const POLY_STEP& outline = *segment.outline;
  copy_segment(cut_at(outline, segment.head(), from + inset), cut_at(outline, segment.tail(), to - inset), outline,
               segment.line->pieces);
}

// The distance between the mean positions of the two edges, whose segments `line` holds. Nothing if one edge has none.
std::optional<double> stroke_width(const CROSSING_LINE& line, F4COORD origin, F4COORD heading) {
  const double length = heading.length();
  std::array<double, 2> positions{};
  std::array<double, 2> weights{};
  for (const LINE_SEGMENT& segment : line.segments) {
    const double extent = std::abs(heading.dot(segment.fit_vector()));
    const double weight = extent > 0 ? extent : length;
    const bool edge = segment.line == &line;
    positions[edge] += (segment.fit_start - origin).cross(heading) * weight;
    weights[edge] += weight;
  }
  if (weights[0] == 0 || weights[1] == 0) return std::nullopt;
  return std::abs(positions[0] / weights[0] - positions[1] / weights[1]) / length;
}

// Recognises the steps beside a segment that are still inside its stroke: those that go back along the line, and
// those that cross it no further than it is thick.
class StrokeSteps {
 public:
  // `turn` leads from the segment's direction to that of the crossing steps.
  StrokeSteps(const LINE_SEGMENT& segment, I2COORD step, int (*turn)(int))
      : allowance_(static_cast<int>(std::ceil(std::abs(segment.line->offset - segment.line->partner->offset))) + 1) {
    const I2COORD heading = (segment.end - segment.start).dot(step) < 0 ? -step : step;
    const auto direction =
        static_cast<int>(std::ranges::find(POLY_STEP::step_coords, heading) - POLY_STEP::step_coords);
    back_ = -heading;
    side_ = POLY_STEP::step_from_chain(turn(direction));
  }

  bool take(I2COORD step) {
    if (step == back_) {
      ++allowance_;
      return true;
    }
    return step == side_ && allowance_-- > 0;
  }

 private:
  I2COORD back_;
  I2COORD side_;
  int allowance_;
};

// Where the outline between two segments leaves the stroke, and where it comes back.
std::pair<ChainPlace, ChainPlace> trim_segment_ends(const LINE_SEGMENT& before, const LINE_SEGMENT& after, I2COORD step,
                                                    bool hole) {
  const POLY_STEP& outline = *before.outline;
  ChainPlace from = before.tail();
  ChainPlace to = after.head();
  int steps = steps_between(outline, from.index % outline.count, to.index % outline.count);
  for (StrokeSteps inside(before, step, hole ? right_of : left_of); steps > 0; --steps) {
    const ChainPlace next = from.next(outline);
    if (!inside.take(next.point - from.point)) break;
    from = next;
  }
  for (StrokeSteps inside(after, step, hole ? left_of : right_of); steps > 1; --steps) {
    const ChainPlace previous = to.previous(outline);
    if (!inside.take(to.point - previous.point)) break;
    to = previous;
  }
  return {from, to};
}

// Files each stretch between two segments with the lines of both, by its position along `ruler`.
void copy_pieces_between(LINE_SEGMENT_LIST& segments, const CROSSING_LINE& ruler, I2COORD step, bool hole) {
  for_each_ring_pair(segments, [&](const LINE_SEGMENT& before, const LINE_SEGMENT& after) {
    const auto cut = [&](ChainPlace place) {
      return cut_at(*before.outline, place, ruler.fit_vector().dot(F4COORD(place.point) - ruler.fit_start));
    };
    const auto [from, to] = trim_segment_ends(before, after, step, hole);
    copy_segment(cut(from), cut(to), *before.outline, before.line->pieces, &after.line->pieces);
  });
}

// Answers how many segments lie on the holes.
int detach_used_holes(const LINE_SEGMENT_LIST& segments, const POLY_STEP& outline, POLY_BASE_LIST& dead) {
  int on_holes = 0;
  for (const LINE_SEGMENT& segment : segments) {
    if (segment.outline == &outline) continue;
    ++on_holes;
    if (dead.back() != segment.outline) dead.push_back(take_from_list(segment.outline));
  }
  return on_holes;
}

void log_count(const char* what, int count) { GlobalLogger::countedLog(formatted("Number of %s: %d\n", what, count)); }

template <class T>
void log_count(const char* what, const DLIST<T>& list) {
  if (GlobalLogger::enabled()) log_count(what, list.size());
}

// Those of the lines and of their partners, in outline order.
LINE_SEGMENT_LIST take_segments(CROSSING_LINE_LIST& lines) {
  LINE_SEGMENT_LIST segments;
  for (CROSSING_LINE& line : lines) {
    segments.splice_back(line.segments);
    segments.splice_back(line.partner->segments);
  }
  segments.sort(compare_segments_by_outline);
  return segments;
}

void return_segments(LINE_SEGMENT_LIST& segments, const POLY_STEP& outline, int on_holes) {
  const bool forget_holes = zero_out_ptrs_to_outlines_to_be_deleted != 0;
  if (GlobalLogger::enabled()) log_count("segments whose outline is about to die", forget_holes ? on_holes : 0);
  while (auto segment = segments.pop_front()) {
    if (forget_holes && segment->outline != &outline) segment->outline = nullptr;
    LINE_SEGMENT_LIST& home = segment->line->segments;
    home.push_back(std::move(segment));
  }
}

}  // namespace

bool LINE_CHOP::repair_underline(const POLY_STEP& outline, CROSSING_LINE& line, CROSSING_LINE& partner, I2COORD step,
                                 POLY_BASE_LIST& bars) const {
  for (const LINE_SEGMENT& segment : line.segments) copy_edge_segment(segment, step, segment.line == &line ? 1 : -1);
  show_line_pieces("chsegs: before repair_underline", line);
  POLY_BASE_IT front = bars.begin();
  const bool joined = !line.pieces.empty() && !partner.pieces.empty() &&
                      connect_segment_pairs(line.pieces, partner.pieces, &outline, outline.parent, front);
  line.pieces.clear();
  partner.pieces.clear();
  return joined;
}

std::unique_ptr<RULE_LINE> LINE_CHOP::convert_line_list(const CROSSING_LINE& line, const CROSSING_LINE& partner,
                                                        POLY_BASE_LIST& bars) {
  const F4COORD start = (line.fit_start + partner.fit_end) / 2;
  const F4COORD end = (line.fit_end + partner.fit_start) / 2;
  const F4COORD heading = end - start;
  const std::optional<double> width = stroke_width(line, start, heading);
  if (bars.empty() || !width || *width > linechop_max_thickness) return nullptr;
  const int axis = std::abs(heading.x) > std::abs(heading.y) ? EAST : SOUTH;
  if (std::abs(across(axis, heading) / along(axis, heading)) > linechop_max_slope) return nullptr;

  auto rule = std::make_unique<RULE_LINE>();
  rule->shape = line_shape(is_vertical(axis));
  rule->start = start;
  rule->end = end;
  if (along(axis, heading) < 0) std::swap(rule->start, rule->end);
  rule->length = heading.length();
  rule->width = static_cast<float>(*width);
  for (POLY_BASE& bar : bars) {
    rule->box |= bar.box;
    rule->members.push_back(&bar);
    bar.set_shape(rule->shape);
    bar.set_flag(POLY_FLAGS::rule_piece);
  }
  return rule;
}

void LINE_CHOP::extract_non_ul_outlines(CROSSING_LINE_LIST& lines, I2COORD step, POLY_STEP& outline,
                                        POLY_BASE_LIST& dead, POLY_BASE_LIST& made) const {
  LINE_SEGMENT_LIST segments = take_segments(lines);
  log_count("lines", lines);
  log_count("segments", segments);
  log_count("children outlines", outline.children);
  const int on_holes = detach_used_holes(segments, outline, dead);
  log_count("children outlines left", outline.children);
  log_count("remaining segments", segments);
  log_count("dead", dead);

  if (!lines.empty()) {
    show_line_segments("before extract_non_ul_outlines", *lines.back(), segments);
    copy_pieces_between(segments, *lines.front(), step, outline.area < 0);
    show_line_pieces("chsegs: after extract_non_ul_outlines", *lines.back());
  }
  POLY_BASE_IT output = made.begin();
  for (CROSSING_LINE& line : lines) {
    join_paired_segments(line.pieces, line.partner->pieces, step, min_piece_size, &outline, outline.parent, output,
                         {image_->x_size(), image_->y_size()});
  }
  if (on_holes == segments.size()) {
    auto untouched = std::make_unique<POLY_STEP>();
    untouched->setup_outline(outline);
    output.insert_before(std::move(untouched));
  }

  return_segments(segments, outline, on_holes);
}

}  // namespace zelk
