#include "reader/missed_text.h"

#include <algorithm>

#include "host/image/image_ops.h"
#include "host/language/character_classes.h"

namespace zelk::reader {
namespace {

struct Line {
  tagRECT box;
  int letter_count = 0;
  bool has_word = false;

  // A tick or an arrow may well be none, and the dots on which a form is filled in are none.
  bool is_text() const {
    constexpr int min_letters = 3;
    return has_word && letter_count >= min_letters;
  }

  bool goes_on_with(const tagRECT& letter) const {
    return letter.v_overlap(box) > 0 && letter.left >= box.left &&
           letter.left - box.right <= 2 * std::max(letter.height(), box.height());
  }
};

// 1 where text was read, or will be read sideways.
CImage known_text(const CPage& page) {
  CImage known(GetImgSize(page, IMAGEINDEX::bilevel), {}, 1);
  for (const LETTER& letter : page.GetText()) {
    const tagRECT box = letter.rect();
    if (!letter.is_space() || letter.leader != LeaderKind::none) known.nsW32_SetRect(&box);
  }
  for (const CZone& zone : page.ocr_zones()) {
    if (is_turned_text(zone.type)) known.nsW32_SetRect(&zone.bounds());
  }
  return known;
}

std::vector<Line> lines_of_text_layer(const CPage& page) {
  std::vector<Line> lines;
  for (const LETTER& letter : page.GetPdfLetters()->GetText()) {
    if (letter.is_space() || letter.ends.has(LetterEnd::turned)) continue;
    const tagRECT box = letter.rect();
    if (lines.empty() || !lines.back().goes_on_with(box)) lines.emplace_back();
    Line& line = lines.back();
    line.box |= box;
    ++line.letter_count;
    line.has_word |= ChrUIsAlNum(letter.code);
  }
  return lines;
}

}  // namespace

std::vector<tagRECT> missed_text_areas(const CPage& page) {
  if (!page.isTextualPdf() || page.UserZoneCount() > 0) return {};
  const CImage known = known_text(page);
  std::vector<tagRECT> areas;
  for (const Line& line : lines_of_text_layer(page)) {
    // The letters of a watermark run across the text.
    const bool was_read = ImageHistogram(known, &line.box)[1] > 0;
    if (was_read || !line.is_text()) continue;
    const tagRECT area = line.box.grown(2, 2);
    const bool goes_on = !areas.empty() && area.h_overlap(areas.back()) > 0 && area.top > areas.back().top &&
                         area.top - areas.back().bottom < area.height();
    if (!goes_on) areas.emplace_back();
    areas.back() |= area;
  }
  return areas;
}

}  // namespace zelk::reader
