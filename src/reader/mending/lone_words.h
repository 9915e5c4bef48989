// The engine tells spaces from the gaps within words by comparing the page's gaps. A crop of one word has no space to
// compare with, so its widest gaps are taken for spaces: "comma nd".
#pragma once

#include <cstddef>
#include <span>

#include "host/language/languages.h"
#include "host/page/letter.h"

namespace zelk::reader {

// Whether the letter at `index` is such a space. `letters` are those of the whole page.
bool is_space_inside_lone_word(std::span<const LETTER> letters, std::size_t index, const LanguageSet& languages);

// Whether it is a narrow space between two parts that only make a word together. Thin type leaves wide gaps beside its
// strokes, and the few short words of a table hardly show how wide its spaces are: "I nterest" and "Creati nine".
bool is_space_inside_split_word(std::span<const LETTER> letters, std::size_t index, const LanguageSet& languages);

}  // namespace zelk::reader
