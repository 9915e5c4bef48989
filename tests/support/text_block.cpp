/*
 * Turns a rendered page into clumps, one for each outline, and takes each clump's letter and line
 * from the glyph that owns a pixel on its outline, so no recognition takes part.
 */
#include "tests/support/text_block.h"

#include "engine/model/clump/candidate.h"

namespace zelk::test {

TextBlock::TextBlock(RenderedPage rendered) : truth(std::move(rendered)), tree(bilevel_pixels(truth)) {
  region.type = REGN_TYPE::TEXT;
  regions.push_back(&region);
  for (POLY_STEP* outline : tree.outlines()) {
    CLUMP& clump = *region.clumps.emplace_back(outline);
    clump.band_top = clump.box.top;
    clump.band_bottom = clump.box.bottom;
    const int glyph = glyph_of(*outline);
    // A clump at most half as tall as its glyph reads as a full stop, and so does a speck: of a
    // glyph 30 high, a part of 15 is a dot and one of 16 is the letter.
    const bool is_body = glyph >= 0 && 2 * clump.box.height() > truth.glyphs[glyph].box.height();
    clump.make_clumpgrp()->choices.emplace_back(CLASSIFIER_NAME::CSEL, 0, is_body ? truth.glyphs[glyph].text[0] : u'.');
  }
}

int TextBlock::glyph_of(const POLY_BASE& outline) const {
  for (const OutlineStep step : outline.as<POLY_STEP>()->steps()) {
    if (step.code == SOUTH) return truth.owners.at(step.x, step.y);
  }
  return training::no_owner;
}

int TextBlock::true_line_of(const CLUMP& clump) const {
  const int glyph = glyph_of(*clump.first_outline());
  return glyph < 0 ? -1 : truth.words[truth.glyphs[glyph].word].line;
}

}  // namespace zelk::test
