// Splits a graphics area at its empty rows and columns in turn.

#include "engine/layout/decomp/cuts/graphics_cuts.h"

#include <cstdint>
#include <vector>

#include "engine/layout/decomp/cuts/cut_field.h"
#include "engine/layout/decomp/cuts/region_cells.h"

namespace zelk {
namespace {

// A strip of a graphic with so little in it is empty.
DOUBLE_THRESHOLD empty_share{"pparse_graphics_empty_share", 0.05};
// These two are in units of half a cell.
DOUBLE_THRESHOLD min_row_gap{"pparse_graphics_row_gap", 7.0};           // white rows between two graphics
DOUBLE_THRESHOLD min_band_height{"pparse_graphics_band_height", 20.0};  // lower bands are not made zones of their own
// The lower a band, the wider the white columns that part it, and this says how much.
DOUBLE_THRESHOLD column_gap_bias{"pparse_graphics_column_gap_bias", 4.5};

constexpr double tall_column_gap = 2.5;  // Cells, in a very tall band.
constexpr double cells_per_height_unit = 5;

enum class Use : std::uint8_t { empty, occupied, cut };

// Cuts a box at its empty rows, the pieces at their empty columns, and so on.
class BandSplitter {
 public:
  explicit BandSplitter(CellGrid<Use>& cells) : cells_(cells) {}

  void split_rows(const I2BOX& box, bool whole_box_allowed) {
    for (const I2BOX& band : split(box, RunAxis::row, min_row_gap / 2)) {
      if (band.height() > min_band_height / 2 && (whole_box_allowed || band != box)) split_columns(band);
    }
  }

 private:
  void split_columns(const I2BOX& box) {
    const double height = box.height() / cells_per_height_unit;
    for (const I2BOX& column : split(box, RunAxis::column, tall_column_gap * (column_gap_bias + height) / height)) {
      if (column != box) split_rows(column, false);
    }
  }

  // Marks the gaps that are wider than `min_gap` or lie at the box's edge as cut, and answers what lies between them.
  std::vector<I2BOX> split(const I2BOX& box, RunAxis axis, double min_gap) {
    const I2BOX frame = along(axis, box);
    const auto rows = [&](int from, int to) { return along(axis, I2BOX(frame.left, from, frame.right, to)); };
    std::vector<I2BOX> pieces;
    int gap_start = frame.top;
    for (int row = frame.top; row < frame.bottom; ++row) {
      if (is_empty(rows(row, row + 1))) continue;
      if (pieces.empty() || row - gap_start > min_gap) {
        mark_cut(rows(gap_start, row));
        pieces.emplace_back();
      }
      pieces.back() |= rows(row, row + 1);
      gap_start = row + 1;
    }
    mark_cut(rows(gap_start, frame.bottom));
    return pieces;
  }

  bool is_empty(const I2BOX& row) const {
    const int occupied = cells_.count_if(to_rect(row), [](Use cell) { return cell == Use::occupied; });
    return occupied == 0 || static_cast<double>(occupied) / row.area() <= empty_share;
  }

  void mark_cut(const I2BOX& gap) {
    cells_.for_each(to_rect(gap), [](Use& cell) { cell = cell == Use::occupied ? cell : Use::cut; });
  }

  CellGrid<Use>& cells_;
};

}  // namespace

void decolumn_regions(const POLY_BASE_LIST& regions, CellMap& map, Cell kinds, Cell clear_bits) {
  CellGrid<Use> cells(map.size());
  for (const POLY_VECT& region : only<POLY_VECT>(regions)) {
    const I2BOX box = cell_box(region, map);
    cells.fill(to_rect(box), Use::empty);
    for_each_region_cell(region, map, [&](int x, int y) {
      if (map.at(x, y).has_any(kinds)) cells.put(x, y, Use::occupied);
    });
    BandSplitter(cells).split_rows(box, true);
    for_each_region_cell(region, map, [&](int x, int y) {
      if (cells.at(x, y) == Use::cut) map.set(x, y, clear_bits, false);
    });
  }
}

}  // namespace zelk
