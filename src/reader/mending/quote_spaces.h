// Older printers set a thin space inside quotation marks, which is no break between words.
#pragma once

#include <cstddef>
#include <span>

#include "host/page/letter.h"

namespace zelk::reader {

// Whether the letter at `index` is a space that parts a quotation mark from the words it encloses.
bool is_space_inside_quotes(std::span<const LETTER> letters, std::size_t index);

}  // namespace zelk::reader
