#include "reader/mending/mending.h"

#include <cstddef>

#include "host/language/correction.h"
#include "reader/mending/decimal_points.h"
#include "reader/mending/drop_capitals.h"
#include "reader/mending/faded_commas.h"
#include "reader/mending/footnote_figures.h"
#include "reader/mending/gap_specks.h"
#include "reader/mending/hidden_underscores.h"
#include "reader/mending/look_alikes/look_alikes.h"
#include "reader/mending/powers.h"
#include "reader/mending/small_capitals.h"
#include "reader/mending/spaces.h"
#include "reader/mending/specked_letters.h"
#include "reader/mending/stray_stops.h"

namespace zelk::reader {
namespace {

// The text, and what its corrections may go by.
struct ReadText {
  CLetterCont& letters;
  const LanguageSet& languages;
  const CImage* bilevel;  // may be missing, and so may the next
  const CImage* grey;     // of 8 bits
  const std::vector<tagRECT>& underscores;
};

std::vector<PrintedWord> words_of(const ReadText& text) { return words_of(text.letters); }

const Correction<ReadText> corrections[] = {
    // An O or a zero? An I, an l or a 1? All that follows goes by which characters are figures.
    {"judge_look_alikes",
     [](ReadText& text) { judge_look_alikes(text.letters, text.languages, text.grey, text.bilevel); }},
    // Which letters make a word?
    {"join_drop_capitals", [](ReadText& text) { join_drop_capitals(text.letters); }},
    // A point, a comma or nothing?
    {"restore_faded_commas",
     [](ReadText& text) {
       if (text.bilevel) restore_faded_commas(text.letters, *text.bilevel);
     }},
    {"drop_stray_stops", [](ReadText& text) { drop_stray_stops(text.letters); }},
    {"part_words_at_specks", [](ReadText& text) { part_words_at_specks(text.letters); }},
    // Spaces. The points of numbers also close up those beside them.
    {"close_up_spaces", [](ReadText& text) { close_up_spaces(text.letters, text.languages); }},
    {"mend_decimal_points", [](ReadText& text) { mend_decimal_points(text.letters); }},
    // A small figure or an apostrophe?
    {"read_footnote_figures", [](ReadText& text) { read_footnote_figures(text.letters); }},
    // Was there a point between two figures? By now it is known which characters are figures.
    {"find_lost_points", [](ReadText& text) { find_lost_points(text.letters, text.grey); }},
    // A figure of a number or its power?
    {"raise_powers", [](ReadText& text) { raise_powers(text.letters); }},
    // A capital or a small letter?
    {"lower_specked_letters",
     [](ReadText& text) {
       if (text.bilevel) lower_specked_letters(text.letters, *text.bilevel);
     }},
    // What the picture hides, but the file tells.
    {"fill_in_hidden_underscores", [](ReadText& text) { fill_in_hidden_underscores(text.letters, text.underscores); }},
};

struct SmallCapitals {
  CLetterCont& letters;
  const std::vector<std::size_t>& indices;
};

std::vector<PrintedWord> words_of(const SmallCapitals& capitals) { return words_of(capitals.letters); }

const Correction<SmallCapitals> small_capitals{"lower_small_capitals", [](SmallCapitals& capitals) {
                                                 put_in_lower_case(capitals.letters.GetText(), capitals.indices);
                                               }};

}  // namespace

void mend(CPage& page, const std::vector<tagRECT>& underscores) {
  const CImage* picture = page.GetImage(IMAGEINDEX::preprocessed);
  ReadText text{
      .letters = page.GetLetters(),
      .languages = page.GetEnabledLanguages(),
      .bilevel = page.GetImage(IMAGEINDEX::bilevel),
      .grey = picture && picture->bits_per_pixel() == 8 ? picture : nullptr,
      .underscores = underscores,
  };
  for (const Correction<ReadText>& correction : corrections) correction.run(text);
}

void lower_small_capitals(CPage& page, const std::vector<std::size_t>& indices) {
  SmallCapitals capitals{page.GetLetters(), indices};
  small_capitals.run(capitals);
}

}  // namespace zelk::reader
