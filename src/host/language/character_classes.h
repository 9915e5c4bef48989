// What kind of character a Unicode character is, its other case, and its split into base letter and accent.
#pragma once

#include <cstdint>
#include <optional>

namespace zelk {

bool ChrUIsAlpha(char16_t character);
bool ChrUIsDigit(char16_t character);
bool ChrUIsAlNum(char16_t character);
bool ChrUIsUpper(char16_t character);
bool ChrUIsLower(char16_t character);
// The marks that punctuate a sentence: stops, quotes, brackets and dashes.
bool ChrUIsPunct(char16_t character);
// Every other visible sign, such as % & * + / $ and the fractions.
bool ChrUIsMisc(char16_t character);

// A character without the other case comes back as it is.
[[nodiscard]] char16_t ChrUConv2Upper(char16_t character);
[[nodiscard]] char16_t ChrUConv2Lower(char16_t character);

// Each mark is numbered by the ASCII sign that resembles it.
enum class AccentMark : std::uint8_t {
  none = ' ',
  acute = '\'',
  double_acute = '"',
  diaeresis = ':',
  cedilla = ',',  // any hook or comma below the letter
  grave = '`',
  circumflex = '^',
  tilde = '~',
  ring = 'o',
  dot = '.',
  caron = 'v',
  breve = 'u',
  macron = '-',
};

constexpr bool is_above_letter(AccentMark mark) { return mark != AccentMark::none && mark != AccentMark::cedilla; }

// The host's internal form of a character. One that is not a letter with a single known mark is its own base.
struct InternalChar {
  char16_t base = u' ';
  AccentMark accent = AccentMark::none;

  bool operator==(const InternalChar&) const = default;
};

InternalChar U2I(char16_t character);
// The inverse of U2I; the bare base when Unicode has no such letter.
char16_t qI2U(InternalChar character);

inline bool ChrIsUpper(InternalChar character) { return ChrUIsUpper(character.base); }
inline bool ChrIsLower(InternalChar character) { return ChrUIsLower(character.base); }
inline bool ChrIsDigit(InternalChar character) { return ChrUIsDigit(character.base); }

// Digits and signs count as Latin.
enum class Script { latin, greek, cyrillic };

struct ChrInfo {
  Script script = Script::latin;
};

// Nothing for the characters of all other scripts.
std::optional<ChrInfo> ChrUGetChrInfo(char16_t character);

}  // namespace zelk
