// Hashes, keys and addresses on a page in the Greek or Cyrillic alphabet.
#pragma once

#include <cstddef>
#include <string_view>

#include "host/language/languages.h"

namespace zelk {

// What stands between the spaces around that place.
std::u16string_view token_at(std::u16string_view text, std::size_t at);

// As the "5db0-b783" of a hash, a key like "55B3S" or an address like "65:3c:27:68". What resembles a З is a 3 there,
// and what exists in both scripts a Latin letter.
bool is_code_token(LANGUAGES language, std::u16string_view token);

}  // namespace zelk
