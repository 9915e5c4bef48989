// Measures of polylines.

#include "engine/style/glyph/polyline.h"

#include <algorithm>
#include <cstdlib>

#include "engine/style/support/arithmetic.h"
#include "engine/style/support/array_search.h"

namespace zelk::style {
namespace {

// Each segment counts by its run: 45 degrees over 2 pixels and 0 over 4 give 90 / 6 = 15. An empty
// or reversed range gives 0 before the division.
template <class Value>
int mean_over_segments(const Polyline& line, int from, int to, Value value_of_direction) {
  if (from >= to) return 0;
  int sum = 0;
  for (int k = from; k < to; ++k) sum += value_of_direction(line.direction[k]) * line.run[k];
  return sum / line.distance(from, to);
}

// Sums trapezoids without halving them, so nothing is rounded on the way: heights 2 and 5 over a
// run of 3 give 21.
int doubled_area(const Polyline& line, int from, int to) {
  int sum = 0;
  for (int k = from; k < to; ++k) sum += (line.height[k] + line.height[k + 1]) * line.run[k];
  return sum;
}

// Takes the first segment unchecked, so the caller has to test it. A later one joins if it keeps
// the direction and the chords from the start to both its ends do too, which stops a slow bend
// from adding up. Segments passed over add nothing to the weight, though the stretch may reach
// across them.
Stretch stretch_from(const Polyline& line, int start, int direction, int tolerance, StretchGaps gaps) {
  const auto keeps_to = [&](int other) { return std::abs(other - direction) <= tolerance; };
  Stretch stretch{line.run[start], start, start + 1};
  for (int k = start + 1; k < line.last; ++k) {
    if (!keeps_to(line.direction[k])) {
      if (gaps == StretchGaps::end_it) break;
    } else if (keeps_to(line.chord(start, k)) && keeps_to(line.chord(start, k + 1))) {
      stretch.weight += line.run[k];
      stretch.to = k + 1;
    }
  }
  return stretch;
}

// Walks outwards while the line does not rise, and remembers where it last dropped, which is the
// near end of a level foot. A hill that stays above height 1 up to the end of the line has its
// foot at that end. Heights 6, 3, 1, 0, 0 from the top put the foot at the 1, not at the first 0.
int foot_of_hill(const Polyline& line, int top, int step) {
  const int end = step < 0 ? 0 : line.last;
  if (top == end) return end;
  int foot = top + step, lowest = line.height[top], k = top + step;
  for (; k != end + step && line.height[k] <= lowest; k += step) {
    if (line.height[k] < lowest) foot = k;
    lowest = line.height[k];
  }
  if (lowest > 1) return k == end + step ? end : foot;
  // A last step of one pixel belongs to the ground.
  return foot != top + step && line.height[foot - step] == lowest + 1 ? foot - step : foot;
}

}  // namespace

int Polyline::chord(int from, int to) const {
  return angle_between(position[from], height[from], position[to], height[to]);
}

int Polyline::direction_from_outside(int segment) const {
  // Segment -1 stands for the step from height 0, one pixel before the line, up to its first
  // vertex.
  return segment < 0 ? angle_of(1, height[0]) : direction[segment];
}

// Needs positions and heights to be set, and must run again when they change, as the other
// measures read its results. The last vertex has no segment after it and gets a run and rise of 0.
// Runs and rises must fit a signed byte, while a turn, the difference of two directions, gets 16
// bits.
void poly_directions(Polyline& line) {
  int previous = 0;
  for (int k = 0; k <= line.last; ++k) {
    const int next = std::min(k + 1, line.last);
    line.run[k] = static_cast<std::int8_t>(line.distance(k, next));
    line.rise[k] = static_cast<std::int8_t>(line.height[next] - line.height[k]);
    line.direction[k] = static_cast<std::int8_t>(angle_of(line.run[k], line.rise[k]));
    line.turn[k] = static_cast<std::int16_t>(line.direction[k] - previous);
    previous = line.direction[k];
  }
}

// Climbs and falls cancel out: 30 and -30 degrees over equal runs give 0, where the absolute mean
// gives 30.
int poly_mean_dir(const Polyline& line, int from, int to) {
  return mean_over_segments(line, from, to, [](int direction) { return direction; });
}

int poly_mean_absdir(const Polyline& line, int from, int to) { return poly_mean_dev(line, from, to, 0); }

int poly_mean_dev(const Polyline& line, int from, int to, int direction) {
  return mean_over_segments(line, from, to, [direction](int other) { return std::abs(other - direction); });
}

int poly_mean_dir_ends(const Polyline& line, int from, int to) {
  if (from >= to) return 0;
  int mean = poly_mean_dir(line, from, to);
  // At either end of the line the step from or to height 0 counts as half a pixel, without
  // lengthening the divisor. A step of 45 degrees at the start of a distance of 5 adds 45 / 10 =
  // 4.
  if (from == 0) mean += angle_of(1, line.height[0]) / (2 * line.distance(from, to));
  if (to == line.last) mean += angle_of(1, -line.height[to]) / (2 * line.distance(from, to));
  return mean;
}

int poly_mean_height(const Polyline& line, int from, int to) {
  // A single vertex has its own height as the mean, and a reversed range gives 0.
  if (from >= to) return from == to ? line.height[from] : 0;
  return doubled_area(line, from, to) / (2 * line.distance(from, to));
}

int poly_area(const Polyline& line, int from, int to) { return doubled_area(line, from, to) >> 1; }

bool poly_no_left_turn(const Polyline& line, int from, int to) {
  // Looks at the inner vertices, since the turns at both ends involve segments outside the range.
  // Fewer than two segments therefore pass.
  for (int k = from + 1; k < to; ++k)
    if (line.turn[k] < 0) return false;
  return true;
}

Stretch poly_longest_straight(const Polyline& line, int direction, int tolerance, StretchGaps gaps) {
  Stretch best;
  for (int start = 0; start < line.last; ++start) {
    // A direction of `any_direction` or beyond, either way, lets each start set its own, so the
    // result is the longest straight stretch at whatever slope.
    const int wanted = std::abs(direction) < any_direction ? direction : line.direction[start];
    if (std::abs(line.direction[start] - wanted) > tolerance) continue;
    const Stretch stretch = stretch_from(line, start, wanted, tolerance, gaps);
    // On equal weight the earlier stretch stays.
    if (stretch.weight > best.weight) best = stretch;
  }
  return best;
}

Peaks poly_peaks(const Polyline& line) {
  Peaks peaks;
  if (line.vertices() < 3) return peaks;
  std::optional<int> candidate;
  // The line is taken to rise from height 0, so its first vertex can be a peak, and so can an end
  // that does not fall again. A level top counts at its first vertex: heights 0, 3, 3, 1, 2 give
  // peaks 1 and 4.
  for (int k = 0, previous = 0; k <= line.last; previous = line.height[k++]) {
    if (line.height[k] > previous) {
      candidate = k;
    } else if (line.height[k] < previous && candidate) {
      peaks.push_back(*candidate);
      candidate.reset();
    }
  }
  if (candidate) peaks.push_back(*candidate);
  return peaks;
}

VertexRange poly_peak_extent(const Polyline& line, int vertex) {
  return {foot_of_hill(line, vertex, -1), foot_of_hill(line, vertex, 1)};
}

std::optional<VertexRange> poly_find_notch(const Polyline& line, int start, int level, int min_width, int max_width) {
  // The sign turns the search over: a positive level seeks a steep climb followed by a steep fall,
  // a negative one the reverse.
  const int sense = level > 0 ? 1 : -1;
  const int steep = std::abs(level);
  for (int opening = start; opening < line.last; ++opening) {
    if (sense * line.direction_from_outside(opening) <= steep) continue;
    const int opened_at = opening < 0 ? -1 : line.position[opening];
    for (int closing = opening + 1; closing < line.last; ++closing) {
      const int width = line.position[closing + 1] - opened_at;
      // A closing that comes too early is passed over for a later one. The first that is wide
      // enough decides, and if it reaches `max_width` the search moves to the next opening. Opened
      // at 4 and closed at 9, the width is 5, which a maximum of 5 rejects.
      if (sense * line.direction[closing] >= -steep || width < min_width) continue;
      if (width < max_width) return VertexRange{opening + 1, closing};
      break;
    }
  }
  return std::nullopt;
}

int poly_diag_cross(const Polyline& line, int position_offset, int height_offset) {
  const auto from_corner = [&](int k) { return line.distance(k, line.last) - position_offset; };
  const auto above_corner = [&](int k) { return line.height[k] - height_offset; };
  // Comes from the far end and stops at the first vertex in front of the corner that lies on or
  // below its diagonal. The crossing is then on the segment that starts there.
  for (int k = line.last; k >= 0; --k) {
    if (from_corner(k) == 0 && above_corner(k) == 0) return 0;
    if (from_corner(k) <= 0 || above_corner(k) > from_corner(k)) continue;
    // Solves for the point whose height above the corner equals its distance from it, in 256ths of
    // a pixel. A segment with run 4 and rise 2 from distance 4, height 0 to distance 0, height 2
    // gives 8 / 6, returned as 341.
    const int numerator = above_corner(k + 1) * line.run[k] + line.rise[k] * from_corner(k + 1);
    const int divisor = line.rise[k] + line.run[k];
    return numerator > 0 && divisor != 0 ? (256 * numerator + divisor / 2) / divisor : 0;
  }
  return 0;
}

int poly_longest_run(const Polyline& line) { return sb_argmax_first(line.run, 0, line.last); }
int poly_highest(const Polyline& line) { return sb_argmax_first(line.height, 0, line.last); }

// Returns -1 when no vertex qualifies, so test the result before using it as an index.
int prof_first_ge(const Polyline& line, int position) {
  return sb_first_ge(line.position, 0, line.last, position).value_or(-1);
}

int prof_last_le(const Polyline& line, int position) {
  return sb_last_le(line.position, 0, line.last, position).value_or(-1);
}

}  // namespace zelk::style
