// Sorts the characters of a page so that exact copies stand next to each other.

#include "engine/layout/outlines/generated_characters.h"

#include <algorithm>
#include <tuple>
#include <vector>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/geometry/region/region.h"
#include "engine/geometry/region/trace_page.h"
#include "engine/layout/outlines/clump_finding.h"
#include "engine/layout/outlines/levels.h"
#include "host/image/pixels.h"

namespace zelk {
namespace {

// Traces the image into a temporary outline tree, lets the clump finder mark the characters, sorts
// them and compares each with the one before it. Levels must be set before that search. The
// collection stops at a marked outline, so nothing inside a character is counted separately. The
// vector only borrows from the tree, which must outlive it.
void collect_clump_outlines(const POLY_BASE_LIST& outlines, std::vector<const POLY_STEP*>& characters) {
  for (const POLY_BASE& node : outlines) {
    if (node.is_step() && node.flag(POLY_FLAGS::in_clump)) {
      characters.push_back(node.as<POLY_STEP>());
    } else {
      collect_clump_outlines(node.children, characters);
    }
  }
}

bool compare_outline_shapes(const POLY_STEP* a, const POLY_STEP* b) {
  return std::tie(a->area, a->count, a->start.y) < std::tie(b->area, b->count, b->start.y);
}

bool is_exact_copy(const POLY_STEP& a, const POLY_STEP& b) {
  if (a.area != b.area || a.count != b.count) return false;
  // Positions are taken relative to the box, so a copy elsewhere on the page still matches.
  if (a.start - a.box.min_corner() != b.start - b.box.min_corner()) return false;
  for (int i = 0; i < a.count; ++i) {
    if (a.chain_code(i) != b.chain_code(i)) return false;
  }
  return true;
}

}  // namespace

bool page_has_generated_chars(CImage& image) {
  PIXELS pixels(&image);
  POLY_BASE_LIST tree;
  POLY_REGN& page = *make_master_outline(pixels.x_size(), pixels.y_size(), tree);
  complete_outline_tree(pixels, tree);
  setup_levels(page);
  find_clumps_in_outline_tree(nullptr, tree, pixels, {}, false);

  std::vector<const POLY_STEP*> characters;
  collect_clump_outlines(tree, characters);
  std::ranges::stable_sort(characters, compare_outline_shapes);
  std::size_t copies = 0;
  // A run of n copies adds n - 1: AAAB gives 2 of 4, which is not enough, and AAAAB gives 3 of 5,
  // which is. Without characters the answer is false.
  for (std::size_t i = 1; i < characters.size(); ++i) copies += is_exact_copy(*characters[i - 1], *characters[i]);
  return copies > characters.size() / 2;
}

}  // namespace zelk
