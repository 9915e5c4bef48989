/*
 * Cuts scraps of text out of graphics that a text region runs into. Each graphic is tried with
 * each text: should_trim() looks for one of three layouts, and cut_text_out_of_graphic() then
 * removes the clumps inside the graphic's box, unless too much would be lost. The text is reboxed
 * from what is left, and its outlines inside the box go to the graphic. If the text cannot be
 * reboxed it becomes noise, keeps those outlines and leaves page.text.
 */
#include "engine/layout/regions/boxing/trimming/trim_regions.h"

#include <algorithm>
#include <cstdlib>

#include "engine/layout/records/region_record.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/boxing/clump_removal.h"
#include "engine/layout/regions/boxing/trimming/swallowing.h"
#include "engine/layout/regions/line_outline.h"
#include "engine/layout/regions/rebox.h"

namespace zelk {
namespace {

constexpr int max_intruding_lines = 3;
constexpr int max_intruding_clumps = 10;
constexpr int max_lost_characters = 5;
constexpr int min_character_size = 5;
constexpr int min_column_lines = 10;
constexpr double intruding_height_share = 0.8;

int shorter_side(const I2BOX& box) { return std::min(box.width(), box.height()); }

int count_clumps_inside(const TEXT_LINE& line, const I2BOX& box, int min_size = 0) {
  if (!bk_line(line)) return 0;
  return static_cast<int>(std::ranges::count_if(bk_line(line)->clumps, [&](const CLUMP& clump) {
    return box.contains(clump.box) && shorter_side(clump.box) >= min_size;
  }));
}

// The lines that lie in the graphic's rows for most of their height.
struct Intrusion {
  Intrusion(const POLY_REGN& text, const I2BOX& graphic) {
    for (const TEXT_LINE& line : text.textlines) {
      if (!line.box.overlaps(graphic) || line.box.v_overlap(graphic) < intruding_height_share * line.box.height())
        continue;
      ++lines;
      clumps += count_clumps_inside(line, graphic);
      // Takes in the whole line, including what lies outside the graphic.
      bounds |= line.box;
    }
  }

  bool is_slight() const { return lines <= max_intruding_lines && clumps <= max_intruding_clumps; }

  int lines = 0;
  int clumps = 0;
  I2BOX bounds;
};

// A picture at the upper left of a column, which the text flows around.
bool is_inset_graphic(const POLY_REGN& text, const POLY_REGN& graphic, const POLY_REGN* column, int dpi) {
  const I2BOX& box = text.box;
  if (!column || shorter_side(graphic.box) < dpi / 2 || shorter_side(box) < dpi) return false;
  // For a text box 900 wide and 1200 high, the graphic must end at least 300 short of the right
  // side and 400 short of the bottom.
  const bool at_upper_left =
      graphic.box.right <= box.right - box.width() / 3 && graphic.box.bottom <= box.bottom - box.height() / 3;
  const bool fills_column =
      text.textlines.size() >= min_column_lines && std::abs(box.left - column->box.left) <= dpi / 10;
  if (!at_upper_left || !fills_column) return false;
  const Intrusion intrusion(text, graphic.box);
  // The intruding lines must start at least half an inch to the right of the text's left edge, as
  // lines beside a picture do.
  return intrusion.is_slight() && intrusion.bounds.left >= box.left + dpi / 2;
}

// It lies in the graphic, and no real text comes near that.
bool is_label_inside_graphic(const POLY_REGN& text, const POLY_REGN& graphic, const TidyPage& page) {
  // At 300 dpi this allows for 10 pixels around the graphic.
  const I2BOX reach = graphic.box.grown(page.dpi / 30, page.dpi / 30);
  if (shorter_side(graphic.box) < page.dpi || !reach.contains(text.box) || !is_graphic_like_text_region(text)) {
    return false;
  }
  return !any_region(page.text, [&](const POLY_REGN& other) {
    // Another text region speaks against a label if it touches the reach outside the graphic's own
    // shape, and either sticks out of the reach, is forced, or reads as real text.
    return &other != &text && other.box.overlaps(reach) && !graphic.contains(other.box) &&
           (!reach.contains(other.box) || is_forced_text(other) || !is_graphic_like_text_region(other));
  });
}

bool is_covered_by_graphic(const POLY_REGN& text, const POLY_REGN& graphic, int dpi) {
  return shorter_side(graphic.box) >= dpi && is_graphic_like_text_region(text) &&
         graphic.intersect(text.box) == (text.box & graphic.box).area();
}

bool should_trim(const POLY_REGN& text, const POLY_REGN& graphic, const TidyPage& page) {
  if (is_forced_text(text) || text.intersect(graphic.box) == 0) return false;
  return is_inset_graphic(text, graphic, find_enclosing_page_region(text, page.columns, page.dpi), page.dpi) ||
         is_label_inside_graphic(text, graphic, page) || is_covered_by_graphic(text, graphic, page.dpi);
}

bool would_lose_much(const POLY_REGN& text, const I2BOX& graphic) {
  int lines = 0;
  int characters = 0;
  for (const TEXT_LINE& line : text.textlines) {
    if (!line.box.overlaps(graphic)) continue;
    ++lines;
    characters += count_clumps_inside(line, graphic, min_character_size);
  }
  // Four lines are too many, and so are six clumps of character size. Smaller specks do not count
  // as a loss.
  return lines > max_intruding_lines || characters > max_lost_characters;
}

bool delete_clumps_inside(POLY_REGN& text, const I2BOX& box) {
  const auto is_inside = [&](const CLUMP& clump) { return box.contains(clump.box); };
  bool deleted = false;
  for (BK_LINE& line : bk_lines(text.textlines)) {
    if (!line.line->box.overlaps(box)) continue;
    for (CLUMP_LIST* list : line.clump_lists()) {
      // `|=` runs the deletion on every list, even after one has already lost clumps.
      deleted |= delete_line_clumps(line, *list, is_inside);
    }
  }
  for (CLUMP_LIST* list : {&text.clumps, &text.clumps_bak}) deleted |= !list->extract_if(is_inside).empty();
  return deleted;
}

bool cut_text_out_of_graphic(POLY_REGN& text, POLY_REGN& graphic, const TidyPage& page) {
  // Must come before the deletion, which is not undone.
  if (would_lose_much(text, graphic.box)) return false;
  const bool lost_clumps = delete_clumps_inside(text, graphic.box);
  // Only plain outlines that lie wholly in the box are taken; nested regions stay with the text.
  POLY_BASE_LIST outlines = text.children.extract_if(
      [&](const POLY_BASE& child) { return !child.is_region() && graphic.box.contains(child.box); });
  // Nothing was taken out, so the text needs no new box and does not count as trimmed.
  if (!lost_clumps && outlines.empty()) return false;

  if (rebox_text_region(page.text, text)) {
    POLY_BASE_ILIST parts = make_region_outline(page.skew, page.colour_parse, text);
    // The text may come back in several parts, which are listed next to it.
    page.text.at(&text).insert_list(parts);
    graphic.add_children(outlines);
  } else {
    text.type = REGN_TYPE::NOIS;
    // Clumps that are left may still point to them.
    text.noise_outlines.splice_back(outlines);
  }
  return true;
}

}  // namespace

int trim_regions(const TidyPage& page) {
  int trimmed = 0;
  for (POLY_REGN& graphic : only<POLY_REGN>(page.other)) {
    if (!is_graphic(graphic)) continue;
    const int trimmed_before = trimmed;
    // Walks a set of pointers, as the list itself changes on the way: parts are put in and noise
    // is taken out.
    for (POLY_BASE* node : page.text.pointers()) {
      POLY_REGN& text = *node->as<POLY_REGN>();
      if (!should_trim(text, graphic, page) || !cut_text_out_of_graphic(text, graphic, page)) continue;
      ++trimmed;
      if (text.type == REGN_TYPE::NOIS) page.text.erase(&text);
    }
    // Once for all the texts that were trimmed, since each may have handed outlines to this
    // graphic.
    if (trimmed > trimmed_before) rebox_nontext_region(graphic, page.flags);
  }
  return trimmed;
}

bool few_lines_touch_graphic(const POLY_REGN& text, const POLY_REGN& graphic, int dpi) {
  const Intrusion intrusion(text, graphic.box);
  // The bounds are those of all intruding lines together, so one line that sticks out on the left
  // and another on the right count as both sides.
  const bool on_both_sides = intrusion.bounds.left < graphic.box.left && intrusion.bounds.right > graphic.box.right;
  return shorter_side(graphic.box) >= dpi / 2 && intrusion.is_slight() && !on_both_sides;
}

}  // namespace zelk
