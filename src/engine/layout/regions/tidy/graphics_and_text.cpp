/*
 * Sorts out what belongs to graphics and what to text, in three separate passes over the page's
 * two region lists. The first unites large graphics that a ruling line links, the second moves
 * sideways text from the text list to the other one, and the third flags short text just beneath a
 * figure-sized region as a caption. The third looks at every member of the other list by size
 * alone, so regions moved by the second count there as well if it has run before.
 */
#include "engine/layout/regions/tidy/graphics_and_text.h"

#include <algorithm>

#include "engine/layout/records/region_relations.h"
#include "engine/layout/words/noise/narrow_regions.h"

namespace zelk {
namespace {

constexpr int rule_end_reach = 3;
constexpr int max_caption_lines = 3;

bool is_large_graphic(const POLY_REGN& region, int dpi) {
  return is_free_graphic(region) && region.box.width() > dpi / 2 && region.box.height() > dpi / 2;
}

// The outline is tested and not the box, since a corner of the rule can lie in the box yet outside
// the polygon.
bool holds_an_end(const POLY_REGN& graphic, const RULE_LINE& rule) {
  return graphic.winding_number(rule.box.min_corner()) != 0 || graphic.winding_number(rule.box.max_corner()) != 0;
}

// The columns between the two boxes, over the rows of both.
I2BOX gap_across(const I2BOX& a, const I2BOX& b) {
  const I2BOX both = a | b;
  return {std::min(a.right, b.right), both.top, std::max(a.left, b.left), both.bottom};
}

bool rule_connects(const RULE_LINE& rule, const POLY_REGN& a, const POLY_REGN& b, const POLY_BASE_ILIST& text) {
  const bool horizontal = is_free_horizontal_rule(rule);
  if (!horizontal && rule.shape != POLY_SHAPE::vertical_line && rule.shape != POLY_SHAPE::vertical_rule) return false;
  // The rule is lengthened by 3 pixels at both ends for the box tests only; the outlines are
  // tested with its own corners. A rule that fits inside one graphic links nothing.
  const I2BOX reach = horizontal ? rule.box.grown(rule_end_reach, 0) : rule.box.grown(0, rule_end_reach);
  if (a.box.contains(reach) || b.box.contains(reach)) return false;

  const auto runs = [&](const I2BOX& from, const I2BOX& to) {
    return from.contains(reach.min_corner()) && to.contains(reach.max_corner());
  };
  if (!runs(a.box, b.box) && !runs(b.box, a.box)) return false;

  // For a vertical rule the axes are swapped, the gap is taken between columns as usual, and the
  // result is swapped back to give the rows between the graphics.
  const I2BOX gap =
      horizontal ? gap_across(a.box, b.box) : gap_across(a.box.transposed(), b.box.transposed()).transposed();
  return !any_region(text, [&](const POLY_REGN& region) { return crosses_gap(region.box, gap); }) &&
         holds_an_end(a, rule) && holds_an_end(b, rule);
}

bool are_one_graphic(const POLY_REGN& a, const POLY_REGN& b, const TidyPage& page) {
  if (!is_large_graphic(b, page.dpi) || a.parent != b.parent || !parent_region(a)) return false;
  // Graphics that lie diagonally, sharing neither rows nor columns, are ruled out along with
  // overlapping ones.
  if (a.box.overlaps(b.box) || (a.box.v_overlap(b.box) <= 0 && a.box.h_overlap(b.box) <= 0)) return false;
  // A rule between two siblings is looked for in their common parent, not in the graphics
  // themselves.
  return std::ranges::any_of(parent_region(a)->lines,
                             [&](const RULE_LINE& rule) { return rule_connects(rule, a, b, page.text); });
}

bool join_first_connected_pair(const TidyPage& page) {
  for (POLY_BASE_IIT first = page.other.begin(); first; ++first) {
    POLY_REGN& graphic = region_at(first);
    if (!is_large_graphic(graphic, page.dpi)) continue;
    for (POLY_BASE_IIT second = std::next(first); second; ++second) {
      if (!are_one_graphic(graphic, region_at(second), page)) continue;
      // The absorbed graphic leaves both the list and the tree, and is deleted on return, so its
      // children must be handed over first.
      const std::unique_ptr<POLY_BASE> absorbed = take_from_list(second.remove());
      const I2BOX both = graphic.box | absorbed->box;
      graphic.add_children(absorbed->children);
      graphic.setup(both);
      return true;
    }
  }
  return false;
}

// The margin is half the region's width on all sides: 20 pixels for a strip 40 wide. Lines are
// tested too, because a large region's box may come near where it has no text.
bool has_text_nearby(const POLY_REGN& region, const POLY_BASE_ILIST& text) {
  const int margin = region.box.width() / 2;
  const I2BOX nearby = region.box.grown(margin, margin);
  return any_region(text, [&](const POLY_REGN& other) {
    return &other != &region && other.box.overlaps(nearby) &&
           std::ranges::any_of(other.textlines, [&](const TEXT_LINE& line) { return line.box.overlaps(nearby); });
  });
}

void retype_as_vertical_text(POLY_REGN& region) {
  const bool is_dark_bar = region.region_flag(REGN_FLAGS::inverse) && region.is_rectangle();
  // Widens the bar by a pixel on either side; the check on the left edge keeps it from becoming
  // negative. Only rectangles qualify, as a new outline made from the box would lose any other
  // shape.
  if (is_dark_bar && region.box.left > 0 && region.box.top > 0) region.setup(region.box.grown(1, 0));
  region.type = REGN_TYPE::GRPH;
  region.set_region_flag(REGN_FLAGS::vertical_text);
}

bool has_figure_size(const I2BOX& box, int page_width) {
  // On a page 2400 wide, the box must be 400 to 1200 wide; at a width of 600 it must be 300 to
  // 1200 high.
  return 6 * box.width() >= page_width && 2 * box.width() <= page_width && box.height() <= 2 * box.width() &&
         box.width() <= 2 * box.height();
}

}  // namespace

// Each join restarts the search, since the larger box can change the verdict on other pairs. It
// ends because every join takes one region off the list.
void join_graphics_by_rule(const TidyPage& page) {
  while (join_first_connected_pair(page)) continue;
}

void move_vertical_text_to_graphics(const TidyPage& page) {
  for (POLY_BASE_IIT it = page.text.begin(); it;) {
    POLY_REGN& region = region_at(it);
    const bool is_sideways = (is_vertical_text_line(region, page.dpi) && !has_text_nearby(region, page.text)) ||
                             holds_sideways_words(region, page.dpi);
    if (is_sideways && !is_forced_text(region)) {
      retype_as_vertical_text(region);
      // Removal already moves the iterator on, so only the other branch advances it. Regions moved
      // here no longer count as nearby text for those that follow.
      page.other.push_back(it.remove());
    } else {
      ++it;
    }
  }
}

void mark_text_below_graphics(const TidyPage& page) {
  const int margin = page.dpi / 30;
  for (const POLY_BASE& graphic : page.other) {
    const I2BOX& box = graphic.box;
    if (!has_figure_size(box, page.width)) continue;
    // At 300 dpi this is a strip 150 pixels high, widened by 10 on all sides, so it also reaches
    // slightly into the graphic.
    const I2BOX below = I2BOX(box.left, box.bottom, box.right, box.bottom + page.dpi / 2).grown(margin, margin);
    for (POLY_REGN& region : only<POLY_REGN>(page.text)) {
      if (!below.contains(region.box) || region.textlines.size() > max_caption_lines) continue;
      // Text inside a larger region that extends beyond the strip is body text. The region itself
      // needs no exclusion: it lies within the strip, so the second condition fails for it.
      const bool is_part_of_body = any_region(page.text, [&](const POLY_REGN& other) {
        return other.box.grown(margin, margin).contains(region.box) && !below.contains(other.box);
      });
      if (!is_part_of_body) region.set_region_flag(REGN_FLAGS::caption);
    }
  }
}

}  // namespace zelk
