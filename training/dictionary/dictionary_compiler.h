// Turns a spelling list into a dictionary for recognition. A second dictionary reading makes a word doubtful, so the
// very short words, which any speck can spell, are picked by hand.
#pragma once

#include <span>
#include <string>

#include "host/language/lexicon.h"

namespace zelk::training {

// Throws when the words are too many, or one has a letter that the format cannot hold.
Lexicon compile_dictionary(LANGUAGES language, std::span<const std::u16string> words);

}  // namespace zelk::training
