// Looks at the block twice: as it is, and transposed, where its columns of text are rows like any other.

#include "engine/layout/clumplines/directions/clump_directions.h"

#include <algorithm>
#include <optional>
#include <utility>

#include "engine/geometry/region/region.h"
#include "engine/layout/clumplines/directions/direction_evidence.h"
#include "engine/layout/clumplines/directions/direction_refinement.h"
#include "engine/layout/clumplines/neighbourhood/edges_tunables.h"
#include "engine/layout/clumplines/neighbourhood/neighbourhood_search.h"
#include "engine/layout/clumplines/neighbourhood/text_bands.h"

namespace zelk {
namespace {

// Specks have no say in the direction of text.
INT_THRESHOLD edges_direction_exclude_small{"edges_direction_exclude_small", 1};

constexpr int max_speck_size = 2;
// An overlap has to exceed both this and the share below: rows 20 high ask for more than 6, rows
// 10 high for more than 4 and not 3.
constexpr int min_band_overlap = 4;
constexpr double min_band_overlap_share = 0.3;
// At 300 dpi a cell counts as small below 6 * 300 * 300 = 540000 square pixels.
constexpr int small_cell_square_inches = 6;

// Takes out of the grid the clumps that do not take part, and gives each of the others a copy and a record.
CLUMP_LIST make_transposed_clumps(EDGES_GRID& grid, CLUMP_LIST& left_out) {
  CLUMP_LIST copies;
  // The walk goes over pointers because take_from_list removes clumps from the lists that are
  // being walked.
  for (CLUMP* clump : grid.clumps().pointers()) {
    if (!is_live_clump(*clump)) {
      take_from_list(clump);
    } else if (edges_direction_exclude_small && clump->first_outline()->count < edges_min_outline_points) {
      clump->set_flag(CLUMP_FLAGS::no_direction);
      left_out.push_back(take_from_list(clump));
    } else {
      CLUMP* copy = copies.emplace_back(*clump);
      copy->box = clump->box.transposed();
      // The copy gets the very outline of its clump, so only its box is transposed.
      copy->outlines.push_back(clump->first_outline());
      // Later steps reach the record through `pair` and go from it to either clump, so every clump
      // that stays in the grid needs this link.
      CLUMP2::link(*clump, *copy);
    }
  }
  return copies;
}

// The nearest so far on one side; of two as near, the one that shares more of the band.
struct SideNeighbour {
  CLUMP2* record = nullptr;
  int gap = 0;
  int overlap = 0;

  void consider(const SideNeighbour& other) {
    // A full tie keeps the neighbour found first. Gaps may be negative where boxes overlap, and
    // such a neighbour counts as nearer than one that lies clear.
    if (!record || other.gap < gap || (other.gap == gap && other.overlap > overlap)) *this = other;
  }
};

struct SideNeighbours {
  SideNeighbour left;
  SideNeighbour right;
  std::optional<int> free_from;  // where the nearest ink on either side ends and begins
  std::optional<int> free_to;
};

// Picks the links by overlap with the clump's band, but measures the free space by ink beside its
// own box.
SideNeighbours find_side_neighbours(EDGES_GRID& grid, const CLUMP& clump) {
  const I2BOX& own = clump.box;
  const I2BOX rows = own | band_box(clump);
  const int min_overlap = std::max(static_cast<int>(min_band_overlap_share * rows.height()), min_band_overlap);
  // A stroke 4 wide and 20 high gives 16 < 20, so its search area grows by 2 on both sides.
  const bool is_stroke = 4 * own.width() < own.height();
  SideNeighbours sides;
  for (const CLUMP& other :
       grid.clumps_in(grid.window_around(rows.grown(is_stroke ? own.width() / 2 : 0, 0), 1.0, 0))) {
    if (&other == &clump) continue;
    const I2BOX& box = other.box;
    const int overlap = (box | band_box(other)).v_overlap(rows);
    if (std::min(box.width(), box.height()) > max_speck_size && overlap > min_overlap) {
      // Both edges must lie further out on the same side. Beside a clump from 10 to 20, a box from
      // 8 to 15 is a left neighbour with gap -5, while one from 12 to 18 is on neither side.
      if (box.left < own.left && box.right < own.right) {
        sides.left.consider({other.pair, own.left - box.right, overlap});
      } else if (box.left > own.left && box.right > own.right) {
        sides.right.consider({other.pair, box.left - own.right, overlap});
      }
    }
    // Specks refused as neighbours above still bound the free space here.
    if (box.v_overlap(own) <= 0) continue;
    if (box.right < own.left) sides.free_from = std::max<int>(sides.free_from.value_or(box.right), box.right);
    if (box.left > own.right) sides.free_to = std::min<int>(sides.free_to.value_or(box.left), box.left);
  }
  return sides;
}

// For columns the grid is that of the transposed copies.
void link_clump_neighbours(EDGES_GRID& grid, RunAxis axis) {
  const auto [backwards, forwards] = sides_along(axis);
  for (const CLUMP& clump : grid.clumps()) {
    const SideNeighbours sides = find_side_neighbours(grid, clump);
    CLUMP2& record = *clump.pair;
    record.*backwards.link = sides.left.record;
    record.*forwards.link = sides.right.record;
    // Each pass sets only the two edges along its own axis and keeps the other two, so the row
    // pass and the column pass together fill in one clearance. A side without ink ends at the
    // clump's own edge.
    const I2BOX known = along(axis, record.clearance);
    record.clearance = along(axis, I2BOX{sides.free_from.value_or(clump.box.left), known.top,
                                         sides.free_to.value_or(clump.box.right), known.bottom});
  }
}

// The box stays upright while the band comes from the transposed copy, so band_top and band_bottom
// of a vertical clump are positions across the page.
void take_over_column(CLUMP& clump, const CLUMP& copy) {
  using enum CLUMP_FLAGS;
  clump.line_vote = copy.line_vote;
  clump.band_quarter = copy.band_quarter;
  clump.band_top = copy.band_top;
  clump.band_bottom = copy.band_bottom;
  clump.flags.copy({line_above, similar_line_above, line_below, similar_line_below, descender}, copy.flags);
}

void decide_clump_directions(const POLY_REGN& block, EDGES_GRID& grid) {
  const bool small_cell =
      block.type == REGN_TYPE::CELL && block.box.area() < small_cell_square_inches * grid.dpi * grid.dpi;
  std::vector<CLUMP2*> records;
  for (const CLUMP& clump : grid.clumps()) records.push_back(clump.pair);
  // This must come before the refinement, which reads the start boxes and directions it leaves in
  // the records.
  run_direction_tests(records, small_cell);
  refine_directions(records, grid, small_cell);
  for (const CLUMP2* record : records) {
    const bool vertical = record->direction() == CLUMP_DIR::vertical;
    record->clump->set_flag(CLUMP_FLAGS::vertical_text, vertical);
    if (vertical) take_over_column(*record->clump, *record->transposed);
  }
}

bool unload_judged_clumps(EDGES_GRID& grid, CLUMP_LIST& clumps) {
  bool any_vertical = false;
  // The flags are read first, because splicing the cells moves the clumps out of the grid.
  for (const CLUMP& clump : grid.clumps()) any_vertical |= clump.flag(CLUMP_FLAGS::vertical_text);
  for (CLUMP_LIST& cell : grid.cells()) clumps.splice_back(cell);
  return any_vertical;
}

std::vector<CLUMP*> clumps_in_cells(POLY_REGN& table) {
  std::vector<CLUMP*> clumps;
  for (POLY_REGN& cell : only<POLY_REGN>(table.children)) {
    if (cell.type != REGN_TYPE::CELL) continue;
    for (POLY_REGN& text : only<POLY_REGN>(cell.children)) {
      if (text.type != REGN_TYPE::TEXT) continue;
      for (CLUMP& clump : text.clumps) clumps.push_back(&clump);
    }
  }
  return clumps;
}

}  // namespace

bool find_clump_directions(const GridSetup& setup, const POLY_REGN& block, EDGES_GRID& grid, CLUMP_LIST& clumps) {
  GridSetup transposed_setup = setup;
  transposed_setup.area = setup.area.transposed();
  EDGES_GRID transposed(transposed_setup);
  CLUMP_LIST copies = make_transposed_clumps(grid, clumps);
  // Linking compares bands and follows `pair`, so the copies must have their records and votes
  // before either grid is linked.
  place_and_vote(transposed, copies, setup.flags);

  link_clump_neighbours(grid, RunAxis::row);
  link_clump_neighbours(transposed, RunAxis::column);
  // The tests follow links along both axes, so both grids must be linked by now.
  decide_clump_directions(block, grid);
  return unload_judged_clumps(grid, clumps);
}

void vote_table_cell_clump_flag(POLY_REGN& table) {
  const std::vector<CLUMP*> clumps = clumps_in_cells(table);
  DirectionTally tally;
  for (const CLUMP* clump : clumps) tally.add(clump->text_direction());
  for (CLUMP* clump : clumps) {
    if (clump->flag(CLUMP_FLAGS::no_direction)) {
      // A tie makes the small clumps horizontal: with 5 votes each, 5 > 5 fails and the vertical
      // flag is cleared. Their no_direction flag stays set.
      clump->set_flag(CLUMP_FLAGS::vertical_text, tally.vertical > tally.horizontal);
    }
  }
}

}  // namespace zelk
