/*
 * Sorts characters into classes, changes their case and splits accented letters into base and
 * mark. ASCII and the usual Greek and Cyrillic small letters are settled by comparing ranges; the
 * rest are looked up by their Unicode category in utf8proc. The case conversions and the split
 * rest on these class tests. U2I and qI2U share one pair of tables, built on first use and
 * constant from then on, which is what makes the one undo the other.
 */
#include "host/language/character_classes.h"

#include <utf8proc.h>

#include <algorithm>
#include <array>
#include <map>
#include <string_view>
#include <utility>

#include "host/language/is_one_of.h"

namespace zelk {
namespace {

constexpr char16_t first_non_ascii = 0x80;
constexpr char16_t first_greek = 0x370;
constexpr char16_t first_cyrillic = 0x400;
// One past the last Cyrillic code handled here. It is also the size of the split table, so an
// index must be tested against it first.
constexpr char16_t end_of_cyrillic = 0x530;

// Unicode files these under letters; on a page they behave as signs.
constexpr std::u16string_view letter_like_signs = u"µªº";
// Unicode files these under punctuation, though they punctuate nothing.
constexpr std::u16string_view non_punctuating_signs = u"#%&*/@\\_§¶·•†‡‰′″";

constexpr std::pair<utf8proc_int32_t, AccentMark> combining_marks[] = {
    {0x300, AccentMark::grave},        {0x301, AccentMark::acute},     {0x302, AccentMark::circumflex},
    {0x303, AccentMark::tilde},        {0x304, AccentMark::macron},    {0x306, AccentMark::breve},
    {0x307, AccentMark::dot},          {0x308, AccentMark::diaeresis}, {0x30A, AccentMark::ring},
    {0x30B, AccentMark::double_acute}, {0x30C, AccentMark::caron},     {0x326, AccentMark::cedilla},
    {0x327, AccentMark::cedilla},      {0x328, AccentMark::cedilla},
};

// Most of a Greek or Cyrillic page, which the word searches ask about too often for Unicode's tables.
bool is_usual_small_letter(char16_t character) {
  // Neither span may grow at its end: the next codes, 0x3CF and 0x460, are capitals, and
  // ChrUIsLower takes a yes from here without looking further.
  return (character >= u'ά' && character <= u'ώ') || (character >= u'а' && character <= u'џ');
}

// Relies on the order in which utf8proc numbers its categories: letters, marks, numbers,
// punctuation, symbols, then spaces and controls.
bool in_categories(char16_t character, utf8proc_category_t first, utf8proc_category_t last) {
  const utf8proc_category_t category = utf8proc_category(character);
  return category >= first && category <= last;
}

std::optional<InternalChar> decompose(char16_t letter) {
  std::array<utf8proc_int32_t, 4> parts{};
  int boundary_class = 0;
  // Only a base with exactly one mark will do. A plain letter gives 1 part and ΐ gives 3 (ι,
  // diaeresis, acute), so both are refused. So is ơ below, whose horn is not among the known
  // marks.
  if (utf8proc_decompose_char(letter, parts.data(), parts.size(), UTF8PROC_DECOMPOSE, &boundary_class) != 2) return {};
  for (const auto& [code_point, mark] : combining_marks) {
    if (parts[1] == code_point) return InternalChar{static_cast<char16_t>(parts[0]), mark};
  }
  return std::nullopt;
}

// Both directions for the alphabetic scripts. Where two letters would share a form (s with cedilla, s with comma),
// the later one stays whole, so that the split can always be undone.
struct AccentedLetters {
  AccentedLetters() {
    for (char16_t character = 0; character < end_of_cyrillic; ++character) {
      split[character] = {character};
      const auto parts = ChrUIsAlpha(character) ? decompose(character) : std::nullopt;
      // The loop runs upwards, so the lower code wins a shared form: ş (0x15F) takes s with
      // AccentMark::cedilla, and for ș (0x219) try_emplace fails, which leaves it whole.
      if (parts && joined.try_emplace({parts->base, parts->accent}, character).second) split[character] = *parts;
    }
  }

  std::array<InternalChar, end_of_cyrillic> split;
  std::map<std::pair<char16_t, AccentMark>, char16_t> joined;
};

const AccentedLetters& accented_letters() {
  static const AccentedLetters letters;
  return letters;
}

}  // namespace

bool ChrUIsUpper(char16_t character) {
  if (character < first_non_ascii) return character >= u'A' && character <= u'Z';
  if (is_usual_small_letter(character)) return false;
  return utf8proc_category(character) == UTF8PROC_CATEGORY_LU;
}

bool ChrUIsLower(char16_t character) {
  if (character < first_non_ascii) return character >= u'a' && character <= u'z';
  if (is_usual_small_letter(character)) return true;
  return utf8proc_category(character) == UTF8PROC_CATEGORY_LL && !is_one_of(character, letter_like_signs);
}

bool ChrUIsAlpha(char16_t character) {
  if (ChrUIsLower(character) || ChrUIsUpper(character)) return true;
  // Letters without case count from Greek upwards only. Below that the category also holds ª and
  // º, which are to be signs.
  return character >= first_greek && utf8proc_category(character) == UTF8PROC_CATEGORY_LO;
}

bool ChrUIsDigit(char16_t character) {
  if (character < first_non_ascii) return character >= u'0' && character <= u'9';
  return utf8proc_category(character) == UTF8PROC_CATEGORY_ND;
}

bool ChrUIsAlNum(char16_t character) { return ChrUIsAlpha(character) || ChrUIsDigit(character); }

bool ChrUIsPunct(char16_t character) {
  return in_categories(character, UTF8PROC_CATEGORY_PC, UTF8PROC_CATEGORY_PO) &&
         !is_one_of(character, non_punctuating_signs);
}

bool ChrUIsMisc(char16_t character) {
  // The range ends before spaces and controls, and unassigned codes have a number below it.
  const bool visible = in_categories(character, UTF8PROC_CATEGORY_LU, UTF8PROC_CATEGORY_SO);
  return visible && !ChrUIsAlNum(character) && !ChrUIsPunct(character);
}

char16_t ChrUConv2Upper(char16_t character) {
  // The capital sharp s is in no code page of ours.
  if (!ChrUIsLower(character) || character == u'ß') return character;
  // Lowering does not always undo this: ς becomes Σ, which lowers to σ, and ı becomes I, which
  // lowers to i.
  return static_cast<char16_t>(utf8proc_toupper(character));
}

char16_t ChrUConv2Lower(char16_t character) {
  return ChrUIsUpper(character) ? static_cast<char16_t>(utf8proc_tolower(character)) : character;
}

InternalChar U2I(char16_t character) {
  // Letters beyond the table stay whole even if they carry a mark, such as the Vietnamese ẽ at
  // 0x1EBD.
  if (character < first_non_ascii || character >= end_of_cyrillic) return {character};
  return accented_letters().split[character];
}

char16_t qI2U(InternalChar character) {
  if (character.accent == AccentMark::none) return character.base;
  const auto& joined = accented_letters().joined;
  const auto letter = joined.find({character.base, character.accent});
  // An unknown pair loses its mark: q with a caron comes back as q.
  return letter == joined.end() ? character.base : letter->second;
}

std::optional<ChrInfo> ChrUGetChrInfo(char16_t character) {
  // The tests build on each other, each taking what lies below its bound and was not taken before.
  // Accented Greek from 0x1F00 on passes them all and gets nothing.
  if (character < first_greek) return ChrInfo{Script::latin};
  if (character < first_cyrillic) return ChrInfo{Script::greek};
  if (character < end_of_cyrillic) return ChrInfo{Script::cyrillic};
  const bool extended_latin = character >= u'Ḁ' && character <= u'ỿ';
  const bool sign = character >= 0x2000 && character < 0x2C00;
  const bool ligature = character >= u'ﬀ' && character <= u'ﬆ';
  const bool replacement = character == 0xFFFD;
  if (extended_latin || sign || ligature || replacement) return ChrInfo{Script::latin};
  return std::nullopt;
}

}  // namespace zelk
