// Gives each word of a page in two scripts the right one, where its letters exist in both.
#pragma once

#include <cstddef>
#include <functional>
#include <span>
#include <string>

#include "host/base/box.h"
#include "host/language/languages.h"

namespace zelk {

struct KnownWords {
  std::function<bool(const std::u16string&)> in_latin;
  std::function<bool(const std::u16string&)> in_own_script;
};

// Whether the character at that place of the text is in italics. Nothing means that none is.
using IsItalic = std::function<bool(std::size_t)>;

// `text` is running text with its spaces, of a page in the Greek or Cyrillic `language`. Each letter keeps its place,
// and the line feeds that part the lines become spaces. `boxes` are those of the letters, for the log.
void settle_scripts(LANGUAGES language, const KnownWords& known, const IsItalic& is_italic, std::u16string& text,
                    std::span<const I2BOX> boxes = {});

}  // namespace zelk
