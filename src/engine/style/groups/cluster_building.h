// Gathers the words of a batch into style clusters. Words that share a glyph are of one font, and so are the words
// that share a glyph with those.
#pragma once

#include <span>

#include "engine/style/glyph/glyph_bitmap.h"
#include "engine/style/groups/page_analysis.h"

namespace zelk::style {

// Classifies the letters' shapes, once for each glyph, then builds and measures the clusters.
void analyse_page_letters(PageAnalysis& analysis);

// The letter's glyph as the shape handlers see it. The letter's ink share becomes that of the glyph.
std::optional<GlyphBitmap> cut_letter_glyph_facade(GalleyLetter& letter, const Facade& facade);

// The slant class that a word's letters agree on, or 0.
int word_slant_majority(std::span<const GalleyLetter> word);

}  // namespace zelk::style
