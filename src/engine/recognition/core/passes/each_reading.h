// For the passes that put right single characters of the words finally chosen.
#pragma once

#include <algorithm>
#include <cstddef>
#include <span>

#include "engine/geometry/region/region.h"
#include "engine/model/word/word_group.h"
#include "engine/model/word/word_path.h"
#include "host/language/character_classes.h"

namespace zelk {

// Calls visit(const WORDGRP&, WORD_CH&) for all words that are not fixed.
template <class Visit>
void for_each_reading(const POLY_BASE_ILIST& regions, Visit visit) {
  for (const POLY_REGN& region : only<POLY_REGN>(regions)) {
    for (const auto& [word, reading] : region.para()) {
      if (word && reading && !word->flag(WORDGRP_FLAGS::fixed)) visit(*word, *reading);
    }
  }
}

// What the character is read as; a space where that is nothing or several letters.
inline char16_t char_of(const GRPNCH& pair) {
  return pair.group && pair.choice && pair.choice->length() == 1 ? pair.choice->get_ch() : u' ';
}

// Likewise, and a space behind the end of the word.
inline char16_t char_at(std::span<const GRPNCH> pairs, std::size_t at) {
  return at < pairs.size() ? char_of(pairs[at]) : u' ';
}

// Likewise, but a ligature counts as its first letter.
inline char16_t first_char_at(std::span<const GRPNCH> pairs, std::size_t at) {
  return at < pairs.size() && pairs[at].choice ? pairs[at].choice->get_ch() : u' ';
}

inline bool holds_figure(const GRPNCH& pair) { return pair.group && pair.choice && ChrUIsDigit(pair.choice->get_ch()); }

// Any figures make a number, and any letter may stand alone.
inline bool is_listed_word(const WORD_CH& reading) {
  constexpr int min_letters = 2;
  return reading.from_dictionary() && std::ranges::count_if(reading.string(), ChrUIsAlpha) >= min_letters;
}

}  // namespace zelk
