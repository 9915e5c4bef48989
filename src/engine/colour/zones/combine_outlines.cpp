// Each colour outline, inner ones first, sinks into the region tree until it meets a region of its own shape or the
// level at which regions lie inside it.
#include "engine/colour/zones/combine_outlines.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/colour/parse/colour_tree.h"
#include "engine/colour/zones/shape_overlap.h"
#include "engine/geometry/region/region.h"

namespace zelk {
namespace {

// The share of the smaller shape that must be covered, and how alike two shapes must be to be the same.
FLOAT_THRESHOLD cpparse_combine_overlap{"cpparse_combine_overlap", 0.9f};
// A shape this much smaller than the other needs only the next share covered.
FLOAT_THRESHOLD cpparse_combine_arearatio{"cpparse_combine_arearatio", 0.15f};
FLOAT_THRESHOLD cpparse_combine_cover{"cpparse_combine_cover", 0.5f};

ShapeOverlap overlap_of_polygons(const POLY_VECT& a, const POLY_VECT& b) { return {a.intersect(b), a.area, b.area}; }

// Nodes that have a colour keep it and pass that on.
void recolor_subtree(POLY_BASE& node, int colour) {
  if (node.is_step()) return;
  if (node.color() == no_outline_color) node.set_color(colour);
  for (POLY_BASE& child : node.children) {
    if (child.color() == no_outline_color) recolor_subtree(child, node.color());
  }
}

bool holds_only_text(const POLY_REGN& region) {
  if (region.type == REGN_TYPE::TEXT) return true;
  const POLY_REGN* child = outline_cast<POLY_REGN>(region.children.front());
  return child && region.children.has_one_member() && child->type == REGN_TYPE::TEXT && child->box == region.box;
}

// An outline that is mostly filled by other colours may be a mere frame, whose colour is not the region's ground.
void color_matched_region(POLY_REGN& region, const POLY_VECT& outline) {
  constexpr double ample_share = 0.3;
  constexpr int ample_area_per_perimeter = 20;
  std::int64_t bare_area = std::abs(outline.area);
  std::int64_t perimeter = outline.outer_perimeter();
  for (const POLY_BASE& child : outline.children) {
    if (child.color() == outline.color() || is_colour_box(child)) continue;
    bare_area -= std::abs(child.area);
    perimeter += child.outer_perimeter();
  }
  const bool broad = bare_area >= ample_area_per_perimeter * perimeter && !holds_only_text(region);
  if (broad || static_cast<double>(bare_area) > ample_share * std::abs(outline.area)) {
    recolor_subtree(region, outline.color());
  }
}

bool has_telling_shape(const POLY_VECT& node) {
  using enum REGN_TYPE;
  const POLY_REGN* region = node.as<POLY_REGN>();
  return !region || (region->type != NONB && region->type != CTAB && region->type != CGRR && region->type != CCOLR);
}

class OutlinePlacer {
 public:
  OutlinePlacer(const POLY_VECT& outline, POLY_BASE_ILIST& other_regions, bool textual_pdf)
      : outline_(outline),
        other_regions_(other_regions),
        textual_pdf_(textual_pdf),
        wants_region_(is_colour_box(outline) && !outline.flag(POLY_FLAGS::decomposed)) {}

  // `holder` has the siblings for its children; it is null at the top of the tree.
  bool place_color_outline(POLY_BASE_LIST& siblings, POLY_BASE* holder) {
    if (siblings.empty()) return false;
    std::vector<POLY_VECT*> matches;
    bool overlaps_any = false;
    bool last_is_same_shape = false;
    for (POLY_VECT& node : only<POLY_VECT>(siblings)) {
      const Relation relation = relate(node);
      overlaps_any |= relation != Relation::apart;
      if (relation == Relation::holds_outline && place_color_outline(node.children, &node)) return true;
      if (relation == Relation::partly && matches.empty()) place_color_outline(node.children, &node);
      if (relation != Relation::same_shape && relation != Relation::inside_outline) continue;
      matches.push_back(&node);
      last_is_same_shape = relation == Relation::same_shape;
    }
    if (overlaps_any && matches.empty()) return false;
    if (matches.size() != 1 || !last_is_same_shape) return enclose(matches, holder);
    take_for_outline(*matches.front());
    return true;
  }

 private:
  enum class Relation { apart, grazing, partly, holds_outline, inside_outline, same_shape };

  Relation relate(const POLY_VECT& node) const {
    constexpr float grazing_cover = 0.1f;
    const ShapeOverlap overlap = overlap_of_polygons(node, outline_);
    if (overlap.shared == 0) return Relation::apart;
    if (!overlap.is_strong(cpparse_combine_overlap, cpparse_combine_arearatio, cpparse_combine_cover)) {
      return overlap.cover() > grazing_cover ? Relation::partly : Relation::grazing;
    }
    const bool node_is_larger = std::abs(node.area) > std::abs(outline_.area);
    if (overlap.likeness() < min_likeness(overlap) || !has_telling_shape(node)) {
      return node_is_larger ? Relation::holds_outline : Relation::inside_outline;
    }
    const POLY_VECT* outer = outline_cast<POLY_VECT>(outline_.parent);
    const bool outer_fits_better =
        node_is_larger && outer && overlap.likeness() < overlap_of_polygons(node, *outer).likeness();
    return outer_fits_better ? Relation::holds_outline : Relation::same_shape;
  }

  // The shapes of a rendered page are exact, and large ones that differ by a margin are meant to.
  float min_likeness(const ShapeOverlap& overlap) const {
    constexpr float strictest = 0.94f;
    constexpr float pixels_per_likeness = 1e7f;
    if (!textual_pdf_) return cpparse_combine_overlap;
    return std::min(strictest, cpparse_combine_overlap + overlap.smaller / pixels_per_likeness);
  }

  void take_for_outline(POLY_VECT& node) {
    const bool was_box = is_colour_box(node);
    node.set_custom_word(outline_.custom_flag());
    if (was_box) node.set_custom_flag(POLY_CUSTOM::color_box);
    POLY_REGN* region = node.as<POLY_REGN>();
    if (!region) return;
    color_matched_region(*region, outline_);
    // A tint comes out of thresholding as noise.
    if (wants_region_ && region->type == REGN_TYPE::NOIS && !has_forced_content(*region))
      region->type = REGN_TYPE::BOXR;
    if (region->type != REGN_TYPE::TEXT && !other_regions_.contains(region)) other_regions_.push_back(region);
  }

  bool enclose(const std::vector<POLY_VECT*>& nodes, POLY_BASE* holder) {
    if (wants_region_ && !holder) return false;
    for (POLY_VECT* node : nodes) recolor_subtree(*node, outline_.color());
    if (!wants_region_) return !nodes.empty();

    POLY_REGN& container = append_to_node(*holder, make_colour_container(outline_));
    for (POLY_VECT* node : nodes) move_under(container, *node);
    const POLY_REGN* outer = holder->as<POLY_REGN>();
    const bool outside_graphics = outer && outer->type != REGN_TYPE::GRPH && outer->type != REGN_TYPE::PICT;
    if (nodes.size() == 1 || outside_graphics) other_regions_.push_back(&container);
    return true;
  }

  const POLY_VECT& outline_;
  POLY_BASE_ILIST& other_regions_;
  const bool textual_pdf_;
  const bool wants_region_;  // a box that has not become a zone already
};

void place_color_outlines(POLY_BASE_LIST& tree, POLY_BASE_ILIST& other_regions, bool textual_pdf,
                          const POLY_BASE_LIST& outlines) {
  for (const POLY_BASE& node : outlines) {
    place_color_outlines(tree, other_regions, textual_pdf, node.children);
    if (const POLY_VECT* outline = node.as<POLY_VECT>()) {
      OutlinePlacer(*outline, other_regions, textual_pdf).place_color_outline(tree, nullptr);
    }
  }
}

}  // namespace

void combine_parser_outlines(POLY_BASE_LIST& tree, POLY_BASE_ILIST& other_regions, bool textual_pdf,
                             POLY_BASE_LIST& colour_outlines) {
  place_color_outlines(tree, other_regions, textual_pdf, colour_outlines);
  colour_outlines.clear();
}

}  // namespace zelk
