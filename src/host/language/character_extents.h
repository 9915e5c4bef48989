// How far up and down a text line a character reaches, for any Unicode character.
#pragma once

#include <optional>

namespace zelk {

struct SizeAttrib {
  bool ascends = false;       // its body reaches the top line
  bool descends = false;      // it reaches below the baseline
  bool accent_above = false;  // it carries a mark above its body

  // From the top line to the descender line and no further, as Q and Ç.
  bool spans_all_zones() const { return ascends && descends && !accent_above; }
};

// Nothing unless the character is a digit or a letter that has a case.
std::optional<SizeAttrib> ChrUSizeAttrib(char16_t character);

// The rows between which the top edge and the bottom edge of a glyph may lie; "low" is the smaller y.
struct SublineBounds {
  int top_low = 0;
  int top_high = 0;
  int bottom_low = 0;
  int bottom_high = 0;
};

// Widens `bounds` to admit the character. One whose size is not known may lie anywhere on the line.
void ChrUFindValidSublines(char16_t character, int top_line, int x_line, int baseline, int descender_line,
                           int tolerance, SublineBounds& bounds);

}  // namespace zelk
