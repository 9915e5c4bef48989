/*
 * Runs a table of corrections over a page's text, in place, so that each works on what the one
 * before it left. Spelling comes last because its rules look for letters of the page's own
 * alphabet, which the steps before it settle.
 */
#include "host/language/mixed_scripts.h"

#include <algorithm>
#include <vector>

#include "host/language/code_tokens.h"
#include "host/language/correction.h"
#include "host/language/is_one_of.h"
#include "host/language/mixed_figures.h"
#include "host/language/mixed_words.h"
#include "host/language/own_spelling.h"
#include "host/language/unified_scripts.h"

namespace zelk {
namespace {

// The text of a region, and what its corrections may go by.
struct RegionText {
  LANGUAGES language;
  const KnownWords& known;
  PrintedText& print;
};

std::vector<PrintedWord> words_of(const RegionText& region) {
  const auto& [text, boxes, is_italic, other_readings] = region.print;
  // Starts with one empty word so that back() is valid at the first letter. Each separator adds
  // another, so "a", two spaces and "b" give three words, the middle one empty.
  std::vector<PrintedWord> words(1);
  for (std::size_t i = 0; i < text.size(); ++i) {
    if (is_one_of(text[i], u" \n")) {
      words.emplace_back();
    } else {
      words.back().text += text[i];
      // Letters beyond the end of the boxes still join the word but leave its box as it is.
      if (i < boxes.size()) words.back().box |= boxes[i];
    }
  }
  return words;
}

// Which alphabet, and so which letter or figure? And which spelling, once the alphabet is known?
const Correction<RegionText> corrections[] = {
    {"settle_codes", [](RegionText& region) { settle_codes(region.language, region.known, region.print); }},
    {"unify_scripts", [](RegionText& region) { unify_scripts(region.language, region.print); }},
    {"settle_mixed_figures",
     [](RegionText& region) { settle_mixed_figures(region.language, region.known, region.print); }},
    {"settle_mixed_scripts",
     [](RegionText& region) { settle_mixed_words(region.language, region.known, region.print); }},
    {"settle_spelling", [](RegionText& region) { settle_spelling(region.language, region.known, region.print.text); }},
};

}  // namespace

void settle_scripts(LANGUAGES language, const KnownWords& known, PrintedText& print) {
  RegionText region{language, known, print};
  for (const Correction<RegionText>& correction : corrections) correction.run(region);
  // Waits until the corrections are done, since settle_mixed_words counts line feeds to tell which
  // words share a line. One character replaces one, so positions still match the boxes.
  std::ranges::replace(print.text, u'\n', u' ');
}

}  // namespace zelk
