#include "host/language/unified_scripts.h"

#include <algorithm>
#include <span>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/letter_readings.h"

namespace zelk {
namespace {

// How far the page's own alphabet leads over the Latin one among the letters of a run.
struct Lead {
  int clear = 0;  // letters that only one of them has
  int bound = 0;  // those that the classifiers took for nothing in the other one, either
  int close = 0;  // letters that look alike in italics only

  // Bulgarian has no letter like the "h" of "Thom", so that one is clear.
  int overall() const { return clear != 0 ? clear : bound; }
};

Lead lead_in(LANGUAGES language, const PrintedText& print, std::size_t start, std::size_t end) {
  Lead lead;
  for (std::size_t at = start; at < end; ++at) {
    const char16_t letter = print.text[at];
    if (latin_twin(letter) != look_alike_in(language, letter)) continue;
    const int vote = is_latin_letter(letter) ? -1 : 1;
    if (has_twin(language, letter)) {
      lead.close += vote;
      continue;
    }
    lead.clear += vote;
    const char16_t other = vote > 0 ? as_latin_letter(language, print, at) : as_own_letter(language, print, at);
    if (other == letter) lead.bound += vote;
  }
  return lead;
}

void unify(LANGUAGES language, PrintedText& print, std::size_t start, std::size_t end) {
  std::u16string& text = print.text;
  // In sans serif type an l is the shape of the capital of "Іван" and "Ιστορία".
  const char16_t own_capital_i = look_alike_in(language, u'I');
  const bool may_begin_with_i = own_capital_i != u'I' && text[start] == u'l';
  const Lead lead = lead_in(language, print, may_begin_with_i ? start + 1 : start, end);
  const int overall = lead.overall();
  for (std::size_t at = start; at < end; ++at) {
    if (overall != 0) {
      text[at] = overall > 0 ? as_own_letter(language, print, at) : as_latin_letter(language, print, at);
    } else if (lead.close != 0) {
      text[at] = lead.close > 0 ? look_alike_in(language, text[at]) : latin_twin(text[at]);
    }
  }
  if (may_begin_with_i && (overall > 0 || (overall == 0 && lead.close > 0))) text[start] = own_capital_i;
}

}  // namespace

void unify_scripts(LANGUAGES language, PrintedText& print) {
  // On a Cyrillic page, the sign in "mΩ" is of neither alphabet.
  const auto is_ohm = [&](char16_t ch) { return ch == u'Ω' && !in_alphabet(language, ch); };
  const auto is_letter = [&](char16_t ch) { return ChrUIsAlpha(ch) && !is_ohm(ch); };
  for (std::size_t start = 0; start < print.text.size();) {
    std::size_t end = start;
    while (end < print.text.size() && is_letter(print.text[end])) ++end;
    if (end > start) unify(language, print, start, end);
    start = end + 1;
  }
}

}  // namespace zelk
