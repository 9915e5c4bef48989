/*
 * Builds one-bit images from text art or boxes, traces them into a tree under a page region, and
 * draws trees back into images. The tree's constructor makes the page first, then adds the
 * outlines, and sets the levels last because they depend on the finished nesting.
 */
#include "tests/support/outline_trees.h"

#include <algorithm>
#include <utility>

#include "engine/geometry/measure/render.h"
#include "engine/geometry/region/trace_page.h"

namespace zelk::test {
namespace {

// A leaf gets 0 and a parent one more than its highest child, so a page holding a ring with one
// hole gets 2, the ring 1 and the hole 0.
int set_levels_below(POLY_BASE& node) {
  int height = 0;
  for (POLY_BASE& child : node.children) height = std::max(height, set_levels_below(child) + 1);
  node.set_levels(height);
  return height;
}

}  // namespace

PIXELS pixels_from_art(const Art& art, int scale) {
  int columns = 0;
  std::vector<I2BOX> inked;
  for (int y = 0; y < std::ssize(art); ++y) {
    // The longest row sets the width; shorter rows end in blank pixels.
    columns = std::max(columns, static_cast<int>(art[y].size()));
    for (int x = 0; x < std::ssize(art[y]); ++x) {
      if (art[y][x] != '.' && art[y][x] != ' ')
        inked.emplace_back(x * scale, y * scale, (x + 1) * scale, (y + 1) * scale);
    }
  }
  return pixels_from_boxes(columns * scale, static_cast<int>(art.size()) * scale, inked);
}

PIXELS pixels_from_boxes(int width, int height, const std::vector<I2BOX>& inked) {
  PIXELS pixels(width, height, 1);
  for (const I2BOX& box : inked) pixels.fill(to_rect(box), 1);
  return pixels;
}

Art art_of(const PIXELS& pixels) {
  Art art(pixels.y_size());
  for (int y = 0; y < pixels.y_size(); ++y) {
    for (int x = 0; x < pixels.x_size(); ++x) art[y] += pixels.is_black(x, y) ? '#' : '.';
  }
  return art;
}

OutlineTree::OutlineTree(PIXELS pixels) : pixels_(std::move(pixels)) {
  make_master_outline(pixels_.x_size(), pixels_.y_size(), list_);
  complete_outline_tree(pixels_, list_);
  set_levels_below(page());
}

std::vector<POLY_STEP*> OutlineTree::outlines() {
  std::vector<POLY_STEP*> found;
  for (POLY_STEP& outline : only<POLY_STEP>(page().children)) found.push_back(&outline);
  // Sorting makes the indices of `outline` depend on position and not on the order of tracing.
  std::ranges::stable_sort(found, {}, [](const POLY_STEP* o) { return std::pair(o->box.left, o->box.top); });
  return found;
}

PIXELS render_tree(const POLY_BASE& root, int width, int height) {
  PIXELS pixels(width, height, 1);
  put_contour_tree(root, {0, 0}, pixels);
  fill_contour_image(pixels);
  return pixels;
}

}  // namespace zelk::test
