// Word lists that the ZPX classifier keeps in its own format, and lets the host walk.
#pragma once

#include <string_view>

#include "host/language/languages.h"

namespace zelk {

// A place in such a list. Only the lender's callbacks can read it.
struct ZPX_FSM_STATE {
  const void* dictionary = nullptr;
  int position = 0;
};

using ZpxCharCallback = bool (*)(char16_t ch, ZPX_FSM_STATE& state);  // false when no word continues so
using ZpxEndCallback = bool (*)(const ZPX_FSM_STATE& state);

void setup_zpx_pfsm(ZPX_FSM_STATE root, LANGUAGES language, ZpxCharCallback advance, ZpxEndCallback at_end);
void forget_zpx_pfsms();

// False also when no list was lent for the language.
bool is_lent_word(LANGUAGES language, std::u16string_view word);

}  // namespace zelk
