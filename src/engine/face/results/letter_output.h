// Hands the recognised text of a page over to the host.
#pragma once

#include <string>

#include "engine/geometry/outline/outline_node.h"
#include "engine/model/model_fwd.h"

namespace zelk {

class CLetterCont;
class CPage;
struct LETTER;

// Appends the chosen words of the text regions, with the spaces and line ends between them.
void make_lc(const POLY_BASE_ILIST& regions, const CPage& page, CLetterCont& letters);

// The same into a text file; false if it cannot be written.
bool make_and_write_lc(const std::string& path, const CPage& page, const POLY_BASE_ILIST& regions);

// The record of one character of a choice, without zone and dictionary. `italic_count` is the word's.
LETTER fill_letter(const CLASS_CH& choice, int position, const CLUMPGRP& group, const WORDGRP& word, int italic_count);

}  // namespace zelk
