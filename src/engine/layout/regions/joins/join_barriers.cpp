// What may lie between two regions in one row: a rule, a drawing, or another region that the label belongs to.
#include "engine/layout/regions/joins/join_barriers.h"

#include <algorithm>
#include <cmath>
#include <cstdlib>
#include <optional>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

// Another region competes for a label when it is this many times nearer than the text beside it.
DOUBLE_THRESHOLD regntidy_competitor_factor{"regntidy_competitor_factor", 1.3};
// It wins when it is this many times nearer, or the label is off the text's baseline or far from it.
constexpr int decisive_factor = 4;
constexpr double off_baseline_pixels = 3;
constexpr double far_gap_heights = 4.5;

constexpr double touching_gap_heights = 0.5;
constexpr int min_real_overlap = 2;
constexpr int max_gap_page_squares = 9;  // A graphic may fill this part of the square of the page's width.
constexpr double tall_content_xheights = 3;

int gap_between(const I2BOX& a, const I2BOX& b) { return -a.h_overlap(b); }

// Inside out where the boxes overlap.
I2BOX gap_box(const I2BOX& a, const I2BOX& b) {
  // Works in either order: boxes spanning 10 to 40 and 60 to 90 give 40 to 60. Top and bottom
  // bound the rows that both share.
  return {std::min(a.right, b.right), std::max(a.top, b.top), std::max(a.left, b.left), std::min(a.bottom, b.bottom)};
}

// Relies on the lines running from top to bottom, since the walk stops at the first that starts at
// or below the box's bottom. Lines that touch or overlap the box in x are passed over; null when
// no other is left.
const TEXT_LINE* nearest_line_beside(const I2BOX& box, const POLY_REGN& region) {
  const TEXT_LINE* nearest = nullptr;
  auto it = std::ranges::find_if(region.textlines, [&](const TEXT_LINE& line) { return line.box.bottom >= box.top; });
  for (; it && it->box.top < box.bottom; ++it) {
    const int gap = gap_between(it->box, box);
    if (gap > 0 && (!nearest || gap < gap_between(nearest->box, box))) nearest = it.get();
  }
  return nearest;
}

// Picks the label's line whose bottom is most nearly level. The baselines are compared at the two
// ends that face each other, so a slope along the lines is not taken for a step.
bool continues_row_of(const TEXT_LINE& line, const POLY_REGN& label) {
  const auto miss = [&](const TEXT_LINE& other) { return std::abs(other.box.bottom - line.box.bottom); };
  const TEXT_LINE* level = nullptr;
  for (const TEXT_LINE& other : label.textlines) {
    if (!level || miss(other) < miss(*level)) level = &other;
    if (other.box.top > line.box.bottom) break;
  }
  if (!level || gap_between(level->box, line.box) <= 0) return false;
  const TEXT_LINE& left = level->box.left < line.box.left ? *level : line;
  const TEXT_LINE& right = level->box.left < line.box.left ? line : *level;
  const double step = left.baseline.evaluate(left.box.right) - right.baseline.evaluate(right.box.left);
  return std::abs(step) < off_baseline_pixels && gap_between(left.box, right.box) < far_gap_heights * line.box.height();
}

// None for a region that does not compete with `text` for the label. `row` is the part of the text beside the label.
std::optional<int> distance_to_label(const POLY_REGN& region, const I2BOX& label, const I2BOX& text, const I2BOX& row) {
  const I2BOX& box = region.box;
  const int across = box.h_overlap(label);
  const int down = box.v_overlap(label);
  // A region above or below competes by its vertical distance: for a label in rows 100 to 120 and
  // a region in rows 126 to 300, that is min(200, 6) = 6.
  if (down < min_real_overlap && across > 0) {
    return std::min(std::abs(label.top - box.bottom), std::abs(label.bottom - box.top));
  }
  if (down >= min_real_overlap && across < min_real_overlap) {
    // Beside the label, a region must be of type IGN and lie between label and text, give or take
    // a pixel.
    const I2BOX gap = gap_box(label, text);
    if (region.type != REGN_TYPE::IGN || box.left < gap.left - 1 || box.right > gap.right + 1) return std::nullopt;
    return std::min(std::abs(box.left - label.right), std::abs(label.left - box.right));
  }
  // What remains must enclose the label without reaching the text's row, and its distance is the
  // narrower side margin. A region diagonal to the label fails the containment test.
  if (!box.contains(label) || box.overlaps(row)) return std::nullopt;
  return std::min(box.right - label.right, label.left - box.left);
}

struct Separator {
  int distance;
  bool label_continues_row;
};

std::optional<Separator> find_separating_region(const POLY_REGN& label, const POLY_REGN& text,
                                                const POLY_BASE_ILIST& other) {
  const TEXT_LINE* row = nearest_line_beside(label.box, text);
  // One less than the starting value of `nearest`, so that without a row a search that finds no
  // competitor still ends in none.
  const int row_gap = row ? gap_between(row->box, label.box) : max_coordinate - 1;
  if (row && row_gap < dblmuldbl(row->box.height(), touching_gap_heights)) return std::nullopt;

  int nearest = max_coordinate;
  for (const POLY_REGN& region : only<POLY_REGN>(other)) {
    const std::optional<int> distance = distance_to_label(region, label.box, text.box, row ? row->box : text.box);
    nearest = std::min(nearest, distance.value_or(nearest));
  }
  if (nearest > row_gap) return std::nullopt;
  return Separator{nearest, row && continues_row_of(*row, label)};
}

enum class Facing { left, right };

// For each row of the graphic, how far its drawing reaches to that side.
std::vector<int> drawn_extent(const POLY_REGN& graphic, Facing facing) {
  const I2BOX& box = graphic.box;
  // Starts at the edge opposite to the side faced, so a row without drawing shields no line that
  // lies inside the box.
  std::vector<int> extent(box.height() + 1, facing == Facing::right ? box.left : box.right);
  const auto trace = [&](const auto& outline) {
    if (facing == Facing::right) {
      outline.right_edge_profile(box.top, box.bottom, extent);
    } else {
      outline.left_edge_profile(box.top, box.bottom, extent);
    }
  };
  for (const POLY_STEP& outline : only<POLY_STEP>(graphic.children)) trace(outline);
  for (const POLY_VECT& outline : only<POLY_VECT>(graphic.children)) trace(outline);
  return extent;
}

// The lines vote and a tie fails: two of three behind the drawing give +1 and shield the text, two
// of four give 0. A line centred on or beyond the graphic's top or bottom edge votes against,
// which also keeps the index into the extents in range.
bool drawing_shields(const POLY_REGN& graphic, const POLY_REGN& text, const POLY_REGN& outside, Facing facing) {
  const I2BOX& box = graphic.box;
  if (!box.contains(text.box) || box.overlaps(outside.box)) return false;
  const std::vector<int> extent = drawn_extent(graphic, facing);
  const auto is_behind = [&](const I2BOX& line) {
    const int y = line.centre_y();
    if (y <= box.top || y >= box.bottom) return false;
    return facing == Facing::right ? line.right <= extent[y - box.top] : extent[y - box.top] <= line.left;
  };
  int votes = 0;
  for (const TEXT_LINE& line : text.textlines) votes += is_behind(line.box) ? 1 : -1;
  return votes > 0;
}

}  // namespace

// Needs the regions in order from left to right, as this gap is not sorted the way gap_box does
// it.
bool rule_crosses_gap(const POLY_REGN& left, const POLY_REGN& right) {
  const I2BOX gap(left.box.right, std::max(left.box.top, right.box.top), right.box.left,
                  std::min(left.box.bottom, right.box.bottom));
  return any_rule_from(parent_region(left),
                       [&](const RULE_LINE& rule) { return is_vertical_divider(rule) && runs_along_gap(rule, gap); });
}

bool belongs_to_other_region(const POLY_REGN& a, const POLY_REGN& b, int gap, const POLY_BASE_ILIST& other) {
  // The shorter region is taken for the label, and `b` when both are equally high.
  const std::optional<Separator> separator =
      b.box.height() > a.box.height() ? find_separating_region(a, b, other) : find_separating_region(b, a, other);
  // With a competitor 10 pixels away and the default factor, a gap of 12 is too small. From 14 to
  // 39 the label is lost unless it continues the row, and from 40 on it is lost regardless.
  return separator && gap > dblmuldbl(regntidy_competitor_factor, separator->distance) &&
         (decisive_factor * separator->distance <= gap || !separator->label_continues_row);
}

bool graphic_in_gap(const POLY_REGN& a, const POLY_REGN& b, const TidyPage& page) {
  const I2BOX gap = gap_box(a.box, b.box);
  const POLY_REGN& left = a.box.left < b.box.left ? a : b;
  const POLY_REGN& right = a.box.left < b.box.left ? b : a;
  return any_region(page.other, [&](const POLY_REGN& graphic) {
    if (!crosses_gap(graphic.box, gap)) return false;
    if (is_forced_graphic(graphic)) return true;
    // On a page 900 pixels wide, a graphic covering more than 90000 square pixels of the gap
    // blocks the join, whatever its outlines are like.
    if ((gap & graphic.box).area() > page.width * page.width / max_gap_page_squares) return true;
    return gap.width() >= 0 && (drawing_shields(graphic, left, right, Facing::right) ||
                                drawing_shields(graphic, right, left, Facing::left));
  });
}

// Swapping the arguments can change the answer: the words of `region` set the least height, and
// its parent's contents are searched. With a parent, it must also have a record.
bool content_in_gap(const POLY_REGN& region, const POLY_REGN& neighbour) {
  const POLY_REGN* parent = parent_region(region);
  if (!parent) return false;
  const I2BOX gap = gap_box(region.box, neighbour.box);
  const double min_height = tall_content_xheights * main_heights(bk_regn(region)->height_words).xheight;
  const auto clear_of_both = [&](const I2BOX& box) {
    return !box.overlaps(region.box) && !box.overlaps(neighbour.box);
  };
  const auto blocks = [&](const I2BOX& box) {
    return box.height() >= min_height && crosses_gap(box, gap) && clear_of_both(box);
  };

  const auto outline_blocks = [&](const POLY_BASE& outline) {
    return outline.shape_metric() == POLY_SHAPE::ragged && blocks(outline.box);
  };
  const auto rule_blocks = [&](const RULE_LINE& rule) {
    // A divider needs neither the height nor the crossing asked of other content: meeting the box
    // around both regions is enough, if it overlaps neither.
    return is_vertical_divider(rule) && rule.box.overlaps(region.box | neighbour.box) && clear_of_both(rule.box);
  };
  return (parent->type != REGN_TYPE::TEXT && std::ranges::any_of(parent->clumps, blocks, &CLUMP::box)) ||
         std::ranges::any_of(parent->children, outline_blocks) || std::ranges::any_of(parent->lines, rule_blocks);
}

}  // namespace zelk
