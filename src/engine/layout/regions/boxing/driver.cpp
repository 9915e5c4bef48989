// The final shape of the regions.
//
// Zones that overlap would show a word twice, so regions are made to give way. Each gets a box. Where boxes overlap,
// text keeps its lines, and graphics take in the scraps of text and of other graphics that belong to them. Every change
// can cause another overlap, so this goes on until nothing changes. Only regions that still reach round others get a
// polygon.

#include "engine/layout/regions/boxing/driver.h"

#include <algorithm>
#include <limits>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/records/line_record.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/boxing/closing_stages.h"
#include "engine/layout/regions/boxing/shaping/polygons.h"
#include "engine/layout/regions/boxing/shaping/rule_absorption.h"
#include "engine/layout/regions/boxing/trimming/colour_containers.h"
#include "engine/layout/regions/boxing/trimming/trim_boxes.h"
#include "engine/layout/regions/boxing/trimming/trim_graphics.h"
#include "engine/layout/regions/boxing/trimming/trim_regions.h"
#include "engine/layout/regions/boxing/trimming/trim_text.h"
#include "engine/layout/regions/rebox.h"
#include "engine/layout/regions/tidy_driver.h"
#include "engine/layout/stage_break.h"
#include "engine/layout/words/noise/small_regions.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

constexpr int max_restarts = 4;
constexpr DLG_TYPE boxing_dialogue{1};

void break_after(const char* done, const char* next) { stage_break(StageLevel::minor, done, next, boxing_dialogue); }

// The outermost ink in each row of a box.
struct EdgeProfiles {
  // Every row starts with its left at the largest int and its right at the smallest. A row that no
  // outline reaches keeps right below left, which tells it from a row with ink.
  explicit EdgeProfiles(const I2BOX& box)
      : box(box),
        left(box.height(), std::numeric_limits<int>::max()),
        right(box.height(), std::numeric_limits<int>::min()) {}

  template <class Outline>
  void add(const Outline* outline) {
    if (!outline) return;
    outline->left_edge_profile(box.top, box.bottom, left);
    outline->right_edge_profile(box.top, box.bottom, right);
  }

  I2BOX box;
  std::vector<int> left;
  std::vector<int> right;
};

void add_region_edge_profiles(const POLY_REGN& region, EdgeProfiles& profiles) {
  for (const POLY_BASE& child : region.children) {
    // A child is offered as each outline type in turn; a cast that does not fit gives null, which
    // the profiles ignore.
    profiles.add(child.as<POLY_STEP>());
    profiles.add(child.as<POLY_VECT>());
  }
}

// Splits the first line that has the row strictly inside it; a row on a line's border changes
// nothing. A line from 10 to 50 cut at 30 becomes 10 to 30 and 30 to 50.
void split_text_line_at_row(POLY_REGN& region, int row) {
  TEXT_LINE_IT line = std::ranges::find_if(region.textlines, [&](const TEXT_LINE& candidate) {
    return candidate.box.top < row && row < candidate.box.bottom;
  });
  if (!line) return;
  TEXT_LINE& lower = *line.append_after(make_text_line(&region));
  // The whole box is copied before the upper line is shortened, so the lower line keeps the old
  // bottom.
  lower.box = line->box;
  lower.box.top = line->box.bottom = static_cast<std::int16_t>(row);
  lower.set_sides(lower.box);
  bk_line(lower)->left = lower.box.left;
  bk_line(lower)->right = lower.box.right;
}

// Cuts the lines of a stand-in for another pass's text where the ink of its siblings enters and leaves its columns.
void cut_lines_at_sibling_intrusions(POLY_REGN& region) {
  const I2BOX box = region.box;
  if (region.type != REGN_TYPE::TEXT || !region.region_flag(REGN_FLAGS::set_aside) || !region.parent ||
      box.is_empty()) {
    return;
  }
  EdgeProfiles ink(box);
  for (const POLY_REGN& sibling : only<POLY_REGN>(region.parent->children)) {
    if (&sibling != &region && sibling.box.overlaps(box)) add_region_edge_profiles(sibling, ink);
  }
  bool inside = false;
  for (int i = 0; i < box.height(); ++i) {
    // A row without ink leaves the state as it was, so a blank row within an intrusion does not
    // cause a cut.
    if (ink.right[i] <= ink.left[i]) continue;
    const bool covered = ink.left[i] < box.right && ink.right[i] > box.left;
    // Cuts only where the state flips. In a box with top 100, ink that enters the columns at row
    // 10 and is seen outside them again at row 20 gives cuts at 110 and 120.
    if (std::exchange(inside, covered) != covered) split_text_line_at_row(region, box.top + i);
  }
}

void prepare_for_mrc(const TidyPage& page) {
  // Text that is not forced and has a negative tally is turned into graphics first, so the line
  // cutting below does not deal with it.
  POLY_BASE_ILIST graphics =
      extract_regions_if(page.text, [](const POLY_REGN& text) { return !is_forced_text(text) && text.text_tally < 0; });
  for (POLY_REGN& region : only<POLY_REGN>(graphics)) region.type = REGN_TYPE::GRPH;
  page.other.splice_back(graphics);
  for (POLY_REGN& region : only<POLY_REGN>(page.text)) cut_lines_at_sibling_intrusions(region);
}

bool clean_up_small_regions(const TidyPage& page) {
  return cleanup_small_nontext_regions(page.other, page.dpi, page.dpi, page.colour_parse) != 0;
}

void trim_until_settled(const TidyPage& page) {
  boxize_regions_boxes(page);
  // One round trims text until that changes nothing, then trims graphics. If either the graphics
  // or the colour containers changed, the text has to be tried again against the new boxes. Text
  // that is kept apart for tables is not trimmed here.
  for (bool changed = true; changed;) {
    break_after("Trim Boxes", "Trim Text");
    while (!page.table_text_apart && boxize_regions_trimtext(page)) boxize_regions_desnuggle(page);
    break_after("Trim Text", "Trim Graphics");
    changed = boxize_regions_trimgr(page);
    if (changed) boxize_regions_desnuggle(page);
    // Runs even when the graphics did not change. The boxes are made anew after it, since the
    // earlier ones no longer fit the regions.
    if (cleanup_cpparse_regions(page)) {
      boxize_regions_boxes(page);
      changed = true;
    }
  }
}

void shape_regions(const TidyPage& page) {
  // Plain noise leaves the list first, so the steps that walk it afterwards do not give way to
  // noise.
  extract_regions_if(page.other, is_plain_noise);
  break_after("Cleanup Small", "Boxup");
  rebox_all_regions(page);
  break_after("Boxup", "Trim Boxes");
  // On Asian pages, trimming regions after the polygons are made can upset the boxes, so both
  // steps repeat until nothing is trimmed. Other pages go through once.
  do {
    trim_until_settled(page);
    break_after("Trim Text", "Make Polygons");
    boxize_regions_polygons(page);
    break_after("Make Polygons", "Trim Regions");
  } while (page.is_asian() && trim_regions(page) > 0);
}

// The order matters: frames settle before graphics merge, crowds and stacks build on the merged
// graphics, and text is marked last, when the graphics have their final extent.
void run_closing_stages(const PIXELS& image, const TidyPage& page) {
  fit_box_regions(page.other);
  if (page.colour_parse) absorb_graphic_rule_lines(page);
  merge_intersecting_graphics(page.other);
  if (page.colour_parse) consolidate_palette_graphics(image, page);
  join_stacked_graphics(page.other, page.dpi);
  mark_text_over_graphics(page);
}

}  // namespace

void boxize_regions(const BlockingPage& blocked, const BlockingOptions& options) {
  TidyPage page = tidy_page_of(blocked, options);
  // The vertical resolution serves as the page's dpi for every distance in the stages that follow.
  page.dpi = blocked.image.y_resolution();
  if (!page.colour_parse && page.flags.has(ParseFlag::mrc_extension)) {
    prepare_for_mrc(page);
  } else if (!page.colour_parse) {
    clean_up_small_regions(page);
  }
  for (POLY_REGN& region : only<POLY_REGN>(page.other)) note_many_outlines(region);

  shape_regions(page);
  // Shaping can leave new small regions behind, so Asian pages are cleaned and shaped again while
  // the clean-up reports a change. With four restarts, shaping runs at most five times, and no
  // clean-up follows the last one.
  for (int i = 0; page.is_asian() && i < max_restarts && clean_up_small_regions(page); ++i) shape_regions(page);
  run_closing_stages(blocked.image, page);
}

}  // namespace zelk
