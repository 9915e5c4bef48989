/*
 * Settles which regions may claim their whole box, and feeds graphics with what lies in theirs. A
 * claim first checks whether lines of siblings intrude; a graphic may swallow the intruders, while
 * for other regions one intruder ends the claim. A successful claim takes the `rectangular` flag
 * from the overlapping siblings, so the order of the claims matters: page.other goes before
 * page.text. Swallowed regions are retyped to CGRR but stay in the page's lists, where later
 * claims skip them, until they are dropped at the end.
 */
#include "engine/layout/regions/boxing/trimming/trim_boxes.h"

#include <algorithm>
#include <utility>
#include <vector>

#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/boxing/bands.h"
#include "engine/layout/regions/boxing/trimming/swallowing.h"
#include "engine/layout/regions/rebox.h"

namespace zelk {
namespace {

// Goes down through nested CGRR regions, but always measures the text against the outermost
// graphic. Retyped text stays where it is in the tree and only leaves the list.
void retype_enclosed_text_regions(const POLY_REGN& graphic, POLY_BASE& node, POLY_BASE_ILIST& text) {
  for (POLY_REGN& child : only<POLY_REGN>(node.children)) {
    if (child.type == REGN_TYPE::CGRR) {
      retype_enclosed_text_regions(graphic, child, text);
    } else if (child.type == REGN_TYPE::TEXT && !is_forced_text(child) && is_enclosed_by_outlines(graphic, child) &&
               is_graphic_like_text_region(child)) {
      text.erase(&child);
      child.type = REGN_TYPE::CGRR;
    }
  }
}

void demote_empty_table(POLY_REGN& table, const POLY_BASE_ILIST& text) {
  // A table that came from a zone is kept, and so is one with at least one text region wholly
  // inside.
  if (table.region_flag(REGN_FLAGS::from_zone) ||
      any_region(text, [&](const POLY_REGN& region) { return table.box.contains(region.box); })) {
    return;
  }
  table.type = REGN_TYPE::PICT;
  table.set_parse_controls(PARSE_CONTROL::decide, PARSE_CONTROL::decide, PARSE_CONTROL::decide);
}

bool can_absorb_region(const POLY_REGN& graphic, const POLY_REGN& region, const TidyPage& page) {
  if (region.type == REGN_TYPE::TEXT && (is_forced_text(region) || !graphic_may_swallow(graphic, region, page))) {
    return false;
  }
  if (is_set_aside_zone(region)) return false;
  for (const POLY_REGN& child : only<POLY_REGN>(region.children)) {
    if (is_forced_table(child) || is_forced_graphic(child) || !can_absorb_region(graphic, child, page)) {
      return false;
    }
  }
  // At least half of the region's box must lie in the graphic's: of 100 by 50 pixels, 2500. The
  // recursion asks the same of the regions inside it.
  return (region.box & graphic.box).area() >= region.box.area() / 2;
}

bool has_line_in(const POLY_REGN& region, const I2BOX& box) {
  return std::ranges::any_of(region.textlines, [&](const TEXT_LINE& line) { return line.box.overlaps(box); });
}

// Empty unless one of them intrudes already. Also cuts the bands of the drawings among them at the region's rows.
std::vector<POLY_REGN*> possible_intruders(POLY_REGN& region, ParseFlags flags) {
  std::vector<POLY_REGN*> siblings;
  bool any_intrudes = false;
  for (POLY_REGN& sibling : only<POLY_REGN>(region.parent->children)) {
    if (&sibling == &region || sibling.type == REGN_TYPE::NOIS) continue;
    // The cut is made even if the result turns out empty, and before the bands are tested against
    // the box.
    if (is_graphic_or_nonblock(sibling)) cut_region_lines_at_box(sibling, region.box);
    // With this flag other text is no intruder; boxize_regions_boxes() clears it for its first
    // round over the text.
    if (sibling.type == REGN_TYPE::TEXT && flags.has_any(vertical_parse)) continue;
    siblings.push_back(&sibling);
    any_intrudes = any_intrudes || has_line_in(sibling, region.box);
  }
  if (!any_intrudes) siblings.clear();
  return siblings;
}

// Takes in all siblings that have a line in the region's growing box, or none: false when one of them has to stay.
bool absorb_overlapping_regions(POLY_REGN& region, const TidyPage& page) {
  if (!region.parent) return true;
  std::vector<POLY_REGN*> candidates = possible_intruders(region, page.flags);
  std::vector<POLY_REGN*> taken;
  I2BOX box = region.box;
  // Goes round again after each growth, because the larger box may now reach a line of a sibling
  // that was passed over before.
  for (bool grew = true; std::exchange(grew, false);) {
    for (POLY_REGN*& sibling : candidates) {
      if (!sibling || !has_line_in(*sibling, box)) continue;
      if (!is_graphic(region) || (page.textual_pdf && sibling->type == REGN_TYPE::TEXT) ||
          !can_absorb_region(region, *sibling, page)) {
        // Nothing has been changed in the tree yet: the siblings found so far were only noted, so
        // the region takes in all or none.
        return false;
      }
      box |= sibling->box;
      taken.push_back(std::exchange(sibling, nullptr));
      grew = true;
    }
  }
  for (POLY_REGN* sibling : taken) swallow_region(region, *sibling);
  if (!taken.empty()) rebox_nontext_region(region, page.flags);
  return true;
}

void keep_line_out_of(const I2BOX& box, TEXT_LINE& line) {
  if (!rows_meet(line.box, box) || !has_width(line.box)) return;
  // Only limits move, never past the line's own box. For a line from 100 to 200 with its limit at
  // 300, a box that starts at 250 lowers the limit to 250, and one that starts at 180 lowers it to
  // 200.
  if (box.right > line.box.right && box.left < line.right_limit) line.right_limit = std::max(line.box.right, box.left);
  if (box.left < line.box.left && box.right > line.left_limit) line.left_limit = std::min(line.box.left, box.right);
}

void settle_sibling_lines(POLY_REGN& region) {
  for_each_overlapping_sibling(region, [&](POLY_REGN& sibling) {
    if (is_graphic_or_nonblock(sibling) || sibling.type == REGN_TYPE::CTAB) {
      for (const TEXT_LINE& line : region.textlines) {
        if (rows_meet(line.box, sibling.box)) cut_region_lines_at_box(sibling, line.box);
      }
    }
    for (TEXT_LINE& line : sibling.textlines) keep_line_out_of(region.box, line);
    // Two overlapping regions cannot both hold a claim, so the one that is settled first wins.
    sibling.set_region_flag(REGN_FLAGS::rectangular, false);
  });
}

bool claim_box(POLY_REGN& region, const TidyPage& page) {
  if (!region.region_flag(REGN_FLAGS::rectangular) || region.type == REGN_TYPE::CGRR ||
      !absorb_overlapping_regions(region, page)) {
    return false;
  }
  settle_sibling_lines(region);
  return true;
}

void claim_or_give_up_box(POLY_REGN& region, const TidyPage& page) {
  if (!claim_box(region, page)) region.set_region_flag(REGN_FLAGS::rectangular, false);
}

void drop_contained_graphics(POLY_BASE_ILIST& regions) {
  regions.erase_if([](POLY_BASE& node) { return region_of_type(&node, REGN_TYPE::CGRR) != nullptr; });
}

}  // namespace

void boxize_regions_boxes(const TidyPage& page) {
  // Since an earlier claim shuts out later ones, this order decides between overlapping regions.
  page.other.sort(compare_region_area);
  if (!page.colour_parse) {
    for (POLY_REGN& region : only<POLY_REGN>(page.other)) {
      if (is_free_graphic(region)) retype_enclosed_text_regions(region, region, page.text);
      if (page.textual_pdf && region.type == REGN_TYPE::TABL) demote_empty_table(region, page.text);
    }
  }
  for (POLY_REGN& region : only<POLY_REGN>(page.other)) claim_or_give_up_box(region, page);

  // Text that is clear even of other text has the first claim.
  TidyPage minding_text = page;
  minding_text.flags.clear(vertical_parse);
  // Text that fails here keeps its flag and gets another chance in the next loop, where other text
  // is no obstacle if vertical_parse is set.
  for (POLY_REGN& region : only<POLY_REGN>(page.text)) claim_box(region, minding_text);
  for (POLY_REGN& region : only<POLY_REGN>(page.text)) claim_or_give_up_box(region, page);
  // Not done earlier, because the loops above run over these same lists.
  drop_contained_graphics(page.other);
  drop_contained_graphics(page.text);
}

void boxize_regions_desnuggle(const TidyPage& page) {
  for (POLY_REGN& region : only<POLY_REGN>(page.other)) {
    if (!region.region_flag(REGN_FLAGS::absorbed_others)) continue;
    rebox_nontext_region(region, page.flags);
    claim_or_give_up_box(region, page);
  }
  drop_contained_graphics(page.other);
  drop_contained_graphics(page.text);
}

}  // namespace zelk
