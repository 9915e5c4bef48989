// Joins the pieces of a glyph that lie above one another, such as a letter and its accent. The passes themselves are
// BK_LINE::merge_overlapping_clumps and the one below. `height` is that of the text; the classifier may be null.
#pragma once

#include "engine/layout/records/line_record.h"

namespace zelk {

// For italics, whose pieces overlap only along the slant.
void merge_overlapping_clumps_slant(BK_LINE& line, CLASSAPI* classifier, int height);

// `b` lies after `a` in the line. Answers whichever of them now holds both, freshly classified, or null when a sliced
// clump would have to be given up or moved.
CLUMP* merge_clumps(BK_LINE& line, CLUMP& a, CLUMP& b, CLASSAPI* classifier);

// The point starts in the lower right ninth of the box of a slanted glyph.
bool is_tucked_under(const I2BOX& point, const I2BOX& glyph);

// Whether a small piece lies as an i-dot, an accent or the dot of a "!" would against a slanted stem.
bool reasonable_voverlap(const CLUMP& stem, const CLUMP& piece);
bool reasonable_vpos(const BK_LINE& line, const CLUMP& stem, const CLUMP& piece, int height);
bool reasonable_approach(const BK_LINE& line, const CLUMP& stem, const CLUMP& piece, int height);

}  // namespace zelk
