// The engine tells spaces from the gaps within words by comparing the page's gaps. A crop of one word has no space to
// compare with, so its widest gaps may pass for spaces: "functi on".
#pragma once

#include <span>

#include "host/language/languages.h"
#include "host/page/letter.h"

namespace zelk::reader {

// Whether all letters of a page make one word of a dictionary, and the spaces among them are narrow.
bool is_lone_word(std::span<const LETTER> letters, const LanguageSet& languages);

}  // namespace zelk::reader
