// Which files the ZPX engine needs for which of the host's languages.
#pragma once

#include <optional>

#include "host/language/code_pages.h"
#include "host/language/languages.h"

namespace zelk {

// Loads the character sets, the script that most of the languages use, and the languages' own files into a freshly
// started engine. Answers the script's code page; nothing, after a warning, when a file is missing or damaged.
std::optional<CodePage> zpx_face_load_data(const LanguageSet& languages);

}  // namespace zelk
