// Text from outside, such as the name of a file, as it may reach a terminal.
#pragma once

#include <string>
#include <string_view>

namespace zelk {

// As zelk/reader.h describes it.
std::string printable(std::string_view text);

}  // namespace zelk
