#include "engine/colour/parse/colour_outlines.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/colour/colour_debug.h"
#include "engine/colour/colour_distance.h"
#include "engine/colour/parse/box_regions.h"
#include "engine/colour/parse/colour_tree.h"
#include "engine/geometry/outline/chain_outline.h"
#include "host/image/contour_tracer.h"

namespace zelk {
namespace {

// The area of the smallest colour region, in square inches.
FLOAT_THRESHOLD cpparse_minareafactor{"cpparse_minareafactor", 0.2f};
// A region is wider than this, and thicker on average; in pixels of the index image.
INT_THRESHOLD cpparse_minsize{"cpparse_minsize", 4};
// And it is higher than this.
INT_THRESHOLD cpparse_minheight{"cpparse_minheight", 4};
// Two elements of a texture are closer in colour than this.
INT_THRESHOLD cpparse_texturecolordist{"cpparse_texturecolordist", 500};

struct ColourParseLimits {
  explicit ColourParseLimits(Resolution dpi)
      : min_area(static_cast<int>(static_cast<float>(dpi.y) * (static_cast<float>(dpi.x) * cpparse_minareafactor))),
        long_side(dpi.x / 2) {}

  static bool is_sliver(const I2BOX& box) {
    return box.width() <= cpparse_minsize || box.height() <= cpparse_minheight;
  }

  bool is_large(const POLY_BASE& outline) const {
    const int area = std::abs(outline.area);
    return area > min_area && !is_sliver(outline.box) &&
           4 * std::int64_t{area} > std::int64_t{cpparse_minsize} * outline.outer_perimeter();
  }
  bool is_long(const I2BOX& box) const {
    return (box.width() >= long_side && box.height() > cpparse_minheight) ||
           (box.height() >= long_side && box.width() > cpparse_minsize);
  }
  // Tells most outlines, the letters, apart before they are built.
  bool might_stay(const I2BOX& box) const { return is_long(box) || box.area() > min_area; }

  int min_area;
  int long_side;
};

std::unique_ptr<POLY_VECT> trace_color_contour(ColourSegment& segment) {
  // The host walks the other way round, and numbers the directions differently.
  std::ranges::reverse(segment.steps);
  for (std::uint8_t& step : segment.steps) step = static_cast<std::uint8_t>(3 - step);
  POLY_STEP chain;
  chain.setup(I2COORD(segment.start_x, segment.start_y), segment.steps);
  chain.set_color(segment.colour);
  auto polygon = std::make_unique<POLY_VECT>();
  polygon->setup(chain, 1);
  return polygon;
}

void reverse_poly_vect(POLY_VECT& polygon) {
  std::vector<I2COORD> corners = polygon.vertices();
  std::reverse(corners.begin() + 1, corners.end());
  polygon.setup_from_vertices(corners);
}

// The page is a hole that holds the outlines. With `limits`, small ones are left out with all that lies in them.
std::unique_ptr<POLY_VECT> trace_colour_areas(const CImage& indexes, const ColourParseLimits* limits) {
  auto root = std::make_unique<POLY_VECT>();
  root->setup(indexes.width() - 1, indexes.height() - 1);
  reverse_poly_vect(*root);

  std::vector<POLY_BASE*> traced;
  ImageSegmentColor(indexes, to_rect(root->box), [&](ColourSegment& segment) {
    POLY_BASE* parent = segment.parent < 0 ? root.get() : traced[segment.parent];
    traced.push_back(nullptr);
    if (!parent || (limits && !limits->might_stay(to_box(segment.box)))) return true;
    std::unique_ptr<POLY_VECT> outline = trace_color_contour(segment);
    if (!limits || limits->is_large(*outline) || limits->is_long(outline->box)) {
      traced.back() = parent->add_child(std::move(outline));
    }
    return true;
  });
  return root;
}

// The tracer gives a hole the colour that surrounds it.
void color_holes_by_content(POLY_BASE& node) {
  for (POLY_BASE& child : node.children) color_holes_by_content(child);
  if (node.area >= 0) return;
  const std::optional<int> content = prevailing_child_colour(node, /*with_boxes=*/true);
  node.set_color(content.value_or(node.color()));
  node.set_custom_flag(POLY_CUSTOM::texture_element, !content);
}

void keep_large_color_outlines(POLY_BASE& node, const ColourParseLimits& limits) {
  node.children.erase_if([&](const POLY_BASE& child) { return !limits.is_large(child); });
  for (POLY_BASE& child : node.children) keep_large_color_outlines(child, limits);
}

// A gradient is drawn as many stripes of one size, each close in colour to the one before; they are no boxes.
bool is_textured_outline(const POLY_BASE& node, const Palette& palette) {
  constexpr int min_side = 11;
  constexpr int min_stripes = 11;
  if (node.box.width() < min_side || node.box.height() < min_side) return false;

  const int tolerance = node.box.width() / 10;
  int elements = 0, like_in_width = 0, like_in_height = 0, like_in_colour = 0;
  I2COORD previous_size;
  int previous_colour = node.color();
  for (const POLY_BASE& child : node.children) {
    if (child.area < 0) continue;
    ++elements;
    like_in_width += std::abs(child.box.width() - previous_size.x) < tolerance;
    like_in_height += std::abs(child.box.height() - previous_size.y) < tolerance;
    like_in_colour += previous_colour < no_outline_color &&
                      color_distance(palette[previous_colour], palette[child.color()]) < cpparse_texturecolordist;
    previous_size = child.box.size();
    previous_colour = child.color();
  }
  const bool gradient = elements >= min_stripes && elements > tolerance / 3 && like_in_colour > elements / 3 &&
                        std::max(like_in_width, like_in_height) > elements / 2;
  const bool tiled = elements > tolerance && std::min(like_in_width, like_in_height) > 3 * elements / 4;
  return gradient || tiled;
}

void dissolve_textures(POLY_BASE& root, const Palette& palette) {
  for_each_in_tree(root, [&](POLY_BASE& node) {
    if (!is_textured_outline(node, palette)) return;
    for (POLY_BASE& child : node.children) {
      if (child.area >= 0) child.set_custom_flag(POLY_CUSTOM::texture_element);
    }
  });
  dissolve_below(root, [](POLY_BASE& node) {
    const bool is_element = node.area > 0 && node.custom_flag(POLY_CUSTOM::texture_element);
    if (is_element) node.parent->set_color(node.color());
    return is_element;
  });
}

void holes_to_regions(POLY_BASE& root) {
  for_each_in_tree(root, [](POLY_BASE& node) {
    if (node.area >= 0) return;
    reverse_poly_vect(*node.as<POLY_VECT>());
    node.set_custom_flag(POLY_CUSTOM::was_hole);
  });
}

}  // namespace

std::unique_ptr<POLY_VECT> make_color_outlines(const IndexImage& image, CImage* edges, ColourOrigin origin) {
  if (cpparse_saveedgeimage) save_pixels_image(image.indexes, &image.palette, "filter.png");
  const ColourParseLimits limits(image.indexes.resolution());
  // In a dithered palette image only the small outlines tell the colour of a hole.
  const bool keep_small = origin.paletted && !origin.textual_pdf;
  std::unique_ptr<POLY_VECT> root = trace_colour_areas(image.indexes, keep_small ? nullptr : &limits);

  color_holes_by_content(*root);
  if (origin.textual_pdf) {
    dissolve_textures(*root, image.palette);
  } else {
    keep_large_color_outlines(*root, limits);
  }
  holes_to_regions(*root);
  classify_color_regions(*root, edges);
  tidy_color_regions(*root, origin.textual_pdf);
  return root;
}

void scale_color_outlines(POLY_BASE& root, float factor) {
  if (factor == 1) return;
  for_each_in_tree(root, [&](POLY_BASE& node) {
    POLY_VECT& polygon = *node.as<POLY_VECT>();
    std::vector<I2COORD> corners = polygon.vertices();
    for (I2COORD& corner : corners) corner = (F4COORD(corner) * factor).truncated();
    polygon.setup_from_vertices(corners);
  });
}

}  // namespace zelk
