// Carries the styles that were found for a batch into the page's letters.
#pragma once

#include <span>

#include "engine/style/groups/page_analysis.h"

namespace zelk::style {

// Which results are written.
enum class StyleField {
  small_capitals = 0,  // with their size
  pitch = 1,
  disputed_pitch = 2,  // fills in a missing pitch, and takes away one that the pass contradicts
  face = 3,
  missing_face = 4,
  weight = 5,
  slant = 6,
  size = 7,
};
using StyleFields = Flags<StyleField>;

// Pairs the batch's entries with the letters from `cursor` on by their places, and answers the cursor for the next
// batch. A space takes the style of the letter before it. A letter with a style lock keeps its own.
int galley_write_back(const PageAnalysis& analysis, std::span<LETTER> letters, int cursor, StyleFields fields);

// Gives each space the style and size of the letter before it or, at the start of a line, of the first after it.
void atmflag4LETTER(std::span<LETTER> letters);

}  // namespace zelk::style
