// The decimal and thousands signs, and the table of country codes.

#include "engine/model/characters/locale_tables.h"

#include <algorithm>
#include <array>

namespace zelk {
namespace {

// The position is the engine's country number, so 5 stands for 33, and entry 0 doubles as the
// fallback. The order is not ascending and must stay, or stored country numbers would change their
// meaning.
constexpr std::array msdos_codes = {1,  2,  3,  31,  32,  33,  34,  39,  41, 44,  45, 46,
                                    47, 49, 61, 351, 358, 785, 972, 999, 38, 359, 55};

}  // namespace

Ravlin _xdecimal(RavlinLanguage language) { return ravlin(language == RavlinLanguage::english ? '.' : ','); }

Ravlin _xthousand(RavlinLanguage language) {
  if (language == RavlinLanguage::english) return ravlin(',');
  return ravlin(is_cyrillic(language) ? ' ' : '.');
}

int country_to_msdos(int country) {
  return msdos_codes[country > 0 && country < std::ssize(msdos_codes) ? country : 0];
}

// Code 1 is found at entry 0, so it gives the same result as an unknown code.
int country_from_msdos(int msdos_code) {
  const auto entry = std::ranges::find(msdos_codes, msdos_code);
  return entry == msdos_codes.end() ? 0 : static_cast<int>(entry - msdos_codes.begin());
}

}  // namespace zelk
