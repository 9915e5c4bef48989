// The four horizontal lines between which the letters of a text line are written.
#pragma once

namespace zelk {

// Page rows; on a normal line cap_line < x_line < baseline < descender_line.
struct Sublines {
  static constexpr int unset = -32767;

  int baseline = unset;
  int x_line = unset;    // top of "x"
  int cap_line = unset;  // top of capitals and ascenders
  int descender_line = unset;

  // The neighbourhood search borrows the cap and descender lines, so only these two tell.
  bool known() const { return baseline != x_line; }

  int x_height() const { return baseline - x_line; }
  int cap_height() const { return baseline - cap_line; }
  int descender_depth() const { return descender_line - baseline; }

  Sublines shifted(int dy) const { return {baseline + dy, x_line + dy, cap_line + dy, descender_line + dy}; }

  static Sublines from_heights(int baseline, int x_height, int cap_height, int descender_depth) {
    return {baseline, baseline - x_height, baseline - cap_height, baseline + descender_depth};
  }

  bool operator==(const Sublines&) const = default;
};

}  // namespace zelk
