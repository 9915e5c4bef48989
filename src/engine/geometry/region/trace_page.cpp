// Has the host trace each region's own part of the image, and hangs the contours into the tree.

#include "engine/geometry/region/trace_page.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/image_masks.h"
#include "engine/geometry/region/region.h"
#include "engine/run/global_logger.h"
#include "host/image/contour_tracer.h"
#include "host/image/runs.h"
#include "host/services/files.h"
#include "host/services/log.h"

namespace zelk {
namespace {

// Turns the image into outlines below the given nodes. complete_outline_tree picks the path by
// depth: one bit per pixel goes through trace_bilevel, which handles each node with its child
// regions, and eight bits through trace_colours, which puts the colour patches under the first
// node. Both take their shapes from host callbacks and can leave out what the zone mask excludes.
// Holes that only repeat the boundary of a colour region are removed afterwards by
// remove_region_hole.
ARRAY_THRESHOLD save_image_file_in_cot{"_save_image_file_in_cot"};  // writes a debug file

// The palette index that stands for "not to be parsed".
constexpr int masked_colour = 254;

// How far a traced hole may lie from the polygon that was drawn after it.
constexpr int boundary_tolerance = 8;

// Contours alternate between siblings and inner ones: the loop follows the siblings, the recursion
// goes inward. Pushing to the front reverses the siblings and places them before child regions
// already in the list.
void contour_to_outlines(Contour* first, POLY_BASE& parent) {
  for (Contour* contour = first; contour; contour = contour->next_sibling) {
    auto outline = std::make_unique<POLY_STEP>();
    outline->setup(*contour);
    outline->set_parent(&parent);
    contour_to_outlines(contour->first_inner, *outline);
    parent.children.push_front(std::move(outline));
  }
}

bool wants_outlines(const POLY_VECT& node) {
  const auto* region = node.as<POLY_REGN>();
  // Graphics count only when they are still to be decided; a region forced to be one graphic, with
  // text and tables off, gets no outlines.
  return !region || region->textcol_flag() != PARSE_CONTROL::off || region->table_flag() != PARSE_CONTROL::off ||
         region->graphics_flag() == PARSE_CONTROL::decide;
}

bool fills_its_box(const POLY_VECT& node) {
  // No children, at most four steps and an area equal to the box's mean a plain rectangle, which
  // can be traced straight from the image without a mask.
  return node.children.empty() && node.count <= 4 && std::abs(node.area) == node.box.area();
}

void trace_box(const PIXELS& pixels, POLY_VECT& node) {
  ImageSegmentContour(*pixels.get_cimage(), pixels.black_pixel_value(), to_rect(node.box), [&](Contour& contour) {
    contour_to_outlines(&contour, node);
    return 0;
  });
}

// Calls visit(y, from, to) for every stretch that the mask does not allow.
template <class Visit>
void for_each_excluded_run(const PIXELS& mask, Visit visit) {
  std::vector<PixelRun> runs;
  for (int y = 0; y < mask.y_size(); ++y) {
    runs.clear();
    append_runs(mask.row(y), 0, mask.x_size(), false, runs);
    for (const PixelRun run : runs) visit(y, run.start, run.end);
  }
}

void trace_within_zones(const PIXELS& image, POLY_VECT& node) {
  const std::optional<PIXELS> mask = make_zone_mask(image);
  if (!mask) return trace_box(image, node);

  // White is the opposite of the black bit: 1 when black pixels are 0. Excluded runs are painted
  // with it on a copy, so the caller's image keeps its pixels.
  const bool white = image.black_pixel_value() == 0;
  PIXELS allowed(image.x_size(), image.y_size(), 1, image.x_resolution(), image.y_resolution(), white);
  allowed.paste_in(0, 0, image);
  for_each_excluded_run(*mask, [&](int y, int from, int to) { fill_bits(allowed.row(y), from, to, white); });
  trace_box(allowed, node);
}

void trace_bilevel(const PIXELS& image, POLY_BASE_LIST& nodes, bool use_zones, PIXELS& region_mask) {
  for (POLY_VECT& node : only<POLY_VECT>(nodes)) {
    if (GlobalLogger::enabled()) {
      GlobalLogger::log(
          formatted("block coords: %d, %d, %d, %d\n", node.box.left, node.box.top, node.box.right, node.box.bottom));
    }
    // Children come first because they share region_mask: a nested pass overwrites it, so it may
    // be filled for this node only once they are done. Zones are applied at the top level alone.
    trace_bilevel(image, node.children, false, region_mask);
    if (!wants_outlines(node)) continue;

    if (use_zones) {
      trace_within_zones(image, node);
    } else if (fills_its_box(node)) {
      trace_box(image, node);
    } else {
      make_region_mask(image, node, region_mask);
      trace_box(region_mask, node);
    }
    for (const POLY_REGN& child : only<POLY_REGN>(node.children)) {
      // The hole deleted here is a traced outline, never the region that the loop stands on.
      if (child.region_flag(REGN_FLAGS::color_container)) remove_region_hole(child, node);
    }
  }
}

std::unique_ptr<POLY_STEP> segment_to_outline(ColourSegment& segment) {
  // The host walks the other way round, and numbers the directions differently.
  std::ranges::reverse(segment.steps);
  // Steps 0, 1, 2 are reversed to 2, 1, 0 and then become 1, 2, 3. The segment's own steps are
  // changed in place.
  for (std::uint8_t& step : segment.steps) step = static_cast<std::uint8_t>(3 - step);

  auto outline = std::make_unique<POLY_STEP>();
  outline->setup(I2COORD(segment.start_x, segment.start_y), segment.steps);
  // A hole only holds the patches inside it. In the colour round it, it would be one more box or rule.
  if (!segment.is_hole && segment.colour != masked_colour) {
    outline->set_color(segment.colour);
  } else {
    outline->set_flag(POLY_FLAGS::pattern);
    outline->set_flag(segment.is_hole ? POLY_FLAGS::colorless : POLY_FLAGS::off_palette);
  }
  return outline;
}

void trace_colours(PIXELS& image, POLY_BASE& root, bool use_zones) {
  if (const std::optional<PIXELS> mask = use_zones ? make_zone_mask(image) : std::nullopt) {
    // Runs are half-open, so the filled box is one row high and stops before `to`. The painting
    // stays in the caller's image.
    for_each_excluded_run(*mask, [&](int y, int from, int to) { image.fill({from, y, to, y + 1}, masked_colour); });
  }
  std::vector<POLY_BASE*> traced;
  ImageSegmentColor(*image.get_cimage(), to_rect(root.box), [&](ColourSegment& segment) {
    // A segment names its parent by its position in the order of the callbacks, so each callback
    // must add exactly one entry to `traced`. A negative parent means the root.
    POLY_BASE& parent = segment.parent < 0 ? root : *traced[segment.parent];
    traced.push_back(parent.add_child(segment_to_outline(segment)));
    return true;
  });
}

// The areas differ by no more than a band of the tolerance's width along the shape's boundary.
bool has_area_of(const POLY_BASE& hole, const POLY_BASE& shape) {
  // For a shape of 200 by 100 the band is 2 * 8 * 300 = 4800, so a hole of 16000 matches its 20000
  // and one of 15000 does not.
  const int band = 2 * boundary_tolerance * (shape.box.width() + shape.box.height());
  return std::abs(std::abs(hole.area) - std::abs(shape.area)) <= band;
}

bool repeats_boundary(const POLY_BASE& outline, const POLY_REGN& region, const POLY_BASE& parent) {
  const I2BOX& a = outline.box;
  const I2BOX& b = region.box;
  // The largest of the four side distances counts, so a single side 9 pixels off rules the outline
  // out. A hole that also has about the parent's area is kept, since it cannot be told which of
  // the two it belongs to.
  const int distance = std::max(
      {std::abs(a.left - b.left), std::abs(a.top - b.top), std::abs(a.right - b.right), std::abs(a.bottom - b.bottom)});
  return outline.is_step() && outline.is_hole() && distance <= boundary_tolerance && has_area_of(outline, region) &&
         !has_area_of(outline, parent);
}

}  // namespace

POLY_REGN* make_master_outline(int width, int height, POLY_BASE_LIST& list) {
  // The members are taken out first, so that the page is appended to an empty list and ends up
  // alone in it.
  POLY_BASE_LIST members = std::move(list);
  POLY_REGN* page = make_master_outline(I2BOX(0, 0, width, height), list);
  for (POLY_BASE& member : members) member.set_parent(page);
  page->children.splice_back(members);
  return page;
}

POLY_REGN* make_master_outline(const I2BOX& box, POLY_BASE_LIST& list) {
  return list.begin().append(std::make_unique<POLY_REGN>(box))->as<POLY_REGN>();
}

void complete_outline_tree(PIXELS& image, POLY_BASE_LIST& nodes, bool use_zones) {
  if (!save_image_file_in_cot.empty()) image.write_file(debug_path(save_image_file_in_cot.value()));

  if (image.bits_per_pixel() == 1) {
    PIXELS region_mask;
    trace_bilevel(image, nodes, use_zones, region_mask);
  } else if (image.bits_per_pixel() == 8 && !nodes.empty()) {
    trace_colours(image, *nodes.front(), use_zones);
  }
}

bool remove_region_hole(const POLY_REGN& region, POLY_BASE& node) {
  for (auto child = node.children.begin(); child; ++child) {
    if (repeats_boundary(*child, region, node)) {
      // The search ends with the first match, so the iterator is not used after the erasure. The
      // region's own subtree is skipped below, as its holes belong to its content.
      child.erase();
      return true;
    }
    if (child.get() != &region && remove_region_hole(region, *child)) return true;
  }
  return false;
}

}  // namespace zelk
