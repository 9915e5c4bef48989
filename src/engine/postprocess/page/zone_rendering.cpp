/*
 * Matches the list of text regions to the page's zones, then draws contours into an image and
 * fills them in one go at the end. A parameter chooses the source of the contours: the clumps of
 * the listed regions, or a walk through the outline tree that picks outlines by zone. The first
 * source depends on the list being matched beforehand, while the second asks the zones themselves
 * and does not look at the list.
 */
#include "engine/postprocess/page/zone_rendering.h"

#include <algorithm>

#include "engine/geometry/measure/parity_fill.h"
#include "engine/geometry/measure/render.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/records/line_record.h"
#include "engine/layout/records/region_record.h"
#include "engine/model/clump/clump.h"
#include "engine/postprocess/zones/zone_search.h"
#include "host/image/pixels.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// 0 draws the clumps of the text regions, anything else the outlines that lie in zones.
INT_THRESHOLD zconv_rendering_method{"zconv_rendering_method", 1};

void put_clump_contours(const CLUMP_LIST& clumps, PIXELS& image) {
  for (const CLUMP& clump : clumps) {
    for (const POLY_BASE& outline : clump.outlines) put_outline_tree_contours(outline, image);
  }
}

bool box_meets_zone_region(const I2BOX& box, const CPage& page, int& cursor) {
  return find_text_zone(page, cursor, [&](const CZone& zone) { return zone.intersects(to_rect(box)); });
}

// A rule piece that also belongs to a clump is not bare and is still drawn.
bool is_bare_rule(const POLY_BASE& outline) {
  return outline.flag(POLY_FLAGS::rule_piece) && !outline.flag(POLY_FLAGS::in_clump);
}

bool is_skipped_region(const POLY_BASE& node) {
  const auto* region = node.as<POLY_REGN>();
  return region && region->region_flag(REGN_FLAGS::skipped);
}

}  // namespace

void put_region_clump_contours(const POLY_REGN& region, PIXELS& image, PIXELS* rule_image) {
  put_clump_contours(region.clumps, image);
  if (const BK_REGN* block = bk_regn(region)) {
    put_clump_contours(block->big_clumps, image);
    put_clump_contours(block->small_clumps, image);
  }
  for (const TEXT_LINE& line : region.textlines) {
    if (const BK_LINE* record = bk_line(line)) put_clump_contours(record->aside_flat, image);
  }
  if (!rule_image) return;
  for (const RULE_LINE& rule : region.lines) {
    for (const POLY_BASE& piece : rule.members) put_outline_tree_contours(piece, *rule_image);
  }
}

void put_zone_outline_contours(const POLY_BASE_LIST& outlines, PIXELS& image, const CPage& page) {
  int cursor = 0;
  for (const POLY_BASE& node : outlines) {
    if (node.is_step()) {
      // Each outline is tested by its own box, so a region only partly inside the zones gives just
      // the outlines that meet one. A skipped region drops out with everything below it.
      if (box_meets_zone_region(node.box, page, cursor) && !is_bare_rule(node)) put_outline_tree_contours(node, image);
    } else if (!is_skipped_region(node)) {
      put_zone_outline_contours(node.children, image, page);
    }
  }
}

void render_zone_regions(const POLY_BASE_ILIST& text_regions, const POLY_BASE_LIST& tree, PIXELS& image,
                         const CPage& page) {
  if (zconv_rendering_method == 0) {
    for (const POLY_REGN& region : only<POLY_REGN>(text_regions)) put_region_clump_contours(region, image, nullptr);
  } else {
    put_zone_outline_contours(tree, image, page);
  }
  fill_contour_image(image);
}

void sync_zone_region_list(CPage& page, POLY_BASE_ILIST& text_regions) {
  // The pointers are saved before the list is cleared, because it is rebuilt from them in the
  // order of the zones.
  std::vector<POLY_BASE*> unclaimed = text_regions.pointers();
  text_regions.clear();
  for (CZone& zone : page.ocr_zones()) {
    if (!zone.region) continue;
    const auto found = std::ranges::find_if(unclaimed, [&](const POLY_BASE* region) {
      // The list holds a table's cells while the zone links to the table, hence the step to the
      // parent. The first cell found stands for the table, and cells that no zone claims stay out
      // of the list.
      return (zone.type == ZONETYPE::table ? region->parent : region) == zone.region;
    });
    if (found == unclaimed.end()) {
      zone.region = nullptr;
    } else {
      text_regions.push_back(*found);
      // A region can be claimed only once: a second zone of ordinary text linked to it finds
      // nothing and loses its link.
      unclaimed.erase(found);
    }
  }
}

RECERR render_ocr_image(CPage& page, POLY_BASE_ILIST& text_regions, const POLY_BASE_LIST& tree, bool sync_only) {
  // This comes before the image is asked for, so list and links are already changed when the
  // answer is `no_image`.
  sync_zone_region_list(page, text_regions);
  if (sync_only) return RECERR::ok;
  PIXELS image(page.GetImage(IMAGEINDEX::recognition));
  if (image.empty()) return RECERR::no_image;
  render_zone_regions(text_regions, tree, image, page);
  return RECERR::ok;
}

}  // namespace zelk
