// Small sets of characters are written as strings.
#pragma once

#include <string_view>

namespace zelk {

constexpr bool among(std::u16string_view characters, char16_t character) {
  return characters.find(character) != std::u16string_view::npos;
}

}  // namespace zelk
