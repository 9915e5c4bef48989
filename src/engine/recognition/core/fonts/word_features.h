// Measures a word, and tests whether it can be in a given font.
#pragma once

#include "engine/model/font/font_stats.h"

namespace zelk {

class POLY_REGN;

// A height that no letter of the word shows is `estimated`.
struct WordHeights : FontHeights {
  int cost = 0;  // 0 when every letter fits

  bool shows_no_height() const { return x_estimated && cap_estimated; }
};

WordHeights estimate_word_heights(const WORDBRK& run);

// True when the font's heights do not explain the word.
bool word_heights_mismatch(const WORDBRK& run, const FONT_STAT& font, const WordHeights& heights);
// The converse, going by the spread of the font's heights too.
bool word_heights_fit_font(const WORDBRK& run, const FONT_STAT& font, const WordHeights& heights);
// True when fewer letters of the word miss the font's heights than the rival's.
bool word_heights_nearer(const WORDBRK& run, const FONT_STAT& font, const FONT_STAT& rival);
// Replaces the word's heights by the font's where the two clearly differ.
void adopt_font_heights(const FONT_STAT& font, WordHeights& heights);
// Turns letters like "c" and "S" into the case that fits the heights.
void set_word_case_by_heights(WORDBRK& run, const LetterHeights& heights);

// In pixels: how far heights may differ within one font.
struct HeightTolerance {
  int x_height = 0;
  int cap_height = 0;
};
HeightTolerance height_tolerance(float x_height);

// The weights of the letters by how their ink compares with the font's. `drift` is the page's there; see DRIFT_GRID.
struct BoldnessVotes {
  int differ = 0;
  int agree = 0;
  int undecided = 0;
  int unusable = 0;  // the font has no such letter
  float drift = 0;   // that would make the agreeing letters match exactly
};
BoldnessVotes word_boldness_votes(float drift, const WORDBRK& run, const FONT_STAT& font);

// 0 or less for the same weight of type, above 1 for another.
int word_style_distance(float drift, const WORDBRK& run, const FONT_STAT& font, const POLY_REGN& region);
// Positive for the same weight of type.
int word_style_score(float drift, const WORDBRK& run, const FONT_STAT& font, const POLY_REGN& region);

// Means over the letters and digits; 0 without any.
struct StrokeStats {
  double thickness = 0;
  double filledness = 0;
};
StrokeStats word_stroke_stats(const WORDBRK& run);

// Of two votes, such as on slant or serifs; 0 is undecided and opposes nothing.
constexpr bool have_opposite_signs(int a, int b) { return (a > 0 && b < 0) || (a < 0 && b > 0); }

bool word_lacks_alnum(const WORDBRK& run);
bool short_word_lacks_alnum(const WORDBRK& run);
bool word_italic_conflict(const WORDGRP& word, const FONT_STAT& font, bool recompute);
// One of the two is fixed-pitch and the other is not.
bool word_textmark_conflict(const WORDBRK& run, const FONT_STAT& font);
// All its letters have serifs, or none has, and the font tends the same way.
bool word_serif_agrees(const WORDGRP& word, const FONT_STAT& font);

}  // namespace zelk
