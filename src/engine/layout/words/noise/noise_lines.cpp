// Removes text lines that are too small to be text.

#include "engine/layout/words/noise/noise_lines.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <vector>

#include "engine/layout/records/ditto_marks.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/words/noise/narrow_regions.h"
#include "engine/layout/words/noise/region_removal.h"
#include "engine/layout/words/noise/vote_statistics.h"

namespace zelk {
namespace {

// The x-heights of the clumps, or for leaders, which have none, their advances. Where the heights of a short line were
// in doubt, only some of its letters have them yet, and with 0 for the others "Deliver to" above an address would be
// lost.
STAT_1D sizes_in(const BK_LINE& line) {
  const bool borrowed = line.line->flag(TEXTLINE_FLAGS::borrowed_xheight);
  const bool some_known = std::ranges::any_of(line.clumps, [](const CLUMP& clump) { return clump.sublines.known(); });
  STAT_1D sizes;
  for (const CLUMP& clump : line.clumps) {
    if (!clump.flag(CLUMP_FLAGS::row_repeat)) {
      if (some_known && !clump.sublines.known()) continue;
      sizes.add(borrowed ? 0 : clump.sublines.x_height());
    } else if (const CLUMP* next = clump.next()) {
      sizes.add(next->box.left - clump.box.left);
    }
  }
  return sizes;
}

bool is_solid_dash(const CLUMP& clump) {
  constexpr double middle_length = 2.33;  // in shortest dashes
  constexpr double length_tolerance = 1.33;
  if (clump.box.is_empty()) return false;
  const double length = static_cast<double>(clump.box.width()) / clump.box.height() / noise_dash_aspect;
  return std::abs(length - middle_length) <= length_tolerance && 2 * std::abs(clump.area()) >= clump.box.area();
}

// As the entries beside a ditto mark are.
bool stands_beside_text(const TEXT_LINE& line, const POLY_BASE_ILIST& text_regions) {
  constexpr int least_height = 3;  // in halves of the mark's
  const auto is_beside = [&](const TEXT_LINE& other) {
    return &other != &line && 2 * other.box.height() >= least_height * line.box.height() &&
           2 * other.box.v_overlap(line.box) >= line.box.height();
  };
  return any_region(text_regions,
                    [&](const POLY_REGN& region) { return std::ranges::any_of(region.textlines, is_beside); });
}

bool is_noise(const BK_LINE& line, NoiseLines which) {
  if (line.holds_only_nil_signs()) return false;
  const STAT_1D sizes = sizes_in(line);
  if (sizes.count() == 0) return true;
  if (which == NoiseLines::empty || sizes.mean() >= noise_min_xheight) return false;
  return !line.clumps.has_one_member() || !is_solid_dash(*line.clumps.front());
}

void remove_noise_lines(POLY_REGN& region, const POLY_BASE_ILIST& text_regions, NoiseLines which,
                        VoteStatistics& statistics) {
  const TEXT_LINE_LIST noise = region.textlines.extract_if([&](const TEXT_LINE& line) {
    statistics.add(bk_line(line)->clumps);
    return is_noise(*bk_line(line), which) &&
           !(are_ditto_marks(bk_line(line)->clumps) && stands_beside_text(line, text_regions));
  });
  for (const BK_LINE& line : bk_lines(noise)) {
    for (const CLUMP& clump : line.clumps) region.removed_subline_noise.add(std::abs(clump.area()));
  }
  if (!noise.empty()) ensure_bk_regn(region).compute_line_spacing(region);
}

// Inside a drawing the marks are part of it; anywhere else they are dirt.
void dissolve(POLY_REGN& region) {
  region.type = REGN_TYPE::GRPH;
  const POLY_REGN* parent = parent_region(region);
  if (!parent || !is_graphic(*parent)) take_from_list(&region);
}

}  // namespace

void subline_noise_removal(POLY_BASE_ILIST& text_regions, NoiseLines which) {
  VoteStatistics statistics;
  // The bullets or dashes of a list are as small as dirt, and each can be a region of its own.
  const std::vector<const POLY_REGN*> markers = list_markers(text_regions);
  const auto is_marker = [&](const POLY_REGN& region) { return std::ranges::count(markers, &region) > 0; };
  for (auto it = text_regions.begin(); it;) {
    POLY_REGN& region = region_at(it);
    if (!is_bullet_column(region, text_regions)) {
      remove_noise_lines(region, text_regions, is_marker(region) ? NoiseLines::empty : which, statistics);
    }
    if (region.textlines.empty() && !is_forced_text(region)) {
      it.erase();
      dissolve(region);
    } else {
      ++it;
    }
  }
  statistics.publish();
}

}  // namespace zelk
