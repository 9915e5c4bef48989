/*
 * Encodes UTF-16 as UTF-8, joining surrogate pairs first and writing U+FFFD for a code that is not
 * valid.
 */
#include "host/language/utf8.h"

#include <utf8proc.h>

namespace zelk {
namespace {

constexpr utf8proc_int32_t replacement_character = 0xFFFD;

bool is_high_surrogate(char16_t unit) { return (unit & 0xFC00) == 0xD800; }
bool is_low_surrogate(char16_t unit) { return (unit & 0xFC00) == 0xDC00; }

}  // namespace

std::string to_utf8(std::u16string_view text) {
  std::string result;
  for (std::size_t i = 0; i < text.size(); ++i) {
    utf8proc_int32_t code = text[i];
    if (is_high_surrogate(text[i]) && i + 1 < text.size() && is_low_surrogate(text[i + 1])) {
      // D83D DE00 gives 0x10000 + (0x3D << 10 | 0x200) = 0x1F600. The ++i steps over the low half,
      // which would otherwise be encoded again by itself.
      code = 0x10000 + ((code & 0x3FF) << 10 | (text[++i] & 0x3FF));
    }
    utf8proc_uint8_t bytes[4];
    const auto length = utf8proc_encode_char(utf8proc_codepoint_valid(code) ? code : replacement_character, bytes);
    result.append(bytes, bytes + length);
  }
  return result;
}

}  // namespace zelk
