// Text as it leaves the program.
#pragma once

#include <string>
#include <string_view>

namespace zelk {

// Half a surrogate pair becomes the replacement character.
std::string to_utf8(std::u16string_view text);

}  // namespace zelk
