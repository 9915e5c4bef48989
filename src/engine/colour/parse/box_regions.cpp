#include "engine/colour/parse/box_regions.h"

#include <algorithm>
#include <array>
#include <cstdlib>
#include <vector>

#include "engine/colour/parse/colour_tree.h"
#include "engine/colour/parse/edge_map.h"
#include "engine/geometry/outline/box_core.h"
#include "engine/geometry/outline/shares.h"
#include "engine/geometry/outline/vertex_polygon.h"

namespace zelk {
namespace {

// The largest notch in the border of a box, as a share of its area.
DOUBLE_THRESHOLD cpparse_boxnotcharea{"cpparse_boxnotcharea", 0.1};

// Letters that touch the border of a tint bite notches out of it; a large bite makes it an L or a U.
bool is_too_large_a_notch(const I2BOX& notch, const I2BOX& box) {
  return (exceeds_share(notch.width(), box.width(), polyvect_box_intrusion_ratio) &&
          exceeds_share(notch.height(), box.height(), polyvect_box_intrusion_ratio)) ||
         exceeds_share(notch.area(), box.area(), cpparse_boxnotcharea);
}

// The vertices that lie along the sides of the polygon's box, when it is box-shaped; the others form its notches.
std::optional<std::vector<I2COORD>> border_of_box_shape(const POLY_VECT& polygon) {
  const I2BOX& box = polygon.box;
  if (box.is_empty()) return std::nullopt;
  const auto margin = [](int size) { return static_cast<int>(dblmuldbl(size, cpparse_boxmargin)) + 1; };
  const I2BOX inner = box_interior(box, {margin(box.width()), margin(box.height())});

  std::vector<I2COORD> border;
  int left = 0, top = 0, right = 0, bottom = 0;
  I2BOX notch;
  for (const auto [vertex, vector] : polygon.edges()) {
    if (inner.left < vertex.x && vertex.x < inner.right && inner.top < vertex.y && vertex.y < inner.bottom) {
      notch |= vertex;
      continue;
    }
    if (!notch.is_unset() && is_too_large_a_notch(notch |= vertex, box)) return std::nullopt;
    notch = {};
    border.push_back(vertex);
    if (vertex.x <= inner.left) left += vector.y;
    if (vertex.y <= inner.top) top -= vector.x;
    if (vertex.x >= inner.right) right -= vector.y;
    if (vertex.y >= inner.bottom) bottom += vector.x;
  }
  const int perimeter = 2 * (box.width() + box.height());
  const bool runs_along_the_sides =
      exceeds_share(std::abs(left + top + right + bottom), perimeter, polyvect_box_perimeter_ratio) &&
      exceeds_share(std::min(std::abs(left), std::abs(right)), box.height(), polyvect_box_side_ratio) &&
      exceeds_share(std::min(std::abs(top), std::abs(bottom)), box.width(), polyvect_box_side_ratio);
  return runs_along_the_sides ? std::optional(border) : std::nullopt;
}

// A box that was a hole takes the colour of what lies in it between any smaller boxes.
void recolor_hole_regions(POLY_BASE& node) {
  for (POLY_BASE& child : node.children) {
    if (is_colour_box(child) && child.custom_flag(POLY_CUSTOM::was_hole)) {
      child.set_color(prevailing_child_colour(child, /*with_boxes=*/false).value_or(child.color()));
    }
    recolor_hole_regions(child);
  }
}

// A tinted panel is traced twice: as a hole in the paper, and as the tint that fills the hole.
void merge_same_color_regions(POLY_BASE& root) {
  dissolve_below(root, [](const POLY_BASE& node) {
    return is_colour_box(node) && is_colour_box(*node.parent) && node.color() == node.parent->color();
  });
}

// The black grid of a drawn table is a box too, but it is only the shell of its cells.
void dissolve_black_region_shells(POLY_BASE& root) {
  constexpr int black_index = 0;
  constexpr std::int64_t cell_percent = 70;
  dissolve_below(root, [](const POLY_BASE& node) {
    if (!is_colour_box(node) || node.color() != black_index) return false;
    std::int64_t cell_area = 0;
    for (const POLY_BASE& child : node.children) cell_area += child.area;
    return std::ranges::all_of(node.children, is_colour_box) && cell_area > cell_percent * node.area / 100;
  });
}

// A box that covers nearly all of the node.
POLY_VECT* filling_child(POLY_BASE& node) {
  constexpr int min_percent = 90;
  POLY_VECT* filling = nullptr;
  int max_area = 0;
  for (POLY_VECT& child : only<POLY_VECT>(node.children)) {
    if (!has_palette_colour(child) || std::abs(child.area) <= max_area) continue;
    max_area = std::abs(child.area);
    const auto [smaller, larger] = std::minmax({std::abs(node.area), max_area});
    if (is_colour_box(child) && std::int64_t{100} * smaller / larger >= min_percent) filling = &child;
  }
  return filling;
}

bool nearly_coincides(const I2BOX& inner, const I2BOX& outer) {
  constexpr int slack = 4;
  const int equal_sides = (inner.left == outer.left) + (inner.top == outer.top) + (inner.right == outer.right) +
                          (inner.bottom == outer.bottom);
  return equal_sides >= 3 && inner.grown(slack, slack).contains(outer);
}

// The blurred rim of a panel has a colour of its own. The panel takes the rim's shape, and the rim goes.
void absorb_filling_region(POLY_BASE& root) {
  dissolve_below(root, [](POLY_BASE& rim) {
    POLY_VECT* filling = is_colour_box(rim) ? filling_child(rim) : nullptr;
    if (!filling || (filling->color() != rim.color() && !nearly_coincides(filling->box, rim.box))) return false;
    filling->setup_shape(*rim.as<POLY_VECT>());
    filling->set_levels(rim.levels);
    filling->set_custom_word(rim.custom_flag());
    return true;
  });
}

}  // namespace

std::optional<int> prevailing_child_colour(const POLY_BASE& node, bool with_boxes) {
  std::array<int, no_outline_color> areas{};
  for (const POLY_BASE& child : node.children) {
    const bool counts = child.area > 0 && has_palette_colour(child) && (with_boxes || !is_colour_box(child));
    if (counts) areas[child.color()] += child.area;
  }
  const auto largest = std::ranges::max_element(areas);
  return *largest > 0 ? std::optional<int>(largest - areas.begin()) : std::nullopt;
}

void classify_color_regions(POLY_BASE& root, CImage* edges) {
  for_each_in_tree(root, [&](POLY_BASE& node) {
    POLY_VECT& polygon = *node.as<POLY_VECT>();
    const std::optional<std::vector<I2COORD>> border = border_of_box_shape(polygon);
    polygon.set_custom_flag(POLY_CUSTOM::color_box, border.has_value());
    if (!border) return;
    if (edges) erase_outline_from_map(polygon, *edges);
    if (std::ssize(*border) < polygon.count) polygon.setup_from_vertices(*border);
  });
}

void tidy_color_regions(POLY_BASE& root, bool textual_pdf) {
  recolor_hole_regions(root);
  merge_same_color_regions(root);
  if (textual_pdf) dissolve_black_region_shells(root);
  absorb_filling_region(root);
}

}  // namespace zelk
