#include "engine/layout/textlines/grid/broken_line_search.h"

#include <unordered_map>

#include "engine/geometry/region/region.h"
#include "engine/layout/textlines/grid/alignment_sifting.h"
#include "engine/layout/textlines/grid/alignment_tracing.h"
#include "engine/layout/textlines/grid/grid_debug.h"
#include "engine/layout/textlines/grid/speck_rules.h"

namespace zelk {

Alignments find_broken_lines(POLY_BASE_ILIST& regions, int resolution, MANWIN* window) {
  I2BOX area;
  CLUMP_LIST clumps;
  std::unordered_map<const CLUMP*, POLY_REGN*> homes;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    area |= region.box;
    for (const CLUMP& clump : region.clumps) homes[&clump] = &region;
    clumps.splice_back(region.clumps);
  }
  Alignments alignments;
  if (clumps.empty()) return alignments;

  BK_GRID grid(area, resolution);
  grid.file_clumps(clumps);
  grid.remove_overlapping_boxes();
  mark_ruling_lines(grid, regions);
  mark_speck_rules(grid);
  const DLIST<BrokenRule> rules = build_rule_lines(grid);
  for (const BrokenRule& rule : rules) erase_rule_specks(grid, rule);
  grid.attach_small_clumps();

  mark_text_features(grid);
  double slope = 0;
  for (const Feature feature : {Feature::left_edge, Feature::right_edge, Feature::gap}) {
    slope = trace_alignments(grid, feature, alignments).value_or(slope);
  }
  sift_alignments(grid, slope, alignments);
  if (window) draw_grid_state(grid, rules, alignments, *window);

  grid.put_back(clumps);
  for (CLUMP* clump : clumps.pointers()) homes.at(clump)->clumps.push_back(clumps.remove(clump));
  return alignments;
}

}  // namespace zelk
