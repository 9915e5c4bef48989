#include "engine/recognition/langpack/words/rare_signs.h"

#include <algorithm>

#include "engine/model/word/word_group.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr std::u16string_view micro_units[] = {u"g", u"m", u"l",  u"L",  u"s",   u"A",  u"V",  u"F",
                                               u"H", u"W", u"Sv", u"Gy", u"mol", u"Pa", u"IU", u"M"};

// The last place where a unit may begin, as at the head of "pg/L" or behind the number of "2.5pF".
std::size_t end_of_number(std::u16string_view text) {
  const auto is_in_number = [](char16_t ch) { return ChrUIsDigit(ch) || is_one_of(ch, u".,-–"); };
  return std::ranges::find_if_not(text, is_in_number) - text.begin();
}

bool may_be_micro(std::u16string_view text, std::size_t at, std::size_t number_end) {
  if (at > number_end || !ChrUIsAlpha(text[at])) return false;
  const std::u16string_view rest = text.substr(at + 1);
  const std::u16string_view unit(rest.begin(), std::ranges::find_if_not(rest, ChrUIsAlpha));
  return std::ranges::find(micro_units, unit) != std::end(micro_units);
}

// As in "4.7kΩ" and "Ω/m".
bool may_be_ohm(std::u16string_view text, std::size_t at, std::size_t number_end) {
  const bool begins_unit = at <= number_end || (at == number_end + 1 && is_one_of(text[at - 1], u"GMkmµ"));
  return begins_unit && (at + 1 == text.size() || !ChrUIsAlNum(text[at + 1]));
}

// As in "N·m". Old-style figures hang below the line, which lifts the point of "39.5" as high.
bool may_be_dot(std::u16string_view text, std::size_t at) {
  return at > 0 && at + 1 < text.size() && is_one_of(text[at], u".‘’'") && ChrUIsAlpha(text[at - 1]) &&
         ChrUIsAlpha(text[at + 1]);
}

char16_t sign_for(std::u16string_view text, std::size_t at, std::size_t number_end) {
  if (may_be_micro(text, at, number_end)) return u'µ';
  if (may_be_ohm(text, at, number_end)) return u'Ω';
  return may_be_dot(text, at) ? u'·' : null_char;
}

// The sign that is at least as likely as what was read, or that PCC reads, which alone sees where on the line the ink
// is, and knows the Ω.
CLASS_CH* choice_of(char16_t sign, const GRPNCH& pair) {
  const auto choice = std::ranges::find_if(pair.group->choices, [&](const CLASS_CH& it) { return it.is(sign); });
  if (!choice) return nullptr;
  const CLASS_CH* by_pcc = pair.group->first_choice_of(CLASSIFIER_NAME::PCC);
  const bool is_likely = choice->flag(CLASS_CH_FLAGS::log_prob) && choice->class_lp() >= pair.choice->class_lp();
  return is_likely || (by_pcc && by_pcc->is(sign)) ? choice.get() : nullptr;
}

}  // namespace

void settle_rare_signs(const WordPoset& slots) {
  for (WORD_CH* reading : slots) {
    if (!reading || reading->pairs().size() != reading->string().size()) continue;
    const std::size_t number_end = end_of_number(reading->string());
    bool changed = false;
    for (std::size_t at = 0; at < reading->pairs().size(); ++at) {
      GRPNCH& pair = reading->pairs()[at];
      const char16_t sign = sign_for(reading->string(), at, number_end);
      if (sign == null_char || !pair.group || !pair.choice || pair.choice->is(sign)) continue;
      CLASS_CH* choice = choice_of(sign, pair);
      if (!choice) continue;
      pair.choice = choice;
      changed = true;
    }
    if (changed) reading->setup_str();
  }
}

}  // namespace zelk
