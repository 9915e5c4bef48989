#include "engine/recognition/core/passes/signs/currency_signs.h"

#include <algorithm>
#include <cstddef>
#include <span>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"
#include "host/language/drawn_signs.h"

namespace zelk {
namespace {

bool has_dollars(const POLY_BASE_ILIST& regions) {
  bool found = false;
  for_each_reading(regions,
                   [&](const WORDGRP&, const WORD_CH& reading) { found |= is_one_of(u'$', reading.string()); });
  return found;
}

// Whether an S or a 5 stands where a price such as "$8.20", "@$8.20" or "(US$8.20)" has its sign. Without cents it may
// as well be a code, such as "S500".
bool may_be_sign(std::span<const GRPNCH> pairs, std::size_t at) {
  std::size_t end = pairs.size();
  while (end > at && !ChrUIsDigit(char_at(pairs, end - 1))) --end;
  const bool is_price = end >= at + 5 && char_at(pairs, end - 3) == u'.' && ChrUIsDigit(char_at(pairs, at + 1));
  const bool is_first = at == 0 || is_one_of(char_at(pairs, at - 1), u"@(-+");
  return is_price && is_one_of(char_at(pairs, at), is_first ? u"Ss5" : u"S");
}

// As in "US$558.07". No word or code is written so.
bool follows_us(std::span<const GRPNCH> pairs, std::size_t at) {
  return at >= 2 && char_at(pairs, at - 2) == u'U' && char_at(pairs, at - 1) == u'S' &&
         (at == 2 || !ChrUIsAlpha(char_at(pairs, at - 3)));
}

// In small print little is left of the stroke through a "$", and "$4,038.15" would be read as "S4,038.15" or
// "54,038.15". But PCC still thinks of the sign there, as it hardly ever does at an S or a 5: at 9 of 59,000 in common
// faces of 9 to 30 pixels. In rarer faces it may not, but all classifiers together prefer the sign to a 5.
bool shows_dollar(const GRPNCH& pair) {
  if (pcc_distance(*pair.group, u'$') < pcc_distance(*pair.group, u'5')) return true;
  for (const CLASS_CH& choice : scored_choices(*pair.group)) {
    if (choice.is(u'$')) return true;
    if (&choice == pair.choice) return false;
  }
  return false;
}

void restore_dollars(const POLY_BASE_ILIST& regions) {
  const bool page_has_dollars = has_dollars(regions);
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t at = 0; at < pairs.size(); ++at) {
      if (may_be_sign(pairs, at) && (follows_us(pairs, at) || (page_has_dollars && shows_dollar(pairs[at]))))
        read_as(u"$", pairs[at], reading);
    }
  });
}

char16_t clear_reading(const GRPNCH& pair) {
  const CLASS_CH* clear = pair.group && pair.choice ? pair.group->first_choice_of(CLASSIFIER_NAME::PCC) : nullptr;
  return clear && pair.group->is_clear(clear->get_ch()) ? clear->get_ch() : null_char;
}

// As in many typewriter faces.
bool has_slashed_zeros(const POLY_BASE_ILIST& regions) {
  bool found = false;
  for_each_reading(regions, [&](const WORDGRP&, const WORD_CH& reading) {
    const std::span<const GRPNCH> pairs = reading.pairs();
    for (std::size_t at = 1; at < pairs.size(); ++at)
      found |= clear_reading(pairs[at]) == u'Ø' && ChrUIsDigit(char_at(pairs, at - 1));
  });
  return found;
}

// As in "√3", "2♠", "♣K" and "↑12%". None stands within a word.
bool may_stand_between(char16_t sign, char16_t before, char16_t after) {
  const bool is_card = is_one_of(sign, u"♠♥♦♣");
  if (ChrUIsAlpha(before)) return false;
  if (ChrUIsDigit(before)) return is_card || is_one_of(sign, u"√★");
  if (ChrUIsAlpha(after)) return sign == u'√' || (is_card && is_one_of(after, u"AKQJTDB"));
  return !ChrUIsDigit(after) || is_card || is_one_of(sign, u"√↑↓");
}

void keep_sign_in_its_place(std::span<GRPNCH> pairs, std::size_t at, WORD_CH& reading) {
  const char16_t sign = pairs[at].choice ? pairs[at].choice->get_ch() : null_char;
  if (!is_drawn_sign(sign) ||
      may_stand_between(sign, at > 0 ? char_at(pairs, at - 1) : null_char, char_at(pairs, at + 1)))
    return;
  const auto other = std::ranges::find_if(pairs[at].group->choices, [](const CLASS_CH& choice) {
    return !choice.is_reject() && choice.length() == 1 && !is_drawn_sign(choice.get_ch());
  });
  const char16_t letter = other ? other->get_ch() : is_one_of(sign, u"←→") ? u'-' : null_char;
  if (letter == null_char) return;
  read_as({&letter, 1}, pairs[at], reading);
}

// PCC alone knows these. To the other classifiers a "₺" is a poor 6 or b, and a number ends in a figure more often. A
// "⅓" is a "½" to them, and the "Ø" of a diameter a 0: "Ø 45 mm" would be read as "0 45 mm".
void keep_clear_signs(const POLY_BASE_ILIST& regions) {
  const bool zeros_are_slashed = has_slashed_zeros(regions);
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    for (std::size_t at = 0; at < pairs.size(); ++at) {
      const char16_t sign = clear_reading(pairs[at]);
      const bool may_be_diameter = sign == u'Ø' && at == 0 && !zeros_are_slashed &&
                                   pairs[at].choice->is_any_of(u"0O") &&
                                   (pairs.size() == 1 || ChrUIsDigit(char_at(pairs, 1)));
      if ((may_be_diameter || is_one_of(sign, u"₺₽₴₹⅓⅔") || is_drawn_sign(sign)) &&
          !pairs[at].choice->is(sign))
        read_as({&sign, 1}, pairs[at], reading);
    }
    for (std::size_t at = 0; at < pairs.size(); ++at) keep_sign_in_its_place(pairs, at, reading);
  });
}

}  // namespace

void restore_currency_signs(const POLY_BASE_ILIST& regions) {
  keep_clear_signs(regions);
  restore_dollars(regions);
}

}  // namespace zelk
