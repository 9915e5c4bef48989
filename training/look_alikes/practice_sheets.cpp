/*
 * Composes a sheet of random text for a randomly drawn kind of paper, renders it, and turns the
 * print into a scan. The paper is drawn first and steers the faces, the width, the share of
 * capitals, the sort of text and the way to the image. All choices come from one generator seeded
 * for the sheet, so the order of the draws is part of the result: one added or moved changes what
 * follows for the same seed.
 */
#include "training/look_alikes/practice_sheets.h"

#include <algorithm>
#include <cmath>
#include <stdexcept>

#include "host/language/character_classes.h"
#include "reader/mending/look_alikes/doubts.h"
#include "training/corpus/font_files.h"
#include "training/pages/markup.h"
#include "training/pages/token_patterns.h"
#include "training/pages/typesetter.h"

namespace zelk::training {
namespace {

enum class Paper { clean, clean_bilevel, office, old_book, typescript, receipt };
struct Share {
  Paper paper;
  const char* name;
  double weight;
};
// The weights add up to 100, so each can be read as a percentage.
constexpr Share papers[] = {{Paper::clean, "clean", 30},      {Paper::clean_bilevel, "bilevel", 10},
                            {Paper::office, "office", 14},    {Paper::old_book, "book", 14},
                            {Paper::typescript, "typed", 18}, {Paper::receipt, "receipt", 14}};

constexpr std::size_t characters = 1400;
constexpr float foreign_share = 0.3f;

// Takes the list by value and thins out that copy, so the caller's list stays whole.
std::vector<FontEntry> of_genre(std::vector<FontEntry> fonts, Genre genre) {
  std::erase_if(fonts, [&](const FontEntry& font) { return font.genre != genre; });
  return fonts;
}

// Any face of any family, where a page of a book would mostly have the regular one.
const FontEntry& any_face(const std::vector<FontEntry>& fonts, Random& random) {
  // Draws until a face is accepted: a body face at once, another 4 times in 10. One body face
  // among three others thus gets 1 / (1 + 3 * 0.4) = 45% of the picks instead of 25%. The list
  // must hold a face that is not ASCII-only, or the loop does not end.
  while (true) {
    const FontEntry& font = random.pick(fonts);
    if (!font.ascii_only && (font.is_body_face || random.chance(0.4f))) return font;
  }
}

// The body face stands in the list twice, from the start and again from the loop, so with two
// other faces in its family it is drawn 2 times in 4. The list is not empty even for a family of
// one.
std::string any_companion(const std::vector<FontEntry>& fonts, const FontEntry& body, Random& random) {
  std::vector<std::string> names{body.name};
  for (const FontEntry& font : fonts)
    if (font.family == body.family && !font.ascii_only) names.push_back(font.name);
  return random.pick(names);
}

// As a word processor sets it: sharp, and in any face.
PageDesign clean_design(const std::vector<FontEntry>& fonts, Random& random) {
  const FontEntry& body = any_face(fonts, random);
  PageDesign design{.font = body.name};
  design.points = random.chance(0.8f) ? random.uniform(7.5f, 13) : random.uniform(6, 24);
  design.emphasis_font = any_companion(fonts, body, random);
  design.title_font = any_companion(fonts, body, random);
  // `any_face` returns a reference into the temporary list, so the name has to be taken before
  // this statement ends.
  design.typewriter_font = any_face(of_genre(fonts, Genre::typewriter), random).name;
  // Needs the size set above: a text of 10 points gets titles of 10 to 20.
  design.title_points = design.points * random.uniform(1, 2);
  design.leading = random.uniform(1.15f, 1.5f);
  design.tracking = random.chance(0.08f) ? random.uniform(0.05f, 0.25f) : 0;
  design.features = {.ligatures = random.chance(0.3f),
                     .old_style_figures = random.chance(0.15f),
                     .proportional_figures = random.chance(0.3f)};
  if (random.chance(0.35f)) design.variation = random_variation(random, 1);
  design.seed = random.bits();
  return design;
}

PageDesign design_of(Paper paper, const std::vector<FontEntry>& fonts, const std::vector<FontEntry>& receipt_fonts,
                     Random& random) {
  switch (paper) {
    case Paper::office:
      return design_for(PageKind::office, fonts, random);
    case Paper::old_book:
      return design_for(PageKind::old_book, fonts, random);
    case Paper::typescript: {
      PageDesign design = design_for(PageKind::mixed, of_genre(fonts, Genre::typewriter), random);
      // A typewriter has one set of types, so marked words must not fall into another face.
      design.emphasis_font = design.title_font = design.typewriter_font = design.font;
      // Types strike high or low, some harder than others, and are bent, chipped or clogged.
      design.baseline_jitter = random.uniform(0, 1);
      design.sideways_jitter = random.uniform(0, 0.02f);
      design.weight_jitter = random.uniform(0, 0.008f);
      design.battered_share = random.log_uniform(0.005f, 0.08f);
      return design;
    }
    case Paper::receipt: {
      PageDesign design = clean_design(fonts, random);
      // The clean design has already chosen a face and its companions, so all four have to be
      // replaced together.
      design.font = random.pick(receipt_fonts).name;
      design.emphasis_font = design.title_font = design.typewriter_font = design.font;
      design.points = random.uniform(8, 12);
      design.tracking = 0;
      design.features = {.ligatures = false};
      // Comes after the size has been set, since the wear is drawn for the em of this design.
      design.degradation = random_thermal_print(random, design.em_pixels(), 0.8f);
      return design;
    }
    default:
      return clean_design(fonts, random);
  }
}

// A code may hold what nobody expects. From such lines the print learns when to overrule the text. A word or a number
// never does, however badly it is printed.
std::u16string with_surprises(std::u16string text, Random& random) {
  constexpr float surprising_lines = 0.25F;
  constexpr float surprising_characters = 0.07F;
  // Drawn once for the whole text that is passed in, so three in four come back untouched.
  if (!random.chance(surprising_lines)) return text;
  const auto is_gap = [](char16_t c) { return c == u' ' || c == u'\n'; };
  for (auto start = text.begin(); start != text.end();) {
    const auto end = std::find_if(start, text.end(), is_gap);
    // Only characters without look-alikes count as evidence. A word whose figures all have
    // look-alikes is not taken for a code, as those figures might be misread letters.
    const auto has = [&](auto is_of_sort) {
      return std::any_of(start, end, [&](char16_t c) { return is_of_sort(c) && reader::look_alikes_of(c).empty(); });
    };
    const bool is_code = has(ChrUIsDigit) && has(ChrUIsAlpha);
    // Characters are replaced one for one, so the length and the iterators stay valid. The loop
    // also runs for words that are no codes, because it is what moves `start` on to the gap.
    for (; start != end; ++start) {
      const std::u16string_view kind = reader::look_alikes_of(*start);
      if (is_code && !kind.empty() && random.chance(surprising_characters)) *start = random.pick(kind);
    }
    if (start != text.end()) ++start;
  }
  return text;
}

// Here and there a word or a line in another face, or in capitals.
std::u16string marked(std::u16string text, float capitals_share, Random& random) {
  // Drawn before any marks are put in, so that only the text itself is turned into capitals.
  if (random.chance(capitals_share)) text = in_capitals(std::move(text));
  const bool in_small_capitals = random.chance(0.04f);
  const float typed_share = random.chance(0.1f) ? 0.3f : 0;
  const float emphasised_share = random.chance(0.15f) ? 0.2f : 0.01f;
  std::u16string result;
  // Whatever is not above a space, line ends included, closes a word, and the next character above
  // it may get a mark in front. A word gets one mark at most, and small capitals, once drawn, take
  // every word and leave no room for the others.
  bool begins_word = true;
  for (const char16_t c : text) {
    if (begins_word && c > u' ') {
      if (in_small_capitals) {
        result += small_capitals_mark;
      } else if (random.chance(typed_share)) {
        result += typewriter_mark;
      } else if (random.chance(emphasised_share)) {
        result += emphasis_mark;
      }
    }
    begins_word = c <= u' ';
    result += c;
  }
  return result;
}

// Many typewriters lack a 1, and some a zero, so that their typists strike a letter. Tells what was meant.
void type_without_some_figures(std::u16string_view text, const PageDesign& design, Random& random,
                               RenderedPage& printed) {
  std::u16string typed(text);
  if (random.chance(0.85f)) std::ranges::replace(typed, u'1', random.chance(0.75f) ? u'l' : u'I');
  if (random.chance(0.35f)) std::ranges::replace(typed, u'0', random.chance(0.7f) ? u'O' : u'o');
  printed = render_page(typed, design);
  // The print shows the struck letters while its glyphs are labelled with the intended ones: "10"
  // may be printed as "lO" and still be labelled 1 and 0. The labels come from setting the
  // original text in the same design and are paired by order alone, so both settings have to give
  // the same sequence of glyphs.
  std::vector<std::u16string> meant;
  for (const SetLine& line : typeset(text, design).lines)
    for (const SetWord& word : line.words)
      for (const ShapedGlyph& glyph : word.glyphs) meant.push_back(glyph.text);
  if (meant.size() != printed.glyphs.size()) throw std::runtime_error("a typescript has changed its lines");
  for (std::size_t i = 0; i < meant.size(); ++i) printed.glyphs[i].text = meant[i];
}

}  // namespace

PracticeSheets::PracticeSheets(bool held_out)
    : fonts_(font_catalogue(held_out ? FontSet::held_out : FontSet::training)),
      receipt_fonts_(font_catalogue(FontSet::receipts)) {
  // Not every release of Debian has all the faces of old screens.
  std::erase_if(receipt_fonts_, [](const FontEntry& font) { return !is_installed(font.name); });
}

PracticeSheet PracticeSheets::sheet(std::uint64_t seed) const {
  Random random(seed, 1);
  Lottery lottery;
  for (const Share& share : papers) lottery.add(share.weight);
  // The draw is used as an index into `papers`, which holds only if the lottery was filled in the
  // same order.
  const Share& share = papers[lottery.draw(random)];
  // Made on the first call and kept for later ones; C++ initialises it once even if several
  // threads arrive together.
  static const std::vector<LANGUAGES> languages = translated_languages();
  const LANGUAGES language = random.chance(foreign_share) ? random.pick(languages) : LANGUAGES::english;
  PageDesign design = design_of(share.paper, language == LANGUAGES::english ? fonts_ : fonts_for(language, fonts_),
                                receipt_fonts_, random);
  // Replaces the layout that came with the design. The width is measured in ems, so that a line
  // holds about as much in small type as in large: 30 ems of 40 pixels give 2 * 90 + 1200 = 1380
  // pixels.
  design.columns = 1;
  design.margin = 90;
  const float ems = share.paper == Paper::receipt ? random.uniform(16, 26) : random.uniform(24, 48);
  design.width = 2 * design.margin + static_cast<int>(ems * design.em_pixels());
  design.height = 0;

  const bool is_old =
      share.paper == Paper::old_book || share.paper == Paper::typescript || share.paper == Paper::receipt;
  const float capitals_share = share.paper == Paper::receipt ? 0.6f : 0.08f;
  std::u16string text;
  // The last passage goes in whole, so a sheet may be longer than the limit. Even an empty passage
  // adds its line end, so the loop makes progress.
  while (text.size() < characters) {
    // Old papers get no listings and no topics of programs.
    const std::u16string passage = text_.passage(random, TextShare::pages, language, !is_old);
    text += marked(with_surprises(passage, random), capitals_share, random) + u'\n';
  }

  PracticeSheet sheet{.page = {}, .set = std::string(share.name) + ' ' + design.font};
  // Old papers come as photographs, too.
  const bool is_grey = (share.paper == Paper::typescript && random.chance(0.6f)) ||
                       (share.paper == Paper::old_book && random.chance(0.3f));
  // Must be set before `scan`, which is handed the page.
  sheet.page.kind = share.paper == Paper::office || is_grey ? PageKind::office : PageKind::mixed;
  sheet.page.languages = {language};
  if (share.paper == Paper::typescript && random.chance(0.6f)) {
    type_without_some_figures(text, design, random, sheet.page.printed);
  } else {
    sheet.page.printed = render_page(text, design);
  }
  // A receipt already has its wear from the design, and a clean page stays sharp, so both take the
  // print as it is. A bilevel page has a clean design too, but goes through `scan`.
  if (share.paper == Paper::clean || share.paper == Paper::receipt) {
    sheet.page.scan = as_image(sheet.page.printed.grey);
  } else {
    scan(sheet.page, design.em_pixels(), random);
  }
  return sheet;
}

}  // namespace zelk::training
