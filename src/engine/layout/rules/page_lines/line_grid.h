// The working records of mark_clumps_by_lines: the page's lines and the clumps near them, filed in a coarse grid.
#pragma once

#include <deque>
#include <utility>
#include <vector>

#include "engine/layout/axis.h"
#include "engine/model/clump/clump.h"
#include "host/image/image.h"
#include "host/page/rule_line.h"

namespace zelk {

// A line of the page with x running along it; see along_line.
struct BAND_LINE {
  explicit BAND_LINE(const RLINE& line);

  // Where its centre lies across the line, at a position along it.
  double cross(double along) const { return offset + slope * along; }

  bool vertical = false;
  int x1 = 0;
  int y1 = 0;
  int x2 = 0;
  int y2 = 0;
  int width = 0;
  double slope = 0;
  double offset = 0;

  // The ends, once they have been moved to the line's first and last piece.
  double start_x = 0;
  double start_y = 0;
  double end_x = 0;
};

enum LINE_PART_STATE { LPS_NONE, LPS_PART, LPS_CROSSED };

struct PAGE_LINE_PARTS;

// A clump that lies near a line.
struct LINE_PART_RECORD {
  explicit LINE_PART_RECORD(CLUMP& near_line) : clump(&near_line), box(near_line.box) {}

  // False when it has met that line before.
  bool meets_first_time(const PAGE_LINE_PARTS& line);

  CLUMP* clump;
  I2BOX box;
  LINE_PART_STATE state = LPS_NONE;
  bool thin_part = false;  // a line has claimed it as a piece, whatever became of that
  double score = 0;        // the evidence that last changed the state
  std::vector<const PAGE_LINE_PARTS*> lines_met;

  int covered = 0;  // its ink inside the lines that cross it
  int crossed_rows = 0;
  std::vector<int> row_ink;
  std::vector<int> column_ink;
};

struct PAGE_LINE_PARTS {
  explicit PAGE_LINE_PARTS(const RLINE& line) : band_line(line) {}

  I2BOX box_along(const LINE_PART_RECORD& record) const { return along_line(record.box, band_line.vertical); }
  // The order of `parts`.
  std::pair<int, int> position(const LINE_PART_RECORD& record) const {
    return {box_along(record).left, box_along(record).top};
  }

  BAND_LINE band_line;
  std::vector<LINE_PART_RECORD*> parts;
};

struct LINE_GRID_CELL {
  std::vector<LINE_PART_RECORD*> clumps;
  std::vector<PAGE_LINE_PARTS*> lines;
};

// Both ends are included.
struct GridSpan {
  int first = 0;
  int last = 0;
};

class LineGrid {
 public:
  explicit LineGrid(const CImage& page);

  // Whole pixels in that many millimetres.
  int pixels_in(double millimetres, bool vertical = false) const;
  int page_height() const { return page_size_.height; }
  int cell_side() const { return cell_side_; }

  // The columns, or with `vertical` the rows, that hold a stretch of the page.
  GridSpan span(double from, double to, bool vertical) const;
  GridSpan columns_of(const I2BOX& box) const { return span(box.left, box.right, false); }
  GridSpan rows_of(const I2BOX& box) const { return span(box.top, box.bottom, true); }

  LINE_GRID_CELL& cell(int column, int row) {
    std::vector<LINE_GRID_CELL>& cells = cells_by_row_[row];
    if (cells.empty()) cells.resize(columns_);
    return cells[column];
  }
  // The horizontal lines in a row of cells, or the vertical ones in a column.
  std::vector<PAGE_LINE_PARTS*>& band(int index, bool vertical) { return (vertical ? by_column_ : by_row_)[index]; }

  // Ignores a line that is neither horizontal nor vertical.
  void add_line(const RLINE& line);
  // Ignores a clump that shares no band with a line.
  void add_clump(CLUMP& clump);
  // Enters the line in the cells within `reach` of its fitted extent.
  void file_in_cells(PAGE_LINE_PARTS& line, double reach);

  std::deque<PAGE_LINE_PARTS> lines;
  std::deque<LINE_PART_RECORD> records;

 private:
  bool has_line_in(GridSpan bands, bool vertical);

  ImageSize page_size_;
  Resolution dpi_;
  int cell_side_;
  int columns_;
  int rows_;
  // A row stays empty until one of its cells is used. A form has a block, and so a grid, for each of its boxes.
  std::vector<std::vector<LINE_GRID_CELL>> cells_by_row_;
  std::vector<std::vector<PAGE_LINE_PARTS*>> by_row_;
  std::vector<std::vector<PAGE_LINE_PARTS*>> by_column_;
};

}  // namespace zelk
