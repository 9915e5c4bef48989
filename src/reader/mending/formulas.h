// Chemical formulas, whose letters follow no other spelling.
#pragma once

#include <string_view>

namespace zelk::reader {

// As "Al2O3", "NaCl" and "AgI". Not "HIO", which may as well be an abbreviation.
bool is_formula(std::u16string_view text);

}  // namespace zelk::reader
