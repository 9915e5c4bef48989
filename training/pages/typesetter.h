// Breaks text into lines and places them on an upright page.
#pragma once

#include <string_view>
#include <vector>

#include "training/pages/page_design.h"

namespace zelk::training {

struct SetWord {
  const Typeface* typeface = nullptr;
  std::vector<ShapedGlyph> glyphs;  // advances include the tracking
  float left = 0;
  float width = 0;
  bool is_hyphenated = false;
  bool in_small_capitals = false;
};

struct SetLine {
  std::vector<SetWord> words;
  float em_pixels = 0;
  float baseline = 0;
  int column = 0;
  int paragraph = 0;
  bool is_title = false;
};

struct SetPage {
  int width = 0;
  int height = 0;
  std::vector<SetLine> lines;  // in reading order
  std::vector<Rect> rules;
  Rect picture;
};

// Whether `PageDesign::mark_space` goes between these two glyphs.
bool takes_mark_space(std::u16string_view left, std::u16string_view right);

// Each line of `text` is a paragraph. Characters that the font lacks are left out.
SetPage typeset(std::u16string_view text, const PageDesign& design);

}  // namespace zelk::training
