// Lines are made in three passes. The first finds them from the clumps of ordinary height and so learns the skew; the
// second hands all clumps out again to the straightened lines; the third places whatever is left.
#include "engine/layout/textlines/making/line_making.h"

#include <algorithm>
#include <set>
#include <utility>
#include <vector>

#include "engine/layout/records/clump_heights.h"
#include "engine/layout/records/clump_order.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/stage_break.h"
#include "engine/layout/textlines/grid/clump_grid.h"
#include "engine/layout/textlines/grid/grid_line_builder.h"
#include "engine/layout/textlines/making/clump_scan.h"
#include "engine/layout/textlines/making/height_filter.h"
#include "engine/layout/textlines/making/interlopers.h"
#include "engine/layout/textlines/making/line_merging.h"
#include "engine/layout/textlines/making/row_order.h"
#include "host/base/arithmetic.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Values above 2 also count as grid_only, as make_textlines compares with >=.
enum LineBuilder { passes_only = 0, grid_filter_and_passes = 1, grid_only = 2 };
// The ways of making lines that are combined.
INT_THRESHOLD makeline_builder{"makeline_builder", grid_filter_and_passes};

// The first pass measures the skew instead of taking the known one.
BOOL_THRESHOLD makeline_first_pass_own_skew{"makeline_first_pass_own_skew", true};
// Takes out lines that are made of another line's marks.
BOOL_THRESHOLD makeline_remove_interlopers{"makeline_remove_interlopers", true};
// Orders lines by rows, not by their tops alone.
BOOL_THRESHOLD makeline_sort_into_rows{"makeline_sort_into_rows", true};
BOOL_THRESHOLD makeline_skip_reassignment{"makeline_skip_reassignment", false};  // keeps the first assignment of clumps

int gap_of(const BK_REGN& info) { return makeline_gap_multiple * info.typical_height; }

// Before the line spacing is known, bands grow only half as far.
LineReach first_reach(const BK_REGN& info) {
  // With an expansion factor of 3, a band may grow to 2 typical heights here, against 3 in the
  // later scans.
  return {gap_of(info), ((makeline_line_expansion - 1) / 2 + 1) * info.typical_height};
}

// Reads the region's line spacing and skew, so both must have been estimated before. The spacing
// caps the expansion to keep a band from reaching into the next line: for a typical height of 20,
// a factor of 3 and a spacing of 45, it is 45 and not 60.
ClumpScan later_scan(ScanMode mode, const BK_REGN& info) {
  const double expansion = std::min<double>(info.line_spacing, dblmuldbl(info.typical_height, makeline_line_expansion));
  return {mode, {gap_of(info), expansion}, info.start_x, info.skew};
}

// The scan relies on clumps that run from left to right. Those it does not place remain in
// `clumps`.
ScanResult sort_and_assign(CLUMP_LIST& clumps, const ClumpScan& scan, POLY_REGN& region) {
  clumps.sort(compare_clumps_by_x);
  return assign_clumps_to_lines(clumps, scan, region);
}

// The lines keep their bands and ends, and get their clumps anew.
void reassign_clumps(POLY_REGN& region, const ClumpScan& scan) {
  // The emptied lines stay in the region as targets for the scan. Those that get nothing back are
  // only deleted by refit_lines, which therefore has to follow.
  for (BK_LINE& line : bk_lines(region.textlines)) region.clumps.splice_back(line.clumps);
  sort_and_assign(region.clumps, scan, region);
}

void merge_lines(POLY_REGN& region, const ClumpScan& scan, ParseFlags flags) {
  merge_overlapping_textlines(region, scan.reach.gap, flags, scan.reach.expansion);
}

void sort_lines(TEXT_LINE_LIST& lines) {
  makeline_sort_into_rows ? sort_textlines_into_rows(lines) : lines.sort(compare_lines_by_rows);
}

// Deletes those that have no clumps.
void refit_lines(POLY_REGN& region) {
  const BK_REGN& info = *bk_regn(region);
  region.textlines.erase_if([](const TEXT_LINE& line) { return bk_line(line)->clumps.empty(); });
  for (BK_LINE& line : bk_lines(region.textlines)) {
    const double old_bottom = line.bottom_offset;
    // Only a line without an earlier fit, such as one that the last scan began, takes the region's
    // skew. The others keep their slope.
    if (line.slope == unfitted || old_bottom == unfitted) line.slope = info.skew;
    line.fit_constrained_line(info.small_limit);
    // Rows count downwards, so a positive difference is a move up. At a typical height of 20, it
    // is reported from just over 40 pixels.
    if (old_bottom - line.bottom_offset > 2 * info.typical_height) {
      log_message(LogLevel::trace, "a refit moved the line at y = %.0f up to %.0f", old_bottom, line.bottom_offset);
    }
  }
}

// A large figure between two small lines would else be shared out among them.
void start_lines_of_large_print(POLY_REGN& region, const ClumpScan& scan) {
  CLUMP_LIST& big_clumps = bk_regn(region)->big_clumps;
  std::vector<const CLUMP*> candidates;
  for (const CLUMP& clump : big_clumps) candidates.push_back(&clump);
  std::set<const CLUMP*> letters;
  // A letter inside a word can turn up in two pairs, and the set keeps it once. A large clump that
  // pairs with no other stays behind and waits for the second pass.
  for (const auto& [left, right] : pairs_in_words(std::move(candidates))) letters.insert({left, right});
  CLUMP_LIST words = big_clumps.extract_if([&](const CLUMP& clump) { return letters.contains(&clump); });
  sort_and_assign(words, scan, region);
  big_clumps.splice_back(words);
}

// Answers the skew of the page, roughly.
double assign_clumps1(POLY_BASE_ILIST& regions, std::optional<double> known_skew) {
  STAT_1D page_skew;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    const BK_REGN& info = *bk_regn(region);
    // Counted before the scan, which moves clumps out of this list. The count is the region's
    // weight in the page skew: 0.01 from 300 clumps and 0.03 from 100 give 0.015.
    const int clump_count = region.clumps.size();
    const ClumpScan scan{ScanMode::clear_cases, first_reach(info), info.start_x, known_skew};
    const double found_skew = sort_and_assign(region.clumps, scan, region).skew;
    start_lines_of_large_print(region, scan);
    const double skew = known_skew.value_or(found_skew);
    for (BK_LINE& line : bk_lines(region.textlines)) {
      // All lines of the region share one slope while they are sorted, so that their order does
      // not depend on the tilt of single lines. The free fit afterwards gives each its own slope,
      // from which estimate_skews works.
      line.slope = skew;
      line.fit_constrained_line(info.small_limit);
    }
    sort_lines(region.textlines);
    for (BK_LINE& line : bk_lines(region.textlines)) line.fit_free_line(info.small_limit);
    page_skew.add(skew, clump_count);
  }
  return page_skew.mean();
}

void assign_clumps2(POLY_REGN& region, ParseFlags flags) {
  BK_REGN& info = *bk_regn(region);
  // Has to come before later_scan, which copies the expansion derived from this spacing into the
  // scan.
  info.estimate_line_spacing(region);
  const ClumpScan scan = later_scan(ScanMode::join_only, info);
  // Merging first means that the clumps are handed out to whole lines and not to their fragments.
  // Ordinary clumps go first, then the big and the small ones, which can join lines here but start
  // none.
  merge_lines(region, scan, flags);
  reassign_clumps(region, scan);
  sort_and_assign(info.big_clumps, scan, region);
  sort_and_assign(info.small_clumps, scan, region);
  refit_lines(region);
  sort_lines(region.textlines);
  // The refit has moved the lines, so some may overlap only now.
  merge_lines(region, scan, flags);
}

double mean_fit_error(const TEXT_LINE_LIST& lines) {
  STAT_1D errors;
  for (const BK_LINE& line : bk_lines(lines)) errors.add(line.bottom_rms);
  return errors.mean();
}

void assign_clumps3(POLY_REGN& region, ParseFlags flags) {
  BK_REGN& info = *bk_regn(region);
  const ClumpScan scan = later_scan(ScanMode::last_resort, info);
  const int old_line_count = region.textlines.size();
  int new_lines = 0;
  for (CLUMP_LIST* clumps : {&region.clumps, &info.big_clumps, &info.small_clumps}) {
    // There is no sort here: the scan relies on the order from left to right in which the second
    // pass left these lists.
    new_lines += assign_clumps_to_lines(*clumps, scan, region).new_lines;
  }
  stage_break(StageLevel::detail, "Final assign", "line sort");
  refit_lines(region);
  sort_lines(region.textlines);

  // Both tests are needed. One line started and one deleted leave the count unchanged, while a
  // deletion alone leaves new_lines at 0.
  if ((new_lines > 0 || region.textlines.size() != old_line_count) && !makeline_skip_reassignment) {
    stage_break(StageLevel::detail, "line sort", "Expand");
    merge_lines(region, scan, flags);
    stage_break(StageLevel::detail, "Expand", "reassign");
    reassign_clumps(region, scan);
    // The scan may have started lines again or left some empty, so the fit and the sort are
    // repeated before the final merge.
    refit_lines(region);
    stage_break(StageLevel::detail, "reassign", "re-sort");
    sort_lines(region.textlines);
  }

  stage_break(StageLevel::detail, "line sort", "final expand");
  merge_lines(region, scan, flags);
  stage_break(StageLevel::detail, "final expand", "final fit");
  refit_lines(region);
  info.fit_error = mean_fit_error(region.textlines);
  stage_break(StageLevel::detail, "final fit", "final sort");
  // Sorts into rows even if makeline_sort_into_rows is off, since the callers count on reading
  // order.
  sort_textlines_into_rows(region.textlines);
  info.estimate_line_spacing(region);
  region.noise_clumps.splice_back(region.clumps);
}

// `pass` only names the stage that has just ended. With the removal switched off there is no such
// stage, which is why make_textlines chooses the name that it reports before the third pass.
void remove_interlopers_after(const char* pass, POLY_BASE_ILIST& regions) {
  if (!makeline_remove_interlopers) return;
  stage_break(StageLevel::minor, pass, "Interlopers");
  for (POLY_REGN& region : only<POLY_REGN>(regions)) remove_interlopers(region);
}

}  // namespace

double make_textlines(POLY_BASE_ILIST& regions, int resolution, ParseFlags flags, std::optional<double> known_skew) {
  // The grid builder replaces all three passes, and neither the flags nor the known skew reach it.
  if (makeline_builder >= grid_only) return build_text_lines(regions, resolution);
  if (makeline_builder == grid_filter_and_passes) filter_region_clumps(regions, resolution);
  // Also makes the BK_REGN that the passes dereference without a check, so it must run for every
  // region before the first pass.
  for (POLY_REGN& region : only<POLY_REGN>(regions)) filter_clumps(region);

  stage_break(StageLevel::minor, "Filter Clumps", "Assign1");
  // By default even a known skew is withheld here. The result is no more than the fallback for
  // estimate_skews.
  const double rough_skew = assign_clumps1(regions, makeline_first_pass_own_skew ? std::nullopt : known_skew);

  stage_break(StageLevel::minor, "Assign1", "Assign2");
  // Needs the lines of all regions, and sets the skew that later_scan and refit_lines read. So the
  // first pass has to end for the whole page before the second begins for any region.
  const double skew = estimate_skews(regions, known_skew, rough_skew);
  for (POLY_REGN& region : only<POLY_REGN>(regions)) assign_clumps2(region, flags);
  remove_interlopers_after("Assign2", regions);

  stage_break(StageLevel::minor, makeline_remove_interlopers ? "Interlopers" : "Assign2", "Assign3");
  for (POLY_REGN& region : only<POLY_REGN>(regions)) assign_clumps3(region, flags);
  remove_interlopers_after("Assign3", regions);
  return skew;
}

}  // namespace zelk
