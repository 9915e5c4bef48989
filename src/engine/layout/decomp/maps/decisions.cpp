// A clump is judged by counting the kinds of the cells beside, above and below it.

#include "engine/layout/decomp/maps/decisions.h"

#include <algorithm>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/layout/clumplines/neighbourhood/edges_tunables.h"
#include "engine/layout/decomp/maps/painting.h"
#include "engine/layout/decomp/tunables.h"
#include "engine/layout/outlines/tunables.h"
#include "engine/model/clump/clump.h"

namespace zelk {
namespace {

// So many rows of a separator, of which so many are picture, make it solid.
INT_THRESHOLD pparse_separator_rows{"pparse_separator_rows", 8, {0, 1000}};
INT_THRESHOLD pparse_separator_picture_rows{"pparse_separator_picture_rows", 4};
// How far to the sides a clump looks for text, in its own sizes.
DOUBLE_THRESHOLD pparse_vote_reach{"pparse_vote_reach", 1.5};
DOUBLE_THRESHOLD pparse_vote_far_reach{"pparse_vote_far_reach", 2.0};
// Noise of at most so many cells may still become text, by what surrounds it.
INT_THRESHOLD pparse_small_noise_cells{"pparse_small_noise_cells", 4};
// Undecided neighbours speak for text.
INT_THRESHOLD pparse_undecided_supports_text{"pparse_undecided_supports_text", 1};
INT_THRESHOLD pparse_edge_streak_aspect{"pparse_edge_streak_aspect", 15};  // length over thickness
INT_THRESHOLD pparse_edge_streak_margin{"pparse_edge_streak_margin", 20};  // pixels from the page's edge

constexpr Cell separator_piece{CellBit::undecided, CellBit::noise, CellBit::picture};

bool text_crosses(const CellMap& map, const tagRECT& strip) {
  for (int y = strip.top; y < strip.bottom; ++y) {
    if (count_cells(map, {strip.left - 1, y, strip.right + 1, y + 1}, CellBit::text) == strip.width() + 2) return true;
  }
  return false;
}

bool is_broken_separator(const CellMap& map, const tagRECT& strip) {
  const auto has_piece_in_row = [&](int y) {
    return (map.at(strip.left, y) | map.at(strip.right - 1, y)).has_any(separator_piece);
  };
  const auto in_column = [&](int x, Cell bits) { return count_cells(map, {x, strip.top, x + 1, strip.bottom}, bits); };
  const auto is_mostly_picture = [&](int x) { return in_column(x, CellBit::picture) >= pparse_separator_picture_rows; };
  const auto is_clear = [&](int x) { return in_column(x, separator_piece) == 0; };
  return has_piece_in_row(strip.top) && has_piece_in_row(strip.bottom - 1) && is_mostly_picture(strip.left) &&
         is_mostly_picture(strip.right - 1) && is_clear(strip.left - 1) && is_clear(strip.right) &&
         !text_crosses(map, strip);
}

// The pixels of the box and those within reach of it, as count_map_cells_in_ring takes them.
tagRECT reach_of(const I2BOX& box, double dx, double dy) {
  return {static_cast<int>(box.left - dx), static_cast<int>(box.top - dy), static_cast<int>(box.right + dx - 1),
          static_cast<int>(box.bottom + dy - 1)};
}

bool is_lone_digit(const CLUMP& clump) {
  constexpr I2BOX digit_sizes(15, 25, 30, 50);  // from the smallest to the largest, in pixels
  return digit_sizes.contains(clump.box.size()) && u'0' <= clump.first_char() && clump.first_char() <= u'9';
}

// For a clump with nothing but noise or lines beside it.
bool may_stand_alone(const CLUMP& clump, bool vertical_page) {
  constexpr int max_speck_area = 16;
  const POLY_BASE& outline = *clump.first_outline();
  return (vertical_page || region_of_type(outline.parent, REGN_TYPE::CELL) || is_lone_digit(clump)) &&
         outline.shape_metric() == POLY_SHAPE::smooth && outline.area > max_speck_area;
}

bool is_large_amid_text(const I2BOX& box, const CellCounts& stacked) {
  constexpr int min_cells = 8;
  const I2COORD cells = box.max_corner() / cell_size - box.min_corner() / cell_size;
  return stacked.text > 4 * stacked.noise_or_line && cells.x * cells.y >= min_cells &&
         stacked.text > cells.x * cells.y / 2;
}

// Text on both sides of an empty column is what a gutter looks like.
bool has_text_on_both_sides(const I2BOX& column, double reach, const CellMap& map) {
  const tagRECT both = reach_of(column, reach, 0);
  return count_map_cells_in_ring(map, {both.left, both.top, column.right - 1, both.bottom}, column).text > 0 &&
         count_map_cells_in_ring(map, {column.left, both.top, both.right, both.bottom}, column).text > 0;
}

// The shadow of the paper's edge, or what is left of a frame.
bool is_edge_streak(const I2BOX& box, const CellMap& map) {
  const int margin = pparse_edge_streak_margin;
  const tagRECT inner = tagRECT{0, 0, cell_size * map.width(), cell_size * map.height()}
                            .moved(map.origin().x, map.origin().y)
                            .grown(-margin, -margin);
  const auto is_streak = [](int length, int thickness) {
    return length / std::max(thickness, 1) > pparse_edge_streak_aspect;
  };
  return (is_streak(box.width(), box.height()) && (box.top < inner.top || box.bottom > inner.bottom)) ||
         (is_streak(box.height(), box.width()) && (box.left < inner.left || box.right > inner.right));
}

// Such as the one on a playing card, with nothing around it to vouch for it. An undecided clump leaves only its edges
// on the map. Where they are this high, they would be cut apart like the arms of a U-shaped text, and an "A" be taken
// for a picture.
bool is_huge_letter(const CLUMP& clump) {
  constexpr int min_height = 15 * cell_size;
  return clump.box.height() >= min_height && clump.believable_alnum();
}

}  // namespace

void extrapolate_seps(CellMap& map) {
  const int rows = pparse_separator_rows;
  for (int x = 1; x + 2 < map.width(); ++x) {
    for (int top = 0; top + rows <= map.height(); ++top) {
      if (map.at(x - 1, top).has_any(separator_piece)) continue;  // it would not stand free
      if (!(map.at(x, top) | map.at(x + 1, top)).has_any(separator_piece)) continue;
      for (const int width : {1, 2}) {
        const tagRECT strip{x, top, x + width, top + rows};
        if (!is_broken_separator(map, strip)) continue;
        map.set(strip, CellBit::picture);
        break;
      }
    }
  }
}

MAP_TYPE vote_small_clump(const CLUMP& clump, const CellMap& map, bool vertical_page, bool lenient) {
  constexpr int max_speck_size = 3;
  constexpr int stack_reach = 3;  // in its own heights

  const I2BOX& box = clump.box;
  const double height = std::max<double>(box.height(), pparse_small_outline_size);
  const double size = std::max<double>(height, std::max<int>(box.width(), edges_min_size));
  const CellCounts beside = count_map_cells_in_ring(map, reach_of(box, size * pparse_vote_reach, height / 2), box);
  const CellCounts stacked = count_map_cells_in_ring(map, reach_of(box, 0, stack_reach * height), box);

  if (is_large_amid_text(box, stacked)) return MAP_TYPE::text;
  if (beside.noise_or_line > beside.text) {
    return beside.text == 0 && may_stand_alone(clump, vertical_page) ? MAP_TYPE::text : MAP_TYPE::noise;
  }
  const bool text_beside = beside.text > beside.noise_or_line;
  if (stacked.text > stacked.noise_or_line || (text_beside && lenient)) return MAP_TYPE::text;

  const bool is_speck = beside.noise_or_line > beside.text / 2 || std::max(box.width(), box.height()) <= max_speck_size;
  if (is_speck && stacked.text == 0 &&
      has_text_on_both_sides(box.grown(0, static_cast<int>(stack_reach * height)), size * pparse_vote_far_reach, map)) {
    return MAP_TYPE::noise;
  }
  return text_beside ? MAP_TYPE::text : MAP_TYPE::undecided;
}

void decide_small_noise(CLUMP_LIST& clumps, TTBK_INFO& maps, bool vertical_page) {
  const int max_size = cell_size * pparse_small_noise_cells;
  for (CLUMP& clump : clumps) {
    if (clump.map_type() != MAP_TYPE::noise || std::max(clump.box.width(), clump.box.height()) > max_size) continue;
    if (vote_small_clump(clump, maps.kinds, vertical_page, false) != MAP_TYPE::text) continue;
    if (const POLY_STEP* outline = outline_cast<POLY_STEP>(clump.first_outline())) {
      mark_map_cells(*outline, maps.kinds, CellBit::noise, Contours::all, Paint::clear);
    }
    paint_clump_as(clump, MAP_TYPE::text, maps, ClumpCover::box_and_contours);
  }
}

void decide_text(int dpi, CLUMP_LIST& clumps, TTBK_INFO& maps) {
  for (CLUMP& clump : clumps) {
    if (clump.map_type() != MAP_TYPE::text) continue;
    const I2BOX& box = clump.box;
    const int size = std::max<int>({box.width(), box.height(), edges_min_size});
    const CellCounts around = count_map_cells_in_ring(
        maps.kinds, reach_of(box, size * pparse_vote_reach, dpi * pparse_line_margin_inches), box);
    const bool is_supported = pparse_undecided_supports_text && around.text + around.undecided > around.noise_or_line;
    if (around.text < around.noise_or_line && !is_supported)
      paint_clump_as(clump, MAP_TYPE::noise, maps, ClumpCover::box_and_contours);
  }
}

void decide_whole_maybes(CLUMP_LIST& clumps, TTBK_INFO& maps, bool vertical_page, bool prepared_tree) {
  const auto settle = [&](CLUMP* clump) {
    const MAP_TYPE kind = is_edge_streak(clump->box, maps.kinds)
                              ? MAP_TYPE::noise
                              : vote_small_clump(*clump, maps.kinds, vertical_page, prepared_tree);
    if (kind == MAP_TYPE::undecided) return false;
    paint_clump_as(*clump, kind, maps, kind == MAP_TYPE::text ? ClumpCover::box_and_contours : ClumpCover::by_kind);
    return true;
  };
  std::vector<CLUMP*> undecided;
  for (CLUMP& clump : clumps) {
    if (clump.map_type() == MAP_TYPE::undecided) undecided.push_back(&clump);
  }
  while (std::erase_if(undecided, settle) > 0) {
  }
  for (CLUMP* clump : undecided) {
    if (is_huge_letter(*clump)) paint_clump_as(*clump, MAP_TYPE::text, maps, ClumpCover::box_and_contours);
  }
}

void decide_maybes_PDF(CLUMP_LIST& clumps, TTBK_INFO& maps) {
  CellMap& map = maps.kinds;
  for (CLUMP& clump : clumps) {
    if (clump.map_type() == MAP_TYPE::text) continue;
    const tagRECT range = paintable_part(cells_under(clump.box, map), map);
    if (count_cells(map, range, CellBit::text_area) == range.area() &&
        count_cells(map, range, CellBit::graphics) == 0) {
      paint_clump_as(clump, MAP_TYPE::text, maps);
    } else if (count_cells(map, range, CellBit::text) > 0) {
      map.for_each(range, [](Cell& cell) { cell = cell.has(CellBit::text) ? cell : Cell{}; });
      paint_clump_as(clump, MAP_TYPE::graphics, maps);
    } else {
      clump.set_map_type(MAP_TYPE::graphics);
      map.fill(range, CellBit::graphics);
    }
  }
}

}  // namespace zelk
