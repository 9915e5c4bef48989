// The rival readings of one word, by the search that found them.
#pragma once

#include <array>
#include <string_view>

#include "engine/model/model_fwd.h"

namespace zelk {

// Any slot may be null. The readings belong to the word's list, and the slots are good until that changes.
struct WordPoset : std::array<WORD_CH*, 8> {
  enum Slot {
    viterbi,
    second_viterbi,
    dictionary,
    second_dictionary,
    top_choice,
    second_top_choice,
    alphabetic,
    capitals,
  };

  WordPoset() : array{} {}
};

enum class CapitalType { with_digit, upper, capitalised, lower, mixed, no_letters };
CapitalType cap_type(std::u16string_view text);

// How a reading's candidates compare with those of the strongest reading that spells something else.
enum class RivalAlignment { no_rival, same_candidates, fewer_candidates, more_candidates, other_cuts };
RivalAlignment word_cls_ind(const WORD_CH& reading, const WordPoset& slots);

}  // namespace zelk
