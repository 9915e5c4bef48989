// Columns are found from the white between the lines, not from the regions, which may have grown across a gutter.
//
// The lines are cut at their wide gaps into segments. A set of segments is cut at gutters and at horizontal breaks in
// turn, until neither divides it, and what belongs to one column is put together again. Regular paragraphs are cut each
// on its own, and headings, insets and lone lines apart from all others: one heading that runs across two columns would
// hide the gutter below it. Columns that turn out to be parts of a table are kept apart, for merge_in_column.

#include "engine/layout/regions/columns/estimate.h"

#include <algorithm>
#include <vector>

#include "engine/layout/records/line_pairs.h"
#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/columns/column_merge.h"
#include "engine/layout/regions/columns/columns_debug.h"
#include "engine/layout/regions/columns/leaders.h"
#include "engine/layout/regions/columns/recursive_cuts.h"
#include "engine/layout/regions/columns/segments.h"

namespace zelk {
namespace {

constexpr int max_floating_segments = 1000;
constexpr int min_justified_line_height = 10;
constexpr int line_overhang = 4;
constexpr int table_rule_count = 3;
constexpr double member_share = 0.9;

bool is_mostly_fixed_pitch(const POLY_BASE_ILIST& text) {
  std::int64_t balance = 0;
  for (const POLY_REGN& region : only<POLY_REGN>(text)) {
    const bool fixed = region.region_flag({REGN_FLAGS::fixed_pitch, REGN_FLAGS::dot_matrix, REGN_FLAGS::fragmented});
    balance += fixed ? region.box.area() : -region.box.area();
  }
  return balance > 0;
}

// The boxes of the page's horizontal rules.
struct PageRules {
  std::vector<I2BOX> outlines;  // The long ones that are still in the tree.
  std::vector<I2BOX> records;   // Those that the regions list.
};

bool is_rule_outline(const POLY_BASE& node) {
  const POLY_SHAPE shape = node.shape_metric();
  return shape == POLY_SHAPE::horizontal_line || shape == POLY_SHAPE::horizontal_rule ||
         shape == POLY_SHAPE::adopted_underline;
}

PageRules collect_rule_boxes(const POLY_BASE_LIST& tree, int min_width) {
  PageRules rules;
  for (const POLY_BASE& root : tree) {
    for_each_in_tree(root, [&](const POLY_BASE& node) {
      if (is_rule_outline(node) && node.box.width() > min_width) rules.outlines.push_back(node.box);
      if (!node.is_region()) return;
      for (const RULE_LINE& rule : node.as<POLY_REGN>()->lines) {
        if (is_free_horizontal_rule(rule)) rules.records.push_back(rule.box);
      }
    });
  }
  return rules;
}

auto count_crossing_rules(const PageRules& rules, const I2BOX& a, const I2BOX& b) {
  return std::ranges::count_if(rules.records, [&](const I2BOX& rule) { return rule.overlaps(a) && rule.overlaps(b); });
}

bool rule_spans_box(const PageRules& rules, const I2BOX& box) {
  return std::ranges::any_of(rules.records, [&](const I2BOX& rule) {
    return rule.left < box.left && rule.right > box.right && rule.top > box.top && rule.bottom < box.bottom;
  });
}

COLUMN_LIST find_columns(ColumnSegments& segments, const PageRules& rules, const TidyPage& page) {
  const ColumnCutting cutting{page.dpi, is_mostly_fixed_pitch(page.text), page.textual_pdf, page.flags,
                              segments.overlap_boxes};
  COLUMN_LIST aligned;
  COLUMN_LIST floating;
  COLUMN_LIST main;
  for (std::vector<COLUMN>& block : segments.aligned_blocks) cut_segments_into_columns(aligned, block, cutting);
  show_layers(aligned, segments);
  cut_segments_into_columns(floating, segments.floating, cutting);
  cut_segments_into_columns(main, segments.normal, cutting);
  show_layer_lists(aligned, floating, main);
  merge_columns(aligned, floating, main, rules.outlines, page.dpi);
  show_layer_lists(main, {}, {});
  return main;
}

I2BOX with_skew(const I2BOX& box, double skew) {
  return {box.left + static_cast<int>(-box.top * skew), box.top, box.right + static_cast<int>(-box.bottom * skew),
          box.bottom};
}

JUSTIFICATION column_justification(const I2BOX& column, const std::vector<TEXT_LINE*>& page_lines) {
  std::vector<BK_LINE*> lines;
  for (const TEXT_LINE* line : page_lines) {
    if (line->box.h_overlap(column) > 2 * column.width() / 3 &&
        line->box.v_overlap(column) >= line->box.height() - line_overhang) {
      lines.push_back(bk_line(*line));
    }
  }
  return justification_of_lines(lines, column, min_justified_line_height);
}

// Columns that several rules run through are those of one table.
void drop_crossed_twins(POLY_BASE_LIST& columns, const PageRules& rules, int dpi) {
  const int reach = dpi / 20;
  for (POLY_BASE_IT first = columns.begin(); first; ++first) {
    const I2BOX a = first->box.grown(reach, 0);
    for (POLY_BASE_IT second = std::next(first); second;) {
      const I2BOX b = second->box.grown(reach, 0);
      if (a.v_overlap(b) >= 0 && count_crossing_rules(rules, a, b) >= table_rule_count) {
        second.erase();
      } else {
        ++second;
      }
    }
  }
}

void measure_column_text(POLY_REGN& column, const POLY_BASE_ILIST& text) {
  STAT_1D heights;
  int widths = 0;
  for (const POLY_REGN& region : only<POLY_REGN>(text)) {
    const I2BOX& box = region.box;
    if (!box.overlaps(column.box) || (box & column.box).area() < member_share * box.area()) continue;
    const int lines = region.textlines.size();
    heights.add(text_height_of(region), lines);
    widths += lines * box.width();
  }
  if (heights.count() == 0) return;
  column.xheight = static_cast<float>(heights.mean());
  column.unit_width = widths / heights.count();
}

POLY_REGN& add_column_region(POLY_BASE_LIST& list, const I2BOX& box) {
  return *list.push_back(std::make_unique<POLY_REGN>(box, REGN_TYPE::CCOLR))->as<POLY_REGN>();
}

}  // namespace

void estimate_column_regions(const TidyPage& page, POLY_BASE_LIST& layers, PARSE_CONTROL column_mode) {
  if (column_mode != PARSE_CONTROL::decide) {
    add_column_region(page.columns, {0, 0, page.width, page.height});
    return;
  }
  for (POLY_REGN& region : only<POLY_REGN>(page.text)) ensure_bk_regn(region).compute_justification(region);
  ColumnSegments segments = collect_column_segments(page);
  bridge_leaders(segments, leaders_of_lists_side_by_side(page), page.skew);
  show_text_lines(segments);
  if (std::ssize(segments.floating) > max_floating_segments) return;

  const PageRules rules = collect_rule_boxes(page.tree, page.dpi / 2);
  for (const COLUMN& column : find_columns(segments, rules, page)) {
    const I2BOX box = with_skew(column.box, page.skew);
    add_column_region(column.part_of_table ? layers : page.columns, box).justification =
        column_justification(box, segments.lines);
  }
  drop_crossed_twins(page.columns, rules, page.dpi);
  layers.erase_if(
      [&](const POLY_BASE& layer) { return rule_spans_box(rules, layer.box.grown(page.dpi, -page.dpi / 10)); });
  for (POLY_REGN& column : only<POLY_REGN>(page.columns)) measure_column_text(column, page.text);
}

double text_height_of(const POLY_REGN& region) {
  const BK_REGN* record = bk_regn(region);
  if (!record) return 0;
  // Looked up among the lines, because it may have gone since the spacing was measured.
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    if (&line == record->first_line) return line.mean_height;
  }
  return main_heights(record->height_words).xheight;
}

}  // namespace zelk
