// Swapping text regions for rectangles and back.
#include "engine/face/locate/stand_in_regions.h"

#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/records/line_record.h"
#include "engine/layout/records/region_record.h"

namespace zelk {
namespace {

bool is_stand_in(const POLY_REGN* region) {
  return region && region->type == REGN_TYPE::IGN && region->region_flag(REGN_FLAGS::set_aside);
}

void add_box_line(POLY_REGN& region) {
  TEXT_LINE* line = region.textlines.emplace_back();
  line->box = region.box;
  line->region = &region;
  line->set_sides(region.box);
  line->block_info = std::make_unique<BK_LINE>(line);
}

std::unique_ptr<POLY_REGN> make_stand_in(POLY_REGN& region, const tagRECT& rect, TextFlow flow) {
  auto stand_in = std::make_unique<POLY_REGN>(to_box(rect), REGN_TYPE::IGN);
  stand_in->set_region_flag(REGN_FLAGS::set_aside);
  stand_in->set_parse_controls(PARSE_CONTROL::off, PARSE_CONTROL::off, PARSE_CONTROL::off);
  stand_in->set_parent(region.parent);
  stand_in->stands_for = &region;
  if (flow == TextFlow::vertical) add_box_line(*stand_in);
  return stand_in;
}

// False for a region without area, which nothing could stand in for.
bool hold_aside(POLY_REGN& region, const RegionLists& lists, POLY_BASE_LIST& held, TextFlow flow) {
  const std::vector<tagRECT> rects = Poly2Shape(region);
  if (rects.empty()) return false;
  // A region without a parent hangs at the top of the tree, so the search has to start in the list
  // that really holds it.
  auto place = (region.parent ? region.parent->children : lists.tree).at(&region);
  // All rectangles go in before the region is removed, because `place` marks the spot by the
  // region itself.
  for (const tagRECT& rect : rects) lists.non_text.push_back(place.insert_before(make_stand_in(region, rect, flow)));
  held.push_back(place.remove());
  region.type = REGN_TYPE::IGN;
  return true;
}

void restore_below(POLY_BASE_LIST& nodes, const RegionLists& lists, POLY_BASE_LIST& held, TextFlow flow) {
  for (auto it = nodes.begin(); it;) {
    POLY_REGN* stand_in = it->as<POLY_REGN>();
    if (!is_stand_in(stand_in) || !stand_in->stands_for) {
      restore_below(it->children, lists, held, flow);
      ++it;
      continue;
    }
    if (POLY_REGN& region = *stand_in->stands_for; region.type == REGN_TYPE::IGN) {
      region.type = REGN_TYPE::TEXT;
      region.set_region_flag(REGN_FLAGS::vertical_text, flow == TextFlow::vertical);
      region.set_parent(stand_in->parent);
      lists.text.push_back(it.insert_before(held.remove(&region)));
    }
    lists.non_text.erase_if([&](const POLY_BASE& listed) { return &listed == stand_in; });
    it.erase();
  }
}

void make_text_regions_below(POLY_BASE_LIST& nodes, POLY_BASE_ILIST& text_regions) {
  for (POLY_REGN& region : only<POLY_REGN>(nodes)) {
    if (!is_stand_in(&region)) {
      make_text_regions_below(region.children, text_regions);
      continue;
    }
    add_box_line(region);
    region.type = REGN_TYPE::TEXT;
    region.set_textcol_flag(PARSE_CONTROL::forced);
    region.set_region_flag(REGN_FLAGS::rectangular);
    region.block_info = std::make_unique<BK_REGN>();
    text_regions.push_back(&region);
  }
}

}  // namespace

bool replace_text_regions_by_rectangles(const RegionLists& lists, POLY_BASE_LIST& held, TextFlow flow) {
  bool replaced = false;
  for (POLY_BASE* node : lists.text.pointers()) {
    POLY_REGN* region = region_of_type(node, REGN_TYPE::TEXT);
    if (!region) continue;
    // With horizontal flow, a vertical region is the mismatch: it stays listed and loses its flag,
    // which turn_results_back sets again. With vertical flow the mismatch is a region without the
    // flag, and clearing it changes nothing.
    if (region->region_flag(REGN_FLAGS::vertical_text) != (flow == TextFlow::vertical)) {
      region->set_region_flag(REGN_FLAGS::vertical_text, false);
    } else if (hold_aside(*region, lists, held, flow)) {
      lists.text.remove(region);
      replaced = true;
    }
  }
  return replaced;
}

void restore_replaced_text_regions(const RegionLists& lists, POLY_BASE_LIST& held, TextFlow flow) {
  restore_below(lists.tree, lists, held, flow);
}

void rect_regions_to_text_regions(const RegionLists& lists) { make_text_regions_below(lists.tree, lists.text); }

void delete_region_textlines(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    region.textlines.clear();
    region.decomp_info.reset();
    region.block_info.reset();
  }
}

void reset_outline_colours(POLY_BASE_LIST& tree) {
  for (POLY_BASE& root : tree) {
    for_each_in_tree(root, [](POLY_BASE& node) {
      if (node.color() != no_outline_color_inverse) node.set_color(no_outline_color);
    });
  }
}

}  // namespace zelk
