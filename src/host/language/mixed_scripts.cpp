#include "host/language/mixed_scripts.h"

#include <algorithm>
#include <vector>

#include "host/language/alphabets.h"
#include "host/language/among.h"
#include "host/language/correction.h"
#include "host/language/mixed_figures.h"
#include "host/language/mixed_words.h"
#include "host/language/own_spelling.h"

namespace zelk {
namespace {

// The text of a region, and what its corrections may go by.
struct RegionText {
  LANGUAGES language;
  const KnownWords& known;
  const IsItalic& is_italic;
  std::u16string& text;
  std::span<const I2BOX> boxes;
};

std::vector<PrintedWord> words_of(const RegionText& region) {
  std::vector<PrintedWord> words(1);
  for (std::size_t i = 0; i < region.text.size(); ++i) {
    if (among(u" \n", region.text[i])) {
      words.emplace_back();
    } else {
      words.back().text += region.text[i];
      if (i < region.boxes.size()) words.back().box |= region.boxes[i];
    }
  }
  return words;
}

// Which alphabet, and so which letter or figure? And which spelling, once the alphabet is known?
const Correction<RegionText> corrections[] = {
    {"unify_scripts", [](RegionText& region) { unify_scripts(region.language, region.text); }},
    {"settle_mixed_figures",
     [](RegionText& region) { settle_mixed_figures(region.language, region.known, region.text, region.boxes); }},
    {"settle_mixed_scripts",
     [](RegionText& region) { settle_mixed_words(region.language, region.known, region.is_italic, region.text); }},
    {"settle_spelling", [](RegionText& region) { settle_spelling(region.language, region.known, region.text); }},
};

}  // namespace

void settle_scripts(LANGUAGES language, const KnownWords& known, const IsItalic& is_italic, std::u16string& text,
                    std::span<const I2BOX> boxes) {
  RegionText region{language, known, is_italic, text, boxes};
  for (const Correction<RegionText>& correction : corrections) correction.run(region);
  std::ranges::replace(text, u'\n', u' ');
}

}  // namespace zelk
