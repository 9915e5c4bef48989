// A tinted box is traced as a patch of colour, and a bordered one as a patch within a patch. Whatever stays an outline
// here will be taken for a graphic, and the text in it for that graphic's labels. So rectangles become regions, and the
// inner faces of their frames are dissolved.
#include "engine/layout/pdf/tree/image_boxes.h"

#include <algorithm>
#include <array>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/pdf/tree/colour_bands.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "host/base/arithmetic.h"
#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk {
namespace {

constexpr double box_area_ratio = 1.05;
constexpr int bilevel_white = 255;

// What an outline must exceed.
struct LeastSize {
  int width;
  int height;
  int area;
};

// The limits follow the resolution. At 300 dpi an outline must be more than 25 wide and high and
// exceed an area of 3000, or 2250 in a table. Within a box 16 and 1125 do, so smaller boxes are
// accepted there.
LeastSize min_box_size(const POLY_BASE* parent, const PIXELS& image) {
  const int x_dpi = image.x_resolution();
  const int y_dpi = image.y_resolution();
  if (has_region_type(parent, REGN_TYPE::BOXR)) return {x_dpi / 18, y_dpi / 18, x_dpi * y_dpi / 80};
  const bool in_table = has_region_type(parent, REGN_TYPE::CTAB, REGN_TYPE::CELL);
  return {(x_dpi + 6) / 12, (y_dpi + 6) / 12, x_dpi * y_dpi / (in_table ? 40 : 30)};
}

LeastSize min_frame_size(const PIXELS& image) {
  return {image.x_resolution() / 12, image.y_resolution() / 12, image.x_resolution() * image.y_resolution() / 30};
}

bool is_large_patch(const POLY_BASE& node, const LeastSize& least, const PIXELS& image) {
  // The test for a step comes first, and callers cast the node to POLY_STEP on the strength of it.
  return node.is_step() && node.box.width() > least.width && node.box.height() > least.height &&
         std::abs(node.area) > least.area && !is_rule_outline(node) &&
         !(image.get_palette() && node.color() == mixed_colour);
}

bool nearly_fills_box(const POLY_BASE& outline) {
  return approximately_equal(outline.box.area(), std::abs(outline.area), box_area_ratio);
}

int patch_colour(const POLY_BASE& outline, int bits_per_pixel) {
  // On a one-bit page the colour follows from the kind of outline: a hole is white, a patch is
  // black.
  if (bits_per_pixel != 1) return outline.color();
  return outline.is_hole() ? bilevel_white : 0;
}

// Looks at the pixels that carry the outline's palette index and compares their source colours
// with the pixel in the box's top left corner. One that differs is enough. Both images must have
// the same size, and the source three bytes per pixel.
bool varies_in_colour(const POLY_BASE& outline, const PIXELS& image, const CImage& source) {
  const I2BOX& box = outline.box;
  const std::uint8_t* reference = source.row(box.top) + 3 * box.left;
  for (int y = box.top; y < box.bottom; ++y) {
    const std::uint8_t* indexes = image.row(y);
    const std::uint8_t* colours = source.row(y);
    for (int x = box.left; x < box.right; ++x) {
      if (indexes[x] == outline.color() && !std::equal(reference, reference + 3, colours + 3 * x)) return true;
    }
  }
  return false;
}

// An image of another depth or size counts as absent, since callers use the page's pixel
// coordinates in it directly.
const CImage* true_colour_image(const PIXELS& image, IMAGEINDEX index) {
  const CImage* found = image.get_cpage() ? image.get_cpage()->GetImage(index) : nullptr;
  return found && found->bits_per_pixel() == 24 && found->size() == image.get_cimage()->size() ? found : nullptr;
}

// A gentle gradient can fall into one palette entry, and is still a picture rather than a tinted box.
bool box_colour_is_consistent(const PIXELS& image, const POLY_BASE& outline) {
  constexpr int min_gradient_side = 100;
  const CImage* source = true_colour_image(image, IMAGEINDEX::palette);
  const CImage* colours = true_colour_image(image, IMAGEINDEX::preprocessed);
  const tagRECT area = to_rect(outline.box);
  if (!image.get_palette() || !source || !colours || !colours->RectValidate(area)) return true;
  if (std::max(area.width(), area.height()) < min_gradient_side || !varies_in_colour(outline, image, *source))
    return true;
  if (!colour_transition_test(*image.get_cimage(), *colours, area, outline.color())) return false;

  CImage turned_indexes, turned_colours;
  // The band test finds only horizontal bands. Turning the area by a quarter makes upright ones
  // horizontal, so a gradient from left to right is found as well. The turned images hold just
  // this area, hence their full bounds.
  turned_indexes.RotateImageArea(*image.get_cimage(), &area, IMG_ROTATE::right);
  turned_colours.RotateImageArea(*colours, &area, IMG_ROTATE::right);
  return colour_transition_test(turned_indexes, turned_colours, turned_indexes.bounds(), outline.color());
}

bool is_box_outline(const POLY_BASE& node, const LeastSize& least, const PIXELS& image) {
  // A fiftieth of the side, but at least 5 pixels: 20 for a side of 1000, and 5 for one of 100.
  const auto tolerance = [](int side) { return std::max(side / 50, 5); };
  return is_large_patch(node, least, image) && nearly_fills_box(node) &&
         node.as<POLY_STEP>()->check_box_shape({tolerance(node.box.height()), tolerance(node.box.width())}) &&
         box_colour_is_consistent(image, node);
}

bool has_cut_corners(const POLY_STEP& outline, int dpi) {
  // The sum x + y is least at the top left corner and greatest at the bottom right; the difference
  // x - y is greatest at the top right and least at the bottom left. A corner counts as cut when
  // the outline stays further from it than this allows, which is 15 at 300 dpi.
  Extent sums, differences;
  for (const OutlineStep step : outline.steps()) {
    sums.include(step.x + step.y);
    differences.include(step.x - step.y);
  }
  const I2BOX& box = outline.box;
  const int cut = dpi / 20;
  // At least three of the four corners must be cut.
  return (sums.low > box.left + box.top + cut) + (sums.high < box.right + box.bottom - cut) +
             (differences.high < box.right - box.top - cut) + (differences.low > box.left - box.bottom + cut) >
         2;
}

bool box_matches_user_zone(const I2BOX& box, const PIXELS& image) {
  const CPage* page = image.get_cpage();
  // Only a zone with exactly the same bounds counts.
  return page && std::ranges::count(page->user_zones(), to_rect(box), &CZone::bounds) > 0;
}

// From the parent's sides in to the outline's.
std::array<int, 4> margins_within(const I2BOX& outer, const I2BOX& inner) {
  // A margin is negative where the inner box sticks out.
  return {inner.left - outer.left, inner.top - outer.top, outer.right - inner.right, outer.bottom - inner.bottom};
}

bool holds_other_content(const POLY_REGN& box, const POLY_BASE& outline) {
  return std::ranges::any_of(box.children, [&](const POLY_BASE& child) {
    // Children that hold nothing themselves do not count, nor do those in the colour of a known
    // border.
    return &child != &outline && !is_rule_outline(child) && !child.children.empty() &&
           (box.border_colour == no_outline_color || child.color() != box.border_colour);
  });
}

// Margins that are even on two sides or more are the box's frame, which is noted in it.
bool is_parent_frame_outline(const POLY_BASE& outline) {
  constexpr int thickest_frame = 25;
  constexpr int tolerance = 4;
  constexpr int frame_reach = 2;
  if (!has_region_type(outline.parent, REGN_TYPE::BOXR, REGN_TYPE::CELL)) return false;
  POLY_REGN& box = *outline.parent->as<POLY_REGN>();
  std::array<int, 4> margins = margins_within(box.box, outline.box);
  // Once the frame is known, an outline in its colour belongs to it if just one side lies within
  // the frame's thickness and 2 pixels more.
  if (box.border_colour != no_outline_color && outline.color() == box.border_colour &&
      std::ranges::min(margins) < frame_thickness(box) + frame_reach) {
    return true;
  }
  if (holds_other_content(box, outline)) return false;

  const auto sides_at = [&](int thickness) {
    return std::ranges::count_if(margins, [&](int margin) { return std::abs(margin - thickness) <= tolerance; });
  };
  if (frame_thickness(box) == 0) {
    for (int& margin : margins) margin = std::max(margin, 0);
    std::ranges::sort(margins);
    // The mean of the two middle margins is not thrown off by one odd side. Margins of 3, 4, 5 and
    // 40 give 4, which three sides match, so a frame of 4 is noted.
    const int thickness = (margins[1] + margins[2]) / 2;
    if (thickness > thickest_frame || sides_at(thickness) < 2) return false;
    frame_thickness(box) = thickness;
    // At this point the box still has the colour of its outer patch, which is that of the frame.
    // make_page_image_boxes() gives it the colour of the inner face only afterwards.
    box.border_colour = box.color();
  }
  // Noting a frame is not enough: the outline is its inner face only if all four margins agree.
  // With 3, 4, 5 and 40 the frame stays noted in the box, but the answer is false.
  return sides_at(frame_thickness(box)) == 4;
}

std::unique_ptr<POLY_REGN> box_region_from(POLY_STEP& outline, const PIXELS& image) {
  const bool is_zone = box_matches_user_zone(outline.box, image);
  // An outline that matches a user zone becomes a container instead of a box.
  auto region = std::make_unique<POLY_REGN>(outline.box, is_zone ? REGN_TYPE::CONT : REGN_TYPE::BOXR);
  region->set_color(patch_colour(outline, image.bits_per_pixel()));
  region->set_region_flag(REGN_FLAGS::inverse, image.bits_per_pixel() == 1 && !outline.is_hole());
  region->set_custom_flag(POLY_CUSTOM::single_cell, !is_zone && has_cut_corners(outline, image.x_resolution()));
  region->set_parent(outline.parent);
  // This empties the outline of its children, and the caller then erases it.
  adopt_nodes(*region, outline.children);
  return region;
}

// A hole that one patch fills is that patch. Left apart, the hole of a frame would be a colourless box between the
// frame and its filling.
void replace_filled_holes(POLY_BASE_LIST& nodes) {
  for (auto hole = nodes.begin(); hole;) {
    POLY_BASE* filling = hole->children.has_one_member() ? hole->children.front() : nullptr;
    // A hole's area has the opposite sign to a patch's, so the two cancel out only when the patch
    // fills the hole entirely.
    if (filling && is_colourless(*hole) && !is_rule_outline(*hole) && filling->area == -hole->area) {
      filling->set_parent(hole->parent);
      // The filling takes the hole's place in the list before the hole is erased, and erasing
      // moves the iterator on.
      hole.insert_list(hole->children);
      hole.erase();
    } else {
      ++hole;
    }
  }
}

// Counts the steps of the outline that run within 2 pixels of each side. In a box 200 wide and 100
// high, more than 190 must lie along the top and the bottom, and more than 90 along the left and
// the right.
bool outline_runs_along_box_sides(const POLY_STEP& outline) {
  constexpr int reach = 2;
  constexpr int max_missing = 10;
  const I2BOX& box = outline.box;
  int left = 0, right = 0, top = 0, bottom = 0;
  for (const OutlineStep step : outline.steps()) {
    left += step.x < box.left + reach;
    right += step.x > box.right - reach;
    top += step.y < box.top + reach;
    bottom += step.y > box.bottom - reach;
  }
  return std::min(left, right) > box.height() - max_missing && std::min(top, bottom) > box.width() - max_missing;
}

// As the outline of an L-shaped or stepped tint does.
bool consists_of_long_runs(const POLY_STEP& outline) {
  constexpr int min_long_run = 10;
  constexpr int max_short_runs = 4;
  constexpr int min_side = 31;
  constexpr int min_mean_run = 101;
  std::vector<int> turns;
  // `before` trails `step` and begins at the last step, because the outline is closed. A turn is
  // noted where the direction changes.
  for (int step = 0, before = outline.count - 1; step < outline.count; before = step++) {
    if (outline.chain_code(step) != outline.chain_code(before)) turns.push_back(step);
  }
  const int turn_count = static_cast<int>(turns.size());
  int short_runs = 0;
  for (int turn = 0; turn < turn_count; ++turn) {
    // The last run goes on past the end of the chain to the first turn.
    const int length = (turn + 1 < turn_count ? turns[turn + 1] : turns[0] + outline.count) - turns[turn];
    // Runs of 10 to 30 rule the outline out at once. Shorter ones pass as small jogs, of which
    // four are allowed.
    if (length >= min_long_run && length < min_side) return false;
    short_runs += length < min_long_run;
  }
  // An outline with six turns needs at least 707 steps, since the count is divided by seven.
  return short_runs <= max_short_runs && outline.count / (turn_count + 1) >= min_mean_run;
}

bool has_frame_shape(const POLY_STEP& outline) {
  constexpr int deepest_mean_dent = 10;
  if (!nearly_fills_box(outline)) return consists_of_long_runs(outline);
  const I2BOX& box = outline.box;
  // The missing area is spread over the longer side: a box of 400 by 300 may lack just under 4000
  // pixels.
  return box.area() - std::abs(outline.area) < deepest_mean_dent * std::max(box.width(), box.height()) &&
         outline_runs_along_box_sides(outline);
}

void keep_outermost_outlines(POLY_BASE_LIST nodes, POLY_BASE& parent, int bits_per_pixel) {
  while (std::unique_ptr<POLY_BASE> node = nodes.pop_front()) {
    // The children are taken out first because the node may be dropped at the end of this round.
    POLY_BASE_LIST inside = std::move(node->children);
    POLY_BASE* holder = &parent;
    // An ordinary outline directly within another outline is dropped, and what it held passes to
    // `parent`. Regions and rule outlines are kept at any depth, and a kept node becomes the
    // holder of its own content.
    if (parent.is_region() || node->is_region() || is_rule_outline(*node)) {
      if (node->is_step() && bits_per_pixel == 1) node->set_color(patch_colour(*node, bits_per_pixel));
      node->set_parent(&parent);
      holder = parent.children.push_back(std::move(node));
    }
    keep_outermost_outlines(std::move(inside), *holder, bits_per_pixel);
  }
}

}  // namespace

void make_page_image_boxes(POLY_BASE_LIST& nodes, const PIXELS& image) {
  if (nodes.empty()) return;
  replace_filled_holes(nodes);
  // The nodes of a list share their parent, so the first one gives the limits for all of them.
  // Filled holes are replaced before this, so that their fillings are tested here instead of the
  // holes.
  const LeastSize least = min_box_size(nodes.front()->parent, image);
  for (POLY_BASE* node : nodes.pointers()) {
    if (!is_box_outline(*node, least, image)) {
      // An outline that is no box stays, but boxes may still lie within it.
      make_page_image_boxes(node->children, image);
      continue;
    }
    if (is_parent_frame_outline(*node)) {
      // The content is dealt with while the outline is still its parent, and then moves up into
      // the box. The box takes over the colour of this inner face.
      make_page_image_boxes(node->children, image);
      node->parent->set_color(patch_colour(*node, image.bits_per_pixel()));
      adopt_nodes(*node->parent, node->children);
    } else {
      // The region goes in just before the outline and takes its children, so the emptied outline
      // can be erased below. The descent then applies the smaller limits for content of a box.
      POLY_BASE* region = nodes.at(node).insert_before(box_region_from(*node->as<POLY_STEP>(), image));
      make_page_image_boxes(region->children, image);
    }
    nodes.erase(node);
  }
}

void dissolve_frame_outlines(POLY_BASE_LIST& nodes, const PIXELS& image) {
  for (POLY_BASE* node : nodes.pointers()) {
    // The children are worked through before they can be handed to the box around.
    dissolve_frame_outlines(node->children, image);
    if (has_region_type(node->parent, REGN_TYPE::BOXR, REGN_TYPE::CELL) &&
        is_large_patch(*node, min_frame_size(image), image) && has_frame_shape(*node->as<POLY_STEP>())) {
      // Only the outline itself goes; its content moves up into the box or cell.
      adopt_nodes(*node->parent, node->children);
      nodes.erase(node);
    }
  }
}

void remove_nested_outlines(POLY_BASE_LIST& tree, int bits_per_pixel) {
  for (POLY_BASE& root : tree) {
    // Roots are kept whatever they are, and cut off from any former parent. Everything below them
    // is taken out and hung in again by the recursion.
    root.set_parent(nullptr);
    keep_outermost_outlines(std::move(root.children), root, bits_per_pixel);
  }
}

}  // namespace zelk
