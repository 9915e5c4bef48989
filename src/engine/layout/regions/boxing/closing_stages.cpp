/*
 * Works through the list of non-text regions, whose members also hang in a region tree, so a merge
 * has to update both. Frames are grown over their child regions, then cut back or folded where
 * they cross. Graphics absorb each other by intersection, by crowding, by filling the page or by
 * being stacked. Merging takes entries out of the list during a walk, so the helpers either leave
 * the iterator on the next entry or report back and let the caller start again.
 */
#include "engine/layout/regions/boxing/closing_stages.h"

#include <algorithm>
#include <cstdlib>
#include <vector>

#include "engine/layout/records/region_relations.h"
#include "engine/layout/regions/boxing/bands.h"
#include "engine/layout/regions/boxing/shaping/outline_consolidation.h"
#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// Frames that overlap by no more than this merely share a border.
constexpr int shared_border = 3;
constexpr int min_crowd = 3;
// A region is involved when more than this part of its box is.
constexpr int involvement_divisor = 45;
// Members whose areas add up to 1800 must together overlap the graphic by more than 100.
constexpr int crowd_overlap_divisor = 18;
// How many times its area a graphic may grow by its crowd, and the crowd by being rounded off.
constexpr double max_crowd_growth = 4.0;
constexpr double max_rounding_growth = 2.0;
// Text lies on a graphic when more than this part of it does.
constexpr int text_on_graphic_divisor = 10;

// The caller has already taken the region out of the flat list; this moves its children and takes
// it out of the tree. When one of the two lies within the other, the children go to the region's
// own parent, because the target may be among them and must not become its own parent.
void fold_region_into(POLY_BASE& target, POLY_BASE& region) {
  const bool nested = is_in_subtree(target, region) || is_in_subtree(region, target);
  POLY_BASE& heir = nested && region.parent ? *region.parent : target;
  for (POLY_BASE& child : region.children) child.set_parent(&heir);
  heir.children.splice_back(region.children);
  take_from_list(&region);
}

// The box starts from the frame's present one and is only joined with others, so a frame never
// shrinks here. Children that are not regions have no say.
void grow_frame_to_its_regions(POLY_REGN& frame) {
  I2BOX box = frame.box;
  for (const POLY_REGN& child : only<POLY_REGN>(frame.children)) box |= child.box;
  if (box != frame.box) frame.setup(box);
}

// Moves the side that faces the other box. A box from 50 to 100 beside one from 0 to 52 overlaps
// it by 2 and starts at 52 afterwards. With equal left sides, the right side is cut.
I2BOX cut_back_sideways(I2BOX box, const I2BOX& other) {
  const int overlap = box.h_overlap(other);
  return box.left > other.left ? I2BOX(box.left + overlap, box.top, box.right, box.bottom)
                               : I2BOX(box.left, box.top, box.right - overlap, box.bottom);
}

bool boxes_cross(const I2BOX& a, const I2BOX& b) { return a.overlaps(b) && !a.contains(b) && !b.contains(a); }

// False when the frame at `place` was itself folded away; the walk has then moved on.
bool settle_crossing_frames(POLY_BASE_IIT& place) {
  POLY_REGN& frame = region_at(place);
  const I2BOX box = frame.box;
  for (POLY_BASE_IIT it = std::next(place); it;) {
    // The walk steps on before the other frame is handled, since that frame may be removed from
    // the list below.
    POLY_BASE_IIT at_other = it++;
    POLY_REGN& other = region_at(at_other);
    if (other.type != REGN_TYPE::BOXR || !boxes_cross(other.box, box)) continue;
    // Of two equal areas, the later frame in the list counts as the smaller.
    const bool frame_is_smaller = box.area() < other.box.area();
    const I2BOX small = frame_is_smaller ? box : other.box;
    const I2BOX large = frame_is_smaller ? other.box : box;
    POLY_REGN& smaller = frame_is_smaller ? frame : other;
    if (small.h_overlap(large) <= shared_border) {
      smaller.setup(cut_back_sideways(small, large));
    } else if (small.v_overlap(large) <= shared_border) {
      // Transposing swaps rows and columns, so the sideways cut also serves for a thin overlap in
      // height.
      smaller.setup(cut_back_sideways(small.transposed(), large.transposed()).transposed());
    } else if (frame_is_smaller) {
      // The frame that the caller stands on goes away here, so the walk over its partners has to
      // end at once.
      fold_region_into(other, *place.remove());
      return false;
    } else {
      fold_region_into(frame, *at_other.remove());
    }
  }
  return true;
}

// The contents are joined first, while the region still exists. Removing it leaves the place on
// the following entry, so callers must not step on as well.
void absorb_listed_region(POLY_REGN& graphic, POLY_BASE_IIT& place) {
  graphic.append_regn(region_at(place));
  take_from_list(place.remove());
}

bool may_absorb(const POLY_REGN& graphic, const POLY_REGN& partner) {
  return is_free_graphic(partner) && partner.box.overlaps(graphic.box) && graphic.intersect(partner) != 0 &&
         !is_in_subtree(graphic, partner);
}

bool merge_first_intersecting_pair(POLY_BASE_ILIST& other) {
  // Each pair is looked at once, with the partner later in the list. The search stops after one
  // merge, because the grown graphic may now meet regions that were already passed.
  for (POLY_BASE_IIT first = other.begin(); first; ++first) {
    POLY_REGN& graphic = region_at(first);
    if (!is_free_graphic(graphic)) continue;
    for (POLY_BASE_IIT second = std::next(first); second; ++second) {
      const POLY_REGN& partner = region_at(second);
      if (!may_absorb(graphic, partner)) continue;
      // The partner's boxes must be read before it is absorbed, as it is gone from the list and
      // the tree after that.
      add_boxes_to_outline(graphic, outline_boxes(partner));
      absorb_listed_region(graphic, second);
      return true;
    }
  }
  return false;
}

// A region that encloses the whole area is not involved, so a surrounding frame or background does
// not join a crowd. A box of 9000 must share more than 200 with the area.
bool is_involved_with(const I2BOX& box, const I2BOX& area) {
  return !box.contains(area) && box.overlaps(area) && (box & area).area() > box.area() / involvement_divisor;
}

struct Crowd {
  I2BOX box;
  std::vector<POLY_REGN*> members{};

  void add(POLY_REGN& region) {
    members.push_back(&region);
    box |= region.box;
  }
};

// Without members unless enough regions lie enough on the graphic.
Crowd crowd_around(const POLY_REGN& graphic, const POLY_BASE_ILIST& other) {
  Crowd crowd{graphic.box};
  std::int64_t area = 0;
  std::int64_t overlap = 0;
  for (POLY_REGN& region : only<POLY_REGN>(other)) {
    if (!is_involved_with(region.box, graphic.box)) continue;
    crowd.add(region);
    area += region.area;
    // Intersections may carry a sign, so their absolute values are added up.
    overlap += std::abs(region.intersect(graphic.box));
  }
  const bool is_crowd = std::ssize(crowd.members) >= min_crowd && overlap > area / crowd_overlap_divisor &&
                        crowd.box.area() < max_crowd_growth * graphic.box.area();
  // A failed test gives back a crowd with no members, which is what the caller checks for.
  return is_crowd ? crowd : Crowd{graphic.box};
}

// Adds the small regions that lie across its edge. False when that doubles it.
bool round_off(Crowd& crowd, const TidyPage& page) {
  const int first_area = crowd.box.area();
  // Each added region enlarges the box and may bring others across its edge, so the passes repeat
  // until one adds nothing. An added region lies inside the box from then on and cannot be added
  // twice.
  for (I2BOX before; before != crowd.box;) {
    before = crowd.box;
    for (POLY_BASE_ILIST* list : {&page.other, &page.text}) {
      for (POLY_REGN& region : only<POLY_REGN>(*list)) {
        // Smallness is measured against the area at the start, so the limit does not rise as the
        // crowd grows. With 4000 at the start, only regions below 1000 join, and the result must
        // stay below 8000.
        const bool is_small = region.area < first_area / 4;
        if (is_small && !crowd.box.contains(region.box) && is_involved_with(region.box, crowd.box)) crowd.add(region);
      }
    }
  }
  return crowd.box.area() < max_rounding_growth * first_area;
}

bool take_in_crowd(POLY_REGN& graphic, const TidyPage& page) {
  Crowd crowd = crowd_around(graphic, page.other);
  if (crowd.members.empty() || !round_off(crowd, page)) return false;
  // The graphic becomes a plain box round the whole crowd, and the members then become its
  // children. Members that already share a subtree with it are left where they are.
  graphic.setup(crowd.box);
  for (POLY_REGN* member : crowd.members) {
    if (!is_in_subtree(graphic, *member)) graphic.add_child(take_from_list(member));
  }
  return true;
}

// Pages with user zones are left alone, as is an image without a page. Otherwise the graphics must
// cover more than three quarters: on 1000 by 800 pixels, more than 600000. The product is formed
// in 64 bits so that large images do not overflow it.
bool graphics_fill_page(const PIXELS& image, const POLY_BASE_ILIST& other) {
  if (!image.get_cpage() || image.get_cpage()->UserZoneCount() > 0) return false;
  std::int64_t area = 0;
  for (const POLY_REGN& region : only<POLY_REGN>(other)) area += is_graphic(region) ? region.area : 0;
  return area > std::int64_t{3} * image.x_size() * image.y_size() / 4;
}

void make_page_wide_graphic(const TidyPage& page) {
  auto whole = std::make_unique<POLY_REGN>(I2BOX(0, 0, page.width, page.height), REGN_TYPE::GRPH);

  // Only the children of the old graphics are carried over. The new region then enters both the
  // tree and the flat list.
  for (POLY_BASE& graphic : extract_regions_if(page.other, is_graphic)) {
    whole->add_children(take_from_list(&graphic)->children);
  }
  page.other.push_back(page.tree.push_back(std::move(whole)));
}

// Rows count downwards, so the gap runs from the upper bottom to the lower top. At 300 dpi it must
// be 1 to 59 pixels, and widths of 400 and 600 must share more than 300 columns.
bool is_stacked_under(const POLY_REGN& lower, const POLY_REGN& upper, int dpi) {
  if (!is_graphic(lower) || !upper.parent || lower.parent != upper.parent) return false;
  const int gap = lower.box.top - upper.box.bottom;
  const bool close = gap > 0 && gap < dpi / 5;
  const bool aligned = lower.box.h_overlap(upper.box) > std::max(lower.box.width(), upper.box.width()) / 2;
  if (!close || !aligned) return false;
  // A sibling that touches the joint box without lying inside either graphic, such as a caption
  // between them, prevents the join.
  return std::ranges::none_of(upper.parent->children, [&](const POLY_BASE& node) {
    return node.box.overlaps(upper.box | lower.box) && !upper.box.contains(node.box) && !lower.box.contains(node.box);
  });
}

}  // namespace

void fit_box_regions(POLY_BASE_ILIST& other) {
  for (POLY_BASE_IIT it = other.begin(); it;) {
    const bool is_frame = region_at(it).type == REGN_TYPE::BOXR;
    if (is_frame) grow_frame_to_its_regions(region_at(it));
    // When the frame itself was folded away, the iterator already stands on the next region, and
    // another step would skip it.
    if (!is_frame || settle_crossing_frames(it)) ++it;
  }
}

// Ends because each merge takes one region off the list.
void merge_intersecting_graphics(POLY_BASE_ILIST& other) {
  while (merge_first_intersecting_pair(other)) continue;
}

void consolidate_palette_graphics(const PIXELS& image, const TidyPage& page) {
  bool changed = false;
  for (POLY_REGN& region : only<POLY_REGN>(page.other)) {
    changed |= is_free_graphic(region) && take_in_crowd(region, page);
  }
  // Tested after the crowds are taken in, since the graphics may have grown by then.
  if (graphics_fill_page(image, page.other)) {
    make_page_wide_graphic(page);
    changed = true;
  }
  // Grown graphics can reach others that they did not touch before, so the pairs are merged once
  // more.
  if (changed) merge_intersecting_graphics(page.other);
}

void join_stacked_graphics(POLY_BASE_ILIST& other, int dpi) {
  for (POLY_REGN& graphic : only<POLY_REGN>(other)) {
    if (!is_free_graphic(graphic)) continue;
    for (POLY_BASE_IIT it = other.begin(); it;) {
      if (is_stacked_under(region_at(it), graphic, dpi)) {
        absorb_listed_region(graphic, it);
        // The joined outline is replaced by its bounding box. The lower bottom edge then lets the
        // next graphic in a stack qualify too.
        graphic.setup(I2BOX(graphic.box));
      } else {
        ++it;
      }
    }
  }
}

void mark_text_over_graphics(const TidyPage& page) {
  for (POLY_REGN& text : only<POLY_REGN>(page.text)) {
    const bool lies_on_graphic = any_region(page.other, [&](const POLY_REGN& region) {
      // The cheap box test comes first. Text with an area of 5000 needs more than 500 on one
      // graphic; overlaps with several graphics are not added up.
      return is_graphic(region) && region.box.overlaps(text.box) &&
             std::abs(text.intersect(region)) > std::abs(text.area) / text_on_graphic_divisor;
    });
    if (lies_on_graphic) text.set_color(no_outline_color_inverse);
  }
}

}  // namespace zelk
