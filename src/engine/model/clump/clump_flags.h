// The marks and small attributes that the stages of the engine leave on a clump.
#pragma once

#include <cstdint>

namespace zelk {

enum class CLUMP_FLAGS {
  inverse = 0,  // made from a hole: white on black

  // Repeated like marks, such as dot leaders. A "repeat" passed the local test; a "run" is long enough to be sure.
  row_repeat = 6,
  row_repeat_run = 7,
  column_repeat = 8,
  column_repeat_run = 9,
  failed_dotted_line = 14,  // was in a chain of repeats that made no line

  // The page parse's own marks, which reset_pparse_flags clears.
  line_above = 24,
  similar_line_above = 25,  // of like height, and well above
  line_below = 26,
  similar_line_below = 27,
  descender = 28,  // read as a letter that hangs below the baseline

  nil_sign = 19,  // a dash that stands for nothing in a table

  vertical_text = 17,
  no_direction = 18,  // too small to tell the direction of its text
  in_signature = 21,

  // Blocking.
  slant_merged = 1,  // merged from pieces that overlap along the slant
  fixed_pitch = 5,   // a cell sliced from fixed-pitch or dot-matrix text
  subscript = 10,
  superscript = 11,
  lone_mark = 12,       // a bullet or list marker
  in_box_cluster = 13,  // overlaps several other clumps
  number_sign = 22,     // a sliced cell whose pieces were judged to be "#"

  // Space clumps.
  line_end = 3,
  wide_space = 4,  // stands for a run of spaces, or ends a line that goes on in the same row

  // Recognition.
  amm_valid = 2,      // part of a candidate with a valid AMM answer
  small_caps = 15,    // any character of a word in small capitals...
  full_capital = 16,  // ...and, in addition, one of full height
};

// How sure it is that a gap parts two words. Only space clumps have a class other than none.
enum class CLUMP_SPACE : std::uint8_t { none, possible, probable, definite };

// The sides of a clump that are cuts.
enum class CLUMP_CHOP { left, right };

enum class CLUMP_DIR : std::uint8_t { undecided, horizontal, vertical };

// What a clump counts as on the page maps, whose cells hold these as bits.
enum class MAP_TYPE : std::uint8_t { none = 0, text = 1, undecided = 2, noise = 4, graphics = 8, picture = 16 };

}  // namespace zelk
