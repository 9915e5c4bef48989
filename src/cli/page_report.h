// A finished page as the command prints it. Boxes are in the pixels of the input image.
#pragma once

#include <string>

#include "host/page/page.h"

namespace zelk::cli {

// A line for each text line and a blank line between zones. A table has a line for each row, with tabs between cells.
std::string page_text(const CPage& page);

// A line for each zone: its type and its box.
std::string page_layout(const CPage& page);

// One object, on one line.
std::string page_json(const CPage& page, int input_dpi);

tagRECT in_input_pixels(const CPage& page, const tagRECT& rect);
// What a record stands for in running text; a line end is "\n".
std::u16string letter_text(const LETTER& letter);

}  // namespace zelk::cli
