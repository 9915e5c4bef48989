// The paper of a zone is the patch that has just its shape, or else those of the page's colour that touch its boundary.
#include "engine/layout/pdf/tree/polygon_zones.h"

#include <algorithm>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// Takes the paper of the automatic zones with several rectangles out of the root's children and
// leaves its contents there. Each such zone is handled in turn and only sets a mark on the
// outlines that count as its paper. Once all zones are done, the marked outlines leave the list
// together and what they held is appended to the root.
constexpr POLY_CUSTOM zone_paper = POLY_CUSTOM::cut_piece;

bool is_polygon_zone(const CZone& zone) { return zone.type == ZONETYPE::automatic && zone.rects().size() > 1; }

// Boxes without width or without height. The zone's rectangles lie one under the other.
std::vector<I2BOX> zone_boundary_segments(const CZone& zone) {
  const tagRECT& first = zone.rects().front();
  const tagRECT& last = zone.rects().back();
  std::vector<I2BOX> segments{{first.left, first.top, first.right, first.top},
                              {last.left, last.bottom, last.right, last.bottom}};
  // Starting with the first rectangle itself gives one segment without length. After that the
  // horizontal segments are the steps between neighbours: right edges at 100 above and 150 below,
  // meeting at y = 50, give a segment from (100, 50) to (150, 50).
  const tagRECT* above = &first;
  for (const tagRECT& rect : zone.rects()) {
    for (const auto side : {&tagRECT::left, &tagRECT::right}) {
      segments.emplace_back(rect.*side, rect.top, rect.*side, rect.bottom);
      segments.emplace_back(I2COORD(above->*side, rect.top), I2COORD(rect.*side, rect.top));
    }
    above = &rect;
  }
  return segments;
}

bool touches_zone_boundary(const POLY_STEP& outline, const CZone& zone) {
  const tagRECT box = to_rect(outline.box);
  const auto met = std::ranges::find_if(zone.rects(), [&](const tagRECT& rect) { return rect.overlaps(box); });
  if (met == zone.rects().end() || met->grown(-1, -1).contains(box)) return false;
  const std::vector<I2BOX> segments = zone_boundary_segments(zone);
  return std::ranges::any_of(outline.points(), [&](I2COORD point) {
    return std::ranges::any_of(segments, [&](const I2BOX& segment) { return segment.contains(point); });
  });
}

// The box alone would not tell a stepped shape from a full one. Rectangles of 100 x 50 and 200 x
// 50 have an area of 15000, while their common box has 20000.
bool outline_matches_zone(const POLY_STEP& outline, const CZone& zone) {
  std::int64_t area = 0;
  for (const tagRECT& rect : zone.rects()) area += rect.area();
  return to_rect(outline.box) == zone.bounds() && std::abs(outline.area) == area;
}

// The paper is in several pieces when something reaches across the zone.
void mark_paper_of_zone(POLY_BASE& root, const CZone& zone, int background_colour) {
  for (POLY_STEP& outline : only<POLY_STEP>(root.children)) {
    // An exact match ends the search whatever its colour, so the pieces along the boundary are
    // then left unmarked.
    if (outline_matches_zone(outline, zone)) return outline.set_custom_flag(zone_paper);
  }
  for (POLY_STEP& outline : only<POLY_STEP>(root.children)) {
    if (outline.color() == background_colour && touches_zone_boundary(outline, zone))
      outline.set_custom_flag(zone_paper);
  }
}

}  // namespace

void apply_polygon_user_zones(POLY_BASE_LIST& tree, const CPage& page, int background_colour) {
  if (tree.empty() || std::ranges::none_of(page.user_zones(), is_polygon_zone)) return;
  POLY_BASE& root = *tree.front();
  for (POLY_BASE& child : root.children) child.set_custom_flag(zone_paper, false);
  for (const CZone& zone : page.user_zones()) {
    if (is_polygon_zone(zone)) mark_paper_of_zone(root, zone, background_colour);
  }

  // Ruling lines point to their outlines, which must therefore stay.
  POLY_BASE_LIST papers = root.children.extract_if(
      [](const POLY_BASE& child) { return child.custom_flag(zone_paper) && !is_rule_outline(child); });
  POLY_BASE_LIST contents;
  for (POLY_BASE& paper : papers) {
    // The loop works on a copy of the pointers because children leave the list on the way. A hole
    // that is not kept stays behind and is deleted with its paper.
    for (POLY_BASE* child : paper.children.pointers()) {
      if (is_colourless(*child) && !is_rule_outline(*child)) {
        contents.splice_back(child->children);
      } else {
        contents.push_back(take_from_list(child));
      }
    }
  }
  adopt_nodes(root, contents);
}

}  // namespace zelk
