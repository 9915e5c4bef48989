// Special networks that look again at accents, weak digits and some Cyrillic letters. Each leaves the readings as they
// are when its network or its image is missing.
#pragma once

#include "engine/recognition/zpx/passes/char_record.h"

namespace zelk {

bool zpx_accent_check_applies(const ZPX_CHAR& character);
void zpx_verify_accents(ZPX_CHAR& character);

bool zpx_digit_check_applies(const ZPX_CHAR& character);
void zpx_verify_digit(ZPX_CHAR& character);

// For the code page 1251 only.
void zpx_verify_cyrillic(ZPX_CHAR& character);

}  // namespace zelk
