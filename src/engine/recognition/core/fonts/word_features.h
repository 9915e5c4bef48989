// Measures a word, and tests whether it can be in a given font.
#pragma once

#include "engine/model/font/font_stats.h"

namespace zelk {

// A height that no letter of the word shows is `estimated`.
struct WordHeights : FontHeights {
  int cost = 0;  // 0 when every letter fits
};

WordHeights estimate_word_heights(const WORDBRK& run);

// True when the font's heights do not explain the word.
bool word_heights_mismatch(const WORDBRK& run, const FONT_STAT& font, const WordHeights& heights);
bool word_italic_conflict(const WORDGRP& word, const FONT_STAT& font, bool recompute);
bool word_textmark_conflict(const WORDBRK& run, const FONT_STAT& font);
bool word_serif_agrees(const WORDGRP& word, const FONT_STAT& font);

}  // namespace zelk
