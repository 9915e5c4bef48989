/*
 * Makes segments whose rows are packed into 32-bit words, either without ink or filled from the
 * bytes of an image.
 */
#include "engine/recognition/csel/segment.h"

#include "host/image/pixels.h"

namespace zelk {

segment_struct blank_segment(int width, int height) {
  constexpr int word_bits = segment_struct::word_bits;
  segment_struct segment;
  segment.width = width;
  segment.height = height;
  segment.words_per_row = (segment.width + word_bits - 1) / word_bits;
  // A width of 40 takes two words and leaves a right margin of 24.
  segment.right_margin = segment.words_per_row * word_bits - segment.width;
  segment.bitmap.resize(static_cast<std::size_t>(segment.words_per_row) * height);
  return segment;
}

segment_struct pixels_to_segment(const PIXELS& image, const Sublines& lines) {
  segment_struct segment = blank_segment(image.x_size(), image.y_size());
  if (lines.known()) segment.lines = {lines.cap_line, lines.x_line, lines.baseline, lines.descender_line};
  // Without columns a row has no last word for the mask below.
  if (segment.width == 0) return segment;

  const int bytes_per_row = (segment.width + 7) / 8;
  std::uint32_t* words = segment.bitmap.data();
  for (int y = 0; y < segment.height; ++y, words += segment.words_per_row) {
    const std::uint8_t* bytes = image.row(y);
    // The leftmost byte goes to the top of its word, by shifts of 24, 16, 8 and 0.
    for (int i = 0; i < bytes_per_row; ++i) words[i / 4] |= std::uint32_t{bytes[i]} << (24 - 8 * (i % 4));
    // Clears what the last byte may hold beyond the width, so that the padding has no ink.
    words[segment.words_per_row - 1] &= ~std::uint32_t{0} << segment.right_margin;
  }
  return segment;
}

}  // namespace zelk
