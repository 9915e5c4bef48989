// Adds the gaps of the words to the histograms and votes of their fonts.
#pragma once

#include "engine/model/font/font_stats.h"
#include "engine/model/font/space_var.h"
#include "host/base/threshold.h"

namespace zelk {

class POLY_REGN;

// 0: only spaces within the usual band count. 1: a line's spaces are found by their histogram. 2: by the best
// threshold among all its gaps.
inline INT_THRESHOLD fontmgr_space_mode{"fontmgr_space_mode", 1};

// In the histogram of spaces; one between two fonts has the weight 1.
inline constexpr int same_font_space_weight = 10;

// The page is walked once for what is usual in each font, and again for how each line differs from that.
enum class SpacingPass { fonts, lines };

// With `keep_gaps` the kerns also go to the font's list of gaps.
void collect_word_kerns(FONT_STAT& font, const WORDBRK& run, SpacingPass pass, bool keep_gaps = false);
// Votes on whether points and commas stand between the font's digits without spaces.
void collect_digit_separators(FONT_STAT& font, const WORDBRK& run, const POLY_REGN& region);
void collect_interword_space(FONT_STAT& font, const WORDBRK& previous, const WORDBRK& run, const POLY_REGN& region,
                             SpacingPass pass);

}  // namespace zelk
