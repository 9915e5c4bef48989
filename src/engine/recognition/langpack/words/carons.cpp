// In most faces the mark of ď, ľ and ť stands beside the letter like an apostrophe, and the rest is often a word too.
// But no Czech or Slovak word ends with an apostrophe.

#include "engine/recognition/langpack/words/carons.h"

#include <algorithm>

#include "host/language/character_classes.h"

namespace zelk {
namespace {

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
    if (text.empty() || !is_one_of(text.front(), u"'’")) return false;
    text.remove_prefix(1);
    is_split = true;
  }
  return is_split && text.empty();
}

}  // namespace

void settle_carons(const WordPoset& slots) {
  for (WORD_CH* meant : slots) {
    if (!meant || !meant->from_dictionary()) continue;
    for (WORD_CH* reading : slots) {
      if (!reading || !is_split_spelling(reading->string(), meant->string())) continue;
      constexpr int loss = 300000;
      reading->word_lp -= loss;
      reading->confidence -= loss;
    }
  }
}

}  // namespace zelk
