// Lets the I/1 trees choose between readings that differ only in "I" against "1".

#include <algorithm>

#include "engine/recognition/langpack/language_pack.h"
#include "engine/recognition/langpack/words/word_features.h"
#include "host/base/threshold.h"
#include "host/language/currency_signs.h"

namespace zelk {
namespace {

// How much less likely "1" is among letters...
INT_THRESHOLD langpack_i1_letter_bias{"langpack_i1_letter_bias", 100000};
INT_THRESHOLD langpack_i1_digit_bias{"langpack_i1_digit_bias", 25000};  // ...and "I" among figures

bool is_plain_word(const WORD_CH& reading) {
  return reading.source == WordSource::SYS_DICT && !is_compound_like(reading);
}

bool differ_only_in_strokes(std::u16string_view a, std::u16string_view b) {
  return std::ranges::equal(
      a, b, [](char16_t x, char16_t y) { return x == y || (is_one_of(x, u"I1") && is_one_of(y, u"I1")); });
}

// The pair that spells just the character at `position`, or null.
const GRPNCH* pair_spelling(const WORD_CH& reading, int position) {
  for (const GRPNCH& pair : reading.pairs()) {
    if (is_special_char(pair.choice->get_ch())) continue;
    if (position <= 0) return position == 0 && pair.choice->length() == 1 ? &pair : nullptr;
    position -= pair.choice->length();
  }
  return nullptr;
}

int biased_lp(const LANGPACK& model, const GRPNCH& pair, StrokeBias bias) {
  const int lp = model.auto_I1_lp(*pair.group, *pair.choice);
  if (bias == StrokeBias::letter && pair.choice->is(u'1')) return lp - langpack_i1_letter_bias;
  if (bias == StrokeBias::digit && pair.choice->is(u'I')) return lp - langpack_i1_digit_bias;
  return lp;
}

// The rival must win somewhere and lose nowhere. In an amount of money a digit always wins.
bool beats(const LANGPACK& model, const WORD_CH& rival, const WORD_CH& best, StrokeBias bias) {
  const std::u16string& text = best.string();
  const bool is_money = text.find(u'º') != std::u16string::npos || std::ranges::any_of(text, is_currency_sign);
  bool wins = false;
  for (int i = 0; i < best.strlen(); ++i) {
    if (text[i] == rival.string()[i]) continue;
    int lead = text[i] == u'I' ? 1 : -1;
    if (!is_money) {
      const GRPNCH* own = pair_spelling(rival, i);
      const GRPNCH* other = pair_spelling(best, i);
      if (!own || !other) return false;
      lead = biased_lp(model, *own, bias) - biased_lp(model, *other, bias);
    }
    if (lead < 0) return false;
    wins |= lead > 0;
  }
  return wins;
}

void promote(WORD_CH& reading, WORD_CH_LIST& readings) {
  reading.word_lp = readings.front()->word_lp + 1;
  readings.at(&reading).insert_before(readings.pop_front());
  readings.push_front(take_from_list(&reading));
}

}  // namespace

void LANGPACK::reorder_I_and_1(StrokeBias bias, WORD_CH_LIST& readings) const {
  if (readings.empty()) return;
  const WORD_CH& best = *readings.front();
  const bool ends_in_eleven = best.string().ends_with(u"11");
  WORD_CH* article = nullptr;  // "Il", which takes the prize if "II" beats "11"

  for (WORD_CH& rival : readings) {
    if (is_plain_word(best) && !is_plain_word(rival)) continue;
    if (rival.strlen() != best.strlen() || rival == best) continue;
    if (!article && ends_in_eleven && rival.string().ends_with(u"Il")) {
      article = &rival;
      continue;
    }
    if (article && bias == StrokeBias::none && rival.string().ends_with(u"II")) bias = StrokeBias::letter;
    if (differ_only_in_strokes(best.string(), rival.string()) && beats(*this, rival, best, bias)) {
      return promote(article ? *article : rival, readings);
    }
  }
}

}  // namespace zelk
