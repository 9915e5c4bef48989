// Hashes, keys and addresses on a page in the Greek or Cyrillic alphabet.
#pragma once

#include <cstddef>
#include <string_view>

#include "host/language/mixed_scripts.h"

namespace zelk {

// What stands between the spaces around that place, and where it begins.
std::size_t start_of_token(std::u16string_view text, std::size_t at);
std::u16string_view token_at(std::u16string_view text, std::size_t at);

// As the "5db0-b783" of a hash, a key like "55B3S" or an address like "65:3c:27:68". What resembles a З is a 3 there,
// and what exists in both scripts a Latin letter.
bool is_code_token(LANGUAGES language, std::u16string_view token);

// Writes each such token in figures and Latin letters throughout. Where the classifiers saw another letter, as in
// "OнQD" and "8B6YEF" read as "8ВбУЕF", they also offer the right one.
void settle_codes(LANGUAGES language, const KnownWords& known, PrintedText& print);

}  // namespace zelk
