/*
 * Judges narrow text regions by the boxes of their lines, clumps and outlines. The tests copy
 * those boxes into plain vectors and compare sizes, edges and spacing, so they need the clumps to
 * be in their lines already. Bullets are told by their likeness and by text next to them, and
 * sideways writing by the shape and direction of its outlines. No region is changed and nothing is
 * kept between calls, but the list of markers points into the caller's regions and must not
 * outlive them.
 */
#include "engine/layout/words/noise/narrow_regions.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <vector>

#include "engine/layout/records/box_statistics.h"
#include "engine/layout/records/region_record.h"
#include "host/base/arithmetic.h"
#include "host/page/tables/ruled/turned_cells.h"

namespace zelk {
namespace {

using Boxes = std::vector<I2BOX>;

// Compares each box with the mean, not with its neighbours, so one big outlier can also make the
// others fail.
template <class Measure>
bool are_alike(const Boxes& boxes, Measure measure) {
  constexpr double tolerance = 1.3;
  const double mean = mean_of(boxes, measure);
  return std::ranges::all_of(
      boxes, [&](const I2BOX& box) { return approximately_equal(mean, std::invoke(measure, box), tolerance); });
}

// The text must reach past the column both above and below, so a region never counts as its own
// neighbour. Only the text's left edge is measured: for a column 20 wide that ends at 100, it must
// lie between -100 and 300.
bool has_text_beside(const I2BOX& column, const POLY_BASE_ILIST& text_regions) {
  constexpr int reach_in_widths = 10;
  return std::ranges::any_of(text_regions, [&](const POLY_BASE& text) {
    return text.box.top < column.top && text.box.bottom > column.bottom &&
           std::abs(text.box.left - column.right) < reach_in_widths * column.width();
  });
}

// A line without a record fails, while one with no clumps passes, as does a region without lines.
bool holds_lone_marks(const POLY_REGN& region) {
  return region.type == REGN_TYPE::TEXT && std::ranges::all_of(region.textlines, [](const TEXT_LINE& line) {
           return bk_line(line) && bk_line(line)->clumps.size() <= 1;
         });
}

// Dirt beside the text is not all of one size, nor straight below each other.
bool is_one_of_several(const I2BOX& mark, const Boxes& marks) {
  constexpr int min_markers = 3;
  constexpr double tolerance = 1.3;
  const auto is_twin = [&](const I2BOX& other) {
    return std::abs(other.left - mark.left) < mark.width() &&
           approximately_equal(other.width(), mark.width(), tolerance) &&
           approximately_equal(other.height(), mark.height(), tolerance);
  };
  // The mark is itself among `marks`, so two others like it are enough.
  return std::ranges::count_if(marks, is_twin) >= min_markers;
}

// Letters on their side are wider than high.
bool lie_on_their_side(const Boxes& outlines) {
  constexpr int trimmed_percent = 10;
  constexpr int trimmed_count = 2;
  CMeanf widths;
  CMeanf heights;
  for (const I2BOX& box : outlines) {
    widths.Add(box.width());
    heights.Add(box.height());
  }
  return heights.Get(trimmed_percent, trimmed_count) <= widths.Get(trimmed_percent, trimmed_count);
}

struct ColumnContents {
  Boxes characters;  // without the dots and specks
  Boxes outlines;    // of those
  int lines = 0;
  int summed_line_height = 0;
};

ColumnContents contents_of(const POLY_REGN& region, int min_character_size) {
  ColumnContents contents;
  for (const BK_LINE& line : bk_lines(region.textlines)) {
    ++contents.lines;
    contents.summed_line_height += line.line->box.height();
    for (const CLUMP& clump : line.clumps) {
      // The longer side decides, so thin letters stay. With a minimum of 10, a clump of 3 by 12 is
      // kept and one of 6 by 8 goes, outlines included, though its line still counts.
      if (std::max(clump.box.width(), clump.box.height()) < min_character_size) continue;
      contents.characters.push_back(clump.box);
      for (const POLY_BASE& outline : clump.outlines) contents.outlines.push_back(outline.box);
    }
  }
  return contents;
}

}  // namespace

// Bullets have no x-height, and would be dropped as lines of noise.
bool is_bullet_column(const POLY_REGN& region, const POLY_BASE_ILIST& text_regions) {
  constexpr double min_aspect = 4.4;
  constexpr std::size_t convincing_count = 4;
  if (region.type != REGN_TYPE::TEXT || region.box.height() < dblmuldbl(min_aspect, region.box.width())) return false;

  Boxes marks;
  for (const TEXT_LINE& line : region.textlines) {
    const BK_LINE* record = bk_line(line);
    if (line.first_clump != line.end_clump || !record || record->clumps.empty()) return false;
    marks.push_back(record->clumps.front()->box);
  }
  // Four marks convince by themselves; two or three need text beside them.
  if (marks.size() < 2 || (marks.size() < convincing_count && !has_text_beside(region.box, text_regions))) return false;
  return are_alike(marks, &I2BOX::width) && are_alike(marks, &I2BOX::height);
}

std::vector<const POLY_REGN*> list_markers(const POLY_BASE_ILIST& text_regions) {
  std::vector<const POLY_REGN*> found;
  Boxes marks;
  for (const POLY_REGN& region : only<POLY_REGN>(text_regions)) {
    if (!holds_lone_marks(region)) continue;
    found.push_back(&region);
    for (const TEXT_LINE& line : region.textlines) marks.push_back(line.box);
  }
  // This waits until all marks are collected, because the twins of a mark may be in later regions.
  // One failing line drops its region, yet the marks of dropped regions still count as twins.
  std::erase_if(found, [&](const POLY_REGN* region) {
    return !std::ranges::all_of(region->textlines, [&](const TEXT_LINE& line) {
      return is_one_of_several(line.box, marks) && has_text_beside(line.box, text_regions);
    });
  });
  return found;
}

bool is_vertical_text_line(const POLY_REGN& region, int resolution) {
  constexpr int min_aspect = 6;
  constexpr int characters_per_inch = 30;
  constexpr int min_characters = 5;
  constexpr int min_outlines = 7;
  constexpr double max_edge_deviation = 0.3;  // this and the next in outline widths
  constexpr double max_width = 2.2;
  constexpr double max_characters_per_line = 1.3;
  constexpr double max_height = 1.5;  // of the lines' summed heights
  if (region.type != REGN_TYPE::TEXT || region.box.height() <= min_aspect * region.box.width()) return false;

  const auto [characters, outlines, lines, line_heights] = contents_of(region, resolution / characters_per_inch);
  if (lines < min_characters || std::ssize(characters) < min_characters || std::ssize(outlines) < min_outlines) {
    return false;
  }

  const double width = mean_of(outlines, &I2BOX::width);
  // Sideways letters share a baseline along one edge while ascenders or descenders fray the other,
  // so the straighter edge counts.
  const double raggedness =
      std::min(mean_deviation(characters, &I2BOX::left), mean_deviation(characters, &I2BOX::right));
  // With outlines 20 wide on average and 10 lines of summed height 150, the region must be under
  // 44 wide and 225 high, with at most 12 characters.
  return lie_on_their_side(outlines) && raggedness <= max_edge_deviation * width &&
         region.box.width() < max_width * width && std::ssize(characters) < max_characters_per_line * lines &&
         region.box.height() < max_height * line_heights;
}

bool holds_sideways_words(const POLY_REGN& region, int resolution) {
  constexpr int characters_per_inch = 30;
  if (region.type != REGN_TYPE::TEXT) return false;
  const int min_extent = resolution / characters_per_inch;
  std::vector<tagRECT> letters;
  // Stacked letters pass for one with its accents, so the outlines count.
  for (const I2BOX& box : contents_of(region, min_extent).outlines) {
    // The earlier size limit applied to whole clumps, so dots and accents within large ones are
    // still here.
    if (std::max(box.width(), box.height()) >= min_extent) letters.push_back(to_rect(box));
  }
  return is_turned_text(text_direction_of(letters));
}

}  // namespace zelk
