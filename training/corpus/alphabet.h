// The characters that the glyph corpus draws, and how often.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "host/language/utf8.h"

namespace zelk::training {

struct WeightedText {
  std::u16string text;  // a ligature is spelt out: "ffi"
  float weight = 1;
};

// ASCII, Western European letters, ligatures and typographic signs. The weights follow running text, but are much
// flatter, so that rare characters are learnt too.
std::vector<WeightedText> western_alphabet();

// One representative for all characters that only size, position or context tell apart: o O 0, l I 1, comma and
// apostrophe, and so on. Other texts come back unchanged.
std::u16string shape_twin(std::u16string_view text);

std::u16string to_utf16(std::string_view utf8);

}  // namespace zelk::training
