/*
 * Cuts clumps within their text lines and then hands them over to the region. Chopping and
 * counting both walk the clump lists of the lines, while hand_clumps_to_region empties those lists
 * into the region's own. So chopping and any count by lines must come before either of the set-up
 * functions. The two set-ups share that one walk and differ only in what they do to each clump on
 * the way.
 */
#include "engine/layout/blocking/core_setup.h"

#include <algorithm>

#include "engine/layout/records/region_record.h"
#include "engine/layout/stage_break.h"
#include "engine/layout/textlines/baselines/baseline_fit.h"
#include "engine/model/clump/asterisk.h"
#include "engine/model/clump/bullet_limits.h"
#include "engine/model/clump/candidate.h"
#include "engine/recognition/chop/vector/chop_points.h"
#include "engine/recognition/chop/vector/seam_cutting.h"

namespace zelk {
namespace {

// Settles touching letters before the words are made.
BOOL_THRESHOLD blocking_run_preprechop{"blocking_run_preprechop", true};

constexpr int progress_before_chopping = 10;
constexpr int progress_of_chopping = 40;

int count_clumps(const POLY_REGN& region) {
  int count = 0;
  for (const BK_LINE& line : bk_lines(region.textlines)) count += line.clumps.size();
  return count;
}

// The list must not be empty, since the space is made from its last clump. Both callers see to
// that.
CLUMP* append_closing_space(CLUMP_LIST& clumps) {
  return clumps.push_back(clumps.back()->space_clump(nullptr, CLUMP_SPACE::definite));
}

// As between two paragraphs. Without letters beside them they pass for letters that touch, and "*" becomes ">l<".
bool holds_only_asterisks(const BK_LINE& line) { return std::ranges::all_of(line.clumps, is_asterisk); }

// Answers the number of clumps that the line had.
int vectchop_line(BK_LINE& line, CLASSAPI* classifier, POLY_REGN& region) {
  // The line is left whole, but its clumps still count towards the progress.
  if (holds_only_asterisks(line)) return line.clumps.size();
  int count = 0;
  for (CLUMP_IT it = line.clumps.begin(); it; ++it, ++count) {
    VECT_CHOP::vchop_clump(*it);
    if (!blocking_run_preprechop || !it->sublines.known() || is_compact_as_bullet(it->perimeter(), it->area())) {
      continue;
    }

    // The chopper needs a neighbour for the last piece's candidate to end at.
    const CLUMP* stand_in = it.at_last() ? append_closing_space(line.clumps) : nullptr;
    vchop_prechop_clump(it, line.clumps, *line.line, classifier, region);
    // Left in the list, the space would be counted among the line's clumps, and
    // hand_clumps_to_region would later add a second one behind it.
    line.clumps.erase(stand_in);
  }
  return count;
}

// Calls `prepare` with each clump of the region's lines, the closing spaces included, and its line.
template <class Prepare>
void hand_clumps_to_region(POLY_REGN& region, Prepare prepare) {
  // Gathers the lines first, because splicing each one straight to the front of the region would
  // put the last line first.
  CLUMP_LIST in_reading_order;
  for (BK_LINE& line : bk_lines(region.textlines)) {
    TEXT_LINE& text_line = *line.line;
    text_line.first_clump = line.clumps.front();
    text_line.end_clump = line.clumps.empty() ? nullptr : append_closing_space(line.clumps);
    for (CLUMP& clump : line.clumps) {
      // Linking is done while the line still has a list of its own. The closing space therefore
      // has no next clump, and no candidate runs on into the line below.
      if (CLUMP* next = clump.next()) {
        (clump.groups.empty() ? clump.make_clumpgrp() : clump.groups.front())->set_end(next);
      }
      prepare(clump, text_line);
    }
    in_reading_order.splice_back(line.clumps);
  }
  region.clumps.splice_front(in_reading_order);
}

}  // namespace

int count_line_clumps(const POLY_BASE_ILIST& text_regions) {
  int count = 0;
  for (const POLY_REGN& region : only<POLY_REGN>(text_regions)) count += count_clumps(region);
  return count;
}

void count_region_clumps(POLY_BASE_ILIST& text_regions) {
  for (POLY_REGN& region : only<POLY_REGN>(text_regions)) ensure_bk_regn(region).char_count = count_clumps(region);
}

void vectchop_clumps(POLY_BASE_ILIST& text_regions, CLASSAPI* classifier) {
  const int total = count_line_clumps(text_regions);
  int done = 0;
  for (POLY_REGN& region : only<POLY_REGN>(text_regions)) {
    for (BK_LINE& line : bk_lines(region.textlines)) {
      done += vectchop_line(line, classifier, region);
      // With 200 clumps in all and 50 done, 50 * 40 / 200 gives 10, so 20 percent is reported.
      // Without clumps the division is avoided and the full share is taken.
      const int gained = total > 0 ? done * progress_of_chopping / total : progress_of_chopping;
      if (!report_progress(progress_before_chopping + gained)) return;
    }
  }
  // Cut clumps have given way to their pieces, so the baseboxes are made again. A cancelled run
  // returns above and skips this.
  if (blocking_run_preprechop) remake_baseboxes(text_regions);
}

void setup_core_structures(POLY_BASE_ILIST& text_regions) {
  for (POLY_REGN& region : only<POLY_REGN>(text_regions)) {
    hand_clumps_to_region(region, [](CLUMP& clump, TEXT_LINE& line) {
      clump.line = &line;
      // This works because end_clump is set before the clumps of the line are visited.
      if (&clump == line.end_clump) clump.set_flag(CLUMP_FLAGS::line_end);
    });
  }
}

void setup_core_structures_opt(POLY_BASE_ILIST& text_regions) {
  for (POLY_REGN& region : only<POLY_REGN>(text_regions)) {
    hand_clumps_to_region(region, [](CLUMP& clump, TEXT_LINE&) {
      // The closing space may have no group, as hand_clumps_to_region makes one only for a clump
      // with a successor.
      if (CLUMPGRP* group = clump.groups.front()) group->set_flag(CLUMPGRP_FLAGS::optimal);
      if (CLASS_CH* choice = clump.first_choice()) choice->set_flag(CLASS_CH_FLAGS::optimal);
    });
  }
}

}  // namespace zelk
