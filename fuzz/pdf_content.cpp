/*
 * Builds tags, text areas, letters and graphics from an input until it is used up. Each round adds
 * one tag, then an area filled with letters that refer to that tag, and in one case of eight a
 * graphic with its bitmap.
 */
#include "fuzz/pdf_content.h"

#include <limits>

#include "fuzz/drawing.h"

namespace zelk::fuzz {
namespace {

tagRECT draw_wild_area(ImageSize size, Input& input) {
  constexpr int wild[] = {std::numeric_limits<int>::min(), -1, 0, 70000, std::numeric_limits<int>::max()};
  if (!input.one_in(8)) return draw_area(size, input);
  return {input.one_of(wild), input.one_of(wild), input.one_of(wild), input.one_of(wild)};
}

PDFTAG draw_tag(ImageSize size, Input& input) {
  using enum PDFTAG::Kind;
  constexpr PDFTAG::Kind kinds[] = {paragraph, paragraph, paragraph, table, table, container_table, figure, figure};
  const int keys = input.below(256);
  PDFTAG tag;
  // One byte holds all four keys, so that tags often share some of them. For example, 200 gives
  // identity 1, section 1, group 0 and cell 3.
  tag.identity = 1 + keys % 8;
  tag.section = keys / 8 % 2;
  tag.group = keys / 16 % 4;
  tag.cell = keys / 64;
  tag.kind = input.one_of(kinds);
  if (tag.kind != paragraph && input.one_in(2)) tag.box = draw_wild_area(size, input);
  return tag;
}

// Rows of letters, of uneven length and indent.
void add_letter_block(PdfContent& content, const tagRECT& area, int raggedness) {
  constexpr int pitch = 24;
  LETTER letter;
  // The tag was added just before, so this is its number counted from 1. The block must therefore
  // come after its tag.
  letter.zone = static_cast<std::uint16_t>(content.tags.size());
  letter.code = u'a';
  for (int y = area.top, row = 0; y < area.bottom; y += 2 * pitch, ++row) {
    // Even rows are shortened at the right by this, odd ones at the left. With a raggedness of 50
    // and a width of 240, row 3 begins 150 further in. The remainder is less than the width, so
    // each row keeps at least one letter.
    const int indent = row * raggedness % area.width();
    for (int x = area.left + row % 2 * indent; x < area.right - (1 - row % 2) * indent; x += pitch) {
      letter.set_rect({x, y, x + pitch - 2, y + pitch});
      content.letters.push_back(letter);
    }
  }
}

}  // namespace

PdfContent draw_pdf_content(ImageSize size, Input& input) {
  PdfContent content;
  content.attributes.set(PdfAttribute::tags_usable, !input.one_in(4));
  while (!input.empty()) {
    content.tags.push_back(draw_tag(size, input));
    const tagRECT area = draw_area(size, input);
    add_letter_block(content, area, input.below(256));
    content.text_areas.push_back(area);
    if (!input.one_in(8)) continue;
    content.graphics.push_back(draw_wild_area(size, input));
    content.bitmaps.push_back(PDBITMAP::upright(content.graphics.back()));
    // There is a last letter, since the area drawn in this round is not empty. The new number may
    // name no tag at all.
    if (input.one_in(8)) content.letters.back().zone = static_cast<std::uint16_t>(input.below(256));
  }
  return content;
}

}  // namespace zelk::fuzz
