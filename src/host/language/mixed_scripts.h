// Gives each word of a page in two scripts the right one, where its letters exist in both.
#pragma once

#include <functional>
#include <string>

#include "host/language/languages.h"
#include "host/language/printed_text.h"

namespace zelk {

struct KnownWords {
  std::function<bool(const std::u16string&)> in_latin;
  std::function<bool(const std::u16string&)> in_own_script;
};

// `print` is running text with its spaces, of a page in the Greek or Cyrillic `language`. Each letter keeps its place,
// and the line feeds that part the lines become spaces.
void settle_scripts(LANGUAGES language, const KnownWords& known, PrintedText& print);

}  // namespace zelk
