/*
 * Fills a page from plain coordinates and gives its letters, zones and lines back as plain values
 * that a test can compare. Letters and zones are tied only by the zone number stored in each
 * letter, which text_of uses to pick them out.
 */
#include "tests/support/zoned_page.h"

namespace zelk::test {

ZonedPage::ZonedPage() {
  Attach(IMAGEINDEX::bilevel, std::make_shared<CImage>(ImageSize{2400, 3000}, Resolution{}, 1));
  CreateImage(IMAGEINDEX::recognition);
}

// The text is not fitted to the rectangle: four characters take 95 pixels, however narrow the zone
// is.
void ZonedPage::add_text(const tagRECT& rect, std::u16string_view text, int error) {
  int left = rect.left;
  for (const char16_t code : text) {
    LETTER letter;
    letter.set_rect({left, rect.top, left + 20, rect.top + 30});
    letter.size = letter.height;
    letter.baseline = letter.top + letter.height;
    letter.code = code;
    letter.error = static_cast<std::uint8_t>(error);
    // The zone is added after its letters, so the count at this point is the number that it gets
    // as the last zone. Adding the zone first would make the letters point one too far.
    letter.zone = static_cast<std::uint16_t>(OCRZoneCount());
    GetLetters().AddLetter(letter);
    left += 25;
  }
  GetLetters().AddLineEnd();
  add_zone(ZONETYPE::text, rect);
}

// The differences are signed, so the ends must be given from left to right and from top to bottom.
// A line at exactly 45 degrees counts as vertical.
void ZonedPage::add_line(int x1, int y1, int x2, int y2, int width) {
  const LineFlag direction = x2 - x1 > y2 - y1 ? LineFlag::horizontal : LineFlag::vertical;
  InsertLine(-1, {x1, y1, x2, y2, width, LineStyle::single, black_colour, LineKind::plain, direction});
}

void ZonedPage::add_frame(const tagRECT& rect, int border_width) {
  // A width of 0 gives a frame without visible borders. The width is kept in 8 bits, so 255 is the
  // largest.
  const Border border{border_width > 0 ? LineStyle::single : LineStyle::none, static_cast<std::uint8_t>(border_width)};
  InsertFrame(-1, {rect, ZONETYPE::text, white_colour, border, border, border, border, {}});
}

std::u16string ZonedPage::text_of(int zone) const {
  std::u16string text;
  for (const LETTER& letter : GetText()) {
    if (letter.zone == zone) text += letter.ends_line() ? u'\n' : letter.code;
  }
  return text;
}

std::vector<tagRECT> ZonedPage::zone_bounds() const {
  std::vector<tagRECT> bounds;
  for (const CZone& zone : ocr_zones()) bounds.push_back(zone.bounds());
  return bounds;
}

std::vector<tagRECT> ZonedPage::line_ends() const {
  std::vector<tagRECT> ends;
  for (const RLINE& line : lines()) ends.push_back({line.x1, line.y1, line.x2, line.y2});
  return ends;
}

}  // namespace zelk::test
