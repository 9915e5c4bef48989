#include "engine/recognition/langpack/words/apostrophes.h"

#include <algorithm>

#include "engine/model/word/hypothesis.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr std::u16string_view apostrophe_marks = u"'’";

// In most faces the mark of ď, ľ and ť stands beside the letter like an apostrophe, and the rest is often a word too.
// But no Czech or Slovak word ends with an apostrophe.
constexpr std::u16string_view with_caron = u"ďľťĽ";
constexpr std::u16string_view without_caron = u"dltL";

bool is_split_spelling(std::u16string_view text, std::u16string_view word) {
  bool is_split = false;
  for (const char16_t letter : word) {
    const auto at = with_caron.find(letter);
    const char16_t read_as = at == with_caron.npos ? letter : without_caron[at];
    if (text.empty() || text.front() != read_as) return false;
    text.remove_prefix(1);
    if (at == with_caron.npos) continue;
    if (text.empty() || !is_one_of(text.front(), apostrophe_marks)) return false;
    text.remove_prefix(1);
    is_split = true;
  }
  return is_split && text.empty();
}

// One may touch the foot of an "L" or the top of an "A", and then passes for a part of it. But what a cut leaves of an
// "F" may pass for an apostrophe, as in "F'ig".
bool lacks_apostrophe(const WORD_CH& reading, const WORD_CH& meant) {
  constexpr int min_clear_class_lp = -30000;
  const std::u16string text = meant.string();
  const auto at = text.find_first_of(apostrophe_marks, 1);
  if (at == text.npos || at + 1 == text.size() || !ChrUIsAlpha(text[at - 1]) || !ChrUIsAlpha(text[at + 1]))
    return false;
  const bool may_be_cut = is_one_of(text[at - 1], u"FPTVY");  // the tip of its arm
  return meant.class_lp > min_clear_class_lp &&
         (meant.from_dictionary() || (ChrUIsUpper(text[at + 1]) && !may_be_cut)) && !reading.from_dictionary() &&
         reading.string() == text.substr(0, at) + text.substr(at + 1);
}

// Which form is printed is for the classifiers to say, not for the words.
bool has_worse_form(const WORD_CH& reading, const WORD_CH& meant) {
  const auto agree = [](char16_t a, char16_t b) {
    return a == b || (is_one_of(a, apostrophe_marks) && is_one_of(b, apostrophe_marks));
  };
  return reading.class_lp < meant.class_lp && reading.string() != meant.string() &&
         std::ranges::equal(reading.string(), meant.string(), agree);
}

}  // namespace

void settle_apostrophes(const WordPoset& slots) {
  for (WORD_CH* meant : slots) {
    if (!meant) continue;
    for (WORD_CH* reading : slots) {
      if (!reading) continue;
      const bool is_split = meant->from_dictionary() && is_split_spelling(reading->string(), meant->string());
      if (!is_split && !lacks_apostrophe(*reading, *meant) && !has_worse_form(*reading, *meant)) continue;
      const int gain = std::max(reading->word_lp - meant->word_lp, 0);
      meant->word_lp += gain;
      meant->confidence += gain;
      constexpr int loss = 300000;
      reading->word_lp -= loss;
      reading->confidence -= loss;
    }
  }
}

}  // namespace zelk
