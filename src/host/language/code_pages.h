// Converts single characters between Unicode and the code pages that the classifiers work in.
#pragma once

#include <cstdint>
#include <optional>

namespace zelk {

enum class CodePage {
  western = 2,           // Windows 1252
  greek = 5,             // Windows 1253
  central_european = 6,  // Windows 1250
  turkish = 7,           // Windows 1254
  baltic = 8,            // Windows 1257
  cyrillic = 9,          // Windows 1251
  engine = 21,           // 16 bits wide, see engine_code_page.h
};

// Nothing when the page does not assign the code.
std::optional<char16_t> ChrConvCP2Unicode(CodePage page, int code);
// A byte of an 8-bit page, whether `char` is signed or not.
inline std::optional<char16_t> ChrConvCP2Unicode(CodePage page, char byte) {
  return ChrConvCP2Unicode(page, int{static_cast<unsigned char>(byte)});
}

// Nothing when the page lacks the character.
std::optional<std::uint16_t> ChrConvUnicode2CP(char16_t character, CodePage page);

}  // namespace zelk
