// Plots of outline lists and trees.
#include "engine/face/images/tree_debug.h"

#include "engine/geometry/measure/plot.h"

namespace zelk {

void show_outlines_of_list(const PIXELS& image, const POLY_BASE_ILIST& outlines, MW_COLOR colour,
                           std::string_view title) {
  const auto window = MANWIN::create_window(title, image);
  for (const POLY_BASE& outline : outlines) plot_polygon(outline, *window, colour);
  window->update();
}

void plot_by_shape(const POLY_BASE_LIST& tree, MANWIN& window) {
  constexpr int first_colour = static_cast<int>(MW_COLOR::red);
  for (const POLY_BASE& node : tree) {
    if (node.is_step()) plot_polygon(node, window, MW_COLOR{first_colour + static_cast<int>(node.shape_metric())});
    plot_by_shape(node.children, window);
  }
}

}  // namespace zelk
