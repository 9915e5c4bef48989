/*
 * Flags regions whose characters look broken into dots or pieces. The character widths are
 * estimated first, as the counting needs both them and the edge profiles rebuilt on the way. Wide
 * gaps, the cells between them and the edges near the cells' ends are counted in the BK_REGN, then
 * compared with the character count and with each other. Flags are set here but not cleared.
 */
#include "engine/layout/words/pitch/dot_matrix.h"

#include "engine/layout/records/region_record.h"
#include "engine/layout/words/pitch/char_widths.h"
#include "engine/layout/words/pitch/profile.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

INT_THRESHOLD dotmatrix_gap_length{"dotmatrix_gap_length", 3};  // From the ink's edge, which is not white yet.
INT_THRESHOLD dotmatrix_min_chars{"dotmatrix_min_chars", 6};    // a shorter text shows no pattern
DOUBLE_THRESHOLD dotmatrix_gaps_per_char{"dotmatrix_gaps_per_char", 0.9};    // the white between the dots of a letter
DOUBLE_THRESHOLD dotmatrix_cells_per_gap{"dotmatrix_cells_per_gap", 0.9};    // how regular it is
DOUBLE_THRESHOLD dotmatrix_edges_per_char{"dotmatrix_edges_per_char", 3.5};  // a letter of dots has many edges

// The edges of pieces within a narrowest character's width of either end of the cell. Those near both count twice.
int count_inner_edges(Profile edges, int start, int end, double min_width) {
  int count = 0;
  // The cell's first and last columns are left out. In a cell from 100 up to 130 with a minimum
  // width of 18, an edge at 115 counts twice and one at 125 once.
  for (int x = start + 1; x <= end - 2; ++x) {
    if (edges[x] > 0) count += (x - start < min_width) + (end - x < min_width);
  }
  return count;
}

void count_cell(BK_REGN& record, Profile edges, int start) {
  ++record.wide_gaps;
  const int end = edges.find_wide_gap(start, dotmatrix_gap_length - 1);
  // Too wide for a single character; its gap stays counted, which lowers the share of cells.
  if (end - start >= record.max_char_width) return;
  ++record.gap_cells;
  record.cell_edges += count_inner_edges(edges, start, end, record.min_char_width);
}

void count_line_evidence(BK_REGN& record, Profile edges) {
  if (edges.size() == 0) return;
  const int two_cells = std::max(static_cast<int>(record.min_char_width + record.max_char_width), 1);
  int ink = edges.find_non_negative(0);
  count_cell(record, edges, ink);
  while (true) {
    const int gap = edges.find_negative(ink + 1);
    // The length over the mean of the two bounds, rounded. With 18 and 60, a stretch of 100 gives
    // 239 / 78 = 3, but one of 19 gives 0, so small dots add gaps without adding characters.
    record.char_count += (two_cells / 2 + 2 * std::max(gap - ink - 1, 0)) / two_cells;
    if (gap == edges.size()) return;
    ink = edges.find_non_negative(gap);
    if (ink - gap >= dotmatrix_gap_length - 1) count_cell(record, edges, ink);
  }
}

void count_dot_matrix_evidence(POLY_REGN& region) {
  BK_REGN& record = *bk_regn(region);
  record.char_count = record.wide_gaps = record.gap_cells = record.cell_edges = 0;
  for (const BK_LINE& line : bk_lines(region.textlines)) count_line_evidence(record, line.edge_profile);
}

bool exceeds(int count, double factor, int other) { return static_cast<float>(count) > dblmuldbl(factor, other); }

}  // namespace

void detect_dot_matrix(POLY_BASE_ILIST& regions, int resolution) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    estimate_char_width_range(region, resolution);
    count_dot_matrix_evidence(region);
    const BK_REGN& record = *bk_regn(region);
    if (!record.non_junk || record.char_count < dotmatrix_min_chars) continue;

    // With 100 characters, 95 wide gaps and 90 cells pass, as 95 > 90 and 90 > 85.5.
    if (exceeds(record.wide_gaps, dotmatrix_gaps_per_char, record.char_count) &&
        exceeds(record.gap_cells, dotmatrix_cells_per_gap, record.wide_gaps)) {
      region.set_region_flag(REGN_FLAGS::dot_matrix);
    }
    const bool suspect = region.region_flag(REGN_FLAGS::dot_matrix) ||
                         exceeds(record.cell_edges, dotmatrix_edges_per_char, record.char_count);
    // With those 95 gaps, 400 edges exceed 332.5, and the region is flagged if its spread is below
    // about 4.2.
    if (suspect && exceeds(record.cell_edges, dotmatrix_edges_per_char, record.wide_gaps) &&
        exceeds(record.cell_edges, record.spacing_spread, record.wide_gaps)) {
      region.set_region_flag(REGN_FLAGS::fragmented);
    }
  }
}

}  // namespace zelk
