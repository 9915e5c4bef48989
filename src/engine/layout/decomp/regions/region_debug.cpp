// Colours outlines by their custom marks.

#include "engine/layout/decomp/regions/region_debug.h"

#include <utility>

#include "engine/geometry/measure/plot.h"

namespace zelk {
namespace {

// The order is a ranking: an outline with several marks gets the colour of the first that matches,
// so one both highlighted and cut_piece is red.
constexpr std::pair<POLY_CUSTOM, MW_COLOR> mark_colours[] = {{POLY_CUSTOM::highlighted, MW_COLOR::red},
                                                             {POLY_CUSTOM::cut_piece, MW_COLOR{19}},
                                                             {POLY_CUSTOM::not_a_line, MW_COLOR::green},
                                                             {POLY_CUSTOM::working_mark, MW_COLOR{17}}};

void plot_outline_by_custom_flags(const POLY_BASE& node, MANWIN& window) {
  for (const auto& [mark, colour] : mark_colours) {
    if (node.custom_flag(mark)) return plot_polygon(node, window, colour);
  }
  // Blue stands for an outline with none of the listed marks.
  plot_polygon(node, window, MW_COLOR::blue);
}

void plot_outline_tree_by_custom_flags(const POLY_BASE& root, MANWIN& window) {
  for_each_in_tree(root, [&](const POLY_BASE& node) { plot_outline_by_custom_flags(node, window); });
}

}  // namespace

void show_first_level_outlines(I2COORD size, std::string_view title, const POLY_BASE_LIST& tree) {
  if (tree.empty()) return;
  // The window is one larger than the map in both directions, so that outlines running along its
  // right and bottom edges, at size.x and size.y, still fall inside.
  MANWIN window(title, {0, 0, size.x + 1, size.y + 1});
  for (const POLY_BASE& outline : tree.front()->children) plot_outline_by_custom_flags(outline, window);
}

void show_outline_tree_window(I2COORD size, std::string_view title, const POLY_BASE& node) {
  MANWIN window(title, {0, 0, size.x + 1, size.y + 1});
  // The node itself is red whatever its marks are; from its children down, red means highlighted.
  plot_polygon(node, window, MW_COLOR::red);
  for (const POLY_BASE& child : node.children) plot_outline_tree_by_custom_flags(child, window);
}

}  // namespace zelk
