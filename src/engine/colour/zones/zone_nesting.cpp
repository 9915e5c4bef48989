#include "engine/colour/zones/zone_nesting.h"

#include <algorithm>

#include "engine/colour/parse/colour_tree.h"
#include "engine/colour/zones/letter_fit.h"
#include "engine/colour/zones/shape_overlap.h"

namespace zelk {
namespace {

// The share of the smaller box that must be covered for it to belong to the larger; boxes this alike are duplicates.
FLOAT_THRESHOLD cpparse_overlapcover{"cpparse_overlapcover", 0.9f};
// A box this much smaller than the other needs only the next share covered.
FLOAT_THRESHOLD cpparse_overlapsizeratio{"cpparse_overlapsizeratio", 0.15f};
FLOAT_THRESHOLD cpparse_overlaphalfcover{"cpparse_overlaphalfcover", 0.5f};
// Boxes that share no more than this of the smaller one, and of both, are neighbours.
DOUBLE_THRESHOLD cpparse_overlapsmallcover{"cpparse_overlapsmallcover", 0.11};
DOUBLE_THRESHOLD cpparse_overlapsmallshare{"cpparse_overlapsmallshare", 0.05};

ShapeOverlap overlap_of_boxes(const POLY_VECT& a, const POLY_VECT& b) {
  return {(a.box & b.box).area(), a.area, b.area};
}

bool one_belongs_to_the_other(const ShapeOverlap& overlap) {
  return overlap.is_strong(cpparse_overlapcover, cpparse_overlapsizeratio, cpparse_overlaphalfcover);
}
bool are_duplicates(const ShapeOverlap& overlap) { return overlap.likeness() >= cpparse_overlapcover; }

bool overlap_is_flat(const POLY_VECT& a, const POLY_VECT& b) { return a.box.h_overlap(b.box) > a.box.v_overlap(b.box); }

// Parts two rectangles in the middle of their overlap, across its shorter side. Of two that start level, `first`
// keeps the upper or left part.
void part_in_the_middle(POLY_VECT& first, POLY_VECT& second) {
  const bool flat = overlap_is_flat(first, second);
  const auto seen = [flat](const I2BOX& box) { return flat ? box : box.transposed(); };
  const bool in_order = seen(first.box).top <= seen(second.box).top;
  POLY_VECT& upper = in_order ? first : second;
  POLY_VECT& lower = in_order ? second : first;
  const I2BOX above = seen(upper.box);
  const I2BOX below = seen(lower.box);
  const int middle = (above.bottom + below.top) / 2;
  upper.setup(seen({above.left, above.top, above.right, std::min<int>(above.bottom, middle)}));
  lower.setup(seen({below.left, std::clamp<int>(middle + 1, below.top, below.bottom), below.right, below.bottom}));
}

// For two that overlap. True when the zone belongs inside, and has been clipped to lie there.
bool resolve_container_overlap(POLY_VECT& container, POLY_VECT& zone) {
  const ShapeOverlap overlap = overlap_of_boxes(container, zone);
  const bool container_is_larger = container.area > zone.area;
  if (container_is_larger && one_belongs_to_the_other(overlap) && !are_duplicates(overlap)) {
    zone.setup(zone.box & container.box);
    return true;
  }
  if (overlap.cover() > cpparse_overlapsmallcover || overlap.likeness() > cpparse_overlapsmallshare) return false;

  POLY_VECT& smaller = container_is_larger ? zone : container;
  POLY_VECT& larger = container_is_larger ? container : zone;
  if (overlap_is_flat(container, zone)) {
    part_in_the_middle(smaller, larger);
  } else {
    POLY_VECT& left = smaller.box.left <= larger.box.left ? smaller : larger;
    left.setup(I2BOX(left.box.left, left.box.top, std::max(smaller.box.left, larger.box.left), left.box.bottom));
  }
  return false;
}

// For two that overlap. False for a duplicate.
bool resolve_sibling_overlap(POLY_VECT& existing, POLY_VECT& zone, bool may_part) {
  constexpr float whole_cover = 0.999f;
  const ShapeOverlap overlap = overlap_of_boxes(existing, zone);
  if (overlap.cover() >= whole_cover) return true;
  if (one_belongs_to_the_other(overlap)) {
    if (are_duplicates(overlap)) return false;
    (existing.area < zone.area ? existing : zone).setup(existing.box & zone.box);
  } else if (may_part) {
    part_in_the_middle(existing, zone);
  }
  return true;
}

bool sticks_out_of(const POLY_VECT& zone, const POLY_VECT& other) {
  return zone.box.overlaps(other.box) && !other.box.contains(zone.box);
}

// Whether the zone ends up inside the other or beside it.
bool settle_with(POLY_VECT& other, POLY_VECT& zone, bool may_part) {
  return !sticks_out_of(zone, other) || (resolve_sibling_overlap(other, zone, may_part) && !sticks_out_of(zone, other));
}

bool goes_under(POLY_REGN& container, POLY_REGN& zone) {
  if (container.box.contains(zone.box)) return true;
  return !zone.box.contains(container.box) && zone.box.overlaps(container.box) &&
         resolve_container_overlap(container, zone);
}

bool makes_room_in(POLY_REGN& container, POLY_REGN& zone) {
  if (container.children.empty()) return settle_with(container, zone, /*may_part=*/false);
  for (POLY_REGN& sibling : only<POLY_REGN>(container.children)) {
    if (zone.box.contains(sibling.box)) break;
    if (!settle_with(sibling, zone, /*may_part=*/true)) return false;
  }
  return true;
}

}  // namespace

ZoneInsertion insert_color_zone(POLY_REGN& container, std::unique_ptr<POLY_REGN>& zone, const CLetterCont* letters) {
  if (!goes_under(container, *zone)) return ZoneInsertion::outside;
  for (POLY_REGN& inner : only<POLY_REGN>(container.children)) {
    const ZoneInsertion result = insert_color_zone(inner, zone, letters);
    if (result != ZoneInsertion::outside) return result;
  }
  if (!makes_room_in(container, *zone) || zone->box.is_empty()) return ZoneInsertion::rejected;
  if (letters && !fit_region_box_to_letters(*zone, *letters)) return ZoneInsertion::rejected;

  for (POLY_BASE* sibling : container.children.pointers()) {
    if (zone->box.contains(sibling->box)) move_under(*zone, *sibling);
  }
  append_to_node(container, std::move(zone));
  return ZoneInsertion::placed;
}

}  // namespace zelk
