// The characters that the glyph corpus draws, and how often.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "host/language/script_groups.h"
#include "host/language/utf8.h"

namespace zelk::training {

struct WeightedText {
  std::u16string text;  // a ligature is spelt out: "ffi"
  float weight = 1;
};

// ASCII, Western European letters, ligatures and typographic signs. The weights follow running text, but are much
// flatter, so that rare characters are learnt too.
std::vector<WeightedText> western_alphabet();
// The same, and the further characters of all script groups, which are drawn less often. Some look exactly like Latin
// letters; `learnt_as` names the class that they share.
std::vector<WeightedText> joint_alphabet();
// ASCII with the weights of receipts, which are mostly capitals and figures.
std::vector<WeightedText> receipt_alphabet();
// What a page of the group holds: ASCII, the signs, and the letters of its languages.
std::vector<WeightedText> alphabet_of(ScriptGroup group);

// The text by which a classifier for all scripts knows this one: the Latin A for the Greek and Cyrillic ones.
std::u16string learnt_as(std::u16string_view text);

// One representative for all characters that only size, position or context tell apart: o O 0, l I 1, comma and
// apostrophe, and so on. Other texts come back unchanged.
std::u16string shape_twin(std::u16string_view text);

std::u16string to_utf16(std::string_view utf8);

}  // namespace zelk::training
