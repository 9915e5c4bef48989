/*
 * Splits regions into runs of lines with like heights, so that each run can have a pitch of its
 * own, and later puts them together again. split_regions_for_pitch lists each region followed by
 * the groups made from it. remerge_pitch_split_regions relies on that order to tell which region a
 * group came from, so neither list may be reordered in between.
 */
#include "engine/layout/words/pitch/pitch_groups.h"

#include <cmath>

#include "engine/layout/records/region_record.h"
#include "engine/layout/words/pitch/tunables.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

INT_THRESHOLD fpgroup_height_slack{"fpgroup_height_slack", 2};  // text whose heights differ by more pixels...
// ...and by a larger share of the x-height is of another type.
DOUBLE_THRESHOLD fpgroup_height_tolerance{"fpgroup_height_tolerance", 0.0625};
DOUBLE_THRESHOLD fpgroup_loose_factor{"fpgroup_loose_factor", 1.5};          // by which unsure measures may differ more
INT_THRESHOLD fpgroup_descender_evidence{"fpgroup_descender_evidence", 10};  // fewer samples say nothing

// Both need at least 11 samples, and the descenders must differ in pixels as well as by the
// factor.
bool descenders_differ(const BK_WORD& a, const BK_WORD& b) {
  return std::min(a.descender_count, b.descender_count) > fpgroup_descender_evidence &&
         std::abs(a.descender - b.descender) >= fpgroup_height_slack &&
         !approximately_equal(a.descender, b.descender, fpgroup_loose_factor);
}

bool is_other_type(const BK_WORD* reference, const BK_WORD* heights) {
  // A line without heights thus starts a group, and so does the line after it.
  if (!reference || !heights) return true;
  // Up to an x-height of 32 the 2 pixels hold; at 48 the share allows 3.
  const double slack = std::max<double>(fpgroup_height_slack, fpgroup_height_tolerance * reference->xheight);
  const double cap_slack = fpdetect_retry_level > 2 ? fpgroup_loose_factor * slack : slack;
  return std::abs(heights->xheight - reference->xheight) > slack ||
         std::abs(heights->capheight - reference->capheight) > cap_slack ||
         (fpdetect_retry_level > 3 && descenders_differ(*reference, *heights));
}

void move_line(BK_LINE& line, POLY_REGN& to) {
  to.textlines.push_back(take_from_list(line.line));
  for (const CLUMP& clump : line.clumps) {
    // The parent is changed along with the list, so that each outline names the region that holds
    // it.
    for (POLY_BASE& outline : clump.outlines) to.children.push_back(take_from_list(&outline))->set_parent(&to);
  }
}

std::unique_ptr<POLY_REGN> make_group(const POLY_REGN& region) {
  auto group = std::make_unique<POLY_REGN>();
  group->setup(region);
  group->block_info = std::make_unique<BK_REGN>(*bk_regn(region));
  // The rest of the record is copied, but split_region counts the characters line by line.
  bk_regn(*group)->char_count = 0;
  return group;
}

void split_region(POLY_REGN& region, POLY_BASE_ILIST& groups) {
  groups.push_back(&region);
  ensure_bk_regn(region).char_count = 0;
  POLY_REGN* group = &region;
  const BK_WORD* reference = nullptr;
  // Goes by pointers, because move_line takes lines out of the list on the way.
  for (TEXT_LINE* text_line : region.textlines.pointers()) {
    BK_LINE* line = bk_line(*text_line);
    if (!line) continue;
    const BK_WORD* heights = line->height_words.front();
    if (text_line == region.textlines.front()) {
      reference = heights;
    } else if (is_other_type(reference, heights)) {
      // Lines are compared with the first of their group and not with the one before, so slow
      // drift cannot stretch a group.
      reference = heights;
      group = make_group(region).release();
      groups.push_back(group);
    }
    bk_regn(*group)->char_count += line->baseboxes.size();
    if (group != &region) move_line(*line, *group);
  }
}

// Whatever the group holds goes back, including the lines and outlines that were made meanwhile.
void dissolve(std::unique_ptr<POLY_REGN> group, POLY_REGN& region) {
  // The group's record outlives it in its first line. The group itself is freed on return.
  if (TEXT_LINE* first = group->textlines.front()) first->pitch_group_info = std::move(group->block_info);
  // Lines and outlines are redirected while the group's lists still tell which ones are its own.
  for (TEXT_LINE& line : group->textlines) line.region = &region;
  for (POLY_BASE& outline : group->children) outline.set_parent(&region);
  region.textlines.splice_back(group->textlines);
  region.children.splice_back(group->children);
}

}  // namespace

void split_regions_for_pitch(POLY_BASE_ILIST& regions, POLY_BASE_ILIST& groups) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) split_region(region, groups);
}

void remerge_pitch_split_regions(POLY_BASE_ILIST& regions, POLY_BASE_ILIST& groups) {
  auto next_region = only<POLY_REGN>(regions);
  POLY_REGN* region = nullptr;
  for (POLY_BASE_IIT group = groups.begin(); group;) {
    if (next_region != next_region.end() && group.get() == &*next_region) {
      region = &*next_region;
      ++next_region;
      ++group;
    } else {
      // The first entry is a region, so region is set by now. Taking the group out also moves the
      // iterator on.
      dissolve(std::unique_ptr<POLY_REGN>(group.remove()->as<POLY_REGN>()), *region);
    }
  }
}

}  // namespace zelk
