// Joins regions that stand side by side and are read as one line.
//
// Each region looks for the nearest neighbour in its rows and its column. The two are joined unless something speaks
// against it, and the cheap objections come first. Regions of unlike sizes stay apart, or a page number would run into
// the title beside it ("vi PREFACE."), as do those of which one is a label: a caption beside the text belongs to its
// figure, and the dates under a chart belong to the chart.

#include "engine/layout/regions/joins/horizontal_join.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "engine/layout/records/box_statistics.h"
#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/joins/column_lookup.h"
#include "engine/layout/regions/joins/join_barriers.h"
#include "engine/layout/regions/joins/marker_joins.h"
#include "engine/layout/regions/joins/one_line_joins.h"
#include "engine/layout/regions/joins/overlap_join.h"
#include "engine/layout/regions/joins/row_matching.h"
#include "engine/layout/regions/joins/rule_adoption.h"
#include "engine/layout/regions/split_join.h"
#include "engine/layout/words/noise/content_box.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// The widest gaps: outside all columns in text heights, the others in heights of the lower region.
DOUBLE_THRESHOLD regntidy_free_text_gap{"regntidy_free_text_gap", 5.0};
DOUBLE_THRESHOLD regntidy_graphic_text_gap{"regntidy_graphic_text_gap", 5.0};
DOUBLE_THRESHOLD regntidy_touching_line_gap{"regntidy_touching_line_gap", 0.5};
// The x-heights may differ by the first ratio at any distance, and by the second more when the regions touch.
DOUBLE_THRESHOLD regntidy_far_xheight_ratio{"regntidy_far_xheight_ratio", 1.15};
DOUBLE_THRESHOLD regntidy_near_xheight_allowance{"regntidy_near_xheight_allowance", 4.5};
// A region no wider than this many x-heights has no x-height to speak of.
DOUBLE_THRESHOLD regntidy_narrow_neighbour{"regntidy_narrow_neighbour", 1.9};

constexpr int straight_edge_divisor = 60;  // Of an inch.
constexpr double bullet_gap_divisor = 2.7;
constexpr double symbol_width_in_heights = 1.5;

// In x-heights.
constexpr double narrowest_paragraph = 16;
constexpr double narrowest_gutter = 2;
constexpr double min_full_line = 0.75;  // of the paragraph's width, as is the next
constexpr double min_flush_line = 0.9;
constexpr int min_lines = 3;  // captions of two lines under two pictures may be one

// Two small blocks that together span a column.
constexpr int max_spanning_lines = 3;
constexpr int spanning_edge_tolerance = 15;
constexpr int max_spanning_gap = 29;
constexpr int spanning_height_divisor = 4;

bool single_line_within(const POLY_REGN& a, const POLY_REGN& b, double heights) {
  return (a.textlines.has_one_member() || b.textlines.has_one_member()) &&
         dblmuldbl(std::min(a.box.height(), b.box.height()), heights) > -a.box.h_overlap(b.box);
}

bool single_line_gap_ok(const POLY_REGN& a, const POLY_REGN& b) {
  return single_line_within(a, b, regntidy_touching_line_gap);
}

bool graphic_text_gap_ok(const POLY_REGN& a, const POLY_REGN& b) {
  const bool in_drawing = region_of_type(a.parent, REGN_TYPE::GRPH) || region_of_type(b.parent, REGN_TYPE::GRPH);
  return !in_drawing || single_line_within(a, b, regntidy_graphic_text_gap);
}

// The rows of the neighbour, carried along the skew to the region's edge, meet the region.
bool rows_arrive_at(const POLY_REGN& region, const POLY_REGN& neighbour, int gap, double skew) {
  const BK_REGN& record = *bk_regn(neighbour);
  if (!record.first_line) return region.box.v_overlap(neighbour.box) > 0;
  const bool on_left = neighbour.box.left < region.box.left;
  const int to = on_left ? region.box.left : region.box.right;
  const int from = gap <= 0 ? to : on_left ? neighbour.box.right : neighbour.box.left;
  const auto carried = [&](const BK_LINE& line) { return line.line->baseline.evaluate(from) + (to - from) * skew; };
  const int top = static_cast<int>(carried(*record.first_line) - record.typical_height);
  const int bottom = static_cast<int>(carried(*record.last_line));
  return std::min<int>(bottom, region.box.bottom) > std::max<int>(top, region.box.top);
}

bool together_span_column(const POLY_REGN& left, const POLY_REGN& right, const I2BOX& column) {
  const auto is_small_part = [&](const POLY_REGN& region) {
    return region.textlines.size() <= max_spanning_lines && column.contains(region.box) &&
           spanning_height_divisor * region.box.height() < column.height();
  };
  return is_small_part(left) && is_small_part(right) && left.box.left - column.left <= spanning_edge_tolerance &&
         column.right - right.box.right <= spanning_edge_tolerance &&
         right.box.left - left.box.right <= max_spanning_gap;
}

// A chance gap in a block has ragged edges; an aligned inner edge or centred lines show a block of its own.
bool look_like_two_blocks(const POLY_REGN& left, const POLY_REGN& right, const POLY_REGN* column, int dpi) {
  if (left.textlines.size() < 2 || right.textlines.size() < 3) return false;
  if (column && together_span_column(left, right, column->box)) return false;
  const std::vector<I2BOX> left_lines = line_boxes(left);
  const std::vector<I2BOX> right_lines = line_boxes(right);
  const double raggedness =
      std::min({mean_deviation(left_lines, &I2BOX::centre_x), mean_deviation(left_lines, &I2BOX::right),
                mean_deviation(right_lines, &I2BOX::left), mean_deviation(right_lines, &I2BOX::centre_x)});
  return raggedness < dpi / straight_edge_divisor;
}

// Its lines are full, but for the last. Those of a list of labels or values end anywhere. In a column with a heading
// and several short paragraphs, half of the lines may be short, but the others end at one edge.
bool is_paragraph(const POLY_REGN& region) {
  const std::vector<I2BOX> lines = line_boxes(region);
  if (std::ssize(lines) < min_lines ||
      region.box.width() < narrowest_paragraph * main_heights(bk_regn(region)->height_words).xheight)
    return false;
  const auto fills = [&](double share) {
    return [&region, share](const I2BOX& line) { return line.width() >= share * region.box.width(); };
  };
  const auto flush = std::ranges::count_if(lines, fills(min_flush_line));
  return std::all_of(lines.begin(), lines.end() - 1, fills(min_full_line)) ||
         (flush >= min_lines && 2 * flush >= std::ssize(lines));
}

// Of a column that has few lines, or whose lines have not been put together yet: a single one, or two full ones below
// each other. The two halves of a broken line are seldom as wide, and long labels are seldom neighbours.
bool is_part_of_as_wide_column(const POLY_REGN& region, const POLY_REGN& paragraph) {
  constexpr double tolerance = 0.05;
  const int width = paragraph.box.width();
  if (std::abs(region.box.width() - width) > tolerance * width) return false;
  const std::vector<I2BOX> lines = line_boxes(region);
  const auto are_full = [&](const I2BOX& a, const I2BOX& b) {
    return std::min(a.width(), b.width()) >= min_full_line * width;
  };
  return lines.size() == 1 || std::ranges::adjacent_find(lines, are_full) != lines.end();
}

// Columns of a few lines are too short to be found as such, and the page passes for one of a single column. Joined,
// they would be read across.
bool are_paragraphs_side_by_side(const POLY_REGN& left, const POLY_REGN& right) {
  const double xheight = main_heights(bk_regn(left)->height_words).xheight;
  if (right.box.left - left.box.right < narrowest_gutter * xheight) return false;
  return is_paragraph(left) ? is_paragraph(right) || is_part_of_as_wide_column(right, left)
                            : is_paragraph(right) && is_part_of_as_wide_column(left, right);
}

bool mark_lone_symbols(POLY_REGN& region, int dpi) {
  bool only_symbols = true;
  for (BK_LINE& line : bk_lines(region.textlines)) only_symbols &= mark_lone_symbol_line(region, line, dpi);
  return only_symbols;
}

bool either_is_narrow(const POLY_REGN& region, const POLY_REGN& neighbour, int gap) {
  const double min_width = gap >= 2 ? gap : symbol_width_in_heights * region.box.height();
  return std::min(region.box.width(), neighbour.box.width()) < min_width;
}

bool xheights_agree(const POLY_REGN& region, const POLY_REGN& neighbour, int gap) {
  const double own = main_heights(bk_regn(region)->height_words).xheight;
  const double other = main_heights(bk_regn(neighbour)->height_words).xheight;
  const double ratio = regntidy_near_xheight_allowance / (gap / other + 1) + regntidy_far_xheight_ratio;
  return approximately_equal(own, other, ratio) || neighbour.box.width() <= regntidy_narrow_neighbour * own;
}

// Nearer to the edge of the page than to the text and its column.
bool lies_in_margin(const I2BOX& box, const I2BOX& text, const POLY_REGN* column, int page_width) {
  if (!column) return false;
  const I2BOX body = text | column->box;
  return (box.left < text.left && body.left - box.right > box.right) ||
         (box.right > text.right && page_width - box.left < box.left - body.right);
}

// A region and the neighbour that it might be joined with.
struct Pairing {
  POLY_REGN& region;
  const POLY_REGN* column;
  bool header_or_footer;  // At first of the region, then of both.

  POLY_REGN* neighbour = nullptr;
  const POLY_REGN* neighbour_column = nullptr;
  int distance = 0;  // Negative when they overlap. Text is read to the right, so a gap on the left counts double.
  bool linked = false;

  int gap() const { return -region.box.h_overlap(neighbour->box); }
  const POLY_REGN& left() const { return neighbour->box.left < region.box.left ? *neighbour : region; }
  const POLY_REGN& right() const { return neighbour->box.left < region.box.left ? region : *neighbour; }
};

class HorizontalJoin {
 public:
  HorizontalJoin(const TidyPage& page, bool single_column)
      : page_(page), single_column_(single_column), root_(root_of(*page.text.front()).as<POLY_REGN>()) {
    for (const POLY_BASE& region : page.text) {
      if (region.box.width() >= page.dpi) body_ |= region.box;
    }
  }

  // Null when the nearest neighbour is not to be joined.
  POLY_REGN* partner_of(POLY_REGN& region) const {
    if (is_forced_text(region) || !bk_regn(region)) return nullptr;
    const ColumnPlace place = place_of(region.box);
    if (place.several) return nullptr;
    Pairing pair{region, place.column, is_header_or_footer(region)};
    find_nearest_neighbour(pair);
    if (!pair.neighbour || !settle_columns(pair) || !edges_allow_join(pair)) return nullptr;

    if (pair.distance < 0) pair.distance = overlap_gap(region, *pair.neighbour);
    if (!parents_allow_join(pair) || !text_agrees(pair) || is_separated(pair)) return nullptr;
    return pair.neighbour;
  }

 private:
  ColumnPlace place_of(const I2BOX& box) const { return column_of_box(box, page_.columns); }
  bool is_header_or_footer(const POLY_REGN& region) const {
    return is_headerfooter_text(region, body_, page_.dpi / 5, page_.dpi / 15);
  }

  bool is_within_reach(const Pairing& pair, const POLY_REGN& other) const {
    const POLY_REGN& region = pair.region;
    if (page_.colour_parse && (other.order != region.order + 1 || region.textlines.size() > 1)) return false;
    const int needed_rows = std::min(bk_regn(region)->typical_height, region.box.height());
    if (2 * region.box.v_overlap(other.box) < needed_rows || !regions_share_container(region, other)) return false;

    const bool is_at_home = pair.header_or_footer || (pair.column ? place_of(other.box).column == pair.column
                                                                  : graphic_text_gap_ok(region, other));
    return (is_at_home || single_line_gap_ok(region, other)) &&
           justification_allows_join(page_.dpi, region, other, pair.column);
  }

  void find_nearest_neighbour(Pairing& pair) const {
    const POLY_REGN& region = pair.region;
    const bool gap_is_limited = !single_column_ && !pair.header_or_footer && !pair.column;
    const float max_gap = dblmuldbl(bk_regn(region)->typical_height, regntidy_free_text_gap);
    for (POLY_REGN& other : only<POLY_REGN>(page_.text)) {
      const bool on_left = other.box.left < region.box.left;
      const int gap = on_left ? region.box.left - other.box.right : other.box.left - region.box.right;
      const int distance = on_left ? 2 * gap : gap;
      if ((pair.neighbour && distance >= pair.distance) || (gap_is_limited && gap >= max_gap)) continue;
      if (&other == &region || !bk_regn(other)) continue;
      if (is_within_reach(pair, other) && rows_arrive_at(region, other, gap, page_.skew)) {
        pair.neighbour = &other;
        pair.distance = distance;
      }
    }
  }

  // Headers and footers may run across columns, as long as they do not reach into them.
  bool settle_columns(Pairing& pair) const {
    const ColumnPlace place = place_of(pair.neighbour->box);
    if (pair.header_or_footer && !is_header_or_footer(*pair.neighbour)) {
      if (pair.column && place.column && place.column != pair.column) return false;
      pair.header_or_footer = false;
      pair.column = nullptr;
    }
    if (!pair.header_or_footer) pair.neighbour_column = place.column;
    return !place_of(pair.region.box | pair.neighbour->box).several;
  }

  bool edges_allow_join(Pairing& pair) const {
    if (pair.region.region_flag(REGN_FLAGS::caption) != pair.neighbour->region_flag(REGN_FLAGS::caption)) return false;
    pair.linked = !pair.region.lines.empty() || !pair.neighbour->lines.empty();
    if (pair.gap() < 0) return true;
    pair.linked = pair.linked || regions_linked_by_rules(pair.left(), pair.right(), page_.dpi);
    if (!pair.linked && are_paragraphs_side_by_side(pair.left(), pair.right())) return false;
    const POLY_REGN* column = pair.column ? pair.neighbour_column : nullptr;
    return single_column_ || pair.linked || !look_like_two_blocks(pair.left(), pair.right(), column, page_.dpi);
  }

  bool parents_allow_join(const Pairing& pair) const {
    if (is_forced_text(*pair.neighbour)) return false;
    if (pair.region.parent == pair.neighbour->parent) return true;
    const POLY_REGN* grid = pair.region.typed_ancestor(REGN_TYPE::CTAB);
    return root_ && root_->table_flag() == PARSE_CONTROL::off &&
           (!grid || grid == pair.neighbour->typed_ancestor(REGN_TYPE::CTAB));
  }

  bool text_agrees(const Pairing& pair) const {
    POLY_REGN& region = pair.region;
    POLY_REGN& neighbour = *pair.neighbour;
    bool only_symbols = false;
    if (either_is_narrow(region, neighbour, pair.gap())) {
      only_symbols = mark_lone_symbols(region, page_.dpi);
      mark_lone_symbols(neighbour, page_.dpi);
    }
    if (pair.distance < 0) return true;

    int gap = std::max(1, pair.gap());
    if (only_symbols && region.box.left < neighbour.box.left) gap = static_cast<int>(gap / bullet_gap_divisor);
    const bool touching = single_column_ && gap <= 1;
    if (!touching && !only_symbols && !xheights_agree(region, neighbour, gap)) return false;
    return (touching && !page_.is_asian()) ||
           rows_match(region, neighbour, {single_column_, pair.header_or_footer, pair.linked}, page_);
  }

  bool is_separated(const Pairing& pair) const {
    const POLY_REGN& region = pair.region;
    const POLY_REGN& neighbour = *pair.neighbour;
    if (pair.distance >= 0) {
      const bool rules_count =
          !(single_column_ && region.typed_ancestor(REGN_TYPE::CTAB)) && !(root_ && is_forced_text(*root_));
      if (rules_count && rule_crosses_gap(pair.left(), pair.right())) return true;
      if (belongs_to_other_region(region, neighbour, pair.distance, page_.other)) return true;
    }
    return (!pair.header_or_footer && lies_in_margin(neighbour.box, region.box, pair.column, page_.width)) ||
           lies_in_margin(region.box, neighbour.box, pair.neighbour_column, page_.width) ||
           graphic_in_gap(region, neighbour, page_) || content_in_gap(region, neighbour);
  }

  const TidyPage& page_;
  bool single_column_;
  const POLY_REGN* root_;
  I2BOX body_;  // Around the wide text regions.
};

}  // namespace

int join_horizontally(const TidyPage& page, bool single_column) {
  adopt_underline_rules(page);
  int joins = join_narrow_marker_regions(page);
  if (page.is_asian()) joins += join_box_to_text(page);
  joins += join_number_column_regions(page, /*split_first=*/true);
  if (page.text.empty()) return joins;

  const HorizontalJoin judge(page, single_column);
  for (POLY_REGN& region : only<POLY_REGN>(page.text)) {
    RegionJoiner joiner(region, page);
    const int joins_before = joins;
    for (; POLY_REGN* partner = judge.partner_of(region); ++joins) joiner.join(*partner);
    if (joins > joins_before) joiner.finish();
  }
  return joins;
}

}  // namespace zelk
