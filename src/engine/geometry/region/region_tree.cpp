// The reading order of regions, and which of them the later stages work on.

#include "engine/geometry/region/region_tree.h"

#include <algorithm>
#include <vector>

#include "engine/geometry/region/region.h"
#include "host/page/reading_order.h"

namespace zelk {
namespace {

// Sorts the regions of a tree level by level and hands them out to the text and other lists. At
// each level sort_and_extract_regions takes the regions out of the tree, orders them through the
// host's reading_order, lists or retypes each one, recurses into its children and puts the level
// back. The predicates above it decide from a region's type, its parse controls and whether a
// table encloses it.
bool lies_in_table(const POLY_REGN& region) { return region.typed_ancestor(REGN_TYPE::TABL) != nullptr; }

bool is_text_to_read(const POLY_REGN& region, bool table_cells) {
  if (region.textcol_flag() == PARSE_CONTROL::off) return false;
  // Inverse text stays readable inside a table, and so does text whose own table control is off.
  const bool left_to_table = table_cells && !region.region_flag(REGN_FLAGS::inverse) &&
                             region.table_flag() != PARSE_CONTROL::off && lies_in_table(region);
  return !left_to_table;
}

bool is_listed_as_other(const POLY_REGN& region) {
  switch (region.type) {
    case REGN_TYPE::TABL:
      return region.table_flag() != PARSE_CONTROL::off;
    case REGN_TYPE::GRPH:
    case REGN_TYPE::PICT:
    case REGN_TYPE::NONB:
    case REGN_TYPE::IGN:
      return region.graphics_flag() != PARSE_CONTROL::off && !lies_in_table(region);
    case REGN_TYPE::BOXR:
      return !lies_in_table(region);
    case REGN_TYPE::CTAB:
      return true;
    default:
      return false;
  }
}

BlockKind kind_of(const POLY_REGN& region) {
  if (region.type == REGN_TYPE::TABL) return BlockKind::table;
  // Types other than TABL and TEXT, containers and cells included, are ordered as pictures.
  return region.type == REGN_TYPE::TEXT ? BlockKind::text : BlockKind::picture;
}

void sort_into_reading_order(POLY_BASE_LIST& regions) {
  if (regions.empty()) return;
  std::vector<PageBlock> blocks;
  std::vector<POLY_BASE*> by_block;
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    // Both vectors grow together, so an index from reading_order finds its region in by_block.
    blocks.push_back({to_rect(region.box), static_cast<int>(region.textlines.size()), kind_of(region)});
    by_block.push_back(&region);
  }
  const POLY_REGN* page = enclosing_region(*regions.front());
  for (const std::size_t index : reading_order(blocks, page ? to_rect(page->box) : tagRECT())) {
    // Each region moves to the back in turn, which leaves the list in the wanted order: A B C with
    // the order C, A, B becomes A B C, then B C A, then C A B.
    regions.push_back(take_from_list(by_block[index]));
  }
}

}  // namespace

void sort_and_extract_regions(POLY_BASE_LIST& tree, POLY_BASE_ILIST& text, POLY_BASE_ILIST& other, bool table_cells) {
  POLY_BASE_LIST regions = tree.extract_if([](const POLY_BASE& node) { return node.is_region(); });
  // A zone_index of -1 marks a region outside user zones; one such region is enough to have the
  // whole level sorted.
  const auto outside_user_zones = [](const POLY_BASE& node) { return node.as<POLY_REGN>()->zone_index == -1; };
  if (std::ranges::any_of(regions, outside_user_zones)) sort_into_reading_order(regions);

  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    if (region.type != REGN_TYPE::TEXT) {
      if (is_listed_as_other(region)) other.push_back(&region);
    } else if (is_text_to_read(region, table_cells)) {
      text.push_back(&region);
    } else {
      region.type = REGN_TYPE::CGRR;
    }
    sort_and_extract_regions(region.children, text, other, table_cells);
  }
  tree.splice_front(regions);
}

POLY_REGN* enclosing_region(const POLY_BASE& node) {
  POLY_BASE* ancestor = node.parent;
  while (ancestor && !ancestor->is_region()) ancestor = ancestor->parent;
  return outline_cast<POLY_REGN>(ancestor);
}

int region_order_cmp(const POLY_BASE& a, const POLY_BASE& b) {
  return reading_order_cmp(to_rect(a.box), to_rect(b.box));
}

}  // namespace zelk
