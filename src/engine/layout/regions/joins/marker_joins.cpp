/*
 * Joins narrow regions of list numbers or bullets with the text they mark, one pass for each kind.
 * A pass first sets or clears the marker flag on each text region, and the later tests rely on
 * that flag, so flagging has to come first. For each marker the pass then looks up a partner,
 * checks that nothing foreign stands between, and walks the lines of both in parallel. After a
 * join the same marker is tried again, until no partner fits.
 */
#include "engine/layout/regions/joins/marker_joins.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/split_join.h"
#include "engine/layout/regions/tidy/split_by_spacing.h"
#include "host/base/arithmetic.h"
#include "host/base/statistics.h"

namespace zelk {
namespace {

enum class Marker { number, bullet };

// Limits how far right the text may start: a marker 20 wide that ends at x = 100 reaches only text
// that begins left of 260.
constexpr int max_indent_in_widths = 8;

constexpr int number_column_width = 150;
constexpr double number_row_slack = 0.3;  // In heights of the text line.
constexpr double number_xheight_ratio = 1.7;

constexpr int min_gutter_numbers = 5;
constexpr int min_aligned_gutter_numbers = 4;
constexpr int max_number_gutter = 149;
constexpr int gutter_trim_percent = 25;

constexpr double max_bullet_tallness = 2.2;
constexpr int bullet_top_slack = 4;
constexpr double stacked_bullet_share = 0.6;
constexpr double bullet_drift = 0.5;  // Pixels sideways for each fifth of an inch downwards.

bool is_number_column(const POLY_REGN& region) {
  return region.box.width() < number_column_width && reads_as_numbers(region);
}

bool is_bullet_line(const BK_LINE& line) {
  return line.clumps.has_one_member() &&
         line.clumps.front()->box.height() <= max_bullet_tallness * line.clumps.front()->box.width();
}

template <class Test>
void flag_markers(POLY_BASE_ILIST& text, Test is_marker) {
  text.sort(compare_left_edges_descending);
  for (POLY_REGN& region : only<POLY_REGN>(text)) region.set_region_flag(REGN_FLAGS::marker, is_marker(region));
}

// Line numbers between two columns, as in a patent, need not stand level with the lines.
bool numbers_stand_in_gutter(const TidyPage& page) {
  std::vector<I2BOX> numbers;
  CMean centres;
  for (const POLY_REGN& region : only<POLY_REGN>(page.text)) {
    if (!region.region_flag(REGN_FLAGS::marker)) continue;
    numbers.push_back(region.box);
    centres.Add(region.box.centre_x());
  }
  if (centres.count() < min_gutter_numbers) return false;
  const int x = centres.Get(gutter_trim_percent, 1);
  const auto straddles = [x](const I2BOX& box) { return box.left < x && x < box.right; };
  if (std::ranges::count_if(numbers, straddles) < min_aligned_gutter_numbers) return false;

  // A side without a column keeps its extreme bound, so the gap comes out far too wide and the
  // answer is false. A column that spans x moves neither bound. Columns that end at 500 and begin
  // at 640 leave 140, which passes.
  int left = -max_coordinate;
  int right = max_coordinate;
  for (const POLY_BASE& column : page.columns) {
    if (column.box.right < x) left = std::max<int>(left, column.box.right);
    if (column.box.left > x) right = std::min<int>(right, column.box.left);
  }
  return right - left <= max_number_gutter;
}

// Shifts the edges of `other` along the page's skew to the height of the marker before it compares
// them. Numbers need only touch in x. Bullets must share 0.6 of the wider width, less an allowance
// that grows with the vertical distance: at 300 dpi, two bullets 20 wide and 600 rows apart need
// 12 - 5 = 7 pixels.
bool is_stacked_with(const POLY_REGN& marker, const POLY_REGN& other, Marker kind, const TidyPage& page) {
  const int rise = marker.box.top - other.box.top;
  const double shift = rise * page.skew;
  const double overlap = std::min<double>(marker.box.right, other.box.right - shift) -
                         std::max<double>(marker.box.left, other.box.left - shift);
  if (kind == Marker::number) return overlap >= 0;
  return overlap >= stacked_bullet_share * std::max(marker.box.width(), other.box.width()) -
                        bullet_drift * std::abs(rise) / std::max(1, page.dpi / 5);
}

// The join would take in nothing but further markers of the same list.
bool way_is_clear(const POLY_REGN& marker, const POLY_REGN& text, Marker kind, const TidyPage& page) {
  const I2BOX both = marker.box | text.box;
  // A thing that also overlaps the text's own box is not in the way; only what lies in the rest of
  // the joint box counts.
  const auto is_in_way = [&](const auto& thing) { return thing.box.overlaps(both) && !thing.box.overlaps(text.box); };
  const auto has_rule_in_way = [&](const POLY_REGN* holder) {
    return holder && std::ranges::any_of(holder->lines, is_in_way);
  };
  const POLY_REGN* cell = kind == Marker::number ? region_of_type(text.parent, REGN_TYPE::CELL) : nullptr;
  if (std::ranges::any_of(page.other, is_in_way) || has_rule_in_way(parent_region(text))) return false;
  if (cell && has_rule_in_way(parent_region(*cell))) return false;

  return !any_region(page.text, [&](const POLY_REGN& other) {
    if (&other == &marker || !is_in_way(other)) return false;
    // Another marker is excused only if it is stacked with this one and no column lies in the way.
    return !other.region_flag(REGN_FLAGS::marker) || !is_stacked_with(marker, other, kind, page) ||
           std::ranges::any_of(page.columns, is_in_way);
  });
}

POLY_REGN* text_of_marker(const POLY_REGN& marker, Marker kind, const TidyPage& page) {
  if (!marker.region_flag(REGN_FLAGS::marker) || is_forced_text(marker)) return nullptr;
  POLY_REGN* text = find_wide_neighbour_region(marker, page.text);
  const bool fits = text && text->parent == marker.parent && !is_forced_text(*text) &&
                    text->box.left < marker.box.right + max_indent_in_widths * marker.box.width() &&
                    way_is_clear(marker, *text, kind, page);
  return fits ? text : nullptr;
}

// The line of the text that goes with the last marker; null unless every marker has one, in order.
template <class Match>
const TEXT_LINE* line_of_last_marker(const POLY_REGN& markers, const POLY_REGN& text, Match goes_with) {
  auto line = text.textlines.begin();
  for (const TEXT_LINE& marker : markers.textlines) {
    while (line && !goes_with(marker, *line)) ++line;
  }
  return line.get();
}

// For a line from 100 to 140 the slack is 12, so the number must lie between 88 and 152.
bool numbers_line(const TEXT_LINE& number, const TEXT_LINE& line) {
  const double slack = number_row_slack * line.box.height();
  return line.box.top - slack < number.box.top && number.box.bottom < line.box.bottom + slack &&
         approximately_equal(number.xheight, line.xheight, number_xheight_ratio);
}

bool bullets_line(const TEXT_LINE& bullet, const TEXT_LINE& line) {
  const I2BOX& mark = bk_line(bullet)->clumps.front()->box;
  return bk_line(line)->band_top < mark.top + bullet_top_slack && bk_line(line)->band_bottom > mark.bottom;
}

// Rejects a number that pairs with the last line of a longer text and stands alone to the left of
// the others, since that is more likely a page number.
bool numbers_belong_to(const POLY_REGN& numbers, const POLY_REGN& text, const POLY_BASE_ILIST& all_text) {
  const TEXT_LINE* last = line_of_last_marker(numbers, text, numbers_line);
  if (!last) return false;
  const bool is_page_number =
      last == text.textlines.back() && last != text.textlines.front() && single_line_left_of_others(numbers, all_text);
  return !is_page_number;
}

}  // namespace

int join_number_column_regions(const TidyPage& page, bool split_first) {
  flag_markers(page.text, is_number_column);
  // Taken before the split, so that the count of markers refers to the columns as they came and
  // not to their pieces.
  const bool in_gutter = numbers_stand_in_gutter(page);
  if (split_first) split_by_spacing(page, SplitScope::markers);

  int joins = 0;
  for (POLY_REGN& numbers : only<POLY_REGN>(page.text)) {
    while (POLY_REGN* text = text_of_marker(numbers, Marker::number, page)) {
      if (!in_gutter && !numbers_belong_to(numbers, *text, page.text)) break;
      join_regions(numbers, *text, page);
      ++joins;
    }
  }
  return joins;
}

int join_narrow_marker_regions(const TidyPage& page) {
  flag_markers(page.text, [&](const POLY_REGN& region) {
    return region.box.width() < page.dpi / 5 && std::ranges::all_of(bk_lines(region.textlines), is_bullet_line);
  });

  int joins = 0;
  for (POLY_REGN& bullets : only<POLY_REGN>(page.text)) {
    while (POLY_REGN* text = text_of_marker(bullets, Marker::bullet, page)) {
      if (!line_of_last_marker(bullets, *text, bullets_line)) break;
      // The flag goes on before the join, because afterwards the bullets' lines stand among those
      // of the text.
      for (BK_LINE& line : bk_lines(bullets.textlines)) line.clumps.front()->set_flag(CLUMP_FLAGS::lone_mark);
      join_regions(bullets, *text, page);
      ++joins;
    }
  }
  return joins;
}

}  // namespace zelk
