// The small signs behind an ordinal number or an abbreviation look like other, commoner ones: "7.º" would be read as
// "7.°" or "7.2", "Dr.ª" as "Dr.a" and the Greek "Α΄" as "Α'".
#pragma once

#include <string_view>

#include "engine/geometry/outline/outline_node.h"

namespace zelk {

// Reads what is set high behind a full stop, a number or a letter as one of these endings, "º" and "ª".
void restore_raised_endings(const POLY_BASE_ILIST& regions, std::u16string_view endings);

// Reads the tick behind a lone letter as "΄", unless the letter may have lost its vowel, as in "σ' αυτό".
void restore_greek_numbers(const POLY_BASE_ILIST& regions);

}  // namespace zelk
