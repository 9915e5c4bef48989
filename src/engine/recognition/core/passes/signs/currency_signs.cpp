#include "engine/recognition/core/passes/signs/currency_signs.h"

#include <algorithm>
#include <array>
#include <cstddef>
#include <optional>
#include <span>
#include <string_view>

#include "engine/model/clump/candidate.h"
#include "engine/model/clump/lattice_choices.h"
#include "engine/recognition/core/passes/each_reading.h"
#include "engine/recognition/langpack/ambiguity_search.h"
#include "host/language/character_classes.h"
#include "host/language/drawn_signs.h"

namespace zelk {
namespace {

constexpr std::u16string_view signs = u"$£€";

// Where the figures of a price such as "@$8.20" begin.
std::optional<std::size_t> start_of_price(std::span<const GRPNCH> pairs) {
  const auto is_figure = [&](std::size_t at) { return ChrUIsDigit(char_at(pairs, at)); };
  const std::size_t end = pairs.size();
  if (end < 4 || char_at(pairs, end - 3) != u'.' || !is_figure(end - 2) || !is_figure(end - 1)) return std::nullopt;
  std::size_t start = end - 3;
  while (start > 0 && (is_figure(start - 1) || char_at(pairs, start - 1) == u',')) --start;
  return start < end - 3 && is_figure(start) ? std::optional(start) : std::nullopt;
}

// Of one price, as in "2 @8.20", and of all others: either kind may have signs where the other has none.
class PageSigns {
 public:
  explicit PageSigns(const POLY_BASE_ILIST& regions) {
    for_each_reading(regions, [&](const WORDGRP&, const WORD_CH& reading) {
      const std::span<const GRPNCH> pairs = reading.pairs();
      const std::optional<std::size_t> start = start_of_price(pairs);
      if (!start) return;
      Counts& counts = counts_[is_of_one(pairs)];
      const std::size_t sign = *start > 0 ? signs.find(char_at(pairs, *start - 1)) : std::u16string_view::npos;
      ++(sign < signs.size() ? counts.with_sign[sign] : counts.bare);
    });
  }

  bool has_dollars() const {
    return std::ranges::any_of(counts_, [](const Counts& counts) { return counts.with_sign[signs.find(u'$')] > 0; });
  }

  // That of nearly all such prices.
  std::optional<char16_t> usual_sign(std::span<const GRPNCH> pairs) const {
    constexpr int min_prices = 3;
    constexpr int min_majority = 3;  // for each price without it
    const Counts& counts = counts_[is_of_one(pairs)];
    const auto most = std::ranges::max_element(counts.with_sign);
    if (*most < std::max(min_prices, min_majority * counts.bare)) return std::nullopt;
    return signs[static_cast<std::size_t>(most - counts.with_sign.begin())];
  }

 private:
  struct Counts {
    std::array<int, signs.size()> with_sign{};
    int bare = 0;
  };

  static bool is_of_one(std::span<const GRPNCH> pairs) { return char_at(pairs, 0) == u'@'; }

  std::array<Counts, 2> counts_;
};

// Whether the classifiers rather see the sign, or one of the letters that it resembles, than what the word made of it.
bool looks_like_sign(const GRPNCH& pair, char16_t sign, std::u16string_view resembled = {}) {
  for (const CLASS_CH& choice : scored_choices(*pair.group)) {
    if (choice.is(sign) || choice.is_any_of(resembled)) return true;
    if (&choice == pair.choice) return false;
  }
  return false;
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
  const PageSigns page(regions);
  for_each_reading(regions, [&](const WORDGRP&, WORD_CH& reading) {
    const std::span<GRPNCH> pairs = reading.pairs();
    const std::optional<std::size_t> start = start_of_price(pairs);
    if (!start) return;
    // In small print a "$" may be a poor 5 as well. Where some prices have no sign, an S is no proof of one.
    if (*start == 0 && char_at(pairs, 0) == u'5' && ChrUIsDigit(char_at(pairs, 1)) && page.has_dollars() &&
        looks_like_sign(pairs[0], u'$')) {
      read_as(u"$", pairs[0], reading);
      return;
    }
    const std::optional<char16_t> sign = page.usual_sign(pairs);
    if (!sign || is_one_of(*sign, reading.string())) return;
    // A sign that was read as a letter stands before the figures, and one that was read as a figure is the first.
    const bool follows_letter = *start > 0 && char_at(pairs, *start - 1) != u'@';
    GRPNCH& first = pairs[follows_letter ? *start - 1 : *start];
    const bool leaves_price = follows_letter || ChrUIsDigit(char_at(pairs, *start + 1));
    if (leaves_price && looks_like_sign(first, *sign, *sign == u'$' ? u"Ss" : u""))
      read_as({&*sign, 1}, first, reading);
  });
}

}  // namespace zelk
