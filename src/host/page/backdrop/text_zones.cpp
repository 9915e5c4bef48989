// Chooses the marks that are to be laid out, and makes zones of their blocks.
#include "host/page/backdrop/text_zones.h"

#include <algorithm>
#include <iterator>

#include "host/page/backdrop/lettering.h"
#include "host/page/backdrop/text_blocks.h"
#include "host/page/page_characters.h"
#include "host/page/pdf_info.h"

namespace zelk {
namespace {

// Turns the ink of a page into OCR zones. The lettering found once in the bilevel image becomes a
// list of marks, and the same block search runs over different selections of it: first the page
// outside the taken zones, then the inside of each automatic user zone. User zones and earlier
// tables shape each search twice, by removing the marks in them and by standing as obstacles.
// Zones are appended as they are found, so the order of the calls is the order of the zones.
constexpr int min_picture_heights = 3;  // of the text, for both its sides

// The centre alone decides, so a mark that juts over the edge of a zone still belongs to it, and
// no mark is split.
bool holds_centre(const CZone& zone, const tagRECT& box) { return zone.PntInZone(box.centre_x(), box.centre_y()) >= 0; }

// Thresholding may leave only scraps of a photograph, so the page's own word for where its pictures are counts too.
std::vector<tagRECT> find_picture_boxes(const CPage& page, const Lettering& lettering) {
  std::vector<tagRECT> boxes;
  for (int number = 0; number < lettering.ink.size(); ++number) {
    if (!lettering.is_text(number)) boxes.push_back(lettering.ink[number].box);
  }
  for (const PDBITMAP& bitmap : TransOr2Ocr_PDFINFO_BITMAPS(page, ImfGetBitmapsFromPdfInfo(page.GetPdfInfo()))) {
    // The bilevel image must exist here; DecompPdf returns before this step if it does not.
    boxes.push_back(bitmap.bounds() & page.GetImage(IMAGEINDEX::bilevel)->bounds());
  }
  // The shorter side decides: with text 20 high, a box of 400 by 50 goes and one of 60 by 60
  // stays.
  std::erase_if(boxes, [&](const tagRECT& box) {
    return std::min(box.width(), box.height()) < min_picture_heights * lettering.text_height;
  });
  return boxes;
}

// Frames and backgrounds, which have text in them, are not in its way.
std::vector<PageMark> marks_of_page(const CPage& page, const Lettering& lettering) {
  std::vector<PageMark> marks;
  for (int number = 0; number < lettering.ink.size(); ++number) {
    if (!lettering.is_text(number)) continue;
    const bool is_letter = lettering.kinds[number] == InkKind::letter;
    marks.push_back({lettering.ink[number].box, is_letter ? PageMark::Kind::letter : PageMark::Kind::small_mark});
  }
  for (const tagRECT& box : find_picture_boxes(page, lettering)) {
    const auto is_letter_inside = [&](const PageMark& mark) {
      return mark.kind == PageMark::Kind::letter && box.contains(mark.box);
    };
    // One letter wholly inside is enough to drop the box; small marks do not count. Obstacles
    // added by earlier rounds are no letters, so the order of the boxes does not matter.
    if (std::ranges::none_of(marks, is_letter_inside)) marks.push_back({box, PageMark::Kind::obstacle});
  }
  return marks;
}

// The whole page when `within` is null.
std::vector<PageMark> marks_to_lay_out(std::vector<PageMark> marks, const CZone* within, std::span<const CZone> taken) {
  // A zone is told from `within` by its address, so `within` must point into `taken`. A copy would
  // count as another zone and lose its own marks.
  std::erase_if(marks, [&](const PageMark& mark) {
    return (within && !holds_centre(*within, mark.box)) || std::ranges::any_of(taken, [&](const CZone& zone) {
             return &zone != within && holds_centre(zone, mark.box);
           });
  });
  // Added only after the erasing, which would otherwise remove these obstacles too, as their
  // centres tend to lie in the taken zones.
  for (const CZone& zone : taken) {
    if (&zone != within) marks.push_back({zone.bounds(), PageMark::Kind::obstacle});
  }
  return marks;
}

void add_found_zones(CPage& page, std::vector<PageMark> marks, const BlockSearch& search, int user_zone) {
  for (const TextBlock& block : find_text_blocks(std::move(marks), search)) {
    CZone zone;
    zone.SetRects(block);
    zone.filter = user_zone < 0 ? default_character_filter : page.UserZone(user_zone).filter;
    zone.user_zone = user_zone;
    page.InsertOCRZone(-1, std::move(zone));
  }
}

// A text zone filled by checkmarks is left out, while vertical and turned text counts whatever its
// filling method.
bool prescribes_text(const CZone& zone) {
  if (zone.type == ZONETYPE::text) return zone.filling_method != FILLINGMETHOD::checkmark;
  return zone.type == ZONETYPE::vertical_text || is_turned_text(zone.type);
}

void add_prescribed_zone(CPage& page, int user_zone) {
  CZone zone = page.UserZone(user_zone);
  zone.user_zone = zone.order = user_zone;
  zone.flags.set(ZoneFlag::from_user);
  page.InsertOCRZone(-1, std::move(zone));
}

std::vector<tagRECT> letters_crossed_by_lines(const Lettering& lettering, std::span<const RLINE> lines) {
  std::vector<tagRECT> areas;
  for (const RLINE& line : lines) {
    if (!line.horizontal() || line.width == 0) continue;
    // One pixel high whatever the width of the line: a line at y1 = 50 touches only letters that
    // reach into row 50.
    const tagRECT stroke{line.x1, line.y1, line.x2, line.y1 + 1};
    tagRECT area;
    for (int number = 0; number < lettering.ink.size(); ++number) {
      // All letters on one line merge into one box, gaps included: letters at 100 to 120 and 280
      // to 300 give 100 to 300.
      const tagRECT& box = lettering.ink[number].box;
      if (lettering.kinds[number] == InkKind::letter && box.overlaps(stroke)) area |= box;
    }
    if (!area.is_empty()) areas.push_back(area);
  }
  return areas;
}

}  // namespace

std::vector<tagRECT> DecompPdf(CPage& page) {
  // The user's zones come first, so that they keep their numbers.
  std::vector<CZone> taken(page.user_zones().begin(), page.user_zones().end());
  std::ranges::copy_if(page.ocr_zones(), std::back_inserter(taken),
                       [](const CZone& zone) { return zone.type == ZONETYPE::table; });
  // The tables had to be copied before this, since it empties the page's zones.
  page.FreeOCRZoneBuffer();
  const CImage* bilevel = page.GetImage(IMAGEINDEX::bilevel);
  if (!bilevel) return {};

  const Lettering lettering = find_lettering(page, *bilevel);
  const std::vector<PageMark> marks = marks_of_page(page, lettering);
  const PageDescriptor::Expect columns = page.GetPageDescriptor().columns;
  BlockSearch search{bilevel->bounds(), lettering.text_height, page.lines(), columns != PageDescriptor::Expect::one};
  // With `none` only this search is skipped; the user's zones below are still handled.
  if (columns != PageDescriptor::Expect::none)
    add_found_zones(page, marks_to_lay_out(marks, nullptr, taken), search, -1);
  for (int index = 0; index < page.UserZoneCount(); ++index) {
    if (prescribes_text(taken[index])) add_prescribed_zone(page, index);
    // Zones of other types get no blocks, yet stay in `taken` and so keep the other searches out.
    if (taken[index].type != ZONETYPE::automatic) continue;
    search.area = taken[index].bounds() & bilevel->bounds();
    add_found_zones(page, marks_to_lay_out(marks, &taken[index], taken), search, index);
  }
  return letters_crossed_by_lines(lettering, page.lines());
}

}  // namespace zelk
