// Decides from the descriptor and the zones where the page is parsed, and where ruling lines are looked for.

#include "engine/postprocess/zones/parse_masks.h"

#include <utility>

#include "engine/postprocess/zones/parse_masks_debug.h"
#include "engine/postprocess/zones/zone_rects.h"
#include "host/base/threshold.h"
#include "host/image/image_ops.h"

namespace zelk {
namespace {

// At 0, such a page gets a line search only where a zone asks for one. It matters only once the
// early returns of make_pageparse_images are passed.
INT_THRESHOLD zconv_retainrulelines{"zconv_retainrulelines", 1};  // also on a page that expects no tables

using enum ZONETYPE;

// Differs from holds_no_lines below: plain text is parsed but not searched for lines, and a form
// likewise.
bool is_left_unparsed(ZONETYPE type) { return type == graphic || type == ignore || is_turned_text(type); }
bool holds_no_lines(ZONETYPE type) { return type == text || type == graphic || type == ignore || type == form; }
// A table zone that already has its table needs no search.
bool needs_line_search(const CZone& zone) { return zone.type == automatic || (zone.type == table && !zone.table); }

CImage mask_for(const CImage& image, bool set) {
  CImage mask(image.size(), image.resolution(), 1);
  if (set) mask.nsW32_SetRect();
  return mask;
}

// The result points into the page. One zone of several rectangles does not qualify, even if its
// bounds fill the image.
const CZone* sole_page_sized_zone(const CPage& page, const CImage& image) {
  if (page.UserZoneCount() != 1) return nullptr;
  const CZone& zone = page.UserZone(0);
  return zone.rects().size() == 1 && zone.bounds() == image.bounds() ? &zone : nullptr;
}

// Where zones overlap, the one that lets something through wins.
void apply_user_zones(const CPage& page, CImage& parsed, ParseMask& lines) {
  // All clearing comes before any setting; in a single loop the order of the zones would decide.
  // Where a text zone overlaps an ignored one, the shared part is parsed.
  for (const CZone& zone : page.user_zones()) {
    for (const tagRECT& rect : usable_rects(zone, parsed.bounds())) {
      if (is_left_unparsed(zone.type)) parsed.ClearRect(&rect);
      if (holds_no_lines(zone.type) && !lines.skip_lines) lines.image.ClearRect(&rect);
    }
  }
  for (const CZone& zone : page.user_zones()) {
    for (const tagRECT& rect : usable_rects(zone, parsed.bounds())) {
      if (!is_left_unparsed(zone.type)) parsed.nsW32_SetRect(&rect);
      if (!needs_line_search(zone)) continue;
      lines.image.nsW32_SetRect(&rect);
      // One such zone brings the line search back even if the descriptor had ruled it out.
      lines.skip_lines = false;
    }
  }
}

void clear_ocr_zones(const CPage& page, CImage& mask) {
  for (const CZone& zone : page.ocr_zones()) {
    for (const tagRECT& rect : zone.rects()) mask.ClearRect(&rect);
  }
}

}  // namespace

ParseMask make_pageparse_images(CImage& image_copy, CPage& page, PageDescriptor descriptor, ParseFlags flags) {
  const bool around_zones = flags.has(ParseFlag::around_existing_zones);
  const bool zones_only = descriptor.user_zones_only();
  const bool has_zones = page.UserZoneCount() > 0 || (around_zones && page.OCRZoneCount() > 0);
  // Nothing confines the parse, so the image stays untouched; if only user zones count and there
  // are none, nothing is left to parse.
  if (!has_zones && !descriptor.form) return {.image = {}, .skip_lines = zones_only, .nothing_to_parse = zones_only};

  if (const CZone* zone = sole_page_sized_zone(page, image_copy); zone && zone->type != form) {
    if (zone->type != graphic && zone->type != ignore) return {.image = mask_for(image_copy, true)};
    // A graphic page skips the lines but still goes to the parse; only an ignored one ends it.
    return {.image = {}, .skip_lines = true, .nothing_to_parse = zone->type == ignore};
  }

  const bool lines_unwanted =
      zones_only || descriptor.form || (descriptor.tables == PageDescriptor::Expect::none && !zconv_retainrulelines);
  ParseMask lines{.image = mask_for(image_copy, !lines_unwanted),
                  .skip_lines = lines_unwanted || flags.has(ParseFlag::plain_line_search)};
  // With user zones only, the page starts closed and zones open it; otherwise it starts open and
  // zones close parts.
  CImage parsed = mask_for(image_copy, !zones_only);
  apply_user_zones(page, parsed, lines);
  // After the user zones, so that existing zones stay free of line search even where a user zone
  // asks for it.
  if (around_zones) clear_ocr_zones(page, lines.image);
  AndImgs(image_copy, parsed);
  // An empty image otherwise stands for everywhere, so skip_lines must be read first.
  if (lines.skip_lines) lines.image.Free();
  show_parse_masks(image_copy, lines);
  return lines;
}

}  // namespace zelk
