/*
 * Builds, measures and cuts the bands that describe where a non-text region has content. A cut
 * divides the rows; each part is then measured against the region's outlines within the band's
 * edges, which sets the sides of its box. The edges stay as the window for later measurements,
 * while the box shrinks to the content. Filing relies on the region's bands being in order by top,
 * then left edge.
 */
#include "engine/layout/regions/boxing/bands.h"

#include <algorithm>
#include <utility>

#include "engine/geometry/outline/chain_outline.h"
#include "engine/layout/records/region_record.h"
#include "engine/layout/regions/boxing/tunables.h"

namespace zelk {
namespace {

void add_outline_part_box(const POLY_BASE& outline, const I2BOX& window, I2BOX& extent) {
  const I2BOX& box = outline.box;
  if (box.right <= window.left || box.left >= window.right) return;
  // An outline that lies within the rows counts with its whole width, even where it sticks out of
  // the window's sides.
  if (box.top >= window.top && box.bottom <= window.bottom) {
    extent |= box;
    return;
  }
  // An outline between the sides already found cannot widen them, which saves the costlier walk
  // along its points.
  if (!rows_meet(box, window) || (box.left >= extent.left && box.right <= extent.right)) return;

  if (const auto* polygon = outline.as<POLY_VECT>()) {
    polygon->sub_box_tbchop(window.top, window.bottom, extent, window.left, window.right);
  } else if (const auto* chain = outline.as<POLY_STEP>()) {
    chain->sub_box_tbchop(window.top, window.bottom, extent, window.left, window.right);
    if (box.left >= window.left && box.right <= window.right) return;
    for (const POLY_BASE& child : outline.children) {
      const auto* region = child.as<POLY_REGN>();
      if (!region || region->type != REGN_TYPE::TEXT) add_outline_part_box(child, window, extent);
    }
  }
}

// Goes before the first band that sorts after it, so bands with equal keys stay in the order they
// were filed.
void file_band(TEXT_LINE_LIST& bands, std::unique_ptr<TEXT_LINE> band) {
  const auto follows = [&](const TEXT_LINE& other) {
    return std::pair(other.box.top, other.left_edge) > std::pair(band->box.top, band->left_edge);
  };
  std::ranges::find_if(bands, follows).insert(std::move(band));
}

void file_part(POLY_REGN& region, const TEXT_LINE& band, int top, int bottom) {
  const I2BOX content = content_within(region, {band.left_edge, top, band.right_edge, bottom});
  if (has_width(content)) file_band(region.textlines, make_band_like(band, content));
}

}  // namespace

std::unique_ptr<TEXT_LINE> make_band(POLY_REGN& region, const I2BOX& box) {
  auto band = std::make_unique<TEXT_LINE>();
  band->box = box;
  band->region = &region;
  band->set_sides(box);
  return band;
}

std::unique_ptr<TEXT_LINE> make_band_like(const TEXT_LINE& model, const I2BOX& box) {
  auto band = std::make_unique<TEXT_LINE>();
  band->box = box;
  band->region = model.region;
  band->left_limit = model.left_limit;
  band->left_edge = model.left_edge;
  band->right_limit = model.right_limit;
  band->right_edge = model.right_edge;
  return band;
}

void set_bands(POLY_REGN& region, const std::vector<I2BOX>& boxes) {
  region.textlines.clear();
  // The record may still point to lines that were just destroyed.
  forget_end_lines(region);
  for (const I2BOX& box : boxes) region.textlines.push_back(make_band(region, box));
}

double min_band_size(const POLY_REGN& region) {
  return boxize_min_band_share * std::max(region.box.width(), region.box.height());
}

bool counts_as_solid(const POLY_REGN& region) {
  return is_table_or_frame(region) || region.type == REGN_TYPE::NONB || region.type == REGN_TYPE::CGRR ||
         is_forced_graphic(region) || region.region_flag(REGN_FLAGS::retyped);
}

// A solid region, or one with very many outlines by its flag, is measured by its own outline;
// others are measured child by child.
void measure_region_content(const POLY_REGN& region, const I2BOX& window, I2BOX& extent) {
  if (counts_as_solid(region) || region.region_flag(REGN_FLAGS::many_outlines)) {
    add_outline_part_box(region, window, extent);
  } else {
    for (const POLY_BASE& child : region.children) add_outline_part_box(child, window, extent);
  }
}

I2BOX content_within(const POLY_REGN& region, const I2BOX& window) {
  // Starts inside out, so that the first content sets both sides. In a region from 100 to 500 it
  // starts as 500 to 100, and content from 200 to 300 makes it 200 to 300. Without content, left
  // stays right of right, which `has_width` rejects.
  I2BOX extent(region.box.right, window.top, region.box.left, window.bottom);
  measure_region_content(region, window, extent);
  // Measuring may also have moved the top and bottom, so the rows are taken from the window again.
  return {extent.left, window.top, extent.right, window.bottom};
}

void remeasure_band(const POLY_REGN& region, TEXT_LINE& band) {
  band.box = content_within(region, {band.left_edge, band.box.top, band.right_edge, band.box.bottom});
}

void cut_region_line_at_box(POLY_REGN& region, TEXT_LINE& band, I2BOX box) {
  const bool starts_above = band.box.top < box.top;
  const bool ends_below = band.box.bottom > box.bottom;
  if (!rows_meet(band.box, box) || (!starts_above && !ends_below)) return;

  // Both parts are filed before the band shrinks, as they need its old rows. A band in rows 100 to
  // 300 cut by a box in rows 150 to 200 leaves 100 to 150, 150 to 200 and 200 to 300.
  if (starts_above) file_part(region, band, band.box.top, box.top);
  if (ends_below) file_part(region, band, box.bottom, band.box.bottom);
  band.box.top = std::max(band.box.top, box.top);
  band.box.bottom = std::min(band.box.bottom, box.bottom);
  remeasure_band(region, band);

  std::unique_ptr<TEXT_LINE> middle = take_from_list(&band);
  // The band is filed anew because its top may have changed. Without width it is destroyed here,
  // and the caller's reference dies with it, unless the region would be left with no band at all.
  if (has_width(middle->box) || region.textlines.empty()) file_band(region.textlines, std::move(middle));
}

// Works on pointers, since each cut files new bands and may destroy the current one. The parts cut
// off lie outside the box's rows and need no second cut.
void cut_region_lines_at_box(POLY_REGN& region, const I2BOX& box) {
  for (TEXT_LINE* band : region.textlines.pointers()) cut_region_line_at_box(region, *band, box);
}

// The new band copies the old right edge before that moves to x. It is not in the region's list
// yet; the caller owns it and has to file it.
std::unique_ptr<TEXT_LINE> split_box_line_at(const POLY_REGN& region, TEXT_LINE& band, int x) {
  std::unique_ptr<TEXT_LINE> right = make_band_like(band, band.box);
  band.right_edge = right->left_edge = x;
  remeasure_band(region, band);
  remeasure_band(region, *right);
  return right;
}

// The parent link is set by hand, and the box is left for the caller to fill in.
POLY_REGN& add_sibling_region(POLY_REGN& region) {
  POLY_REGN& sibling = *region.parent->children.at(&region).append(std::make_unique<POLY_REGN>())->as<POLY_REGN>();
  sibling.type = region.type;
  sibling.set_parent(region.parent);
  return sibling;
}

}  // namespace zelk
