#include "host/base/printable.h"

#include <utf8proc.h>

#include <algorithm>
#include <cstdio>

namespace zelk {
namespace {

bool is_shown(utf8proc_int32_t character) {
  // Persian and Indian words are spelt with joiners, and so are some emoji.
  if (character == U'\u200C' || character == U'\u200D') return true;
  switch (utf8proc_category(character)) {
    case UTF8PROC_CATEGORY_CC:  // controls
    case UTF8PROC_CATEGORY_CF:  // such as a change of direction
    case UTF8PROC_CATEGORY_ZL:  // line separator
    case UTF8PROC_CATEGORY_ZP:  // paragraph separator
      return false;
    default:
      return true;
  }
}

std::string escaped(unsigned char byte) {
  if (byte == '\n') return "\\n";
  char text[5];
  std::snprintf(text, sizeof text, "\\x%02X", byte);
  return text;
}

}  // namespace

std::string printable(std::string_view text) {
  std::string shown;
  while (!text.empty()) {
    utf8proc_int32_t character = 0;
    const auto length = utf8proc_iterate(reinterpret_cast<const utf8proc_uint8_t*>(text.data()),
                                         static_cast<utf8proc_ssize_t>(text.size()), &character);
    const std::string_view bytes = text.substr(0, std::max<utf8proc_ssize_t>(length, 1));
    if (length > 0 && is_shown(character)) {
      shown += bytes;
    } else {
      for (const char byte : bytes) shown += escaped(byte);
    }
    text.remove_prefix(bytes.size());
  }
  return shown;
}

}  // namespace zelk
