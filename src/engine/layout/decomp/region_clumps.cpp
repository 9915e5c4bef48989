// Moves clumps into a region, and derives from them what the region knows about its text.

#include "engine/layout/decomp/region_clumps.h"

#include <algorithm>
#include <span>
#include <utility>

#include "engine/geometry/region/region.h"
#include "engine/layout/outlines/metrics.h"
#include "engine/layout/records/cell_map.h"
#include "engine/model/edit/clump_edit.h"

namespace zelk {
namespace {

INT_THRESHOLD pparse_speck_max_steps{"pparse_speck_max_steps", 12};  // an outline this short is a speck

constexpr int reach_of_marks = 2 * cell_size;  // beyond their region

bool is_more_than_speck(const CLUMP& clump) {
  return clump.first_outline() && clump.first_outline()->count > pparse_speck_max_steps;
}

// Empty if the region is refused.
std::optional<int> take_over_outlines(POLY_REGN& region, bool keep) {
  align_clump_orientation(region);
  if (!keep && std::ranges::none_of(region.clumps, is_more_than_speck)) return std::nullopt;

  POLY_BASE_LIST outlines;
  int tally = 0;
  int inverse_balance = 0;
  for (const CLUMP& clump : region.clumps) {
    for (POLY_BASE& outline : clump.outlines) outlines.push_back(take_from_list(&outline));
    tally += evaluate_textline_metric(clump);
    inverse_balance += clump.first_outline() && clump.first_outline()->is_hole() ? 1 : -1;
  }
  region.add_children(outlines);
  region.set_region_flag(REGN_FLAGS::inverse, inverse_balance > 0);
  region.text_tally = tally;
  return tally;
}

// As an accent or a dot, and no speck.
bool stands_over(const CLUMP& letter, const I2BOX& mark) {
  constexpr double max_gap = 0.35;   // in heights of the letter; a dot stands 0.3 above its stem
  constexpr double min_size = 0.16;  // likewise
  const int gap = letter.box.top - mark.bottom;
  return std::max(mark.width(), mark.height()) >= min_size * letter.box.height() && gap >= 0 &&
         gap <= max_gap * letter.box.height() && mark.width() <= letter.box.width() &&
         letter.box.left <= mark.centre_x() && mark.centre_x() <= letter.box.right;
}

// A dashed rule close above an amount such as "7.00" has a dash over the 7. With it, the amounts of a receipt would go
// to the text above the rule, and be read apart from their goods.
bool is_in_broken_rule(const I2BOX& mark, std::span<CLUMP* const> clumps, const CLUMP_LIST& letters) {
  constexpr int min_dashes = 2;  // beside it, over no letter
  const I2BOX reach = mark.grown(4 * mark.width(), 0);
  return std::ranges::count_if(clumps, [&](const CLUMP* clump) {
           return clump && clump->box.overlaps(reach) && 2 * clump->box.height() >= mark.height() &&
                  clump->box.height() <= 2 * mark.height() &&
                  std::ranges::none_of(letters, [&](const CLUMP& letter) { return stands_over(letter, clump->box); });
         }) >= min_dashes;
}

// A region is made of whole cells, and close below a picture or a rule it may begin a little under the tops of its
// letters. The dot of an "i" would then be left outside: "bridge" in a caption would be read as "bndge". So would the
// accents of a word without tall letters, as of "чилийский".
void take_marks_beside_letters(POLY_REGN& region, std::span<CLUMP*> clumps) {
  const I2BOX reach = region.box.grown(0, reach_of_marks);
  const I2BOX near = region.box.grown(0, cell_size);
  std::vector<CLUMP*> marks;
  for (CLUMP*& clump : clumps) {
    if (!clump || !reach.contains(clump->box) || region.box.contains(clump->clump_centre_coord())) continue;
    const I2BOX& mark = clump->box;
    const auto has_it_in_its_rows = [&](const CLUMP& letter) {
      return letter.box.top <= mark.top && mark.bottom <= letter.box.bottom;
    };
    const auto has_it_above = [&](const CLUMP& letter) { return stands_over(letter, mark); };
    if ((near.contains(mark) && std::ranges::any_of(region.clumps, has_it_in_its_rows)) ||
        (std::ranges::any_of(region.clumps, has_it_above) && !is_in_broken_rule(mark, clumps, region.clumps))) {
      marks.push_back(std::exchange(clump, nullptr));
    }
  }
  for (CLUMP* mark : marks) region.clumps.push_back(take_from_list(mark));
}

}  // namespace

std::optional<int> find_clumps_in_block(CLUMP_LIST& clumps, POLY_REGN& region, bool keep) {
  const bool is_own_list = &clumps == &region.clumps;
  if (!is_own_list) CLUMP::fast_centrement(region, clumps, region.clumps);
  const std::optional<int> tally = take_over_outlines(region, keep);
  if (!tally && !is_own_list) clumps.splice_front(region.clumps);
  return tally;
}

BlockClumps::BlockClumps(CLUMP_LIST& clumps) : clumps_(clumps) {
  for (CLUMP& clump : clumps) {
    places_.push_back({&clump, static_cast<int>(places_.size())});
    rows_.add(clump.box.top, clump.box.bottom);
  }
}

std::optional<int> BlockClumps::find_in(POLY_REGN& region) {
  std::vector<Place*> places;
  for (const int index : rows_.near(region.box.top - reach_of_marks, region.box.bottom + reach_of_marks)) {
    if (places_[index].clump) places.push_back(&places_[index]);
  }
  std::ranges::sort(places, {}, &Place::order);
  std::vector<CLUMP*> clumps;
  for (const Place* place : places) clumps.push_back(place->clump);
  move_clumps_inside(region, clumps, region.clumps);
  take_marks_beside_letters(region, clumps);

  const int found = static_cast<int>(std::ranges::count(clumps, nullptr));
  const std::optional<int> tally = take_over_outlines(region, false);
  if (!tally) {
    clumps_.splice_front(region.clumps);
    first_order_ -= found;
  }
  for (int i = 0, order = first_order_; i < std::ssize(clumps); ++i) {
    if (clumps[i]) continue;
    if (tally) {
      places[i]->clump = nullptr;
    } else {
      places[i]->order = order++;
    }
  }
  return tally;
}

void align_clump_orientation(POLY_REGN& region) {
  if (region.type != REGN_TYPE::TEXT) return;
  const bool vertical = region.region_flag(REGN_FLAGS::vertical_text);
  for (CLUMP& clump : region.clumps) {
    if (clump.flag(CLUMP_FLAGS::vertical_text) == vertical) continue;
    clump.set_flag(CLUMP_FLAGS::vertical_text, vertical);
    clump.band_top = vertical ? clump.box.left : clump.box.top;
    clump.band_bottom = vertical ? clump.box.right : clump.box.bottom;
  }
}

}  // namespace zelk
