/*
 * Swaps the first character of a reading for µ where the text looks like a unit with a prefix and
 * the strokes allow it. The text is tested first, then the candidates of the first group; the swap
 * points the reading at a candidate that the group already holds, so none is ever created.
 */
#include "engine/recognition/langpack/words/micro_sign.h"

#include <algorithm>

#include "engine/model/word/word_group.h"
#include "host/language/character_classes.h"

namespace zelk {
namespace {

constexpr std::u16string_view units[] = {u"g", u"m", u"l",  u"L",  u"s",   u"A",  u"V",  u"F",
                                         u"H", u"W", u"Sv", u"Gy", u"mol", u"Pa", u"IU", u"M"};

// As in "pg/L".
bool may_be_micro_unit(std::u16string_view text) {
  // The whole run of letters after the prefix must be a unit, case included: "pg/L" leaves "g/L",
  // whose run "g" matches, while "page" leaves "age", which does not.
  if (text.size() < 2 || !is_one_of(text[0], u"puyg")) return false;
  const std::u16string_view rest = text.substr(1);
  return std::ranges::count(units, std::u16string_view(rest.begin(), std::ranges::find_if_not(rest, ChrUIsAlpha))) > 0;
}

// The µ that is at least as likely as `read`, or that PCC reads, which alone sees how far the ink reaches down.
CLASS_CH* micro_sign_for(const CLASS_CH& read, CLUMPGRP& group) {
  const auto sign = std::ranges::find_if(group.choices, [](const CLASS_CH& choice) { return choice.is(u'µ'); });
  if (!sign) return nullptr;
  const CLASS_CH* by_pcc = group.first_choice_of(CLASSIFIER_NAME::PCC);
  const bool is_likely = sign->flag(CLASS_CH_FLAGS::log_prob) && sign->class_lp() >= read.class_lp();
  return is_likely || (by_pcc && by_pcc->is(u'µ')) ? sign.get() : nullptr;
}

}  // namespace

void settle_micro_sign(const WordPoset& slots) {
  for (WORD_CH* reading : slots) {
    if (!reading || reading->pairs().empty() || !may_be_micro_unit(reading->string())) continue;
    GRPNCH& first = reading->pairs().front();
    // A candidate of several characters is passed over, since one sign in its place would drop the
    // rest.
    if (!first.group || !first.choice || first.choice->length() != 1) continue;
    CLASS_CH* sign = micro_sign_for(*first.choice, *first.group);
    if (!sign) continue;
    first.choice = sign;
    reading->setup_str();
  }
}

}  // namespace zelk
