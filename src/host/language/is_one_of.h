// Small sets of characters are written as strings.
#pragma once

#include <string_view>

namespace zelk {

constexpr bool is_one_of(char16_t character, std::u16string_view characters) {
  return characters.find(character) != std::u16string_view::npos;
}

}  // namespace zelk
