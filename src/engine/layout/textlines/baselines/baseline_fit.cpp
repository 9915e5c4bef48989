/*
 * Walks regions and their lines through the baseline steps, leaving the measuring and fitting to
 * calls on BK_LINE and to helpers such as fit_line_baseline. make_baseboxes has to run before the
 * fits, because fit_line_baseline is called only for lines that have baseboxes. The region loops
 * ignore what that call returns, while refit_merged_line follows the returned part itself.
 */
#include "engine/layout/textlines/baselines/baseline_fit.h"

#include "engine/layout/textlines/baselines/line_baseline.h"
#include "engine/layout/textlines/making/line_making.h"

namespace zelk {
namespace {

// The record is ensured before its flag is read, so it can be dereferenced for the visitor.
template <class Visit>
void for_each_unfinished(POLY_BASE_ILIST& regions, Visit visit) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    if (!ensure_bk_regn(region).flag(BKREG_SUBLINES_DONE)) visit(region, *bk_regn(region));
  }
}

}  // namespace

void make_baseboxes(PIXELS& image, CLASSAPI* classifier, POLY_BASE_ILIST& regions, ParseFlags flags) {
  for_each_unfinished(regions, [&](POLY_REGN& region, const BK_REGN& info) {
    int clumps = 0;
    int slices = 0;
    for (BK_LINE& line : bk_lines(region.textlines)) {
      clumps += line.clump_count;
      slices += line.create_baseboxes(image, classifier, info.typical_height, flags);
      refit_straight_line(line, info);
    }
    // A first estimate of how much the print touches, by which pre-chopping weighs its scores.
    region.chop_fraction = clumps > 0 ? static_cast<float>(slices) / static_cast<float>(clumps) : 0;
  });
  // Takes the whole list, finished regions included, and waits until the loop has refitted the
  // lines.
  estimate_skews(regions, std::nullopt, 0);
}

void recreate_line_baseboxes(BK_LINE& line) {
  if (!line.baseboxes.empty()) line.simply_create_baseboxes();
}

void remake_baseboxes(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (BK_LINE& line : bk_lines(region.textlines)) {
      if (line.baseboxes.empty()) continue;
      line.simply_create_baseboxes();
      measure_residuals(line);
    }
  }
}

// In the loops below, a part that is split off follows its line and so has its own turn.

void fit_each_line_baseline(POLY_BASE_ILIST& regions, bool only_one_line_regions) {
  for_each_unfinished(regions, [&](POLY_REGN& region, const BK_REGN&) {
    if (only_one_line_regions && !region.textlines.has_one_member()) return;
    for (BK_LINE& line : bk_lines(region.textlines)) split_line_at_height_step(line, region);
  });
}

void fit_baselines(POLY_BASE_ILIST& regions) {
  for_each_unfinished(regions, [](POLY_REGN& region, const BK_REGN& info) {
    for (BK_LINE& line : bk_lines(region.textlines)) {
      if (deserves_free_fit(line)) line.fit_free_line(info.small_limit);
      // Done even for a line without baseboxes, which then skips the fit below.
      straighten_baseline(line);
      if (!line.baseboxes.empty()) fit_line_baseline(line, region);
    }
  });
}

void refit_region_baselines(POLY_REGN& region, POLY_BASE_ILIST& regions) {
  for (BK_LINE& line : bk_lines(region.textlines)) {
    if (!line.baseboxes.empty()) fit_line_baseline(line, region);
  }
  borrow_neighbour_baselines(regions);
}

int refit_merged_line(BK_LINE& line, POLY_REGN& region) {
  int splits = 0;
  // Each fit answers the part it split off, or null, and that part is fitted next. A line that
  // breaks twice takes three rounds and gives 2.
  for (BK_LINE* part = &line; part && !part->baseboxes.empty();) {
    straighten_baseline(*part);
    part = fit_line_baseline(*part, region);
    if (part) ++splits;
  }
  return splits;
}

}  // namespace zelk
