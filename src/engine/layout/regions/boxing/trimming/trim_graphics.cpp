/*
 * Merges graphics into the larger ones that own them. For each region in page.other that has
 * children, find_owning_graphic() names an owner, and in doing so cuts bands and moves limits even
 * if no merger follows. After a merger the owner is shaped anew from its bands and may fall into
 * several regions. These are put in the list behind the current place, so the same walk comes to
 * them later.
 */
#include "engine/layout/regions/boxing/trimming/trim_graphics.h"

#include <algorithm>
#include <cstdlib>

#include "engine/geometry/region/region_tree.h"
#include "engine/layout/records/region_lines.h"
#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/boxing/bands.h"
#include "engine/layout/regions/boxing/boxing_debug.h"
#include "engine/layout/regions/boxing/trimming/graphic_owner.h"
#include "engine/layout/regions/rebox.h"

namespace zelk {
namespace {

constexpr int max_measured_outlines = 50000;

bool bands_come_within(const POLY_REGN& a, const POLY_REGN& b, int distance) {
  return std::ranges::any_of(a.textlines, [&](const TEXT_LINE& band) {
    return std::ranges::any_of(b.textlines,
                               [&](const TEXT_LINE& other) { return band.box.distance(other.box) <= distance; });
  });
}

bool may_absorb(const POLY_REGN& owner, const POLY_REGN& region, int dpi) {
  // The owner must be strictly larger, so two graphics of equal size cannot absorb each other. The
  // distance of `dpi` pixels is one inch.
  return is_free_graphic(owner) && !is_forced_graphic(region) && !region.region_flag(REGN_FLAGS::vertical_text) &&
         std::abs(owner.area) > std::abs(region.area) && bands_come_within(owner, region, dpi);
}

// The graphic keeps the first piece that its bands form; the others become regions, listed after `place`.
void reshape_from_bands(POLY_REGN& graphic, POLY_BASE_IIT place) {
  slice_overlapping_lines(graphic);
  sort_region_lines(graphic.textlines);
  POLY_BASE_LIST pieces = boxarray_to_tree(line_boxes(graphic));
  // Without any band boxes the graphic keeps the shape it has.
  if (pieces.empty()) return;
  show_split_graphic(pieces);
  graphic.setup_shape(*pieces.pop_front()->as<POLY_VECT>());
  for (const POLY_VECT& piece : only<POLY_VECT>(pieces)) {
    POLY_REGN& part = add_sibling_region(graphic);
    part.setup_shape(piece);
    // Moves the new region to the front of the parent's children.
    graphic.parent->children.push_front(take_from_list(&part));
    place.append_after(&part);
    part.set_region_flag(REGN_FLAGS::absorbed_others);
    graphic.set_region_flag(REGN_FLAGS::absorbed_others);
  }
}

}  // namespace

bool boxize_regions_trimgr(const TidyPage& page) {
  bool absorbed = false;
  for (POLY_BASE_IIT it = page.other.begin(); it;) {
    POLY_REGN& region = region_at(it);
    // A region without children is never absorbed, and its siblings' bands are left alone.
    POLY_REGN* owner = region.children.empty() ? nullptr : find_owning_graphic(region, page);
    if (!owner || !may_absorb(*owner, region, page.dpi)) {
      ++it;
      continue;
    }
    owner->append_regn(region);
    reshape_from_bands(*owner, it);
    note_many_outlines(*owner);
    // Comes last, because reshape_from_bands() still needs the iterator as the place for new
    // pieces. Removal also moves the walk on, so there is no step forward here.
    take_from_list(it.remove());
    absorbed = true;
  }
  return absorbed;
}

void note_many_outlines(POLY_REGN& region) {
  if (count_subtree_nodes(region) > max_measured_outlines) region.set_region_flag(REGN_FLAGS::many_outlines);
}

}  // namespace zelk
