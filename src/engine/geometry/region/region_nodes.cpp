// Where operations on the outline tree meet regions.

#include "engine/geometry/outline/region_nodes.h"

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"

namespace zelk {
namespace {

// Answers small questions about a node that may be a region or a traced outline, and copies a
// region's outlines into a plain outline tree. For that, setup_with_children asks chain_outline_of
// for the outline of each child, hangs a copy under the receiver through append_copy, and recurses
// where the child is a region.
POLY_STEP& append_copy(POLY_STEP& parent, const POLY_STEP& source) {
  auto owned = std::make_unique<POLY_STEP>();
  POLY_STEP& copy = *owned = source;
  parent.children.push_back(std::move(owned))->set_parent(&parent);
  return copy;
}

}  // namespace

const POLY_STEP* chain_outline_of(const POLY_BASE& node) {
  const auto* region = node.as<POLY_REGN>();
  return region ? region->outline.get() : node.as<POLY_STEP>();
}

int region_own_area(const POLY_BASE& region) {
  // The node must be a region, as the cast is used without a test.
  switch (region.as<POLY_REGN>()->type) {
    case REGN_TYPE::TABL:
    case REGN_TYPE::BOXR:
    case REGN_TYPE::CELL:
    case REGN_TYPE::CTAB:
      return region.is_hole() ? -region.area : region.area;
    case REGN_TYPE::CONT:
      return region.area;
    default:
      return 0;
  }
}

bool has_fixed_box(const POLY_BASE& node) {
  const auto* region = node.as<POLY_REGN>();
  return region && region->region_flag(REGN_FLAGS::from_zone);
}

std::unique_ptr<POLY_BASE> copy_region(const POLY_BASE& region) {
  auto copy = std::make_unique<POLY_REGN>();
  copy->setup(*region.as<POLY_REGN>());
  return copy;
}

void POLY_STEP::setup_with_children(POLY_REGN& source) {
  for (POLY_BASE* child : source.children.pointers()) {
    POLY_REGN* region = child->as<POLY_REGN>();
    if (const POLY_STEP* outline = chain_outline_of(*child)) {
      POLY_STEP& copy = append_copy(*this, *outline);
      if (region) copy.setup_with_children(*region);
    } else if (region) {
      // A region without an outline is not copied: its children move here and it is erased, so the
      // source changes. Parents are set first, because the splice empties region->children.
      for (POLY_BASE& grandchild : region->children) grandchild.set_parent(this);
      children.splice_back(region->children);
      source.children.erase(region);
    }
  }
}

}  // namespace zelk
