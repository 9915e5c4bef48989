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

  // Whether what ends there is clear of the baseline, as the figures of a power are.
  bool is_raised(int bottom) const { return 4 * (baseline - bottom) > x_height(); }

  // In x-heights, the ticks of quotation marks have up to 0.56, in old books 0.76, and the figures of a power 0.85 or
  // more.
  bool is_higher_than_tick(int height) const { return 5 * height > 4 * x_height(); }

  Sublines shifted(int dy) const { return {baseline + dy, x_line + dy, cap_line + dy, descender_line + dy}; }

  static Sublines from_heights(int baseline, int x_height, int cap_height, int descender_depth) {
    return {baseline, baseline - x_height, baseline - cap_height, baseline + descender_depth};
  }

  bool operator==(const Sublines&) const = default;
};

}  // namespace zelk
