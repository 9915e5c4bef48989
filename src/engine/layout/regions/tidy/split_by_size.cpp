#include "engine/layout/regions/tidy/split_by_size.h"

#include <algorithm>
#include <limits>
#include <utility>

#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/rebox.h"
#include "engine/layout/regions/split_join.h"
#include "engine/layout/textlines/junk_marking.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD regntidy_size_jump{"regntidy_size_jump", 1.9};  // between a heading and its body
// A line with few letters shows no jump.
BOOL_THRESHOLD regntidy_no_jump_after_sparse{"regntidy_no_jump_after_sparse", false};

// A large initial or a marginal number sits beside body text and is no reason to split.
TEXT_LINE* first_size_jump(POLY_REGN& region) {
  double largest = -1;
  double smallest = std::numeric_limits<int>::max();
  bool started = false;
  const BK_LINE* previous = nullptr;
  const BK_LINE* anchor = nullptr;
  for (BK_LINE& line : bk_lines(region.textlines)) {
    const BK_LINE* above = std::exchange(previous, &line);
    const double height = line.fitted_height();
    if (height < bk_regn(region)->small_limit) {
      if (started) continue;
    } else if (above && largest > regntidy_size_jump * height) {
      if (line_overlaps_none(anchor ? *anchor : *above, region.textlines)) return line.line;
      anchor = above;
    } else {
      const bool jumps =
          above && height > regntidy_size_jump * smallest && !(regntidy_no_jump_after_sparse && above->is_sparse());
      if (jumps && line_overlaps_none(line, region.textlines)) return line.line;
      anchor = nullptr;
    }
    largest = std::max(largest, height);
    smallest = std::min(smallest, height);
    started = line.line->box.height() > 0;
  }
  return nullptr;
}

// Deletes the lines from `first` on, and answers the box that they took up.
I2BOX break_up_lines(TEXT_LINE_IT first, CLUMP_LIST& loose) {
  I2BOX box;
  for (; first; first.erase()) {
    box |= first->box;
    loose.splice_back(bk_line(*first)->clumps);
  }
  return box;
}

// Leaves both parts with loose clumps and no lines.
POLY_REGN* split_off_lower_part(POLY_REGN& region, const TEXT_LINE& first_line) {
  auto* lower = region.parent->children.at(&region).append(make_region_part(region))->as<POLY_REGN>();
  const I2BOX box = break_up_lines(region.textlines.at(&first_line), lower->clumps);
  lower->clumps.splice_back(
      region.noise_clumps.extract_if([&](const CLUMP& clump) { return box.contains(clump.box); }));
  for (CLUMP& clump : lower->clumps) clump.move_region(*lower);

  break_up_lines(region.textlines.begin(), region.clumps);
  region.clumps.splice_back(region.noise_clumps);
  forget_end_lines(region);
  return lower;
}

// Replaces the region at `it` by those of its two parts that get lines, and leaves the walk on the first of them.
void split_before(const TidyPage& page, POLY_BASE_IIT& it, const TEXT_LINE& line) {
  POLY_REGN& region = region_at(it);
  POLY_BASE_ILIST parts;
  parts.push_back(it.remove());
  parts.push_back(split_off_lower_part(region, line));

  set_non_junk(parts, page.textual_pdf);
  make_lines_anew(parts, page);
  while (!parts.empty()) it.insert(parts.pop_back());
  if (page.colour_parse) renumber_regions_in_reading_order(page.text);
}

void give_big_clumps_to_lines(POLY_REGN& region) {
  if (!bk_regn(region)) return;
  for (CLUMP_IT it = bk_regn(region)->big_clumps.begin(); it;) {
    if (TEXT_LINE* line = find_textline_for_clump(*it, region.textlines)) {
      bk_line(*line)->aside_odd.push_back(it.remove());
    } else {
      ++it;
    }
  }
}

}  // namespace

void split_by_size(const TidyPage& page) {
  for (POLY_BASE_IIT it = page.text.begin(); it;) {
    POLY_REGN& region = region_at(it);
    const bool examined = may_be_split(region) && is_wide_enough_to_split(region);
    if (const TEXT_LINE* jump = examined ? first_size_jump(region) : nullptr) {
      split_before(page, it, *jump);
    } else {
      ++it;
    }
  }
  for (POLY_REGN& region : only<POLY_REGN>(page.text)) give_big_clumps_to_lines(region);
  rebox_text_regions(page);
}

}  // namespace zelk
