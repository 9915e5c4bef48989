/*
 * Sorts the text regions of a page into aligned blocks, floating regions and the rest, and turns
 * the lines of each group into segments. collect_column_segments drives it: facts about the whole
 * page come first, then the two kinds are lifted out of page.text in turn, and both are put back
 * once what remains has been cut. The tests read page.text to compare a region with its
 * neighbours, so the result depends on that order. make_region_segments does the cutting and can
 * also be called for a single region.
 */
#include "engine/layout/regions/columns/segments.h"

#include <algorithm>
#include <cstdlib>
#include <utility>

#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/columns/recursive_cuts.h"
#include "host/base/arithmetic.h"
#include "host/base/median.h"

namespace zelk {
namespace {

constexpr int min_block_lines = 6;
constexpr int alignment_error = 6;  // In pixels, on average.
constexpr int few_segment_lines = 4;
constexpr int headline_xheights = 4;

// In inches.
constexpr double min_block_height = 0.66;
constexpr double large_region_side = 1.5;
constexpr double min_jut = 0.03;

bool lies_in_table(const POLY_REGN& region) { return region_of_type(region.parent, REGN_TYPE::TABL) != nullptr; }

template <class Test>
bool any_other(const POLY_REGN& region, const POLY_BASE_ILIST& text, Test test) {
  return any_region(text, [&](const POLY_REGN& other) { return &other != &region && test(other.box); });
}

std::vector<I2BOX> find_overlap_boxes(const TidyPage& page) {
  std::vector<I2BOX> boxes;
  for (const POLY_REGN& region : only<POLY_REGN>(page.text)) {
    // Both limits must hold for a region to be left out: at 300 dpi one of four lines and 300 wide
    // is, one of five lines or 301 wide is not.
    if (lies_in_table(region) || (region.textlines.size() <= few_segment_lines && region.box.width() <= page.dpi))
      continue;
    if (any_other(region, page.text, [&](const I2BOX& other) { return other.overlaps(region.box); })) {
      boxes.push_back(region.box);
    }
  }
  std::ranges::stable_sort(boxes, {}, &I2BOX::bottom);
  return boxes;
}

bool line_before(const TEXT_LINE* a, const TEXT_LINE* b) {
  return std::pair(a->box.top, a->box.left) < std::pair(b->box.top, b->box.left);
}

std::vector<TEXT_LINE*> sorted_lines(const POLY_BASE_ILIST& text) {
  std::vector<TEXT_LINE*> lines;
  for (POLY_REGN& region : only<POLY_REGN>(text)) {
    for (BK_LINE& line : bk_lines(region.textlines)) lines.push_back(line.line);
  }
  std::ranges::stable_sort(lines, line_before);
  return lines;
}

double mean_xheight(const std::vector<TEXT_LINE*>& lines) {
  STAT_1D xheights;
  for (const TEXT_LINE* line : lines) xheights.add(main_heights(*line).xheight);
  return xheights.mean();
}

// How well one side of the lines is aligned, leaving out those that carry a mark.
struct Margin {
  int lines = 0;
  int deviation = 0;

  // Strict, so a side without unmarked lines is not straight. Ten lines may differ from their mean
  // by less than 60 pixels in sum.
  bool is_straight() const { return deviation < alignment_error * lines; }
};

// The marks must be set beforehand. The mean is taken over the unmarked lines only, so an indented
// line does not pull it. The division is reached only when there is such a line, which keeps the
// divisor above 0.
Margin measure_margin(const TEXT_LINE_LIST& lines, std::int16_t I2BOX::*side, TEXTLINE_FLAGS off_margin) {
  Margin margin;
  int sum = 0;
  for (const TEXT_LINE& line : lines) {
    if (line.flag(off_margin)) continue;
    ++margin.lines;
    sum += line.box.*side;
  }
  for (const TEXT_LINE& line : lines) {
    if (!line.flag(off_margin)) margin.deviation += std::abs(sum / margin.lines - line.box.*side);
  }
  return margin;
}

bool has_block_size(const POLY_REGN& region, const TidyPage& page) {
  const int min_width = page.is_asian() ? page.dpi * 5 / 6 : page.dpi;
  return region.textlines.size() >= min_block_lines && region.box.width() > min_width &&
         region.box.height() > min_block_height * page.dpi;
}

// Also marks the indented and the short lines.
bool is_aligned_block(POLY_REGN& region, const TidyPage& page) {
  constexpr double max_width_in_mean_lines = 1.5;
  constexpr int lines_per_short_end = 3;
  constexpr int indents_per_inch = 15;
  if (!has_block_size(region, page)) return false;

  const int count = region.textlines.size();
  int lefts = 0;
  int rights = 0;
  for (const TEXT_LINE& line : region.textlines) {
    lefts += line.box.left;
    rights += line.box.right;
  }
  const int mean_left = lefts / count;
  const int mean_right = rights / count;
  const int indent = page.dpi / indents_per_inch;
  Margin centre{count};
  for (TEXT_LINE& line : region.textlines) {
    // At 300 dpi the indent is 20. With nine lines starting at 100 and one at 140 the mean is 104,
    // so the last one is marked, and the left margin is then measured on the other nine.
    line.set_flag(TEXTLINE_FLAGS::indented, line.box.left > mean_left + indent);
    line.set_flag(TEXTLINE_FLAGS::short_end, line.box.right < mean_right - indent);
    centre.deviation += std::abs((mean_left + mean_right) / 2 - line.box.centre_x());
  }
  // Lines much shorter than the region is wide do not fill it as a paragraph would: with a mean of
  // 400, a width of 600 is refused.
  if (region.box.width() >= max_width_in_mean_lines * ((rights - lefts) / count)) return false;

  const Margin left = measure_margin(region.textlines, &I2BOX::left, TEXTLINE_FLAGS::indented);
  const Margin right = measure_margin(region.textlines, &I2BOX::right, TEXTLINE_FLAGS::short_end);
  const double lines_per_indent = page.is_asian() ? 3.5 : 4.0;
  // Twelve lines may have three indented ones or four short ones. The centre has no marks to leave
  // out, so there all lines count.
  return (left.is_straight() && count >= lines_per_indent * (count - left.lines)) ||
         (right.is_straight() && count >= lines_per_short_end * (count - right.lines)) || centre.is_straight();
}

bool is_headline_or_lone_line(const POLY_REGN& region, const TidyPage& page, double page_xheight) {
  constexpr double clearance_share = 0.2;
  if (!region.textlines.has_one_member()) return false;
  const TEXT_LINE& line = *region.textlines.front();
  if (bk_line(line) && main_heights(line).xheight > headline_xheights * page_xheight) return true;
  // The box is narrowed and made taller by a fifth of its height, so neighbours that just touch
  // its ends do not count, but those close above or below do.
  const int reach = static_cast<int>(clearance_share * region.box.height());
  const I2BOX surroundings = region.box.grown(-reach, reach);
  return !any_other(region, page.text, [&](const I2BOX& other) { return other.overlaps(surroundings); });
}

bool juts_into_column(const POLY_REGN& region, const TidyPage& page) {
  constexpr double max_jut_share = 0.8;
  const I2BOX& box = region.box;
  return any_other(region, page.text, [&](const I2BOX& other) {
    const bool is_column = other.height() > 2 * page.dpi && other.width() > large_region_side * page.dpi;
    // At 300 dpi a box 200 wide must reach in by more than 9 pixels and less than 160. Beyond that
    // it lies mostly in the column.
    const int jut = other.h_overlap(box);
    return is_column && other.overlaps(box) && jut > min_jut * page.dpi && jut < max_jut_share * box.width();
  });
}

// Centred in a large region, or lying over two.
bool is_inset(const POLY_REGN& region, const TidyPage& page) {
  constexpr double min_width_ratio = 2.5;
  constexpr double margin_ratio = 1.5;
  const I2BOX& box = region.box;
  int overlapped = 0;
  return any_other(region, page.text, [&](const I2BOX& other) {
    if (std::min(other.width(), other.height()) <= large_region_side * page.dpi) return false;
    const bool centred = other.contains(box) && other.width() > min_width_ratio * box.width() &&
                         approximately_equal(box.left - other.left, other.right - box.right, margin_ratio);
    return centred || (other.overlaps(box) && ++overlapped == 2);
  });
}

bool is_floating(const POLY_REGN& region, const TidyPage& page, double page_xheight) {
  const I2BOX& box = region.box;
  const int lines = region.textlines.size();
  const bool is_small = box.height() < page.dpi / 2 && box.width() < page.dpi;
  const bool is_upright_scrap = lines <= 2 && box.height() > box.width();
  return is_small || is_upright_scrap || is_headline_or_lone_line(region, page, page_xheight) ||
         (lines <= few_segment_lines && juts_into_column(region, page)) ||
         (box.height() < 2 * page.dpi && is_inset(region, page));
}

// Typewriter letters advance in equal steps. Their pitch is measured with more care once the regions are settled.
bool has_even_steps(const POLY_REGN& region) {
  constexpr std::size_t min_steps = 12;
  constexpr double tolerance = 0.12;
  constexpr double longest_step = 1.5;  // A longer one leads across a space. In median steps, like the tolerance.
  constexpr double min_share = 0.75;
  std::vector<int> steps;  // In half pixels.
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    const int min_height = static_cast<int>(line.band_bottom - line.band_top) / 4;
    const CLUMP* previous = nullptr;
    for (const CLUMP& clump : line.clumps) {
      // Low clumps, such as full stops, are passed over without becoming `previous`, so the step
      // runs between their taller neighbours.
      if (clump.box.height() < min_height) continue;
      // Twice the distance between the centres, which avoids halves.
      if (previous) steps.push_back(clump.box.left + clump.box.right - previous->box.left - previous->box.right);
      previous = &clump;
    }
  }
  if (steps.size() < min_steps) return false;
  const double median = median_of(steps);
  // At a median of 40, steps of 36 to 44 are even and those from 60 on are left out. Of 30 that
  // remain, 23 must be even.
  const auto within = std::ranges::count_if(steps, [&](int step) { return step < longest_step * median; });
  const auto even =
      std::ranges::count_if(steps, [&](int step) { return std::abs(step - median) <= tolerance * median; });
  return even >= min_share * within;
}

// From top to bottom, without repeats.
std::vector<COLUMN> collect_regions_segments(const POLY_BASE_ILIST& regions, const TidyPage& page) {
  std::vector<COLUMN> segments;
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) make_region_segments(region, page.dpi, page.skew, segments);
  merge_sort(segments, compare_box_top);
  segments.erase(std::ranges::unique(segments, {}, &COLUMN::box).begin(), segments.end());
  return segments;
}

}  // namespace

ColumnSegments collect_column_segments(const TidyPage& page) {
  ColumnSegments found;
  // These three need the whole text, so they come before regions are taken out.
  found.overlap_boxes = find_overlap_boxes(page);
  found.lines = sorted_lines(page.text);
  const double page_xheight = mean_xheight(found.lines);

  // The blocks go first: a region that would pass both tests becomes a block, and floating regions
  // are no longer compared with the blocks.
  POLY_BASE_ILIST blocks =
      extract_regions_if(page.text, [&](POLY_REGN& region) { return is_aligned_block(region, page); });
  POLY_BASE_ILIST floating =
      extract_regions_if(page.text, [&](const POLY_REGN& region) { return is_floating(region, page, page_xheight); });

  for (const POLY_REGN& block : only<POLY_REGN>(blocks)) {
    std::vector<COLUMN>& segments = found.aligned_blocks.emplace_back();
    make_region_segments(block, page.dpi, page.skew, segments);
    merge_sort(segments, compare_box_top);
  }
  found.floating = collect_regions_segments(floating, page);
  found.normal = collect_regions_segments(page.text, page);
  // Only after the normal segments are made, which would otherwise include those of the other two
  // groups.
  page.text.splice_back(floating);
  page.text.splice_back(blocks);
  return found;
}

void make_region_segments(const POLY_REGN& region, int dpi, double skew, std::vector<COLUMN>& segments) {
  if (lies_in_table(region)) return;
  const bool fixed_pitch = has_even_steps(region);
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    // A band from 95 to 135 in a region from 100 to 130 counts as 30 high.
    const double line_height =
        std::min<double>(line.band_bottom, region.box.bottom) - std::max<double>(line.band_top, region.box.top);
    for (const I2BOX& run : clump_runs(line)) {
      if (!has_word_size(run, dpi)) continue;
      // At a skew of 0.02 a run with its top at 1500 moves 30 to the right, so edges that lean
      // with the page come to stand upright.
      COLUMN& segment = segments.emplace_back(run.moved({static_cast<int>(run.top * skew), 0}));
      segment.line_height = static_cast<int>(line_height);
      segment.area = run.area();
      segment.fixed_pitch = fixed_pitch;
    }
  }
}

}  // namespace zelk
