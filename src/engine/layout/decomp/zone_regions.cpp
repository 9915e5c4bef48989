// A zone's type becomes the parse controls that tell decomposition what to look for in it.

#include "engine/layout/decomp/zone_regions.h"

#include "engine/geometry/region/region.h"
#include "host/services/log.h"

namespace zelk {
namespace {

using enum PARSE_CONTROL;

// Translates a zone's type, or a page descriptor, into a region type with three parse controls,
// and places regions in the tree by what encloses them. Both translations end in set_kind, which
// overwrites type and controls together, so the later call wins. insert_region_in_order types the
// region first and then either hangs it under the first root or descends to the innermost
// enclosing node. add_tree_to_outline sends a whole list down the same path with nesting switched
// off. Ownership moves into the tree, and the raw pointers that come back refer to nodes there.
struct RegionKind {
  REGN_TYPE type;
  PARSE_CONTROL columns;
  PARSE_CONTROL tables;
  PARSE_CONTROL graphics;
};

constexpr RegionKind unread{REGN_TYPE::NOIS, off, off, off};

// Types from 128 upwards are folded into graphic before the switch, so 130 gives GRPH with
// graphics forced. A lower type without a case of its own ends as unread.
RegionKind kind_of(ZONETYPE type) {
  constexpr ZONETYPE first_custom_type{128};
  switch (type >= first_custom_type ? ZONETYPE::graphic : type) {
    case ZONETYPE::text:
    case ZONETYPE::form:
      return {REGN_TYPE::TEXT, forced, off, off};
    case ZONETYPE::table:
      return {REGN_TYPE::TABL, decide, forced, off};
    case ZONETYPE::graphic:
      return {REGN_TYPE::GRPH, off, off, forced};
    case ZONETYPE::automatic:
      return {REGN_TYPE::CONT, decide, decide, decide};
    default:
      return unread;
  }
}

void set_kind(POLY_REGN& region, const RegionKind& kind) {
  region.type = kind.type;
  region.set_parse_controls(kind.columns, kind.tables, kind.graphics);
}

// The none bit is tested first and outranks one. A value with neither bit leaves the choice to
// decomposition.
PARSE_CONTROL control_for(PageDescriptor::Expect expected) {
  const auto includes = [&](PageDescriptor::Expect bit) {
    return (static_cast<int>(expected) & static_cast<int>(bit)) != 0;
  };
  if (includes(PageDescriptor::Expect::none)) return off;
  return includes(PageDescriptor::Expect::one) ? forced : decide;
}

void mark_as_zone(POLY_REGN& region, const ZoneOrigin& zone) {
  set_region_kind_from_zonetype(zone.type, region);
  region.zone_index = zone.user_zone;
  region.character_filter = zone.character_filter;
}

POLY_VECT* first_enclosing(POLY_BASE_LIST& nodes, const POLY_VECT& region) {
  for (POLY_VECT& node : only<POLY_VECT>(nodes)) {
    if (region < node) return &node;
  }
  return nullptr;
}

void take_enclosed(POLY_REGN& region, POLY_BASE_LIST& nodes) {
  POLY_BASE_LIST enclosed =
      nodes.extract_if([&](const POLY_BASE& node) { return node.is_polygon() && *node.as<POLY_VECT>() < region; });
  region.add_children(enclosed);
}

}  // namespace

void set_region_kind_from_zonetype(ZONETYPE type, POLY_REGN& region) {
  set_kind(region, kind_of(type));
  region.set_region_flag(REGN_FLAGS::from_zone);
}

// A form descriptor overrides the other three fields. Unlike the route through the zone type, this
// one leaves the from_zone flag as it was.
void set_region_flags_from_zone(PageDescriptor descriptor, POLY_REGN& region) {
  const PARSE_CONTROL tables = control_for(descriptor.tables);
  if (descriptor.form) {
    set_kind(region, {REGN_TYPE::CONT, off, off, off});
  } else if (tables == forced) {
    set_kind(region, {REGN_TYPE::CONT, decide, off, off});
  } else {
    set_kind(region, {REGN_TYPE::CONT, control_for(descriptor.columns), tables, control_for(descriptor.graphics)});
  }
}

// Each call goes down one level, until no child encloses the region. Only there are the nodes
// within it moved beneath it, so a table that arrives after its inner regions still collects them.
POLY_REGN* nest_region_in_tree(std::unique_ptr<POLY_REGN> region, POLY_BASE& node) {
  if (POLY_VECT* inner = first_enclosing(node.children, *region)) return nest_region_in_tree(std::move(region), *inner);
  take_enclosed(*region, node.children);
  return node.add_child(std::move(region));
}

POLY_REGN* insert_region_in_order(std::unique_ptr<POLY_REGN> region, const ZoneOrigin& zone, POLY_BASE_LIST& tree,
                                  bool flat) {
  mark_as_zone(*region, zone);
  const bool nests =
      !flat && (zone.type == ZONETYPE::table || zone.type == ZONETYPE::automatic || zone.type == ZONETYPE::ignore);
  // This way involves no test of enclosure and moves no other node. An empty tree has no front, so
  // there even a flat region goes on and becomes a root.
  if (!nests && !tree.empty()) return tree.front()->add_child(std::move(region));
  if (POLY_VECT* root = first_enclosing(tree, *region)) return nest_region_in_tree(std::move(region), *root);
  take_enclosed(*region, tree);
  return tree.push_back(std::move(region))->as<POLY_REGN>();
}

void add_tree_to_outline(POLY_BASE_LIST regions, const ZoneOrigin& zone, POLY_BASE_LIST& tree) {
  // The loop runs over pointers because take_from_list removes the region from the list on the
  // way.
  for (POLY_BASE* node : regions.pointers()) {
    POLY_REGN* region = node->as<POLY_REGN>();
    if (!region) continue;
    for (POLY_REGN& hole : only<POLY_REGN>(region->children)) set_kind(hole, unread);
    insert_region_in_order(take_from_list(region), zone, tree, true);
  }
}

std::string dump_region_tree(const POLY_BASE_LIST& tree, int depth) {
  constexpr int indent = 15;

  std::string text;
  for (const POLY_BASE& node : tree) {
    if (const POLY_REGN* region = node.as<POLY_REGN>()) {
      // %X takes an unsigned int, so the address is cut to that width; it serves only to tell
      // regions apart.
      const auto identity = static_cast<unsigned>(reinterpret_cast<std::uintptr_t>(region));
      text.append(indent * depth, ' ');
      text += formatted("%s %X(%d,%d,%d,%d)\n", region_type_name(region->type), identity, node.box.left, node.box.top,
                        node.box.right, node.box.bottom);
    }
    // Nodes that are no regions print nothing but still add a level: a region below an outline
    // below a region is indented by 30 more spaces.
    text += dump_region_tree(node.children, depth + 1);
  }
  return text;
}

}  // namespace zelk
