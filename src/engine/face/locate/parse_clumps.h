// What zone location prepares for an engine that reads Arabic.
#pragma once

#include "engine/face/page_engine.h"

namespace zelk {

class CLUMP;

// In the style of a page-parse letter: dots or other marks above and below its body.
inline constexpr LetterStyle mark_above = LetterStyle::struck_through;
inline constexpr LetterStyle mark_below = LetterStyle::underlined;

// Makes the page-parse letters anew from the clumps of all zones' text lines.
void make_pp_clumps(TarvoFaceClass& face);
// One letter for each part of the clump that stands beside the others, four at the most, from left to right.
void add_clump_letters(CLetterCont& letters, const CLUMP& clump);

// Cuts large glyphs apart where two dots have run together.
void glyph_cut_zones(CPage& page);

}  // namespace zelk
