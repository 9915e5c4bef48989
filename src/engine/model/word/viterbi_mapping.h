// Sorts characters into the symbol classes of the character-transition model. The trained model is meaningful only
// with exactly this assignment.
#pragma once

namespace zelk {

// Four classifications of one character, from fine to coarse. 0 is "anything else" and 1 the space in each.
struct VITCHMAP {
  static constexpr int shape_count = 25;
  static constexpr int letter_count = 67;
  static constexpr int symbol_count = 35;
  static constexpr int kind_count = 4;

  int shape = 0;   // by looks, with I, l, i, 1, O and 0 on their own
  int letter = 0;  // the letter, whatever its case
  int symbol = 0;  // upper case, lower case, digit, or the individual sign
  int kind = 0;    // 2 letter, 3 apostrophe

  bool operator==(const VITCHMAP&) const = default;
};

VITCHMAP viterbi_mapping(char16_t ch);

}  // namespace zelk
