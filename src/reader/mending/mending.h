// What the reader corrects in the text of a page once the engine has read it.
#pragma once

#include <cstddef>
#include <vector>

#include "host/page/page.h"

namespace zelk::reader {

// In the page's own letters. `underscores` are those that the file of the page tells of, in the pixels of the letters.
void mend(CPage& page, const std::vector<tagRECT>& underscores = {});

// Small capitals stand for small letters. `indices` are those of capitals_for_small_letters().
void lower_small_capitals(CPage& page, const std::vector<std::size_t>& indices);

}  // namespace zelk::reader
