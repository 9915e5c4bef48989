/*
 * Breaks non-text regions up by the shape of their bands, the strips kept in the region's list of
 * text lines. Narrow chains are taken off first, then groups with a vertical gap between them, and
 * then the wings of overly wide bands. Each part becomes a sibling region and is put into the
 * caller's walk. A separate entry point clips the bands where lines of text or frame siblings
 * reach into them, and splits what is left by its gaps.
 */
#include "engine/layout/regions/boxing/shaping/nontext_lines.h"

#include <algorithm>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/records/region_lines.h"
#include "engine/layout/regions/boxing/bands.h"
#include "engine/layout/regions/boxing/tunables.h"
#include "engine/layout/regions/line_outline.h"
#include "host/base/arithmetic.h"

namespace zelk {
namespace {

POLY_REGN& split_off(POLY_REGN& region, TEXT_LINE_LIST& bands) {
  POLY_REGN& part = add_sibling_region(region);
  // The bands must point to their new owner before the outline is made from them.
  for (TEXT_LINE& band : bands) band.region = &part;
  part.textlines.splice_back(bands);
  make_line_outline(part);
  return part;
}

// Either band may be null, as happens at the ends of the list. The rows must meet exactly, and the
// bands must share columns.
bool rests_on(const TEXT_LINE* upper, const TEXT_LINE* lower) {
  return upper && lower && upper->box.bottom == lower->box.top && upper->box.h_overlap(lower->box) > 0;
}

// A band that sticks out on both sides stays as it is.
void remeasure_beside(const I2BOX& strip, TEXT_LINE& band, const POLY_REGN& region) {
  I2BOX& box = band.box;
  // Looks only at the side where the band sticks out of the strip. With a strip from 40 to 60, a
  // band from 30 to 55 is measured up to column 39. Sticking out on both sides gives a window
  // without width, which ends the attempt.
  const I2BOX window(box.right > strip.right ? strip.right + 1 : band.left_edge, box.top,
                     box.left < strip.left ? strip.left - 1 : band.right_edge, box.bottom);
  if (!has_width(window)) return;
  // Starts inside out, with left and right swapped, so that it has no width and the band keeps its
  // box if no content is found.
  I2BOX extent(box.right, box.top, box.left, box.bottom);
  measure_region_content(region, window, extent);
  if (has_width(extent)) box = {extent.left, box.top, extent.right, box.bottom};
}

// Takes out the band and the narrow ones that continue it downwards, and clears the others out of their way.
TEXT_LINE_LIST take_narrow_chain(POLY_REGN& region, TEXT_LINE_IT it, double narrow_width) {
  TEXT_LINE_LIST chain;
  chain.push_back(it.remove());
  while (it) {
    // The last link is looked up afresh each time, so the chain grows downwards and later bands
    // are compared with its newest end.
    const I2BOX& last = chain.back()->box;
    if (it->box.width() < narrow_width && rests_on(chain.back(), it.get())) {
      chain.push_back(it.remove());
    } else if (last.contains(it->box)) {
      it.erase();
    } else {
      if (last.overlaps(it->box)) remeasure_beside(last, *it, region);
      ++it;
    }
  }
  return chain;
}

void split_off_narrow_chains(POLY_REGN& region, POLY_BASE_IIT& walk, double narrow_width) {
  for (TEXT_LINE_IT it = region.textlines.begin(); it;) {
    if (it->box.width() >= narrow_width) {
      ++it;
      continue;
    }
    // The chain's bands are about to leave the list, so the place is remembered by the band before
    // them.
    const TEXT_LINE_IT before = std::prev(it);
    TEXT_LINE_LIST chain = take_narrow_chain(region, it, narrow_width);
    it = std::next(before);
    const bool is_short = chain.back()->box.bottom - chain.front()->box.top < narrow_width;
    const bool is_single = chain.has_one_member();
    // The chain goes back if it is shorter than the narrow width, if it is a single band that
    // touches a neighbour, or if taking several bands would leave the region empty. A longer chain
    // becomes a region of its own; a single band that touches nothing is dropped.
    if (is_short || (is_single ? rests_on(before.get(), chain.front()) || rests_on(chain.front(), it.get())
                               : region.textlines.empty())) {
      it.insert_list(chain);
    } else if (!is_single) {
      walk.append(&split_off(region, chain));
    }
  }
}

// Adds up the heights of the narrow bands and compares them with the height of the region, so one
// tall band counts as much as several flat ones.
bool is_mostly_narrow(const POLY_REGN& region) {
  int narrow_rows = 0;
  for (const TEXT_LINE& band : region.textlines) {
    if (band.box.width() < dblmuldbl(boxize_overwide_excess, region.box.width())) narrow_rows += band.box.height();
  }
  return narrow_rows > boxize_mostly_narrow_share * region.box.height();
}

struct Wings {
  TEXT_LINE_LIST left;
  TEXT_LINE_LIST right;

  // What lies outside the columns of `body`. On their inner sides the wings are bounded as `model` is.
  void cut_from(TEXT_LINE& band, const I2BOX& body, const TEXT_LINE& model) {
    // A band from 0 to 100 over a body from 30 to 70 gives wings from 0 to 30 and from 70 to 100,
    // and keeps 30 to 70. Its limits and edges move along with its box.
    I2BOX& box = band.box;
    if (box.left < body.left) {
      TEXT_LINE& wing = *left.push_back(make_band(*band.region, {box.left, box.top, body.left, box.bottom}));
      wing.right_limit = model.left_limit;
      wing.right_edge = model.left_edge;
      band.left_limit = band.left_edge = box.left = body.left;
    }
    if (body.right < box.right) {
      TEXT_LINE& wing = *right.push_back(make_band(*band.region, {body.right, box.top, box.right, box.bottom}));
      wing.left_limit = model.right_limit;
      wing.left_edge = model.right_edge;
      band.right_limit = band.right_edge = box.right = body.right;
    }
  }
};

Wings cut_overwide_bands(TEXT_LINE_LIST& bands) {
  int widths = 0;
  for (const TEXT_LINE& band : bands) widths += band.box.width();
  // The list must not be empty, as its size is the divisor. The caller makes sure of two bands or
  // more.
  const int mean = widths / bands.size();
  const auto is_overwide = [&](const TEXT_LINE& band) {
    return band.box.width() - mean > boxize_overwide_excess * mean;
  };

  Wings wings;
  for (TEXT_LINE_IT it = bands.begin(); it; ++it) {
    if (!is_overwide(*it)) continue;
    const TEXT_LINE* next_normal = std::find_if_not(std::next(it), bands.end(), is_overwide).get();
    // The band above serves as the model; if it was too wide, it has already been cut, so the cut
    // carries on down a run. The first band has none above and takes the next normal one.
    const TEXT_LINE* model = it.at_first() ? next_normal : it[-1];
    // The body covers the columns of the model and of the next normal band together, so a shift
    // between them is not cut off.
    if (model) wings.cut_from(*it, next_normal ? model->box | next_normal->box : model->box, *model);
  }
  return wings;
}

bool starts_new_group(const I2BOX& last, const TEXT_LINE& band) {
  // Rows apart start a new group, and overlapping rows do not. Bands that just touch are parted
  // only if a gap lies between their columns and the next band starts below the last one.
  if (band.box.top != last.bottom) return band.box.top > last.bottom;
  const TEXT_LINE* next = next_in_list(&band);
  return (!next || last.bottom < next->box.top) && band.box.h_overlap(last) < 0;
}

void hand_over_outlines(POLY_REGN& region, POLY_REGN& part) {
  // Only outlines that lie wholly within the part move over; one that reaches across the cut stays
  // with the region.
  POLY_BASE_LIST inside = region.children.extract_if([&](const POLY_BASE& child) {
    if (!part.box.contains(child.box)) return false;
    if (const auto* chain = child.as<POLY_STEP>()) return *chain < part;
    return child.is_polygon() && *child.as<POLY_VECT>() < part;
  });
  part.add_children(inside);
}

enum class Clipping { none, clipped, covered };

Clipping clip_band(TEXT_LINE& band, const TEXT_LINE& line) {
  // The tighter of limit and edge counts on each side.
  const int left = std::max(band.left_limit, band.left_edge);
  const int right = std::min(band.right_limit, band.right_edge);
  if (line.box.left < left && line.box.right > right) return Clipping::covered;
  if (line.box.left < left && line.box.right > left) {
    // The line reaches in from the left, so the band now starts where the line's own space ends.
    // With a right limit of 45 and a right edge of 50 it starts at 45. The box itself can only
    // shrink.
    band.left_limit = band.left_edge = std::min(line.right_limit, line.right_edge);
    band.box.left = static_cast<std::int16_t>(std::max<int>(band.box.left, band.left_edge));
    return Clipping::clipped;
  }
  if (line.box.left >= left && line.box.left < right && right < line.box.right) {
    band.right_limit = band.right_edge = std::max(line.left_limit, line.left_edge);
    band.box.right = static_cast<std::int16_t>(std::min<int>(band.box.right, band.right_edge));
    return Clipping::clipped;
  }
  return Clipping::none;
}

bool clip_bands(TEXT_LINE_LIST& bands, const TEXT_LINE_LIST& lines) {
  bool changed = false;
  auto line = lines.begin();
  // The line iterator carries on from one band to the next, so both lists must run down the page.
  // Each band is held against the first line that ends below its top. Bands that are covered, or
  // left without width, are deleted.
  bands.erase_if([&](TEXT_LINE& band) {
    while (line && line->box.bottom <= band.box.top) ++line;
    const Clipping clipping = line && line->box.top < band.box.bottom ? clip_band(band, *line) : Clipping::none;
    changed |= clipping != Clipping::none;
    return clipping == Clipping::covered || (clipping == Clipping::clipped && !has_width(band.box));
  });
  return changed;
}

}  // namespace

void split_region_by_line_width(POLY_REGN& region, POLY_BASE_IIT& walk, int dpi) {
  // At 300 dpi the first bound is 50 pixels. A region narrower than the result has no bands to
  // split off, and one without a parent could not be given siblings.
  const double narrow_width = std::min<double>(dpi / 6, min_band_size(region));
  if (narrow_width > region.box.width() || !region.parent) return;
  split_off_narrow_chains(region, walk, narrow_width);
  split_region_by_vertical_gaps(region, walk);
  // Slicing follows the sort, and both come before the widths are judged, so that overlapping
  // bands do not count their rows twice.
  sort_region_lines(region.textlines);
  slice_overlapping_lines(region);
  if (region.textlines.size() < 2 || !is_mostly_narrow(region)) return;

  Wings wings = cut_overwide_bands(region.textlines);
  for (TEXT_LINE_LIST* bands : {&wings.right, &wings.left}) {
    if (bands->empty()) continue;
    POLY_REGN& part = split_off(region, *bands);
    walk.append_after(&part);
    // Wings cut from bands far apart start out in one part and are separated here.
    split_region_by_vertical_gaps(part, walk);
  }
}

void split_region_by_vertical_gaps(POLY_REGN& region, POLY_BASE_IIT walk) {
  TEXT_LINE_LIST& bands = region.textlines;
  // Bands without width or height would disturb the comparison of neighbours, so they go first.
  bands.erase_if([](const TEXT_LINE& band) { return band.box.width() == 0 || band.box.height() == 0; });
  for (TEXT_LINE_IT it = bands.begin(); it; ++it) {
    if (it.at_first() || !starts_new_group(it[-1]->box, *it)) continue;
    // Everything above the gap moves out, which makes this band the first one. The region itself
    // thus keeps the lowest group.
    TEXT_LINE_LIST group = bands.extract(bands.begin(), it);
    POLY_REGN& part = split_off(region, group);
    // A part that is too narrow gets its bands but no outlines; those stay with the region.
    if (part.box.width() > min_band_size(region)) hand_over_outlines(region, part);
    walk.append(&part);
  }
}

void trim_lines_at_text_siblings(POLY_REGN& region, POLY_BASE_IIT& walk) {
  if (region.type == REGN_TYPE::BOXR || !region.parent) return;
  bool changed = false;
  for_each_overlapping_sibling(region, [&](const POLY_REGN& sibling) {
    if (sibling.type == REGN_TYPE::TEXT || sibling.type == REGN_TYPE::BOXR) {
      changed |= clip_bands(region.textlines, sibling.textlines);
    }
  });
  // With every band clipped away nothing remains to be shown, so the region turns into noise
  // instead of being split.
  if (region.textlines.empty()) {
    region.type = REGN_TYPE::NOIS;
    walk.set_at(&region);
  } else if (changed) {
    split_region_by_vertical_gaps(region, walk);
  }
}

}  // namespace zelk
