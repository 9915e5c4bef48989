// Runs single steps of the neighbourhood search and draws what they find. The engine calls none of this.
// A window may be null; the clumps are changed all the same. A given clump must be in the list.
#pragma once

#include "engine/layout/clumplines/neighbourhood/edges_grid.h"
#include "host/base/statistics.h"

namespace zelk {

class MANWIN;
class PIXELS;

void test_hlines(MANWIN* window, const GridSetup& setup, CLUMP_LIST& clumps, CLUMP& clump);
void test_textlines(MANWIN* window, const GridSetup& setup, CLUMP_LIST& clumps, CLUMP& clump);
void test_repeats(MANWIN* window, const GridSetup& setup, CLUMP_LIST& clumps, CLUMP& clump);
void test_vrepeats(MANWIN* window, const GridSetup& setup, CLUMP_LIST& clumps, CLUMP& clump);
// Shows the coverage map.
void test_occs(MANWIN* window, const GridSetup& setup, CLUMP_LIST& clumps);

// Writes each clump's hline_vote, and revises which outlines count as pieces of rules.
void run_search_with_vote_display(MANWIN* window, const GridSetup& setup, CLUMP_LIST& clumps);

// Those of the list that have nothing like a letter near them in the grid become noise. The image may be null.
void mark_noise_clumps(EDGES_GRID& grid, const PIXELS* image, CLUMP_LIST& clumps);

// Straight lines through the nearly horizontal stretches of an outline.
struct HorizontalRuns {
  CLMS::Line leftwards;
  CLMS::Line rightwards;
};
HorizontalRuns fit_horizontal_runs(const POLY_STEP& outline);

}  // namespace zelk
