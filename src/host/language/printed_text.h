// Running text of a page, with what else the print shows of its characters.
#pragma once

#include <cstddef>
#include <functional>
#include <span>
#include <string>

#include "host/base/box.h"

namespace zelk {

struct PrintedText {
  std::u16string text;
  std::span<const I2BOX> boxes = {};  // of the characters, if known
  // Of the character at that place. Nothing means that none is in italics, or has any.
  std::function<bool(std::size_t)> is_italic = {};
  std::function<std::u16string(std::size_t)> other_readings = {};  // the likeliest first
};

}  // namespace zelk
