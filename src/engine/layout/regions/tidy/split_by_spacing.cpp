/*
 * Cuts text regions between two lines where the gap breaks the line spacing, where the x-height
 * changes or where a horizontal rule passes. The passes for spacing and x-height measure a region,
 * let a search name the pair of lines to part, and search again from the first line after a cut.
 * An empty stretch means that there is nothing to cut. The searches read the line spacing and the
 * small-print limit from the region's record, so the record has to be there first.
 */
#include "engine/layout/regions/tidy/split_by_spacing.h"

#include <vector>

#include "engine/geometry/region/justification.h"
#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/rebox.h"
#include "engine/layout/regions/split_join.h"
#include "engine/layout/regions/tunables.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// On Arabic pages: 1 measures the spacing but does not split, 2 does neither.
INT_THRESHOLD regntidy_stop_split_arabic{"regntidy_stop_split_arabic", 1};
constexpr int arabic_measure_only = 1;
constexpr int arabic_untouched = 2;

// A line spacing leaves at least this much room, in heights from descender to capital.
DOUBLE_THRESHOLD regntidy_min_leading{"regntidy_min_leading", 1.25};
DOUBLE_THRESHOLD regntidy_split_xheight_ratio{"regntidy_split_xheight_ratio", 1.175};

// Callers need the side effect as much as the answer: the record and its line spacing are brought
// up to date here, before any search reads them.
bool measure_several_rows(POLY_REGN& region) {
  BK_REGN& record = ensure_bk_regn(region);
  record.compute_line_spacing(region);
  return record.first_line != record.last_line;
}

bool is_small_print(const TEXT_LINE& line, const POLY_REGN& region) {
  return bk_line(line)->mean_height < bk_regn(region)->small_limit;
}

// The lines of one row share their box.
LineStretch only_two_rows(POLY_REGN& region) {
  std::vector<TEXT_LINE*> rows;
  for (TEXT_LINE& line : region.textlines) {
    // Only the row kept last is compared, so the pieces of a row must follow one another in the
    // list. Boxes A, A, B make two rows; A, B, C make three and give an empty stretch.
    if (rows.empty() || line.box != rows.back()->box) rows.push_back(&line);
  }
  return rows.size() == 2 ? LineStretch{rows[0], rows[1]} : LineStretch{};
}

bool has_one_row(const POLY_REGN& region) {
  // A region without lines also counts as one row, and `front` is then not called.
  return std::ranges::all_of(region.textlines,
                             [&](const TEXT_LINE& line) { return line.box == region.textlines.front()->box; });
}

bool could_be_spacing(double gap, const TEXT_LINE& line) {
  // With a cap height of 20 and a descender of 6, the default asks for a gap above 32.5.
  return gap > regntidy_min_leading * (main_heights(line).capheight + main_heights(line).descender);
}

// A gap that is too wide is cut, unless the next one is nearly as wide.
LineStretch place_of_wide_gap(TEXT_LINE& line, const LineBelow& below, double spacing, double skew) {
  const LineBelow next = find_best_line_below(*below.line, skew);
  // Take a spacing of 30 and a gap of 50. If the next gap is 35, 15 > 5 holds and the cut falls
  // here; if it is 45, 5 > 15 fails and the cut falls one line further down.
  const bool stands_out = !next || (below.gap > spacing && below.gap - next.gap > next.gap - spacing);
  return stands_out ? LineStretch{&line, below.line} : LineStretch{below.line, next.line};
}

// Lowers the region's line spacing when it meets a narrower one that is believable.
LineStretch first_irregular_gap(POLY_REGN& region, double skew) {
  // A reference, so that a lowered spacing stays in the record and the restarted search uses it.
  double& spacing = bk_regn(region)->line_spacing;
  const TEXT_LINE* last_regular = nullptr;
  for (TEXT_LINE& line : region.textlines) {
    if (is_small_print(line, region) || (last_regular && line.box == last_regular->box)) continue;
    const LineBelow below = find_best_line_below(line, skew);
    if (!below) continue;

    const bool same_size =
        approximately_equal(main_heights(line).xheight, main_heights(*below.line).xheight, spacing_height_ratio);
    if (same_size && approximately_equal(below.gap, spacing, regntidy_spacing_ratio)) {
      last_regular = &line;
      continue;
    }
    // Another piece of this row follows and may still find a regular line below, so only the last
    // piece of a row decides.
    if (next_in_list(&line)->box == line.box) continue;
    if (!same_size) return {&line, below.line};
    if (below.gap >= spacing) return place_of_wide_gap(line, below, spacing, skew);
    if (could_be_spacing(below.gap, line) && could_be_spacing(below.gap, *below.line)) {
      // Lines passed as regular must be judged again by the narrower spacing. The gap is below the
      // old spacing here, so the value falls with every restart and the recursion ends.
      spacing = below.gap;
      return first_irregular_gap(region, skew);
    }
  }
  return {};
}

// What was taken for the cap height of the one may be the x-height of the other.
bool may_be_one_size(const BK_WORD& a, const BK_WORD& b) {
  const auto equal = [](double x, double y) { return approximately_equal(x, y, regntidy_split_xheight_ratio); };
  // A flagged word with x-height 20 and cap height 28 thus matches a word with x-height 28.
  return equal(a.xheight, b.xheight) || (a.flag(BK_WORD_FLAGS::taller_tops) && equal(a.capheight, b.xheight)) ||
         (b.flag(BK_WORD_FLAGS::taller_tops) && equal(a.xheight, b.capheight));
}

LineStretch first_xheight_change(POLY_REGN& region, double skew) {
  for (TEXT_LINE& line : region.textlines) {
    if (is_small_print(line, region)) continue;
    const LineBelow below = find_best_line_below(line, skew);
    if (below && !may_be_one_size(main_heights(line), main_heights(*below.line))) return {&line, below.line};
  }
  return {};
}

bool cuts_through(const RULE_LINE& rule, const I2BOX& box, int dpi) {
  // An underline must be more than an inch wider than the region: at 300 dpi, over 1200 pixels for
  // a box of 900.
  const bool divides =
      rule.shape == POLY_SHAPE::underline ? rule.box.width() > box.width() + dpi : is_horizontal_divider(rule);
  return divides && rule.box.v_overlap(box) > 0 && rule_reaches_out_of(rule, box);
}

POLY_REGN* split_at_rule(POLY_REGN& region, const RULE_LINE& rule, double skew) {
  for (TEXT_LINE& line : region.textlines) {
    const LineBelow below = find_best_line_below(line, skew);
    // The first line whose neighbour below starts past the rule's top is the last one above the
    // cut. Without such a pair the region stays whole.
    if (below && bk_line(*below.line)->band_top > rule.box.top) {
      return split_region_at_line(line, region, below.line, skew);
    }
  }
  return nullptr;
}

}  // namespace

void split_by_spacing(const TidyPage& page, SplitScope scope) {
  const int arabic_mode = page.flags.has(ParseFlag::arabic) ? regntidy_stop_split_arabic.value() : 0;
  if (arabic_mode == arabic_untouched) return;

  bool changed = false;
  for (POLY_BASE_IIT it = page.text.begin(); it; ++it) {
    POLY_REGN& region = region_at(it);
    if (scope == SplitScope::markers && !region.region_flag(REGN_FLAGS::marker)) continue;
    if (!may_be_split(region) || region.region_flag(REGN_FLAGS::caption) || !measure_several_rows(region)) continue;
    // Marker regions are exempt from the width test, which would turn narrow ones away.
    if (scope == SplitScope::all_regions && !is_wide_enough_to_split(region)) continue;
    if (arabic_mode == arabic_measure_only || has_one_row(region)) continue;

    changed |= split_listed_region(it, only_two_rows(region), page.skew);
    while (split_listed_region(it, first_irregular_gap(region, page.skew), page.skew)) changed = true;
  }
  if (changed) rebox_text_regions(page);
}

void split_by_xheight(const TidyPage& page) {
  for (POLY_BASE_IIT it = page.text.begin(); it; ++it) {
    POLY_REGN& region = region_at(it);
    if (!may_be_split(region) || !measure_several_rows(region) || !is_wide_enough_to_split(region)) continue;
    while (split_listed_region(it, first_xheight_change(region, page.skew), page.skew)) continue;
  }
  rebox_text_regions(page);
}

void split_regions_at_rules(const TidyPage& page) {
  bool changed = false;
  for (POLY_BASE_IIT it = page.text.begin(); it; ++it) {
    POLY_REGN& region = region_at(it);
    // A copy from before the first cut, so that all rules are judged by the region's original
    // extent while the region itself shrinks.
    const I2BOX box = region.box;
    if (!seeks_columns(region) || !parent_region(region) || box.width() < page.dpi / 6) continue;
    for (const RULE_LINE& rule : parent_region(region)->lines) {
      if (!cuts_through(rule, box, page.dpi)) continue;
      if (POLY_REGN* upper = split_at_rule(region, rule, page.skew)) {
        it.append_after(upper);
        changed = true;
      }
    }
  }
  if (changed) rebox_text_regions(page);
}

}  // namespace zelk
