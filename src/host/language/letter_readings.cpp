#include "host/language/letter_readings.h"

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/is_one_of.h"

namespace zelk {
namespace {

// A "v" has the shape of its capital.
char16_t in_case_of(char16_t read, char16_t letter) {
  const bool has_one_shape = is_one_of(letter, u"COSUVWXZ");
  return has_one_shape && ChrUIsLower(read) ? ChrUConv2Lower(letter) : letter;
}

// `close_twin` looks the same in italics. Whether a "т" is that of italics, or a small T, is for the classifiers to
// say.
template <class AsFitting>
char16_t other_letter(const PrintedText& print, std::size_t at, char16_t close_twin, AsFitting as_fitting) {
  const char16_t read = print.text[at];
  if (const char16_t twin = as_fitting(read)) return twin;
  const std::u16string others = print.other_readings ? print.other_readings(at) : std::u16string();
  const bool becomes_own = close_twin != read && !is_latin_letter(close_twin);
  if (others.empty() || becomes_own || is_one_of(close_twin, others)) return close_twin;
  for (const char16_t other : others) {
    const char16_t letter = as_fitting(other);
    if (letter && ChrUIsAlpha(letter)) return in_case_of(read, letter);
  }
  return close_twin;
}

}  // namespace

char16_t as_latin_letter(LANGUAGES language, const PrintedText& print, std::size_t at) {
  return other_letter(print, at, close_latin_twin(language, print.text[at]), [](char16_t letter) {
    if (letter == u'μ') return u'µ';  // as in "µg"
    const char16_t twin = latin_twin(letter);
    return is_latin_letter(twin) ? twin : u'\0';
  });
}

char16_t as_own_letter(LANGUAGES language, const PrintedText& print, std::size_t at) {
  return other_letter(print, at, close_twin_in(language, print.text[at]), [&](char16_t letter) {
    const char16_t twin = look_alike_in(language, letter);
    return is_latin_letter(twin) ? u'\0' : twin;
  });
}

}  // namespace zelk
