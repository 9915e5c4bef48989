// Draws outlines from corner to corner.

#include "engine/geometry/measure/plot.h"

#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/outline/vertex_polygon.h"

namespace zelk {
namespace {

// Cuts the corners by this much, which tells apart outlines that touch.
DOUBLE_THRESHOLD polygon_corner_offset{"_polygon_corner_offset", 0.0};

std::vector<F4COORD> corners_of(const POLY_STEP& outline) {
  std::vector<F4COORD> corners;
  for (const OutlineStep step : outline.steps()) {
    // Going east and then south at (10, 10), the turn is (-1, 1), which points into the bend; an
    // offset of 0.25 would move the corner to (9.75, 10.25).
    const I2COORD turn = outline.step(step.index) - outline.step((step.index + outline.count - 1) % outline.count);
    if (turn != I2COORD())
      corners.push_back(F4COORD(step.from()) + F4COORD(turn) * static_cast<float>(polygon_corner_offset));
  }
  return corners;
}

}  // namespace

void plot_polygon(const POLY_BASE& outline, MANWIN& window, MW_COLOR colour) {
  // A node of neither kind below draws nothing but still sets the pen, and pen and brush are not
  // put back afterwards.
  window.pen_color(colour);
  if (const auto* chain = outline.as<POLY_STEP>()) {
    window.brush_color(MW_COLOR::none);
    window.polygon(corners_of(*chain));
  } else if (const auto* polygon = outline.as<POLY_VECT>()) {
    for (const PolygonEdge edge : polygon->edges()) window.line(edge.from, edge.to());
  }
}

void plot_full_polygon(const POLY_BASE& outline, MANWIN& window, MW_COLOR colour) {
  for_each_in_tree(outline, [&](const POLY_BASE& node) { plot_polygon(node, window, colour); });
}

void plot_rainbow_polygon(const POLY_BASE& outline, MANWIN& window, MW_COLOR colour) {
  plot_polygon(outline, window, colour);
  // The remainder keeps the colour's value below MW_COLOR::none and goes back to 0 after the last
  // one. It is worked out once, so siblings share a colour.
  const auto next = static_cast<MW_COLOR>((static_cast<int>(colour) + 1) % static_cast<int>(MW_COLOR::none));
  for (const POLY_BASE& child : outline.children) plot_rainbow_polygon(child, window, next);
}

}  // namespace zelk
