// The fraction signs, which choices hold as three characters.
#pragma once

#include <string_view>

namespace zelk {

// "1/2" for ½ and so on. Any other character is answered as a view of `ch` itself.
constexpr std::u16string_view with_fraction_spelt_out(const char16_t& ch) {
  if (ch == u'¼') return u"1/4";
  if (ch == u'½') return u"1/2";
  if (ch == u'¾') return u"3/4";
  return {&ch, 1};
}

}  // namespace zelk
