// The last step of zone location: each region that is to be read or kept becomes a zone of the page.

#include "engine/postprocess/zones/zone_conversion.h"

#include <algorithm>
#include <utility>

#include "engine/geometry/rects/polygon_rects.h"
#include "engine/geometry/region/region.h"
#include "engine/layout/records/region_kinds.h"
#include "host/image/text_measures.h"
#include "host/page/retain_colour.h"
#include "host/page/tables/ruled/turned_cells.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

// Writes the located regions back to the page as OCR zones. Regions without a user zone first
// borrow index and order from an ancestor. ZoneWriter then refreshes zones that already stand,
// adds the text zones, tries graphics as turned text, and adds the remaining graphics. That order
// matters, because the vertical_text flag that the turned-text step keeps or clears decides which
// graphics are left for the last step. A final sort puts the page's zones in order.
const POLY_REGN* nearest_zoned_ancestor(const POLY_REGN& region) {
  for (const POLY_BASE* node = region.parent; node; node = node->parent) {
    const POLY_REGN* ancestor = node->as<POLY_REGN>();
    if (ancestor && ancestor->zone_index >= 0) return ancestor;
  }
  return nullptr;
}

// Gives a region without a user zone the index of its nearest ancestor that has one. Regions that
// carry one of the given flags keep their own zone_order and take over the index alone.
void inherit_user_zones(POLY_BASE_ILIST& regions, Flags<REGN_FLAGS> with_own_order) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    const POLY_REGN* ancestor = region.zone_index < 0 ? nearest_zoned_ancestor(region) : nullptr;
    if (!ancestor) continue;
    region.zone_index = ancestor->zone_index;
    if (!region.region_flag(with_own_order)) region.zone_order = ancestor->zone_order;
  }
}

// What is found inside a tagged container is read in the container's turn, not before all tagged paragraphs.
void inherit_tagged_order(POLY_BASE_ILIST& regions) {
  for (POLY_REGN& region : only<POLY_REGN>(regions)) {
    // The climb ends at the first order that is not negative. A tagged ancestor whose own order is
    // still negative does not stop it, so the next one further out is tried.
    for (const POLY_BASE* node = region.parent; node && region.zone_order < 0; node = node->parent) {
      const POLY_REGN* ancestor = node->as<POLY_REGN>();
      if (ancestor && ancestor->region_flag(REGN_FLAGS::tagged)) region.zone_order = ancestor->zone_order;
    }
  }
}

// Which way the text in the area is turned; `graphic` if it holds none.
ZONETYPE detect_rotated_text(const CImage& image, const tagRECT& area) {
  CImage turned;
  // The area is turned right before its orientation is measured, so the answer is what is still
  // missing after that turn. None missing means left_text, and a half turn missing means
  // right_text. A quarter turn missing would mean that the text was not lying on its side to begin
  // with, which counts as graphic.
  if (!turned.RotateImageArea(image, &area, IMG_ROTATE::right)) return ZONETYPE::graphic;
  const std::optional<IMG_ROTATE> further_turn = ImageOrientDetect(turned);
  // A short line, such as the credit beside a photograph, says too little about its orientation.
  if (!further_turn) {
    const ZONETYPE type = text_direction_in(image, area);
    return is_turned_text(type) ? type : ZONETYPE::graphic;
  }
  if (further_turn == IMG_ROTATE::none) return ZONETYPE::left_text;
  return further_turn == IMG_ROTATE::down ? ZONETYPE::right_text : ZONETYPE::graphic;
}

// Zones of equal order, as those found in one container, stay in reading order.
void sort_zones(std::span<CZone> zones) { std::ranges::stable_sort(zones, {}, &CZone::order); }

// Carries out the steps of ZConv on one page. It keeps references to the page and the image and a
// pointer to the palette, so these must outlive it.
class ZoneWriter {
 public:
  ZoneWriter(CPage& page, const CImage& image, const Palette* palette, ParseFlags flags, bool table_text_apart)
      : page_(page), image_(image), palette_(palette), flags_(flags), table_text_apart_(table_text_apart) {}

  // The zones that decomposition was kept out of.
  void refresh_unparsed_zones() {
    // When parsing around existing zones, plain and vertical text zones were set aside as well and
    // need the same refresh as turned text.
    const bool text_too = flags_.has(ParseFlag::around_existing_zones);
    for (CZone& zone : page_.ocr_zones()) {
      const bool is_text = zone.type == ZONETYPE::text || zone.type == ZONETYPE::vertical_text;
      if (!is_turned_text(zone.type) && !(text_too && is_text)) continue;
      POLY_REGN* region = outline_cast<POLY_REGN>(zone.region);
      // Zones that were kept out of decomposition were planted as ignore; a region of another type
      // is not theirs to refresh from. Without a region the zone stays as it is.
      if (region && (region->type == REGN_TYPE::NOIS || region->type == REGN_TYPE::IGN)) finish_ocr_zone(zone, *region);
    }
  }

  void refresh_table_zone(POLY_REGN& region) {
    const std::span<CZone> zones = page_.ocr_zones();
    // Matched by the region's address, as a region does not know the index of its OCR zone. If no
    // table zone points to it, nothing happens.
    const auto zone = std::ranges::find_if(
        zones, [&](const CZone& other) { return other.type == ZONETYPE::table && other.region == &region; });
    if (zone != zones.end()) finish_ocr_zone(*zone, region);
  }

  void make_text_zone(POLY_REGN& region) {
    if (region.type != REGN_TYPE::TEXT || region.box.is_unset() || belongs_to_table_or_form(region)) return;
    const CZone* user_zone = user_zone_of(region);
    // Starting from the user's zone carries its other settings over to each text zone found inside
    // it.
    CZone zone = user_zone ? *user_zone : CZone();
    const bool vertical = zone.type == ZONETYPE::vertical_text ||
                          (flags_.has_any(asian_parse) && region.region_flag(REGN_FLAGS::vertical_text));
    zone.type = vertical ? ZONETYPE::vertical_text : ZONETYPE::text;
    zone.colour = no_colour;
    // The later steps set these flags but do not clear them, so what was copied from the user's
    // zone must go first. note_origin sets from_user again unless the user's zone is automatic.
    zone.flags.clear({ZoneFlag::inverted, ZoneFlag::from_user});
    if (table_text_apart_) zone.flags.set(ZoneFlag::sure_text);
    zone.SetSeq(region.sequence);
    append_zone(std::move(zone), region, region_zone_rects(region));
  }

  // A graphic that turns out to be no text loses its mark.
  void make_turned_text_zone(POLY_REGN& region) {
    if (!is_graphic(region) || !region.region_flag(REGN_FLAGS::vertical_text) || region.box.is_unset()) return;
    const std::vector<tagRECT> rects = region_zone_rects(region);
    CZone zone;
    // An area of several rectangles is not examined and stays a graphic, since its box would take
    // in things beside it.
    zone.type = rects.size() == 1 ? detect_rotated_text(image_, to_rect(region.box)) : ZONETYPE::graphic;
    if (is_turned_text(zone.type)) {
      append_zone(std::move(zone), region, rects);
    } else {
      // With the flag gone, the last loop of ZConv takes the region for a graphic zone.
      region.set_region_flag(REGN_FLAGS::vertical_text, false);
    }
  }

  void make_graphic_zone(const POLY_REGN& region) {
    const std::vector<tagRECT> rects = clipped(Poly2Shape(region));
    // One rectangle that is empty after clipping drops the whole graphic, whereas append_zone
    // drops just the empty rectangles of a text zone.
    if (rects.empty() || std::ranges::any_of(rects, &tagRECT::is_empty)) return;
    CZone zone;
    zone.type = ZONETYPE::graphic;
    zone.filling_method = FILLINGMETHOD::no_text;
    // Can be true only when the search for turned text is off; otherwise a region that still has
    // the flag has become text and does not get here.
    zone.flags.set(ZoneFlag::turned, region.region_flag(REGN_FLAGS::vertical_text));
    zone.SetRects(rects);
    // Only the origin is noted: a graphic zone gets no background colour and no pointer to its
    // region.
    note_origin(zone, region);
    page_.InsertOCRZone(page_.OCRZoneCount(), std::move(zone));
  }

 private:
  const CZone* user_zone_of(const POLY_REGN& region) const {
    const int index = region.zone_index;
    return index >= 0 && index < page_.UserZoneCount() ? &page_.UserZone(index) : nullptr;
  }

  bool belongs_to_table_or_form(const POLY_REGN& region) const {
    // Text below a table region is the table's own unless the caller wants table text apart.
    if (!table_text_apart_ && region.typed_ancestor(REGN_TYPE::TABL)) return true;
    const CZone* zone = user_zone_of(region);
    // A tagged cell gets a zone of its own even inside a user's table or form.
    return zone && !region.region_flag(REGN_FLAGS::tagged_cell) &&
           (zone->type == ZONETYPE::table || zone->type == ZONETYPE::form);
  }

  std::vector<tagRECT> clipped(std::vector<tagRECT> rects) const {
    // A rectangle off the image becomes empty but stays in the list, so callers must deal with
    // empty ones.
    for (tagRECT& rect : rects) rect &= image_.bounds();
    return rects;
  }

  std::vector<tagRECT> region_zone_rects(const POLY_REGN& region) const { return clipped(PolyToRectArray(region)); }

  void append_zone(CZone zone, POLY_REGN& region, std::vector<tagRECT> rects) {
    std::erase_if(rects, [](const tagRECT& rect) { return rect.is_empty(); });
    if (rects.empty()) return;
    zone.SetRects(rects);
    zone.filter = region.character_filter;
    finish_ocr_zone(zone, region);
    page_.InsertOCRZone(page_.OCRZoneCount(), std::move(zone));
  }

  void note_origin(CZone& zone, const POLY_REGN& region) const {
    if (const CZone* user_zone = user_zone_of(region)) {
      // An automatic user zone only says where to look, so what is found in it does not count as
      // the user's.
      if (user_zone->type != ZONETYPE::automatic) zone.flags.set(ZoneFlag::from_user);
      if (user_zone->GetFieldName()) zone.field_name = user_zone->field_name;
    }
    if (region.region_flag(REGN_FLAGS::tagged)) zone.flags.set(ZoneFlag::tagged);
    zone.user_zone = region.zone_index;
    // With no order of its own, a region in user zone 3 gets order 3. With neither, the order is
    // negative and the zone sorts to the front.
    zone.order = region.zone_order >= 0 ? region.zone_order : region.zone_index;
    zone.section = region.section;
  }

  void finish_ocr_zone(CZone& zone, POLY_REGN& region) const {
    note_origin(zone, region);
    if (region.region_flag(REGN_FLAGS::tagged_cell)) zone.flags.set(ZoneFlag::tagged_cell);
    if (region.region_flag(REGN_FLAGS::tagged_complete)) zone.flags.set(ZoneFlag::tagged_whole);
    // Inversion is relative to the page: an inverse region on an inverted page counts as normal,
    // and a region that is not inverse counts as inverted there.
    const bool inverted = region.region_flag(REGN_FLAGS::inverse) != page_.GetInversion();
    if (inverted) zone.flags.set(ZoneFlag::inverted);
    // Without an answer the zone keeps its colour, which for a new text zone is no_colour.
    zone.colour = background_colour(region.color(), inverted).value_or(zone.colour);
    if (region.color() == no_outline_color_inverse) zone.flags.set(ZoneFlag::undecided_colour);
    zone.region = &region;
  }

  std::optional<Colour> background_colour(int index, bool inverted) const {
    // Tested before the setting, so an undecided colour is reported even when no colours are to be
    // retained.
    if (index == no_outline_color_inverse) return undecided_colour;
    const RetainColour retain{sts_RetainColor.value()};
    if (retain == RetainColour::none) return std::nullopt;
    if (retain == RetainColour::own_colours && index < no_outline_color) {
      return palette_ ? (*palette_)[index].packed() : grey_colour(static_cast<std::uint8_t>(index));
    }
    // Also reached with own_colours when the region has no colour of its own. If the page has a
    // palette image, plain black or white is not assumed.
    if (page_.GetImage(IMAGEINDEX::palette)) return std::nullopt;
    return inverted ? black_colour : white_colour;
  }

  CPage& page_;
  const CImage& image_;
  const Palette* palette_;
  const ParseFlags flags_;
  const bool table_text_apart_;
};

}  // namespace

RECERR ZConv(POLY_BASE_ILIST& text_regions, POLY_BASE_ILIST& other_regions, CPage& page, const Palette* palette,
             PageDescriptor descriptor, ParseFlags flags, bool table_text_apart) {
  // The zones of a form page are left as they are, unsorted too.
  if (descriptor.form) return RECERR::ok;
  const CImage* image = ImgGetImg(page, IMAGEINDEX::bilevel);
  if (!image) return kRecSetError(RECERR::no_image, "ZConv");
  // Tagged cells keep their own order among the text regions; among the other regions only tagged
  // ones do.
  inherit_user_zones(text_regions, {REGN_FLAGS::tagged, REGN_FLAGS::tagged_cell});
  inherit_user_zones(other_regions, REGN_FLAGS::tagged);
  inherit_tagged_order(text_regions);

  ZoneWriter writer(page, *image, palette, flags, table_text_apart);
  // Comes before any zone is added, so it walks only those that already stood on the page.
  writer.refresh_unparsed_zones();
  for (POLY_REGN& region : only<POLY_REGN>(text_regions)) writer.make_text_zone(region);

  const bool find_turned_text = !flags.has(ParseFlag::no_rotated_text) && sts_DecompFindRotatedText != 0;
  for (POLY_REGN& region : only<POLY_REGN>(other_regions)) {
    if (region.type == REGN_TYPE::TABL) writer.refresh_table_zone(region);
    if (find_turned_text) writer.make_turned_text_zone(region);
  }
  // A pass of its own, after all turned text is settled. As the sort is stable, graphics also stay
  // behind new text zones of equal order.
  for (const POLY_REGN& region : only<POLY_REGN>(other_regions)) {
    const bool became_text = find_turned_text && region.region_flag(REGN_FLAGS::vertical_text);
    if (is_graphic(region) && !became_text) writer.make_graphic_zone(region);
  }
  // Moves zones about, so zone indices taken before this point no longer hold.
  sort_zones(page.ocr_zones());
  return RECERR::ok;
}

}  // namespace zelk
