// Small capitals stand for small letters: a name set in them is "London", though the engine reads "LONDON".
#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "host/page/letter.h"

namespace zelk::reader {

// The indices of the small capitals that have a full capital in their run, or go on from a line of prose with one;
// else they may as well be the capitals of a smaller type. To be asked before the style pass, which replaces
// recognition's marks with its own.
std::vector<std::size_t> capitals_for_small_letters(std::span<const LETTER> letters);

void put_in_lower_case(std::span<LETTER> letters, std::span<const std::size_t> indices);

}  // namespace zelk::reader
