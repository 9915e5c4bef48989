// Word lists that the ZPX classifier keeps in its own format, and lets the host walk.
#pragma once

#include <string>
#include <vector>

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

// The lower-case words of the list that was lent for the language, if any.
std::vector<std::u16string> lent_words(LANGUAGES language);

}  // namespace zelk
