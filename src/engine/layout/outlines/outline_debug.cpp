// Draws the outlines of a page in the colours of their kinds.

#include "engine/layout/outlines/outline_debug.h"

#include "engine/geometry/measure/plot.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// Shows a page image in a debug window, plain or with the nodes of an outline tree plotted over
// it. The plain one comes from a borrowed pointer that is kept between calls and never freed here.
const PIXELS* held_image = nullptr;

// The first match wins: a rule piece that is also in a clump comes out green.
MW_COLOR colour_of(const POLY_BASE& node) {
  if (node.is_region()) return MW_COLOR::blue;
  if (node.flag(POLY_FLAGS::in_clump)) return MW_COLOR::green;
  return node.flag(POLY_FLAGS::rule_piece) ? MW_COLOR::red : MW_COLOR::cyan;
}

}  // namespace

void hold_decomp_image(const PIXELS* image) { held_image = image; }

std::unique_ptr<MANWIN> display_decomp_image(std::string_view title) {
  return held_image ? MANWIN::create_window(title, *held_image) : nullptr;
}

void show_outline_kinds(std::string_view title, const PIXELS& image, const POLY_BASE_LIST& tree) {
  const auto window = MANWIN::create_window(title, image);
  for (const POLY_BASE& root : tree) {
    for_each_in_tree(root, [&](const POLY_BASE& node) { plot_polygon(node, *window, colour_of(node)); });
  }
}

}  // namespace zelk
