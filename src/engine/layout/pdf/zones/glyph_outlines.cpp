// The bilevel image shows the whole page, not only its text layer. Its frames, grids and rules are in the palette
// page's tree already, and here they are only in the way: a letter in a ruled cell is a hole's child, not the root's.
#include "engine/layout/pdf/zones/glyph_outlines.h"

#include <algorithm>

#include "engine/geometry/region/trace_page.h"
#include "engine/layout/outlines/levels.h"
#include "engine/layout/pdf/tree/tree_editing.h"
#include "engine/layout/rules/removal/line_search.h"
#include "engine/model/clump/clump.h"

namespace zelk {
namespace {

// A letter holds nothing in its counters, apart from the small ring of a copyright sign or a speck.
bool is_frame_round_text(const POLY_BASE& outline, int dpi) {
  if (std::max(outline.box.width(), outline.box.height()) < dpi / 4) return false;
  return std::ranges::any_of(outline.children, [&](const POLY_BASE& hole) {
    return std::ranges::any_of(hole.children, [&](const POLY_BASE& inner) { return inner.box.height() > dpi / 30; });
  });
}

void gather_glyphs(POLY_BASE& node, int dpi, POLY_BASE_LIST& glyphs) {
  for (POLY_BASE* child : node.children.pointers()) {
    const bool is_black = child->is_step() && !child->is_hole();
    const bool is_wanted = is_rule_outline(*child) ? is_flat_outline(*child) : !is_frame_round_text(*child, dpi);
    if (is_black && is_wanted) {
      glyphs.push_back(take_from_list(child))->set_parent(nullptr);
    } else {
      gather_glyphs(*child, dpi, glyphs);
    }
  }
}

}  // namespace

bool is_flat_outline(const POLY_BASE& outline) {
  constexpr int min_length = 151;
  constexpr int min_aspect = 20;
  return outline.box.width() >= min_length && outline.box.width() > min_aspect * outline.box.height();
}

POLY_BASE_LIST make_bilevel_outline_tree(const PIXELS& image) {
  CImage* source = image.get_cpage() ? image.get_cpage()->GetImage(IMAGEINDEX::bilevel) : nullptr;
  if (!source || source == image.get_cimage()) return {};
  PIXELS bilevel(source);
  POLY_BASE_LIST tree;
  POLY_REGN& root = *make_master_outline(bilevel.x_size(), bilevel.y_size(), tree);
  complete_outline_tree(bilevel, tree);
  setup_levels(root);
  find_line_outlines(bilevel, root.children, nullptr, {LineMode::ignore_regions, LineMode::black_only});

  POLY_BASE_LIST glyphs;
  gather_glyphs(root, bilevel.x_resolution(), glyphs);
  return glyphs;
}

void collect_region_outlines_as_clumps(POLY_REGN& region, POLY_BASE_LIST& glyphs) {
  POLY_BASE_LIST inside = glyphs.extract_if([&](const POLY_BASE& glyph) {
    return region.box.contains(glyph.box.centre()) && region.winding_number(glyph.box.centre()) != 0;
  });
  while (std::unique_ptr<POLY_BASE> glyph = inside.pop_front()) {
    glyph->set_flag(POLY_FLAGS::in_clump);
    region.clumps.emplace_back(region.add_child(std::move(glyph)));
  }
}

void delete_outlines_in_table_cells(const CZone& zone, POLY_BASE_LIST& glyphs) {
  if (!zone.table) return;
  for (const CELL_INFO& cell : zone.table->cells()) {
    if (!is_turned_text(cell.type)) continue;
    const I2BOX box = to_box(cell.rect.moved(zone.bounds().left, zone.bounds().top));
    glyphs.erase_if([&](const POLY_BASE& glyph) { return box.contains(glyph.box.centre()); });
  }
}

}  // namespace zelk
