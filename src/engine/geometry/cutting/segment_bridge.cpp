// Bridging the gap between two segment ends with a straight line. The bridge must not retrace or cross the segment:
// where the segment comes back to the line near the gap, either it is trimmed or the bridge takes a detour.

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <span>

#include "engine/geometry/cutting/cutting_debug.h"
#include "engine/geometry/cutting/step_segment.h"

namespace zelk {
namespace {

// Pixels by which a bridge may differ from the gap it spans.
INT_THRESHOLD polychop_gap_tolerance{"polychop_gap_tolerance", 16};
BOOL_THRESHOLD polychop_check_fixcross{"_polychop_check_fixcross", true};  // a bridge may not cross the outline

constexpr int min_outline_steps = 4;
constexpr int min_squared_gap_to_check = 26;

using Codes = std::vector<std::uint8_t>;

enum class End { head, tail };

// Step k of a walk that leaves the gap along the segment, as a direction of that walk.
int code_from(End end, std::span<const std::uint8_t> steps, int k) {
  return end == End::head ? POLY_STEP_DIR{steps[k]} : reversed(steps[steps.size() - 1 - k]);
}

// At a right angle to the main direction of the gap, away from the ink.
POLY_STEP_DIR detour_direction(I2COORD gap) {
  if (std::abs(gap.x) > std::abs(gap.y)) return gap.x >= 0 ? SOUTH : NORTH;
  return gap.y >= 0 ? WEST : EAST;
}

struct PathReturn {
  int steps = 0;   // After which the segment is back on the bridging line; 0 if it never is.
  int detour = 0;  // The offset that takes the bridge past it; 0 if trimming is better.
};

PathReturn find_path_return(I2COORD gap, End end, std::span<const std::uint8_t> steps, int reach) {
  if (gap == I2COORD()) return {};
  const I2COORD along_gap = end == End::tail ? gap : -gap;
  I2COORD position;
  int returned_after = 0;
  int previous_side = 0;
  int furthest = 0;
  for (int k = 0; k < reach; ++k) {
    position += POLY_STEP::step_from_chain(code_from(end, steps, k));
    const int side = gap.cross(position);
    const int progress = position.dot(along_gap);
    furthest = std::max(furthest, side);
    const bool meets_line = side == 0 || (previous_side != 0 && (side > 0) != (previous_side > 0));
    if (returned_after == 0 && meets_line && 0 <= progress && progress <= gap.squared_length()) {
      returned_after = k + 1;
      // A path that comes from the far side of the line may go on to stand in the detour's way.
      if (previous_side >= 0 && position == I2COORD()) return {returned_after, 0};
      if (previous_side >= 0) break;
    }
    previous_side = side;
  }
  const POLY_STEP_DIR outwards = detour_direction(gap);
  if (returned_after == 0 || code_from(end, steps, 0) == outwards) return {returned_after, 0};
  const float detour =
      static_cast<float>(furthest) / static_cast<float>(gap.cross(POLY_STEP::step_from_chain(outwards))) + 1;
  return {returned_after, detour >= static_cast<float>(returned_after) ? 0 : static_cast<int>(detour)};
}

// Whether the segment comes back onto the leg by which a detour leaves this end.
bool path_meets_offset(End end, std::span<const std::uint8_t> steps, POLY_STEP_DIR outwards, int detour) {
  const I2COORD leg = POLY_STEP::step_from_chain(outwards);
  I2COORD position;
  for (int k = 0; k < std::ssize(steps); ++k) {
    const int code = code_from(end, steps, k);
    position += POLY_STEP::step_from_chain(code);
    if (is_vertical(code) == is_vertical(outwards) || position.cross(leg) != 0) continue;
    if (0 <= position.dot(leg) && position.dot(leg) <= detour) return true;
  }
  return false;
}

bool crosses_detour(std::span<const std::uint8_t> steps, I2COORD gap, int detour) {
  return polychop_check_fixcross && (path_meets_offset(End::head, steps, detour_direction(gap), detour) ||
                                     path_meets_offset(End::tail, steps, detour_direction(gap), detour));
}

void kill_chops_from(POLY_STEP_SEGMENT& segment, int index) {
  for (CHOP_PT& chop : segment.chop_points) {
    if (chop.index >= index) chop.set_flag(CHOP_FLAGS::dead);
  }
}

// Cuts steps off one end and answers their sum.
I2COORD trim(POLY_STEP_SEGMENT& segment, End end, int step_count) {
  Codes& steps = segment.steps;
  const auto first = end == End::head ? steps.begin() : steps.end() - step_count;
  I2COORD sum;
  for (const std::uint8_t code : std::span(first, step_count)) sum += POLY_STEP::step_from_chain(code);
  steps.erase(first, first + step_count);
  if (end == End::tail) {
    kill_chops_from(segment, static_cast<int>(steps.size()));
    return sum;
  }
  segment.point += sum;
  for (CHOP_PT& chop : segment.chop_points) {
    if (chop.index < step_count) {
      chop.set_flag(CHOP_FLAGS::dead);
    } else {
      chop.index -= step_count;
    }
  }
  return sum;
}

// Trims one end until the bridge can pass it, and answers the detour that the bridge then needs. When a segment is
// closed on itself, each end answers for half of it.
int clear_the_way(POLY_STEP_SEGMENT& segment, End end, I2COORD& gap, bool closing) {
  for (;;) {
    const int length = static_cast<int>(segment.steps.size());
    const PathReturn found = find_path_return(gap, end, segment.steps, closing ? length / 2 : length);
    if (found.steps == 0) return 0;
    if (found.detour > 0 && !(closing && crosses_detour(segment.steps, gap, found.detour))) return found.detour;
    gap += trim(segment, end, found.steps);
  }
}

// How many steps at the start of `next` retrace the end of `path`.
int retraced_steps(std::span<const std::uint8_t> path, std::span<const std::uint8_t> next) {
  const int limit = static_cast<int>(std::min(path.size(), next.size()));
  int count = 0;
  while (count < limit && next[count] == code_from(End::tail, path, count)) ++count;
  return count;
}

// Extends the first segment up to the start of the second, which may be itself. Answers the steps added.
int append_bridge(POLY_STEP_SEGMENT& first, POLY_STEP_SEGMENT& second) {
  const bool closing = &first == &second;
  I2COORD gap = second.point - first.partner->point;
  const int tail_detour = clear_the_way(first, End::tail, gap, closing);
  const int detour = std::max(tail_detour, clear_the_way(second, End::head, gap, closing));

  Codes bridge = trace_digital_line(gap);
  bridge.insert(bridge.begin(), detour, detour_direction(gap));
  bridge.insert(bridge.end(), detour, reversed(detour_direction(gap)));
  const int retraced = retraced_steps(first.steps, bridge);
  trim(first, End::tail, retraced);
  first.steps.insert(first.steps.end(), bridge.begin() + retraced, bridge.end());
  return static_cast<int>(bridge.size()) - retraced;
}

bool ink_fills_gap(const POLY_BASE& ink, I2COORD from, I2COORD to) {
  const POLY_STEP* outline = ink.as<POLY_STEP>();
  if (!outline || (to - from).squared_length() < min_squared_gap_to_check) return true;
  float covered = outline->cross_section(from, to);
  for (const POLY_STEP& hole : only<POLY_STEP>(outline->children)) covered += hole.cross_section(from, to);
  return std::abs(std::abs(covered) - F4COORD(to - from).length()) <= static_cast<float>(polychop_gap_tolerance);
}

}  // namespace

std::vector<std::uint8_t> trace_digital_line(I2COORD vector) {
  if (vector.y < 0) {
    Codes codes = trace_digital_line(-vector);
    std::ranges::reverse(codes);
    for (std::uint8_t& code : codes) code = reversed(code);
    return codes;
  }
  const int width = std::abs(vector.x);
  const int height = vector.y;
  Codes codes(width + height);
  int error = 0;
  for (std::uint8_t& code : codes) {
    const bool down = 2 * error > width - height;
    code = down ? SOUTH : vector.x >= 0 ? EAST : WEST;
    error += down ? -width : height;
  }
  return codes;
}

std::unique_ptr<POLY_STEP> POLY_STEP_SEGMENT::close() {
  const int bridge_length = append_bridge(*this, *this);
  const int retraced = retraced_steps(std::span(steps).last(bridge_length), steps);
  const int length = static_cast<int>(steps.size()) - 2 * retraced;
  if (length < min_outline_steps) return nullptr;
  trim(*this, End::head, retraced);
  steps.resize(length);

  auto outline = std::make_unique<POLY_STEP>();
  const int cancelled = length - outline->setup(point, steps);
  outline->insert_chops(chop_points, cancelled);
  outline->set_flag(POLY_FLAGS::rejoined);
  return outline;
}

bool POLY_STEP_SEGMENT::join_segments(const POLY_BASE* ink, POLY_STEP_SEGMENT& second) {
  const bool gap_is_ink = !ink || ink_fills_gap(*ink, partner->point, second.point);
  if (!gap_is_ink) debug_gap(*this, second);

  append_bridge(*this, second);
  const int retraced = retraced_steps(steps, second.steps);
  trim(*this, End::tail, retraced);
  trim(second, End::head, retraced);
  for (CHOP_PT& chop : second.chop_points) {
    if (!chop.is_dead()) chop.index += static_cast<int>(steps.size());
  }
  chop_points.splice_back(second.chop_points);
  steps.insert(steps.end(), second.steps.begin(), second.steps.end());
  return gap_is_ink;
}

}  // namespace zelk
