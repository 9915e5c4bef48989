// Types, case, accents and languages all follow from code page 21 and the host's knowledge of Unicode.

#include "engine/model/characters/character_tables.h"

#include <algorithm>
#include <array>
#include <bitset>
#include <string_view>

#include "host/language/alphabets.h"
#include "host/language/character_classes.h"
#include "host/language/code_pages.h"
#include "host/language/engine_code_page.h"

namespace zelk {
namespace {

// Codes index the code page directly, so both must have the same size.
static_assert(ravlin_count == engine_code_page_size);

// Indexed by the number of the `RavlinLanguage`, so the order must follow that enum. Languages 0,
// 3 and 7 share the English alphabet. An entry left out at the end would not stop the build, but
// be filled with a zero value.
constexpr std::array<LANGUAGES, ravlin_language_count> alphabet_of_language = {
    LANGUAGES::english,   LANGUAGES::french,  LANGUAGES::german,     LANGUAGES::english, LANGUAGES::spanish,
    LANGUAGES::italian,   LANGUAGES::dutch,   LANGUAGES::english,    LANGUAGES::swedish, LANGUAGES::norwegian,
    LANGUAGES::danish,    LANGUAGES::russian, LANGUAGES::portuguese, LANGUAGES::finnish, LANGUAGES::catalan,
    LANGUAGES::brazilian, LANGUAGES::serbian, LANGUAGES::bulgarian};

constexpr Ravlin ligatures[] = {Ravlin::ff,  Ravlin::fi, Ravlin::fl, Ravlin::ft, Ravlin::ffi,
                                Ravlin::ffl, Ravlin::il, Ravlin::li, Ravlin::ll};
constexpr int control_codes[] = {25, 26, 27, 28, 29, 127};
constexpr int separator_codes[] = {10, 12, 16, 31, 32};
// The plain letter c stands for the cedilla, so `x_islowaccent` is true for it.
constexpr Ravlin cedilla = ravlin('c');

// Read both ways: `parts_of` looks up the accent for a mark, and `x_ishighaccent` searches the
// accents alone. Some accents are ordinary signs, such as the full stop for a dot.
constexpr std::pair<AccentMark, Ravlin> high_accents[] = {
    {AccentMark::acute, Ravlin::acute},      {AccentMark::grave, Ravlin::grave},
    {AccentMark::circumflex, ravlin('^')},   {AccentMark::diaeresis, Ravlin::diaeresis},
    {AccentMark::ring, Ravlin::ring},        {AccentMark::tilde, ravlin('~')},
    {AccentMark::dot, ravlin('.')},          {AccentMark::caron, Ravlin::caron},
    {AccentMark::macron, Ravlin::macron},    {AccentMark::breve, Ravlin::breve},
    {AccentMark::double_acute, ravlin('"')},
};

struct Character {
  CharTypes types;
  Ravlin upper = Ravlin::null;
  Ravlin lower = Ravlin::null;
  AccentedLetter parts;
  std::bitset<ravlin_language_count> languages;
};

bool contains(const auto& range, auto value) { return std::ranges::find(range, value) != std::ranges::end(range); }

// Falls back when the code page lacks the character, so a letter whose other case has no code is
// its own upper or lower case. Zero counts as no character.
Ravlin code_or(char16_t character, Ravlin fallback) {
  const auto code = ChrConvUnicode2CP(character, CodePage::engine);
  return code && character != 0 ? Ravlin{*code} : fallback;
}

// A code without a character of its own is described by its base form or by its first letter.
char16_t stand_in(Ravlin code) {
  // The spelling is tested before `front()`, which needs at least one element. A ligature without
  // a two-letter spelling keeps its own code.
  if (contains(ligatures, code) && !x_fromdigraph(code).empty()) code = x_fromdigraph(code).front();
  return engine_code_page[number_of(_xfromalt(code))];
}

CharTypes types_of(Ravlin code, char16_t character) {
  CharTypes types;
  types.set(CharType::digit, ChrUIsDigit(character));
  types.set(CharType::lower, ChrUIsLower(character));
  types.set(CharType::upper, ChrUIsUpper(character));
  types.set(CharType::punctuation, ChrUIsPunct(character) || ChrUIsMisc(character));
  types.set(CharType::digraph, !x_fromdigraph(code).empty());
  types.set(CharType::trigraph, !x_fromtrigraph(code).empty());
  types.set(CharType::ligature, contains(ligatures, code));
  types.set(CharType::control, contains(control_codes, number_of(code)));
  return types;
}

// A base letter that has no code is replaced by the code itself. A mark that is not among the high
// accents leaves the code plain, with a null accent.
AccentedLetter parts_of(Ravlin code, char16_t character) {
  const auto [letter, mark] = U2I(character);
  const Ravlin base = code_or(letter, code);
  // One mark covers two accents: under a, e, i or u it is taken for an ogonek, under another
  // letter, such as c, for a cedilla.
  if (mark == AccentMark::cedilla)
    return {base, contains(std::u16string_view(u"aeiuAEIU"), letter) ? Ravlin::ogonek : cedilla};
  for (const auto& [high_mark, accent] : high_accents)
    if (mark == high_mark) return {base, accent};
  return {code};
}

// Latin letters are refused for Cyrillic languages before the alphabet is asked. Digits and signs
// are left to the alphabet.
bool is_used_by(RavlinLanguage language, char16_t character) {
  if (character == 0) return false;
  const bool latin_letter = ChrUIsAlpha(character) && ChrUGetChrInfo(character)->script == Script::latin;
  if (latin_letter && is_cyrillic(language)) return false;
  return in_alphabet(alphabet_of_language[number_of(language)], character);
}

Character describe(Ravlin code) {
  const char16_t own = engine_code_page[number_of(code)];
  const char16_t similar = stand_in(code);
  Character character{.types = types_of(code, similar),
                      .upper = code_or(ChrUConv2Upper(own), code),
                      .lower = code_or(ChrUConv2Lower(own), code),
                      .parts = parts_of(code, own),
                      .languages = {}};
  for (std::uint8_t language = 0; language < ravlin_language_count; ++language)
    character.languages[language] = is_used_by(RavlinLanguage{language}, similar);
  return character;
}

// The table is built once, on the first call. Nothing that `describe` calls may come back here, as
// `_Xtype` and `_xaccent` do, because entering a static's initialisation again is undefined.
Character character_of(Ravlin code) {
  static const auto table = [] {
    std::array<Character, ravlin_count> characters;
    for (std::uint16_t number = 0; number < ravlin_count; ++number) characters[number] = describe(Ravlin{number});
    return characters;
  }();
  if (number_of(code) < ravlin_count) return table[number_of(code)];
  return {.types = {}, .upper = code, .lower = code, .parts = {code}, .languages = {}};
}

// The letters come in ascending order of code, which the accent queries below pass on.
std::vector<Ravlin> accented_letters_of(RavlinLanguage language) {
  std::vector<Ravlin> letters;
  for (std::uint16_t number = 0; number < ravlin_count; ++number) {
    const Ravlin code{number};
    if (_xaccent(code).accent != Ravlin::null && _xcinlang(code, language, CharacterSet::all)) letters.push_back(code);
  }
  return letters;
}

}  // namespace

CharTypes _Xtype(Ravlin code) { return character_of(code).types; }
Ravlin _xupper(Ravlin code) { return character_of(code).upper; }
Ravlin _xlower(Ravlin code) { return character_of(code).lower; }
AccentedLetter _xaccent(Ravlin code) { return character_of(code).parts; }

Flags<ControlType, std::uint16_t> _xctype(Ravlin code) {
  if (contains(separator_codes, number_of(code))) return ControlType::separator;
  return {};
}

bool _xcinlang(Ravlin code, RavlinLanguage language, CharacterSet set) {
  const Character character = character_of(code);
  // The language is checked first because the bitset does not check its index.
  if (number_of(language) >= ravlin_language_count || !character.languages[number_of(language)]) return false;
  switch (set) {
    case CharacterSet::all:
      return true;
    case CharacterSet::numeric:
      // Signs pass both narrower sets. Of the characters a language uses, 7 is numeric only, a is
      // alphabetic only, and a comma is both.
      return !character.types.has_any(letter_types);
    case CharacterSet::alphabetic:
      return !character.types.has(CharType::digit);
  }
  return false;
}

// The reverse of `_xaccent`, found by trying the codes in ascending order, so the lowest match is
// returned. Only codes below `ravlin_indexed_count` are tried.
Ravlin x_makeaccent(Ravlin base, Ravlin accent) {
  const bool dotted = base == 'i' || base == 'j' || base == Ravlin::cyrillic_i || base == Ravlin::cyrillic_je;
  if (accent == Ravlin::null || (accent == '.' && dotted)) return base;
  for (std::uint16_t number = 0; number < ravlin_indexed_count; ++number)
    if (_xaccent(Ravlin{number}) == AccentedLetter{base, accent}) return Ravlin{number};
  return Ravlin::null;
}

bool x_ishighaccent(Ravlin accent, RavlinLanguage language) {
  // The hyphen is not among the high accents and counts as one for Cyrillic languages only. For
  // the other accents the language makes no difference.
  if (accent == '-') return is_cyrillic(language);
  return std::ranges::any_of(high_accents, [&](const auto& entry) { return entry.second == accent; });
}

bool x_islowaccent(Ravlin accent) { return accent == cedilla || accent == Ravlin::ogonek; }

// Each accent is listed once, in the order in which the letters first show it.
std::vector<Ravlin> _xaccentinlang(RavlinLanguage language) {
  std::vector<Ravlin> accents;
  for (const Ravlin letter : accented_letters_of(language))
    if (const Ravlin accent = _xaccent(letter).accent; !contains(accents, accent)) accents.push_back(accent);
  return accents;
}

std::vector<Ravlin> _xaccentedlist(Ravlin base, RavlinLanguage language) {
  std::vector<Ravlin> letters = accented_letters_of(language);
  // The base must match exactly, so the forms of a capital are not listed under its small letter.
  std::erase_if(letters, [&](Ravlin letter) { return _xaccent(letter).base != base; });
  return letters;
}

Ravlin _xaccentedinlang(Ravlin base, RavlinLanguage language) {
  const std::vector<Ravlin> letters = _xaccentedlist(base, language);
  // The first letter is the one with the lowest code, not the most frequent.
  return letters.empty() ? Ravlin::null : letters.front();
}

}  // namespace zelk
