// Gives the decomposition what the user and the table search have already decided, as typed regions.

#include "engine/postprocess/zones/user_zone_regions.h"

#include <algorithm>
#include <utility>

#include "engine/colour/zones/zone_merge.h"
#include "engine/geometry/region/region.h"
#include "engine/geometry/region/region_tree.h"
#include "engine/geometry/region/trace_page.h"
#include "engine/layout/decomp/zone_regions.h"
#include "engine/layout/records/region_relations.h"
#include "engine/postprocess/zones/zone_rects.h"
#include "host/page/other_engines.h"
#include "host/page/shape.h"

namespace zelk {
namespace {

using enum ZONETYPE;

// Seeds the region tree with what is already settled before decomposition. A master region of page
// size goes in first, then the user zones by index, then the OCR zones that stand on the page, and
// last the colour regions, which are merged into a tree that already holds the zones. Zones that
// decomposition must leave alone are planted with type ignore, and their OCR zone keeps a pointer
// to the region so that zone conversion can go back to it. The functions at the end work on the
// page's zones and colours without touching the tree.
constexpr PageDescriptor graphics_only_page{PageDescriptor::Expect::none, PageDescriptor::Expect::none,
                                            PageDescriptor::Expect::automatic};

// Null if a rectangle of the zone is unsound.
POLY_REGN* plant_zone(const CZone& zone, ZONETYPE type, int user_zone, POLY_BASE_LIST& tree) {
  const ZoneOrigin origin{type, user_zone, zone.filter};
  // With one rectangle or none the bounds say it all, so the check for unsound rectangles does not
  // apply here.
  if (zone.rects().size() < 2) {
    return insert_region_in_order(std::make_unique<POLY_REGN>(to_box(zone.bounds())), origin, tree);
  }
  // sound_rects stops at the first bad rectangle, so a shorter span means that one exists. If the
  // second of three is inside out, the span has one entry and the zone is refused before anything
  // enters the tree.
  if (sound_rects(zone).size() < zone.rects().size()) return nullptr;
  std::vector<I2BOX> boxes;
  for (const tagRECT& rect : zone.rects()) boxes.push_back(to_box(rect));
  POLY_BASE_LIST parts = boxarray_to_tree(boxes);
  // Fetched before the list is moved away. If the rectangles form several outlines, the caller
  // gets just the first, and flags it sets later reach that one alone.
  POLY_REGN* first = outline_cast<POLY_REGN>(parts.front());
  add_tree_to_outline(std::move(parts), origin, tree);
  return first;
}

// Such a zone becomes an OCR zone as it is, and decomposition stays out of it.
bool is_passed_through(const CPage& page, const CZone& zone) {
  if (zone.type == text) return !WillTarvoRun(zone.module) && !ArabicImprovementsNeedPParse(page, zone.module);
  if (zone.type == vertical_text) return !WillTarvoRun(zone.module);
  return is_turned_text(zone.type);
}

void add_user_zone(CPage& page, int index, POLY_BASE_LIST& tree) {
  const CZone& zone = page.UserZone(index);
  if (!is_passed_through(page, zone)) {
    plant_zone(zone, zone.type == vertical_text ? text : zone.type, index, tree);
    return;
  }
  // The user's zone stays as it is; the copy takes the user index as its order and as its link
  // back.
  CZone copy = zone;
  copy.order = copy.user_zone = index;
  copy.flags.set(ZoneFlag::from_user);
  // May be null for an unsound rectangle. The OCR zone is inserted all the same, then without a
  // region.
  copy.region = plant_zone(zone, ignore, index, tree);
  page.InsertOCRZone(page.OCRZoneCount(), std::move(copy));
}

bool holds_machine_code(const CZone& zone) {
  return zone.type == text && (zone.is_barcode() || zone.filling_method == FILLINGMETHOD::magnetic);
}

// An earlier step found it, and no user zone says what it is. It becomes a zone again with the other regions.
bool is_provisional(const CPage& page, const CZone& zone) {
  return (zone.type == text || zone.type == graphic) && !holds_machine_code(zone) && was_found_by_engine(zone, page);
}

POLY_REGN* plant_ocr_zone(CZone& zone, ZONETYPE type, const tagRECT& image, POLY_BASE_LIST& tree) {
  // A zone that leaves the image gets no region, and its old region pointer stays unchanged.
  POLY_REGN* region = image.contains(zone.bounds()) ? plant_zone(zone, type, zone.user_zone, tree) : nullptr;
  if (!region) return nullptr;
  zone.region = region;
  // What was found may still grow, but not a table that the user drew.
  if ((zone.type == text || zone.type == table || type == graphic) && !holds_machine_code(zone)) {
    // The second argument is the flag's value: true for a table the user drew, false for the
    // others that get here.
    region->set_region_flag(REGN_FLAGS::from_zone, zone.type == table && zone.flags.has(ZoneFlag::from_user));
  }
  return region;
}

void set_ocr_zones_aside(CPage& page, const tagRECT& image, POLY_BASE_LIST& tree) {
  for (CZone& zone : page.ocr_zones()) {
    if (POLY_REGN* region = plant_ocr_zone(zone, ignore, image, tree)) region->set_region_flag(REGN_FLAGS::set_aside);
  }
}

void add_ocr_zone(CZone& zone, const tagRECT& image, POLY_BASE_LIST& tree) {
  const bool foreign = zone.module == RECOGNITIONMODULE::asian || zone.module == RECOGNITIONMODULE::arabic;
  // Planted as ignore, so that decomposition does not take the contents for ordinary text.
  const bool unread = holds_machine_code(zone) || (zone.type == table && foreign);
  plant_ocr_zone(zone, unread ? ignore : zone.type, image, tree);
}

void add_ocr_zones(CPage& page, const tagRECT& image, POLY_BASE_LIST& tree) {
  // The index moves on only when the zone stays. If zone 0 is deleted, the former zone 1 is now
  // zone 0 and must be looked at next. A failed deletion also moves on, which keeps the loop
  // finite.
  for (int i = 0; i < page.OCRZoneCount();) {
    CZone& zone = page.OCRZone(i);
    const bool provisional = is_provisional(page, zone);
    if (provisional || zone.type == table || zone.type == form || holds_machine_code(zone)) {
      add_ocr_zone(zone, image, tree);
    }
    if (!provisional || !page.DeleteOCRZone(i)) ++i;
  }
}

bool lies_in_graphic(const CZone& zone, const POLY_BASE_ILIST& regions) {
  return any_region(regions, [&](const POLY_REGN& region) {
    return is_graphic(region) && to_rect(region.box).contains(zone.bounds());
  });
}

}  // namespace

void add_user_and_grid_zones(CPage& page, POLY_BASE_LIST& tree, POLY_BASE_LIST* colour_regions,
                             PageDescriptor descriptor, bool around_existing_zones, const Palette* palette) {
  const ImageSize size = GetImgSize(page, IMAGEINDEX::bilevel);
  const tagRECT image{0, 0, size.width, size.height};
  POLY_REGN* master = make_master_outline(size.width, size.height, tree);
  set_region_flags_from_zone(around_existing_zones ? graphics_only_page : descriptor, *master);

  // Tables and forms have become OCR zones by now.
  for (int i = 0; i < page.UserZoneCount(); ++i) {
    const CZone& zone = page.UserZone(i);
    // Tables and forms are left out here because add_ocr_zones plants them from their OCR zones;
    // taking both would plant them twice. Around existing zones, just the user's ignore zones are
    // added.
    const bool wanted = around_existing_zones ? zone.type == ignore : zone.type != table && zone.type != form;
    if (wanted && is_well_placed(zone, image)) add_user_zone(page, i, tree);
  }
  if (around_existing_zones) {
    set_ocr_zones_aside(page, image, tree);
  } else {
    add_ocr_zones(page, image, tree);
  }
  if (colour_regions) {
    merge_color_regions_into_zones(page, tree, *colour_regions, GetImgDPI(page, IMAGEINDEX::bilevel), palette);
  }
}

void fill_page_outside_user_zones(CPage& page) {
  const CImage* image = page.GetImage(IMAGEINDEX::recognition);
  if (!image || !page.GetPageDescriptor().user_zones_only() || page.UserZoneCount() == 0) return;
  Vorn_Shape outside;
  outside.Insert(image->bounds());
  for (const CZone& zone : page.user_zones()) {
    // The area stays in the shape and so ends up under ignored OCR zones like the rest of the
    // page.
    if (zone.type == ignore) continue;
    // A zone that is empty or leaves the image yields no rectangles, so nothing is cut out for it.
    for (const tagRECT& rect : usable_rects(zone, image->bounds())) outside.Remove(rect);
  }
  for (const tagRECT& rect : outside.GetRectArray()) {
    CZone zone(ignore, rect);
    zone.filling_method = FILLINGMETHOD::no_text;
    page.InsertOCRZone(page.OCRZoneCount(), std::move(zone));
  }
}

Colour set_missing_zone_colours(CPage& page) {
  if (page.GetPageColor() < no_colour) return page.GetPageColor();
  for (CZone& zone : page.ocr_zones()) {
    // Graphics are passed over, and a zone that has a colour keeps it.
    if (zone.type == graphic || zone.colour < no_colour) continue;
    zone.colour = zone.flags.has(ZoneFlag::inverted) ? black_colour : white_colour;
  }
  page.SetPageColor(black_colour);
  return black_colour;
}

void validate_gridded_tables(CPage& page, const POLY_BASE_ILIST& regions) {
  // Backwards, because a deletion shifts just the zones behind it. Deleting zone 2 of five moves 3
  // and 4 down, and both have been checked already.
  for (int i = page.OCRZoneCount() - 1; i >= 0; --i) {
    const CZone& zone = page.OCRZone(i);
    const bool is_found_table = zone.type == table && !zone.flags.has(ZoneFlag::from_user);
    if (is_found_table && lies_in_graphic(zone, regions)) page.DeleteOCRZone(i);
  }
}

}  // namespace zelk
