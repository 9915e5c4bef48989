// The Ravlin code, by which the character tables and the shape classifier name a character. Choices hold Unicode;
// engine/model/choice/ravlin_code.h converts between the two.
#pragma once

#include <cstdint>

namespace zelk {

// Below 128 the code is ASCII, up to 592 it follows the host's code page 21, and 0x4000 + u is Unicode u.
enum class Ravlin : std::uint16_t {
  null = 0,
  split = 2,
  join = 13,
  reject = 15,

  diaeresis = 150,
  ogonek = 151,
  ring = 152,
  inverted_exclamation = 160,
  ff = 226,
  fi = 227,
  fl = 228,
  ft = 229,
  ffi = 230,
  ffl = 231,
  acute = 234,
  grave = 235,
  caron = 236,
  macron = 237,
  breve = 238,
  left_angle_quote = 244,
  right_angle_quote = 245,
  il = 252,
  li = 253,
  ll = 254,
  ij = 457,
  IJ = 458,
  cyrillic_i = 497,
  cyrillic_capital_i = 498,
  cyrillic_je = 503,
  cyrillic_o = 520,

  none = 65535,
};

inline constexpr int ravlin_latin_count = 460;    // codes with a subline class and a ring of look-alikes
inline constexpr int ravlin_indexed_count = 479;  // codes that a choice converts to
inline constexpr int ravlin_count = 593;

constexpr int number_of(Ravlin code) { return static_cast<int>(code); }
constexpr Ravlin ravlin(char ascii) { return static_cast<Ravlin>(ascii); }
constexpr bool operator==(Ravlin code, char ascii) { return code == ravlin(ascii); }

// The engine's own numbering of languages, which the character tables and the shape classifier's files use.
enum class RavlinLanguage : std::uint8_t {
  english,
  french,
  german,
  british,
  spanish,
  italian,
  dutch,
  ocr,
  swedish,
  norwegian,
  danish,
  russian,
  portuguese,
  finnish,
  catalan,
  brazilian,
  serbian,
  bulgarian,
  none = 31,
};

inline constexpr int ravlin_language_count = 18;

constexpr int number_of(RavlinLanguage language) { return static_cast<int>(language); }
constexpr bool is_cyrillic(RavlinLanguage language) {
  using enum RavlinLanguage;
  return language == russian || language == serbian || language == bulgarian;
}

}  // namespace zelk
