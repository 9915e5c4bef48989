/*
 * Finds lines of a PDF's text layer that recognition passed over. The letters already read, and
 * the zones of turned text, are painted into a mask, and the layer's letters are strung into lines
 * in their own order. A line that touches no painted pixel was missed. It is then tied to its
 * table cell, if that cell is still empty, and joined to the missed line before it where the two
 * lie close together.
 */
#include "reader/missed_text.h"

#include <algorithm>
#include <set>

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

  // The gap allowed grows with the taller of the two: at heights of 10 and 12, a letter may begin
  // up to 24 pixels beyond the box. One that starts left of the box opens a new line, even at the
  // same height.
  bool goes_on_with(const tagRECT& letter) const {
    return letter.v_overlap(box) > 0 && letter.left >= box.left &&
           letter.left - box.right <= 2 * std::max(letter.height(), box.height());
  }
};

// 1 where text was read, or will be read sideways.
CImage known_text(const CPage& page) {
  CImage known(GetImgSize(page, IMAGEINDEX::bilevel), {}, 1);
  for (const LETTER& letter : page.GetText()) {
    // A plain space stays unpainted, as it proves nothing read, but one with a leader counts as
    // text.
    const tagRECT box = letter.rect();
    if (!letter.is_space() || letter.leader != LeaderKind::none) known.nsW32_SetRect(&box);
  }
  for (const CZone& zone : page.ocr_zones()) {
    if (is_turned_text(zone.type)) known.nsW32_SetRect(&zone.bounds());
  }
  return known;
}

// Calls for a page with a text layer, so missed_text asks isTextualPdf first.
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

std::set<CellPlace> filled_cells(const CPage& page) {
  std::set<CellPlace> filled;
  for (const LETTER& letter : page.GetText()) {
    if (!letter.is_space() || letter.leader != LeaderKind::none) filled.insert({letter.zone, letter.cell});
  }
  return filled;
}

}  // namespace

std::optional<CellPlace> cell_around(const CPage& page, const tagRECT& line) {
  for (int index = 0; index < page.OCRZoneCount(); ++index) {
    const CZone& zone = page.OCRZone(index);
    const tagRECT& bounds = zone.bounds();
    if (!zone.table || !bounds.contains(line)) continue;
    // The table counts from its zone's corner, not the page's. A negative answer means no cell
    // there, and the search goes on with the next zone.
    const int cell = zone.table->cell_at(line.centre_x() - bounds.left, line.centre_y() - bounds.top);
    if (cell >= 0) return CellPlace{index, cell};
  }
  return std::nullopt;
}

std::vector<MissedText> missed_text(const CPage& page) {
  if (!page.isTextualPdf() || page.UserZoneCount() > 0) return {};
  const CImage known = known_text(page);
  const std::set<CellPlace> filled = filled_cells(page);
  std::vector<MissedText> missed;
  for (const Line& line : lines_of_text_layer(page)) {
    // The letters of a watermark run across the text.
    const bool was_read = ImageHistogram(known, &line.box)[1] > 0;
    if (was_read || !line.has_word) continue;
    std::optional<CellPlace> cell = cell_around(page, line.box);
    // Without its cell, the line is judged like text outside tables and needs three letters.
    if (cell && filled.contains(*cell)) cell.reset();
    if (!cell && !line.is_text()) continue;  // but a lone "0" in its cell is an entry
    const tagRECT area = line.box.grown(2, 2);
    // Looks only at the area found last. An area 14 high whose top is 120 joins one that ends at
    // 107, 13 pixels above, but not one that ends at 106. Two lines outside any table count as
    // having the same cell.
    const auto goes_on = [&](const MissedText& above) {
      return above.cell == cell && area.h_overlap(above.area) > 0 && area.top > above.area.top &&
             area.top - above.area.bottom < area.height();
    };
    if (missed.empty() || !goes_on(missed.back())) missed.push_back({{}, cell});
    missed.back().area |= area;
  }
  return missed;
}

}  // namespace zelk::reader
