// The translated messages of LibreOffice.
#pragma once

#include <string>
#include <string_view>
#include <vector>

#include "host/language/languages.h"

namespace zelk::training {

struct Message {
  std::string original;
  std::string translation;
};

// `name` is that of one of its parts, such as "sw". Throws when the language's package is not installed.
std::vector<Message> read_catalogue(LANGUAGES language, std::string_view name);

}  // namespace zelk::training
