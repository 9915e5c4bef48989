// Marks the spaces that line up with gaps in the lines above and below.

#include "engine/layout/words/post_blocking/aligned_gaps.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <optional>

#include "engine/layout/records/region_record.h"
#include "engine/model/clump/widest_gap.h"

namespace zelk {
namespace {

DOUBLE_THRESHOLD alignment_tolerance{"precore_alignment_tolerance", 0.125};  // in clump heights
// A letter that reaches so far into a gap closes it, in parts of the text height.
INT_THRESHOLD overlap_divisor{"precore_gap_overlap_divisor", 4, {1, 1000}};

// One space with what its test needs. It refers to the line and region, so it must not outlive
// them.
struct Space {
  // Justified text has wide spaces anyway.
  bool stands_out() const { return is_very_wide() && region.justification != JUSTIFICATION::justified; }
  bool is_very_wide() const { return box.width() > 2 * text_height; }

  I2BOX box;
  double text_height;
  TEXT_LINE& line;
  const POLY_REGN& region;
};

ClumpRun clumps_of(const TEXT_LINE& line) { return {line.first_clump, line.end_clump}; }

// Either may be null.
std::array<const TEXT_LINE*, 2> lines_below_and_above(const Space& space) {
  TEXT_LINE* below = next_in_list(&space.line);
  // Lines beside this one, whose centre is not below its bottom, are passed over, and so are those
  // that end before the space begins. This relies on the list running down the page.
  while (below && (below->box.centre_y() <= space.line.box.bottom || below->box.right <= space.box.left)) {
    below = next_in_list(below);
  }
  TEXT_LINE* above = previous_in_list(&space.line);
  while (above && (above->box.centre_y() >= space.line.box.top || above->box.left >= space.box.right)) {
    above = previous_in_list(above);
  }
  return {below, above};
}

// Empty when no ink touches the range. Otherwise it holds the extent of that ink and the widest
// gap within it.
std::optional<WidestGap> ink_between(double left, double right, const TEXT_LINE& line) {
  std::optional<WidestGap> ink;
  for (const CLUMP& clump : clumps_of(line)) {
    if (clump.is_space() || clump.box.right < left) continue;
    // Ends the search early, which relies on the clumps running from left to right.
    if (clump.box.left > right) break;
    if (ink) {
      biggest_gap(clump.box.left, clump.box.right, *ink);
    } else {
      ink = WidestGap::covering(clump.box.left, clump.box.right);
    }
  }
  return ink;
}

// 4 or more when the other line's gap has the edges of the space, 1 when it merely leaves room there.
int gap_alignment_score(const I2BOX& space, const TEXT_LINE& other, double min_gap, double tolerance) {
  constexpr int edge_score = 2;
  const auto lines_up = [&](int x, int edge) { return std::abs(x - edge) <= tolerance; };
  const std::optional<WidestGap> ink = ink_between(space.left - tolerance, space.right + tolerance, other);
  // A line without ink there has no edges to compare, so it gives 1 point at most.
  if (!ink) return space.width() > min_gap;

  if (const int gap = ink->width(); gap > 0) {
    if (gap <= min_gap / 2) return 0;
    // Each edge in line gives 2 points and a gap above min_gap 1 more, so the best score is 5.
    return edge_score * (lines_up(ink->gap_start, space.left) + lines_up(ink->gap_end, space.right)) + (gap > min_gap);
  }
  // The ink is unbroken here, so only the room at its ends counts. For a space from 100 to 140 and
  // ink from 125 to 150, that is 25.
  const int room = std::max(ink->low - space.left, space.right - ink->high);
  if (room <= min_gap / 2) return 0;
  // The ink starts where the space ends, or ends where it starts, which is as good as two matching
  // edges.
  if (lines_up(ink->low, space.right) || lines_up(ink->high, space.left)) return 2 * edge_score;
  return room > min_gap;
}

bool is_aligned(const Space& space) {
  constexpr int aligned_on_both_sides = 8;
  constexpr int aligned_on_one_side = 4;
  constexpr double min_tolerance = 2;
  const double height = space.text_height;
  if (space.box.width() <= height / 2) return false;

  // At a height of 40 the edges may differ by 5; below 16 the minimum of 2 takes over.
  const double tolerance = std::max(min_tolerance, alignment_tolerance * height);
  // The width is more than half the height here, so the first term stays below 4 and matters only
  // for heights under 8.
  const double min_gap = std::max(2 * height / space.box.width(), height / 2);
  int score = 0;
  for (const TEXT_LINE* other : lines_below_and_above(space)) {
    if (other) score += gap_alignment_score(space.box, *other, min_gap, tolerance);
  }
  // One line gives 5 at most, so 8 takes both neighbours, as 4 and 4 or 5 and 3. A very wide space
  // needs only 4, which one line can give, and one that stands out needs any point at all.
  return score >= aligned_on_both_sides || (score >= aligned_on_one_side && space.is_very_wide()) ||
         (score > 0 && space.stands_out());
}

bool is_clear_above_and_below(const Space& space) {
  if (space.box.width() <= space.text_height) return false;
  const auto intrudes = [&](const CLUMP& clump) {
    // At a text height of 40 and the default divisor, a clump may reach 10 columns into the space
    // without closing it.
    return !clump.is_space() && clump.box.h_overlap(space.box) > space.text_height / overlap_divisor;
  };
  int score = 0;
  for (const TEXT_LINE* other : lines_below_and_above(space)) {
    if (other) score += std::ranges::any_of(clumps_of(*other), intrudes) ? -1 : 1;
  }
  // A missing neighbour counts 0, so 1 means that the space has a single neighbour and that it is
  // clear. One clear and one blocked line cancel out.
  return score == 2 || (score == 1 && space.stands_out());
}

// Only ever sets the flag, so marks from an earlier pass stay. Fixed-pitch lines are passed over.
void mark_spaces_if(POLY_BASE_ILIST& regions, bool (*is_wide)(const Space&)) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const BK_LINE& record : bk_lines(region.textlines)) {
      TEXT_LINE& line = *record.line;
      if (line.flag(TEXTLINE_FLAGS::fixed_pitch)) continue;
      for (CLUMP& clump : clumps_of(line)) {
        if (clump.is_space() && is_wide({clump.box, record.mean_height, line, region})) {
          clump.set_flag(CLUMP_FLAGS::wide_space);
        }
      }
    }
  }
}

}  // namespace

void mark_aligned_gap_spaces(POLY_BASE_ILIST& regions) { mark_spaces_if(regions, is_aligned); }
void mark_aligned_gap_spaces_simple(POLY_BASE_ILIST& regions) { mark_spaces_if(regions, is_clear_above_and_below); }

}  // namespace zelk
