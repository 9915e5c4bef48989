// What the ZPX engine knows whichever script is loaded. `zelk-train zpx-builtin` makes the tables.
#pragma once

#include <array>
#include <cstdint>
#include <span>
#include <vector>

#include "engine/recognition/zpx/shape/network.h"
#include "engine/recognition/zpx/shape/prototype.h"

namespace zelk {

struct ZpxMask {
  int code;
  int height;  // of the glyph it was made from
  int width;
  int threshold;
  std::array<std::uint16_t, 12> rows;  // bit 11 is the leftmost pixel
};

inline constexpr int zpx_arabic_mask_code = 167;

// The masks for all languages, and for Vietnamese and Arabic when they are enabled.
std::vector<ZPX_PROTOTYPE> zpx_builtin_prototypes();
void zpx_add_builtin_prototypes(std::span<const ZpxMask> masks, std::vector<ZPX_PROTOTYPE>& prototypes);

// Whether a character whose template has this slant measure is italic; `measured` where the code has no reference.
ZpxPosture zpx_char_reference_class(int slant, int code);

// Tells three Cyrillic letters from each other and from two Latin ones, by the ink in a grid over the character.
struct ZpxCyrillicNet {
  enum Output { i, en, pe, latin_u, latin_n, other, output_count };

  static constexpr int grid_side = 9;
  static constexpr int input_count = grid_side * grid_side;
  static constexpr int hidden_count = 10;
  static constexpr std::array<int, 2> scales{502, 1552};

  static ZPX_NET make();
  // From 0 to 512, after the character has been set upright.
  static std::array<std::int16_t, input_count> inputs(ZPX_BITMAP character);
};

}  // namespace zelk
