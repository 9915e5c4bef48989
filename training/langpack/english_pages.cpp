/*
 * Composes the words of one practice page and adjusts the page's design to them. Both public
 * functions choose a title, get the body from the prose or manual generator, and end in
 * finished(), which fits the marks to the font. The design goes in and out: its width and font
 * steer the text, while title, tabs, tracking and line layout are written back. All chances come
 * from the caller's generator, so adding or moving a draw changes everything drawn after it.
 */
#include "training/langpack/english_pages.h"

#include <algorithm>

#include "training/corpus/alphabet.h"

namespace zelk::training {
namespace {

constexpr float titled_share = 0.6f;
constexpr float page_number_share = 0.4f;  // of books: those with one at the foot
constexpr float crowded_figures_share = 0.4f;

enum class Paper { business, computing, manual, listing, table, records };
// Repetition is the weight: of 13 entries 4 are business, 3 table, 2 each manual and records, and
// 1 each computing and listing.
constexpr Paper papers[] = {Paper::business, Paper::business,  Paper::business, Paper::business, Paper::manual,
                            Paper::manual,   Paper::computing, Paper::listing,  Paper::table,    Paper::table,
                            Paper::table,    Paper::records,   Paper::records};

// Cuts at the first space at or after `length`, so no word is split and the result may run a
// little over: 5 makes "one two" of "one two three". Without such a space the text stays whole.
// Line breaks and tabs are not places to cut.
std::u16string cut_after(std::size_t length, std::u16string text) {
  text.resize(std::min(text.size(), text.find(u' ', length)));
  return text;
}

float measure_in_ems(const PageDesign& design) { return (design.width - 2 * design.margin) / design.em_pixels(); }

// Rows and program lines must stay as they are written, so nothing may indent, stretch or
// hyphenate them.
void set_line_by_line(PageDesign& design) {
  design.indent = design.paragraph_gap = 0;
  design.justified = design.hyphenated = false;
}

// A viewer that lacks a document's font sets another to the old widths, and the points run into the figures.
void crowd_now_and_then(PageDesign& design, Random& random) {
  if (!random.chance(crowded_figures_share)) return;
  design.tracking = random.uniform(-0.05f, -0.01f);
  design.sideways_jitter = random.uniform(0.015f, 0.035f);
}

// A typewriter has one dash and one kind of quotation mark.
bool is_typewritten(const PageDesign& design) { return design.font == design.typewriter_font; }

// For a typewriter the wish for typographic marks is ignored, and dashes that the text already has
// become hyphens.
std::u16string finished(std::u16string text, bool typographic, const PageDesign& design) {
  if (!is_typewritten(design)) return typographic ? with_typographic_marks(text) : text;
  std::ranges::replace_if(
      text, [](char16_t c) { return c == u'–' || c == u'—'; }, u'-');
  return text;
}

}  // namespace

// Half of the headings are running heads, with a number that stands alone.
std::u16string EnglishPages::title(Random& random) const {
  // In all, 40 % of the pages have no title, 15 % a lone line, 22.5 % a plain heading and 22.5 %
  // one with a number on either side.
  if (!random.chance(titled_share)) return {};
  if (random.chance(0.25f)) return prose_.lone_line(random);
  const std::u16string heading = prose_.heading(random);
  if (random.chance(0.5f)) return heading;
  const std::u16string number = to_utf16(std::to_string(static_cast<int>(random.log_uniform(2, 500))));
  return random.chance(0.5f) ? number + u" \t " + heading : heading + u" \t " + number;
}

std::u16string EnglishPages::book(std::size_t length, bool typographic, PageDesign& design, Random& random) const {
  design.title = title(random);
  std::u16string text = cut_after(length, prose_.paragraphs(length, false, random, Subject::book));
  // Added after the cut, which could otherwise take the page number away.
  if (random.chance(page_number_share)) text += u"\n\t \t " + prose_.lone_line(random);
  return finished(std::move(text), typographic, design);
}

std::u16string EnglishPages::table(std::size_t length, PageDesign& design, Random& random) const {
  design.tab_width = 7;
  // One column fewer than would fit, but at least one: 40 ems at a tab width of 7 hold 5, so the
  // table gets 4. The tab width must be set before this.
  const int columns = std::max(static_cast<int>(measure_in_ems(design) / design.tab_width) - 1, 1);
  // A sixth of the length goes to the introduction; the number of rows does not depend on the
  // length.
  const std::u16string lead = cut_after(length / 6, prose_.paragraphs(length / 6, false, random, Subject::business));
  return lead + u'\n' + prose_.table(random.between(10, 26), columns, random);
}

std::u16string EnglishPages::office_paper(std::size_t length, PageDesign& design, Random& random) const {
  constexpr float typewriter_pitch = 0.65f;  // in ems, at the most
  design.title = title(random);
  const Paper paper = random.pick(papers);
  if (paper == Paper::listing || paper == Paper::table || paper == Paper::records) set_line_by_line(design);
  if (paper == Paper::table || paper == Paper::records) crowd_now_and_then(design, random);

  std::u16string text;
  if (paper == Paper::manual) {
    text = cut_after(length, manual_.paragraphs(length, random));
  } else if (paper == Paper::listing) {
    // Dividing by the widest pitch keeps lines within the margins for narrower typewriter fonts
    // too: 40 ems allow 61 characters.
    text = manual_.listing(length / 2, static_cast<std::size_t>(measure_in_ems(design) / typewriter_pitch), random);
  } else if (paper == Paper::table) {
    text = table(length, design, random);
  } else if (paper == Paper::records) {
    text = prose_.records(length * 2 / 3, random);
  } else {
    const Subject subject = paper == Paper::business ? Subject::business : Subject::computing;
    text = cut_after(length, prose_.paragraphs(length, false, random, subject));
  }
  // The coin is tossed even for a typewriter font, where it has no effect, so the font does not
  // alter the number of draws.
  return finished(std::move(text), random.chance(0.5f), design);
}

}  // namespace zelk::training
