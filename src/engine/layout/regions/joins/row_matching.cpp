// Two blocks side by side are one text when most of their lines stand level. Each baseline is carried across the gap
// along the page's skew, and the wider the gap, the more it may miss.
#include "engine/layout/regions/joins/row_matching.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "engine/layout/records/region_lines.h"
#include "engine/layout/regions/joins/column_lookup.h"
#include "engine/layout/regions/tunables.h"
#include "engine/layout/textlines/making/line_making.h"
#include "engine/layout/words/noise/noise_lines.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// How far the baselines of one row may differ, in x-heights; a bullet does not stand on the baseline.
DOUBLE_THRESHOLD regntidy_baseline_tolerance{"regntidy_baseline_tolerance", 0.15};
DOUBLE_THRESHOLD regntidy_bullet_tolerance{"regntidy_bullet_tolerance", 1.75};
// The widest gap between a single line and a block, in clump heights.
DOUBLE_THRESHOLD regntidy_single_line_gap{"regntidy_single_line_gap", 6.8};
// The gaps between the rows of two blocks, in x-heights.
DOUBLE_THRESHOLD regntidy_max_row_gap{"regntidy_max_row_gap", 20.0};
DOUBLE_THRESHOLD regntidy_mean_row_gap{"regntidy_mean_row_gap", 6.0};

constexpr double chinese_baseline_slack = 1.5;
constexpr double row_xheight_ratio = 1.5;
constexpr double single_line_height_ratio = 3;
constexpr int max_word_gaps = 4;
constexpr int min_assumed_word_gap = 30;
constexpr double assumed_word_gap_xheights = 3;
constexpr double far_apart_share = 0.05;  // Lines more than twenty x-heights apart may be less level.

constexpr double max_symbol_tallness = 1.31;
constexpr double max_symbol_flatness = 3.25;

// Two lines of different regions, from left to right.
struct RowPair {
  const BK_LINE& left;
  const BK_LINE& right;

  static RowPair of(const BK_LINE& a, const BK_LINE& b) { return a.left < b.left ? RowPair{a, b} : RowPair{b, a}; }

  const BK_WORD& left_heights() const { return main_heights(left.height_words); }
  const BK_WORD& right_heights() const { return main_heights(right.height_words); }
  double smaller_xheight() const { return std::min(left_heights().xheight, right_heights().xheight); }
  double larger_xheight() const { return std::max(left_heights().xheight, right_heights().xheight); }
  int length() const { return std::max(left.width(), right.width()); }
  int gap() const { return std::max(1, -left.h_overlap(right)); }

  // By how much the left baseline, carried across the gap, arrives below the right one.
  double baseline_step(double skew) const {
    return left.line->baseline.evaluate(left.right) + (right.left - left.right) * skew -
           right.line->baseline.evaluate(right.left);
  }
};

// The "Q." before a question, whose tail blurs its baseline. A bullet has no stop.
bool holds_lone_letter(const BK_LINE& line) {
  return line.clumps.size() > 1 && std::ranges::count_if(line.clumps, [&](const CLUMP& clump) {
                                     return 2 * clump.box.height() > line.line->box.height();
                                   }) == 1;
}

// Level at the baseline, or nearly so and level at the top.
bool is_one_row(const RowPair& pair, double partner_xheight, bool starts_with_bullet, const TidyPage& page) {
  if (row_xheight_ratio * pair.smaller_xheight() < pair.larger_xheight()) return false;
  const bool is_vague = holds_lone_letter(pair.left) || holds_lone_letter(pair.right);
  const double distance_factor = std::min(2.0, static_cast<double>(pair.gap()) / pair.length() + (is_vague ? 2 : 1));
  const double share = distance_factor * (starts_with_bullet ? regntidy_bullet_tolerance : regntidy_baseline_tolerance);
  const auto is_level = [&](double difference) {
    return difference < share * pair.smaller_xheight() &&
           difference < regntidy_baseline_agreement * pair.larger_xheight();
  };
  const double step = pair.baseline_step(page.skew);
  const double miss = std::abs(step) - (page.flags.has_any(chinese_parse) ? chinese_baseline_slack : 0);
  const bool nearly_level = miss < 2 * share * pair.smaller_xheight() && std::abs(step) < 2 * share * partner_xheight;
  return is_level(miss) ||
         (nearly_level && is_level(std::abs(step - pair.left_heights().capheight + pair.right_heights().capheight)));
}

const BK_LINE* find_row_partner(const BK_LINE& line, bool is_symbol, POLY_REGN& neighbour, const TidyPage& page) {
  for (BK_LINE& other : bk_lines(neighbour.textlines)) {
    const bool other_is_symbol = mark_lone_symbol_line(neighbour, other, page.dpi);
    const RowPair pair = RowPair::of(line, other);
    const bool starts_with_bullet = is_symbol != other_is_symbol && is_symbol == (&pair.left == &line);
    if (is_one_row(pair, main_heights(other.height_words).xheight, starts_with_bullet, page)) return &other;
  }
  return nullptr;
}

bool is_beyond_word_gaps(int gap, const BK_LINE& line, int dpi) {
  const int measured = line_word_gap(*line.line, dpi);
  const int assumed = static_cast<int>(assumed_word_gap_xheights * main_heights(line.height_words).xheight);
  return gap > max_word_gaps * (measured > 0 ? measured : std::max(min_assumed_word_gap, assumed));
}

struct RowTally {
  int matched = 0;
  int unmatched = 0;
  int last_gap = 0;
  double summed_gaps = 0;  // In x-heights, as is the widest.
  double widest_gap = 0;
  double first_height = 0;  // The median clump heights of the first match.
  double first_partner_height = 0;

  void add_match(const BK_LINE& line, const BK_LINE& partner) {
    if (matched++ == 0) {
      first_height = line.median_height;
      first_partner_height = partner.median_height;
    }
    const RowPair pair = RowPair::of(line, partner);
    const double gap = pair.gap() / pair.larger_xheight();
    summed_gaps += gap;
    widest_gap = std::max(widest_gap, gap);
  }
};

RowTally match_rows(POLY_REGN& region, POLY_REGN& neighbour, bool at_any_distance, const TidyPage& page) {
  RowTally tally;
  const I2BOX& box = neighbour.box;
  for (BK_LINE& line : bk_lines(region.textlines)) {
    const bool is_symbol = mark_lone_symbol_line(region, line, page.dpi);
    const double middle = (line.top_at(box.left) + line.bottom_at(box.left)) / 2;
    if (middle <= box.top || middle >= box.bottom) continue;

    const BK_LINE* partner = find_row_partner(line, is_symbol, neighbour, page);
    if (!partner) {
      ++tally.unmatched;
      continue;
    }
    const I2BOX& a = line.line->box;
    const I2BOX& b = partner->line->box;
    tally.last_gap = std::max(a.left - b.right, b.left - a.right);
    if (at_any_distance || !is_beyond_word_gaps(tally.last_gap, line, page.dpi) ||
        !is_beyond_word_gaps(tally.last_gap, *partner, page.dpi)) {
      tally.add_match(line, *partner);
    }
  }
  return tally;
}

bool roughly_level(const BK_LINE& a, const BK_LINE& b, double skew) {
  const RowPair pair = RowPair::of(a, b);
  const double remoteness = -far_apart_share * a.line->box.h_overlap(b.line->box) / pair.larger_xheight();
  const double step = std::abs(pair.baseline_step(skew)) / std::max(1.0, remoteness);
  return step < pair.smaller_xheight() * pair.length() && step < regntidy_baseline_agreement * pair.larger_xheight();
}

bool is_blob_or_dash(const I2BOX& box) {
  const double width = box.width();
  const double height = box.height();
  return (max_symbol_tallness * width >= height && max_symbol_flatness * height >= width) ||
         (height <= noise_min_xheight && width > noise_dash_aspect * height);
}

}  // namespace

bool rows_match(POLY_REGN& region, POLY_REGN& neighbour, const PairCircumstances& pair, const TidyPage& page) {
  const auto [fewer, more] = std::minmax({region.textlines.size(), neighbour.textlines.size()});
  const I2BOX both = inner_union(region, neighbour);
  const bool nested = region.box.contains(both) || neighbour.box.contains(both);
  const RowTally rows = match_rows(region, neighbour, more < 2 || pair.linked || nested, page);
  if (rows.matched <= rows.unmatched) return false;
  if (nested || pair.header_or_footer || more < 2) return true;

  if (fewer == 1) {
    return rows.last_gap <= regntidy_single_line_gap * std::min(rows.first_height, rows.first_partner_height) &&
           approximately_equal(rows.first_height, rows.first_partner_height, single_line_height_ratio);
  }
  return pair.single_column || pair.linked || rows.matched < 2 ||
         (rows.widest_gap <= regntidy_max_row_gap && rows.summed_gaps / rows.matched <= regntidy_mean_row_gap);
}

bool region_lines_agree(const POLY_REGN& a, const POLY_REGN& b, double skew) {
  if (a.box.v_overlap(b.box) <= 0) return true;
  int matched = 0;
  int unmatched = 0;
  for (const BK_LINE& line : bk_lines(a.textlines)) {
    if (line.line->box.v_overlap(b.box) < 0) continue;
    const auto is_level = [&](const BK_LINE& other) { return roughly_level(line, other, skew); };
    ++(std::ranges::any_of(bk_lines(b.textlines), is_level) ? matched : unmatched);
  }
  return 2 * unmatched <= matched;
}

// A bullet has no x-height and does not stand on the baseline. Measured like a letter it would match no row, be left
// alone and then be dropped as a speck.
bool mark_lone_symbol_line(POLY_REGN& region, BK_LINE& line, int dpi) {
  if (!line.clumps.has_one_member()) return false;
  CLUMP& symbol = *line.clumps.front();
  if (std::max(symbol.box.width(), symbol.box.height()) >= dpi / 5 || !is_blob_or_dash(symbol.box)) return false;

  symbol.set_flag(CLUMP_FLAGS::lone_mark);
  if (BK_WORD* heights = line.height_words.front(); heights && heights->xheight == 0) {
    heights->xheight = makeline_max_small_limit;
    BK_WORD* region_heights = ensure_bk_regn(region).height_words.front();
    if (region_heights && region.textlines.has_one_member()) region_heights->xheight = heights->xheight;
  }
  return true;
}

int line_word_gap(const TEXT_LINE& line, int dpi) {
  const std::vector<I2BOX> runs = clump_runs(*bk_line(line));
  int summed_gaps = 0;
  int words = 1;
  for (std::size_t i = 0; i + 1 < runs.size(); ++i) {
    if (!has_word_size(runs[i], dpi)) continue;
    summed_gaps += runs[i + 1].left - runs[i].right;
    ++words;
  }
  return summed_gaps / words;
}

}  // namespace zelk
