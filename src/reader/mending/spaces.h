// Takes out the spaces that the engine found on the page but that part no words.
#pragma once

#include <cstddef>
#include <span>

#include "host/language/languages.h"
#include "host/page/letter_container.h"

namespace zelk::reader {

void close_up_spaces(CLetterCont& letters, const LanguageSet& languages = {});
// `spaces` are their places among the letters, in order. Each stands after a letter.
void take_out_spaces(CLetterCont& letters, std::span<const std::size_t> spaces);

}  // namespace zelk::reader
