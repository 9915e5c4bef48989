// The signs of money.
#pragma once

#include "host/language/is_one_of.h"

namespace zelk {

constexpr bool is_currency_sign(char16_t character) {
  constexpr char16_t first_of_block = 0x20A0;  // where Unicode keeps "€" and most others
  constexpr char16_t last_of_block = 0x20CF;
  return is_one_of(character, u"$¢£¤¥") || (character >= first_of_block && character <= last_of_block);
}

}  // namespace zelk
