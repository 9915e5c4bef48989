// Measures the glyphs of every line, every region and the page against their baselines.
#pragma once

#include <memory>

#include "engine/layout/records/region_record.h"
#include "engine/layout/words/sublines/height_histograms.h"

namespace zelk {

// Above and below the baseline.
inline double exact_top(const BASEBOX& glyph) { return glyph.box.height() - glyph.base_dist; }
inline int top_of(const BASEBOX& glyph) { return static_cast<int>(exact_top(glyph) + 0.5); }
inline int depth_of(const BASEBOX& glyph) { return static_cast<int>(glyph.base_dist + 0.5); }

// Leaders say nothing about the size of the text.
inline bool is_repeated_mark(const BASEBOX& glyph) { return glyph.clump && glyph.clump->flag(CLUMP_FLAGS::row_repeat); }

int max_top_or_depth(const BK_LINE& line);
int max_gap(const POLY_BASE_ILIST& regions);

// Counts the gap after the glyph if it lies within a word.
void add_kerning_gap(const BASEBOX& glyph, const BK_REGN& region, HISTOGRAM& gaps);
// Counts a top in the histogram of its class, if there is one.
void add_classed_top(int top, UpperClass upper, int weight, HeightHistograms& seen);

// The heights and the kerning gap that the histograms show.
std::unique_ptr<BK_WORD> make_height_word(const HeightHistograms& seen, int guessed_xheight);

// Gives each region that needs sublines, and each of its lines, a single new height word. Answers that of the page.
std::unique_ptr<BK_WORD> gather_height_evidence(POLY_BASE_ILIST& regions);

}  // namespace zelk
