/*
 * Shows the results of the colour parse as pictures: outlines as labelled polygons in a window, or
 * edge cells tinted over the page. Both outline lists go through one recursive function, the
 * colour outlines last, so that they lie over the regions.
 */
#include "engine/colour/parse/parse_debug.h"

#include <string>

#include "engine/colour/colour_debug.h"
#include "engine/colour/parse/colour_tree.h"
#include "engine/colour/parse/edge_map.h"
#include "engine/geometry/measure/plot.h"
#include "host/image/image_ops.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Each is labelled with its corner and its parent's; a colour outline with its colour too.
void plot_labelled(MANWIN& window, const POLY_BASE_LIST& nodes, bool colour_outlines, const Palette* palette) {
  for (const POLY_BASE& node : nodes) {
    // A node that is no polygon is not drawn, but its children still are.
    if (node.is_polygon()) {
      const MW_COLOR pen = !colour_outlines ? MW_COLOR::red : is_colour_box(node) ? MW_COLOR::green : MW_COLOR::blue;
      const I2COORD outer = node.parent ? node.parent->box.min_corner() : I2COORD();
      std::string label = formatted("%d,%d(%d,%d)", node.box.left, node.box.top, outer.x, outer.y);
      // From no_outline_color upwards a colour is no palette index, so it must not reach the
      // lookup.
      if (palette && has_palette_colour(node)) {
        const RGB8 colour = (*palette)[node.color()];
        label += formatted(",(%d,%d,%d)", colour.red, colour.green, colour.blue);
      }
      plot_polygon(node, window, pen);
      window.text_color(pen);
      window.text(node.box.min_corner(), label);
    }
    plot_labelled(window, node.children, colour_outlines, palette);
  }
}

}  // namespace

void display_color_parse(ImageSize page, const POLY_BASE_LIST* tree, const POLY_BASE_LIST* colour_outlines,
                         const Palette* palette) {
  // One pixel more each way, so that a line at x equal to the page width still falls inside.
  MANWIN window("color parse", {0, 0, page.width + 1, page.height + 1});
  window.text_size(16);
  if (tree) plot_labelled(window, *tree, false, nullptr);
  if (colour_outlines) plot_labelled(window, *colour_outlines, true, palette);
  window.update();
}

void make_edge_map(const CImage& map, const CImage& page) {
  constexpr int cell_side = 8;
  constexpr int mark = 2;
  CImage picture;
  if (!picture.ConvertImageArea(page, 8)) return;
  for (int y = 0; y < picture.height(); ++y) {
    for (int x = 0; x < picture.width(); ++x) {
      // Map cell 10 covers pixels 80 to 87. The sum wraps in 8 bits: black 0 becomes 2 and white
      // 255 becomes 1, so ink and paper in a marked cell stay distinct and take the two palette
      // entries set below.
      if (map.GetPixel(x / cell_side, y / cell_side) == colour_edge_cell) picture.row(y)[x] += mark;
    }
  }
  Palette palette = grey_ramp();
  palette[(255 + mark) % 256] = {255, 255, 0};
  palette[mark] = {0, 0, 255};
  display_pixels_image(picture, &palette, "edge_map");
}

}  // namespace zelk
