// Digits are mostly set in cells of one width, so the room around a separator is measured from those, not from the ink.
#pragma once

#include <algorithm>

#include "engine/model/clump/candidate.h"
#include "engine/model/word/hypothesis.h"

namespace zelk {

constexpr bool is_digit_separator(char16_t ch) { return is_one_of(ch, u",-."); }

// The flag of a "1" puts its box off centre.
inline double digit_cell_centre(GRPNCH digit) {
  const I2BOX& box = digit.group->box;
  return is_one_of(digit.choice->get_ch(), u"l1") ? digit.group->evaluate_x_cog() : (box.left + box.right) / 2.0;
}

struct SeparatorGaps {
  double before = 0;
  double after = 0;
};

inline SeparatorGaps separator_gaps(GRPNCH first, const CLUMPGRP& separator, GRPNCH second, double pitch) {
  return {separator.box.left - std::max<double>(first.group->box.right, digit_cell_centre(first) + pitch / 2),
          std::min<double>(second.group->box.left, digit_cell_centre(second) - pitch / 2) - separator.box.right};
}

}  // namespace zelk
