/*
 * Marks in a small map the cells where the page's colour changes, then takes long straight edges
 * out again. make_edge_image fills the map and gives it the resolution by which
 * remove_lines_from_map measures lines, so filling comes first. Lines found in the map and
 * outlines handed in are both erased through erase_map_line, which clears a single bit in each
 * cell.
 */
#include "engine/colour/parse/edge_map.h"

#include <algorithm>
#include <cstdlib>

#include "engine/colour/colour_debug.h"
#include "engine/colour/palette/index_filters.h"
#include "host/base/arithmetic.h"
#include "host/image/image_ops.h"
#include "host/image/line_search.h"

namespace zelk {
namespace {

BOOL_THRESHOLD cpparse_displayedgeimage{"cpparse_displayedgeimage", false};  // draws a debug picture

// With each cell from `from` up to `to` go the `thickness` - 1 cells before it in the direction `across`.
void erase_map_line(I2COORD from, I2COORD to, int thickness, I2COORD across, CImage& map) {
  const I2COORD vector = to - from;
  // At least one step, so a line whose ends coincide still clears its start. Stepping along the
  // longer side leaves no gaps: from (0,0) to (4,2) x runs from 0 to 3, and the end itself is left
  // out.
  const int steps = std::max({std::abs(vector.x), std::abs(vector.y), 1});
  for (int step = 0; step < steps; ++step) {
    const double share = static_cast<double>(step) / steps;
    const I2COORD cell = from + I2COORD(round_to_int(share * vector.x), round_to_int(share * vector.y));
    for (int back = 0; back < thickness; ++back) {
      const auto [x, y] = cell - across * back;
      if (map.contains(x, y)) map.row(y)[x] &= static_cast<std::uint8_t>(~colour_edge_cell);
    }
  }
}

// A few spare pixels would make a halving skip a row here and there.
int length_to_shrink(int length, int cells) {
  // 1701 pixels onto 850 cells give a ratio of 2.001, so 1700 are used and the last is dropped;
  // 1720 pixels stay whole.
  const double ratio = static_cast<double>(length) / cells;
  return ratio > 2 && ratio < 2.01 ? 2 * cells : length;
}

}  // namespace

void make_edge_image(const CImage& edges, CImage& map) {
  if (cpparse_displayedgeimage) display_pixels_image(edges, nullptr, "edge_image");
  const ImageSize cells{map.width() - 2, map.height() - 2};
  const tagRECT area{0, 0, length_to_shrink(edges.width(), cells.width),
                     length_to_shrink(edges.height(), cells.height)};
  CImage shrunk;
  // Nearest keeps the pixel values unmixed, which the exact comparison below relies on. On failure
  // the map stays as it was.
  if (!shrunk.GetImageArea(edges, &area, &cells, Stretch::nearest)) return;
  map.set_resolution(shrunk.resolution());
  for (int y = 0; y < cells.height; ++y) {
    for (int x = 0; x < cells.width; ++x) {
      if (shrunk.row(y)[x] == colour_edge_value) map.row(y)[x] = colour_edge_cell;
    }
  }
}

void remove_lines_from_map(CImage& map) {
  if (map.empty()) return;
  CImage marked = ImageCutThreshold(map, 1);
  ImageInvert(marked);

  // A line is at least a fifth of an inch long and at most as thick.
  const auto erase_lines = [&](LineDirection direction, I2COORD across, int cells_along, int cells_across) {
    const LineLimits limits{.min_length = cells_along / 5, .max_width = cells_across / 5};
    // The search reads the copy, not the map being erased, so a horizontal line is still found
    // whole after the vertical ones that cross it are gone.
    for (const RECLINE& line : ImgSearchLine(marked, nullptr, direction, limits)) {
      // The line is taken to run through the middle of its thickness: at width 5, erasing starts 2
      // cells beyond it and goes back over 5, from +2 to -2.
      const I2COORD to_far_side = across * ((line.width - 1) / 2);
      erase_map_line(I2COORD(line.start.x, line.start.y) + to_far_side, I2COORD(line.end.x, line.end.y) + to_far_side,
                     line.width, across, map);
    }
  };
  const Resolution per_inch = map.resolution();
  erase_lines(LineDirection::vertical, {1, 0}, per_inch.y, per_inch.x);
  erase_lines(LineDirection::horizontal, {0, 1}, per_inch.x, per_inch.y);
}

void erase_outline_from_map(const POLY_VECT& outline, CImage& map) {
  constexpr int edge_thickness = 2;
  // Each edge leaves out its end cell, which the next edge clears as its start.
  for (const PolygonEdge edge : outline.edges()) {
    const I2COORD across = edge.vector.x > edge.vector.y ? I2COORD(1, 0) : I2COORD(0, 1);
    erase_map_line(edge.from, edge.to(), edge_thickness, across, map);
  }
}

}  // namespace zelk
