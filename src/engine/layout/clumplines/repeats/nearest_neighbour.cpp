// Searches the grid one strip of cells at a time, and stops at the first strip that holds a neighbour.

#include "engine/layout/clumplines/repeats/nearest_neighbour.h"

#include <algorithm>
#include <cstdlib>

#include "engine/layout/clumplines/neighbourhood/text_bands.h"

namespace zelk {
namespace {

// The resolution that adoption works with is held between these two, so a page that reports less
// or more is measured as if it had the nearer limit.
constexpr int min_adoption_dpi = 200;
constexpr int max_adoption_dpi = 600;

// Boxes are seen along the axis of the search.
bool is_candidate(const I2BOX& box, const I2BOX& own, const NeighbourSearch& search) {
  // Taking the smaller and the larger end lets one test serve searches in both directions; with
  // `from` equal to `to` nothing qualifies. Cells are coarser than these limits, so every clump
  // from the grid still has to pass here.
  return search.low <= box.centre_y() && box.centre_y() <= search.high &&
         std::min(search.from, search.to) < box.centre_x() && box.centre_x() < std::max(search.from, search.to) &&
         (!search.must_overlap || box.v_overlap(own) > 0);
}

// Of two that lie side by side across the axis, the one more in line wins.
bool is_better(const I2BOX& box, const I2BOX& best, const I2BOX& own, int from) {
  if (box.h_overlap(best) >= 0) return box.v_overlap(own) > best.v_overlap(own);
  return std::abs(box.centre_x() - from) < std::abs(best.centre_x() - from);
}

CLUMP* best_in(GridWalk strip, const CLUMP& clump, const NeighbourSearch& search) {
  const I2BOX own = along(search.axis, clump.box);
  CLUMP* best = nullptr;
  for (CLUMP& other : strip) {
    const I2BOX box = along(search.axis, other.box);
    if (&other == &clump || !is_candidate(box, own, search)) continue;
    // Both comparisons in is_better are strict, so on a tie the clump met first stays.
    if (!best || is_better(box, along(search.axis, best->box), own, search.from)) best = &other;
  }
  return best;
}

bool is_small_letter(const I2BOX& box, int inch) {
  return inch / 15 < box.height() && box.height() < inch / 8 && inch / 100 < box.width() && box.width() < inch / 12;
}

}  // namespace

CLUMP* find_neighbour(EDGES_GRID& grid, const CLUMP& clump, const NeighbourSearch& search) {
  const bool in_row = search.axis == RunAxis::row;
  const auto strip_of = [&](int position) { return in_row ? grid.column_of(position) : grid.row_of(position); };
  const int low = in_row ? grid.row_of(search.low) : grid.column_of(search.low);
  const int high = in_row ? grid.row_of(search.high) : grid.column_of(search.high);
  const int step = search.to > search.from ? 1 : -1;
  // One strip past the one that holds `to`, so that the strip of `to` itself is still searched.
  const int end = strip_of(search.to) + step;
  for (int strip = strip_of(search.from); strip != end; strip += step) {
    // A CellRange takes its columns first and then its rows, so the moving strip and the fixed
    // band across it change places with the axis.
    const CellRange cells = in_row ? CellRange{strip, strip, low, high} : CellRange{low, high, strip, strip};
    if (CLUMP* best = best_in(grid.clumps_in(cells), clump, search)) return best;
  }
  return nullptr;
}

void adopt_neighbour_band(EDGES_GRID& grid, CLUMP& dot) {
  // At 300 dpi the left letter's centre lies within 60 pixels of the dot and the right one's
  // within 150. The left letter is 21 to 36 pixels high and 4 to 24 wide, and baselines differ by
  // less than 3.
  const int inch = std::clamp(grid.dpi, min_adoption_dpi, max_adoption_dpi);
  const auto neighbour = [&](int from, int to) {
    return find_neighbour(grid, dot, {RunAxis::row, from, to, dot.box.top - inch / 6, dot.box.bottom + inch / 6});
  };
  const auto on_one_baseline = [&](const CLUMP& a, const CLUMP& b) {
    return std::abs(a.box.bottom - b.box.bottom) < inch / 100;
  };

  const CLUMP* left = neighbour(dot.box.left - inch / 5, dot.box.left);
  if (!left || !on_one_baseline(*left, dot) || !is_small_letter(left->box, inch)) return;
  const CLUMP* right = neighbour(dot.box.right, dot.box.right + inch / 2);
  // Only the right letter needs a band, since that is the one copied. Its size is not tested by
  // itself but against the left letter, and each early return leaves the dot's band as it was.
  if (!right || !has_band(*right) || !on_one_baseline(*left, *right)) return;
  if (std::abs(left->box.height() - right->box.height()) >= inch / 60) return;
  dot.band_top = right->band_top;
  dot.band_bottom = right->band_bottom;
  dot.band_quarter = right->band_quarter;
}

}  // namespace zelk
