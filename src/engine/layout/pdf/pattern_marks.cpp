// Marks halftone screens and stacks of bars, such as the stripes of a gradient or a barcode. The search for ruling
// lines would otherwise cut them into hundreds of lines.
#include <algorithm>
#include <span>

#include "engine/layout/axis.h"
#include "engine/layout/pdf/palette_outlines.h"
#include "host/base/threshold.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// The outline search works in pixels, and this limit is compared with an outline's area regardless
// of sign.
INT_THRESHOLD pparse_PDF_smallarea{"pparse_PDF_smallarea", 25};  // a smaller outline is a dot of a screen

constexpr int max_holes_without_screen = 5000;

// These limits are in pixels, with the bar turned to lie flat: a box of 101 by 24 is long and thin
// enough, one of 100 by 24 is not.
constexpr int longest_non_bar = 100;
constexpr int thickest_bar = 24;
constexpr int min_bar_count = 10;
// In a stack, each bar lies close under one of the last few, and along it.
constexpr int bars_looked_back = 6;
constexpr int stack_gap = 10;
constexpr int min_stack_overlap = 51;
constexpr int min_stack_bars = 4;
constexpr int min_stack_depth = 46;

bool is_screen_dot(const POLY_BASE& node) { return node.is_step() && std::abs(node.area) < pparse_PDF_smallarea; }

// Descends through every child, dot or not, so dots nested at any depth count. The outline passed
// in does not count itself.
int sum_small_outline_areas(const POLY_BASE& outline) {
  int sum = 0;
  for (const POLY_BASE& child : outline.children) {
    sum += (is_screen_dot(child) ? std::abs(child.two_level_area()) : 0) + sum_small_outline_areas(child);
  }
  return sum;
}

void mark_small_outlines(POLY_BASE& outline) {
  for_each_in_tree(outline, [](POLY_BASE& node) {
    if (is_screen_dot(node)) node.set_flag(POLY_FLAGS::pattern);
  });
}

// The cheap tests come first, so the tree is summed only for large outlines with very many holes.
// At a resolution of 300 by 300 the area must exceed 90,000 pixels, and the dots must then cover
// more than a third of it.
bool is_halftone_screen(const POLY_BASE& outline, const PIXELS& image) {
  const int area = std::abs(outline.area);
  return area > image.x_resolution() * image.y_resolution() && outline.children.size() > max_holes_without_screen &&
         sum_small_outline_areas(outline) > area / 3;
}

struct Bar {
  POLY_BASE* outline;
  I2BOX box;  // as if it lay flat
};

// Turning each box along the axis lets the same width and height tests serve lying and standing
// bars.
std::vector<Bar> bars_along(RunAxis axis, POLY_BASE_LIST& nodes) {
  std::vector<Bar> bars;
  for (POLY_BASE& node : nodes) {
    const I2BOX box = along(axis, node.box);
    if (box.width() > longest_non_bar && box.height() <= thickest_bar && 9 * std::abs(node.area) / 10 < box.area()) {
      bars.push_back({&node, box});
    }
  }
  // continues_stack looks only at bars earlier in the list, so they must be ordered from the top
  // down.
  std::ranges::stable_sort(bars, {}, [](const Bar& bar) { return bar.box.top; });
  return bars;
}

// Looks back over several bars because bars of neighbouring stacks alternate in the sorted list.
// With a bar above that ends at 200, the next may start at 209 but not at 210. The first bar has
// none before it and gives false.
bool continues_stack(std::span<const Bar> bars, int index) {
  const I2BOX& box = bars[index].box;
  return std::any_of(bars.begin() + std::max(index - bars_looked_back, 0), bars.begin() + index, [&](const Bar& above) {
    return above.box.bottom + stack_gap > box.top && above.box.h_overlap(box) >= min_stack_overlap;
  });
}

void mark_as_pattern(std::span<const Bar> bars) {
  for (const Bar& bar : bars) bar.outline->set_flag(POLY_FLAGS::pattern);
}

// Cuts the sorted bars into runs from first up to end, and marks a run that has enough bars and
// depth. The pass with end equal to count closes the last run.
void mark_stacks(std::span<const Bar> bars) {
  const int count = static_cast<int>(bars.size());
  if (count < min_bar_count) return;
  int marked = 0;
  for (int first = 0, end = 1; end <= count; ++end) {
    if (end < count && continues_stack(bars, end)) continue;
    if (end - first >= min_stack_bars && bars[end - 1].box.bottom - bars[first].box.top >= min_stack_depth) {
      mark_as_pattern(bars.subspan(first, end - first));
      marked += end - first;
    }
    first = end;
  }
  // Once most bars are in stacks, the stragglers are taken for the same pattern. Of 12 bars, 9
  // marked are not enough, but 10 mark them all.
  if (marked > 3 * count / 4) mark_as_pattern(bars);
}

}  // namespace

// Passes down through nodes that are not steps and stops at the first step on each path, whether
// or not it proves to be a screen.
void mark_halftone_outlines(POLY_BASE_LIST& tree, const PIXELS& image) {
  for (POLY_BASE& node : tree) {
    if (!node.is_step()) {
      mark_halftone_outlines(node.children, image);
    } else if (is_halftone_screen(node, image)) {
      node.set_flag(POLY_FLAGS::pattern);
      mark_small_outlines(node);
    }
  }
}

// Bars are compared only with their siblings, so each list of children is searched by itself, once
// for rows and once for columns.
void mark_bar_pattern_outlines(POLY_BASE_LIST& tree, const PIXELS& image) {
  for (POLY_BASE& node : tree) {
    if (std::max(node.box.width(), node.box.height()) > longest_non_bar)
      mark_bar_pattern_outlines(node.children, image);
  }
  for (const RunAxis axis : {RunAxis::row, RunAxis::column}) mark_stacks(bars_along(axis, tree));
}

}  // namespace zelk
