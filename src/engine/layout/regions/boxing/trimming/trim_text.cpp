/*
 * Links each text region to the graphic that owns it, then lets graphics absorb the text linked to
 * them. The link, `owning_graphic`, must be set for all text before the first graphic gathers its
 * labels, and it is cleared again before returning. A graphic first weighs its labels together,
 * which may spare them all; only then is each one judged by itself.
 */
#include "engine/layout/regions/boxing/trimming/trim_text.h"

#include <algorithm>

#include "engine/layout/records/region_record.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/boxing/bands.h"
#include "engine/layout/regions/boxing/trimming/graphic_owner.h"
#include "engine/layout/regions/boxing/trimming/swallowing.h"

namespace zelk {
namespace {

// In clumps.
constexpr int max_small_label = 8;
constexpr int max_medium_label = 25;
constexpr int max_swallowed_clumps = 149;

constexpr double max_small_label_inches = 1.5;
constexpr int sure_tally_per_dpi = 10;
constexpr int big_label_weight = 3;

int clump_count(const POLY_REGN& region) { return bk_regn(region) ? bk_regn(region)->line_clump_count : 0; }

POLY_REGN* graphic_around(const POLY_REGN& region) {
  POLY_REGN* around = enclosing_region(region);
  while (around && !is_graphic(*around)) around = enclosing_region(*around);
  return around;
}

void assign_owner(POLY_REGN& text, const TidyPage& page) {
  // The enclosing graphic has its lines cut at the text even when a sibling becomes the owner; it
  // owns the text only if no sibling does.
  POLY_REGN* around = graphic_around(text);
  if (around) {
    for (const TEXT_LINE& line : text.textlines) cut_region_lines_at_box(*around, line.box);
  }
  POLY_REGN* sibling = find_owning_graphic(text, page);
  text.owning_graphic = sibling ? sibling : around;
}

int sum_contained_tlm(const POLY_REGN& graphic) {
  int sum = 0;
  for_each_in_tree(graphic, [&](const POLY_BASE& node) {
    const auto* region = node.as<POLY_REGN>();
    // Negative tallies count as zero, so that they cannot offset the others.
    if (region && region->type == REGN_TYPE::CGRR) sum += std::max(region->text_tally, 0);
  });
  return sum;
}

// The text regions that belong to one graphic.
struct Labels {
  std::vector<POLY_REGN*> swallowable;
  int tally = 0;
  int clumps = 0;
  int small = 0;
  int medium = 0;
  int big = 0;  // Or not to be swallowed.
};

Labels gather_labels(const POLY_REGN& graphic, const TidyPage& page) {
  Labels labels;
  for (POLY_REGN& text : only<POLY_REGN>(page.text)) {
    if (text.owning_graphic != &graphic) continue;
    const bool swallowable = graphic_may_swallow(graphic, text, page);
    const int clumps = clump_count(text);
    if (swallowable) labels.swallowable.push_back(&text);
    // Owned text that may not be swallowed and sticks out of the graphic adds nothing to the sums,
    // but still counts as big below.
    if (swallowable || graphic.box.contains(text.box)) {
      labels.tally += text.text_tally;
      labels.clumps += clumps;
    }
    // Swallowable text is small up to 8 clumps, medium from 9 to 25 and big from 26.
    if (!swallowable || clumps > max_medium_label) {
      ++labels.big;
    } else {
      ++(clumps > max_small_label ? labels.medium : labels.small);
    }
  }
  return labels;
}

// So much text is more than the labels of a drawing: the graphic is a frame or a picture beside it.
bool stay_text(const Labels& labels, const POLY_REGN& graphic, int dpi) {
  // With 1 big, 3 medium and 6 small labels, big weighs 3, which matches the medium ones, and 3 +
  // 3 matches the small: mostly big.
  const int big = big_label_weight * labels.big;
  const bool mostly_big = big >= labels.medium && big + labels.medium >= labels.small;
  return labels.clumps > max_swallowed_clumps || labels.tally >= sure_tally_per_dpi * dpi ||
         (mostly_big && labels.tally >= sum_contained_tlm(graphic));
}

bool swallow_labels(POLY_REGN& graphic, const TidyPage& page) {
  const Labels labels = gather_labels(graphic, page);
  if (labels.swallowable.empty() || stay_text(labels, graphic, page.dpi)) return false;

  int clumps_inside = 0;
  for (const POLY_REGN& text : only<POLY_REGN>(page.text)) {
    if (graphic.box.contains(text.box)) clumps_inside += clump_count(text);
  }
  // Counts text inside the box whoever owns it. If the labels have 20 clumps, more than 40 inside
  // means that only small labels are taken.
  const bool holds_other_text = clumps_inside > 2 * labels.clumps;
  bool swallowed = false;
  // Walks the gathered pointers, not `page.text`, because the loop erases from that list.
  for (POLY_REGN* text : labels.swallowable) {
    const bool is_small =
        clump_count(*text) <= max_small_label && text->box.width() <= max_small_label_inches * page.dpi;
    if (is_forced_text(*text) || (holds_other_text && !is_small)) continue;
    for (const POLY_BASE& child : text->children) text->blow_up_box(child.box);
    text->owning_graphic = nullptr;
    page.text.erase(text);
    swallow_region(graphic, *text);
    graphic.set_region_flag(REGN_FLAGS::absorbed_others);
    swallowed = true;
  }
  return swallowed;
}

}  // namespace

bool boxize_regions_trimtext(const TidyPage& page) {
  for (POLY_REGN& text : only<POLY_REGN>(page.text)) assign_owner(text, page);
  bool swallowed = false;
  if (!page.colour_parse) {
    // `|=` does not short-circuit, so later graphics still get their turn after one has swallowed
    // text.
    for (POLY_REGN& graphic : only<POLY_REGN>(page.other)) swallowed |= swallow_labels(graphic, page);
  }
  for (POLY_REGN& text : only<POLY_REGN>(page.text)) text.owning_graphic = nullptr;
  return swallowed;
}

}  // namespace zelk
