// PCC's codes. A character's code is its Unicode value, a ligature's that of its presentation form, and the lowest
// codes are the reasons to reject.
#pragma once

#include <string>
#include <string_view>

namespace zelk::pcc {

inline constexpr char16_t no_code = 0;
inline constexpr char16_t several_characters_code = 1;
inline constexpr char16_t fragment_code = 2;
inline constexpr char16_t dirt_code = 3;

constexpr bool is_reject(char16_t code) { return code <= dirt_code; }

// `no_code` for several characters that are not a ligature.
char16_t code_of(std::u16string_view text);
// Empty for a reject.
std::u16string text_of(char16_t code);

}  // namespace zelk::pcc
