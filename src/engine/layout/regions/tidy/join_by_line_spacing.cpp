// Joins a region with the one below it where the text goes on.
//
// Paragraphs, and lists whose items were found as regions of their own, go on at the spacing that their lines have. A
// region of one line shows no spacing, so it takes the other region's, or that of a whole chain of such lines. Even a
// right distance does not count when the sizes differ, or when a rule, a table or a drawing lies between the two.

#include "engine/layout/regions/tidy/join_by_line_spacing.h"

#include <algorithm>
#include <cstdlib>
#include <optional>
#include <unordered_map>
#include <vector>

#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/split_join.h"
#include "engine/layout/regions/tunables.h"
#include "host/base/arithmetic.h"
#include "host/base/band_index.h"

namespace zelk {
namespace {

// Regions whose letters differ more are not joined.
DOUBLE_THRESHOLD regntidy_join_xheight_ratio{"regntidy_join_xheight_ratio", 1.8};
// Regions nearer than this many line heights are joined whatever their spacing.
DOUBLE_THRESHOLD regntidy_close_gap{"regntidy_close_gap", 1.1};
// A single line needs more clumps than this to be taken for the end of a paragraph.
INT_THRESHOLD regntidy_last_line_clumps{"regntidy_last_line_clumps", 3};

constexpr double last_line_close_share = 0.8;
constexpr int low_region_xheights = 3;
constexpr int graphic_margin = 10;
constexpr int min_column_lines = 5;

bool is_measured(const POLY_REGN& region) { return bk_regn(region) && bk_regn(region)->first_line; }
bool is_single_row(const POLY_REGN& region) { return bk_regn(region)->first_line == bk_regn(region)->last_line; }
const TEXT_LINE& top_line(const POLY_REGN& region) { return *bk_regn(region)->first_line->line; }
const TEXT_LINE& bottom_line(const POLY_REGN& region) { return *bk_regn(region)->last_line->line; }
bool has_enough_clumps(const POLY_REGN& region) {
  return bk_regn(region)->line_clump_count > regntidy_last_line_clumps;
}
bool is_same_spacing(double a, double b) { return approximately_equal(a, b, regntidy_spacing_ratio); }

double baseline_distance(const POLY_REGN& upper, const POLY_REGN& lower, double skew) {
  return line_pair_baselines(bottom_line(upper), top_line(lower), skew).distance();
}

// What lies around and between two regions, gathered once for all pairs that ask. A page of boxes has thousands of
// regions and of rules, and all of them hang in the page.
class Obstacles {
 public:
  // The tables and the areas to ignore, which the joins leave alone.
  bool table_or_ignored_area_in(const POLY_BASE& root, const I2BOX& box) {
    if (root_ != &root) collect_areas(root);
    return std::ranges::any_of(areas_, [&](const POLY_REGN* area) { return area->box.overlaps(box); });
  }

  // As rule_separates_regions.
  bool rule_between(const POLY_REGN& a, const POLY_REGN& b) {
    const I2BOX gap = gap_between_rows(a.box, b.box);
    for (const POLY_REGN* holder = enclosing_region(a); holder; holder = enclosing_region(*holder)) {
      if (rules_in(*holder).any_along(gap)) return true;
    }
    return false;
  }

  // A region and its first line, which may be the one below another region's last.
  struct Start {
    POLY_REGN* region;
    I2BOX first_line;
  };
  // Of the regions that may take part in a join. Walking over the regions themselves for each of thousands is slow.
  const std::vector<Start>& starts_of(const POLY_BASE_ILIST& text) {
    if (starts_.empty()) {
      for (POLY_REGN& region : only<POLY_REGN>(text)) {
        if (seeks_columns(region) && !region.textlines.empty()) {
          starts_.push_back({&region, region.textlines.front()->box});
        }
      }
    }
    return starts_;
  }

  // Due after a join, which hands over rules and lines.
  void note_join() {
    rules_.clear();
    starts_.clear();
  }

 private:
  struct Rules {
    bool any_along(const I2BOX& gap) const {
      return rows.any_near(gap.top, gap.bottom, [&](int place) { return runs_along_gap(*members[place], gap); });
    }

    std::vector<const RULE_LINE*> members;
    BandIndex rows;
  };

  const Rules& rules_in(const POLY_REGN& holder) {
    const auto [place, is_new] = rules_.try_emplace(&holder);
    Rules& rules = place->second;
    if (is_new) {
      for (const RULE_LINE& rule : holder.lines) {
        if (!is_horizontal_rule_or_border(rule)) continue;
        rules.members.push_back(&rule);
        rules.rows.add(static_cast<int>(rule.start.y), static_cast<int>(rule.end.y));
      }
    }
    return rules;
  }

  void collect_areas(const POLY_BASE& root) {
    root_ = &root;
    areas_.clear();
    any_region_in_tree(root.children, [&](const POLY_REGN& region) {
      if (region.type == REGN_TYPE::TABL || region.type == REGN_TYPE::IGN) areas_.push_back(&region);
      return false;
    });
  }

  const POLY_BASE* root_ = nullptr;
  std::vector<const POLY_REGN*> areas_;
  std::unordered_map<const POLY_REGN*, Rules> rules_;
  std::vector<Start> starts_;
};

// The region whose first line is nearest below the last line of this one.
POLY_REGN* nearest_region_below(const POLY_BASE_ILIST& text, const POLY_REGN& region, Obstacles& obstacles) {
  const I2BOX& last = region.textlines.back()->box;
  POLY_REGN* best = nullptr;
  int best_gap = 0;
  for (const auto& [other, first] : obstacles.starts_of(text)) {
    const bool lies_below = first.h_overlap(last) > 0 && first.bottom > last.bottom && first.top > last.top;
    if (other == &region || !lies_below) continue;
    const int gap = std::abs(first.v_overlap(last));
    if ((!best || gap < best_gap) && !obstacles.rule_between(region, *other)) {
      best = other;
      best_gap = gap;
    }
  }
  return best;
}

// Whether a third region lies as near to the gap, so that it is in doubt which two go together. A paragraph above a
// table would else be joined to the table's first column.
bool has_rival(const POLY_BASE_ILIST& text, const POLY_REGN& upper, const POLY_REGN& lower, Obstacles& obstacles) {
  const I2BOX& last = upper.textlines.back()->box;
  const I2BOX& first = lower.textlines.front()->box;
  const int middle = (last.bottom + first.top) / 2;
  std::optional<int> rival_distance;
  for (const POLY_REGN& other : only<POLY_REGN>(text)) {
    if (&other == &upper || &other == &lower || !seeks_columns(other)) continue;
    if (!other.box.overlaps(last | first) || obstacles.rule_between(upper, other)) continue;
    const int distance = std::min(std::abs(other.box.top - middle), std::abs(other.box.bottom - middle));
    rival_distance = std::min(distance, rival_distance.value_or(distance));
  }
  if (!rival_distance) return false;

  const int own_distance = std::abs(middle - upper.box.bottom);
  const int lead = std::abs(own_distance - *rival_distance);
  const int height = std::min(last.height(), first.height());
  if (own_distance > height / 2 || lead < own_distance) return true;
  return own_distance > height / 6 && lead < height / 2;
}

POLY_REGN* find_continuation(const TidyPage& page, const POLY_REGN& region, Obstacles& obstacles) {
  POLY_REGN* below = region.textlines.empty() ? nullptr : nearest_region_below(page.text, region, obstacles);
  const bool continues = below && !has_rival(page.text, region, *below, obstacles) && is_measured(*below) &&
                         (!page.colour_parse || below->order == region.order + 1) &&
                         regions_share_container(region, *below) && no_rule_between_regions(region, *below);
  return continues ? below : nullptr;
}

// Regions of a line or so measure their x-height less reliably and may differ more.
bool xheights_agree(const POLY_REGN& upper, const POLY_REGN& lower) {
  const double a = main_heights(bottom_line(upper)).xheight;
  const double b = main_heights(top_line(lower)).xheight;
  if (!approximately_equal(a, b, regntidy_join_xheight_ratio)) return false;
  return approximately_equal(static_cast<int>(a), static_cast<int>(b), (regntidy_join_xheight_ratio + 1) / 2) ||
         std::max(upper.box.height(), lower.box.height()) <= low_region_xheights * static_cast<int>(std::min(a, b));
}

bool rule_between_lines(const POLY_REGN& upper, const POLY_REGN& lower) {
  const POLY_REGN* parent = parent_region(upper);
  return parent && std::ranges::any_of(parent->lines, [&](const RULE_LINE& rule) {
           return is_free_horizontal_rule(rule) && rule.box.top > bk_regn(upper)->last_line->band_top &&
                  rule.box.top < bk_regn(lower)->first_line->band_top &&
                  rule_reaches_out_of(rule, upper.box | lower.box);
         });
}

bool only_one_lies_in_graphic(const POLY_REGN& a, const POLY_REGN& b) {
  for (const POLY_REGN& sibling : only<POLY_REGN>(a.parent->children)) {
    if (!is_graphic(sibling)) continue;
    const I2BOX box = sibling.box.grown(graphic_margin, graphic_margin);
    if ((box.contains(a.box) && !box.overlaps(b.box)) || (box.contains(b.box) && !box.overlaps(a.box))) return true;
  }
  return false;
}

// Looks at much of the page, so it is asked last.
bool way_is_clear(const POLY_REGN& upper, POLY_REGN& lower, Obstacles& obstacles) {
  return !obstacles.table_or_ignored_area_in(root_of(lower), upper.box | lower.box) &&
         !rule_between_lines(upper, lower) && !only_one_lies_in_graphic(upper, lower);
}

// `column` and `neighbour` stand close side by side, and `wide` runs across both.
bool is_neighbouring_column(const POLY_REGN& neighbour, const POLY_REGN& column, const POLY_REGN& wide) {
  const int gutter = -neighbour.box.h_overlap(column.box);
  return neighbour.box.h_overlap(wide.box) > 0 && neighbour.box.v_overlap(column.box) > 0 && gutter > 0 &&
         gutter < 2 * bottom_line(column).box.height() && column.textlines.size() >= min_column_lines &&
         neighbour.textlines.size() >= min_column_lines;
}

bool join_keeps_columns(const POLY_BASE_ILIST& text, const POLY_REGN& a, const POLY_REGN& b) {
  return !any_region(text, [&](const POLY_REGN& other) {
    return &other != &a && &other != &b && (is_neighbouring_column(other, a, b) || is_neighbouring_column(other, b, a));
  });
}

// One-line regions at a regular pitch, as in a list or an address. It takes three to show the pitch.
bool join_chain_of_lines(const TidyPage& page, POLY_REGN& first, POLY_REGN& second, double pitch,
                         Obstacles& obstacles) {
  POLY_REGN* current = &second;
  while (POLY_REGN* next = find_continuation(page, *current, obstacles)) {
    if (next == &first || !is_single_row(*next) || (!is_single_row(*current) && !has_enough_clumps(*next))) break;
    if (!is_same_spacing(baseline_distance(*current, *next, page.skew), pitch)) break;
    if (current != &first) {
      if (!way_is_clear(first, second, obstacles)) break;
      join_regions(first, second, page);
    }
    join_regions(first, *next, page);
    obstacles.note_join();
    current = &first;
  }
  return current == &first;
}

bool join_with_region_below(const TidyPage& page, POLY_REGN& upper, Obstacles& obstacles) {
  if (!seeks_columns(upper) || !is_measured(upper)) return false;
  POLY_REGN* lower = find_continuation(page, upper, obstacles);
  if (!lower || !upper.parent || upper.parent != lower->parent || !xheights_agree(upper, *lower)) return false;

  const double distance = baseline_distance(upper, *lower, page.skew);
  const double upper_spacing = bk_regn(upper)->line_spacing;
  const double lower_spacing = bk_regn(*lower)->line_spacing;
  const int gap = -upper.box.v_overlap(lower->box);
  const float close_gap =
      dblmuldbl(regntidy_close_gap, std::min(bottom_line(upper).box.height(), top_line(*lower).box.height()));

  bool continues = false;
  if (!is_single_row(upper) && !is_single_row(*lower)) {
    const bool even = is_same_spacing(distance, upper_spacing) && is_same_spacing(distance, lower_spacing) &&
                      is_same_spacing(upper_spacing, lower_spacing);
    continues = even || (close_gap > gap && join_keeps_columns(page.text, upper, *lower));
  } else if (!is_single_row(*lower)) {
    continues = is_same_spacing(distance, lower_spacing) || close_gap > gap;
  } else if (!is_single_row(upper)) {
    continues = (is_same_spacing(distance, upper_spacing) || last_line_close_share * close_gap > gap) &&
                has_enough_clumps(*lower);
  } else if (std::max(upper.box.width(), lower->box.width()) > distance) {
    if (join_chain_of_lines(page, upper, *lower, distance, obstacles)) return true;
    continues = close_gap > gap;
  }
  if (!continues || !way_is_clear(upper, *lower, obstacles)) return false;
  join_regions(upper, *lower, page);
  obstacles.note_join();
  return true;
}

}  // namespace

void join_by_linespacing(const TidyPage& page) {
  if (page.table_text_apart) return;
  Obstacles obstacles;
  for (POLY_REGN& region : only<POLY_REGN>(page.text)) {
    while (join_with_region_below(page, region, obstacles)) continue;
  }
}

}  // namespace zelk
