/*
 * Cuts up or drops regions in four passes that do not call one another. The two cutting passes
 * work alike: a helper picks two neighbouring lines as a LineStretch, split_listed_region parts
 * the region between them, and the region is tested again until no cut is left. An empty
 * LineStretch leaves the region whole. The pass for graphics also remakes the outlines of both
 * pieces after each cut, and reboxes the text regions once at the end if anything changed.
 */
#include "engine/layout/regions/tidy/late_splits.h"

#include <algorithm>
#include <vector>

#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/line_outline.h"
#include "engine/layout/regions/rebox.h"
#include "engine/layout/regions/split_join.h"

namespace zelk {
namespace {

constexpr int min_character_size = 5;
constexpr int min_clumps_of_own_piece = 15;

constexpr int max_edge_lines = 2;
constexpr int min_lines_outside = 2;
constexpr int min_text_line_characters = 30;
constexpr int max_clumps_per_square = 4;

int count_character_clumps(const POLY_REGN& region) {
  int count = 0;
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    for (const CLUMP& clump : line.clumps) {
      count += std::min(clump.box.width(), clump.box.height()) >= min_character_size;
    }
  }
  return count;
}

// A row is kept whole, and a short last line stays with the lines before it.
LineStretch cut_after_lines(POLY_REGN& region, int max_lines) {
  const std::vector<TEXT_LINE*> lines = region.textlines.pointers();
  const int count = static_cast<int>(lines.size());
  if (count <= max_lines) return {};
  // With a maximum of 40, a region of 41 lines stays whole if its last line has 14 clumps, and is
  // cut if it has 15.
  if (count == max_lines + 1 && bk_line(*lines.back())->clumps.size() < min_clumps_of_own_piece) return {};
  // The first line of the lower piece. It moves down while it shares a row with the line before:
  // one from 100 to 120 has its centre at 110, below the top of one that starts at 105. It stops
  // at the last line, so neither piece is empty.
  int next = max_lines;
  while (next + 1 < count && lines[next - 1]->box.centre_y() > lines[next]->box.top) ++next;
  return {lines[next - 1], lines[next]};
}

bool crosses_one_edge(const I2BOX& text, const I2BOX& graphic) {
  return text.overlaps(graphic) && ((text.top < graphic.top && text.bottom < graphic.bottom) ||
                                    (text.top > graphic.top && text.bottom > graphic.bottom));
}

bool looks_like_text(const TEXT_LINE& line) {
  const CLUMP_LIST& clumps = bk_line(line)->clumps;
  const int count = clumps.size();
  const int blobs = static_cast<int>(std::ranges::count_if(clumps, is_blob));
  return line.box.height() != 0 && count <= max_clumps_per_square * line.box.width() / line.box.height() &&
         count - blobs >= std::max(min_text_line_characters, blobs);
}

LineStretch cut_at_graphic_edge(POLY_REGN& region, const I2BOX& graphic) {
  std::vector<TEXT_LINE*> lines = region.textlines.pointers();
  if (lines.empty()) return {};
  const bool starts_inside = graphic.contains(lines.front()->box);
  if (!starts_inside && graphic.overlaps(lines.front()->box)) return {};
  // The count below starts at the end that may lie in the graphic, here the last line.
  if (!starts_inside) std::ranges::reverse(lines);

  int inside = 0;
  for (const TEXT_LINE* line : lines) {
    if (graphic.v_overlap(line->box) < line->box.height() / 2) break;
    if (line->box.left < graphic.left || line->box.right > graphic.right || looks_like_text(*line)) return {};
    ++inside;
  }
  if (inside == 0 || inside > max_edge_lines || std::ssize(lines) - inside < min_lines_outside) return {};
  // The upper line goes first. If the last two of five lines lie inside, the reversed list gives
  // lines[2] and lines[1], which are the region's third and fourth.
  return starts_inside ? LineStretch{lines[inside - 1], lines[inside]} : LineStretch{lines[inside], lines[inside - 1]};
}

bool split_text_at_edge_of(const I2BOX& graphic, const TidyPage& page) {
  bool changed = false;
  for (POLY_BASE_IIT it = page.text.begin(); it; ++it) {
    POLY_REGN& region = region_at(it);
    while (seeks_columns(region) && crosses_one_edge(region.box, graphic) &&
           !find_enclosing_page_region(region, page.columns, page.dpi) &&
           split_listed_region(it, cut_at_graphic_edge(region, graphic), page.skew)) {
      make_region_outline(page.skew, page.colour_parse, region);
      // The other piece stands right before `it`.
      make_region_outline(page.skew, page.colour_parse, region_at(std::prev(it)));
      changed = true;
    }
  }
  return changed;
}

}  // namespace

void demote_small_text_regions(POLY_BASE_ILIST& text, int min_characters) {
  POLY_BASE_ILIST demoted = extract_regions_if(text, [&](const POLY_REGN& region) {
    return may_be_split(region) && region.textlines.size() < min_characters &&
           count_character_clumps(region) < min_characters;
  });
  for (POLY_REGN& region : only<POLY_REGN>(demoted)) region.type = REGN_TYPE::NOIS;
}

void split_by_line_count(POLY_BASE_ILIST& text, int max_lines, double skew) {
  if (max_lines <= 0) return;
  int place = 0;
  for (POLY_BASE_IIT it = text.begin(); it; ++it) {
    POLY_REGN& region = region_at(it);
    region.sequence = ++place;
    while (may_be_split(region) && split_listed_region(it, cut_after_lines(region, max_lines), skew)) continue;
  }
}

void split_text_at_graphic_edge(const TidyPage& page) {
  bool changed = false;
  for (const POLY_BASE& graphic : page.other) {
    if (std::min(graphic.box.width(), graphic.box.height()) >= page.dpi) {
      changed |= split_text_at_edge_of(graphic.box, page);
    }
  }
  if (changed) rebox_text_regions(page);
}

void dissolve_nonblock_regions(POLY_BASE_LIST& tree) {
  POLY_BASE_LIST dissolved =
      tree.extract_if([](POLY_BASE& node) { return node.parent && region_of_type(&node, REGN_TYPE::NONB); });
  // Must come before `dissolved` goes out of scope, as the regions are deleted with it.
  for (POLY_BASE& region : dissolved) region.parent->add_children(region.children);
}

}  // namespace zelk
