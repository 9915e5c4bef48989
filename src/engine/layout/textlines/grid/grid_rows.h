// The text lines that grow in the rows of a clump grid, and the placing of one clump among them.
#pragma once

#include <optional>

#include "engine/layout/records/line_record.h"
#include "engine/layout/textlines/grid/clump_grid.h"

namespace zelk {

struct BK_ROW {
  TEXT_LINE_LIST lines;
  BK_LINE* current = nullptr;  // The line that clumps are tried against.
  CLUMP* last = nullptr;       // The clump placed last.
};

enum class Sweep {
  first,     // Lines are started wherever a clump needs one.
  cautious,  // No line is started.
  last,      // What sticks out of a line's band is not held against a clump.
};

// Extends the line's band beyond its fitted lines, but not into those of its neighbours.
void reset_band(BK_LINE& line);
// False when the fitted lines themselves overlap.
bool share_space(BK_LINE& upper, BK_LINE& lower);

class GridRows {
 public:
  GridRows(BK_GRID& grid, POLY_REGN& region);

  // Takes a clump of a cell in row `home` to a line, or answers null and leaves it there.
  BK_LINE* assign_clump(CLUMP& clump, int home, Sweep sweep);
  void refit_with_skew(double new_skew);

  template <class Visit>
  void for_each_row(Visit visit) {
    for (const std::unique_ptr<BK_ROW>& row : rows) {
      if (row) visit(*row);
    }
  }

  std::vector<std::unique_ptr<BK_ROW>> rows;  // One slot for each row of the grid.
  const int reach;                            // Of a line, sideways.
  double skew = 0;

 private:
  struct Fit {
    BK_LINE* line = nullptr;
    double score = 0;
  };
  struct Search {
    Fit fit;
    int row = 0;
    int steps = 0;  // How often a row further from home proved better.
    BK_ROW* above = nullptr;
    BK_ROW* below = nullptr;
  };

  double score_on_line(const BK_ROW& row, const BK_LINE& line, const CLUMP& clump, Sweep sweep) const;
  Fit score_clump(BK_ROW& row, const CLUMP& clump, Sweep sweep) const;
  Search search_rows(const CLUMP& clump, int home, Sweep sweep) const;

  void start_line(BK_ROW& row) const;
  void add_clump(BK_ROW& row, std::unique_ptr<CLUMP> clump) const;
  void give_own_line(CLUMP& clump, BK_ROW& row) const;
  BK_ROW* row_in_first_sweep(const CLUMP& clump, int home, Search& search);
  BK_ROW* row_with_new_line(const CLUMP& clump, int home, const Search& search);
  void settle_between(BK_LINE& line, const CLUMP& clump, const Search& search) const;

  BK_GRID& grid_;
  POLY_REGN& region_;
};

}  // namespace zelk
