// Plots of outline lists and trees.
#include "engine/face/images/tree_debug.h"

#include "engine/colour/mrc/tree_walkers.h"
#include "engine/geometry/measure/plot.h"

namespace zelk {
namespace {

// Draws outlines into debug windows, in colours that tell their marks or shape classes apart. The
// tree walks plot a node before its children, so inner outlines come on top. In the walk by marks
// a text step ends the descent: plot_full_polygon draws it in blue first, and its own outline is
// then drawn over in green.
void plot_by_marks(const POLY_BASE_LIST& nodes, MANWIN& window) {
  for (const POLY_BASE& node : nodes) {
    if (node.is_step() && node.flag(text_mark)) {
      plot_full_polygon(node, window, MW_COLOR::blue);
      plot_polygon(node, window, MW_COLOR::green);
      continue;
    }
    const MW_COLOR outline_colour = node.flag(kept_out_mark) ? MW_COLOR::red : MW_COLOR::cyan;
    plot_polygon(node, window, node.is_region() ? MW_COLOR::magenta : outline_colour);
    plot_by_marks(node.children, window);
  }
}

}  // namespace

void show_clumps_window(const PIXELS& image, const POLY_BASE_LIST& tree, std::string_view title) {
  plot_by_marks(tree, *MANWIN::create_window(title, image));
}

void show_outlines_of_list(const PIXELS& image, const POLY_BASE_ILIST& outlines, MW_COLOR colour,
                           std::string_view title) {
  const auto window = MANWIN::create_window(title, image);
  // The list is taken as flat; children are not visited.
  for (const POLY_BASE& outline : outlines) plot_polygon(outline, *window, colour);
  window->update();
}

void plot_by_shape(const POLY_BASE_LIST& tree, MANWIN& window) {
  constexpr int first_colour = static_cast<int>(MW_COLOR::red);
  for (const POLY_BASE& node : tree) {
    // Shape classes take consecutive colours from red on, so class 2 gets the second colour after
    // red.
    if (node.is_step()) plot_polygon(node, window, MW_COLOR{first_colour + static_cast<int>(node.shape_metric())});
    plot_by_shape(node.children, window);
  }
}

}  // namespace zelk
