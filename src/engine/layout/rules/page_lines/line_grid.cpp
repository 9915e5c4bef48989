// Files the page's lines and a block's clumps, so that each clump is tested against the lines near it only.

#include "engine/layout/rules/page_lines/line_grid.h"

#include <algorithm>

namespace zelk {
namespace {

constexpr int min_cell_side = 64;  // also its size at the standard resolution
constexpr double millimetres_per_inch = 25.4;
constexpr double band_margin = 3;

}  // namespace

BAND_LINE::BAND_LINE(const RLINE& line)
    : vertical(line.vertical()), x1(line.x1), y1(line.y1), x2(line.x2), y2(line.y2), width(line.width) {
  if (vertical) {
    std::swap(x1, y1);
    std::swap(x2, y2);
  }
  if (x1 != x2) slope = static_cast<double>(y2 - y1) / (x2 - x1);
  offset = y1 - slope * x1;
  start_x = x1;
  start_y = y1;
  end_x = x2;
}

bool LINE_PART_RECORD::meets_first_time(const PAGE_LINE_PARTS& line) {
  if (std::ranges::find(lines_met, &line) != lines_met.end()) return false;
  lines_met.push_back(&line);
  return true;
}

LineGrid::LineGrid(const CImage& page)
    : page_size_(page.size()),
      dpi_(page.resolution()),
      cell_side_(std::max(dpi_.x * min_cell_side / standard_dpi, min_cell_side)),
      columns_(page.width() / cell_side_ + 1),
      rows_(page.height() / cell_side_ + 1),
      cells_by_row_(rows_),
      by_row_(rows_),
      by_column_(columns_) {}

int LineGrid::pixels_in(double millimetres, bool vertical) const {
  return static_cast<int>(((vertical ? dpi_.y : dpi_.x) + 1) / millimetres_per_inch * millimetres);
}

GridSpan LineGrid::span(double from, double to, bool vertical) const {
  return {std::max(static_cast<int>(from / cell_side_), 0),
          std::min(static_cast<int>(to / cell_side_), (vertical ? rows_ : columns_) - 1)};
}

void LineGrid::add_line(const RLINE& page_line) {
  if (!page_line.horizontal() && !page_line.vertical()) return;
  PAGE_LINE_PARTS& entry = lines.emplace_back(page_line);
  const BAND_LINE& line = entry.band_line;
  const int half_width = (line.width + 1) / 2;
  const double reach = half_width + band_margin;
  const GridSpan bands = span(std::min(line.y1, line.y2) - reach, std::max(line.y1, line.y2) + reach, !line.vertical);
  for (int index = bands.first; index <= bands.last; ++index) band(index, line.vertical).push_back(&entry);
}

bool LineGrid::has_line_in(GridSpan bands, bool vertical) {
  for (int index = bands.first; index <= bands.last; ++index) {
    if (!band(index, vertical).empty()) return true;
  }
  return false;
}

void LineGrid::add_clump(CLUMP& clump) {
  const GridSpan columns = columns_of(clump.box);
  const GridSpan rows = rows_of(clump.box);
  if (!has_line_in(rows, false) && !has_line_in(columns, true)) return;
  LINE_PART_RECORD& record = records.emplace_back(clump);
  for (int row = rows.first; row <= rows.last; ++row) {
    for (int column = columns.first; column <= columns.last; ++column) cell(column, row).clumps.push_back(&record);
  }
}

void LineGrid::file_in_cells(PAGE_LINE_PARTS& entry, double reach) {
  const BAND_LINE& line = entry.band_line;
  const int half_width = line.width / 2 + 1;
  const GridSpan along = span(line.start_x - reach, line.end_x + reach, line.vertical);
  const GridSpan across = span(line.start_y - half_width - reach, line.start_y + half_width + reach, !line.vertical);
  for (int i = along.first; i <= along.last; ++i) {
    for (int j = across.first; j <= across.last; ++j) (line.vertical ? cell(j, i) : cell(i, j)).lines.push_back(&entry);
  }
}

}  // namespace zelk
