// Colours and palettes of images.
#pragma once

#include <array>
#include <cstdint>

namespace zelk {

struct RGB8 {
  std::uint8_t red = 0;
  std::uint8_t green = 0;
  std::uint8_t blue = 0;

  // The packed form has red in its low byte.
  static constexpr RGB8 from_packed(std::uint32_t colour) {
    return {static_cast<std::uint8_t>(colour), static_cast<std::uint8_t>(colour >> 8),
            static_cast<std::uint8_t>(colour >> 16)};
  }
  constexpr std::uint32_t packed() const { return static_cast<std::uint32_t>(red | green << 8 | blue << 16); }

  constexpr std::uint8_t grey() const { return static_cast<std::uint8_t>((77 * red + 150 * green + 29 * blue) >> 8); }

  friend constexpr bool operator==(const RGB8&, const RGB8&) = default;
};

using Palette = std::array<RGB8, 256>;

// Entry i is (i, i, i).
constexpr Palette grey_ramp() {
  Palette ramp;
  for (unsigned level = 0; level < ramp.size(); ++level) ramp[level] = RGB8::from_packed(level * 0x010101);
  return ramp;
}

}  // namespace zelk
