// Asks of one letter on the page how far it leans and whether its strokes end in serifs.
#pragma once

#include <cstdint>
#include <optional>

#include "engine/model/characters/ravlin.h"
#include "engine/style/glyph/glyph_bitmap.h"

namespace zelk::style {

// The page image: rows from the top, a set bit for ink, the leftmost pixel in the top bit.
struct PageBits {
  const std::uint8_t* bits = nullptr;
  int bytes_per_line = 0;
  int width = 0;
  int height = 0;
};

struct LetterCut {
  Ravlin code = Ravlin::null;
  int left = 0;
  int top = 0;
  int width = 0;
  int height = 0;
  // What the recogniser made of the face. It stands where the shape says nothing.
  bool serif = false;
  bool sans_serif = false;
};

struct LetterShape {
  int slant_class = 0;  // 0 unknown or leaning left, 1 upright, else half the degrees, up to 15
  bool serif = false;
  bool sans_serif = false;
  bool cursive_form = false;  // the letter has the form that italics give it
  std::uint16_t measure = 0;  // some proportions of 1 I l, 5, S s, C c and e; 0 for other letters

  std::uint8_t style_byte() const {
    return static_cast<std::uint8_t>(slant_class | serif << 4 | sans_serif << 5 | cursive_form << 6);
  }
};

// Nothing is set for a letter that cannot be cut out.
LetterShape classify_letter_shape(const LetterCut& letter, const PageBits& page);

// The letter's pixels, halved until there are at most 64 each way. Nothing when its box is empty or not within the
// page, or when halving leaves nothing of it.
std::optional<GlyphBitmap> cut_letter_glyph(const LetterCut& letter, const PageBits& page);

// A box of the page, for code that reads it in 32-bit words.
struct BitWindow {
  int bit_offset = 0;  // of the left edge in its word
  int words_per_line = 0;
  int width = 0;
  int height = 0;
  const std::uint8_t* first_word = nullptr;
};
BitWindow box_to_bit_window(const PageBits& page, int x, int y, int width, int height);

}  // namespace zelk::style
