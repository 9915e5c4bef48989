// The colour parse's map covers the page and a block's map only the block, so cells are matched by an offset.

#include "engine/layout/decomp/maps/colour_merge.h"

#include <algorithm>

#include "engine/geometry/region/region.h"
#include "engine/layout/decomp/maps/painting.h"

namespace zelk {
namespace {

using enum CellBit;

// Whether non-text must also be graphics to the colour parse.
INT_THRESHOLD pparse_colour_vetoes_nontext{"pparse_colour_vetoes_nontext", 0};

constexpr Cell ruled_cell = text_area;

// Walks down until a region settles the matter: CGRR, TEXT and CONT regions are painted or cleared
// as a whole and their children are not visited. Any other type is only passed through.
void mark_child_region_graphics(const POLY_BASE& node, CellMap& page) {
  for (const POLY_REGN& region : only<POLY_REGN>(node.children)) {
    if (region.type == REGN_TYPE::CGRR) {
      fill_map_cells(region, page, graphics);
    } else if (region.type == REGN_TYPE::TEXT || region.type == REGN_TYPE::CONT) {
      clear_map_cells(region, page, graphics);
    } else {
      mark_child_region_graphics(region, page);
    }
  }
}

// With a cell to spare on the upper side.
tagRECT cells_along_row(F4COORD start, F4COORD end, float width) {
  // Right and bottom are exclusive, and the clamps keep at least one cell each way. Measured in
  // cells, a level line at height 5.5 and 0.5 wide has its edges at 5.25 and 5.75, which gives top
  // 4 and bottom 6: rows 4 and 5.
  const auto cell_at = [](float pixel) { return static_cast<int>(pixel / cell_size); };
  const int left = std::max(cell_at(start.x), 0);
  const int top = std::max(cell_at(std::min(start.y, end.y) - width / 2) - 1, 0);
  return {left, top, std::max(cell_at(end.x), left + 1),
          std::max(cell_at(std::max(start.y, end.y) + width / 2), top) + 1};
}

// A steep line is transposed, measured as a row and transposed back, so its spare cell falls on
// the left. The start must be the left or upper end, because the ends are not sorted.
tagRECT cells_along(const RULE_LINE& line) {
  const F4COORD run = line.end - line.start;
  if (run.x > run.y) return cells_along_row(line.start, line.end, line.width);
  return cells_along_row(line.start.transposed(), line.end.transposed(), line.width).transposed();
}

void mark_frame(const I2BOX& box, CellMap& page) {
  constexpr int thickness = 2;
  // Adding cell_size - 1 takes in a last cell that is only partly covered, as right and bottom are
  // exclusive.
  const auto [left, top, right, bottom] =
      tagRECT{page.column_of(box.left), page.row_of(box.top), page.column_of(box.right + cell_size - 1),
              page.row_of(box.bottom + cell_size - 1)};
  for (const tagRECT& side : {tagRECT{left, top, right, top + thickness},
                              {left, bottom - thickness, right, bottom},
                              {left, top, left + thickness, bottom},
                              {right - thickness, top, right, bottom}}) {
    page.fill(paintable_part(side, page), ruled_cell);
  }
}

}  // namespace

// The order matters: the parse's cells are copied first, then child regions correct their graphics
// bits, and rule lines and the frame go on top. A colour map with too few bytes for the page, such
// as an empty one, gives a blank map instead of being read past its end.
CellMap mirror_color_map(const POLY_REGN& block, std::span<const std::uint8_t> colour_map, I2COORD page_cells) {
  CellMap page(page_cells);
  if (colour_map.size() < page.cells().size()) return page;

  for_each_interior_run(block, page, [&](const tagRECT& run) {
    // Clipped first, because the index into colour_map is computed row by row from page
    // coordinates.
    const tagRECT inside = run & page.bounds();
    for (int x = inside.left; x < inside.right; ++x) {
      page.put(x, inside.top, Cell::from_bits(colour_map[inside.top * page.width() + x]));
    }
  });
  mark_child_region_graphics(block, page);
  for (const RULE_LINE& line : block.lines) page.fill(paintable_part(cells_along(line), page), ruled_cell);
  if (block.type == REGN_TYPE::BOXR) mark_frame(block.box, page);
  return page;
}

// Takes `mirrored` by value because it is used up as scratch: an occupied cell clears the graphics
// bit in the 3 by 3 cells around it, so neighbours visited later, to the right and below, are not
// coloured.
void copy_color_map_QORIN_new(CellMap& map, CellMap mirrored) {
  constexpr Cell occupied{text, picture, text_area};

  // A block that starts at page cell (10, 4) finds the match of its own cell (2, 1) at (12, 5).
  const I2COORD offset = map.origin() / cell_size;
  for (int y = 0; y < map.height() && offset.y + y < mirrored.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) {
      const bool is_coloured = mirrored.at(offset.x + x, offset.y + y).has(graphics);
      // The veto leaves text, picture and text_area alone, so it cannot change the test for
      // occupied cells below.
      if (pparse_colour_vetoes_nontext && !is_coloured) map.set(x, y, {undecided, noise, graphics, bridged}, false);
      if (map.at(x, y).has_any(occupied)) {
        mirrored.set(paintable_part({x - 1, y - 1, x + 2, y + 2}, map).moved(offset.x, offset.y), graphics, false);
      } else if (is_coloured && !map.at(x, y).has(horizontal)) {
        map.set(x, y, graphics);
      }
    }
  }
}

// Here the parse's noise overrules the block's own text, unlike graphics in
// copy_color_map_QORIN_new, which yields to it. Bits not named, such as picture, are kept.
void copy_noise_as_graphics_cells(CellMap& map, const CellMap& mirrored) {
  const I2COORD offset = map.origin() / cell_size;
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) {
      if (!mirrored.at(offset.x + x, offset.y + y).has(noise)) continue;
      map.put(x, y, map.at(x, y).without({text, text_area, horizontal}) | graphics);
    }
  }
}

}  // namespace zelk
