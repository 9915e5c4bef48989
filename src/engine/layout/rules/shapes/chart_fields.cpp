#include "engine/layout/rules/shapes/chart_fields.h"

#include <algorithm>
#include <cstdint>
#include <cstdlib>
#include <tuple>

#include "engine/layout/outlines/metrics.h"
#include "host/image/text_measures.h"

namespace zelk {
namespace {

double hull_area(std::vector<I2COORD> points) {
  std::ranges::sort(points, {}, [](I2COORD point) { return std::tuple(point.x, point.y); });
  std::int64_t doubled_area = 0;
  for (const int side : {1, -1}) {
    std::vector<I2COORD> hull;
    for (const I2COORD point : points) {
      while (hull.size() > 1 && side * (hull.back() - hull.end()[-2]).cross(point - hull.back()) <= 0) hull.pop_back();
      hull.push_back(point);
    }
    for (std::size_t i = 1; i < hull.size(); ++i) doubled_area += side * hull[i - 1].cross(hull[i]);
  }
  return static_cast<double>(doubled_area) / 2;
}

// As a box, a diamond and an oval are, but not the space that an arrow encloses on its way back.
bool is_convex(const POLY_STEP& opening) {
  constexpr double min_fill = 0.96;
  return std::abs(opening.area) >= min_fill * hull_area(opening.points());
}

I2BOX content_box(const POLY_STEP& opening) {
  I2BOX box;
  for (const POLY_BASE& content : opening.children) box |= content.box;
  return box;
}

}  // namespace

std::vector<ChartField> chart_fields(POLY_STEP& outline, int dpi) {
  constexpr double max_fill = 0.85;  // of its box; a lone frame and a table take up more
  if (outline.levels < 2 || outline.area < 0 || outline.area > max_fill * outline.box.area() ||
      evaluate_linewidth_metric(outline) > dpi / 30) {
    return {};
  }
  std::vector<ChartField> fields;
  std::vector<I2BOX> rectangles;
  std::vector<tagRECT> letters;
  bool has_field = false;
  for (POLY_STEP& opening : only<POLY_STEP>(outline.children)) {
    if (opening.children.empty()) continue;
    for (const POLY_BASE& letter : opening.children) {
      if (letter.box.height() > dpi / 3) return {};  // A drawing.
      if (letter.box.height() > dpi / 30) letters.push_back(to_rect(letter.box));
    }
    const bool is_field = opening.children.size() > 1 && is_convex(opening);
    if (is_field && fills_its_box(opening)) {
      // Fields that share a wall are the cells of a table, whatever its outline.
      const I2BOX reach = opening.box.grown(dpi / 20, dpi / 20);
      if (std::ranges::any_of(rectangles, [&](const I2BOX& other) { return other.overlaps(reach); })) return {};
      rectangles.push_back(opening.box);
    }
    has_field |= is_field;
    fields.push_back({&opening, is_field ? opening.box : content_box(opening)});
  }
  // A small ring may go round a word of the text.
  const bool is_small = fields.size() == 1 && outline.box.height() <= dpi / 3;
  if (!has_field || is_small || 2 * std::ranges::count(stand_in_words(letters), true) < std::ssize(letters)) return {};
  return fields;
}

}  // namespace zelk
