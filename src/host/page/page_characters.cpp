// The character set of a page.
#include "host/page/page_characters.h"

#include "host/language/alphabets.h"
#include "host/page/page.h"

namespace zelk {
namespace {

// The classes are tried in this order and the first match decides, so a character gets exactly one
// class bit.
std::uint32_t filter_of(char16_t character) {
  if (ChrUIsDigit(character)) return digit_filter;
  if (ChrUIsUpper(character)) return capital_filter;
  if (ChrUIsLower(character)) return small_letter_filter;
  return ChrUIsPunct(character) ? punctuation_filter : other_character_filter;
}

}  // namespace

bool ChrPageIsEnabled(const CPage* page, InternalChar character) {
  return !page || in_alphabet(page->GetEnabledLanguages(), qI2U(character));
}

std::uint32_t ChrPageUIsEnabledInSet(const CPage* page, char16_t character) {
  // Without a page this test is skipped, so a null page never yields 0.
  if (page && !in_alphabet(page->GetEnabledLanguages(), character) &&
      !is_guest_letter(page->GetEnabledLanguages(), character)) {
    return 0;
  }
  // The digit 7 gives 0x01 | 0x02 | 0xFFFFFFC0 = 0xFFFFFFC3, so a zone filter that shares a bit
  // with this mask allows it.
  return default_character_filter | filter_of(character) | unknown_character_filters;
}

InternalChar ChrPageModify2Language(LANGUAGES language, InternalChar character) {
  return U2I(look_alike_in(language, qI2U(character)));
}

}  // namespace zelk
