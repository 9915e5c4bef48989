#pragma once

#include <cstddef>
#include <span>
#include <vector>

#include "host/page/letter.h"

namespace zelk::reader {

// The indices of the spaces in "yes | no" that the width of the bar alone has made. Many faces leave as much room on
// either side of it as a space takes.
std::vector<std::size_t> spaces_made_by_bars(std::span<const LETTER> letters);

}  // namespace zelk::reader
