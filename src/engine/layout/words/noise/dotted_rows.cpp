// Fills the rows of tiny holes that a white dotted line leaves in the letters.

#include <algorithm>
#include <map>
#include <vector>

#include "engine/layout/records/region_record.h"
#include "engine/layout/words/noise/page_edge_cleanup.h"

namespace zelk {
namespace {

constexpr int max_line_height = 256;

bool is_pinhole(const POLY_BASE& hole) { return hole.box.width() <= 2 && hole.box.height() <= 2; }

// The left edges of the pinholes in each row.
std::map<int, std::vector<int>> pinhole_rows(const BK_LINE& line) {
  // Rows are counted from the top of the line's band, and holes from different letters meet under
  // the same row.
  std::map<int, std::vector<int>> rows;
  for (const CLUMP& clump : line.clumps) {
    for (const POLY_BASE& outline : clump.outlines) {
      // The first outline of negative area ends the search in this clump, along with those after
      // it.
      if (outline.area < 0) break;
      for (const POLY_BASE& hole : outline.children) {
        const int row = hole.box.top - static_cast<int>(line.band_top);
        if (is_pinhole(hole) && row >= 0 && row < max_line_height) rows[row].push_back(hole.box.left);
      }
    }
  }
  return rows;
}

// Six holes at 10, 14, 19, 24, 28 and 33 make five steps of at most 5, which is enough. One wider
// step sets the count back to 0, so the run must be unbroken. The copy is there to be sorted.
bool is_dotted(std::vector<int> holes) {
  constexpr int max_step = 5;
  constexpr int min_steps = 5;
  std::ranges::sort(holes);
  int steps = 0;
  for (std::size_t i = 1; i < holes.size() && steps < min_steps; ++i) {
    steps = holes[i] - holes[i - 1] <= max_step ? steps + 1 : 0;
  }
  return steps == min_steps;
}

// One dotted row could be chance, so two are asked for, in a line of three clumps or more.
bool is_pierced(const BK_LINE& line) {
  constexpr int min_clumps = 3;
  constexpr int min_rows = 2;
  if (line.clumps.size() < min_clumps || line.band_bottom - line.band_top > max_line_height) return false;
  return std::ranges::count_if(pinhole_rows(line), [](const auto& row) { return is_dotted(row.second); }) >= min_rows;
}

}  // namespace

void remove_dotted_lines(POLY_BASE_ILIST& text_regions) {
  for (POLY_REGN& region : only<POLY_REGN>(text_regions)) {
    for (BK_LINE& line : bk_lines(region.textlines)) {
      if (!is_pierced(line)) continue;
      for (CLUMP& clump : line.clumps) {
        // Once a line is pierced, all its pinholes go, including those outside the dotted rows.
        for (POLY_BASE& outline : clump.outlines) outline.children.erase_if(is_pinhole);
      }
    }
  }
}

}  // namespace zelk
