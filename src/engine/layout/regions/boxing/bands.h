// A non-text region describes its extent by plain lines without clumps, here called bands. They are cut ever finer
// where other regions come near, and each is only as wide as the ink in its rows.
#pragma once

#include <memory>
#include <vector>

#include "engine/geometry/region/region.h"
#include "engine/layout/records/region_kinds.h"

namespace zelk {

// With its limits and edges on the sides of its box.
std::unique_ptr<TEXT_LINE> make_band(POLY_REGN& region, const I2BOX& box);
// With the limits and edges of another.
std::unique_ptr<TEXT_LINE> make_band_like(const TEXT_LINE& model, const I2BOX& box);
// Replaces all lines of the region.
void set_bands(POLY_REGN& region, const std::vector<I2BOX>& boxes);

// Bands narrower than this are slivers.
double min_band_size(const POLY_REGN& region);

// Its own polygon stands for its content.
bool counts_as_solid(const POLY_REGN& region);
// Widens `extent` to the region's content in the window. An outline that lies within the rows counts whole.
void measure_region_content(const POLY_REGN& region, const I2BOX& window, I2BOX& extent);
// The rows of the window, as wide as the content; without content it has no width.
I2BOX content_within(const POLY_REGN& region, const I2BOX& window);
// The same in the band's rows and between its edges.
void remeasure_band(const POLY_REGN& region, TEXT_LINE& band);

// Cuts at the top and the bottom of `box`, and keeps the bands in order. Parts without content go, which may be `band`.
void cut_region_line_at_box(POLY_REGN& region, TEXT_LINE& band, I2BOX box);
void cut_region_lines_at_box(POLY_REGN& region, const I2BOX& box);

// Leaves the band the content left of x, and answers a band for the rest. Either may have no width.
std::unique_ptr<TEXT_LINE> split_box_line_at(const POLY_REGN& region, TEXT_LINE& band, int x);

// An empty region of the same type, which follows `region` in the tree; that must have a parent.
POLY_REGN& add_sibling_region(POLY_REGN& region);

inline bool has_width(const I2BOX& box) { return box.left < box.right; }
inline bool rows_meet(const I2BOX& a, const I2BOX& b) { return a.top < b.bottom && b.top < a.bottom; }

// Calls `visit` on the other regions of the same parent whose boxes overlap this one's, except noise, until it answers
// true.
template <class Visit>
bool any_overlapping_sibling(POLY_REGN& region, Visit visit) {
  if (!region.parent) return false;
  for (POLY_BASE& node : region.parent->children) {
    // Few boxes overlap, so a form of thousands is gone through without reading more of them than this.
    if (!node.box.overlaps(region.box)) continue;
    POLY_REGN* sibling = node.as<POLY_REGN>();
    if (sibling && sibling != &region && sibling->type != REGN_TYPE::NOIS && visit(*sibling)) return true;
  }
  return false;
}

template <class Visit>
void for_each_overlapping_sibling(POLY_REGN& region, Visit visit) {
  any_overlapping_sibling(region, [&](POLY_REGN& sibling) {
    visit(sibling);
    return false;
  });
}

}  // namespace zelk
