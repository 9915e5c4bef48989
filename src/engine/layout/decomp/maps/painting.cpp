// Turns contours, polygons and boxes into cells.

#include "engine/layout/decomp/maps/painting.h"

#include <cstdlib>

#include "engine/layout/outlines/metrics.h"

namespace zelk {
namespace {

// Only a clump that stands firmly in a line and is more than a blob vouches for the size of the text.
INT_THRESHOLD pparse_sized_text_min_vote{"pparse_sized_text_min_vote", 2};
DOUBLE_THRESHOLD pparse_sized_text_min_perimeter{"pparse_sized_text_min_perimeter", 1.5};

// A line of cells that touch along their sides; `from` itself is left out.
void mark_cell_line(I2COORD from, I2COORD to, CellMap& map, Cell bits) {
  const int dx = std::abs(to.x - from.x);
  const int dy = std::abs(to.y - from.y);
  // `error` is dy times the columns walked less dx times the rows walked, so it is 0 on the ideal
  // line, and each turn takes the step that leaves it nearer to 0. From (0,0) to (2,1) it goes 1,
  // -1, 0 and marks (1,0), (1,1) and (2,1).
  for (int error = 0; from != to;) {
    const int across = std::abs(error + dy);
    const int down = std::abs(error - dx);
    if (across < down || (across == down && dx >= dy)) {
      from.x += to.x > from.x ? 1 : -1;
      error += dy;
    } else {
      from.y += to.y > from.y ? 1 : -1;
      error -= dx;
    }
    map.set(from.x, from.y, bits);
  }
}

tagRECT at_least_one_cell(const tagRECT& range) {
  return {range.left, range.top, std::max(range.right, range.left + 1), std::max(range.bottom, range.top + 1)};
}

// The dots of a leader are painted as large as the text around them, so that they join up.
tagRECT clump_cells(const CLUMP& clump, const CellMap& map) {
  const POLY_BASE* first = clump.first_outline();
  if (!clump.flag(CLUMP_FLAGS::row_repeat_run) || (first && first->flag(POLY_FLAGS::rule_piece))) {
    return cells_under(clump.box, map);
  }
  const int band = clump.band_bottom - clump.band_top;
  return at_least_one_cell(map.cells_up_to(to_rect(clump.box).grown(band, band)));
}

// A value of 0 stands for no vote: paint_clump_cells then leaves the value map as it is.
int text_painting_value(const CLUMP& clump) {
  const bool is_sure = evaluate_textline_metric(clump) >= pparse_sized_text_min_vote &&
                       clump.evaluate_perimeter_metric() > pparse_sized_text_min_perimeter;
  return is_sure ? evaluate_neighbour_metric(clump) : 0;
}

}  // namespace

// Marks only the cells that the contour passes through, not those it encloses. With Contours::all
// it calls itself for the children, at every depth.
void mark_map_cells(const POLY_STEP& outline, CellMap& map, Cell bits, Contours contours, Paint paint) {
  const bool set = paint == Paint::set;
  for (const OutlineStep step : outline.steps()) map.set(map.column_of(step.x), map.row_of(step.y), bits, set);
  if (contours == Contours::outer) return;
  for (const POLY_STEP& child : only<POLY_STEP>(outline.children)) mark_map_cells(child, map, bits, contours, paint);
}

void fill_map_cells(const POLY_VECT& polygon, CellMap& map, Cell bits) {
  for_each_interior_run(polygon, map, [&](const tagRECT& run) { map.set(run, bits); });
}

void clear_map_cells(const POLY_VECT& polygon, CellMap& map, Cell bits) {
  for_each_interior_run(polygon, map, [&](const tagRECT& run) { map.set(run, bits, false); });
}

void mark_polygon_edge_cells(const POLY_VECT& polygon, CellMap& map, Cell bits) {
  // mark_cell_line leaves out the cell it starts from, so the first one is marked here. Every
  // later edge starts in a cell that the edge before it has marked.
  map.set(map.column_of(polygon.start.x), map.row_of(polygon.start.y), bits);
  for (const PolygonEdge edge : polygon.edges()) {
    mark_cell_line(map.cell_of(edge.from), map.cell_of(edge.to()), map, bits);
  }
}

// A side longer than a cell loses a pixel at both ends before it is rounded out to whole cells.
// With cells of 8 pixels and the map's origin at 0, a box from 7 to 17 shrinks to 8 to 16 and
// covers column 1 alone; unshrunk it would cover columns 0 to 2. A box without width on a cell's
// border would give an empty range, which at_least_one_cell widens to one.
tagRECT cells_under(const I2BOX& box, const CellMap& map) {
  const I2BOX core = box.grown(box.width() > cell_size ? -1 : 0, box.height() > cell_size ? -1 : 0);
  return at_least_one_cell({map.column_of(core.left), map.row_of(core.top), map.column_of(core.right + cell_size - 1),
                            map.row_of(core.bottom + cell_size - 1)});
}

tagRECT paintable_part(const tagRECT& range, const CellMap& map) {
  return range & tagRECT{0, 0, map.width() - 1, map.height() - 1};
}

void paint_clump_cells(const CLUMP& clump, MAP_TYPE kind, int value, ClumpCover cover, TTBK_INFO& maps, Paint paint) {
  const bool is_text = kind == MAP_TYPE::text;
  Cell bits = cell_of_kind(kind);
  if (is_text) bits |= clump.flag(CLUMP_FLAGS::vertical_text) ? CellBit::vertical : CellBit::horizontal;

  if (is_text || cover == ClumpCover::box_and_contours) {
    const tagRECT range = paintable_part(clump_cells(clump, maps.kinds), maps.kinds);
    maps.kinds.set(range, bits, paint == Paint::set);
    if (is_text && value != 0) {
      // The first value is taken as it is, and each later one is averaged in, rounded up: 10 and
      // then 13 give 12. Later clumps thus weigh more, and the order of painting matters.
      // Paint::clear does not undo this, so a caller that clears should pass 0.
      maps.values.for_each(range, [&](std::uint8_t& cell) {
        cell = static_cast<std::uint8_t>(std::clamp(cell == 0 ? value : (cell + value + 1) / 2, 0, max_text_value));
      });
    }
  }
  if (!is_text || cover == ClumpCover::box_and_contours) {
    for (const POLY_STEP& outline : only<POLY_STEP>(clump.outlines)) {
      mark_map_cells(outline, maps.kinds, bits, Contours::all, paint);
    }
  }
}

// Asks for no earlier paint to be cleared. A caller that changes a kind sees to that itself, as
// decide_small_noise does with the noise contours.
void paint_clump_as(CLUMP& clump, MAP_TYPE kind, TTBK_INFO& maps, ClumpCover cover) {
  clump.set_map_type(kind);
  paint_clump_cells(clump, kind, kind == MAP_TYPE::text ? text_painting_value(clump) : 0, cover, maps);
}

}  // namespace zelk
