// Counts the outlines of a page by size, and deletes specks and slivers.

#include "engine/layout/outlines/speckle.h"

#include <algorithm>
#include <cstdlib>
#include <numeric>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/layout/outlines/levels.h"
#include "engine/layout/outlines/tunables.h"

namespace zelk {
namespace {

// An outline is long above this share of the page's width and height, or above the limit.
DOUBLE_THRESHOLD pparse_speckle_minperimeter_thrratio{"pparse_speckle_minperimeter_thrratio", 0.2};
INT_THRESHOLD pparse_speckle_minperimeter_thrlimit{"pparse_speckle_minperimeter_thrlimit", 1024};
// Long outlines are too many above this share of the page's shorter side, or above the limit.
DOUBLE_THRESHOLD pparse_speckle_minperimeter_cntratio{"pparse_speckle_minperimeter_cntratio", 0.1};
INT_THRESHOLD pparse_speckle_minperimeter_cntlimit{"pparse_speckle_minperimeter_cntlimit", 512};
// With a larger share of its pixels in specks of a single one, a page is noisy.
DOUBLE_THRESHOLD pparse_speckle_area1_arearatio{"pparse_speckle_area1_arearatio", 0.02};
// Specks are removed, the smallest first, until there is at most one for so many pixels.
INT_THRESHOLD pparse_speckle_pixels_per_speck{"pparse_speckle_pixels_per_speck", 50};

// Regions stay whatever the test says, but their contents are searched like the rest. An erased
// outline is not descended into, so its children are never tested on their own.
template <class Unwanted>
void delete_outlines(POLY_BASE_LIST& outlines, const Unwanted& unwanted) {
  outlines.erase_if([&](const POLY_BASE& node) { return node.is_step() && unwanted(node); });
  for (POLY_BASE& node : outlines) delete_outlines(node.children, unwanted);
}

void delete_speckle_outlines(POLY_BASE_LIST& tree, int min_area) {
  delete_outlines(tree, [&](const POLY_BASE& outline) {
    return std::abs(outline.area) < min_area && !outline.flag(POLY_FLAGS::rule_piece);
  });
}

bool is_colour_region(const POLY_BASE* node) {
  const POLY_REGN* region = outline_cast<POLY_REGN>(node);
  return region && region->region_flag(REGN_FLAGS::color_container);
}

// The two directions have different limits: 1 by 29 pixels is a sliver, and so is 7 by 1, but 8 by
// 1 is not. A single pixel falls under the first case.
bool is_sliver(const I2BOX& box) {
  constexpr int max_upright_length = 29;
  constexpr int max_flat_length = 7;
  return box.width() <= 1 ? box.height() <= max_upright_length : box.width() <= max_flat_length && box.height() <= 1;
}

bool lies_within_top_or_bottom(const I2BOX& sliver, const I2BOX& region) {
  return sliver.height() <= 1 && (sliver.top == region.top || sliver.bottom == region.bottom);
}

// Here the sliver is outside the region and touches it, so its top meets the region's bottom or
// the reverse. It must not reach past the region sideways, or it would be more than a leftover of
// that edge.
bool lies_against_top_or_bottom(const I2BOX& sliver, const I2BOX& region) {
  return sliver.height() <= 1 && (sliver.top == region.bottom || sliver.bottom == region.top) &&
         region.left <= sliver.left && sliver.right <= region.right;
}

// Transposing both boxes turns left and right into top and bottom, so each test needs to be
// written for one direction only.
bool on_any_side(bool (*test)(const I2BOX&, const I2BOX&), const I2BOX& sliver, const I2BOX& region) {
  return test(sliver, region) || test(sliver.transposed(), region.transposed());
}

}  // namespace

OutlineSizes outline_size_histogram(const POLY_BASE_LIST& tree, I2COORD page_size) {
  // The lower of the two limits applies. A page of 2000 by 3000 pixels gives 5000 * 0.2 = 1000,
  // while 3000 by 4000 would give 1400 and is held to 1024.
  const int long_perimeter =
      std::min<int>(pparse_speckle_minperimeter_thrlimit,
                    static_cast<int>((page_size.x + page_size.y) * pparse_speckle_minperimeter_thrratio));
  OutlineSizes sizes{.page_size = page_size};
  for (const POLY_BASE& root : tree) {
    for_each_in_tree(root, [&](const POLY_BASE& node) {
      // Areas and perimeters can be negative, hence the absolute values. An area of 16 or more has
      // no slot in the array and is left out.
      if (std::abs(node.area) < std::ssize(sizes.by_area)) ++sizes.by_area[std::abs(node.area)];
      sizes.long_outlines += std::abs(node.outer_perimeter()) > long_perimeter;
    });
  }
  return sizes;
}

bool is_too_noisy(const OutlineSizes& sizes) {
  constexpr int small_page_span = 2000;

  const auto [width, height] = sizes.page_size;
  if (sizes.by_area[1] > width * height * pparse_speckle_area1_arearatio) return true;
  // A page 2000 pixels wide and 3000 high bears 200 long outlines. Pages whose sides add up to
  // 2000 or less are not judged by this count.
  const int bearable = std::min<int>(pparse_speckle_minperimeter_cntlimit,
                                     static_cast<int>(std::min(width, height) * pparse_speckle_minperimeter_cntratio));
  return width + height > small_page_span && sizes.long_outlines > bearable;
}

void cut_speckles(POLY_BASE_LIST& tree, const OutlineSizes& sizes) {
  constexpr int max_specks = 55000;
  constexpr int max_area = 15;  // these are counted on their own

  const int bearable =
      std::min(sizes.page_size.x * sizes.page_size.y / std::max<int>(pparse_speckle_pixels_per_speck, 1), max_specks);
  // The number of specks that would remain if all below this area were deleted. Areas up to 14 are
  // summed, and those of 15 are looked at once the smaller ones are given up. The search below can
  // end at 16, which deletes everything the histogram counts.
  const auto specks_from = [&](int area) {
    const auto first = sizes.by_area.begin();
    return area == max_area ? first[area] : std::accumulate(first + area, first + max_area, 0);
  };
  int min_area = 0;
  while (min_area <= max_area && specks_from(min_area) >= bearable) ++min_area;
  if (min_area == 0) return;
  delete_speckle_outlines(tree, min_area);
  // Deleting nodes can make the tree shallower, and judge_outline relies on the level counts, so
  // they are set anew.
  if (!tree.empty()) setup_levels(*tree.front());
}

void delete_all_step_outlines(POLY_BASE_LIST& tree) {
  delete_outlines(tree, [](const POLY_BASE&) { return true; });
}

void remove_region_edge_slivers(POLY_BASE_LIST& outlines, const POLY_BASE* parent) {
  // The boxes are gathered before anything is erased. A sliver is compared with its direct parent
  // and its siblings; deeper lists get their own turn in the recursion at the end.
  std::vector<I2BOX> neighbours;
  for (const POLY_BASE& node : outlines) {
    if (is_colour_region(&node)) neighbours.push_back(node.box);
  }
  outlines.erase_if([&](const POLY_BASE& node) {
    if (!node.is_step() || !is_sliver(node.box)) return false;
    if (is_colour_region(parent) && on_any_side(lies_within_top_or_bottom, node.box, parent->box)) return true;
    return std::ranges::any_of(
        neighbours, [&](const I2BOX& region) { return on_any_side(lies_against_top_or_bottom, node.box, region); });
  });
  for (POLY_BASE& node : outlines) remove_region_edge_slivers(node.children, &node);
}

bool has_flagged_region(const POLY_BASE_LIST& outlines) {
  return std::ranges::any_of(
      outlines, [](const POLY_BASE& node) { return is_colour_region(&node) || has_flagged_region(node.children); });
}

void set_small_outline_shapes(POLY_BASE_LIST& outlines) {
  for (POLY_BASE& node : outlines) {
    // The children of an outline that is changed here are not visited. The change matters to
    // judge_outline, which may refuse a ragged leaf because of a small parent but accepts a smooth
    // one outside Asian text if its lininess is low.
    if (node.shape_metric() == POLY_SHAPE::ragged &&
        std::max(node.box.width(), node.box.height()) < pparse_small_outline_size) {
      node.set_shape(POLY_SHAPE::smooth);
    } else {
      set_small_outline_shapes(node.children);
    }
  }
}

}  // namespace zelk
