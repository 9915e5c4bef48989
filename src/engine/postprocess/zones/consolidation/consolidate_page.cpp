// The zones of a scan go before the judges. A rendered page has no noise, and needs only tidying.
#include "engine/postprocess/zones/consolidation/consolidate_page.h"

#include <algorithm>

#include "engine/postprocess/zones/consolidation/consolidation_debug.h"
#include "engine/postprocess/zones/consolidation/pdf_labels.h"
#include "engine/postprocess/zones/consolidation/zone_judge.h"
#include "engine/postprocess/zones/zone_letters.h"
#include "engine/postprocess/zones/zone_rects.h"
#include "host/services/settings.h"

namespace zelk {
namespace {

BOOL_THRESHOLD disable_text_zone_conv{"_Disable_TextZoneConv", false};  // takes every text zone for text
BOOL_THRESHOLD zconv_debug_PDF{"zconv_debug_PDF", false};               // treats every page as a PDF page with letters
BOOL_THRESHOLD zconv_convertinframes{"zconv_convertinframes", true};    // also looks at the zones inside frames

constexpr int max_mismatched_records = 15;
constexpr int max_mismatched_letters = 11;

void delete_empty_text_zones(CPage& page) {
  for (int index = page.OCRZoneCount() - 1; index >= 0; --index) {
    const CZone& zone = page.OCRZone(index);
    if (zone.type == ZONETYPE::text && !zone.flags.has_any({ZoneFlag::from_user, ZoneFlag::tagged})) {
      delete_empty_ocr_zone(page, index);
    }
  }
}

// A few letters of the text layer that all fail to match the picture.
bool is_short_and_mismatched(std::span<const LETTER> run) {
  const auto is_mismatched = [](const LETTER& l) { return l.is_space() || l.marks.has(LetterMark::doubtful); };
  return run.size() <= max_mismatched_records && std::ranges::all_of(run, is_mismatched) &&
         std::ranges::count(run, false, &LETTER::is_space) <= max_mismatched_letters;
}

void convert_small_flagged_text_zones(CPage& page) {
  for (int first = 0; first < page.GetLetters().size();) {
    const std::span<const LETTER> rest = page.GetText().subspan(first);
    const int index = rest.front().zone;
    const std::span run(rest.begin(), std::ranges::find_if(rest, [&](const LETTER& l) { return l.zone != index; }));
    CZone* zone = index < page.OCRZoneCount() ? &page.OCRZone(index) : nullptr;
    if (zone && zone->type == ZONETYPE::text && was_found_by_engine(*zone, page) && is_short_and_mismatched(run)) {
      zone->type = ZONETYPE::graphic;
      page.GetLetters().DeleteLetters(first, static_cast<int>(run.size()));
    } else {
      first += static_cast<int>(run.size());
    }
  }
}

// By the areas of the frame and of what it holds.
bool is_framed_picture(std::int64_t frame, std::int64_t picture, std::int64_t text) {
  if (text == 0) return picture > frame / 8;
  const bool has_only_scraps = text < frame / 100;
  return has_only_scraps && picture > 2 * frame / 3;
}

// Such as the caption "Fig. 12" under the picture.
bool is_clearly_read(const PconZoneRec& zone) {
  constexpr int min_letters = 3;
  constexpr int max_error = 32;
  const auto is_letter = [](const LETTER& letter) { return !letter.is_space(); };
  const auto is_sure = [&](const LETTER& l) { return is_letter(l) && l.error_estimate() <= max_error; };
  const auto count = std::ranges::count_if(zone.letters, is_letter);
  return count >= min_letters && 4 * std::ranges::count_if(zone.letters, is_sure) >= 3 * count;
}

// In a frame around a picture, the specks and scraps of text are part of the picture.
void convert_zones_in_frame(PconZoneList& list, const tagRECT& frame) {
  std::int64_t text = 0;
  std::int64_t picture = 0;
  for (const PconZoneRec& zone : list.records()) {
    if (!frame.contains(zone.box) || zone.kind == ZoneKind::other) continue;
    (zone.kind == ZoneKind::text || zone.kind == ZoneKind::table ? text : picture) += zone.area;
  }
  if (!is_framed_picture(frame.area(), picture, text)) return;
  for (PconZoneRec& zone : list.records()) {
    if (zone.is_protected || !frame.contains(zone.box)) continue;
    const bool is_scrap = zone.kind == ZoneKind::text && !is_clearly_read(zone);
    if (zone.kind == ZoneKind::noise || is_scrap) zone.kind = ZoneKind::graphics;
  }
}

void convert_zones_in_frames(PconZoneList& list) {
  for (const CELL_INFO& frame : list.page().frames()) convert_zones_in_frame(list, frame.rect);
}

void text_zone_conv(PconZoneList& list) {
  const CPage& page = list.page();
  if (sts_bSureText || disable_text_zone_conv || page.GetPageDescriptor().table_text_apart) return;
  for (PconZoneRec& zone : list.records()) {
    if (zone.kind == ZoneKind::text && !zone.is_protected) zone.kind = judge_zone(zone, list);
  }
  if (zconv_convertinframes) convert_zones_in_frames(list);
  if (page.isTextualPdf() || zconv_debug_PDF) convert_pdf_text_near_graphics(list);
  show_zones_after_pcon(list);
}

}  // namespace

void ConsolidatePage(CPage& page, PageDescriptor descriptor) {
  if (page.GetImage(IMAGEINDEX::palette)) {
    delete_empty_text_zones(page);
    convert_small_flagged_text_zones(page);
    return;
  }
  PconZoneList list(page);
  text_zone_conv(list);
  list.apply_decisions(descriptor);
}

}  // namespace zelk
