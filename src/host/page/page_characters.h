// Which characters may appear on a page, going by its languages. Without a page all are allowed.
#pragma once

#include <cstdint>

#include "host/language/character_classes.h"
#include "host/language/languages.h"

namespace zelk {

class CPage;

// A zone's filter is a sum of these; it is read with the characters of any of them.
inline constexpr std::uint32_t default_character_filter = 0x01;  // all of the page's characters
inline constexpr std::uint32_t digit_filter = 0x02;
inline constexpr std::uint32_t capital_filter = 0x04;
inline constexpr std::uint32_t small_letter_filter = 0x08;
inline constexpr std::uint32_t punctuation_filter = 0x10;
inline constexpr std::uint32_t other_character_filter = 0x20;  // currency signs, operators and the rest
// Further bits name no filter here, and allow every character rather than none.
inline constexpr std::uint32_t unknown_character_filters = ~0x3Fu;

// Whether one of the page's languages writes with it.
bool ChrPageIsEnabled(const CPage* page, InternalChar character);
// The mask of the page's filters that allow the character. They also allow the letters of foreign names.
std::uint32_t ChrPageUIsEnabledInSet(const CPage* page, char16_t character);

// The character's twin in the script of `language`; the character itself when it has none.
[[nodiscard]] InternalChar ChrPageModify2Language(LANGUAGES language, InternalChar character);

}  // namespace zelk
