#include "host/language/code_tokens.h"

#include "host/language/alphabets.h"
#include "host/language/among.h"
#include "host/language/character_classes.h"

namespace zelk {

using namespace std::string_view_literals;

std::u16string_view token_at(std::u16string_view text, std::size_t at) {
  const std::size_t before = text.find_last_of(u" \n"sv, at);
  const std::size_t start = before == text.npos ? 0 : before + 1;
  return text.substr(start, text.find_first_of(u" \n"sv, at) - start);
}

bool is_code_token(LANGUAGES language, std::u16string_view token) {
  constexpr int fewest_parts = 4;  // where no letter is clear
  int figures = 0;
  int threes = 0;
  int latin_letters = 0;
  int parts = 1;
  for (const char16_t ch : token) {
    figures += ChrUIsDigit(ch);
    threes += among(u"Зз", ch);
    parts += among(u":-", ch);
    if (!ChrUIsAlpha(ch) || has_twin(language, ch) || among(u"Зз", ch)) continue;
    if (!is_latin_letter(ch)) return false;
    ++latin_letters;
  }
  return (latin_letters > 0 && figures + threes > 0) || (parts >= fewest_parts && figures > 0);
}

}  // namespace zelk
