// A page as a scanner would deliver it, together with the truth about every pixel.
#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <vector>

#include "training/corpus/image.h"
#include "training/pages/page_design.h"

namespace zelk::training {

// All boxes are tight around the ink of the finished, skewed image; they are empty where none is left.

struct TrueGlyph {
  std::u16string text;  // several letters for a ligature
  Rect box;
  int ink = 0;  // how many pixels it owns
  int word = 0;
};

struct TrueWord {
  std::u16string text;
  Rect box;
  int first_glyph = 0;
  int glyph_count = 0;
  int line = 0;
  bool is_hyphenated = false;  // it ends in a hyphen and goes on in the next line
  bool is_italic = false;
  bool is_bold = false;
  bool is_fixed_pitch = false;
  bool in_small_capitals = false;  // which its text spells as small letters
};

struct TrueLine {
  std::u16string text;
  Rect box;
  int first_word = 0;
  int word_count = 0;
  int column = 0;
  int paragraph = 0;
  bool is_title = false;
  Point origin;  // where the baseline starts
  float slope = 0;
  float x_height = 0;
  float cap_height = 0;
  float descender = 0;  // below the baseline

  float baseline_at(float x) const { return origin.y + slope * (x - origin.x); }
};

inline constexpr std::int32_t no_owner = -1;

struct SetPage;

struct RenderedPage {
  int dpi = 0;
  GreyImage grey;
  Bitmap ink;
  Image<std::int32_t> owners;  // index into `glyphs`; `no_owner` on paper, specks, rules and pictures
  std::vector<TrueGlyph> glyphs;
  std::vector<TrueWord> words;
  std::vector<TrueLine> lines;  // in reading order
  std::vector<Rect> rules;
  Rect picture;

  // What is printed, each line ended by a line feed.
  std::u16string text() const;
};

// Each line of `text` is a paragraph. Characters that the font lacks are left out of image and truth alike.
RenderedPage render_page(std::u16string_view text, const PageDesign& design);
// The same for text that is already set.
RenderedPage render_page(const SetPage& set, const PageDesign& design);

}  // namespace zelk::training
