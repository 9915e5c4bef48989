// Collects the rectangles of the graphics at the end of zone location.
#include "engine/colour/mrc/colour_map.h"

#include <cstdint>

#include "engine/colour/mrc/mrc_debug.h"
#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/rects/rect_algebra.h"
#include "engine/geometry/region/region.h"
#include "engine/run/tunables.h"

namespace zelk {
namespace {

BOOL_THRESHOLD mrc_display_graphics{"mrc_display_graphics", false};  // draws a debug picture

constexpr int map_cell_side = 8;
constexpr std::uint8_t plain_cell_bit = 1;
constexpr std::uint8_t graphic_cell_bit = 2;

// Calls visit(column, row, cell) for the cells that the rectangle reaches into.
template <class Visit>
void for_each_map_cell(CImage& cell_map, const tagRECT& rect, Visit visit) {
  // Rounds up, so a cell that is reached only in part still counts: a right edge at 17 gives (17 +
  // 7) / 8 = 3, and columns up to 2 are visited.
  const auto end = [](int pixel) { return (pixel + map_cell_side - 1) / map_cell_side; };
  // The map is measured in cells, not pixels. Clipping to its bounds keeps row() and the column
  // index within it.
  const tagRECT cells =
      tagRECT{rect.left / map_cell_side, rect.top / map_cell_side, end(rect.right), end(rect.bottom)} &
      cell_map.bounds();
  for (int y = cells.top; y < cells.bottom; ++y) {
    for (int x = cells.left; x < cells.right; ++x) visit(x, y, cell_map.row(y)[x]);
  }
}

// Looks at direct children only. The bit is added with |=, so a cell's plain bit survives.
void mark_graphic_content(POLY_REGN& region, CImage& cell_map) {
  for (POLY_BASE& child : region.children) {
    if (!child.is_step() && !region_of_type(&child, REGN_TYPE::CGRR)) continue;
    for_each_map_cell(cell_map, to_rect(child.box), [](int, int, std::uint8_t& cell) { cell |= graphic_cell_bit; });
  }
}

// Empty when it has no graphic cells.
tagRECT shrink_rect_to_cell_map(const tagRECT& rect, CImage& cell_map) {
  tagRECT marked;
  for_each_map_cell(cell_map, rect, [&](int x, int y, std::uint8_t cell) {
    const tagRECT pixels{x * map_cell_side, y * map_cell_side, (x + 1) * map_cell_side, (y + 1) * map_cell_side};
    // True for 2 and 3, the values that hold the graphic bit.
    if (cell > plain_cell_bit) marked |= pixels;
  });
  // Whole cells can stick out of the rectangle. With left = 10 and column 1 marked, the cells
  // begin at 8, and the result still begins at 10.
  return rect & marked;
}

constexpr Palette cell_map_palette{{{255, 255, 255}, {255, 0, 0}, {0, 255, 0}}};

}  // namespace

// The first piece takes the old place and meets the remaining cutters; the others go to the end,
// where the outer loop reaches them later. Indexes are used because insert may move the storage,
// so `cutters` must not view `rects`.
void subtract_rect_list(std::vector<tagRECT>& rects, std::span<const tagRECT> cutters) {
  for (std::size_t i = 0; i < rects.size(); ++i) {
    for (const tagRECT& cutter : cutters) {
      if (!rects[i].overlaps(cutter)) continue;
      const std::vector<tagRECT> pieces = subtract_rect(rects[i], cutter);
      rects[i] = pieces.empty() ? tagRECT{} : pieces.front();
      if (pieces.empty()) break;
      rects.insert(rects.end(), pieces.begin() + 1, pieces.end());
    }
  }
  std::erase_if(rects, [](const tagRECT& rect) { return rect.is_empty(); });
}

// What is already in the list wins. The new rectangles are cut by the list but not by each other.
void add_rects_without_overlap(std::vector<tagRECT>& list, std::vector<tagRECT> rects) {
  subtract_rect_list(rects, list);
  list.insert(list.end(), rects.begin(), rects.end());
}

void build_mrc_color_map(PIXELS& page, POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, CImage& cell_map,
                         std::vector<tagRECT>& areas) {
  areas.clear();
  if (!cell_map.empty()) cell_map.SetPalette(cell_map_palette);
  for (POLY_REGN& region : only<POLY_REGN>(other_regions)) {
    if (region.type != REGN_TYPE::GRPH && region.type != REGN_TYPE::PICT) continue;
    add_rects_without_overlap(areas, Poly2Shape(region));
    mark_graphic_content(region, cell_map);
  }

  std::vector<tagRECT> text;
  for (const POLY_REGN& region : only<POLY_REGN>(text_regions)) add_rects_without_overlap(text, Poly2Shape(region));
  for (const tagRECT& rect : text) {
    // Must follow the marking of all graphics, or a later region would set the bit again. A cell
    // that text merely touches loses it too: 3 becomes 1, and 2 becomes 0.
    for_each_map_cell(cell_map, rect, [](int, int, std::uint8_t& cell) { cell &= plain_cell_bit; });
  }
  subtract_rect_list(areas, text);
  if (mrc_display_graphics) {
    if (!cell_map.empty()) show_rects("cmap", cell_map, {});
    show_rects("txt", *page.get_cimage(), text);
    show_rects("gr", *page.get_cimage(), areas);
  }

  if (!cell_map.empty()) {
    // Shrinks to one box round the marked cells, so unmarked cells between them stay in the area.
    // Without a map the areas keep their full size.
    for (tagRECT& area : areas) area = shrink_rect_to_cell_map(area, cell_map);
    std::erase_if(areas, [](const tagRECT& area) { return area.is_empty(); });
  }
  if (mrc_showsteps) show_rects("g1", *page.get_cimage(), areas);
}

}  // namespace zelk
