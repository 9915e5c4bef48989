/*
 * Lays text out as positioned words: paragraphs are first broken into lines, which then go into
 * columns. `typeset` needs its order of steps, since the title decides where the columns start,
 * the picture takes room from the last one, and a page without a set width or height gets its size
 * from its contents. `LineBreaker` moves a pen through one paragraph at a time; its lines know
 * nothing of columns until `place_line` shifts them. Positions are in pixels, glyph advances in
 * ems.
 */
#include "training/pages/typesetter.h"

#include <algorithm>
#include <cmath>
#include <limits>

#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"
#include "training/pages/markup.h"

namespace zelk::training {

namespace {

constexpr float endless = std::numeric_limits<float>::infinity();
constexpr int rule_thickness = 4;
constexpr float descent = 0.25f;  // ems below the last baseline

// Pieces of no length are dropped, so doubled spaces count as one and an empty line makes no
// paragraph.
std::vector<std::u16string_view> split(std::u16string_view text, char16_t separator) {
  std::vector<std::u16string_view> pieces;
  for (std::size_t start = 0, end = 0; start < text.size(); start = end + 1) {
    end = std::min(text.find(separator, start), text.size());
    if (end > start) pieces.push_back(text.substr(start, end - start));
  }
  return pieces;
}

// Before a consonant that opens a syllable, with a few letters on either side.
bool can_hyphenate(std::u16string_view word, std::size_t at) {
  const auto is_vowel = [](char16_t c) { return is_one_of(U2I(c).base, u"aeiouyıαεηιουωаеиіоуыэюя"); };
  // At least two letters stay before the hyphen and three go after it; testing `at` first also
  // keeps `substr` in range. "letter" breaks at 3 into "let-ter". An "h" never opens the second
  // part, which keeps pairs such as "th" whole.
  return at >= 2 && at + 3 <= word.size() && std::ranges::all_of(word.substr(at - 1, 4), ChrUIsLower) &&
         !is_vowel(word[at]) && word[at] != u'h' && is_vowel(word[at + 1]);
}

// Breaks paragraphs into lines that start at x = 0.
class LineBreaker {
 public:
  LineBreaker(const PageDesign& design, const std::string& font, float em_pixels, float measure)
      : design_(design), plain_(Typeface::named(font)), em_(em_pixels), measure_(measure) {
    space_ = space_of(plain_) * design.word_space;
  }

  std::vector<SetLine> lines_of(std::u16string_view paragraph, float indent, bool justified) {
    lines_.clear();
    start_line(indent);
    MarkupReader markup(!design_.emphasis_font.empty());
    Face previous_face = Face::plain;
    for (const std::u16string_view piece : split(paragraph, u' ')) {
      if (piece == u"\t") {
        // The next tab stop that is at least one em away. With stops every 4 ems of 10 pixels, a
        // pen at 25 goes to 40, but one at 35 goes on to 80.
        pen_ = std::ceil((pen_ / em_ + 1) / design_.tab_width) * design_.tab_width * em_;
        continue;
      }
      const auto [word, face] = markup.read(piece);
      // Typewriter words keep their pitch in a listing, also across the spaces.
      if (face == Face::typewriter && previous_face == Face::typewriter) pen_ += space_of(typeface_of(face)) - space_;
      add(word, face, justified);
      previous_face = face;
    }
    // A new line is started only when the last one has words, so just the final line can be empty.
    // Dropping it here lets `length_of` take the last word of any line.
    if (lines_.back().words.empty()) lines_.pop_back();
    return std::move(lines_);
  }

 private:
  float space_of(const Typeface& typeface) const {
    return (typeface.shape(u" ").front().advance + design_.tracking) * design_.variation.width * em_;
  }

  const Typeface& typeface_of(Face face) const {
    if (face == Face::emphasised) return Typeface::named(design_.emphasis_font);
    if (face == Face::typewriter && !design_.typewriter_font.empty()) return Typeface::named(design_.typewriter_font);
    return plain_;
  }

  // The word's `left` is the pen at this moment, so a word has to be shaped again once the pen has
  // moved to a new line. Glyphs without an outline are dropped and add no width, which can leave
  // the word empty.
  SetWord shape(std::u16string_view text, Face face) const {
    const Typeface& typeface = typeface_of(face);
    FontFeatures features = face == Face::typewriter ? FontFeatures{.ligatures = false} : design_.features;
    features.small_capitals |= face == Face::small_capitals;
    SetWord word{&typeface, typeface.shape(text, features), pen_};
    word.in_small_capitals = features.small_capitals && typeface.glyph(u"a", features) != typeface.glyph(u"a");
    std::erase_if(word.glyphs, [](const ShapedGlyph& glyph) { return !glyph.outline; });
    for (std::size_t i = 0; i < word.glyphs.size(); ++i) {
      ShapedGlyph& glyph = word.glyphs[i];
      glyph.advance = (glyph.advance + design_.tracking) * design_.variation.width;
      if (i + 1 < word.glyphs.size() && face != Face::typewriter &&
          takes_mark_space(glyph.text, word.glyphs[i + 1].text))
        glyph.advance += design_.mark_space;
      word.width += glyph.advance * em_;
    }
    return word;
  }

  bool fits(const SetWord& word) const { return pen_ + word.width <= measure_; }

  // A word too long for an empty line is placed anyway and sticks out. On a full line, the
  // hyphenated head goes in before `justify` measures the slack. Only a line that another follows
  // is justified, so a paragraph's last line stays ragged.
  void add(std::u16string_view text, Face face, bool justified) {
    if (!fits(shape(text, face)) && !lines_.back().words.empty()) {
      if (design_.hyphenated && face != Face::typewriter) text.remove_prefix(place_first_syllables(text, face));
      if (justified) justify(lines_.back().words);
      start_line(0);
    }
    place(shape(text, face));
  }

  // Returns how many letters were placed.
  std::size_t place_first_syllables(std::u16string_view text, Face face) {
    // Tries the longest head first. If none fits, 0 is returned and the whole word moves to the
    // next line.
    for (std::size_t at = text.size(); at-- > 0;) {
      if (!can_hyphenate(text, at)) continue;
      SetWord head = shape(std::u16string(text.substr(0, at)) + u'-', face);
      if (!fits(head)) continue;
      head.is_hyphenated = true;
      place(std::move(head));
      return at;
    }
    return 0;
  }

  void place(SetWord word) {
    if (word.glyphs.empty()) return;
    pen_ += word.width + space_;
    // More than three glyphs are asked for, so "end." closes a sentence but a short form such as
    // "Mr." does not.
    if (word.glyphs.size() > 3 && word.glyphs.back().text == u".") pen_ += design_.sentence_space * em_;
    lines_.back().words.push_back(std::move(word));
  }

  // With 12 pixels of slack, four words shift by 0, 4, 8 and 12. A single word skips the loop, and
  // with it a division by zero. The endless measure never gets here, as everything fits.
  void justify(std::vector<SetWord>& words) const {
    const float slack = measure_ - (words.back().left + words.back().width);
    for (std::size_t i = 1; i < words.size(); ++i) words[i].left += slack * i / (words.size() - 1);
  }

  void start_line(float indent) {
    lines_.emplace_back().em_pixels = em_;
    pen_ = indent;
  }

  const PageDesign& design_;
  const Typeface& plain_;
  float em_;
  float measure_;
  float space_ = 0;
  float pen_ = 0;
  std::vector<SetLine> lines_;
};

float length_of(const SetLine& line) { return line.words.back().left + line.words.back().width; }

float longest(const std::vector<SetLine>& lines) {
  float length = 0;
  for (const SetLine& line : lines) length = std::max(length, length_of(line));
  return length;
}

void place_line(SetPage& page, SetLine line, float left, float baseline) {
  for (SetWord& word : line.words) word.left += left;
  line.baseline = baseline;
  page.lines.push_back(std::move(line));
}

std::vector<SetLine> break_body(std::u16string_view text, const PageDesign& design, float measure) {
  LineBreaker breaker(design, design.font, design.em_pixels(), measure);
  std::vector<SetLine> lines;
  // Lines of a title keep paragraph 0, so the body counts from 1 when there is one.
  int number = design.title.empty() ? 0 : 1;
  for (const std::u16string_view paragraph : split(text, u'\n')) {
    for (SetLine& line : breaker.lines_of(paragraph, design.indent * design.em_pixels(), design.justified)) {
      line.paragraph = number;
      lines.push_back(std::move(line));
    }
    ++number;
  }
  return lines;
}

std::vector<SetLine> break_title(const PageDesign& design) {
  const float measure = design.width > 0 ? design.width - 2 * design.margin : endless;
  const std::string& font = design.title_font.empty() ? design.font : design.title_font;
  // Points are 1/72 inch: a title of 18 points at 300 dpi has an em of 75 pixels.
  return LineBreaker(design, font, design.title_points * design.dpi / 72, measure).lines_of(design.title, 0, false);
}

// Returns the top of the columns.
float place_title(SetPage& page, std::vector<SetLine> title, const PageDesign& design) {
  float top = design.margin;
  if (title.empty()) return top;
  for (SetLine& line : title) {
    line.is_title = true;
    place_line(page, line, (page.width - length_of(line)) / 2, top + line.em_pixels);
    top += line.em_pixels * design.leading;
  }
  top += design.em_pixels() / 2;
  const int rule_top = static_cast<int>(top);
  if (design.title_rule)
    page.rules.push_back({design.margin, rule_top, page.width - design.margin, rule_top + rule_thickness});
  return top + design.em_pixels();
}

// Fills the columns between `top` and `bottom`; the last one alone may run on to `last_bottom`. Returns the lowest end.
float place_body(SetPage& page, std::vector<SetLine> lines, const PageDesign& design, float measure, float top,
                 float bottom, float last_bottom) {
  const float em = design.em_pixels();
  float lowest = std::max<float>(top, page.picture.bottom);
  auto line = lines.begin();
  for (int column = 0; column < design.columns; ++column) {
    const bool is_last = column + 1 == design.columns;
    float baseline = em + (is_last && !page.picture.is_empty() ? page.picture.bottom + em : top);
    // `line` carries over from column to column, and lines that do not fit in the last are
    // dropped. Each needs a quarter em of room below its baseline.
    for (; line != lines.end() && baseline + descent * em <= (is_last ? last_bottom : bottom); ++line) {
      line->column = column;
      place_line(page, *line, design.margin + column * (measure + design.gutter), baseline);
      lowest = std::max(lowest, baseline + descent * em);
      const bool ends_paragraph = line + 1 != lines.end() && line[1].paragraph != line->paragraph;
      baseline += em * (design.leading + (ends_paragraph ? design.paragraph_gap : 0));
    }
  }
  return lowest;
}

// An estimate, counted from the top of the columns: 90 lines with a leading of 1.2, an em of 50
// pixels, no gaps and two columns give 5400 / 2 + 50 = 2750. Text beyond the estimate runs on in
// the last column.
float balanced_height(const std::vector<SetLine>& lines, const PageDesign& design, const Rect& picture) {
  const int breaks = lines.empty() ? 0 : lines.back().paragraph - lines.front().paragraph;
  const float ems = lines.size() * design.leading + breaks * design.paragraph_gap;
  return (ems * design.em_pixels() + picture.height()) / design.columns + design.em_pixels();
}

}  // namespace

bool takes_mark_space(std::u16string_view left, std::u16string_view right) {
  return left == u"“" || left == u"‘" || right.find_first_of(u";:!?") != right.npos ||
         (right == u"”" && left != u"." && left != u",");
}

SetPage typeset(std::u16string_view text, const PageDesign& design) {
  const int spacing = 2 * design.margin + (design.columns - 1) * design.gutter;
  float measure = design.width > 0 ? static_cast<float>(design.width - spacing) / design.columns : endless;
  std::vector<SetLine> body = break_body(text, design, measure);
  std::vector<SetLine> title = break_title(design);
  // With no set width nothing was wrapped, so the longest line now decides the measure. The title
  // spans all columns and asks only its share of each.
  if (design.width == 0) measure = std::ceil(std::max(longest(body), longest(title) / design.columns));

  SetPage page;
  page.width = static_cast<int>(std::lround(measure * design.columns)) + spacing;
  const float top = place_title(page, std::move(title), design);
  if (design.picture != Picture::none) {
    const int right = page.width - design.margin;
    page.picture = {right - static_cast<int>(measure), static_cast<int>(top), right,
                    static_cast<int>(top + 0.6f * measure)};
  }

  const bool is_fitted = design.height == 0;
  const float bottom = is_fitted ? top + balanced_height(body, design, page.picture) : design.height - design.margin;
  const int lowest = place_body(page, std::move(body), design, measure, top, bottom, is_fitted ? endless : bottom);
  page.height = is_fitted ? lowest + design.margin : design.height;
  for (int column = 1; design.column_rules && column < design.columns; ++column) {
    // Centred in the gutter: with a margin of 100, a measure of 1000 and a gutter of 80, the first
    // rule runs from 1138 to 1142, around the middle at 1140.
    const int left = design.margin + column * (measure + design.gutter) - (design.gutter + rule_thickness) / 2;
    page.rules.push_back({left, static_cast<int>(top), left + rule_thickness, lowest});
  }
  return page;
}

}  // namespace zelk::training
