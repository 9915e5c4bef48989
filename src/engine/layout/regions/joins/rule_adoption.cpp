/*
 * Finds horizontal rules that carry a text line on, judged by gap, overlap and height above the
 * baseline, and either moves them into the line's region or counts them as links between two
 * regions. Adoption goes region by region: it searches the rules held by the region and by those
 * around it, tests the candidate against graphics, other text and columns, then adopts it, marks
 * it as a border or gives up on the region. Each adoption widens both line and region, so the next
 * search starts from new boxes. The link test shares the geometry but changes nothing.
 */
#include "engine/layout/regions/joins/rule_adoption.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>

#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/joins/column_lookup.h"
#include "engine/layout/regions/rule_selection.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// All in heights of the text line.
DOUBLE_THRESHOLD regntidy_rule_baseline_distance{"regntidy_rule_baseline_distance", 0.16};
constexpr double link_distance_factor = 1.5;
constexpr double max_rule_gap = 1.2;
constexpr double max_repeated_rule_gap = 1.5;
constexpr double max_rule_overlap = 0.5;

constexpr int near_misses_that_show_a_form = 4;
constexpr int max_depth_in_rule_heights = 6;
constexpr int min_linked_lines = 3;
constexpr int max_linked_line_difference = 2;

// From the nearer end of the rule down to the baseline.
double height_above_baseline(const RULE_LINE& rule, const BK_LINE& line) {
  // Rows count downwards, so the result is positive for a rule above the baseline. A sloping rule
  // is read at its start if the line begins to the left of it, else at its end.
  const double y = line.line->box.left < rule.box.left ? rule.start.y : rule.end.y;
  return line.bottom_at((line.left + line.right) * 0.5) - y;
}

bool leads_on_from(const RULE_LINE& rule, const I2BOX& line, double max_gap) {
  const int overlap = line.h_overlap(rule.box);
  return -overlap < max_gap * line.height() && overlap < max_rule_overlap * line.height();
}

// Leaders of dashes, and Asian dot leaders, run at half the height of the characters. A leader that is not adopted
// lies outside every zone and is lost to its entry.
bool is_on_baseline(const RULE_LINE& rule, const BK_LINE& line, const TidyPage& page) {
  const double height = height_above_baseline(rule, line);
  const float tolerance = dblmuldbl(line.line->box.height(), regntidy_rule_baseline_distance);
  const bool may_be_raised =
      rule.dash_kind == DashKind::dashed || (page.is_asian() && rule.dash_kind == DashKind::dotted);
  return std::abs(height) < tolerance || (may_be_raised && std::abs(height - line.median_height / 2) < tolerance);
}

// A rule 3 thick may end up to 18 below the box, which lets in the blank of the last line. One
// wholly inside the box adds nothing to it.
bool lies_beside(const RULE_LINE& rule, const I2BOX& box) {
  return rule.box.top > box.top && rule.box.bottom < box.bottom + max_depth_in_rule_heights * rule.box.height() &&
         !box.contains(rule.box);
}

struct Underline {
  RULE_LINE* rule = nullptr;
  TEXT_LINE* line = nullptr;

  explicit operator bool() const { return rule != nullptr; }
};

using FreeRules = RuleSelection<is_free_horizontal_rule>;

// Searches outwards from the region's own rules. The count of near misses runs on over all rules,
// lines and holders of one search.
Underline find_underline_rule(POLY_REGN& region, const TidyPage& page, FreeRules& rules) {
  int near_misses = 0;
  for (POLY_REGN* holder = &region; holder; holder = enclosing_region(*holder)) {
    for (RULE_LINE* rule : rules.held_by(*holder)) {
      if (!lies_beside(*rule, region.box)) continue;
      if (page.vertical && rule->dash_kind != DashKind::dotted) continue;
      for (BK_LINE& line : bk_lines(region.textlines)) {
        const I2BOX& box = line.line->box;
        if (!is_on_baseline(*rule, line, page) || !leads_on_from(*rule, box, max_repeated_rule_gap)) continue;
        // A gap between 1.2 and 1.5 heights proves nothing by itself. The fourth one in the same
        // search is accepted, since so many alike suggest a form.
        if (leads_on_from(*rule, box, max_rule_gap) || ++near_misses >= near_misses_that_show_a_form) {
          return {rule, line.line};
        }
      }
    }
  }
  return {};
}

bool touches_foreign_region(const RULE_LINE& rule, const POLY_REGN& region, const POLY_BASE_ILIST& other) {
  return any_region(other, [&](const POLY_REGN& graphic) {
    return graphic.type != REGN_TYPE::BOXR && graphic.box.touches(rule.box) && !graphic.box.overlaps(region.box);
  });
}

// How many ends of the text's line next to the rule are flush with the rule's ends.
int count_flush_ends(const I2BOX& rule, const POLY_REGN& text, int tolerance) {
  const TEXT_LINE* line = nullptr;
  // Only text wholly above or below the rule has a line next to it; text beside the rule counts no
  // ends.
  if (text.box.bottom <= rule.top) line = text.textlines.back();
  if (text.box.top >= rule.bottom) line = text.textlines.front();
  if (!line) return 0;
  return (std::abs(line->box.left - rule.left) <= tolerance) + (std::abs(line->box.right - rule.right) <= tolerance);
}

// Through one of its lines, or between two.
bool runs_through(const I2BOX& rule, const POLY_REGN& text, int tolerance) {
  const auto it =
      std::ranges::find_if(text.textlines, [&](const TEXT_LINE& line) { return line.box.bottom >= rule.top; });
  if (!it) return false;
  // The first line that does not end above the rule either crosses it or lies below it. In the
  // second case the rule must share columns with the lines on both sides, and these with each
  // other.
  if (it->box.top < rule.bottom) return it->box.h_overlap(rule) > tolerance;
  const TEXT_LINE* above = it[-1];
  return above &&
         std::min({it->box.h_overlap(rule), above->box.h_overlap(rule), above->box.h_overlap(it->box)}) > tolerance;
}

bool serves_other_text(const RULE_LINE& rule, const POLY_REGN& region, const TidyPage& page) {
  const int tolerance = page.dpi / 20;
  const I2BOX around = rule.box.grown(0, page.dpi / 3);
  int flush_ends = 0;
  return any_region(page.text, [&](const POLY_REGN& text) {
    if (&text == &region || text.box.h_overlap(around) <= 0 || text.box.v_overlap(around) <= -tolerance) return false;
    // The count is summed over regions, so one end flush with the text above and the other flush
    // with the text below are enough to make the rule a separator.
    flush_ends += count_flush_ends(rule.box, text, tolerance);
    return flush_ends > 1 || (text.box.v_overlap(around) > 0 && runs_through(rule.box, text, tolerance));
  });
}

bool meets_vertical_rule(const I2BOX& box, const POLY_REGN& region) {
  return any_rule_from(&region,
                       [&](const RULE_LINE& rule) { return is_vertical_divider(rule) && rule.box.touches(box); });
}

void adopt_rules_of(POLY_REGN& region, const TidyPage& page, FreeRules& rules) {
  // Every pass gives the found rule a new shape or returns. The loop relies on a reshaped rule not
  // being found again.
  while (const Underline found = find_underline_rule(region, page, rules)) {
    RULE_LINE& rule = *found.rule;
    const I2BOX both = region.box | rule.box;
    const bool is_part_of_graphic = touches_foreign_region(rule, region, page.other);
    // Not a `continue`: the rule keeps its shape here, so the next search would find the same one
    // for ever.
    if (!is_part_of_graphic && serves_other_text(rule, region, page)) return;
    if (is_part_of_graphic || meets_vertical_rule(both, region)) {
      rule.shape = POLY_SHAPE::horizontal_border;
      continue;
    }
    if (overlaps_several_columns(both, page.columns)) return;

    // A rule found in an enclosing region has to leave that list before it can join this one.
    if (!region.lines.contains(&rule)) region.lines.push_back(take_from_list(&rule));
    rule.shape = POLY_SHAPE::adopted_underline;
    // With the line widened, a second blank on the row is measured from the end of this rule, not
    // from the last word.
    found.line->box |= rule.box;
    region.setup(both);
  }
}

// At the baseline, or at half the x-height.
bool leads_on_from_line(const RULE_LINE& rule, const BK_LINE& line) {
  const I2BOX& box = line.line->box;
  const double height = height_above_baseline(rule, line);
  const float tolerance = dblmuldbl(box.height(), regntidy_rule_baseline_distance);
  const bool is_level = std::abs(height) < link_distance_factor * tolerance ||
                        std::abs(height - main_heights(line.height_words).xheight / 2) < tolerance;
  return is_level && leads_on_from(rule, box, max_rule_gap);
}

}  // namespace

void adopt_underline_rules(const TidyPage& page) {
  FreeRules rules;
  for (POLY_REGN& region : only<POLY_REGN>(page.text)) {
    if (!is_forced_text(region)) adopt_rules_of(region, page, rules);
  }
}

bool regions_linked_by_rules(const POLY_REGN& left, const POLY_REGN& right, int dpi) {
  const auto [fewer, more] = std::minmax({left.textlines.size(), right.textlines.size()});
  // With 8 and 10 lines the test goes on and needs 8 links on one side; 8 and 11 lines fail at
  // once.
  if (fewer < min_linked_lines || more - fewer > max_linked_line_difference) return false;

  const I2BOX around = (left.box | right.box).grown(dpi / 20, dpi / 20);
  const auto count_links = [&](const POLY_REGN& region) {
    int links = 0;
    for (const POLY_REGN* holder = &left; holder; holder = enclosing_region(*holder)) {
      for (const RULE_LINE& rule : holder->lines) {
        if (!is_free_horizontal_rule(rule) || !rule.box.overlaps(around)) continue;
        if (left.box.contains(rule.box) || right.box.contains(rule.box)) continue;
        for (const BK_LINE& line : bk_lines(region.textlines)) links += leads_on_from_line(rule, line);
      }
    }
    return links;
  };
  return count_links(left) >= fewer || count_links(right) >= fewer;
}

}  // namespace zelk
