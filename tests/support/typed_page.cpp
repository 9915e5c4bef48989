/*
 * Puts letters with computed boxes straight into a page and reads them back as one string in which
 * leaders, line ends and a chosen style can be seen. Rules go to two places: add_rule and add_dots
 * fill the list of the root region, while add_page_line hands its line to the page itself.
 */
#include "tests/support/typed_page.h"

#include <memory>

namespace zelk::test {
namespace {

constexpr tagRECT page_area{0, 0, 1600, 1200};

// The leader is tested before the code, so a leader is spelled by its kind whatever code it
// carries.
std::string spelled(const LETTER& letter) {
  if (letter.leader == LeaderKind::dotted) return "<dots>";
  if (letter.leader == LeaderKind::solid) return "<solid>";
  if (letter.leader == LeaderKind::dashed) return "<dashes>";
  if (letter.ends_line()) return "\n";
  return {letter.code < 0x80 ? static_cast<char>(letter.code) : '?'};
}

}  // namespace

// The tree owns the region and root only refers to it, so tree must stay declared before root.
TypedPage::TypedPage() : root(*tree.push_back(std::make_unique<POLY_REGN>(to_box(page_area)))->as<POLY_REGN>()) {
  for (const IMAGEINDEX index : {IMAGEINDEX::bilevel, IMAGEINDEX::recognition}) {
    page.Attach(index, std::make_shared<CImage>(ImageSize{page_area.right, page_area.bottom}, Resolution{}, 1));
  }
  page.InsertOCRZone(-1, CZone(ZONETYPE::text, page_area));
}

void TypedPage::type(int left, int baseline, std::u16string_view text) {
  CLetterCont& letters = page.GetLetters();
  // Blanks advance the position too, so a letter's place depends on its index alone: in "ab  c"
  // typed from 20, the c stands at 100.
  for (std::size_t index = 0; index < text.size(); ++index, left += pitch) {
    if (text[index] == u' ') continue;
    // The space is added only when a letter follows, so a run of blanks gives one space and blanks
    // at the end give none.
    if (index > 0 && text[index - 1] == u' ') letters.AddSpace(left, 1, false);
    const bool dot = text[index] == u'.';
    LETTER letter;
    letter.code = text[index];
    letter.set_rect({left, baseline - (dot ? 4 : letter_size), left + (dot ? 4 : letter_width), baseline});
    letter.size = letter_size;
    letter.baseline = static_cast<std::uint16_t>(baseline);
    letter.ends.set(LetterEnd::word, index + 1 == text.size() || text[index + 1] == u' ');
    letters.AddLetter(letter);
  }
  letters.AddLineEnd();
}

RULE_LINE& TypedPage::add_rule(I2COORD from, I2COORD to, int width) {
  // Only equal x makes a rule vertical; a slanted one counts as horizontal.
  const POLY_SHAPE shape = from.x == to.x ? POLY_SHAPE::vertical_line : POLY_SHAPE::horizontal_line;
  return *root.lines.emplace_back(shape, from, to, static_cast<float>(width));
}

RULE_LINE& TypedPage::add_dots(int left, int right, int y, int count) {
  RULE_LINE& rule = add_rule({left, y}, {right, y}, 4);
  rule.dash_kind = DashKind::dotted;
  rule.dash_length = 4;
  rule.dash_count = count;
  return rule;
}

void TypedPage::add_page_line(I2COORD from, I2COORD to, int width) {
  const LineFlag direction = from.x == to.x ? LineFlag::vertical : LineFlag::horizontal;
  page.InsertLine(-1, {from.x, from.y, to.x, to.y, width, LineStyle::single, black_colour, LineKind::plain, direction});
}

std::string TypedPage::text(LetterStyle bracketed) const {
  std::string text;
  bool open = false;
  for (const LETTER& letter : page.GetText()) {
    // A bracket is written only where the style changes, before the letter that changes it: with b
    // and c underlined, "abcd" reads "a[bc]d".
    if (letter.style.has(bracketed) != open) text += (open = !open) ? '[' : ']';
    text += spelled(letter);
  }
  // A style that lasts to the final letter has no later change to close its bracket.
  return open ? text + ']' : text;
}

}  // namespace zelk::test
