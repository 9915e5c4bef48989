// The order of the passes over a block's clumps.

#include "engine/layout/clumplines/neighbourhood/neighbourhood_search.h"

#include "engine/layout/clumplines/directions/clump_directions.h"
#include "engine/layout/clumplines/directions/fragment_joining.h"
#include "engine/layout/clumplines/neighbourhood/line_votes.h"
#include "engine/layout/clumplines/neighbourhood/text_bands.h"
#include "engine/layout/clumplines/repeats/dotted_lines.h"
#include "engine/layout/clumplines/repeats/repeat_runs.h"
#include "engine/run/global_info.h"

namespace zelk {

// Runs the passes over a block's clumps in a fixed order: placing, bands, votes, repeats, dotted
// lines and, for Asian text, directions. place_and_vote works in two rounds. The large clumps go
// in first, and the coverage, bands and vote map are built from them; then the rest join, the
// coverage is rebuilt, and find_bands measures just the clumps still unmeasured.
void place_and_vote(EDGES_GRID& grid, CLUMP_LIST& clumps, ParseFlags flags) {
  grid.place_large(clumps, flags);
  grid.build_coverage();
  if (GlobalInfo::cancel) return;
  find_bands(grid);
  if (GlobalInfo::cancel) return;
  vote_lines(grid);
  if (GlobalInfo::cancel) return;
  grid.build_vote_map();
  grid.place_all(clumps);
  grid.build_coverage();
  find_bands(grid);
}

bool search_clump_neighbourhoods(const PIXELS* image, const GridSetup& setup, POLY_REGN& block, CLUMP_LIST& clumps,
                                 bool force_asian) {
  GridSetup mode = setup;
  if (force_asian) mode.flags |= asian_parse;
  if (mode.flags.has_any(asian_parse | ParseFlag::arabic)) join_fragments(mode, clumps);

  EDGES_GRID grid(setup);
  place_and_vote(grid, clumps, mode.flags);
  if (GlobalInfo::cancel) return false;
  // Chains of dots and dashes start from clumps with repeat marks, so the repeats have to be found
  // before find_dotted_lines runs.
  find_bucket_repeats(image, grid);
  if (GlobalInfo::cancel) return false;
  check_block_dotted_lines(block, grid);
  find_dotted_lines(grid, mode.flags);

  if (mode.flags.has_any(asian_parse) && !mode.flags.has(ParseFlag::no_text_direction)) {
    return find_clump_directions(mode, block, grid, clumps);
  }
  // The clumps were moved into the grid and must go back to the list before it is destroyed.
  grid.release(clumps);
  return false;
}

}  // namespace zelk
