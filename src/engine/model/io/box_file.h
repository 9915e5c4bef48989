// The true box and code of one character on a page, as kept in box files.
#pragma once

#include <cstdint>

#include "host/base/box.h"
#include "host/base/list.h"

namespace zelk {

// What separates a character from the one before it.
enum class BoxBreak : std::uint8_t { none = 0, space = 1, spaces = 2, new_line = 3 };

struct boxstruct {
  // All four are inclusive.
  std::uint16_t left = 0;
  std::uint16_t right = 0;
  std::uint16_t top = 0;
  std::uint16_t bottom = 0;
  std::uint16_t code = 0;  // In code page 21.
  BoxBreak break_before = BoxBreak::none;

  I2BOX box() const { return {left, top, right + 1, bottom + 1}; }
};

using BOX_ILIST = ISLIST<boxstruct>;

}  // namespace zelk
