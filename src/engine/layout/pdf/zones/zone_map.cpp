// Paints the map: ink first, then the lines over it.
#include "engine/layout/pdf/zones/zone_map.h"

#include <algorithm>

#include "engine/geometry/measure/render.h"
#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "host/base/arithmetic.h"
#include "host/page/pdf_info.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// The values of sts_PdfProcMode with which every image placed on the page is a graphic, even a blank one.
constexpr int first_picture_mode = 3;
constexpr int last_picture_mode = 4;

// Rounds outwards, so that a cell touched by a single pixel counts. With cells of 8 pixels, 5 to
// 17 gives cells 0 to 3, the end not included.
tagRECT cells_under(const tagRECT& pixels) {
  return {pixels.left / cell_size, pixels.top / cell_size, ceil_div(pixels.right, cell_size),
          ceil_div(pixels.bottom, cell_size)};
}

void draw_outlines_into_bitmap(const POLY_BASE_LIST& nodes, PIXELS& bitmap) {
  for (const POLY_BASE& node : nodes) {
    // A rule outline is left out here, since lines get marks of their own, but its children are
    // still visited.
    if (node.is_step() && !is_rule_outline(node))
      node.as<POLY_STEP>()->put_contour(node.box.left, node.box.top, bitmap);
    draw_outlines_into_bitmap(node.children, bitmap);
  }
}

// A byte of the bitmap is as wide as a cell.
void mark_ink_cells(const PIXELS& bitmap, CellMap& map) {
  for (int y = 0; y < bitmap.y_size(); ++y) {
    const std::uint8_t* bytes = bitmap.row(y);
    const std::span<Cell> cells = map.row(y / cell_size);
    // One inked pixel in one of the cell's rows is enough. The map is the image's width rounded up
    // to whole cells, so the index stays within the bitmap's row.
    for (std::size_t x = 0; x < cells.size(); ++x) {
      if (bytes[x] != 0) cells[x].set(CellBit::graphics);
    }
  }
}

void mark_pdf_bitmap_cells(const CPage& page, CellMap& map) {
  for (const PDBITMAP& bitmap : TransOr2Ocr_PDFINFO_BITMAPS(page, ImfGetBitmapsFromPdfInfo(page.GetPdfInfo()))) {
    map.set(cells_under(bitmap.bounds()), CellBit::graphics);
  }
}

// With `clear_graphics` the line's cells stop counting as ink, and
// clear_line_marks_near_graphics() does not take the line for part of a drawing on account of its
// own cells.
void mark_line_cells(const tagRECT& pixels, CellMap& map, bool clear_graphics) {
  map.set(map.cells_touched(pixels), ruled_bit);
  if (clear_graphics) map.set(map.cells_touched(pixels), CellBit::graphics, false);
}

// The edges of `frame`, each widened by `before` to the left and up, and by `after` to the right and down.
void mark_edge_cells(const tagRECT& frame, int before, int after, CellMap& map, bool clear_graphics) {
  const auto [left, top, right, bottom] = frame;
  for (const tagRECT& edge : {tagRECT{left, top, right, top}, tagRECT{left, bottom, right, bottom},
                              tagRECT{left, top, left, bottom}, tagRECT{right, top, right, bottom}}) {
    mark_line_cells({edge.left - before, edge.top - before, edge.right + after, edge.bottom + after}, map,
                    clear_graphics);
  }
}

// An upright stroke in the midst of text divides nothing, unless that text is turned too.
bool line_inside_text_zone(const CPage& page, const RULE_LINE& line) {
  constexpr int min_clearance = 30;
  const tagRECT box = to_rect(line.box);
  int in_turned_text = 0;
  int in_text = 0;
  for (const CZone& zone : page.ocr_zones()) {
    int& length = zone.type == ZONETYPE::vertical_text || is_turned_text(zone.type) ? in_turned_text : in_text;
    for (const tagRECT& rect : zone.rects()) {
      const bool reaches_round = rect.left < box.left - min_clearance && rect.right > box.right + min_clearance;
      if (reaches_round) length += std::max(rect.v_overlap(box), 0);
    }
  }
  const int max_of_line = 2 * box.height() / 3;
  return in_text > max_of_line && in_turned_text <= max_of_line;
}

tagRECT stroke_of(const RULE_LINE& line) {
  // Upright lines are transposed, worked out as flat ones and turned back, so one formula serves
  // both. It relies on the start not lying beyond the end along the line.
  const bool upright = runs_upright(line);
  const I2COORD start = upright ? line.start.truncated().transposed() : line.start.truncated();
  const I2COORD end = upright ? line.end.truncated().transposed() : line.end.truncated();
  const int width = std::max(round_to_int(line.width), 1);
  // The halves add up to the full width: a level line of width 3 at y = 50 covers 49 to 52, the
  // end not included. A slanting one gets the whole band between its ends.
  const tagRECT flat{start.x - 1, std::min(start.y, end.y) - width / 2, end.x + 1,
                     std::max(start.y, end.y) + (width + 1) / 2};
  return upright ? flat.transposed() : flat;
}

void mark_rule_line_cells(const CPage& page, const POLY_BASE_LIST& tree, CellMap& map) {
  for_each_region(tree, [&](const POLY_REGN& region) {
    for (const RULE_LINE& line : region.lines) {
      // An upright line within text is marked too, but leaves ink in place. Outside the saved
      // zones, clear_line_marks_near_graphics() then drops its mark wherever there is such ink.
      mark_line_cells(stroke_of(line), map, !runs_upright(line) || !line_inside_text_zone(page, line));
    }
    if (region.type != REGN_TYPE::BOXR) return;
    const int thickness = std::max(frame_thickness(region), 1);
    mark_edge_cells(to_rect(region.box), thickness / 2, (thickness + 1) / 2, map, true);
  });
}

// A straight stroke of a drawing must not cut it in two; the lines of a table still do.
void clear_line_marks_near_graphics(CellMap& map, const ValueMap& covered) {
  for (int y = 0; y < map.height(); ++y) {
    for (int x = 0; x < map.width(); ++x) {
      if (!map.at(x, y).has(ruled_bit) || covered.at(x, y)) continue;
      // The square of 3 by 3 cells includes the cell itself. Only ruled bits change while graphics
      // bits are counted, so the order of the scan has no effect.
      if (count_cells(map, {x - 1, y - 1, x + 2, y + 2}, CellBit::graphics) > 0) map.set(x, y, ruled_bit, false);
    }
  }
}

}  // namespace

CellMap build_pdf_zone_map(const POLY_BASE_LIST& tree, const CPage& page, const PIXELS& image,
                           std::span<const CZone> saved_zones) {
  CellMap map({ceil_div(image.x_size(), cell_size), ceil_div(image.y_size(), cell_size)});
  PIXELS bitmap(image.x_size(), image.y_size(), 1);
  draw_outlines_into_bitmap(tree, bitmap);
  // The contours are only edges; unfilled, the inside of a large dark shape would leave its cells
  // unmarked.
  fill_contour_image(bitmap);
  mark_ink_cells(bitmap, map);
  if (sts_PdfProcMode >= first_picture_mode && sts_PdfProcMode <= last_picture_mode) mark_pdf_bitmap_cells(page, map);

  // Lines must follow all ink and images, which would otherwise set again the graphics bits that
  // are cleared here.
  mark_rule_line_cells(page, tree, map);
  ValueMap covered(map.size());
  for (const CZone& zone : saved_zones) {
    const auto [left, top, right, bottom] = zone.bounds();
    covered.fill(cells_under(zone.bounds()), 1);
    // The last pixel is inside the bounds, hence the 1 taken off: a zone that ends at 80 gets its
    // right edge from 79 to 80. So the marks stay in covered cells and outlast the next step.
    mark_edge_cells({left, top, right - 1, bottom - 1}, 0, 1, map, false);
  }
  clear_line_marks_near_graphics(map, covered);
  return map;
}

std::optional<ValueMap> make_user_zone_mask(const CPage& page, I2COORD cells) {
  bool restricts = page.GetPageDescriptor().graphics == PageDescriptor::Expect::none;
  ValueMap mask(cells);
  if (!restricts) mask.fill(mask.bounds(), 1);
  // Automatic zones write 1 first and the others 0 after them, so a zone with a definite type wins
  // where they overlap. If the page expects no graphics, the mask starts at 0 and only automatic
  // zones open it.
  for (const bool automatic : {true, false}) {
    for (const CZone& zone : page.user_zones()) {
      if ((zone.type == ZONETYPE::automatic) != automatic) continue;
      for (const tagRECT& rect : zone.rects()) mask.fill(cells_under(rect), automatic);
      // Automatic zones alone restrict nothing: on a mask that is 1 everywhere they change no
      // cell, and the answer is empty.
      restricts |= !automatic;
    }
  }
  return restricts ? std::optional(std::move(mask)) : std::nullopt;
}

}  // namespace zelk
