// A coarse picture of the page that tells which kinds of region cover each cell with their lines.
#pragma once

#include <cstdint>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/layout/regions/tidy_page.h"

namespace zelk {

enum class Occupant { text = 0, noise = 2, graphics = 3, ignored = 7 };
using Occupants = Flags<Occupant, std::uint8_t>;

// A cell counts for each kind that covers it.
struct CellCounts {
  int cells = 0;
  int text = 0;
  int ignored = 0;
  int graphics = 0;
  int noise = 0;
};

// Boxes are in page pixels and cover every cell that they reach into; what lies off the page is ignored.
class OCCUPANCY_MAP {
 public:
  static constexpr int cell_size = 8;

  // Painted from both of the page's lists.
  explicit OCCUPANCY_MAP(const TidyPage& page);

  int columns() const { return columns_; }
  int rows() const { return rows_; }
  Occupants at(int column, int row) const { return cells_[row * columns_ + column]; }

  void repaint_occupancy_map(const I2BOX& box, const TidyPage& page);
  // Adds to `counts`.
  void count_map_cells(const I2BOX& box, CellCounts& counts) const;
  CellCounts count_region_map_cells(const POLY_REGN& region) const;

 private:
  I2BOX cells_of(const I2BOX& box) const;
  void paint_region_on_map(const POLY_REGN& region, const I2BOX& clip_cells);
  void paint_map_box(const I2BOX& cells, Occupants kinds, bool set);

  int columns_;
  int rows_;
  std::vector<Occupants> cells_;
};

void show_occupancy_map(const OCCUPANCY_MAP& map);

// Small regions of shapeless marks that lie among graphics or noise become noise and leave the text list.
void demote_text_in_graphics(const TidyPage& page, OCCUPANCY_MAP& map);

}  // namespace zelk
