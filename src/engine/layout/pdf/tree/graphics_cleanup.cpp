// Joining leaves graphics that overlap or lie in each other, and the cell map makes one of every speck and of every
// dashed line. Each would become a zone of its own.
#include "engine/layout/pdf/tree/graphics_cleanup.h"

#include <algorithm>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/region/region_tree.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "host/base/arithmetic.h"
#include "host/base/threshold.h"

namespace zelk {
namespace {

// Two graphics are merged when they share more than this of either's area.
DOUBLE_THRESHOLD pparse_PDF_groverlapratio{"pparse_PDF_groverlapratio", 0.3};

constexpr int highest_dash_strip = 29;
constexpr int shortest_dash_strip = 151;
constexpr int min_dash_count = 5;
constexpr int max_tiny_graphic = 100;

// Looks only at the siblings after `graphic`, so a find can be taken out of the list without
// disturbing a loop that stands on `graphic`.
POLY_REGN* find_overlapping_graphic(POLY_REGN& graphic) {
  for (POLY_BASE* node = next_in_list<POLY_BASE>(&graphic); node; node = next_in_list(node)) {
    if (!node->box.overlaps(graphic.box) || !is_found_graphic(*node)) continue;
    // Areas carry a sign, hence the absolute values. Measuring against the smaller one lets a
    // small graphic that lies mostly on a large one be merged: with areas of 1000 and 200, a
    // little over 60 shared is enough.
    const int smaller_area = std::min(std::abs(graphic.area), std::abs(node->area));
    const int shared_area = std::abs(graphic.intersect(*node->as<POLY_REGN>()));
    if (static_cast<float>(shared_area) > dblmuldbl(pparse_PDF_groverlapratio, smaller_area))
      return node->as<POLY_REGN>();
  }
  return nullptr;
}

// The rectangles of both shapes are turned into one outline, which replaces that of `graphic`; if
// none comes out, `graphic` keeps its own. `other` is destroyed on return, so its children and
// ruling lines have to be moved over first.
void merge_into(POLY_REGN& graphic, std::unique_ptr<POLY_REGN> other) {
  std::vector<I2BOX> boxes;
  for (const POLY_REGN* region : {&graphic, other.get()}) {
    for (const tagRECT& rect : Poly2Shape(*region)) boxes.push_back(to_box(rect));
  }
  const POLY_BASE_LIST shapes = boxarray_to_tree(boxes);
  if (!shapes.empty()) graphic.setup_shape(*shapes.front()->as<POLY_REGN>());
  move_children_and_rule_lines(*other, graphic);
}

bool is_dash_strip(const POLY_BASE& node) {
  return is_graphic_region(node) && node.box.height() <= highest_dash_strip &&
         node.box.width() >= shortest_dash_strip &&
         std::ranges::count_if(node.children, &POLY_BASE::is_step) >= min_dash_count;
}

// The strip must hold at least one stroke, or the averages below would divide by zero;
// is_dash_strip() sees to that by asking for five. The line runs through the middle of the strip's
// height.
std::unique_ptr<RULE_LINE> rule_line_from_dashes(POLY_BASE& strip) {
  const float y = static_cast<float>(strip.box.top + strip.box.bottom) / 2;
  auto line = std::make_unique<RULE_LINE>(POLY_SHAPE::horizontal_line, F4COORD(strip.box.left, y),
                                          F4COORD(strip.box.right, y), 0.0f);
  int widths = 0;
  int heights = 0;
  for (POLY_STEP& dash : only<POLY_STEP>(strip.children)) {
    widths += dash.box.width();
    heights += dash.box.height();
    dash.set_flag(POLY_FLAGS::rule_piece);
    // The line only points to its strokes. They stay owned by the strip's child list and must be
    // moved, not deleted, when the strip goes.
    line->members.push_back(&dash);
    ++line->dash_count;
  }
  const int thickness = heights / line->dash_count;
  line->box = strip.box;
  line->width = static_cast<float>(thickness);
  line->dash_length = widths / line->dash_count;
  // Strokes of 20 by 4 are dashes, since 8 < 20. Strokes of 5 by 4 are dots, since 8 is not below
  // 5.
  line->dash_kind = 2 * thickness < line->dash_length ? DashKind::dashed : DashKind::dotted;
  return line;
}

// Specks far apart may have been bridged on the cell map.
bool is_tiny_graphic(const POLY_BASE& node) {
  // A node without a parent is refused because remove_tiny_graphics() hands what it rescues to the
  // parent.
  if (!node.parent || !is_found_graphic(node)) return false;
  if (node.box.area() <= max_tiny_graphic) return true;
  int ink = 0;
  for (const POLY_BASE& child : node.children) ink += child.is_step() ? std::abs(child.area) : child.box.area();
  // A graphic without children would have an ink of zero, so it is judged by its box alone.
  return !node.children.empty() && ink <= max_tiny_graphic;
}

// Ruling lines and regions are pointed to from elsewhere, and a region may hold a letter.
void rescue_lines_and_regions(POLY_BASE& node, POLY_BASE& heir) {
  // What is kept is taken out with its whole subtree before the descent, so the recursion goes
  // only through nodes that are about to be deleted.
  POLY_BASE_LIST kept =
      node.children.extract_if([](const POLY_BASE& child) { return child.is_region() || is_rule_outline(child); });
  adopt_nodes(heir, kept);
  for (POLY_BASE& child : node.children) rescue_lines_and_regions(child, heir);
}

}  // namespace

void merge_overlapping_graphics(POLY_BASE_LIST& nodes) {
  for (POLY_BASE& node : nodes) {
    // Other nodes are searched first, to any depth, but what lies within a graphic is left alone.
    if (!is_graphic_region(node)) merge_overlapping_graphics(node.children);
    if (!is_found_graphic(node)) continue;
    // A merge changes the shape, and with it what overlaps, so the search starts again after each
    // one until nothing is found.
    POLY_REGN& graphic = *node.as<POLY_REGN>();
    while (POLY_REGN* other = find_overlapping_graphic(graphic)) merge_into(graphic, take_from_list(other));
  }
}

void flatten_nested_graphics(POLY_BASE_LIST& nodes, POLY_REGN* container) {
  // There is no step in the loop head, because erasing already moves the iterator on.
  for (auto node = nodes.begin(); node;) {
    const bool is_graphic = is_graphic_region(*node);
    if (is_graphic && container) {
      move_children_and_rule_lines(*node, *container);
      node.erase();
    } else {
      // A graphic in a box or a text that lies in a graphic stays one of its own.
      POLY_REGN* passed_on = node->is_step() ? container : nullptr;
      // A graphic becomes the container for what it holds, and an outline hands on the one it was
      // given.
      flatten_nested_graphics(node->children, is_graphic ? node->as<POLY_REGN>() : passed_on);
      ++node;
    }
  }
}

void lift_regions_out_of_outlines(POLY_BASE_LIST& nodes) {
  for (POLY_BASE* node : nodes.pointers()) {
    // Children go first, so a region buried in several outlines climbs one level with each return.
    // From an outline within an outline it moves to the outer one, whose own turn then lifts it
    // out.
    lift_regions_out_of_outlines(node->children);
    if (!node->parent || (!node->is_step() && !has_region_type(node, REGN_TYPE::TEXT))) continue;
    POLY_BASE_LIST regions = node->children.extract_if([](const POLY_BASE& child) { return child.is_region(); });
    adopt_nodes(*node->parent, regions);
  }
}

void dash_strips_to_rule_lines(POLY_BASE_LIST& nodes) {
  for (POLY_BASE* node : nodes.pointers()) {
    // The line needs a region to belong to. A strip with none around it is treated like an
    // ordinary node.
    POLY_REGN* around = is_dash_strip(*node) ? enclosing_region(*node) : nullptr;
    if (around) {
      // The line is built from the strip's children, so it has to be made before they move. They
      // then live on in the surrounding region, which keeps the line's pointers to them valid, and
      // only the emptied strip is erased.
      around->lines.push_back(rule_line_from_dashes(*node));
      move_children_and_rule_lines(*node, *around);
      nodes.erase(node);
    } else {
      dash_strips_to_rule_lines(node->children);
    }
  }
}

void remove_tiny_graphics(POLY_BASE_LIST& nodes) {
  for (POLY_BASE* node : nodes.pointers()) {
    if (is_tiny_graphic(*node)) {
      // Rescue comes before the erase, which deletes whatever is still in the subtree.
      rescue_lines_and_regions(*node, *node->parent);
      nodes.erase(node);
    } else {
      remove_tiny_graphics(node->children);
    }
  }
}

}  // namespace zelk
