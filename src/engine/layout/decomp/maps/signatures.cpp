// Tries each long rule, from the last to the first, and keeps the strokes above it that add up to a signature.

#include "engine/layout/decomp/maps/signatures.h"

#include <algorithm>
#include <ranges>

#include "engine/geometry/measure/plot.h"
#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/decomp/maps/signature_strokes.h"
#include "engine/model/clump/clump.h"
#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk {
namespace {

INT_THRESHOLD pparse_display_signatures{"pparse_display_signatures", 0};  // draws a debug picture

// The first that shares a quarter of its own width, or of the box's.
POLY_BASE* overlapping_signature(POLY_BASE_LIST& signatures, const I2BOX& box) {
  for (POLY_BASE& signature : signatures) {
    const I2BOX& other = signature.box;
    const bool shares_rows = other.top < box.bottom && box.top < other.bottom;
    if (shares_rows && other.h_overlap(box) >= std::max(std::min(other.width(), box.width()) / 4, 1)) return &signature;
  }
  return nullptr;
}

// A signature has a large stroke, and not as many pieces of letter size as print has.
bool looks_like_signature(std::span<POLY_BASE* const> outlines, const I2BOX& area) {
  constexpr int max_letter_sized = 20;

  const int width = pparse_signature_width;
  const int height = pparse_signature_height;
  const auto is_letter_sized = [&](const POLY_BASE* outline) {
    return height / 2 < outline->box.width() && outline->box.width() < 2 * height;
  };
  const auto is_large = [&](const POLY_BASE* outline) {
    return outline->custom_flag(POLY_CUSTOM::large_stroke) ||
           (outline->box.width() > width && outline->box.height() > height);
  };
  return std::ranges::any_of(outlines, is_large) &&
         std::ranges::count_if(outlines, is_letter_sized) <= max_letter_sized && area.width() >= width &&
         height <= area.height() && area.height() <= 12 * height;
}

// Copies the ink alone: a region gives way to the outline that it was made from, or else to its children.
void copy_outline_tree(const POLY_BASE& node, POLY_BASE_LIST& copies) {
  POLY_BASE_LIST inside;
  for (const POLY_BASE& child : node.children) copy_outline_tree(child, inside);
  const POLY_STEP* outline = chain_outline_of(node);
  if (!outline) return copies.splice_back(inside);

  auto copy = std::make_unique<POLY_STEP>();
  copy->setup_outline(*outline);
  copy->set_parent(nullptr);
  copy->add_children(inside);
  copies.push_back(std::move(copy));
}

// Of two signatures in one place the larger stays.
bool make_signature_region(std::vector<POLY_BASE*>& outlines, POLY_BASE_LIST& signatures) {
  I2BOX area;
  for (const POLY_BASE* outline : outlines) area |= outline->box;
  if (!looks_like_signature(outlines, area)) return false;
  if (const POLY_BASE* rival = overlapping_signature(signatures, area)) {
    if (rival->box.area() > area.area()) return false;
    signatures.erase(rival);
  }

  std::ranges::stable_sort(outlines, {}, [](const POLY_BASE* outline) { return outline->box.left; });
  POLY_BASE_LIST copies;
  for (const POLY_BASE* outline : outlines) copy_outline_tree(*outline, copies);
  signatures.push_back(std::make_unique<POLY_REGN>(area, REGN_TYPE::SIGN))->add_children(copies);
  return true;
}

void search_above(I2BOX rule, POLY_REGN& block, const CellMap& map, POLY_BASE_LIST& signatures) {
  constexpr int seed_height = 10;

  rule.top = static_cast<std::int16_t>(std::max(rule.top - seed_height, 0));
  SignatureStrokes strokes = collect_signature_strokes(block, map, rule);
  if (make_signature_region(strokes.outlines, signatures)) return;
  for (CLUMP* clump : strokes.clumps) clump->set_flag(CLUMP_FLAGS::in_signature, false);
}

void show_signatures(const PIXELS& image, const POLY_BASE_LIST& signatures) {
  const auto window = MANWIN::create_window("signature region", image);
  for (const POLY_BASE& signature : signatures) plot_full_polygon(signature, *window, MW_COLOR::red);
}

}  // namespace

void find_signature_regions(const PIXELS& image, POLY_REGN& block, const CellMap& map, POLY_BASE_LIST& signatures) {
  const int short_rule = 3 * pparse_signature_width;
  for (auto line = block.lines.last(); line; --line) {
    if (!line->is_horizontal() || line->length <= static_cast<float>(short_rule)) continue;
    const I2COORD start = line->start.truncated();
    const I2COORD end = line->end.truncated();
    search_above({start.x, start.y, end.x, end.y}, block, map, signatures);
  }
  if (const CPage* page = image.get_cpage()) {
    for (const RLINE& line : page->lines() | std::views::reverse) {
      const I2BOX rule(line.x1, line.y1, line.x2, line.y2);
      if (!line.horizontal() || rule.width() <= short_rule || overlapping_signature(signatures, rule)) continue;
      search_above(rule, block, map, signatures);
    }
  }

  for (CLUMP& clump : block.clumps) {
    if (clump.flag(CLUMP_FLAGS::in_signature)) clump.set_map_type(MAP_TYPE::graphics);
  }
  if (pparse_display_signatures) show_signatures(image, signatures);
}

}  // namespace zelk
