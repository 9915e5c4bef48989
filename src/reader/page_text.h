// Letters as plain text.
#pragma once

#include <span>
#include <string>

#include "host/page/letter.h"
#include "zelk/reader.h"

namespace zelk::reader {

// What a record stands for in running text; a line end is "\n".
std::u16string letter_text(const LETTER& letter);

// Gives the page, its zones and their cells their texts. The zones and cells must be there.
void write_texts(std::span<const LETTER> letters, Page& page);

}  // namespace zelk::reader
