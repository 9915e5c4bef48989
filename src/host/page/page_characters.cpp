// The character set of a page.
#include "host/page/page_characters.h"

#include "host/language/alphabets.h"
#include "host/page/page.h"

namespace zelk {

bool ChrPageIsEnabled(const CPage* page, InternalChar character) {
  return ChrPageUIsEnabledInSet(page, qI2U(character)) != 0;
}

std::uint32_t ChrPageUIsEnabledInSet(const CPage* page, char16_t character) {
  return !page || in_alphabet(page->GetEnabledLanguages(), character) ? default_character_filter : 0;
}

InternalChar ChrPageModify2Language(LANGUAGES language, InternalChar character) {
  return U2I(look_alike_in(language, qI2U(character)));
}

}  // namespace zelk
