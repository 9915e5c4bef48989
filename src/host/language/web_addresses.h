// Web and mail addresses have no spaces, and points where words have none.
#pragma once

#include <string_view>

#include "host/language/character_classes.h"

namespace zelk {

// Also one that has lost its points.
constexpr bool holds_web_address(std::u16string_view text) {
  return text.find(u"://") != text.npos || text.find(u"www") != text.npos || text.starts_with(u"ftp");
}

// As "name@site.org". On bills, prices and rates have an "@", too.
inline bool holds_mail_address(std::u16string_view text) {
  const std::size_t point = text.find(u'.', text.find(u'@'));
  return point != text.npos && point + 1 < text.size() && ChrUIsLower(text[point + 1]);
}

}  // namespace zelk
