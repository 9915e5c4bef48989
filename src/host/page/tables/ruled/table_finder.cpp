// Tells the grids that are tables from other nets of lines, by their shape and by what their cells hold.
#include "host/page/tables/ruled/table_finder.h"

#include <algorithm>
#include <set>

#include "host/base/band_index.h"
#include "host/base/threshold.h"
#include "host/image/components.h"
#include "host/page/rule_grid.h"
#include "host/page/tables/ruled/turned_cells.h"

namespace zelk {
namespace {

INT_THRESHOLD table_least_cells{"table_least_cells", 4};  // a smaller grid is a frame

// In inches.
constexpr double min_letter_height = 0.04;
constexpr double max_letter_height = 0.4;
constexpr double tallest_row = 2.5;  // a higher cell is a column of text, or of rows without rules
constexpr double rule_clearance = 0.015;
constexpr double zone_margin = 0.01;

// Shares of the cells, or of the table's area.
constexpr double min_text_share = 0.15;
constexpr double max_unruled_share = 0.25;
constexpr double max_figure_share = 0.3;
constexpr double max_tall_share = 0.5;

enum class Content { nothing, text, figure };

tagRECT interior_of(const CELL_INFO& cell, int clearance) {
  return {cell.rect.left + cell.left.width + clearance, cell.rect.top + cell.top.width + clearance,
          cell.rect.right - cell.right.width - clearance, cell.rect.bottom - cell.bottom.width - clearance};
}

// Letters are small and stand free; the curves and bars of a chart are large, or run from rule to rule.
Content content_of(const CELL_INFO& cell, const CImage& image) {
  const int dpi = image.resolution().y;
  const tagRECT interior = interior_of(cell, static_cast<int>(rule_clearance * dpi));
  if (interior.is_empty()) return Content::nothing;
  std::int64_t letter_area = 0;
  std::int64_t figure_area = 0;
  for (const Component& component : Components(image, true, &interior)) {
    const tagRECT& box = component.box;
    const int thickness = std::min(box.width(), box.height());
    const bool crosses_cell = box.width() == interior.width() || box.height() == interior.height();
    if (thickness > max_letter_height * dpi) {
      figure_area += box.area();
    } else if (box.height() >= min_letter_height * dpi && !crosses_cell && interior.grown(-1, 0).contains(box)) {
      letter_area += box.area();
    }
  }
  if (figure_area > letter_area) return Content::figure;
  return letter_area > 0 ? Content::text : Content::nothing;
}

// The cells of a figure's lines often have to be cut where nothing is drawn.
bool is_ruled_off(const CELL_INFO& cell, const tagRECT& table) {
  return (cell.rect.right == table.right || cell.right.style != LineStyle::none) &&
         (cell.rect.bottom == table.bottom || cell.bottom.style != LineStyle::none);
}

// Columns of text stand below a title for all of them, if any; those of a table each have a heading of their own.
bool has_heading(const CELL_INFO& column, std::span<const CELL_INFO> cells, const CImage& image) {
  constexpr double highest = 1;  // in inches
  return std::ranges::any_of(cells, [&](const CELL_INFO& cell) {
    return cell.rect.bottom == column.rect.top && cell.rect.left == column.rect.left &&
           cell.rect.right == column.rect.right && cell.rect.height() <= highest * image.resolution().y &&
           content_of(cell, image) == Content::text;
  });
}

// Rules may also part groups of columns that have none between them.
bool holds_one_column(const CELL_INFO& cell, const CImage& image) {
  constexpr double least_gutter = 0.12;  // in inches
  const tagRECT interior = interior_of(cell, static_cast<int>(rule_clearance * image.resolution().x));
  if (interior.is_empty()) return true;
  std::vector<tagRECT> letters;
  for (const Component& component : Components(image, true, &interior)) letters.push_back(component.box);
  std::ranges::sort(letters, {}, &tagRECT::left);
  int right = letters.empty() ? 0 : letters.front().right;
  for (const tagRECT& letter : letters) {
    if (letter.left - right > least_gutter * image.resolution().x) return false;
    right = std::max(right, letter.right);
  }
  return true;
}

bool has_table_shape(std::span<const CELL_INFO> cells, const tagRECT& table, const CImage& image) {
  const int dpi = image.resolution().y;
  int unruled = 0;
  std::int64_t tall_area = 0;
  for (const CELL_INFO& cell : cells) {
    unruled += !is_ruled_off(cell, table);
    if (cell.rect.height() <= tallest_row * dpi) continue;
    if (!has_heading(cell, cells, image) || !holds_one_column(cell, image)) tall_area += cell.rect.area();
  }
  return std::ssize(cells) >= table_least_cells && unruled <= max_unruled_share * cells.size() &&
         tall_area <= max_tall_share * table.area();
}

// Text in two rows and two columns at least.
bool has_table_content(std::span<const CELL_INFO> cells, const tagRECT& table, const CImage& image) {
  int text_cells = 0;
  std::set<int> text_rows, text_columns;
  std::int64_t figure_area = 0;
  for (const CELL_INFO& cell : cells) {
    const Content content = content_of(cell, image);
    if (content == Content::figure) figure_area += cell.rect.area();
    if (content != Content::text) continue;
    ++text_cells;
    text_rows.insert(cell.rect.top);
    text_columns.insert(cell.rect.left);
  }
  return text_rows.size() > 1 && text_columns.size() > 1 && text_cells >= min_text_share * cells.size() &&
         figure_area <= max_figure_share * table.area();
}

bool is_taken(const CPage& page, const tagRECT& area) {
  const auto claims = [&](const CZone& zone) {
    return zone.intersects(area) && !(zone.type == ZONETYPE::automatic && zone.RectInZone(area));
  };
  return std::ranges::any_of(page.user_zones(), claims) || std::ranges::any_of(page.ocr_zones(), claims);
}

// The engine makes zones for the other kinds.
void add_user_tables_and_forms(CPage& page) {
  for (int index = 0; index < page.UserZoneCount(); ++index) {
    const ZONETYPE type = page.UserZone(index).type;
    if (type != ZONETYPE::table && type != ZONETYPE::form) continue;
    // These zones outlast the zone location that made them.
    const auto is_made = [&](const CZone& zone) { return zone.type == type && zone.user_zone == index; };
    if (std::ranges::any_of(page.ocr_zones(), is_made)) continue;
    CZone zone = page.UserZone(index);
    zone.user_zone = zone.order = index;
    zone.flags.set(ZoneFlag::from_user);
    if (type == ZONETYPE::table && !zone.table) zone.table = ruled_table_in(page, zone.bounds());
    page.InsertOCRZone(-1, std::move(zone));
  }
}

// Of a table within a table the outer is taken.
void add_ruled_tables(CPage& page, const CImage& image, bool turned_cells) {
  const int dpi = image.resolution().y;
  const int margin = static_cast<int>(zone_margin * dpi);
  std::vector<RuleNet> nets = find_rule_nets(page.lines(), dpi);
  std::ranges::stable_sort(nets, {}, [](const RuleNet& net) { return net.bounds.top; });
  BandIndex rows;
  for (const RLINE& line : page.lines()) rows.add(ink_box(line).top, ink_box(line).bottom);
  for (const RuleNet& net : nets) {
    const tagRECT area = net.bounds.grown(margin, margin) & image.bounds();
    if (area.is_empty() || is_taken(page, area)) continue;
    std::vector<RLINE> lines;
    for (const int index : rows.near(area.top, area.bottom)) lines.push_back(page.Line(index));
    std::vector<CELL_INFO> cells = cells_between(lines, area, dpi);
    if (!has_table_shape(cells, area, image) || !has_table_content(cells, area, image)) continue;
    const int clearance = static_cast<int>(rule_clearance * dpi);
    for (CELL_INFO& cell : cells) {
      if (turned_cells) cell.type = text_direction_in(image, interior_of(cell, clearance));
    }
    CZone zone(ZONETYPE::table, area);
    zone.table = table_of(std::move(cells), area);
    page.InsertOCRZone(-1, std::move(zone));
  }
}

}  // namespace

CTable table_of(std::vector<CELL_INFO> cells, const tagRECT& area) {
  CTable table(std::move(cells));
  table.move_cells(-area.left, -area.top);
  return table;
}

CTable ruled_table_in(const CPage& page, const tagRECT& area) {
  return table_of(cells_between(page.lines(), area, GetImgDPI(page, IMAGEINDEX::bilevel).y), area);
}

RECERR FindGriddedTables(CPage& page, PageDescriptor descriptor, bool turned_cells) {
  const CImage* image = page.GetImage(IMAGEINDEX::bilevel);
  if (!image) return RECERR::no_image;
  add_user_tables_and_forms(page);
  if (descriptor.tables != PageDescriptor::Expect::none && image->bits_per_pixel() == 1) {
    add_ruled_tables(page, *image, turned_cells);
  }
  return RECERR::ok;
}

}  // namespace zelk
