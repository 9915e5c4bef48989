/*
 * Two independent passes turn an outline into a rectangle, and both describe a side by a single
 * coordinate. The geometric pass cuts the polygon into four runs of edges at its extreme vertices,
 * then averages the long edges of each run twice, the second time without outliers. The pixel pass
 * reads a few scan lines around each side and picks the one where the colour stops. Upright sides
 * go through the same code as level ones, by swapping axes.
 */
#include "engine/colour/zones/rectangle_fit.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>
#include <vector>

#include "engine/colour/parse/box_regions.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// In the order in which a polygon of positive area runs along them.
enum Side { left_side, bottom_side, right_side, top_side, side_count };
using SidePositions = std::array<int, side_count>;

// A side ends where the next one in the enum begins, so the order of the table must match the
// enum.
struct SideCourse {
  I2COORD heading;
  I2COORD first_corner;  // the direction in which it lies
};
constexpr std::array<SideCourse, side_count> side_courses{
    {{{0, 1}, {-1, -1}}, {{1, 0}, {-1, 1}}, {{0, -1}, {1, 1}}, {{-1, 0}, {1, -1}}}};

bool is_upright(int side) { return side == left_side || side == right_side; }
int position_across(int side, I2COORD point) { return is_upright(side) ? point.x : point.y; }
int extent_across(int side, const SidePositions& sides) {
  return is_upright(side) ? sides[right_side] - sides[left_side] : sides[bottom_side] - sides[top_side];
}

class SideWalk {
 public:
  explicit SideWalk(const POLY_VECT& polygon) : polygon_(polygon), vertices_(polygon.vertices()) {
    for (int side = 0; side < side_count; ++side) {
      const auto reach = [&](I2COORD vertex) { return vertex.dot(side_courses[side].first_corner); };
      // The corner is the vertex that lies farthest along the diagonal. For the top left one, (20,
      // 15) scores -35 and beats (10, 30) with -40.
      corners_[side] = static_cast<int>(std::ranges::max_element(vertices_, {}, reach) - vertices_.begin());
    }
  }

  // Halfway between its two corners.
  SidePositions rough_positions() const {
    SidePositions positions;
    for (int side = 0; side < side_count; ++side) {
      const auto at = [&](int corner) { return position_across(side, vertices_[corners_[corner % side_count]]); };
      positions[side] = (at(side) + at(side + 1)) / 2;
    }
    return positions;
  }

  // The mean position of the side's long edges, of those whose position `counts`.
  template <class Test>
  std::optional<int> mean_position(int side, Test counts) const {
    constexpr int min_length = 17;
    std::int64_t sum = 0, weight = 0;
    for (int edge = corners_[side]; edge != corners_[(side + 1) % side_count]; edge = (edge + 1) % polygon_.count) {
      // Signed progress along the side: edges that run back or straight across come out negative
      // or zero and drop out with the short ones.
      const int length = polygon_.step(edge).dot(side_courses[side].heading);
      const int position = position_across(side, vertices_[edge] + polygon_.step(edge) / 2);
      if (length < min_length || !counts(position)) continue;
      sum += std::int64_t{position} * length;
      weight += length;
    }
    // Longer edges weigh more, and half the weight is added to round. Lengths 100 at 10 and 60 at
    // 15 give (1900 + 80) / 160 = 12. Without a usable edge there is no mean.
    return weight > 0 ? std::optional<int>((sum + weight / 2) / weight) : std::nullopt;
  }

 private:
  const POLY_VECT& polygon_;
  const std::vector<I2COORD> vertices_;
  std::array<int, side_count> corners_;  // the vertex at which each side begins
};

// The means along one line of pixels.
struct ScanLine {
  int difference;  // from the colour looked for
  int luminance;
};

ScanLine scan_line_color_match(const CImage& image, const tagRECT& line, RGB8 target) {
  CImage pixels;
  if (!pixels.ConvertImageArea(image, 24, &line)) return {0, 0};
  std::int64_t difference = 0, luminance = 0;
  for (int y = 0; y < pixels.height(); ++y) {
    for (int x = 0; x < pixels.width(); ++x) {
      const auto [red, green, blue] = RGB8::from_packed(pixels.GetPixel(x, y));
      difference += std::abs(red - target.red) + std::abs(green - target.green) + std::abs(blue - target.blue);
      // The weights add up to 256, which the final division takes out again.
      luminance += 77 * red + 150 * green + 29 * blue;
    }
  }
  const std::int64_t count = pixels.bounds().area();
  return {static_cast<int>(difference / count), static_cast<int>(luminance / (256 * count))};
}

// The last line of the colour, seen from its inside. None when the lines hardly differ.
std::optional<int> find_color_edge(const std::vector<ScanLine>& lines) {
  constexpr int min_contrast = 30;
  constexpr int min_luminance_step = 21;
  if (lines.empty()) return std::nullopt;
  const auto worst = std::ranges::max_element(lines, {}, &ScanLine::difference);
  // The colour may lie on either side of the worst line. The lines up to it are tried first, and
  // those after it only if the contrast there is too low.
  auto best = std::ranges::min_element(lines.begin(), worst + 1, {}, &ScanLine::difference);
  if (worst->difference - best->difference < min_contrast) {
    best = std::ranges::min_element(worst, lines.end(), {}, &ScanLine::difference);
  }
  const int contrast = worst->difference - best->difference;
  if (contrast < min_contrast) return std::nullopt;

  const int end = static_cast<int>(lines.size()) - 1;
  const auto matches = [&](int line) { return std::abs(lines[line].difference - best->difference) <= contrast / 10; };
  int first = static_cast<int>(best - lines.begin()), last = first;
  while (first > 0 && matches(first - 1)) --first;
  while (last < end && matches(last + 1)) ++last;
  if (first == 0) return last;
  if (last == end) return first;

  // The colour is only a stripe here, perhaps the blend of two others.
  const int step = lines[last].luminance - lines[first].luminance;
  const int midway = (lines[first].luminance + lines[last].luminance) / 2;
  // Luminances 40, 60, 150, 200 have their midpoint at 120, so the third line is taken. With too
  // small a step, the middle of the stripe has to do.
  for (int line = first + 1; line < last && std::abs(step) >= min_luminance_step; ++line) {
    if (step > 0 ? lines[line].luminance > midway : lines[line].luminance < midway) return line;
  }
  return (first + last) / 2;
}

int refined_side(const CImage& image, const I2BOX& rectangle, Side side, int position, RGB8 colour) {
  constexpr int reach = 4;
  constexpr int corner_clearance = 5;
  const auto seen = [&](const tagRECT& rect) { return is_upright(side) ? rect.transposed() : rect; };
  const tagRECT box = seen(to_rect(rectangle));
  const int limit = seen(image.bounds()).bottom;
  if (position < 0 || position > limit) return position;

  // Keeps rounded corners out of the means. In a box narrower than twice the clearance the two
  // ends cross, and the sorting keeps the stretch from being empty: 0 to 6 gives 1 to 5.
  const auto [from, to] = std::minmax({box.left + corner_clearance, box.right - corner_clearance});
  const int first = std::max(position - reach, 0);
  std::vector<ScanLine> lines;
  for (int row = first; row < std::min(position + reach, limit); ++row) {
    lines.push_back(scan_line_color_match(image, seen({from, row, to + 1, row + 1}), colour));
  }
  const std::optional<int> edge = find_color_edge(lines);
  // Right and bottom sides lie one past the last line of the colour, left and top sides on its
  // first line.
  return edge ? first + *edge + (side == right_side || side == bottom_side) : position;
}

}  // namespace

I2BOX fit_region_rectangle(const POLY_VECT& polygon) {
  constexpr int min_tolerance = 16;
  // The walk relies on the direction that a positive area implies.
  if (polygon.area <= 0) return polygon.box;
  const SideWalk walk(polygon);

  // First from the outer fifth of the box, then again from the edges near that estimate.
  const SidePositions rough = walk.rough_positions();
  SidePositions estimate;
  for (int side = 0; side < side_count; ++side) {
    const int inwards = side == left_side || side == top_side ? 1 : -1;
    // Only edges too far inwards are left out. With rough sides at 100 and 400, the left one
    // counts edges at x below 160.
    const std::optional<int> mean = walk.mean_position(
        side, [&](int position) { return inwards * (position - rough[side]) < extent_across(side, rough) / 5; });
    if (!mean) return polygon.box;
    estimate[side] = *mean;
  }
  const auto fitted = [&](Side side) {
    const int tolerance =
        std::max(min_tolerance, static_cast<int>(dblmuldbl(extent_across(side, estimate), cpparse_boxmargin)));
    // Drops what pulled the first mean away. Lengths 400 at 100 and 40 at 150 give 105; with a
    // tolerance of 16 the second edge falls out and the result is 100. If no edge is near, the
    // estimate stands.
    const auto is_near = [&](int position) { return std::abs(position - estimate[side]) < tolerance; };
    return walk.mean_position(side, is_near).value_or(estimate[side]);
  };
  return {fitted(left_side), fitted(top_side), fitted(right_side), fitted(bottom_side)};
}

I2BOX refine_zone_sides(const CImage& image, const I2BOX& rectangle, RGB8 colour) {
  if (image.bits_per_pixel() < 8) return rectangle;
  // Each side is sought from the unrefined rectangle, so the order of the four calls has no
  // effect.
  const auto refined = [&](Side side, int position) { return refined_side(image, rectangle, side, position, colour); };
  return {refined(left_side, rectangle.left), refined(top_side, rectangle.top), refined(right_side, rectangle.right),
          refined(bottom_side, rectangle.bottom)};
}

}  // namespace zelk
