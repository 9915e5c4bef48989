// The bucket grid that answers which clumps of a block lie near a box. Each clump is in the one cell that holds its
// centre, and the grid owns it until it is released.
#pragma once

#include <cstdint>
#include <iterator>
#include <optional>
#include <span>
#include <vector>

#include "engine/model/clump/clump.h"
#include "engine/run/parse_flags.h"

namespace zelk {

struct GridSetup {
  I2BOX area;  // the block's box
  int dpi = 300;
  bool pdf_page = false;  // less ink makes a text band
  ParseFlags flags;
};

// Inclusive, and empty when a last is below its first.
struct CellRange {
  int first_column = 0;
  int last_column = -1;
  int first_row = 0;
  int last_row = -1;

  bool operator==(const CellRange&) const = default;
};

struct SearchWindow {
  I2BOX box;
  CellRange cells;  // wider than the box, for clumps that reach into it from outside
  int unit = 0;     // the height that it was sized by
};

// The clumps of a range of cells, row by row. The current clump must stay in its cell; any other may go.
class GridWalk {
 public:
  GridWalk(CLUMP_LIST* cells, int cols, const CellRange& range)
      : cells_(cells), cols_(cols), range_(range), column_(range.first_column - 1), row_(range.first_row) {
    if (range.first_column <= range.last_column && range.first_row <= range.last_row) enter_next_cell();
  }

  GridWalk begin() const { return *this; }
  std::default_sentinel_t end() const { return {}; }
  bool operator==(std::default_sentinel_t) const { return clump_ == nullptr; }
  CLUMP& operator*() const { return *clump_; }
  void operator++() {
    clump_ = clump_->next();
    enter_next_cell();
  }

  // For a loop that takes clumps out, or passes over them often.
  std::vector<CLUMP*> pointers() const;

 private:
  void enter_next_cell() {
    while (!clump_) {
      if (++column_ > range_.last_column) {
        if (++row_ > range_.last_row) return;
        column_ = range_.first_column;
      }
      CLUMP_LIST& cell = cells_[row_ * cols_ + column_];
      if (!cell.empty()) clump_ = cell.front();
    }
  }

  CLUMP_LIST* cells_;
  int cols_;
  CellRange range_;
  int column_;
  int row_;
  CLUMP* clump_ = nullptr;
};

// The ink of short clumps in the pixel rows first..last of a window; none elsewhere.
struct RowProfile {
  int first = 0;
  int last = -1;
  std::vector<int> ink;

  bool holds(int row) const { return first <= row && row <= last; }
  int at(int row) const { return holds(row) ? ink[row - first] : 0; }
};

class EDGES_GRID {
 public:
  static constexpr int cell_size = 16;
  static constexpr int band_unmeasured = -1;  // the band_quarter of a clump that has just been placed

  explicit EDGES_GRID(const GridSetup& setup);

  // Moves the clumps that may be letters into the grid.
  void place_large(CLUMP_LIST& list, ParseFlags flags);
  // Moves all clumps in, and gives them the votes that the vote map has for their surroundings.
  void place_all(CLUMP_LIST& list);
  // Moves all clumps back, but deletes those whose outlines have gone to a ruling line.
  void release(CLUMP_LIST& list);

  // The box, widened on each side by multiples of its size.
  SearchWindow window_around(const I2BOX& box, double x_factor, double y_factor) const;
  // Points outside the area belong to the nearest cell.
  int column_of(int x) const;
  int row_of(int y) const;
  CLUMP_LIST& cell_at(I2COORD point) { return cells_[row_of(point.y) * cols + column_of(point.x)]; }
  std::span<CLUMP_LIST> cells() { return cells_; }
  GridWalk clumps_in(const CellRange& range) { return {cells_.data(), cols, range}; }
  GridWalk clumps_in(const SearchWindow& window) { return clumps_in(window.cells); }
  GridWalk clumps() { return clumps_in(CellRange{0, cols - 1, 0, rows - 1}); }

  // Sums the widths of the short clumps for each pixel row, counted from the area's top, and cell column.
  void build_coverage();
  int coverage(int column, int pixel_row) const { return coverage_[pixel_row * cols + column]; }
  // Valid until the next call.
  const RowProfile& profile(const CellRange& range);

  // Notes the mean line_vote of each cell.
  void build_vote_map();
  int neighbourhood_vote(I2COORD point) const;

  const I2BOX area;
  const int dpi;
  const int cols;
  const int rows;

  // By the script of the page, in sizes of the clump.
  const double search_x;
  const double search_y;
  const double search_narrow;  // a line beyond this is well away
  const double greenbelt;      // the strip above and below a line that should be empty

  // In pixels of this resolution.
  const int band_max_height;
  const int coverage_max_height;
  const int band_max_extent;
  const int coverage_pad_height;
  const int band_gap;
  const int band_min_peak;
  const int band_island_max;

 private:
  CLUMP& place(std::unique_ptr<CLUMP> clump);
  void add_coverage(const I2BOX& box);

  std::vector<CLUMP_LIST> cells_;
  std::vector<std::uint8_t> coverage_;
  std::vector<std::optional<std::int8_t>> vote_map_;
  RowProfile profile_;
  std::optional<CellRange> profile_key_;
};

// False once the clump's outlines have been given to a ruling line.
inline bool is_live_clump(const CLUMP& clump) {
  const POLY_BASE* outline = clump.first_outline();
  return outline && outline->flag(POLY_FLAGS::in_clump);
}

}  // namespace zelk
