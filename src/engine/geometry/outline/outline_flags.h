// The marks that the stages of the engine leave on an outline, and its shape class.
#pragma once

#include <cstdint>

#include "host/base/flags.h"

namespace zelk {

enum class POLY_FLAGS {
  hole = 0,            // The signed area is negative.
  in_clump = 1,        // Taken into a live clump; in the MRC tree, drawn into the selector.
  rule_piece = 2,      // Part of a ruling line; in the MRC tree, anything kept out of the selector.
  invalid = 3,         // The steps do not make exactly one full turn.
  centre_inside = 4,   // Cached by outline_centre_coord...
  centre_known = 5,    // ...and valid only while this is set.
  graphics = 6,        // A drawing, a frame around drawings or a large noisy area.
  square_piece = 7,    // Line removal found it roughly square and letter-sized; also on frames made of such.
  decomposed = 8,      // Page decomposition is done with it. Region tidying and colour zones: already visited.
  has_color = 9,       // The colour is a palette index.
  pattern = 10,        // No single colour: halftone, a row of bars, or one of the next two.
  colorless = 11,      // The colour tracer reported no colour at all.
  off_palette = 12,    // The colour tracer reported a value that is no palette colour.
  rejoined = 13,       // Closed from cut segments.
  mrc_rule_line = 14,  // Keeps the rule_piece mark while the MRC foreground uses that for "kept out".
  text_on_line = 15,   // A word merged with an underline or struck through.
};

// Bits of the custom word. The colour parse works on a tree of its own and gives two of them a second name.
enum class POLY_CUSTOM {
  working_mark = 0,             // Line removal: already nested, or due to adopt children.
  not_a_line = 1,               // Line removal must not try it (again).
  comb_tooth = 2,               // A tick of a comb field.
  cut_piece = 3,                // Cut off by line removal, or otherwise due to be dissolved into its parent.
  no_table = 4,                 // Suppresses table detection once.
  highlighted = 5,              // Only debug pictures look at it.
  nil_sign = 6,                 // A dash that stands for nothing in a table.
  long_stroke = 8,              // Signature search: a long pen stroke.
  large_stroke = 9,             // Signature search: a piece nearly as large as a signature.
  was_hole = 10,                // Colour parse: a hole that was reversed into a region.
  envelope_noise = 11,          // The security pattern of an envelope.
  single_cell = 12,             // The only cell of a grid, or a box whose corners are cut off.
  color_box = not_a_line,       // Colour parse: a box-shaped colour region.
  texture_element = cut_piece,  // Colour parse: an empty hole, or an element of a texture.
};

using OutlineFlags = Flags<POLY_FLAGS, std::uint16_t>;
using CustomFlags = Flags<POLY_CUSTOM, std::uint16_t>;

// Set-up gives an outline one of the first three classes. The others are the kinds of ruling line, which the outlines
// of a line share with it: odd kinds are horizontal, even ones vertical.
enum class POLY_SHAPE : std::uint8_t {
  ragged = 0,                  // No particular shape: noise, halftone, very small print.
  smooth = 1,                  // Straight and near-diagonal edges, as letters have.
  straight = 2,                // Almost wholly horizontal and vertical edges.
  underline = 3,               // An underline, or a dotted line with text right under it.
  vertical_through_text = 4,   // A vertical line that crosses many characters.
  horizontal_line = 5,         // A line among text.
  vertical_line = 6,           // The same, upright.
  horizontal_border = 7,       // A line of a table or box.
  vertical_border = 8,         // The same, upright.
  horizontal_rule = 9,         // A free-standing rule, or a line of a grid that is no table.
  vertical_rule = 10,          // The same, upright.
  adopted_underline = 11,      // A rule that a text region took as its underline.
  turned_underline = 12,       // The same after a quarter turn.
  strike_through = 13,         // Also a line taken over from the host.
  turned_strike_through = 14,  // The same after a quarter turn.
};

constexpr bool is_rule_shape(POLY_SHAPE shape) { return shape > POLY_SHAPE::straight; }
constexpr bool is_horizontal_rule_shape(POLY_SHAPE shape) {
  return is_rule_shape(shape) && static_cast<int>(shape) % 2 == 1;
}
constexpr bool is_vertical_rule_shape(POLY_SHAPE shape) {
  return is_rule_shape(shape) && static_cast<int>(shape) % 2 == 0;
}

}  // namespace zelk
