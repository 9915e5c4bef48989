// A grid of small square cells that owns the clumps of some text for a while, each in the cell of its centre and sorted
// by height, so that a clump's neighbours are quickly found.
#pragma once

#include <algorithm>
#include <array>
#include <memory>
#include <vector>

#include "engine/layout/textlines/grid/broken_line.h"
#include "engine/model/clump/clump.h"

namespace zelk {

// What may line up vertically from row to row.
enum class Feature { left_edge, right_edge, gap };

struct FeatureMark {
  static constexpr int none = -1;
  static constexpr int blocked = -2;  // Text runs through the cell.

  std::int16_t x = none;
  std::int16_t extent = 0;  // The width of the white there.

  void set(int at, int width) { *this = {static_cast<std::int16_t>(at), static_cast<std::int16_t>(width)}; }
};

// A slice of a wide clump, filed so that every cell which the clump covers knows of it. It has no outlines.
inline bool is_proxy(const CLUMP& clump) { return clump.real_clump && clump.outlines.empty(); }

struct BK_CELL {
  static constexpr int no_rule = -1;

  std::array<CLUMP_LIST*, 4> lists() { return {&tiny, &small, &normal, &tall}; }
  std::array<const CLUMP_LIST*, 4> lists() const { return {&tiny, &small, &normal, &tall}; }
  FeatureMark& mark(Feature feature) { return marks[static_cast<int>(feature)]; }
  bool has_rule() const { return rule_y != no_rule; }

  CLUMP_LIST tiny;
  CLUMP_LIST small;
  CLUMP_LIST normal;  // With the proxies.
  CLUMP_LIST tall;
  int tiny_count = 0;

  int rule_y = no_rule;  // Of a horizontal rule, or a row of specks, that passes through.
  int rule_height = 0;
  int dot_spacing = 0;
  std::array<FeatureMark, 3> marks;
};

class BK_GRID {
 public:
  BK_GRID(const I2BOX& area, int dots_per_inch);

  // Takes all the clumps and measures their sizes. Answers the typical height.
  int file_clumps(CLUMP_LIST& clumps);
  // Deletes clusters of blobs whose boxes overlap, as in hatching.
  void remove_overlapping_boxes();
  // Widens the band of each dot and accent to that of its letter, and from then on counts it as of normal height.
  void attach_small_clumps();
  // The same for the commas and other marks of print that is much larger than the rest.
  void give_marks_to_large_print();
  // Deletes the proxies and appends the rest to the list.
  void put_back(CLUMP_LIST& clumps);

  // Most of what was attached is dirt rather than dots.
  bool is_speckled() const { return attached_count_ - proxy_count_ > proxy_count_ + alnum_clumps_; }

  // Points outside the grid count as lying in its border cells.
  int column_of(int x) const { return std::clamp(x - box.left, 0, std::max(0, box.width() - 1)) / grid_cell_size; }
  int row_of(int y) const { return std::clamp(y - box.top, 0, std::max(0, box.height() - 1)) / grid_cell_size; }
  int x_of(int column) const { return box.left + grid_cell_size * column; }
  int y_of(int row) const { return box.top + grid_cell_size * row; }
  BK_CELL& cell(int column, int row) { return cells[row * cols + column]; }
  BK_CELL& cell_at(int x, int y) { return cell(column_of(x), row_of(y)); }
  BK_CELL& cell_of(const CLUMP& clump) { return cell_at(clump.box.centre_x(), clump.box.centre_y()); }
  // Null outside the grid.
  BK_CELL* find_cell(int column, int row) {
    return column >= 0 && column < cols && row >= 0 && row < rows ? &cell(column, row) : nullptr;
  }
  // The first and last columns and rows that an area covers.
  I2BOX cell_range(const I2BOX& area) const {
    return {column_of(area.left), row_of(area.top), column_of(area.right), row_of(area.bottom)};
  }

  template <class Visit>
  void for_each_cell(const I2BOX& range, Visit visit) {
    for (int row = std::max<int>(range.top, 0); row <= std::min<int>(range.bottom, rows - 1); ++row) {
      for (int column = std::max<int>(range.left, 0); column <= std::min<int>(range.right, cols - 1); ++column) {
        visit(cell(column, row));
      }
    }
  }

  const I2BOX box;
  const int resolution;
  const int cols;
  const int rows;
  std::vector<BK_CELL> cells;  // Row by row.

  // Heights: tiny < tiny_limit <= small < small_limit <= normal <= tall_limit < tall.
  const int tiny_limit;
  int small_limit = 0;
  int typical_height = 0;
  int tall_limit = 0;

 private:
  void measure_heights(const CLUMP_LIST& clumps);
  void file_by_height(std::unique_ptr<CLUMP> clump);
  void file_proxies(CLUMP& clump, int count);
  bool has_letter_beside(const CLUMP& mark);
  int attach_all(CLUMP_LIST& marks, CLUMP_LIST& attached);

  int alnum_clumps_ = 0;
  int proxy_count_ = 0;
  int attached_count_ = 0;
};

// Things that grow along the grid are kept in one slot per row or column. Moves one to the slot `wanted` or, if that is
// taken, to the nearest free slot on the way back.
template <class Thing>
void move_slot_towards(std::vector<std::unique_ptr<Thing>>& slots, int from, int wanted) {
  while (wanted != from && slots[wanted]) wanted += wanted < from ? 1 : -1;
  slots[wanted].swap(slots[from]);
}

// Runs each region's clumps through a grid, for the sizes in its BK_REGN and the bands of its dots and accents.
void filter_region_clumps(POLY_BASE_ILIST& regions, int resolution);

}  // namespace zelk
