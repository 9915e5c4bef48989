/*
 * Joins text regions whose boxes overlap and whose lines meet or run into each other. For each
 * region a search walks the page's text, and overlap_gap measures how close the lines come. During
 * the search, a speck that forms the last line may move to the other region, even if no join
 * follows. A region emptied that way is dissolved instead of joined.
 */
#include "engine/layout/regions/joins/overlap_join.h"

#include <algorithm>
#include <limits>
#include <optional>

#include "engine/layout/records/region_record.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/joins/column_lookup.h"
#include "engine/layout/regions/line_outline.h"
#include "engine/layout/regions/rebox.h"
#include "engine/layout/regions/split_join.h"

namespace zelk {
namespace {

constexpr int speck_size = 12;
constexpr int min_shared_rows = 3;

// A last line that is only a speck inside the first line of `lower` goes to that line. It may leave `upper` empty.
bool fold_speck_line(POLY_REGN& upper, POLY_REGN& lower, const POLY_BASE_ILIST& text) {
  TEXT_LINE* last = upper.textlines.back();
  TEXT_LINE* first = lower.textlines.front();
  if (!last || !first || !first->box.contains(last->box)) return false;
  CLUMP_LIST& clumps = bk_line(*last)->clumps;
  if (!clumps.has_one_member()) return false;
  if (std::max(clumps.front()->box.width(), clumps.front()->box.height()) >= speck_size) return false;

  // The clump is assigned to its new region before it changes lines. Both regions then need new
  // boxes, and their sublines no longer count as done.
  clumps.front()->move_region(lower);
  bk_line(*first)->add_clump(clumps.pop_front());
  upper.textlines.erase(last);
  for (POLY_REGN* region : {&upper, &lower}) {
    rebox_text_region(text, *region);
    ensure_bk_regn(*region).set_flag(BKREG_SUBLINES_DONE, false);
  }
  bk_regn(upper)->compute_line_spacing(upper);
  return true;
}

struct OverlapSearch {
  POLY_REGN* partner = nullptr;
  bool emptied = false;
};

OverlapSearch find_overlapping_partner(POLY_REGN& region, const TidyPage& page) {
  if (is_forced_text(region)) return {};
  for (POLY_REGN& other : only<POLY_REGN>(page.text)) {
    if (&other == &region || !region.box.overlaps(other.box) || is_forced_text(other)) continue;
    if (overlaps_several_columns(inner_union(region, other), page.columns)) continue;
    if (fold_speck_line(region, other, page.text) && region.textlines.empty()) return {.emptied = true};
    // The overlap is tested again, because moving a speck may have changed both boxes.
    if (region.box.h_overlap(other.box) > 0 && region.box.v_overlap(other.box) >= min_shared_rows &&
        overlap_gap(region, other) <= 0) {
      return {&other};
    }
  }
  return {};
}

// The gap of the pair that shares the most rows.
struct NearestRows {
  int shared_rows = std::numeric_limits<int>::min();
  std::optional<int> gap;

  void offer(const I2BOX& a, const I2BOX& b) {
    // On a tie the earlier pair stays. The first offer is taken even if the two share no rows.
    if (a.v_overlap(b) <= shared_rows) return;
    shared_rows = a.v_overlap(b);
    gap = -a.h_overlap(b);
  }
};

}  // namespace

int join_by_overlap(const TidyPage& page) {
  int joins = 0;
  for (POLY_BASE_IIT it = page.text.begin(); it;) {
    POLY_REGN& region = region_at(it);
    const OverlapSearch found = find_overlapping_partner(region, page);
    if (found.partner) {
      // The two may hang from different parents, so they are brought under a common one first. The
      // iterator then stays, and the grown region is searched again.
      lift_to_common_ancestor(region, *found.partner);
      join_regions(region, *found.partner, page);
      ++joins;
    } else if (found.emptied && region.parent) {
      dissolve_region_into_parent(region);
      take_from_list(it.remove());
    } else {
      ++it;
    }
  }
  return joins;
}

int overlap_gap(const POLY_REGN& a, const POLY_REGN& b) {
  std::optional<int> row_gap;
  NearestRows nearest;
  for (const TEXT_LINE& line : a.textlines) {
    if (line.box.v_overlap(b.box) <= 0) continue;
    for (const TEXT_LINE& other : b.textlines) {
      const int shared_rows = line.box.v_overlap(other.box);
      // Lines form a row when they share more than half of the lower one: with heights of 30 and
      // 20, 11 shared rows will do.
      if (shared_rows > 0 && 2 * shared_rows > std::min(line.box.height(), other.box.height())) {
        row_gap = std::min(row_gap.value_or(max_coordinate), -line.box.h_overlap(other.box));
      } else {
        nearest.offer(line.box, other.box);
      }
    }
  }
  if (row_gap) return *row_gap;
  // Reached when no line of `a` shares rows with the box of `b`, or `b` has no lines; the bands of
  // `a` then stand in for its lines.
  if (!nearest.gap) {
    for (const BOX1& band : region_band_boxes(a)) {
      for (const TEXT_LINE& other : b.textlines) nearest.offer(band, other.box);
    }
  }
  return std::max(0, nearest.gap.value_or(max_coordinate));
}

}  // namespace zelk
