// The order in which text regions are split and joined.
//
// Decomposition traced them on a coarse map, so a heading may hang on to its paragraph, two columns may have grown
// together, and a wide gap between words may have torn a line apart. Their lines now tell better. Regions are first cut
// wherever size or spacing jumps, since a piece too many is easily joined again and a wrong neighbour is not. The
// pieces that go on from one another are joined downwards; that shows the columns, and columns show which pieces belong
// side by side. What is still alone then gets looser tests, and last the regions are listed in reading order.

#include "engine/layout/regions/tidy_driver.h"

#include <cstdint>

#include "engine/geometry/region/region_tree.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/columns/estimate.h"
#include "engine/layout/regions/columns/split_by_column.h"
#include "engine/layout/regions/joins/horizontal_join.h"
#include "engine/layout/regions/joins/marker_joins.h"
#include "engine/layout/regions/joins/merge_in_column.h"
#include "engine/layout/regions/joins/one_line_joins.h"
#include "engine/layout/regions/joins/overlap_join.h"
#include "engine/layout/regions/rebox.h"
#include "engine/layout/regions/tidy/block_splits.h"
#include "engine/layout/regions/tidy/graphics_and_text.h"
#include "engine/layout/regions/tidy/join_by_line_spacing.h"
#include "engine/layout/regions/tidy/late_splits.h"
#include "engine/layout/regions/tidy/occupancy_map.h"
#include "engine/layout/regions/tidy/split_by_size.h"
#include "engine/layout/regions/tidy/split_by_spacing.h"
#include "engine/layout/stage_break.h"
#include "engine/layout/words/noise/ignore_zones.h"
#include "engine/layout/words/sublines/subline_pipeline.h"
#include "host/image/pixels.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

BOOL_THRESHOLD regntidy_display_map{"regntidy_display_map", false};  // draws a debug picture

void break_after(const char* done, const char* choices) { stage_break(StageLevel::minor, done, choices); }

void relist_regions(const TidyPage& page) {
  page.text.clear();
  page.other.clear();
  sort_and_extract_regions(page.tree, page.text, page.other, page.table_text_apart);
}

// Takes the ignore zones out of the lists. True when much of an Asian page is set aside for the other pass.
bool set_ignore_zones_aside(const TidyPage& page) {
  POLY_BASE_ILIST zones;
  move_ignore_zones_to_list(page.text, page.other, zones);
  std::int64_t area = 0;
  for (const POLY_REGN& zone : only<POLY_REGN>(zones)) {
    if (page.is_asian() && zone.region_flag(REGN_FLAGS::set_aside)) area += zone.area;
  }
  return area >= page.dpi * page.dpi;
}

// A container that covers the whole page speaks for it.
PARSE_CONTROL page_column_mode(const POLY_BASE_ILIST& text) {
  if (text.empty()) return PARSE_CONTROL::decide;
  POLY_BASE& root = root_of(*text.front());
  const POLY_REGN* only_child =
      root.children.has_one_member() ? region_of_type(root.children.front(), REGN_TYPE::CONT) : nullptr;
  const POLY_REGN* page = only_child && only_child->box == root.box ? only_child : root.as<POLY_REGN>();
  return page && page->textcol_flag() != PARSE_CONTROL::off ? page->textcol_flag() : PARSE_CONTROL::decide;
}

void regroup_by_spacing(const TidyPage& page) {
  join_graphics_by_rule(page);
  rebox_all_regions(page);
  split_by_spacing(page);
  split_regions_at_rules(page);
  break_after("SJ by Spacing", "Join by Linespacing\n-");
  if (!page.is_asian() && !page.colour_parse) move_vertical_text_to_graphics(page);
  join_by_linespacing(page);
  break_after("Join by Linespacing", "New Columns\nEstimate\n-");
  split_by_spacing(page);
  join_by_linespacing(page);
  split_by_line_pitch(page);
  mark_text_below_graphics(page);
}

void regroup_by_columns(const TidyPage& page, const BlockingPage& source, PARSE_CONTROL column_mode) {
  const auto renew_sublines = [&] {
    make_sublines(source.image, source.classifier, page.text, source.words, page.colour_parse, page.flags);
  };
  POLY_BASE_LIST layers;
  estimate_column_regions(page, layers, column_mode);
  renew_sublines();
  stage_break(StageLevel::detail, "Estimate", "Split by Col\n-");
  // A program listing whose names line up would otherwise pass for a table.
  split_by_columns(page);
  renew_sublines();
  stage_break(StageLevel::detail, "Split By Col", "Merge in Col\n-");
  merge_in_column(page, layers);
}

void join_within_columns(const TidyPage& page, bool single_column, PARSE_CONTROL column_mode) {
  break_after("Columns", "SP Split\n-\n-");
  split_by_spacing(page);
  break_after("SP Split", "HJoin\n-\n-");
  if (join_horizontally(page, single_column) == 0) return;
  POLY_BASE_LIST layers;
  page.columns.clear();
  estimate_column_regions(page, layers, column_mode);
}

void join_leftovers(const TidyPage& page) {
  break_after("HJoin", "RL Split\n-\n-");
  remove_small_flag128_regions(page);
  split_regions_at_rules(page);
  split_by_spacing(page);
  break_after("RL Split", "LS Join\n-\n-");
  join_by_linespacing(page);
  join_by_overlap(page);
  join_number_column_regions(page, /*split_first=*/false);
  join_narrow_marker_regions(page);
  break_after("LS Join", "Join 1Line\n-\n-");
  join_one_line_siblings(page);
  break_after("Join 1Line", "HJoin(2)\n-\n-");
  join_horizontally(page, /*single_column=*/false);
  if (page.colour_parse) join_text_in_small_box(page);
}

void split_and_demote(const TidyPage& page, int max_line_count) {
  const bool asian_bilevel = page.is_asian() && !page.colour_parse;
  if (regntidy_display_map) show_occupancy_map(OCCUPANCY_MAP(page));
  if (asian_bilevel && !page.flags.has_any(vertical_parse)) {
    OCCUPANCY_MAP map(page);
    demote_text_in_graphics(page, map);
  }
  split_at_block_shift(page);
  split_by_line_pitch(page);
  demote_small_text_regions(page.text, sts_DecompMinCharCount);
  split_by_line_count(page.text, max_line_count, page.skew);
  if (asian_bilevel) split_text_at_graphic_edge(page);
}

}  // namespace

TidyPage tidy_page_of(const BlockingPage& page, const BlockingOptions& options) {
  return {.tree = page.region_tree,
          .text = page.text_regions,
          .other = page.other_regions,
          .columns = page.page_regions,
          .width = page.image.x_size(),
          .height = page.image.y_size(),
          .dpi = page.image.x_resolution(),
          .skew = page.skew,
          .flags = options.parse_flags,
          .colour_parse = options.colour_parse,
          .textual_pdf = options.textual_pdf,
          .table_text_apart = options.table_text_apart,
          .vertical = options.vertical};
}

void tidyup_regions1(const BlockingPage& source, const BlockingOptions& options) {
  const TidyPage page = tidy_page_of(source, options);
  rebox_text_regions(page);
  if (!page.is_asian() && !page.vertical) join_final_stops(page);
  split_by_size(page);
  relist_regions(page);
}

void tidyup_regions2(const BlockingPage& source, const BlockingOptions& options) {
  const TidyPage page = tidy_page_of(source, options);
  stage_break(StageLevel::major, "Sublines", "RegnTidy\nSJ by Spacing\n-\n-");
  const bool much_is_set_aside = set_ignore_zones_aside(page);
  regroup_by_spacing(page);

  const PARSE_CONTROL column_mode = page_column_mode(page.text);
  regroup_by_columns(page, source, column_mode);
  join_within_columns(page, !much_is_set_aside && determine_single_column(page.columns), column_mode);
  join_leftovers(page);
  split_and_demote(page, options.max_line_count);

  break_after("HJoin(2)", "Re-Sort Regns\n-\n-");
  dissolve_nonblock_regions(page.tree);
  relist_regions(page);
}

}  // namespace zelk
