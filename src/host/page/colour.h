// Colours of zones, frames, lines and letters.
#pragma once

#include <cstdint>

namespace zelk {

// Red in the low byte, then green and blue. Values above white are no colours.
using Colour = std::uint32_t;

constexpr Colour black_colour = 0;
constexpr Colour white_colour = 0xFFFFFF;
constexpr Colour no_colour = 0x1000000;
constexpr Colour undecided_colour = 0x2000000;  // a zone whose background is still to be measured
constexpr Colour no_line_colour = 0x80000000;

constexpr Colour rgb_colour(std::uint8_t red, std::uint8_t green, std::uint8_t blue) {
  return Colour{red} | Colour{green} << 8 | Colour{blue} << 16;
}
constexpr Colour grey_colour(std::uint8_t level) { return rgb_colour(level, level, level); }
constexpr bool is_colour(Colour colour) { return colour <= white_colour; }

}  // namespace zelk
