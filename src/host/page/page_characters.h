// Which characters may appear on a page, going by its languages. Without a page all are allowed.
#pragma once

#include <cstdint>

#include "host/language/character_classes.h"
#include "host/language/languages.h"

namespace zelk {

class CPage;

// The one character filter that pages have; a zone names it in its filter mask.
inline constexpr std::uint32_t default_character_filter = 1;

bool ChrPageIsEnabled(const CPage* page, InternalChar character);
// The mask of the page's filters that allow the character.
std::uint32_t ChrPageUIsEnabledInSet(const CPage* page, char16_t character);

// The character's twin in the script of `language`; the character itself when it has none.
[[nodiscard]] InternalChar ChrPageModify2Language(LANGUAGES language, InternalChar character);

}  // namespace zelk
