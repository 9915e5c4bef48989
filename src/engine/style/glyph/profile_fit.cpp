// Fits polylines to profiles. A chord is laid over the points with a band around it. Where the points leave the band,
// the farthest of each excursion becomes a vertex, and the pieces between are fitted in the same way.

#include "engine/style/glyph/profile_fit.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <numbers>
#include <numeric>
#include <optional>

#include "engine/style/support/arithmetic.h"
#include "engine/style/support/array_search.h"

namespace zelk::style {
namespace {

constexpr int max_nesting = 15;
constexpr int min_tolerance = 10;  // in 128ths of a pixel
constexpr int steep_chord = 60;    // in degrees

// In 512ths, by whole degrees.
const auto secants = [] {
  std::array<int, 90> table{};
  for (int degrees = 0; degrees < 90; ++degrees)
    table[degrees] = static_cast<int>(std::lround(512 / std::cos(degrees * std::numbers::pi / 180)));
  return table;
}();

// In 128ths of a pixel: 4 percent of a glyph's size. In a small glyph the steps between pixels weigh more, and it gets
// half a pixel and 2.5 percent.
int fine_tolerance(const Profile& profile) {
  constexpr int max_small_size = 27;  // in pixels
  const auto [shorter, longer] = std::minmax(profile.length, profile.span);
  const int size = std::max((shorter + 3 * longer + 2) / 4, 10);
  return size > max_small_size ? 5 * size : (13 * size + 2) / 4 + 64;
}

class LineFitter {
 public:
  LineFitter(SignedBytes positions, SignedBytes heights, int tolerance)
      : positions_(positions), heights_(heights), tolerance_(tolerance) {}

  // Nothing when a polyline has too few vertices for this tolerance.
  std::optional<Polyline> fit(int last_point) {
    if (last_point > 0 && !poly_fit_split(0, last_point, 0)) return std::nullopt;
    set_last_vertex(last_point);
    poly_directions(line_);
    return line_;
  }

 private:
  // Heights in 256ths of a pixel.
  struct Band {
    int lower = 0;
    int upper = 0;
  };

  void set_last_vertex(int point) {
    line_.position[line_.last] = positions_[point];
    line_.height[line_.last] = heights_[point];
  }

  bool add_segment_from(int point) {
    if (line_.vertices() == Polyline::max_vertices) return false;
    set_last_vertex(point);
    ++line_.last;
    return true;
  }

  Band band_at(int point, int from, int to, int slope, int direction) const {
    const int width = secant_of(direction) * tolerance_;
    const int upper = 256 * heights_[from] + slope * (positions_[point] - positions_[from]) + (width >> 8);
    const Band band{upper - (width >> 7), upper};
    if (std::abs(direction) <= steep_chord) return band;
    // The band around a steep chord is so tall that it would swallow a spike beside either end.
    const auto [low, high] = std::minmax(heights_[from], heights_[to]);
    return {std::max(band.lower, 256 * low - 2 * tolerance_), std::min(band.upper, 256 * high + 2 * tolerance_)};
  }

  bool poly_fit_split(int from, int to, int nesting) {
    if (to - from == 1) return add_segment_from(from);
    if (nesting >= max_nesting) return false;

    const int run = positions_[to] - positions_[from], rise = heights_[to] - heights_[from];
    const int slope = round_div(256 * rise, run), direction = angle_of(run, rise);
    int start = from, farthest = from;
    int excess = 0;  // of the farthest point: positive above the band, negative below
    for (int point = from + 1; point < to; ++point) {
      const Band band = band_at(point, from, to, slope, direction);
      const int height = 256 * heights_[point];
      const int outside = height - std::clamp(height, band.lower, band.upper);
      const bool changes_side = (outside > 0 && excess < 0) || (outside < 0 && excess > 0);
      if (changes_side) {
        if (!poly_fit_split(start, farthest, nesting + 1)) return false;
        start = farthest;
      }
      if (changes_side || std::abs(outside) > std::abs(excess)) {
        farthest = point;
        excess = outside;
      }
    }
    if (excess == 0) return add_segment_from(from);
    return poly_fit_split(start, farthest, nesting + 1) && poly_fit_split(farthest, to, nesting + 1);
  }

  SignedBytes positions_;
  SignedBytes heights_;
  int tolerance_;
  Polyline line_;
};

// From one end up to where the ink touches the side, takes the smallest height so far off each vertex.
void subtract_running_minimum(Polyline& line, int span, int start, int step) {
  int minimum = span;
  for (int k = start; k >= 0 && k <= line.last && line.height[k] != 0; k += step) {
    minimum = std::min<int>(minimum, line.height[k]);
    line.height[k] = static_cast<std::int8_t>(line.height[k] - minimum);
  }
}

}  // namespace

int secant_of(int degrees) { return secants[std::min(std::abs(degrees), 89)]; }

void poly_fit(Profile& profile, int tolerance) {
  std::array<std::int8_t, max_glyph_size> rows;
  std::iota(rows.begin(), rows.end(), 0);
  for (tolerance = std::max(tolerance, min_tolerance);; tolerance = 4 * tolerance / 3) {
    if (const auto line = LineFitter(rows, profile.values, tolerance).fit(std::max(profile.length - 1, 0))) {
      profile.fine = *line;
      return;
    }
  }
}

void poly_fit2(EdgeProfile& profile, int tolerance) {
  const Polyline& fine = profile.fine;
  profile.coarse = LineFitter(fine.position, fine.height, tolerance).fit(fine.last).value_or(fine);
}

void poly_fit_fine(Profile& profile) { poly_fit(profile, fine_tolerance(profile)); }
void poly_fit_coarse(EdgeProfile& profile) { poly_fit2(profile, 2 * fine_tolerance(profile)); }

void poly_derive(EdgeProfile& profile) {
  Polyline& depth = profile.depth = profile.fine;
  subtract_running_minimum(depth, profile.span, 0, 1);
  subtract_running_minimum(depth, profile.span, depth.last, -1);
  poly_directions(depth);

  Polyline& envelope = profile.envelope = profile.fine;
  for (int k = 0; k <= envelope.last; ++k)
    envelope.height[k] = static_cast<std::int8_t>(envelope.height[k] - depth.height[k]);
  poly_directions(envelope);
}

int poly_is_straight(const Profile& profile, int from, int to) {
  const Polyline& line = profile.fine;
  const int run = line.distance(from, to);
  if (to - from < 2) return run;
  const int slope = round_div(256 * (line.height[to] - line.height[from]), run);
  const int limit = (fine_tolerance(profile) * secant_of(line.chord(from, to))) >> 7;
  for (int k = from + 1; k < to; ++k)
    if (std::abs(256 * (line.height[k] - line.height[from]) - slope * line.distance(from, k)) > limit) return 0;
  return run;
}

}  // namespace zelk::style
